using Career;

namespace CareerTool;

/// <summary>Reads the questions that come up between races, and those of the interviews, from their table.</summary>
public static class Dilemmas
{
    private const string Interview = "Interview";
    private const int FirstInterview = 1000, MaterialKinds = 9;

    public static List<Dilemma> Build(string folder, TextSheet texts)
    {
        var dilemmas = new List<Dilemma>();
        foreach (var line in File.ReadLines(Path.Combine(folder, "dilemmas.txt")))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var (about, words) = line.Split(": ", 2) is [var first, var rest] ? (first, rest) : throw new InvalidDataException(line);

            // -1: nobody posts about it.
            if (line[0] == ' ') dilemmas[^1].options.Add(new() { ID = texts.Add(words), tweet = -1, outcome = Read(about.Trim()) });
            else
                dilemmas.Add(new()
                {
                    ID = about == Interview ? FirstInterview + dilemmas.Count : dilemmas.Count + 1, text = texts.Add(words),
                    sender = about == Interview ? Dilemma.Sender.Media : Enum.Parse<Dilemma.Sender>(about),
                });
        }
        return dilemmas;
    }

    private static DilemmaOutcome Read(string effects)
    {
        var outcome = new DilemmaOutcome();
        foreach (var effect in effects.Split(", "))
        {
            var (name, amount) = effect.Split(' ') is [var kind, var number] ? (kind, number) : throw new InvalidDataException(effects);
            if (name == nameof(DilemmaOutcome.Materials))
            {
                var given = amount.Split('/').Select(int.Parse).ToArray();
                outcome.Materials = [.. given, .. new int[MaterialKinds - given.Length]];
            }
            else (typeof(DilemmaOutcome).GetField(name) ?? throw new InvalidDataException(effects)).SetValue(outcome, int.Parse(amount));
        }
        return outcome;
    }
}
