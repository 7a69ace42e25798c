using Career;

namespace Backend;

// This part of the record gives access to the career data that many server functions need.
public sealed partial class PlayerRecord
{
    /// <summary>The player's series and championship, and his progress there.</summary>
    public PlayerChampionshipData CareerProgress => Get<PlayerChampionshipData>("ChampionshipData");
    public TeamSerialized CurrentTeam => Get<TeamSerialized>("Team");
    public PartsData Parts => Get<PartsData>("Parts");
    public HeadquartersData Headquarters => Get<HeadquartersData>("Headquarters");
    public DevelopmentCurency Materials => Get<DevelopmentCurency>("DevelopmentCurrency");
    public SponsorPlayerData Sponsor => Get<SponsorPlayerData>("PlayerSponsorData");
    public VehicleOwnership Garage => Get<VehicleOwnership>("LiveriesOwned");
    public Dictionary<string, string> Cosmetics => Get<Dictionary<string, string>>("CosmeticSelection");
    public List<DriverCooldownData> DriverNegotiationCooldowns =>
        Get<List<DriverCooldownData>>("DriverContractCooldown");
    public StoreData Store => Get<StoreData>("StoreData");
    public DilemmaState Dilemmas => Get<DilemmaState>("$dilemma");

    /// <summary>The engine that the player builds himself; null if he hasn't begun one.</summary>
    public CustomEngine? OwnEngine => Has("CustomEngine") ? Get<CustomEngine>("CustomEngine") : null;
}
