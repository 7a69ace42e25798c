namespace Career;

public class UserVersionData { public string userClientVersion = ""; }

/// <summary>One deal of the day: which item of which store fills a slot, and for how long.</summary>
public class StoreDeal
{
    public string SlotID = "", ItemID = "", StoreID = "";
    public int DaysRemaining;
    public DateTime RefreshTime;
}

/// <summary>What waits for the player, told at every start.</summary>
public class LoginResponse
{
    public int Races;
    public bool HasDilemma, HasRaceFees;

    /// <summary>The game was killed in a race of the tournament, which counts as run.</summary>
    public bool HasLostRace;
    public int State;
    public bool HasImprovedParts;
    public List<StoreDeal> StoreDeals = [];
}
