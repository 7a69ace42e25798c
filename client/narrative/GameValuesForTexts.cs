/// <summary>
/// The values of the game that texts and conditions can use. This class returns sample values, so that
/// texts still make sense while no game is running. <see cref="LiveGameValuesForTexts"/> returns the real values.
/// </summary>
public class GameValuesForTexts
{
    public virtual IPlayerValuesForTexts? Player => SampleValues.Player;
    public virtual ITeamValuesForTexts? Team => SampleValues.Team;
    public virtual IPerson? Engineer => SampleValues.Engineer;
    public virtual IChampionshipValuesForTexts? Championship => SampleValues.Championship;

    /// <summary>The player's championship series, counted from 0.</summary>
    public virtual int SeriesID => 2;

    // Values of the current race

    public virtual ICircuitValuesForTexts? Circuit => SampleValues.Circuit;
    public virtual IReadOnlyList<IPerson> Standings => SampleValues.Drivers;
    public virtual IPerson? PlayerDriver(int car) => SampleValues.Drivers[car];
    public virtual int SponsorTargetPlace => 4;
    public virtual int CurrentLap => 18;
    public virtual int LapsRemaining => 7;
    public virtual float ElapsedRaceSeconds => 1520;
    public virtual (Enum? cloud, Enum? rain) AverageWeather => (null, null);

    public virtual IPerson? CreateFan() => new Fan();

    public virtual string TutorialTeamPrincipalName => "Marit Solheim";
    public virtual string TutorialTeamName => "Voltane";

    /// <summary>
    /// A random driver of the race. The last one in the standings is never chosen, unless he is the only one.
    /// </summary>
    public IPerson RandomDriver() =>
        Standings[Standings.Count > 1 ? RandomUtility.GetRandom(0, Standings.Count - 1) : 0];

    private static class SampleValues
    {
        private sealed class SampleDriver : Person, ISessionDriver, IHasBirthYear
        {
            public float fastestLapTime => 83.456f;
            public int standingsPosition { get; init; }
            public string tyreCompoundTextKey => Texts.TyreSoft;
            public int GetDateOfBirthYear() => 2007;
            public override object GetTeam() => Team;
        }

        private sealed record SampleTeam(string teamName, IPerson? driver1) : ITeamValuesForTexts;

        private sealed record SamplePlayer(string name, ITeamValuesForTexts? team) : IPlayerValuesForTexts;

        private sealed record SampleChampionship(string Name) : IChampionshipValuesForTexts;

        private sealed record SampleCircuit(string Name, string GenderTableKey, Enum CircuitEnum)
            : ICircuitValuesForTexts;

        public static readonly IPerson[] Drivers =
        [
            CreateDriver("Ines", "Halloran", Person.Gender.Female, 1),
            CreateDriver("Rafael", "Quiroval", Person.Gender.Male, 2),
            CreateDriver("Zane", "Okembe", Person.Gender.Male, 3)
        ];
        public static readonly IPerson Engineer = CreateDriver("Tilda", "Renqvist", Person.Gender.Female, 0);
        public static readonly ITeamValuesForTexts Team = new SampleTeam("Corvane", Drivers[0]);
        public static readonly IPlayerValuesForTexts Player = new SamplePlayer("Corvane", Team);
        public static readonly IChampionshipValuesForTexts Championship = new SampleChampionship("Harbour Trophy");
        public static readonly ICircuitValuesForTexts Circuit =
            new SampleCircuit(Texts.CircuitTondela, Texts.CircuitTondela, DayOfWeek.Sunday);

        private static SampleDriver CreateDriver(string firstName, string last, Person.Gender gender, int position) =>
            new()
            {
                mName = $"{firstName} {last}", mFirstName = firstName, mLastName = last, mGender = gender,
                standingsPosition = position,
            };
    }
}

public sealed partial class Services
{
    public GameValuesForTexts GameValuesForTexts { get; set; } = new();
}
