namespace Career;

/// <summary>Server functions for the time after a race: results, rewards and drivers' experience.</summary>
public interface IPostRaceFunctions
{
    void PostRace_LocalSimPlayerResult(RequestPostRaceResults request);
    void PostRace_SinglePlayerResult(SinglePlayerResultRequest request);
    PostRaceResultState PostRace_GetResultState();
    PostRaceProcessingResult PostRace_ProcessResults();
    RewardsResult PostRace_DoPostRaceStatsAndRewards();
    List<PostRaceDriverResult> PostRace_ProcessDrivers();
    PostRaceCareerUpdateReply PostRace_DoPostRaceTicks();
    void PostRace_SetResultStateToProcessed();
    PostRaceTicksResult PostRace_ForfeitRace();
}

public class RequestPostRaceResults : RequestBase
{
    public string message = "";
}

public class SinglePlayerResultRequest : RequestBase
{
    /// <summary>The finishing places of both drivers, and their places on the grid.</summary>
    public int D1Pos, D2Pos, Q1, Q2;

    /// <summary>The place that the sponsor asks for. The backend ignores it.</summary>
    public int SP;

    /// <summary>Which driver had the fastest lap and the pole position: 1 or 2, or 0 for neither.</summary>
    public int FL, P;

    /// <summary>The number of pit stops.</summary>
    public int Pits;
}

/// <summary>
/// The reply to <see cref="IPostRaceFunctions.PostRace_DoPostRaceTicks"/>: what the race has changed, such
/// as contracts and parts, and the player's new balances of money (<c>MN</c>) and tokens (<c>PT</c>).
/// </summary>
public class PostRaceCareerUpdateReply : PostRaceTicksResult
{
    public int? MN, PT;
}

public enum RaceResultState { Waiting, HasResult, ProcessedResult }

public class PostRaceResultState
{
    public int State;
    public bool HasImprovedParts;

    /// <summary>
    /// Whether the player's last match is still running, so that its result can arrive at any moment.
    /// </summary>
    public bool IsInMatch;
}

public class PostRaceProcessingResult
{
    public RewardsResult RewardsResult = new();
    public PostRaceTicksResult TicksResult = new();
    public List<PostRaceDriverResult> DriverResults = [];
}

public class PostRaceTicksResult
{
    public List<DriverContractData> driverContracts = [];
    public List<DriverCooldownData> DriverContractCooldown = [];
    public int? DilemmaRaces;
    public HeadquartersData? headquarters;
    public PartsData? carParts;
    public SponsorPlayerData? sponsor;
    public PlayerSeasonPassData? seasonPass;

    /// <summary>
    /// The rewards of the previous season pass that the player had earned but not claimed. He gets
    /// them automatically after that season pass has ended. Empty if there are none.
    /// </summary>
    public List<GlobalPlayerResult> lastPass = [];
}

public class DriverContractData
{
    public string ID = "";
    public int contract;
}

public class PostRaceDriverResult
{
    /// <summary>The driver card's item id.</summary>
    public string ID = "";

    /// <summary>The driver's experience, and how much of it he gained in the race.</summary>
    public int XP, GainedXP;
    public bool? WillRenew;
    public List<TemporaryTrait> Traits = [];
    public int[] AddedTraits = [], RemovedTraits = [];
}

public class RewardsResult
{
    public PlayerRewardResult? Rewards;
    public RewardsDelta RewardsDelta = new();
    /// <summary>Whether the race counts in the career statistics.</summary>
    public bool StoredResults;

    /// <summary>The finishing places of both drivers, from 1.</summary>
    public int D1P, D2P;

    /// <summary>The race's <see cref="VLTShared.GameModes"/>, as a number.</summary>
    public int GM;

    /// <summary>The better driver's finishing place, from 0.</summary>
    public int Pos;

    /// <summary>Whether the team had the fastest lap, had the pole position, and beat its rival.</summary>
    public bool FL, P, R;

    /// <summary>Whether the team was disqualified.</summary>
    public bool DQ;
    public bool AS; // not used

    /// <summary>When the shop's deal for a promotion ends, in milliseconds since 1970; -1 without a deal.</summary>
    public long RD = -1;
    public int Pts, EventPts, EventID, EventNumber, EventDay, RaceIndex, TotalPoints;
    public bool Promoted;
    public int Pits;
    /// <summary>The materials that the player has won.</summary>
    public AwardDevelopmentCurrencyData? DC;
    public int? RankPoints;
    public ExhbitionData? Exhibition;
    public int? ChampID;

    /// <summary>The finishing place that the sponsor asked for; 0 if there was no target.</summary>
    public int SponsorTarget;
    public int TournamentID, TournamentPts, TournamentPos, TournamentDayIndex;
}

public class RewardsDelta
{
    /// <summary>Money, tokens, event currency, tournament tokens and instant research.</summary>
    public int? MN, PT, EC, TT, IR;

    /// <summary>
    /// How much of the prize money comes from the sponsor's target, and how much from the drivers' traits.
    /// </summary>
    public int SponsorMoney, TraitMoney;
}

public class AwardDevelopmentCurrencyData
{
    public DevelopmentCurency DevCurrency = new();

    /// <summary>
    /// How much the player has won of each material, without the
    /// extra materials that traits and a membership give him.
    /// </summary>
    public int[] Delta = new int[9];
    public List<TraitDevItem> TraitDeltas = [];

    /// <summary>
    /// The type and the amount of the extra material for a player with a membership. The type is -1 if he gets none.
    /// </summary>
    public int DevItem = -1, Amount;
}

public class TraitDevItem
{
    public int TraitId;
    public List<ShortDevItem> Items = [];
}

public class ShortDevItem
{
    public int DevItem, Amount;
}
