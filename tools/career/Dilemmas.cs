/*
 * Reads dilemmas.txt in one pass into questions with their answers. Build skips empty lines and
 * those that start with #, and splits the others at the first colon and space. Condition,
 * PostAbout and Read then turn the pieces into criteria, a post and an outcome. Answers go to the
 * latest question, so they must stand below it.
 */
using Career;

namespace CareerTool;

/// <summary>Reads the questions that come up between races, and those of the interviews, from their table.</summary>
public static class Dilemmas
{
    private const int FirstInterview = 1000, MaterialKinds = 9;

    public static List<Dilemma> Build(string folder, TextSheet texts)
    {
        var dilemmas = new List<Dilemma>();
        foreach (var line in File.ReadLines(Path.Combine(folder, "dilemmas.txt")))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var (about, words) = line.Split(": ", 2) is [var first, var rest] ? (first, rest) : throw new InvalidDataException(line);
            // Only a space at the start marks an answer. The number of options is read before the
            // new one is added, so the first answer has position 0.
            if (line[0] == ' ')
            {
                var dilemma = dilemmas[^1];
                dilemma.options.Add(new() { ID = texts.Add(words), tweet = (int)PostAbout(dilemma, dilemma.options.Count), outcome = Read(about.Trim()) });
                continue;
            }
            // Without " if ", the whole header is number and sender, and the empty condition gives
            // no criteria.
            var (asked, condition) = about.Split(" if ") is [var who, var when] ? (who, when) : (about, "");
            // An interview also needs a word after its number, but its sender is Media whatever
            // that word is.
            var (number, sender) = asked.Split(' ') is [var id, var person] ? (int.Parse(id), person) : throw new InvalidDataException(line);
            dilemmas.Add(new()
            {
                ID = number, text = texts.Add(words),
                sender = number >= FirstInterview ? Dilemma.Sender.Media : Enum.Parse<Dilemma.Sender>(sender),
                criteria = condition.Length == 0 ? [] : [.. condition.Split(", ").Select(Condition)],
            });
        }
        return dilemmas;
    }

    /// <summary>
    /// The position is what the data stores, so the order must stay.
    /// </summary>
    private static readonly string[] Comparisons = [">=", ">", "==", "!=", "<=", "<"];

    private static DilemmaCriteria Condition(string text) => text.Split(' ') is [var what, var comparison, var number]
        ? new() { criteria = what, comparison = Array.IndexOf(Comparisons, comparison), iValue = int.Parse(number) } : throw new InvalidDataException(text);

    /// <summary>
    /// The post that appears after an answer. Each answer has its own, but interviews in small classes have one post for all answers.
    /// </summary>
    private static SourceEnum.Source PostAbout(Dilemma dilemma, int answer) => dilemma.ID < FirstInterview
        ? Enum.Parse<SourceEnum.Source>($"Dilemmas_{Answered[dilemma.ID - 1]}_{answer + 1}")
        : Enum.TryParse<SourceEnum.Source>($"PreChamp_{dilemma.ID - FirstInterview}_{answer}", out var own) ? own
        : Enum.Parse<SourceEnum.Source>($"PreChamp_{dilemma.ID - FirstInterview}_0");

    /// <summary>The numbers of the dilemmas for which there are posts about both answers.</summary>
    private static readonly int[] Answered =
        [.. Enumerable.Range(0, 51).Where(number => Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_1") && Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_2"))];

    private static DilemmaOutcome Read(string effects)
    {
        var outcome = new DilemmaOutcome();
        foreach (var effect in effects.Split(", "))
        {
            var (name, amount) = effect.Split(' ') is [var kind, var number] ? (kind, number) : throw new InvalidDataException(effects);
            if (name == nameof(DilemmaOutcome.Materials))
            {
                var given = amount.Split('/').Select(int.Parse).ToArray();
                // Fills the list with zeros up to nine entries: "1/2" becomes 1, 2 and seven
                // zeros. The text may name at most nine amounts, because an array can't have a
                // negative length.
                outcome.Materials = [.. given, .. new int[MaterialKinds - given.Length]];
            }
            else (typeof(DilemmaOutcome).GetField(name) ?? throw new InvalidDataException(effects)).SetValue(outcome, int.Parse(amount));
        }
        return outcome;
    }
}
