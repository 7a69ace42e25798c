/// <summary>
/// The tables of fixed data, such as countries and portraits. They exist as long as the application runs.
/// </summary>
public sealed class ReferenceDatabases
{
    public readonly NationalitiesDatabase nationalitiesDatabase = new();
    public readonly DemographicsDatabase demographicsDatabase = new();
    public readonly PortraitsDatabase portraitsDatabase = new();
    public readonly RegenRules regenRules = new();
    public readonly NameBuilder nameBuilder = new();
    public readonly PortraitManager portraitManager;
    public readonly PressDatabase pressDatabase = new();
    public readonly UniquePeopleDatabase uniquePeopleDatabase = new();
    public readonly TweetsDatabase tweetsDatabase = TweetsDatabase.LoadBuiltIn();

    public ReferenceDatabases() => portraitManager = new(this);
}

public sealed partial class Services
{
    private ReferenceDatabases? _peopleGenerationData;

    public ReferenceDatabases PeopleGenerationData => _peopleGenerationData ??= new();
}
