/*
 * Loads a team's details from the backend and opens only when they have arrived. Open passes the
 * dialog's Show method to Setup as a callback; Setup stores what the caller knows and sends the
 * request; Fill writes a reply that is still wanted into the controls and then runs the callback.
 * The stored player ID links these steps: it decides whether a reply still applies, whether the
 * team is the player's own, and whom a name report concerns.
 */
using Career;

/// <summary>
/// Details of a team on a leaderboard: its profile card, its car, its drivers, and what it has achieved.
/// </summary>
public class LeaderboardPlayerDialogBox : UIDialogBox
{
    public UIPlayerProfileCard profileWidget;
    public CarViewImage carRender;
    public Label winCount,
        raceCount,
        tierValue,
        podiumsValue,
        averageFinishingPosValue,
        tournamentsWonTitle,
        tournamentsWonValue;
    public Node driversObject, reportedObject, tournmentObject;
    public Portrait driver1, driver2;
    public Label[] driverNames, tournamentStats;
    public Button reportNameButton;

    /// <summary>
    /// Name and picture come from the caller, not from the reply. Fill uses them for other teams
    /// only, because the player's own card is built from local data.
    /// </summary>
    private string mName = "", mPlayfabId = "", mAvatarURL = "";
    private bool mIsTournament;
    /// <summary>
    /// Runs at most once for each call of Setup, because Fill clears it.
    /// </summary>
    private Action? mOnPlayerDataLoaded;
    private Node mPanel = null!;

    /// <summary>
    /// Two heights of the dialog: one with room for the results of each tournament day, and a smaller one without them.
    /// </summary>
    private const float HeightWithTournamentResults = 596, HeightWithoutTournamentResults = 544;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(912, HeightWithTournamentResults, dialog =>
    {
        closesWithPage = true;
        mPanel = dialog.Panel.Node;
        dialog.Panel.Add(out profileWidget).At(24, 24, 584, 208).IgnoreLayout();
        dialog.Panel.Add(out carRender).At(24, 244, 452, 216).IgnoreLayout();
        carRender.presetAngle = SideCamera.Angles.RivalB;
        dialog.Panel.Grid(stats =>
        {
            LayoutFact(stats, out winCount, Texts.CareerWins);
            LayoutFact(stats, out podiumsValue, Texts.CareerPodiums);
            LayoutFact(stats, out raceCount, Texts.CareerRaces);
            LayoutFact(stats, out tierValue, Texts.TierTitle);
            LayoutFact(stats, out averageFinishingPosValue, Texts.AverageFinish);
            // Of the six titles, only this one is kept, because Fill changes it for teams that
            // haven't won a tournament.
            tournamentsWonTitle = LayoutFact(stats, out tournamentsWonValue, Texts.TournamentsWon);
        }, 126, 76, 3, 8).Right(24, 268, 394, 160).IgnoreLayout();
        dialog.Panel.Column(drivers =>
        {
            // Must be created before the calls of Driver, which write each name label into this
            // array.
            driverNames = new Label[2];
            driver1 = Driver(drivers, 0);
            driver2 = Driver(drivers, 1);
        }, 8).Right(24, 24, 264, 208).IgnoreLayout().GetNode(out driversObject);
        // The index of a label is the day counted from zero, which Fill compares with the
        // tournament's current day.
        dialog.Panel
            .Row(
                days => tournamentStats =
                    [.. Enumerable.Range(0, TournamentSchedule.RaceDayCount).Select(day => Day(days, day))], 8)
            .AlongBottom(44, 84, 24, 24).IgnoreLayout().GetNode(out tournmentObject);
        dialog.Panel.Row(footer =>
        {
            footer.OutlinedButton(out reportNameButton, Texts.ReportName, "flag");
            footer.Small(Texts.NameReported).GetNode(out reportedObject);
            footer.Space();
            footer.Button(out var closeButton, Texts.Close).MinSize(148);
            backButtons = [closeButton];
        }, 12).AlongBottom(48, 24, 24, 24).IgnoreLayout();
    });

    private Portrait Driver(UIBuilder ui, int car)
    {
        Portrait portrait = null!;
        ui.Row(row =>
        {
            row.Put("Face", out portrait).Size(84, 92);
            row.Name(out driverNames[car]).Grow().ShrinkToFit(13);
        }, 12).Pad(8, 8, 12, 0).Height(100).On(Surface.SunkenArea);
        return portrait;
    }

    private static Label LayoutFact(UIBuilder ui, out Label value, string name)
    {
        // A lambda can't capture an out parameter, so the labels pass through local variables.
        Label title = null!, amount = null!;
        ui.Column(factColumn =>
        {
            factColumn.Text(out amount, "", TextStyles.NameLarge);
            factColumn.Small(out title, name);
            new PlacedElement(title.Node).ShrinkToFit(11);
        }, 0);
        value = amount;
        return title;
    }

    private static Label Day(UIBuilder ui, int day)
    {
        Label points = null!;
        ui.Row(row =>
        {
            row.Small(out var name).Grow();
            name.SetLocalisedText(Texts.DayNumber, day + 1);
            row.Name(out points);
        }).Pad(12, 0, 12, 0).Size(100, 44).Grow().On(Surface.SunkenArea);
        return points;
    }

    protected override void OnCreate()
    {
        base.OnCreate();
        reportNameButton.Clicked.AddPermanent(OnReportName);
    }

    /// <summary>Requests a team's data from the backend, and shows the team once all of it has arrived.</summary>
    public static void Open(string id, string name, bool isTournament, string picture = "")
    {
        // An empty ID, which is the default for a leaderboard row, opens nothing, so pressing such
        // a row has no effect.
        if (id.Length > 0 && UIManager.instance.dialogBoxManager.GetDialog<LeaderboardPlayerDialogBox>() is { } dialog)
            dialog.Setup(id, name, dialog.Show, isTournament, picture);
    }

    public void Setup(string id, string name, Action onPlayerDataLoaded, bool isTournament, string picture = "")
    {
        // The ID has to be stored before the request is sent, because the reply is compared with
        // it. If another team is requested meanwhile, the older reply is dropped and its callback
        // isn't run.
        mPlayfabId = id;
        mName = name;
        mAvatarURL = picture;
        mOnPlayerDataLoaded = onPlayerDataLoaded;
        mIsTournament = isTournament;
        BackendClient.Send(server => server.Leaderboards_GetPlayerInfo(
                new()
                {
                    playfabID = id, isTournament = isTournament,
                    tournamentID = isTournament ? Game.instance.tournamentManager.TournamentID : 0
                }),
            info =>
            {
                // Ignore the reply if the dialog shows another player by now, if a race is about
                // to start, or if the player has been removed from the room that he is looking at.
                // In that case, a message that leads him home is open, and must stay in front.
                if (mPlayfabId == id && !IsRaceStarting && (UIManager.instance.currentScreen is not LobbyScreen
                    || PlayWithFriends.IsPlayerInLobby()))
                    Fill(info);
            }, blocksInput: true);
    }

    /// <summary>
    /// The pattern with "var" always matches and only gives the manager a short name; the two
    /// conditions after it decide the result.
    /// </summary>
    private static bool IsRaceStarting => UIManager.instance is var ui
        && (ui.dialogBoxManager.TryGetCachedDialog<RaceStartDialogBox>()?.IsActive() == true
            || ui.currentScreen is MatchmakingScreen);

    private void Fill(LeaderboardPlayerInfo info)
    {
        var isPlayer = mPlayfabId == MultiplayerClient.instance.data.mPlayfabPlayerID;
        var card = isPlayer
            ? CosmeticLooks.GetPlayersTeamProfileCard()
            : CosmeticLooks.GetTeamProfileCard(mPlayfabId, mName, info.Cosmetics) with
            {
                ProfilePictureUrl = mAvatarURL, Membership = info.VIPStatus
            };
        profileWidget.Setup(card);
        // Falls back to the default livery if the team's livery ID isn't found.
        carRender.Setup(CarRenderManager.instance.GetLivery(info.LiveryID)
            ?? CarRenderManager.instance.GetLivery(LiveryPropertiesEntry.DefaultLiveryID));
        foreach (var (label, count) in new[]
            { (winCount, info.Wins), (raceCount, info.Races), (podiumsValue, info.Podiums) })
            GameUtility.SetOptionalTextIntValue(label, count, GameUtility.NumberMode.PlayerStat);
        // Tiers count from zero, so a value of 6 is shown as 7.
        tierValue.Text = $"{info.Tier + 1}";
        // Placements count from zero, hence the 1 that is added. Three races with a placement
        // total of 5 give 5 / 3 + 1, shown as 2.7. A team without races gets 0.0, which also
        // avoids a division by zero.
        averageFinishingPosValue.Text = $"{(info.Races > 0 ? info.TotalPlacements / (float)info.Races + 1 : 0):0.0}";
        tournamentsWonTitle.SetLocalisedText(info.TournamentsWon < 1
            ? Texts.BestTournamentPlace
            : Texts.TournamentsWon);
        // Two wins show "2". Without a win, a best placement of 3 is shown as the ordinal of 4,
        // because it counts from zero, and a value below 1 is shown as "-".
        tournamentsWonValue.Text = info.TournamentsWon > 0 ? $"{info.TournamentsWon}"
            : info.TournamentsBestPlacement < 1 ? "-"
            : GameUtility.OrdinalString(info.TournamentsBestPlacement + 1);

        var cards = Game.instance.balanceDataManager;
        // Both drivers are needed; if either ID is empty, the whole column is hidden.
        driversObject.SetActive(info is { Driver1.Length: > 0, Driver2.Length: > 0 });
        foreach (var (portrait, name, id) in new[]
            { (driver1, driverNames[0], info.Driver1), (driver2, driverNames[1], info.Driver2) })
        {
            if (cards.GetDriverBalanceData(id) is not { } driver) continue;
            portrait.Look = DriverCardData.FromDriver(driver).Portrait.In(card.Logo);
            name.Text = driver.LastName;
        }
        var tournament = Game.instance.tournamentManager;
        tournmentObject.SetActive(mIsTournament && tournament.TournamentActive);
        // The results row is 44 high with a gap of 8, which is the difference of 52 between the
        // heights. The footer is anchored to the bottom, so it moves up into the space of the
        // hidden row.
        mPanel.Rect.Height =
            tournmentObject.IsSelfActive ? HeightWithTournamentResults : HeightWithoutTournamentResults;
        for (var day = 0; day < tournamentStats.Length; day++)
        {
            // Days still to come show "-", while a day up to the current one without an entry
            // counts as 0 points. If DayIndex is 1, days 0 and 1 show points and day 2 shows "-".
            if (day > tournament.DayIndex)
                tournamentStats[day].Text = "-";
            else
                tournamentStats[day].Text = GameUtility.FormatPoints(
                    info.TournamentPts.Find(points => points.Day == day)?.Val ?? 0);
        }
        (var onLoaded, mOnPlayerDataLoaded) = (mOnPlayerDataLoaded, null);
        // The field is already cleared here, so a further reply for the same team refills the
        // controls without opening the dialog again.
        onLoaded?.Invoke();
    }

    public void Show()
    {
        // Resets what a report about the previous team left behind. The button stays disabled for
        // the player's own team.
        reportedObject.SetActive(false);
        reportNameButton.Interactable = mPlayfabId != MultiplayerClient.instance.data.mPlayfabPlayerID;
        Open();
    }

    private void OnReportName() => GenericConfirmationDialogBox.Confirm(Texts.ReportNameTitle, Texts.ReportNameInfo,
        Texts.Ok, () =>
        {
            // Once confirmed, the button stays disabled until the next Show, so that one visit
            // can't send the same report twice.
            reportNameButton.Interactable = false;
            ClientReports.ReportPlayerName(mPlayfabId);
            reportedObject.SetActive(true);
        });
}
