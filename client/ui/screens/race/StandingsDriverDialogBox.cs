/*
 * Builds a dialog in Layout and fills it in Show with one car's race result. Show keeps the car
 * index, logo, bot flag and PlayFab id in fields, because the engine panel and the name report
 * need them after Show has returned. The engine panel starts hidden and widens the dialog when it
 * appears. The player's own custom engine comes from the local manager, while an opponent's is
 * requested and arrives through OnTitleDataResponse.
 */
using Career;

/// <summary>Details of a car in the results: its driver and team, its strategy and its engine.</summary>
public class StandingsDriverDialogBox : UIDialogBox
{
    public UIDriver driver;
    public UIStrategy strategy;

    /// <summary>The car's engine, on the right side of the dialog.</summary>
    public UIEngineInfoWidget engine;
    public Label Pos;
    public UIPlayerProfileCard profileWidget;
    /// <summary>
    /// Holds a single label; it is an array because Show hands it to
    /// GameUtility.SetOptionalTextIntValue.
    /// </summary>
    public Label[] carPerformance;
    public Button reportNameButton;
    public Node reportedObject;
    public Node[] hideTeamInfoObjects;
    /// <summary>
    /// Width is the dialog without its engine panel; SetEngineVisible adds CardWidth and a margin
    /// when the panel is shown.
    /// </summary>
    private const float Width = 560, CardWidth = 320;
    private Node mPanel = null!;
    /// <summary>
    /// Also false for the player's own team, so it doesn't by itself mean a human opponent.
    /// </summary>
    private bool mIsBot;
    /// <summary>
    /// Empty when the team isn't an OpponentTeam; ReportName then sends no request.
    /// </summary>
    private string mPlayfabId = "";
    private int mCarIndex;
    private LogoLook mLogo;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        closesWithPage = true;
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        mPanel = dialog.Panel.Node;
        // IgnoreLayout keeps the panel out of the column of content, so SetEngineVisible has to
        // make room for it by widening the dialog and its padding.
        dialog.Panel.Add(out engine).AlongRight(CardWidth, 24, 72, 24).IgnoreLayout().Hidden();
        // The driver element has no layout of its own here: its head, name, flag, rating and stat
        // fields are pointed at elements created below, all of which must exist before Show calls
        // driver.Setup.
        driver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out driver.head).Size(96, 96);
            head.Column(namesColumn =>
            {
                namesColumn.Title(out driver.fullName).ShrinkToFit(22);
                namesColumn.Row(origin =>
                {
                    origin.Flag(out driver.flag, 22);
                    origin.TextLine(out driver.rarity);
                }, 8);
            }, 4, Align.Centre).Grow();
        }, 16).Height(96);
        driver.fullName.IsPlainText = true;
        dialog.Content.Add(out UIPlayerProfileStrip team).Height(UIPlayerProfileStrip.Height);
        profileWidget = team;
        dialog.RowsWithoutGaps(rows =>
        {
            rows.ValueRow(out Pos, Texts.Place).Height(44);
            rows.Line();
            rows.ValueRow(out var rating, Texts.Overall).Height(44);
            driver.overall = rating;
            rows.Line();
            rows.ValueRow(out var performance, Texts.TopSpeed, "speed").Height(44);
            carPerformance = [performance];
        });
        UIEditDeckDriverStatBar.LayoutAllSkills(dialog.Content, out driver.driverStats, 3).Height(84);
        dialog.Content.Add(out strategy);
        dialog.Content.Row(hidden =>
        {
            hidden.Icon("lock", 22, TextColour.Soft);
            hidden.TextLine(Texts.TeamHidesItsCards);
        }, 12).Height(40).GetNode(out var cardsHiddenNotice);
        // Despite the name, these nodes are shown, not hidden, when the team hides its cards: they
        // carry the notice that says so.
        hideTeamInfoObjects = [cardsHiddenNotice];
        dialog.Content.Row(footer =>
        {
            footer.TextLine(Texts.NameReported).Grow().GetNode(out reportedObject);
            footer.Space();
            footer.OutlinedButton(out reportNameButton, Texts.ReportName);
        }).Height(48);
        reportNameButton.Clicked.AddPermanent(OnReportName);
    });

    /// <summary>
    /// Refills every part that depends on the result, since the same dialog serves one car after
    /// another. mCarIndex and mLogo must be set before an engine is shown, because both engine
    /// paths read them.
    /// </summary>
    public void Show(RaceResultDriverEntry inDriverResult)
    {
        var team = inDriverResult.teamFrontend;
        profileWidget.Setup(CosmeticLooks.GetTeamProfileCard(team));
        driver.Setup(inDriverResult.driverCard);
        if (inDriverResult.driverCard != null) driver.head.Show(team, inDriverResult.driverCard);
        Pos.Text = GameUtility.OrdinalString(inDriverResult.racePosition);
        // Looks the car up by the driver's card first and by the driver's id within the team if
        // that finds nothing.
        var car = team.GetCar(inDriverResult.driverCard) ?? team.GetCar(inDriverResult.driver.teamDriverID);
        mCarIndex = car.carIndex;
        mLogo = TeamBadgesAndColours.LogoOf(team);
        // Null stands for a team that isn't an opponent, such as the player's own. The lines below
        // rely on it: no bot, no id, nothing to report.
        var opponent = team as OpponentTeam;
        mIsBot = opponent?.isBot ?? false;
        mPlayfabId = opponent?.GetPlayfabID() ?? "";
        // An opponent carries one figure per car, so index 0 reads Car1Perf and any other index
        // Car2Perf; other teams compute theirs through GetStat.
        var performance = opponent == null ? team.GetStat(CarStat.Performance, car.carIndex)
            : car.carIndex == 0 ? opponent.Car1Perf
            : opponent.Car2Perf;
        GameUtility.SetOptionalTextIntValue(carPerformance, performance);
        reportNameButton.Interactable = opponent != null;
        reportedObject.SetActive(false);

        // Only an opponent can hide its data; for the player's own team this is false.
        var isInfoHidden = opponent is { mHideData: true };
        GameUtility.SetActive(hideTeamInfoObjects, isInfoHidden);
        // Starts from the narrow dialog, because several paths show no engine at once: hidden
        // data, a car without an engine, or a custom engine still being requested.
        SetEngineVisible(false);
        strategy.SetActive(!isInfoHidden && car.strategy != null);
        if (!isInfoHidden)
        {
            if (car.strategy is { } card) strategy.Setup(card);
            if (car.engine is { isCustomEngine: false } boughtEngine)
                ShowEngine(boughtEngine);
            else if (car.engine != null)
            {
                // The player's own custom engine is available locally and appears before the
                // dialog opens; an opponent's appears when the reply comes.
                if (opponent == null)
                    ShowCustomEngine(Game.instance.customEngineManager.customEngine);
                else
                    GetCustomEngineData();
            }
        }
        Open();
    }

    /// <summary>Requests the engine that an opponent has built himself, because only the backend knows it.</summary>
    public void GetCustomEngineData() =>
        PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([PlayerDataKeys.CUSTOM_ENGINE.Name], mPlayfabId),
            OnTitleDataResponse,
            static _ => { }, blocksInput: true);

    /// <summary>
    /// If the reply lacks the key, the panel stays hidden as Show left it.
    /// </summary>
    public void OnTitleDataResponse(ConfigOrPlayerDataReply inResult)
    {
        if (inResult.Data.TryGetValue(PlayerDataKeys.CUSTOM_ENGINE.Name, out var json))
            ShowCustomEngine(Json.Read<CustomEngine>(json));
    }

    private void SetEngineVisible(bool isVisible)
    {
        // Width and right padding grow by the same amount, so the content column keeps its size.
        // Shown, the dialog is 560 + 320 + margin wide; hidden, it is back to 560.
        var extra = isVisible ? CardWidth + Theme.Margin : 0;
        engine.SetActive(isVisible);
        mPanel.Rect.Width = Width + extra;
        mPanel.Get<VerticalGroup>()!.PaddingRight = Theme.Margin + extra;
    }

    private void ShowEngine(EngineInventoryItem engineItem)
    {
        SetEngineVisible(true);
        engine.Show(engineItem.data, engineItem,
            modes:
            [
                .. RaceCarBuilder.Modes(engineItem.data, engineItem.state, mCarIndex)
                    .Select(static mode => ((VLTShared.EngineMode)mode, true))
            ]);
    }

    private void ShowCustomEngine(CustomEngine? customEngine)
    {
        // Covers both a missing local engine and JSON that reads as null: the dialog then stays
        // narrow.
        if (customEngine is not { Data: var data }) return;
        SetEngineVisible(true);
        // The upper limits come from the local manager for an opponent's engine too, so both kinds
        // are drawn on the same scale.
        engine.Setup(customEngine.Name, "", data.Perf, Game.instance.customEngineManager.GetMaxTopSpeed(),
            EngineLooks.GetLook(customEngine),
            EngineLooks.CreateCardFacts(data.Rel, Game.instance.customEngineManager.GetMaxReliability(), data.FE,
                Game.instance.customEngineManager.GetMaxFuelEfficiency()),
            [
                .. data.TraitsActive.OfType<int>().Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>()
                    .Select(static trait => (trait.iconName, Theme.Bone, false))
            ],
            [
                .. CustomEngineRules.GetCarEngineModes(data, mCarIndex)
                    .Select(static mode => ((VLTShared.EngineMode)mode, true))
            ], logo: mLogo, makerText: Localisation.Format(Texts.EngineMark, customEngine.Mark));
    }

    public void OnReportName() =>
        GenericConfirmationDialogBox.Confirm(Texts.ReportNameTitle, Texts.ReportNameInfo, Texts.Ok, ReportName);

    /// <summary>
    /// Runs once the player has confirmed. The request goes out only for a human opponent with an
    /// id, while the notice appears in every case. Show enables the button again for the next
    /// opponent.
    /// </summary>
    private void ReportName()
    {
        reportNameButton.Interactable = false;
        if (!mIsBot && mPlayfabId.Length > 0) ClientReports.ReportPlayerName(mPlayfabId);
        reportedObject.SetActive(true);
    }
}
