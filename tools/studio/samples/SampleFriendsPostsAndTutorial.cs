/*
 * Puts made-up friends, race results, a post, a question and a tutorial lesson on the game's own
 * screens, going through the game's managers where they exist. Fill resets the friends state and
 * then chooses the set-up by the page's type, while the Show overloads do the same for single
 * dialogs. OpenSampleTutorialStep builds its own canvas above the race display instead. All of
 * these entry points read the running game or world, so it has to be loaded first, with two
 * drivers in the player's team wherever they appear.
 */
using Career;

/// <summary>Sample data for races with friends, and for posts, questions and the tutorial's lessons.</summary>
public static class SampleFriendsPostsAndTutorial
{
    /// <summary>
    /// Looks up a team's logo by the team's name for its colours, then copies it with another
    /// shape, emblem and pattern, so the team's own logo stays as it was.
    /// </summary>
    private static LogoLook CreateLogo(string colours, string backgroundShape, string emblem,
        string backgroundPattern = "plain") =>
        TeamLogos.GetLogo(colours) with
        {
            BackgroundShape = backgroundShape, Emblem = emblem, BackgroundPattern = backgroundPattern
        };

    private static readonly LogoLook
        BoltLogo = CreateLogo("Solmare", "round", "bolt", "half"),
        SunLogo = CreateLogo("Kestrel Nord", "shield", "sun"),
        WaterDropLogo = CreateLogo("Greywick", "hex", "drop", "band"),
        ChevronLogo = CreateLogo("Thistlow", "lean", "chev", "half");

    /// <summary>
    /// Asks for the logo at each use, whereas the logos above are made once, when the class is
    /// initialised.
    /// </summary>
    private static LogoLook PlayersLogo => UICharacterPortraitBody.GetPlayersLogo();

    /// <summary>
    /// Builds a new list at each read, so the last logins stay relative to the current clock. The
    /// third number is minutes ago: 190 is just over three hours, 3_000 about two days and 9_000
    /// about six. The name doubles as the ID, so names must differ.
    /// </summary>
    public static List<FriendData> Friends =>
    [
        .. new[]
            {
                ("Tin Hare", 4, 2), ("Lantern Row", 5, 190), ("Second Breakfast", 3, 3_000), ("Late Apex", 2, 9_000)
            }
            .Select(friend => new FriendData
            {
                PlayfabID = friend.Item1,
                DisplayName = friend.Item1,
                Series = friend.Item2,
                LastLogin = Services.Current.Clock.UtcNow.AddMinutes(-friend.Item3),
            })
    ];

    /// <summary>Shows friends on the pages that need some.</summary>
    public static void Fill(UIScreen page)
    {
        // Comes before both branches, so that each page is filled from a reset state and not on
        // top of an earlier room.
        PlayWithFriends.instance.Reset();
        if (page is LobbyScreen room) FillRoom(room);
        if (page is RaceWithFriendsResultsScreen results) ShowResults(results);
    }

    /// <summary>
    /// Fills a room with the player, four other teams, of which one isn't ready yet, and an invitation.
    /// The other teams are computer teams, because the backend knows their names and badges.
    /// </summary>
    private static void FillRoom(LobbyScreen page)
    {
        var room = PlayWithFriends.instance;
        var circuit = Game.instance.circuitManager.circuits.First(circuit => circuit.Name == Texts.CircuitTondela);
        // The order matters, because later steps pick members by index: 0 is the player, 3 is the
        // team that isn't ready, and 2 and 3 write the chat messages.
        string[] members =
        [
            MultiplayerClient.instance.data.mPlayfabPlayerID, "team-Gold-1", "team-Gold-2", "team-Gold-3", "team-Gold-4"
        ];
        room.SetPlayerInLobby(true);
        room.dataManager.SetGroupUniqueCode("K7PXQ9MA");
        room.lobbyManager.dataManager.SyncRaceDetails(new PWFRaceDetails().Setup(false, circuit.CircuitEnum,
            circuit.Layout, (int)PlayWithFriends_RaceDetails.WeatherSetup.Dry,
            (int)PlayWithFriends_RaceDetails.RaceLength.Medium));
        room.lobbyManager.dataManager.SyncLobbyOptions(new() { friendsOnly = false, performanceNormalized = .25f });
        room.invitesManager.GetInvitesSent().Add(new(Friends[0], ServerTime.GetCurrentServerTimeUTCMS()));
        // The page is refreshed in the callback, once the group has its members, and the messages
        // follow. With i = 1, team-Gold-2 sends chat option 1; with i = 2, team-Gold-3 sends
        // option 2.
        room.lobbyManager.groupManager.SyncPlayers(new()
        {
            slots = Array.ConvertAll(members,
                id => new RSPGroupDataSlot
                    { playfabID = id, status = GroupSlotStatus.Player, isReady = id != members[3] })
        }, () =>
        {
            page.Refresh();
            for (short i = 1; i < 3; i++)
                page.OnNewChatMessage(new() { authorPlayfabID = members[i + 1], chatOption = i });
        });
    }

    private static void ShowResults(RaceWithFriendsResultsScreen page)
    {
        // The teams are written in falling order of points. The player's 41 points are the sum of
        // the 25 and 16 given to his two drivers below, so change these numbers together.
        page.Show(
        [
            Team("Lantern Row", SunLogo, 42, 2),
            new("Corvane", PlayersLogo, 41, true, false),
            Team("Tin Hare", BoltLogo, 32, 4),
            new("Pelagos", TeamLogos.GetLogo("Pelagos"), 29, false, true),
            Team("Late Apex", ChevronLogo, 26, 6),
            new("Arrowden", TeamLogos.GetLogo("Arrowden"), 23, false, true),
            Team("Second Breakfast", WaterDropLogo, 15, 8),
            new("Tarnhollow", TeamLogos.GetLogo("Tarnhollow"), 15, false, true),
            new("Ostrand", TeamLogos.GetLogo("Ostrand"), 9, false, true),
            new("Vesterholm", TeamLogos.GetLogo("Vesterholm"), 5, false, true),
        ], [
            .. new[] { (Game.instance.player.team.driver1!, 1, 25), (Game.instance.player.team.driver2!, 6, 16) }
                .Select(one =>
                {
                    var data = DriverCardData.FromDriver(one.Item1.data);
                    return new FriendsRaceDriver(data.Portrait.In(PlayersLogo), data.Country, data.First, data.Last,
                        one.Item2, one.Item3);
                })
        ]);

        // Takes two neighbouring driver cards, starting 20 after the given index: 2 gives cards 22
        // and 23, 4 gives 24 and 25. Indexes two apart therefore keep teams from sharing a driver.
        // Index 4 also selects the gold membership, so moving Tin Hare to another index would take
        // it away.
        static TeamResult Team(string name, LogoLook logo, int points, int firstDriverIndex) =>
            new(name, logo, points, false, false)
            {
                Membership = firstDriverIndex == 4 ? VIPStatus.GoldVIP : VIPStatus.NotVIP,
                Drivers =
                [
                    .. Game.instance.titleDataManager.careerBalancingTables.Cards.Drivers.Skip(firstDriverIndex + 20)
                        .Take(2)
                        .Select(driver => DriverCardData.FromDriver(driver).Portrait.In(logo))
                ],
            };
    }

    public static void Show(TweetDialogBox post)
    {
        // The trait travels as extra data of the tweet, and the tweet manager is what brings up
        // the post.
        var traitAttachment = new TweetAccesssoryData(TweetAccesssoryData.TweetDecoration.PersonalityTrait);
        traitAttachment.traits.Add(new() { ID = TraitManager.GetTraitIDFromDesignString("DS26") });
        Game.instance.tweetManager.SendTweet(SourceEnum.Source.TraitInForm, Game.instance.player.team.driver2,
            extraData: traitAttachment);
    }

    public static void Show(DilemmaDialogBox dialog)
    {
        dialog.Show(
            new()
            {
                Dilemma = new GameContent().Dilemmas.First(dilemma => dilemma.ID == 2),
                Subject = Game.instance.player.team.driver1!.itemId
            }, null, false);
        // Comes after Show, once the dialog has been given its question.
        dialog.toggles[1].On = true;
    }

    /// <summary>Opens a lesson of the first race, for <c>./studio shot tutorial</c>.</summary>
    public static void OpenSampleTutorialStep(StandaloneUserInterface run)
    {
        run.Open(nameof(UIScreenType.SessionHUD));
        var canvas = UIScenes.CreateCanvas("Tutorial", null, UIScenes.TutorialLayer);
        canvas.SetActive(true);
        // The node starts inactive, so the step gets its row before it is shown. One frame then
        // runs before CanShow is asked, and a refused step is simply left hidden.
        var step = new Node("Step", canvas, active: false).Add(new UITutorialStep());
        // Compares the row's body with the name of the text, not with its wording, so a
        // translation doesn't matter. A missing row throws here.
        var row = TutorialStepData.ReadAll(World.Current.Options.ContentFolder!)
            .First(row => row.Body == nameof(Texts.TutorialStyle));
        step.Setup(row);
        run.World.RunFrames(1);
        if (step.CanShow(row.Id)) step.Show(row);
    }
}
