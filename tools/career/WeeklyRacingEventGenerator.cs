/*
 * Builds the single asset that defines six recurring events, with their teams, championships,
 * rewards and display texts. Build first fills in the teams and reward tables, then calls its
 * local function Hold once for each event. Each call appends one entry to three arrays in that
 * asset, and the order of the calls decides the order of the weeks. Special cases are set
 * afterwards on the championship that Hold returns. Texts go through the given
 * TranslationSheetBuilder, whose Add returns temporary keys, so the asset needs
 * ReplaceTemporaryTextKeys once it has been written out as text.
 */
using Career;
using static VLTShared.Circuit.ECircuit;
using Circuit = VLTShared.Circuit;

namespace CareerTool;

/// <summary>
/// Generates the events, which last for a few days each. Every week has a different one, in the
/// order in which they are created here, unless the service's operator has published another event.
/// </summary>
public static class WeeklyRacingEventGenerator
{
    /// <summary>
    /// Hold uses one of these numbers as the ID of the event, its championship and its display
    /// data, and by default also as its reward ID. The numbers don't set the order: the Knockout
    /// Cup has ID 3 but is created first.
    /// </summary>
    private const int RainFestivalEventId = 1,
        GuestSeatsEventId = 2,
        KnockoutCupEventId = 3,
        ElectricSeriesEventId = 4,
        BackToFrontEventId = 5,
        StreetWeekEventId = 6;

    /// <summary>The length of an event in days, from Tuesday to Sunday. On Monday the next one is announced.</summary>
    private const int Days = 6;

    /// <summary>The teams that an event lends to players. Their IDs are those of their liveries.</summary>
    private static readonly EventSelectTeamData[] SelectableEventTeams =
    [
        Team(223, ["DL124"], ["DL130"], "ML1", "MR1"),
        Team(225, ["DL127"], ["DL123"], "MR2", "ML2"),
        Team(226, ["DL128"], ["DL126"], "ML4", "MR4"),
    ];

    /// <summary>
    /// The opponents in events in which players race with a lent team. Together with
    /// <see cref="SelectableEventTeams"/>, they fill the grid. No driver is in two of these teams.
    /// </summary>
    private static readonly EventSelectTeamData[] EventOpponentTeams =
    [
        Team(221, ["DL132"], ["DE115"], "ML7", "MR7"),
        Team(222, ["DL131"], ["DE111"], "ML4", "MR2"),
        Team(224, ["DL129"], ["DE106"], "ML1", "MR5"),
        Team(227, ["DL118"], ["DL116"], "ML8", "MR1"),
        Team(228, ["DL125"], ["DL120"], "ML6", "MR4"),
        Team(195, ["DL122"], ["DL121"], "ML5", "MR6"),
        Team(196, ["DL112"], ["DL117"], "ML2", "MR8"),
    ];

    /// <summary>
    /// One livery number serves as both IDs, so two teams can't share a livery without also sharing
    /// a team ID.
    /// </summary>
    private static EventSelectTeamData Team(int livery, string[] driversOfFirstCar, string[] driversOfSecondCar,
        string strategyOfFirstCar, string strategyOfSecondCar) => new()
    {
        teamID = livery, liveryID = livery, carType = "Mixed", driversCar1 = driversOfFirstCar,
        driversCar2 = driversOfSecondCar, strategyCar1 = strategyOfFirstCar, strategyCar2 = strategyOfSecondCar,
    };

    /// <summary>
    /// The names passed to the builder must exist among the authored texts. The returned asset
    /// holds temporary text keys.
    /// </summary>
    public static EventDataAsset Build(TranslationSheetBuilder texts)
    {
        // The order of these initializers matters. EventsTeamsData comes first because
        // AddTextsToSelectableTeams writes the team names that EventsLocalTeamData then copies.
        // The logos are matched by position, so a fourth selectable team needs a fourth logo, or
        // the index is out of range.
        var asset = new EventDataAsset
        {
            EventsTeamsData = [.. AddTextsToSelectableTeams(texts), .. EventOpponentTeams],
            EventsLocalTeamData =
            [
                .. SelectableEventTeams.Select((team, i) =>
                    new EventLocalTeamDataEntry
                        { teamID = team.teamID, teamName = team.teamName, logo = new[] { "crown", "flag", "star" }[i] })
            ],
            StoreRewards = [new() { id = 1, storeName = ShopRules.EventStoreId }],
            LeaderboardRewards =
            [
                new()
                {
                    // Hold sets an event's reward ID to the event's own ID unless it is changed
                    // afterwards, so this table must carry the ID of the Guest Seats event. The
                    // same holds for the three tables in LadderRewards.
                    id = GuestSeatsEventId, brackets =
                    [
                        new()
                        {
                            // Top1 and Top10 list the same livery and motto and differ only in
                            // tokens, 30 against 20. Below them, Top25 keeps just the livery and
                            // Top50 just the motto, and the last two brackets give tokens alone.
                            bracketType = EventBracketPercentage.Top1, tokens = 30,
                            rewards =
                            [
                                CreateCosmeticReward(EventRewardType.Livery, 232),
                                CreateCosmeticReward(EventRewardType.Motto, 34)
                            ]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top10, tokens = 20,
                            rewards =
                            [
                                CreateCosmeticReward(EventRewardType.Livery, 232),
                                CreateCosmeticReward(EventRewardType.Motto, 34)
                            ]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top25, tokens = 14,
                            rewards = [CreateCosmeticReward(EventRewardType.Livery, 232)]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top50, tokens = 9,
                            rewards = [CreateCosmeticReward(EventRewardType.Motto, 34)]
                        },
                        new() { bracketType = EventBracketPercentage.Top75, tokens = 5 },
                        new() { bracketType = EventBracketPercentage.Bottom25, tokens = 3 },
                    ],
                },
            ],
            LadderRewards =
            [
                CreateRewardsForEventPoints(RainFestivalEventId, 33, 230),
                CreateRewardsForEventPoints(KnockoutCupEventId, 32, 229),
                CreateRewardsForEventPoints(StreetWeekEventId, 35, 234)
            ],
        };

        // As the first call, this gets repeat order 0. In each pair the second number is the
        // circuit's layout. Six circuits are listed here and in the other calls, one for each of
        // the six days, because the races rotate daily.
        Hold(KnockoutCupEventId, "Knockout Cup", "warning",
            [(Guildford, 1), (Milan, 1), (Munich, 0), (Ardennes, 1), (Yokohama, 1), (Phoenix, 1)],
            Ladder.EliminationRulesetId, EventRewardStructureType.Ladder,
            "KnockoutCup", "KnockoutCupInfo",
            "FiveCarsOnLastLap", "WarningSign", "DailyCircuit", "RewardsForPoints");
        // Setting isWet on the result works because Hold returns the very object that it has put
        // into the asset.
        Hold(RainFestivalEventId, "Rain Festival", "rain",
            [(Ardennes, 0), (StewartIsland, 0), (Singapore, 0), (Noordwijk, 0), (Yokohama, 0), (Vancouver, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Ladder,
            "RainFestival", "RainFestivalInfo",
            "RainInEveryRace", "ForecastSaysWhen", "DailyCircuit", "RewardsForPoints").isWet = true;
        // This event is paid out through the store, so the defaults from Hold for the car type and
        // the reward ID don't fit and are replaced below.
        var electricSeriesEvent = Hold(ElectricSeriesEventId, "Electric Series", "instant",
            [(Tempelhof, 1), (Paris, 0), (Vancouver, 0), (Sochi, 0), (Munich, 0), (Monaco, 0)],
            Ladder.ElectricRulesetId, EventRewardStructureType.Store,
            "ElectricSeries", "ElectricSeriesInfo",
            "AttackMode", "FanBoost", "DailyCircuit", "StarsForPoints");
        electricSeriesEvent.carType = "FormulaE";
        // Hold has set this to the event's own ID, 4, but StoreRewards has only an entry with ID
        // 1. Both store events share it. The ladder table with ID 1 belongs to the Rain Festival
        // and is in a separate list.
        electricSeriesEvent.rewardID = 1;
        var guestSeatsEvent = Hold(GuestSeatsEventId, "Guest Seats", "crown",
            [(Milan, 0), (Monaco, 0), (StewartIsland, 0), (Tondela, 0), (Sydney, 0), (Bahrain, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Leaderboard,
            "GuestSeats", "GuestSeatsInfo",
            "ChooseOneOfThreeTeams", "PointsAddUp", "DailyCircuit", "PrizesForFinalPlace");
        // Pays little for single races, because the lent drivers win nearly
        // all of them. The final place on the leaderboard pays more.
        guestSeatsEvent.perRacePayment = "Exhibition0";
        // The selection needs both this flag and the list of IDs. The IDs come from the same array
        // that fills EventsTeamsData, here 223, 225 and 226, so the two can't drift apart.
        guestSeatsEvent.hasTeamSelect = true;
        guestSeatsEvent.teamIds = [.. SelectableEventTeams.Select(team => team.teamID)];
        var backToFrontEvent = Hold(BackToFrontEventId, "Back to Front", "back",
            [(Milan, 0), (Beijing, 0), (Mexico, 0), (Bahrain, 0), (Tondela, 0), (Doha, 0)],
            Ladder.ThreeCompoundsReverseGridRulesetId, EventRewardStructureType.Store,
            "BackToFront", "BackToFrontInfo",
            "ReversedGrid", "FreeFirstRace", "DailyCircuit", "StarsForPoints");
        backToFrontEvent.isEventCurrencyPayment = true;
        // Replaces the 2 tokens that Hold sets for each event.
        backToFrontEvent.feeTokens = 10;
        // Points to the shared entry in StoreRewards, in place of the event's own ID, 5.
        backToFrontEvent.rewardID = 1;
        Hold(StreetWeekEventId, "Street Week", "flag",
            [(Monaco, 0), (Singapore, 0), (Paris, 0), (Rome, 0), (Sochi, 0), (Tempelhof, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Ladder,
            "StreetWeek", "StreetWeekInfo",
            "StreetCircuitsOnly", "PassingIsHard", "DailyCircuit", "RewardsForPoints");
        return asset;

        // Adds one event to the asset and returns its championship for further changes. The id
        // links the three entries made here, so it must be unique among the events. The title,
        // description and features are names of authored texts, whereas name is stored as it is.
        EventChampionshipData Hold(int id, string name, string iconName,
            (Circuit.ECircuit Circuit, int Layout)[] circuits, int rulesetId, EventRewardStructureType rewards,
            string title, string description, params string[] eventFeatureDescriptions)
        {
            // These are the values common to the events. The reward ID equals the event ID, which
            // suits ladder and leaderboard events, as their tables are listed under that ID. Store
            // events must override it.
            var championship = new EventChampionshipData
            {
                id = id,
                name = name,
                carType = "Mixed",
                pointDist = GameEnums.PointsDistribution.All,
                feeTokens = 2,
                rewardStructure = rewards,
                rewardID = id,
                races =
                [
                    .. circuits.Select(race => new ChampionshipData.CircuitAndLayout
                        { circuit = (int)race.Circuit, layout = race.Layout })
                ],
                raceRotation = EventRaceRotationType.Daily,
                ruleset = rulesetId,
                waitTime = 120,
            };
            // The length is read before the longer array is assigned, so repeatOrder is the number
            // of events added earlier. If the asset starts without events, the Knockout Cup gets
            // 0, the Rain Festival 1 and Street Week, the last, 5. A Hold call inserted between
            // others moves all later events back by a week.
            asset.EventsData =
            [
                .. asset.EventsData, new()
                {
                    id = id, name = name, enabled = true, announce = true, durationDays = Days,
                    repeatable = true, repeatOrder = asset.EventsData.Length, repeatDayOfWeek = DayOfWeek.Tuesday,
                }
            ];
            asset.EventsChampionshipData = [.. asset.EventsChampionshipData, championship];
            // The box IDs count up from 0 beside the feature texts, so four features give 0, 1, 2
            // and 3. A text used by several events, such as DailyCircuit, gets one row in the
            // sheet, because the builder returns the existing key for equal translations.
            asset.EventsLocalData =
            [
                .. asset.EventsLocalData, new()
                {
                    eventID = id,
                    logo = iconName,
                    featureBoxIDs = [.. Enumerable.Range(0, eventFeatureDescriptions.Length)],
                    eventName = texts.Add(title),
                    description_LocID = texts.Add(description),
                    features_LocID = [.. eventFeatureDescriptions.Select(feature => texts.Add(feature))],
                }
            ];
            // Callers may still change this object, since the asset refers to the same one.
            return championship;
        }
    }

    private static EventRewardItem CreateCosmeticReward(EventRewardType type, int id) =>
        new() { type = type, value = $"{id}" };

    /// <summary>
    /// The rewards for an event's points. A player who drives two or three races a day reaches the last reward.
    /// </summary>
    private static EventLadderRewardData CreateRewardsForEventPoints(int id, int motto, int livery) => new()
    {
        id = id, levels =
        [
            new() { pointsRequired = 40, rewardType = EventRewardType.PaddockTokens, value = "4" },
            new() { pointsRequired = 90, rewardType = EventRewardType.Motto, value = $"{motto}" },
            new() { pointsRequired = 150, rewardType = EventRewardType.PaddockTokens, value = "8" },
            new() { pointsRequired = 220, rewardType = EventRewardType.PaddockTokens, value = "12" },
            new() { pointsRequired = 300, rewardType = EventRewardType.Livery, value = $"{livery}" },
        ],
    };

    /// <summary>
    /// Writes the texts into the static teams themselves and returns that same array, so each Build
    /// overwrites what the previous one stored there.
    /// </summary>
    private static EventSelectTeamData[] AddTextsToSelectableTeams(TranslationSheetBuilder texts)
    {
        // Both lists are matched to SelectableEventTeams by position: Evergold Squadra is team
        // 223, Harbour Lights 225 and Nordlicht Works 226. Reordering the teams means reordering
        // these lists too, and a team without an entry here makes the loop fail.
        string[] teamNames = ["Evergold Squadra", "Harbour Lights", "Nordlicht Works"],
            descriptions = ["EvergoldSquadraInfo", "HarbourLightsInfo", "NordlichtWorksInfo"];
        for (var i = 0; i < SelectableEventTeams.Length; i++)
        {
            // The name is stored as plain text, the same in all languages, while the description
            // below is stored as a text key.
            SelectableEventTeams[i].teamName = teamNames[i];
            SelectableEventTeams[i].descriptionID = texts.Add(descriptions[i]);
        }
        return SelectableEventTeams;
    }
}
