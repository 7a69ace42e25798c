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
    public Label[] carPerformance;
    public Button reportNameButton;
    public Node reportedObject;
    public Node[] hideTeamInfoObjects;
    private const float Width = 560, CardWidth = 320;
    private Node mBox = null!;
    private bool mIsBot;
    private string mPlayfabId = "";
    private int mCarIndex;
    private LogoLook mLogo;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        closesWithPage = true;
        dialog.Close(out var close);
        backButtons = [close];
        mBox = dialog.Panel.Node;
        dialog.Panel.Add(out engine).AlongRight(CardWidth, 24, 72, 24).IgnoreLayout().Hidden();
        driver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out driver.head).Size(96, 96);
            head.Column(names =>
            {
                names.Title(out driver.fullName).ShrinkToFit(22);
                names.Row(origin =>
                {
                    origin.Flag(out driver.flag, 22);
                    origin.TextLine(out driver.rarity);
                }, 8);
            }, 4, Align.Centre).Grow();
        }, 16).Tall(96);
        driver.fullName.Plain = true;
        dialog.Content.Add(out UIPlayerProfileStrip team).Tall(UIPlayerProfileStrip.Height);
        profileWidget = team;
        dialog.Rows(rows =>
        {
            rows.Fact(out Pos, Texts.Place).Tall(44);
            rows.Line();
            rows.Fact(out var rating, Texts.Overall).Tall(44);
            driver.overall = rating;
            rows.Line();
            rows.Fact(out var performance, Texts.TopSpeed, "speed").Tall(44);
            carPerformance = [performance];
        });
        UIEditDeckDriverStatBar.LayAll(dialog.Content, out driver.driverStats, 3).Tall(84);
        dialog.Content.Add(out strategy);
        dialog.Content.Row(hidden =>
        {
            hidden.Icon("lock", 22, TextColour.Soft);
            hidden.TextLine(Texts.TeamHidesItsCards);
        }, 12).Tall(40).As(out var secret);
        hideTeamInfoObjects = [secret];
        dialog.Content.Row(footer =>
        {
            footer.TextLine(Texts.NameReported).Grow().As(out reportedObject);
            footer.Space();
            footer.Quiet(out reportNameButton, Texts.ReportName);
        }).Tall(48);
        reportNameButton.Clicked.AddPermanent(OnReportName);
    });

    public void Show(RaceResultDriverEntry inDriverResult)
    {
        var team = inDriverResult.teamFrontend;
        profileWidget.Setup(CosmeticLooks.CardOf(team));
        driver.Setup(inDriverResult.driverCard);
        if (inDriverResult.driverCard != null) driver.head.Show(team, inDriverResult.driverCard);
        Pos.Text = GameUtility.OrdinalString(inDriverResult.racePosition);
        var car = team.GetCar(inDriverResult.driverCard) ?? team.GetCar(inDriverResult.driver.teamDriverID);
        (mCarIndex, mLogo) = (car.carIndex, TeamAppearance.LogoOf(team));
        var opponent = team as OpponentTeam;
        (mIsBot, mPlayfabId) = (opponent?.isBot ?? false, opponent?.GetPlayfabID() ?? "");
        GameUtility.SetOptionalTextIntValue(carPerformance, opponent == null ? team.GetStat(CarStat.Performance, car.carIndex) : car.carIndex == 0 ? opponent.Car1Perf : opponent.Car2Perf);
        reportNameButton.Interactable = opponent != null;
        reportedObject.SetActive(false);

        var hides = opponent is { mHideData: true };
        GameUtility.SetActive(hideTeamInfoObjects, hides);
        MakeRoomForEngine(false);
        strategy.SetActive(!hides && car.strategy != null);
        if (!hides)
        {
            if (car.strategy is { } card) strategy.Setup(card);
            if (car.engine is { isCustomEngine: false } bought) ShowEngine(bought);
            else if (car.engine != null)
            {
                if (opponent == null) ShowCustomEngine(Game.instance.customEngineManager.customEngine);
                else GetCustomEngineData();
            }
        }
        Open();
    }

    /// <summary>Requests the engine that an opponent has built himself, because only the backend knows it.</summary>
    public void GetCustomEngineData() => PlayFabUtils.SendRequest(new GetReadOnlyDataRequest([nameof(CustomEngine)], mPlayfabId), OnTitleDataResponse, static _ => { }, blocksInput: true);

    public void OnTitleDataResponse(DataReply inResult)
    {
        if (inResult.Data.TryGetValue(nameof(CustomEngine), out var json)) ShowCustomEngine(Json.Read<CustomEngine>(json));
    }

    private void MakeRoomForEngine(bool shown)
    {
        var extra = shown ? CardWidth + Theme.Margin : 0;
        engine.SetActive(shown);
        (mBox.Rect.Width, mBox.Get<VerticalGroup>()!.PaddingRight) = (Width + extra, Theme.Margin + extra);
    }

    private void ShowEngine(EngineInventoryItem bought)
    {
        MakeRoomForEngine(true);
        engine.Show(bought.data, bought, modes: [.. PlayerDeck.Modes(bought.data, bought.state, mCarIndex).Select(static mode => ((VLTShared.EngineMode)mode, true))]);
    }

    private void ShowCustomEngine(CustomEngine? built)
    {
        if (built is not { Data: var data }) return;
        MakeRoomForEngine(true);
        engine.Setup(built.Name, "", data.Perf, Game.instance.customEngineManager.GetMaxTopSpeed(), EngineLooks.Of(built),
            EngineLooks.FactsOf(data.Rel, Game.instance.customEngineManager.GetMaxReliability(), data.FE, Game.instance.customEngineManager.GetMaxFuelEfficiency()),
            [.. data.TraitsActive.OfType<int>().Select(Game.instance.traitManager.GetTrait).OfType<BaseTrait>().Select(static trait => (trait.iconName, Theme.Bone, false))],
            [.. CustomEngineRules.ModesOf(data, mCarIndex).Select(static mode => ((VLTShared.EngineMode)mode, true))], logo: mLogo, mark: Localisation.Format(Texts.EngineMark, built.Mark));
    }

    public void OnReportName() => GenericConfirmationDialogBox.Confirm(Texts.ReportNameTitle, Texts.ReportNameInfo, Texts.Ok, ReportName);

    private void ReportName()
    {
        reportNameButton.Interactable = false;
        if (!mIsBot && mPlayfabId.Length > 0) ClientReports.ReportPlayerName(mPlayfabId);
        reportedObject.SetActive(true);
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }
}
