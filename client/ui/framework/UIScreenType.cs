/*
 * Names the screens and tells when a screen is loaded, which others it needs and which screens
 * form a set. The first two answers come from attributes on the enum's members, read by
 * reflection: load types once into a dictionary, required screens anew at each call. The sets are
 * a separate table, indexed by the number of a UIScreenSet.Type, and nothing here compares it with
 * the attributes. A new screen therefore needs a load type at its member and, if it is to belong
 * to a set, an entry in the table as well.
 */
using System.Reflection;
using static UIScreenAttribute.LoadType;

/// <summary>
/// Every screen. A value's name is the name of its scene, of the scene's root and of the screen's class.
/// </summary>
public enum UIScreenType
{
    /// <summary>
    /// Being -1, this leaves 0 for the first real screen. It has no attribute, so GetLoadType
    /// answers Permanent for it, and UIScenes.PageTypes leaves it out because it has no class to
    /// build.
    /// </summary>
    None = -1,
    /// <summary>
    /// Numbers count up from 0 in the order of declaration, so a value inserted in the middle
    /// shifts those after it. UIScenes.RegisterScenes looks for a non-abstract UIScreen subclass
    /// with exactly the member's name and throws for a page without one, so a member and its class
    /// must be renamed together.
    /// </summary>
    [UIScreen(Permanent)] LegalScreen,
    [UIScreen(Permanent)] LoginScreen,
    [UIScreen(Permanent)] PreferencesScreen,
    [UIScreen(Permanent)] TitleLoadingScreen,
    [UIScreen(Permanent)] SessionLoadingScreen,
    [UIScreen(Permanent)] RaceWithFriendsLoadingScreen,
    [UIScreen(Permanent)] Tutorials,
    [UIScreen(Permanent)] TutorialTooltips,
    /// <summary>
    /// Belongs to the Frontend set, although the six values before it form the Core set.
    /// </summary>
    [UIScreen(Permanent)] LeaderboardScreen,
    [UIScreen(Temporary)] PostRaceRewardsScreen,
    [UIScreen(Temporary)] PostRaceMaterialsScreen,
    [UIScreen(Temporary)] RaceWithFriendsResultsScreen,
    [UIScreen(Temporary)] MastersLeaderboardScreen,
    [UIScreen(Permanent)] CalendarScreen,
    /// <summary>
    /// Temporary, yet listed in the Frontend set beside permanent screens such as HomeScreen.
    /// GetScreens returns both kinds unfiltered, so a caller that treats them differently has to
    /// ask GetLoadType as well.
    /// </summary>
    [UIScreen(Temporary)] CarScreen,
    [UIScreen(Temporary)] CarDetailsScreen,
    [UIScreen(Temporary)] ChampionshipPromotionScreen,
    [UIScreen(Temporary)] ComparisonScreen,
    [UIScreen(Temporary)] ContractNegotiationScreen,
    [UIScreen(Permanent)] CreateLobbyScreen,
    [UIScreen(Temporary)] CreditsScreen,
    [UIScreen(Temporary)] DriverDetailsScreen,
    [UIScreen(Temporary)] DriverScreen,
    [UIScreen(Temporary)] DriverStrategyOptionsScreen,
    [UIScreen(Temporary)] DriverStrategyScreen,
    [UIScreen(Temporary)] EditProfileScreen,
    [UIScreen(Temporary)] EngineerApplicationsScreen,
    [UIScreen(Temporary)] EngineSelectionScreen,
    [UIScreen(Temporary)] EngineUpgradeScreen,
    [UIScreen(Temporary)] EngineSwapScreen,
    [UIScreen(Temporary)] EventsScreen,
    [UIScreen(Temporary)] EventsSelectTeamScreen,
    [UIScreen(Temporary)] ExhibitionRaceScreen,
    [UIScreen(Temporary)] FitPartsScreen,
    [UIScreen(Temporary)] GarageScreen,
    [UIScreen(Temporary)] HireStaffScreen,
    [UIScreen(Permanent)] HomeScreen,
    [UIScreen(Temporary)] HQProjectsScreen,
    [UIScreen(Temporary)] HQScreen,
    [UIScreen(Temporary)] LeadEngineerDetailsScreen,
    [UIScreen(Temporary)] LeagueIntroScreen,
    [UIScreen(Temporary)] LiveryScreen,
    [UIScreen(Temporary)] LobbyScreen,
    [UIScreen(Temporary)] MatchmakingScreen,
    [UIScreen(Permanent)] MyTeamScreen,
    [UIScreen(Temporary)] PartDesignSelectionScreen,
    [UIScreen(Temporary)] PartLevelUpScreen,
    [UIScreen(Temporary)] PartsDecayScreen,
    [UIScreen(Temporary)] PlayerScreen,
    [UIScreen(Permanent)] RaceEventsScreen,
    [UIScreen(Temporary)] RankOverviewScreen,
    [UIScreen(Temporary)] ReplaceStaffScreen,
    [UIScreen(Temporary)] ScoutingScreen,
    [UIScreen(Temporary)] SeriesSelectScreen,
    [UIScreen(Temporary)] SponsorsScreen,
    [UIScreen(Permanent)] StoreScreen,
    [UIScreen(Temporary)] CarUnlockedScreen,
    [UIScreen(Temporary)] LiveryStoreScreen,
    [UIScreen(Temporary)] PlayWithFriendsTrackSetupScreen,
    [UIScreen(Temporary)] MastersCalendarScreen,
    [UIScreen(Temporary)] MastersEventScreen,
    [UIScreen(Temporary)] MastersStoreScreen,
    [UIScreen(Temporary)] PowertrainDevelopmentScreen,
    [UIScreen(Temporary)] GMAOverviewScreen,
    [UIScreen(Temporary)] SeasonPassScreen,
    /// <summary>
    /// The seven values from here to TyreSelectScreen are the Simulation set, and all are
    /// permanent.
    /// </summary>
    [UIScreen(Permanent)] CircuitOverviewScreen,
    [UIScreen(Permanent)] GridScreen,
    [UIScreen(Permanent)] PostRaceSessionScreen,
    [UIScreen(Permanent)] QualifyingScreen,
    [UIScreen(Permanent)] RacePodiumScreen,
    /// <summary>
    /// UIScenes.BuildScreen compares the scene's name with this one to draw it on HudLayer (6)
    /// instead of ScreenLayer (0), in front of ordinary pages.
    /// </summary>
    [UIScreen(Permanent)] SessionHUD,
    [UIScreen(Permanent)] TyreSelectScreen,
    /// <summary>
    /// This value and the next two are listed only in the Tutorial set.
    /// </summary>
    [UIScreen(Temporary)] TutorialChooseCarScreen,
    [UIScreen(Temporary)] FinishLineScreen,
    [UIScreen(Temporary)] TutorialPodiumScreen,
    /// <summary>
    /// From here on the values belong to the Frontend set again: the order of the enum does not
    /// decide the set, only the table in UIScreenSet does.
    /// </summary>
    [UIScreen(Temporary)] BenchmarkScreen,
    [UIScreen(Temporary)] FixPartsScreen,
    [UIScreen(Temporary)] PartRevealScreen,
}

/// <summary>
/// Tells when a screen is loaded: a permanent one together with the other screens of
/// its <see cref="UIScreenSet"/>, a temporary one usually only when it is first opened.
/// </summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class UIScreenAttribute(UIScreenAttribute.LoadType type) : Attribute
{
    public enum LoadType { Permanent, Temporary }

    public readonly LoadType loadType = type;

    /// <summary>
    /// Filled once, when the class is initialised, so that later lookups need no reflection. A
    /// member without the attribute counts as Permanent. Each member needs a number of its own: two
    /// names for one number would give ToDictionary a duplicate key, and the exception would make
    /// the whole attribute class unusable.
    /// </summary>
    private static readonly Dictionary<UIScreenType, LoadType> LoadTypeByScreen = Enum.GetValues<UIScreenType>()
        .ToDictionary(type => type,
            type => typeof(UIScreenType).GetField(type.ToString())!.GetCustomAttribute<UIScreenAttribute>()?.loadType
                ?? Permanent);

    /// <summary>
    /// A number that is no member of the enum isn't in the dictionary and gives Permanent, not an
    /// exception.
    /// </summary>
    public static LoadType GetLoadType(UIScreenType type) => LoadTypeByScreen.GetValueOrDefault(type, Permanent);
}

/// <summary>The screens that have to be loaded together with this one.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class UIScreenRequiredAttribute(params UIScreenType[] types) : Attribute
{
    public readonly UIScreenType[] screenTypes = types;

    /// <summary>
    /// Gives only the screens named directly in the attribute; what those require in turn is not
    /// followed. The result is empty, never null, both for a member without the attribute and for
    /// an undefined number, whose ToString gives digits that match no field.
    /// </summary>
    public static UIScreenType[] GetScreensToLoadWith(UIScreenType type) =>
        typeof(UIScreenType).GetField(type.ToString())?.GetCustomAttribute<UIScreenRequiredAttribute>()?.screenTypes
        ?? [];
}

/// <summary>The sets of screens that are loaded and unloaded together.</summary>
public static class UIScreenSet
{
    /// <summary>
    /// The values before Count are row numbers in ScreensLoadedTogether. Count is 6, the number of
    /// rows, only as long as it directly follows the last set, so a new set goes before it, with
    /// its row at the same position in the table.
    /// </summary>
    public enum Type { Boot, Login, Core, Frontend, Simulation, Tutorial, Count, NotSet }

    /// <summary>
    /// The rows must stand in the order of Type: Simulation is 4, so its screens are the fifth row.
    /// SessionHUD and CircuitOverviewScreen are in both Simulation and Tutorial, so unloading one
    /// set can concern screens that the other also lists. GetScreens hands out these arrays
    /// themselves, not copies, so callers must not change them. Its cast to uint turns a negative
    /// number into a huge one, so one comparison rejects values below 0 as well as Count and
    /// NotSet.
    /// </summary>
    private static readonly UIScreenType[][] ScreensLoadedTogether =
    [
        [UIScreenType.LegalScreen],
        [UIScreenType.LoginScreen],
        [
            UIScreenType.PreferencesScreen, UIScreenType.TitleLoadingScreen, UIScreenType.SessionLoadingScreen,
            UIScreenType.RaceWithFriendsLoadingScreen, UIScreenType.Tutorials, UIScreenType.TutorialTooltips,
        ],
        [
            UIScreenType.CalendarScreen,
            UIScreenType.CarScreen,
            UIScreenType.CarDetailsScreen,
            UIScreenType.ChampionshipPromotionScreen,
            UIScreenType.ComparisonScreen,
            UIScreenType.ContractNegotiationScreen,
            UIScreenType.CreateLobbyScreen,
            UIScreenType.CreditsScreen,
            UIScreenType.DriverDetailsScreen,
            UIScreenType.DriverScreen,
            UIScreenType.DriverStrategyOptionsScreen,
            UIScreenType.DriverStrategyScreen,
            UIScreenType.EditProfileScreen,
            UIScreenType.EngineerApplicationsScreen,
            UIScreenType.EngineSelectionScreen,
            UIScreenType.EngineUpgradeScreen,
            UIScreenType.EngineSwapScreen,
            UIScreenType.ExhibitionRaceScreen,
            UIScreenType.FitPartsScreen,
            UIScreenType.GarageScreen,
            UIScreenType.HireStaffScreen,
            UIScreenType.HomeScreen,
            UIScreenType.HQProjectsScreen,
            UIScreenType.HQScreen,
            UIScreenType.LeadEngineerDetailsScreen,
            UIScreenType.LeagueIntroScreen,
            UIScreenType.LiveryScreen,
            UIScreenType.LobbyScreen,
            UIScreenType.MatchmakingScreen,
            UIScreenType.MyTeamScreen,
            UIScreenType.PartDesignSelectionScreen,
            UIScreenType.PartLevelUpScreen,
            UIScreenType.PartsDecayScreen,
            UIScreenType.PlayerScreen,
            UIScreenType.RaceEventsScreen,
            UIScreenType.RankOverviewScreen,
            UIScreenType.ReplaceStaffScreen,
            UIScreenType.ScoutingScreen,
            UIScreenType.SeasonPassScreen,
            UIScreenType.SeriesSelectScreen,
            UIScreenType.SponsorsScreen,
            UIScreenType.StoreScreen,
            UIScreenType.CarUnlockedScreen,
            UIScreenType.LiveryStoreScreen,
            UIScreenType.PlayWithFriendsTrackSetupScreen,
            UIScreenType.MastersCalendarScreen,
            UIScreenType.MastersEventScreen,
            UIScreenType.MastersStoreScreen,
            UIScreenType.PowertrainDevelopmentScreen,
            UIScreenType.GMAOverviewScreen,
            UIScreenType.LeaderboardScreen,
            UIScreenType.PostRaceRewardsScreen,
            UIScreenType.PostRaceMaterialsScreen,
            UIScreenType.RaceWithFriendsResultsScreen,
            UIScreenType.MastersLeaderboardScreen,
            UIScreenType.BenchmarkScreen,
            UIScreenType.FixPartsScreen,
            UIScreenType.PartRevealScreen,
        ],
        [
            UIScreenType.CircuitOverviewScreen,
            UIScreenType.GridScreen,
            UIScreenType.PostRaceSessionScreen,
            UIScreenType.QualifyingScreen,
            UIScreenType.RacePodiumScreen,
            UIScreenType.SessionHUD,
            UIScreenType.TyreSelectScreen,
        ],
        [
            UIScreenType.SessionHUD, UIScreenType.CircuitOverviewScreen, UIScreenType.TutorialChooseCarScreen,
            UIScreenType.FinishLineScreen, UIScreenType.TutorialPodiumScreen,
        ],
    ];

    /// <exception cref="NotImplementedException">
    /// <paramref name="inType"/> is <c>Count</c> or <c>NotSet</c>, which don't stand for a set of screens.
    /// </exception>
    public static UIScreenType[] GetScreens(Type inType) =>
        (uint)inType < (uint)ScreensLoadedTogether.Length
            ? ScreensLoadedTogether[(int)inType]
            : throw new NotImplementedException(inType.ToString());
}
