using Career;

namespace Backend;

// This part of the record gives access to the career data that many server functions need.
public sealed partial class PlayerRecord
{
    /// <summary>The player's series and championship, and his progress there.</summary>
    public PlayerChampionshipData CareerProgress => Get(PlayerDataKeys.CHAMPIONSHIP_DATA);
    public TeamSerialized CurrentTeam => Get(PlayerDataKeys.DECK_NAME);
    public PartsData Parts => Get(PlayerDataKeys.PARTS);
    public HeadquartersData Headquarters => Get(PlayerDataKeys.HEADQUARTERS_DATA);
    public DevelopmentCurency Materials => Get(PlayerDataKeys.DEVELOPMENT_CURRENCY);
    public SponsorPlayerData Sponsor => Get(PlayerDataKeys.SPONSOR_DATA);
    public VehicleOwnership Garage => Get(PlayerDataKeys.PLAYER_VEHICLE_OWNERSHIP);
    public Dictionary<string, string> Cosmetics => Get(PlayerDataKeys.COSMETICS_SELECTION);
    public List<DriverCooldownData> DriverNegotiationCooldowns =>
        Get(PlayerDataKeys.DRIVER_CONTRACT_COOLDOWN);
    public StoreData Store => Get(PlayerDataKeys.STORE_DATA);
    public DilemmaState Dilemmas => Get(PrivateDataKeys.Dilemmas);

    /// <summary>The engine that the player builds himself; null if he hasn't begun one.</summary>
    public CustomEngine? OwnEngine => Has(PlayerDataKeys.CUSTOM_ENGINE) ? Get(PlayerDataKeys.CUSTOM_ENGINE) : null;

    /// <summary>
    /// Whether the player is still in the tutorial. It ends with his first
    /// race in a championship, even if his game hasn't reported the last step.
    /// </summary>
    public bool IsInTutorial => !Get(PlayerDataKeys.TUTORIALS_FINISHED_FLAG) && Statistics.RacesAfterTutorial == 0;

    /// <summary>
    /// Whether a new team still has both drivers with whom it was founded. The first new one
    /// accepts any offer. The game announces this by the same rule, so the two must agree.
    /// </summary>
    public bool IsSigningFirstDriver => !Get(PlayerDataKeys.TUTORIALS_FINISHED_FLAG) && CareerProgress.Series == 0
        && CurrentTeam.Drivers.All(driver => ComputerTeams.InitialDriverIDs.Contains(driver.ItemId));
}
