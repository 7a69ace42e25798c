/*
 * Turns dilemmas.txt into a list of questions with their answers, line by line. Build sends a line
 * without indentation to AddQuestion and an indented one to AddAnswer, which adds to the last
 * question in the list, so the order of the lines matters. ReadCondition and ReadOutcome read the
 * parts of a header, and GetTweetSourceForAnswer finds the post from the question's number and the
 * answer's position. A line that doesn't fit ends the reading with an InvalidDataException.
 */
using Backend;
using Career;

namespace CareerTool;

/// <summary>
/// Reads the dilemmas, which are questions to the player between races,
/// and the interview questions from their text file.
/// </summary>
public static class DilemmaFileReader
{
    /// <summary>
    /// Numbers from 1000 on are interviews, which have another way to name their sender and their
    /// posts. The second constant is the length to which each list of materials is filled up.
    /// </summary>
    private const int LowestInterviewDilemmaId = 1000, RewardMaterialKindCount = 9;

    public static List<Dilemma> Build(string folder, TranslationSheetBuilder texts)
    {
        var dilemmas = new List<Dilemma>();
        AuthoredFile.ReadLines(Path.Combine(folder, "dilemmas.txt"), line =>
        {
            // Splits only at the first colon and space, so the texts may contain more of them. A
            // line that passes isn't empty, which the look at its first character below needs.
            if (line.Split(": ", 2) is not [var header, var translations])
                throw new InvalidDataException("There must be a colon and a space before the texts.");
            var text = texts.AddTranslations(translations.Split('|'));
            if (char.IsWhiteSpace(line[0]))
                AddAnswer(dilemmas, header.Trim(), text);
            else
                AddQuestion(dilemmas, header, text);
        });
        // Can be checked only after the last line, because the answers follow their question.
        if (dilemmas.Find(dilemma => dilemma.options.Count == 0) is { } unanswerable)
            throw new InvalidDataException($"dilemmas.txt: question {unanswerable.ID} has no answer.");
        return dilemmas;
    }

    private static void AddQuestion(List<Dilemma> dilemmas, string header, string text)
    {
        var parts = header.Split(" if ");
        if (parts.Length > 2 || parts[0].Split(' ') is not [var numberText, var senderName]
            || !int.TryParse(numberText, out var number))
            throw new InvalidDataException(
                $"\"{header}\" must be NUMBER SENDER or NUMBER SENDER if CONDITIONS. An answer must be indented.");
        // Numbers start at 1 and rise, so none is used twice, and GetTweetSourceForAnswer can take
        // 1 from them to get a position in its list. All interviews therefore come after the other
        // questions.
        if (number <= (dilemmas.Count == 0 ? 0 : dilemmas[^1].ID))
            throw new InvalidDataException($"Question {number} must have a higher number than the one before.");
        dilemmas.Add(new()
        {
            ID = number, text = text, sender = ReadSender(senderName, number),
            criteria = parts.Length == 1 ? [] : [.. parts[1].Split(", ").Select(ReadCondition)],
        });
    }

    private static void AddAnswer(List<Dilemma> dilemmas, string effects, string text)
    {
        if (dilemmas.Count == 0) throw new InvalidDataException("This answer has no question above it.");
        var dilemma = dilemmas[^1];
        var outcome = ReadOutcome(effects);
        // An effect that the answer doesn't have is null, and null < 0 is false, so it passes.
        // Only MN, PT and the materials count as costs here.
        if (dilemma.options.Count == 0
            && (outcome.MN < 0 || outcome.PT < 0 || outcome.Materials?.Exists(amount => amount < 0) == true))
            throw new InvalidDataException("The first answer must cost nothing.");
        // The count is read before Add runs, so it is the position of the new answer: 0 for the
        // first.
        dilemma.options.Add(new()
            { ID = text, tweet = (int)GetTweetSourceForAnswer(dilemma, dilemma.options.Count), outcome = outcome });
    }

    private static Dilemma.Sender ReadSender(string name, int dilemmaId)
    {
        // FindName gives a position in the list of names, which Enum.GetNames sorts by value. The
        // cast is right only if the values of Sender run from 0 without gaps.
        if (dilemmaId < LowestInterviewDilemmaId)
            return (Dilemma.Sender)AuthoredFile.FindName(name, Enum.GetNames<Dilemma.Sender>());
        AuthoredFile.FindName(name, "Interview");
        return Dilemma.Sender.Media;
    }

    /// <summary>
    /// A condition stores the position of its operator, from 0 for &gt;= to 5 for &lt;, so
    /// reordering this list changes the meaning of the data.
    /// </summary>
    private static readonly string[] ComparisonOperators = [">=", ">", "==", "!=", "<=", "<"];

    private static DilemmaCriteria ReadCondition(string text)
    {
        if (text.Split(' ') is not [var valueName, var comparison, var number])
            throw new InvalidDataException($"The condition \"{text}\" must be a name, a comparison and a number.");
        AuthoredFile.FindName(valueName, DilemmaFunctions.ConditionNames);
        return new()
        {
            criteria = valueName, comparison = AuthoredFile.FindName(comparison, ComparisonOperators),
            iValue = AuthoredFile.ReadNumber(number)
        };
    }

    /// <summary>
    /// The social media post that appears after an answer. Each answer has
    /// its own post, but some interviews have one post for all answers.
    /// </summary>
    private static SourceEnum.Source GetTweetSourceForAnswer(Dilemma dilemma, int answerIndex)
    {
        if (dilemma.ID < LowestInterviewDilemmaId)
        {
            // Questions are numbered without regard to gaps in the posts: question 1 uses the
            // first number in the list, whatever it is. Answers count from 1 in these names, but
            // from 0 in those of interviews.
            var postName = dilemma.ID <= DilemmasWithSocialMediaPostPerAnswer.Length
                ? $"Dilemmas_{DilemmasWithSocialMediaPostPerAnswer[dilemma.ID - 1]}_{answerIndex + 1}"
                : "";
            return Enum.TryParse<SourceEnum.Source>(postName, out var source)
                ? source
                : throw new InvalidDataException(
                    $"SourceEnum has no social media post for answer {answerIndex + 1} of question {dilemma.ID}.");
        }
        var interview = $"PreChamp_{dilemma.ID - LowestInterviewDilemmaId}";
        // Interview 1002 looks for PreChamp_2_1 for its second answer, and then for PreChamp_2_0,
        // the post that all its answers can share.
        return Enum.TryParse<SourceEnum.Source>($"{interview}_{answerIndex}", out var own)
            || Enum.TryParse($"{interview}_0", out own)
                ? own
                : throw new InvalidDataException($"SourceEnum has no social media post for interview {dilemma.ID}.");
    }

    /// <summary>The numbers of the dilemmas for which there are social media posts about both answers.</summary>
    private static readonly int[] DilemmasWithSocialMediaPostPerAnswer =
    [
        .. Enumerable.Range(0, 51).Where(number => Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_1")
            && Enum.IsDefined(typeof(SourceEnum.Source), $"Dilemmas_{number}_2"))
    ];

    private static DilemmaOutcome ReadOutcome(string effectsText)
    {
        var outcome = new DilemmaOutcome();
        // The names of effects are the public fields of DilemmaOutcome, so renaming a field also
        // changes what the text file must say.
        var fields = typeof(DilemmaOutcome).GetFields();
        foreach (var effect in effectsText.Split(", "))
        {
            if (effect.Split(' ') is not [var name, var amount])
                throw new InvalidDataException($"The effect \"{effect}\" must be a name and a number.");
            var field = fields[AuthoredFile.FindName(name, [.. fields.Select(field => field.Name)])];
            // A field is null until an effect sets it, which is how a repeated name is noticed.
            if (field.GetValue(outcome) != null) throw new InvalidDataException($"The answer has {name} twice.");
            if (name == nameof(DilemmaOutcome.Materials))
                outcome.Materials = ReadMaterials(amount);
            else
                field.SetValue(outcome, AuthoredFile.ReadNumber(amount));
        }
        return outcome;
    }

    private static List<int> ReadMaterials(string text)
    {
        var amounts = text.Split('/').Select(AuthoredFile.ReadNumber).ToArray();
        // Must come before the filling up, which would otherwise ask for an array of negative
        // length. "2/0/1" becomes 2, 0, 1 and six zeros.
        if (amounts.Length > RewardMaterialKindCount)
            throw new InvalidDataException($"There are only {RewardMaterialKindCount} materials.");
        return [.. amounts, .. new int[RewardMaterialKindCount - amounts.Length]];
    }
}
