/// <summary>
/// The steps of which placeholders such as PlayerTeam_Status1Driver_LastName
/// consist. <see cref="TextPlaceholderResolvers"/> defines what each step does.
/// </summary>
public static partial class CriteriaEnum
{
    /// <summary>
    /// Separates the keywords of a path, so no keyword may contain it.
    /// PlayerTeam_Status1Driver_LastName splits into three names. An empty text, or a doubled
    /// separator as in PlayerTeam__Name, yields an empty name, which is not defined here, so
    /// GetEntry throws.
    /// </summary>
    public const char splitChar = '_';

    /// <summary>
    /// The keywords of which placeholders in texts consist. For example, PlayerTeam_Status1Driver_LastName
    /// has three keywords: the player's team, its first driver, and his last name. Texts contain the names
    /// of keywords, and may contain their numbers, so don't change either. A text that uses a keyword
    /// without an entry in <see cref="TextPlaceholderResolvers"/> causes an exception.
    /// </summary>
    public enum Criteria
    {
        /// <summary>
        /// Numbers follow from position, counted from 0: CurrentCircuit is 0, MediaPerson is 1.
        /// Inserting, removing or sorting names shifts the number of each later one. GetEntry
        /// matches names exactly, including case.
        /// </summary>
        CurrentCircuit, MediaPerson, AverageRainType, AverageCloudType, Fan, Engineer, PlayerDriver,
        SenderGivenBetterPart, EngineBoughtID, MersualtRep, KitanoRep, TectraRep, HammerRep, String, Number, Driver1,
        /// <summary>
        /// Name, FirstName and LastName need an object before them, which decides what they write.
        /// Team works both ways: at the start of a path it is the game's current team, but after a
        /// driver it is that driver's team.
        /// </summary>
        Name, Player, FirstName, Subject, AnyDriver, LastName, SubjectTeam, Part, BestPartTeam, MechanicDriver, Team,
        /// <summary>
        /// Money and Number2 both read intValue2, so in one text they show the same amount, once as
        /// currency and once as a plain number.
        /// </summary>
        FloatNumber, Percentage, Money, Number2, ExpertTrackName, StrugglerTrackName, BigCrashLocation, Rival,
        TeammateRival, FoughtWith, Tier1, Tier2, Tier3, MonthName, Driver, NextYear, SponsorLiaisonFirstName,
        SponsorName, ThisYear, SponsorExpiryYear, SponsorTargetRaceWins, TargetRaceCountry, TargetRaceYear, Country,
        TheCountry, SponsorSackableStaffMember, ScoutingTime, PlayerDriver1, PlayerDriver2, FactoryWorkingHours,
        AverageFactoryWorkingHours, MechanicsAvailable, PartDesignTimeLeft, NewCarDesignTimeLeft, TyreType, HeatType,
        WeatherType, DesignersAvailable, CurrentDesignStaffWorkingHours, AverageDesignStaffWorkingHours, TeamName,
        CurrentRoundNumber, FinalRoundNumber, AmountOfSpares, CalendarRace, EventNumber, EventName, RaceNumber,
        PreferencesArea, DriverFirstName, EngineerFirstName, MechanicFirstName, Mechanic, Favourite, TeamAppliedTo,
        Building, Level, VoteOutcome, PartCamelCase, RuleRaceAverageLaps, RuleOldCircuitName, RuleOldCircuitLayout,
        RuleNewLayout, RuleOldTrack, RuleNewTrack, RuleNewCircuitName, RuleNewCircuitLayout, FastPitSpeedLimit,
        SlowPitSpeedLimit, FuelWeight, RuleSessionLength, RuleOldTrackName, RuleNewTrackName, LargePitCrewCost,
        TyreCost, RefuellingCost, PromotionBonus, LastPlaceBonus, MinimumERSCost, Year, TwoYearsAhead,
        ProjectedPartDesignDays, PlayerVotePrice, PayDriverAmount, Series, ChallengesRemainingToComplete, Layout,
        ChangeLiveryCost, PatienceExpendedCooldownAmount, FastestLapTime, AverageLapTime, SlowestLapTime,
        CorruptSaveGame, DilemmaTransaction, DilemmaMechanicRelationshipChange, DilemmaMarketabilityChange,
        DilemmaPart, DilemmaPartRiskIncrease, DilemmaMechanicPitStop, DilemmaMoraleChange,
        DilemmaChairmanHappinessChange, DilemmaTraitAdded, CalendarCircuit, CalendarChampionship, Acronym,
        CalendarPartName, CarPartStat, CalendarPerson, Sponsor, CarPart, PerformanceColoured, MaxPerformanceColoured,
        ReliabilityColoured, PlayerTargetPosition, HQPartDesignDays, HQNextLevelPartDesignDays, HQPartDevStaff,
        HQNextLevelPartDevStaff, HQScoutingDriverTier, HQNextLevelScoutingDriverTier, HQRoadCarIncome,
        HQNextLevelRoadCarIncome, HQTourCentreIncome, HQNextLevelTourCentreIncome, HQThemeParkIncome,
        HQNextLevelThemeParkIncome, KnowledgeLevel, KnowledgeAmount, HQBuilding, NextLevel, BuildCost, UpgradeCost,
        MaxLevel, HQsBuilding, BuildTime, UpgradeTime, KnowledgeCompound, DilemmaBonus, Parts, DilemmaTeam,
        DilemmaSubject, DilemmaTraitName, ContractOfferRacesToGo, ChallengeName, DriverName, PersonalityTraitName,
        MechanicRelationshipDriver, MechanicRelationshipWeeks, Teammate, SupplierOriginalPrice,
        SupplierDiscountPercent, NewTrackLayout, CircuitName, Points, FinancesCost, FinancesAmountOfTransactions,
        Driver2, WeeksUntilRace, TrackGuideLaps, TrackGuideLapLength, Time, PitStrategy, PitFuelLaps, PitTyreCompound,
        /// <summary>
        /// Days and Minutes are written just like Number, from intValue1 or the ordinal text. The
        /// unit has to stand in the text itself.
        /// </summary>
        Days, AmountOfNewParts, Minutes, CurrentChallengeName, Month, Reward, RiskString, ContractNegsYear,
        ContractNegsMonth, ContractNegLastName, CarPartName, SupplierName, DriverNameShort, PersonNameShort,
        BuildingName, NextYearCarInvestement, BuildingInfoName, Championship, DCPosition, RoundNumber, ContractJob,
        Feet, Inches, Number3, RandomChampionship, SessionType, HQImproveSlots, HQNextLevelImproveSlots, SessionTime,
        Age, PartSet, TyreSupplierCost, ShortName, ColorCode, EndColorCode, Job, VoteResult, PlayerTeam, PartType,
        Session, RandomTeam, VoteTopic, TheChampionship, WorkshopErrorType, WorkshopCreatorName, ModName, ModID,
        ModStatus, DuplicateDatabaseType, GXWebsiteLink, Tier1GT, Tier2GT, NeededCarPosition, HotStreakPosition,
        Subject2, ChampionshipAbove, PersonalityTrait, StatModifier, MarketabilityModifier, WageModifier, Cost,
        PitStopTime, SetupQuality, IAPDiscount, ErrorCode, Description, State, SlotName, IAPSaving, EngineFormula,
        /// <summary>
        /// Status1Driver belongs to the table for teams, so a team must come before it, as in
        /// PlayerTeam_Status1Driver. OrdinalNumber is handled like Number and gives an ordinal only
        /// if the caller supplied one.
        /// </summary>
        TheName, Prize, OrdinalNumber, TargetChampionship, PriceMillions, PriceMillions2, Status1Driver, TradeDriver,
        /// <summary>
        /// Number2Decimals is unrelated to Number2: it writes floatValue1 with two decimals, so
        /// 3.14159 becomes 3.14. Number1 is another name for Number.
        /// </summary>
        Tier, PartRating, Number1, Number2Decimals, String2, TimeRemaining, LapsRemaining, OvertakeDriver,
        OvertakenDriver, OvertakePosition, CurrentWeather, PredictedWeather, TimeToWeatherChange, TeammateLastName,
        PenaltyType, PointsDeductionAmount, GridPositionPenaltyAmount, RacePositionPenaltyAmount, PenaltyTime,
        /// <summary>
        /// Teammte is a keyword in its own right beside Teammate and leads to the same person.
        /// Renaming it would break texts that spell it this way. PART writes the same name as Part,
        /// without turning it into capitals.
        /// </summary>
        SafetyCarReturnLaps, Teammte, BlueFlagDriver, PART, AggressiveDriverTeam, AggressiveDriver,
        /// <summary>
        /// Number2SessionPlacePlayerDriver gives whoever is second in the standings, whether or not
        /// the player employs that driver. FastestLap writes the same time as FastestLapTime.
        /// </summary>
        AggressiveDriverLastName, Sender, EventPosition, NextRace, FastestLap, Number2SessionPlacePlayerDriver,
        Position, Number1SessionPlacePlayerDriver, OvertakeVictim, CurrentCompound, PreviousLapTime, AttackingDriver,
        TeamOrderVictim, PurpleSectorNumber, PurpleSectorTime, GreenSectorNumber, GreenSectorTime, FastestPitstopTime,
        LapCount, ImpactVictim, PenaltyAmount, TheChampionshipUpperCase, TheAcronym, Case, Event, SimulationLaps,
        SimulationMins, AmountOfPitstops, SponsorTargetPosition, AdjustmentTime, PlayerDriverReserve, NewSetupTime,
        StewardsInvestigationDriver1, StewardsInvestigationDriver2, PenaltyDriver, ChampionshipAcronym, MediaOutlet,
        /// <summary>
        /// Number1TC leads to the team of the first driver in the standings, not to the top of a
        /// separate ranking of teams. Number1Place and Number1DC lead to that driver.
        /// </summary>
        RandomDriver, RandomMediaOutlet, Number2Place, Number1Place, Number1TC, Location, Number1DC, Number2DC,
        RandomSessionDriver, RandomPlayerDriver, Number9Place, TwitterName, DOBLong, DOBShort, Brakes, Gearbox,
        /// <summary>
        /// Enum is a step after a circuit. It yields a value to compare in a condition and writes
        /// no text.
        /// </summary>
        Builder, PreviousRace, Enum, MoneyWithSign, HQProject, Text, Last, GMAHead, Numero, FETeamPrincipalName,
        /// <summary>
        /// Add a new keyword after Count. Placed before it, the new name would change the number of
        /// Count and of whatever else follows.
        /// </summary>
        FETeamPrincipalTeam, Count,
    }
}
