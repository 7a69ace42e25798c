using Career;

/// <summary>More about somebody from the results: the driver, the car and what it raced with.</summary>
public class StandingsDriverDialogBox : UIDialogBox
{
    public UIDriver driver;
    public UIStrategy strategy;
    public UIEngineInfoWidget engine;
    public UICustomEngineLine customEngine;
    public Label Pos;
    public UIPlayerProfileWidget profileWidget;
    public Label[] carPerformance;
    public Button reportNameButton;
    public Node reportedObject;
    public Node[] hideTeamInfoObjects;
    private bool mIsBot;
    private string mPlayfabId = "";
    private int mCarIndex;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Close(out var close);
        backButtons = [close];
        driver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out driver.head).Size(96, 96);
            head.Column(names =>
            {
                names.Title(out driver.fullName).Shrinks(22);
                names.Add(out UIPlayerProfileLine line);
                profileWidget = line;
            }, 4, Align.Centre).Grow();
        }, 16).Tall(96);
        driver.fullName.Plain = true;
        dialog.Rows(rows =>
        {
            rows.Fact(out Pos, Texts.Place).Tall(44);
            rows.Line();
            rows.Fact(out var rating, Texts.Skill).Tall(44);
            driver.overall = rating;
            rows.Line();
            rows.Fact(out var performance, Texts.Performance, "speed").Tall(44);
            carPerformance = [performance];
            rows.Line();
            rows.Add(out engine).Tall(44);
            rows.Add(out customEngine).Tall(44);
        });
        dialog.Content.Add(out strategy);
        dialog.Content.Row(hidden =>
        {
            hidden.Icon("lock", 22, Ink.Soft);
            hidden.Words(Texts.TeamHidesItsCards);
        }, 12).Tall(40).As(out var secret);
        hideTeamInfoObjects = [secret];
        dialog.Content.Row(foot =>
        {
            foot.Words(Texts.NameReported).Grow().As(out reportedObject);
            foot.Space();
            foot.Quiet(out reportNameButton, Texts.ReportName);
        }).Tall(48);
        reportNameButton.Clicked.Wire(OnReportName);
    });

    public void Show(RaceResultDriverEntry inDriverResult)
    {
        var team = inDriverResult.teamFrontend;
        profileWidget.Setup(team);
        driver.Setup(inDriverResult.driverCard);
        if (inDriverResult.driverCard != null) driver.head.Show(team, inDriverResult.driverCard);
        Pos.Text = GameUtility.OrdinalString(inDriverResult.racePosition);
        var car = team.GetCar(inDriverResult.driverCard) ?? team.GetCar(inDriverResult.driver.teamDriverID);
        mCarIndex = car.carIndex;
        var opponent = team as OpponentTeam;
        (mIsBot, mPlayfabId) = (opponent?.isBot ?? false, opponent?.GetPlayfabID() ?? "");
        GameUtility.SetOptionalTextIntValue(carPerformance, opponent == null ? team.GetStat(CarStat.Performance, mCarIndex) : mCarIndex == 0 ? opponent.Car1Perf : opponent.Car2Perf);
        reportNameButton.Interactable = opponent != null;
        reportedObject.SetActive(false);

        var hides = opponent is { mHideData: true };
        GameUtility.SetActive(hideTeamInfoObjects, hides);
        strategy.SetActive(!hides && car.strategy != null);
        if (hides) GameUtility.SetActive([engine.Node, customEngine.Node], false);
        else
        {
            if (car.strategy is { } card) strategy.Setup(card);
            ShowEngine(car, opponent != null);
        }
        Open();
    }

    private void ShowEngine(Car car, bool foreign)
    {
        var custom = car.engine?.isCustomEngine == true;
        engine.SetActive(car.engine != null && !custom);
        customEngine.SetActive(custom && !foreign);
        if (car.engine == null) return;
        if (!custom) engine.Setup(car.engine, false);
        else if (foreign) GetCustomEngineData();
        else customEngine.Setup(car.engine, mCarIndex);
    }

    /// <summary>What an opponent has built himself only the backend knows.</summary>
    public void GetCustomEngineData()
    {
        TalkingToPlayfabDialogBox.ShowModal();
        PlayFabUtils.Ask(new GetReadOnlyDataRequest([nameof(CustomEngine)], mPlayfabId), OnTitleDataResponse, OnError);
    }

    public void OnTitleDataResponse(DataReply inResult)
    {
        TalkingToPlayfabDialogBox.HideModal();
        if (!inResult.Data.TryGetValue(nameof(CustomEngine), out var json)) return;
        engine.SetActive(false);
        customEngine.SetActive(true);
        customEngine.Setup(Json.Read<CustomEngine>(json), mCarIndex);
    }

    public void OnError(BackendError inError) => TalkingToPlayfabDialogBox.HideModal();

    public void OnReportName() => UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?.Show(
        null, Texts.Cancel, ReportName, Texts.Ok, Texts.ReportNameInfo, Texts.ReportNameTitle);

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

/// <summary>An engine in one line.</summary>
public class UIEngineInfoWidget : UIElement
{
    public Label engineName;

    protected override void Layout(Ui ui) => ui.Fact(out engineName, Texts.OrdersEngine, "engine").Fill();

    public void Setup(EngineInventoryItem? inEngine, bool inShowLevel) => engineName.Say(inEngine?.name ?? "");
}

/// <summary>An engine that its team has built itself.</summary>
public class UICustomEngineLine : UIElement
{
    public Label engineName;

    protected override void Layout(Ui ui) => ui.Fact(out engineName, Texts.OrdersEngine, "engine").Fill();

    public void Setup(EngineInventoryItem inEngine, int carIndex) => engineName.Say(inEngine.name);
    public void Setup(CustomEngine inEngine, int carIndex) => engineName.Text = inEngine.Name;
}
