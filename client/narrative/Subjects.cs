/// <summary>A driver in the current race, as texts speak of one.</summary>
public interface ISessionDriver : IPerson
{
    float fastestLapTime { get; }
    int standingsPosition { get; }
    string compoundKey { get; }
}

/// <summary>Someone whose year of birth is known: fans show it in their names.</summary>
public interface IHasBirthYear
{
    int GetDateOfBirthYear();
}

public interface ITeamSubject
{
    string teamName { get; }
    IPerson? driver1 { get; }
}

public interface ICircuitSubject : IGenderedWord
{
    /// <summary>The text key of its name.</summary>
    string Name { get; }
    Enum CircuitEnum { get; }
}

public interface IChampionshipSubject
{
    string Name { get; }
}

public interface IPlayerSubject
{
    string name { get; }
    ITeamSubject? team { get; }
}
