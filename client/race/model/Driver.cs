/// <summary>A driver in the current race. The name comes from the team's driver card.</summary>
public sealed class Driver : Person, IPerson, ISessionDriver
{
    private SimulationTeamData? mTeamData;
    private int mTeamDriverID;
    private Team? mTeam;

    /// <summary>Which of the team's cars the driver has: 0 or 1.</summary>
    public int teamDriverID => mTeamDriverID;

    public void SetTeam(SimulationTeamData inTeam, int inDriverID)
    {
        mTeamData = inTeam;
        mTeamDriverID = inDriverID;
        mTeam = null;
    }

    public void SetName(DriverInventoryItem card) =>
        SetName(card.firstName, card.lastName, card.threeLetterName, card.gender);

    private void SetName(string firstName, string lastName, string threeLetterName, Gender driverGender)
    {
        SetName(firstName, lastName, threeLetterName);
        mGender = driverGender;
    }

    public SimulationTeamData? GetSimTeamData() => mTeamData;
    public override Team? GetTeam() => mTeam ??= Game.instance.teamManager.GetTeamFromSimData(mTeamData);
    public bool IsPlayersDriver() => mTeamData != null && mTeamData == Game.instance.player.team.simTeamData;
    public TeamColor GetTeamColor() => mTeamData!.GetTeamColor();

    // ---- How texts refer to the driver ----

    /// <summary>
    /// The driver's last name. If a driver of another team has the same last name,
    /// it is shortened to three letters, and the name of the driver's team is added.
    /// </summary>
    public string nameInRace
    {
        get
        {
            if (mTeamData == null || IsPlayersDriver()) return lastName;
            foreach (var vehicle in Game.instance.vehicleManager.vehicles)
                if (vehicle.driver.mTeamData != mTeamData && vehicle.driver.lastName == lastName)
                    return $"{threeLetterLastName} {mTeamData.name}";
            return lastName;
        }
    }

    string IPerson.lastName => nameInRace;

    private RacingVehicle? Vehicle => Game.instance.vehicleManager.GetVehicle(this);
    float ISessionDriver.fastestLapTime => Vehicle?.vehicleData.fastestLapTime ?? 0;
    int ISessionDriver.standingsPosition => Vehicle?.standingsPosition ?? 0;
    string ISessionDriver.tyreCompoundTextKey =>
        TyreSet.GetNameKey(Vehicle?.vehicleData.tyreSet.mCompound ?? TyreSet.Compound.Soft);
}
