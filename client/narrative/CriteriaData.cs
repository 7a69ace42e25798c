using System.Text;

/// <summary>A path to a value of the running game, such as PlayerTeam_Status1Driver_LastName.</summary>
public sealed class CriteriaData
{
    public readonly List<CriteriaEnum.Criteria> criteria = [];
    public string criteriaString = "";

    /// <summary>
    /// Parses a path such as PlayerTeam_Status1Driver_LastName. If one of its steps is unknown,
    /// logs a warning and uses the first member of <see cref="CriteriaEnum.Criteria"/> for this step.
    /// </summary>
    public static CriteriaData GetCriteriaData(string text)
    {
        var data = new CriteriaData { criteriaString = text };
        foreach (var step in text.Replace(" ", "").Split(CriteriaEnum.splitChar))
        {
            if (!Enum.TryParse<CriteriaEnum.Criteria>(step, out var criterion))
                Debug.LogWarning($"Could not parse {step}.");
            data.criteria.Add(criterion);
        }
        return data;
    }

    /// <summary>
    /// Finds the value of a placeholder such as PlayerTeam_Status1Driver_LastName: goes from the player's team
    /// to its driver, and on to his last name. If there is a <paramref name="builder"/>, texts and numbers are
    /// written to it. Without one, returns the object that the placeholder stands for; null if there is none.
    /// </summary>
    public object? GetData(StringBuilder? builder = null, StringVariableParser? values = null)
    {
        object? value = null;
        values ??= new();
        foreach (var step in criteria)
        {
            value = CriteriaEnum.GetData(step, value, builder, values);
            if (value != null || builder != null) continue;
            Debug.Log($"Could not find an object for <color=white>{step}</color>");
            return null;
        }
        return value;
    }

    public Type GetDataType() => CriteriaEnum.GetDataType(criteria[^1]);

    public override string ToString() =>
        Convert.ToString(GetData(), System.Globalization.CultureInfo.InvariantCulture) ?? "";
}

public static partial class CriteriaEnum
{
    /// <summary>Resolves one step of a path, starting from the object that the previous steps have reached.</summary>
    /// <exception cref="NotImplementedException">This object has no such step.</exception>
    public static object? GetData(Criteria step, object? from, StringBuilder? builder, StringVariableParser values)
    {
        var errorMessageStart = "Criteria value";
        var steps = TextPlaceholderResolvers.GlobalKeywordResolvers;
        foreach (var table in TextPlaceholderResolvers.KeywordResolversByObjectType)
        {
            if (!table.Of.IsInstanceOfType(from)) continue;
            errorMessageStart = table.Fault;
            steps = table.Steps;
            break;
        }
        return steps.TryGetValue(step, out var resolver)
            ? resolver.Resolve(from, builder, values)
            : throw new NotImplementedException($"{errorMessageStart} is not implemented: {step}");
    }

    /// <summary>
    /// Returns the type of a placeholder's value. Only the placeholder's last
    /// step decides this type: for PlayerTeam_Status1Driver, pass Status1Driver.
    /// </summary>
    public static Type GetDataType(Criteria step) => step switch
    {
        Criteria.Enum => typeof(Enum),
        Criteria.Position => typeof(int),
        Criteria.FastestLapTime or Criteria.FastestLap => typeof(float),
        Criteria.Status1Driver => typeof(IPerson),
        Criteria.TheName => typeof(string),
        Criteria.Brakes or Criteria.Gearbox => throw CreateUnknownTypeError(step),
        _ => TextPlaceholderResolvers.GlobalKeywordResolvers.GetValueOrDefault(step)?.ResultType
            ?? throw CreateUnknownTypeError(step),
    };

    /// <summary>
    /// Whether a person can be the author of a post. <paramref name="step"/>
    /// says what kind of author the post needs, such as a fan.
    /// </summary>
    public static bool IsPersonValidSender(IPerson? person, Criteria step) =>
        person != null && AuthorValidatorsByCriteria.TryGetValue(step, out var isValid) && isValid(person);

    private static readonly Dictionary<Criteria, Func<IPerson, bool>> AuthorValidatorsByCriteria = new[]
        {
            (Kind: nameof(Fan), Steps: (Criteria[])[Criteria.Fan]),
            (Kind: nameof(TeamEngineer), Steps: [Criteria.Engineer]),
            (Kind: nameof(DriverInventoryItem), Steps:
            [
                Criteria.PlayerDriver, Criteria.Driver1, Criteria.Driver, Criteria.PlayerDriver1,
                Criteria.PlayerDriver2, Criteria.Driver2, Criteria.Status1Driver
            ]),
            (Kind: "", Steps:
            [
                Criteria.MediaPerson, Criteria.MersualtRep, Criteria.KitanoRep, Criteria.TectraRep, Criteria.HammerRep,
                Criteria.Subject, Criteria.Teammate, Criteria.Subject2, Criteria.Number2SessionPlacePlayerDriver,
                Criteria.Number1SessionPlacePlayerDriver, Criteria.OvertakeVictim, Criteria.TeamOrderVictim,
                Criteria.RandomDriver,
                Criteria.Number2Place, Criteria.Number1Place, Criteria.Number1DC, Criteria.Number2DC,
                Criteria.RandomSessionDriver,
                Criteria.RandomPlayerDriver, Criteria.Number9Place
            ]),
        }.SelectMany(kind => kind.Steps.Select(step => (step, kind.Kind)))
        .ToDictionary(stepAndAuthorKind => stepAndAuthorKind.step,
            stepAndAuthorKind => (Func<IPerson, bool>)(person =>
                stepAndAuthorKind.Kind.Length == 0 || person.GetType().Name == stepAndAuthorKind.Kind));

    private static NotImplementedException CreateUnknownTypeError(Criteria step) =>
        new($"Criteria type is not implemented: {step}");
}
