/// <summary>A driver in the current race, with the values that texts can use.</summary>
public interface ISessionDriver : IPerson
{
    float fastestLapTime { get; }
    int standingsPosition { get; }
    string tyreCompoundTextKey { get; }
}

/// <summary>
/// A person whose year of birth is known, so that posts can mention it. Some fans have it in their user names.
/// </summary>
public interface IHasBirthYear
{
    int GetDateOfBirthYear();
}

public interface ITeamValuesForTexts
{
    string teamName { get; }
    IPerson? driver1 { get; }
}

public interface ICircuitValuesForTexts : IGenderedWord
{
    /// <summary>The text key of the circuit's name.</summary>
    string Name { get; }
    Enum CircuitEnum { get; }
}

public interface IChampionshipValuesForTexts
{
    string Name { get; }
}

public interface IPlayerValuesForTexts
{
    string name { get; }
    ITeamValuesForTexts? team { get; }
}
