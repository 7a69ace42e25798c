using Career;

namespace CareerTool;

/// <summary>
/// Reads the dilemmas, which are questions to the player between races,
/// and the interview questions from their text file.
/// </summary>
public static class DilemmaFileReader
{
    private const int LowestInterviewDilemmaId = 1000, RewardMaterialKindCount = 9;

    public static List<Dilemma> Build(string folder, TranslationSheetBuilder texts)
    {
        var dilemmas = new List<Dilemma>();
        foreach (var line in File.ReadLines(Path.Combine(folder, "dilemmas.txt")))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            var (header, translations) = line.Split(": ", 2) is [var first, var textPart]
                ? (first, textPart.Split('|'))
                : throw new InvalidDataException(line);
            if (line[0] == ' ')
            {
                var dilemma = dilemmas[^1];
                dilemma.options.Add(new()
                {
                    ID = texts.AddTranslations(translations),
                    tweet = (int)GetTweetSourceForAnswer(dilemma, dilemma.options.Count),
                    outcome = Read(header.Trim())
                });
                continue;
            }
            var (numberAndSender, condition) = header.Split(" if ") is [var textBeforeCondition, var conditionText]
                ? (textBeforeCondition, conditionText)
                : (header, "");
            var (number, sender) = numberAndSender.Split(' ') is [var id, var person]
                ? (int.Parse(id), person)
                : throw new InvalidDataException(line);
            dilemmas.Add(new()
            {
                ID = number, text = texts.AddTranslations(translations),
                sender = number >= LowestInterviewDilemmaId ? Dilemma.Sender.Media : Enum.Parse<Dilemma.Sender>(sender),
                criteria = condition.Length == 0 ? [] : [.. condition.Split(", ").Select(Condition)],
            });
        }
        return dilemmas;
    }

    private static readonly string[] ComparisonOperators = [">=", ">", "==", "!=", "<=", "<"];

    private static DilemmaCriteria Condition(string text) =>
        text.Split(' ') is [var valueName, var comparison, var number]
            ? new()
            {
                criteria = valueName, comparison = Array.IndexOf(ComparisonOperators, comparison),
                iValue = int.Parse(number)
            }
            : throw new InvalidDataException(text);

    /// <summary>
    /// The social media post that appears after an answer. Each answer has
    /// its own post, but some interviews have one post for all answers.
    /// </summary>
    private static SourceEnum.Source GetTweetSourceForAnswer(Dilemma dilemma, int answerIndex)
    {
        if (dilemma.ID < LowestInterviewDilemmaId)
            return Enum.Parse<SourceEnum.Source>(
                $"Dilemmas_{DilemmasWithSocialMediaPostPerAnswer[dilemma.ID - 1]}_{answerIndex + 1}");
        var interview = $"PreChamp_{dilemma.ID - LowestInterviewDilemmaId}";
        return Enum.TryParse<SourceEnum.Source>($"{interview}_{answerIndex}", out var own)
            ? own
            : Enum.Parse<SourceEnum.Source>($"{interview}_0");
    }

    /// <summary>The numbers of the dilemmas for which there are social media posts about both answers.</summary>
    private static readonly int[] DilemmasWithSocialMediaPostPerAnswer =
    [
        .. Enumerable.Range(0, 51).Where(number => Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_1")
            && Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_2"))
    ];

    private static DilemmaOutcome Read(string effectsText)
    {
        var outcome = new DilemmaOutcome();
        foreach (var effect in effectsText.Split(", "))
        {
            var (name, amount) = effect.Split(' ') is [var kind, var number]
                ? (kind, number)
                : throw new InvalidDataException(effectsText);
            if (name == nameof(DilemmaOutcome.Materials))
            {
                var materialAmounts = amount.Split('/').Select(int.Parse).ToArray();
                outcome.Materials = [.. materialAmounts, .. new int[RewardMaterialKindCount - materialAmounts.Length]];
            }
            else
                (typeof(DilemmaOutcome).GetField(name) ?? throw new InvalidDataException(effectsText)).SetValue(outcome,
                    int.Parse(amount));
        }
        return outcome;
    }
}
