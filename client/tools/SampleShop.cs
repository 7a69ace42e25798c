/*
 * Supplies the shop, season pass, tournament and leaderboard screens with made-up data. Fill
 * mostly hands functions to static members of the screens, so Pass, Tournament and Board build
 * their data when a screen calls them. With a game running, it also writes sample figures straight
 * into that game's rank and user data. Show sends a fixed reply through Payout.Take and opens the
 * purchase dialog with the result.
 */
using Career;

/// <summary>What shop, pass and tournament have to show on a good day.</summary>
public static class SampleShop
{
    public static void Fill()
    {
        if (Game.IsActive()) Game.instance.userDataManager.vehicleOwnership.liveries.Add(86);
        SeasonPassScreen.Current = Pass;
        MastersEventScreen.Current = Tournament;
        LeaderboardPanel.Rows = Board;
        LeaderboardRewardsPanel.Tier = type => type == LeaderboardType.League ? (Texts.LeagueGold, Theme.Gold) : (Texts.SeasonPrizes, Theme.Platinum);
        LeaderboardLastSeasonWinner.Winner = type => type == LeaderboardType.HallOfFame ? null : (new(0, "Thistlow", TeamLooks.Of("Thistlow"), 11_320), Livery(86));
        if (Game.IsActive())
        {
            var rank = Game.instance.playerRank;
            (rank.wins, rank.podiums, rank.polePositions, rank.points, rank.moneySpent) = (31, 88, 25, 2_140, 212_000);
            (rank.pitstops, rank.partsBuilt, rank.numTotalRaces, rank.totalPlacements) = (306, 64, 174, 765);
            var levels = new PlayerAchievementLevels();
            // Zip pairs by position and stops at the shorter side, so achievements beyond the
            // eighth would keep the level they were created with.
            foreach (var (stat, level) in levels.achievements.Zip([4, 5, 3, 4, 5, 4, 4, 4])) stat.level = level;
            Game.instance.userDataManager.achievementLevels = levels;
        }
    }

    public static void Show(PurchaseCompleteDialogBox yours) => yours.Show(Payout.Take(new PurchaseReply
    {
        Contents =
        [
            new() { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = 150 }, new() { rewardType = GlobalPlayerReward.RewardType.Money, rewardValue = 1_200 },
            new() { rewardType = GlobalPlayerReward.RewardType.PaddockTokens, rewardValue = 40 }, new() { rewardType = GlobalPlayerReward.RewardType.Material_Rare1, rewardValue = 12 },
            new() { rewardType = GlobalPlayerReward.RewardType.Logo, rewardItemID = "4" },
        ],
    }));

    private static readonly string[] Names =
    [
        "Lantern Row", "Thistlow", "Second Breakfast GP", "Corvane", "Tin Hare", "Pelagos", "Slow Hands", "Ostrand", "Kite and Anchor", "Solmare",
        "Dry Line Club", "Greywick", "Paper Crane", "Arrowden", "Late Apex", "Vesterholm",
    ];

    /// <summary>A board of teams whose badges are as mixed as players make them.</summary>
    private static IReadOnlyList<LeaderboardRow> Board(LeaderboardType type) =>
    [
        .. Enumerable.Range(0, 40).Select(i =>
        {
            var name = Names[i % Names.Length];
            // The multipliers move neighbouring rows apart: rows 0, 1, 2 and 3 take the colours of
            // names 2, 5, 8 and 1. The modulo of 10 needs at least ten entries in TeamLooks.Names.
            var (fields, charges, colours) = (LogoArt.Fields.ToArray(), LogoArt.Charges.ToArray(), TeamLooks.Of(TeamLooks.Names.ElementAt((i * 3 + 2) % 10)));
            // Corvane is entry 3 of Names, and i == 3 marks the same row below, so the two must
            // move together. Rows 19 and 35 repeat the name and this logo, but not the mark.
            var logo = name == "Corvane" ? UICharacterPortraitBody.PlayersLogo() : TeamLooks.Names.Contains(name) ? TeamLooks.Of(name)
                : colours with { Field = fields[i * 5 % fields.Length], Charge = charges[(i * 7 + 3) % charges.Length] };
            // The letter keeps repeated names apart: row 16 is "Lantern Row Q" and row 32 "Lantern
            // Row G". For a type with value 0, the figures fall from 9,840 through 9,626 to 12 in
            // row 39.
            return new LeaderboardRow(i, i < Names.Length ? name : $"{name} {(char)('A' + i % 26)}", logo, 9_840 - i * 213 - i * i * (1 + (int)type), i == 3);
        }),
    ];

    private static LiveryPropertiesEntry? Livery(int id) => CarRenderManager.instance.GetLivery(id);

    private static TournamentView Tournament()
    {
        // Needs a running game when the screen asks, and at least 14 circuits, because index 13 is
        // used below.
        var circuits = Game.instance.circuitManager.circuits;
        TournamentDay Day(int circuit, int first, int second, int points) => new(circuits[circuit], [first, second], points);
        // The 86 after the list equals the sum of the days' points, 25 + 43 + 18, so change them
        // together.
        return new(2, [Day(4, 3, 5, 25), Day(0, 1, 2, 43), Day(6, 2, 0, 18), Day(3, 0, 0, 0), Day(13, 0, 0, 0)], 86, "Top 10%", 1_250, Livery(42), true, new(0, 4, 12));
    }

    private static SeasonPassView Pass()
    {
        const int level = 12, levels = 30;
        var (chip, foil, research) = (Theme.Hex("A27BFF"), Theme.Hex("F0649F"), Theme.Hex("7FE0D2"));
        var teams = TeamLooks.Names.ToArray();
        // The kind repeats every six steps while the amounts grow, with integer division: step 8
        // gives a chip with "+6", and step 12 gives 680 money with 2 as the second argument.
        RewardFace Free(int i) => (i % 6) switch
        {
            0 or 3 => RewardFace.Money(200 + i * 40, 1 + i / 12), 1 => RewardFace.Tokens(5 + i / 2), 2 => new("chip", chip, $"+{4 + i / 3}"),
            4 => new("", Theme.Hex("5B9FFF"), "Badge", Logo: TeamLooks.Of(teams[i % teams.Length])), _ => new("foil", foil, $"+{2 + i / 5}"),
        };
        // Case 3 falls on steps 3, 8, 13, 18, 23 and 28: the first two show livery 8, step 13
        // shows 144, the others 21.
        RewardFace Member(int i) => (i % 5) switch
        {
            0 => RewardFace.Tokens(15 + i), 1 => RewardFace.Money(600 + i * 60, 2), 2 => new("instant", research, $"+{1 + i / 6}"),
            3 => new("", Theme.Gold, "Livery", Livery: Livery(i < 10 ? 8 : i < 16 ? 144 : 21)), _ => new("carbon", Theme.Hex("5B9FFF"), $"+{6 + i / 2}"),
        };
        // Counting from 0, the free rewards of steps 0 to 9 are claimed, 10 and 11 are ready and
        // 12 to 29 lie ahead. The member rewards are locked throughout.
        return new("Harbour Nights", "Every race moves you on. What you reach stays yours.", new TimeSpan(18, 4, 20, 0), level, 5, 7, false, Livery(39),
            [.. Enumerable.Range(0, levels).Select(i => new SeasonPassStep(
                Free(i), i < level - 2 ? RewardLook.Claimed : i < level ? RewardLook.Ready : RewardLook.Ahead, Member(i), RewardLook.Locked))]);
    }
}
