using Career;
using SkiaSharp;

/// <summary>
/// The liveries of the day: six cars wait at the foot of a dark stage, and whichever is chosen stands on it. What the
/// player can drive comes first.
/// </summary>
public class LiveryStoreScreen : UIScreen
{
    public List<LiveryStoreWidget> liveryWidgets;
    public ToggleGroup toggleGroup;
    public ScrollView scrollRect;
    public Label storeTimer, liveryName, carName, note;
    public CarStage stage;
    public LightBand band;
    public UIMainPurchaseButton buyButton;

    private Template<LiveryStoreWidget> _template = null!;
    private LiveryStoreWidget? mSelected;
    private DateTime mRefreshTime;
    private int mLastSecond = -1;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.LiveriesOfTheDay;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put("Band", out band).Fill();
        page.Ui.Put<StageShade>("Shade", out _).Fill();
        page.Ui.Column(head =>
        {
            head.Name(out carName, "", Ink.Soft);
            head.Numeral(out liveryName).Shrinks(48);
        }, 0).At(24, 92, 620, 110);
        page.Ui.Row(clock =>
        {
            clock.Icon("clock", 18, Ink.Soft);
            clock.Words(Texts.NewOnesIn, Ink.Soft);
            clock.Name(out storeTimer);
        }, 8, Align.End).Right(24, 96, 400, 24);

        page.Ui.ScrollRow(out scrollRect, _ => { }).AlongFoot(148, 16, 24, 276);
        toggleGroup = scrollRect.Content.Add<ToggleGroup>();
        _template = ui.Template<LiveryStoreWidget>();
        liveryWidgets = [_template.Make(scrollRect.Content)];
        page.Ui.Text(out note, "", Cut.Small, Ink.Soft, Align.Centre).FootRight(24, 80, 236, 18);
        page.Add(out buyButton).FootRight(24, 16, 236, 56);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        band.Passes = () => Wear(band.Livery);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        RefreshStore();
    }

    public void RefreshStore()
    {
        mRefreshTime = TitleDataManager.GetNextDailyTickTime();
        var liveries = StoreShelves.LiveriesOfDay();
        while (liveryWidgets.Count < liveries.Count) liveryWidgets.Add(_template.Make(scrollRect.Content));
        for (var i = 0; i < liveryWidgets.Count; i++)
        {
            liveryWidgets[i].SetActive(i < liveries.Count);
            if (i < liveries.Count) liveryWidgets[i].Setup(liveries[i], i == 0, OnSelect);
        }
        Preferences.SetInt(PreferenceKeys.LastLiveryStoreIndex, Game.instance.titleDataManager.GetDailyIndex());
        Preferences.Save();
        if (liveries.Count == 0) return;
        mSelected = liveryWidgets[0];
        stage.Open(liveries[0]);
        Cars.carDisplay?.SetBackground(FrontendCarDisplay.BackgroundType.Tutorial);
        Name(liveries[0]);
        scrollRect.NormalizedX = 0;
    }

    /// <summary>The new paint follows a band of light over the car.</summary>
    private void OnSelect(LiveryStoreWidget card)
    {
        mSelected = card;
        band.Run(card.livery);
        Name(card.livery);
    }

    private void Wear(LiveryPropertiesEntry? livery) => stage.Show(livery);

    private void Name(LiveryPropertiesEntry livery)
    {
        liveryName.Say(livery.NameCVNID);
        carName.Say(Cars.GetVehicle(livery.VehicleID)?.nameCVNID ?? "");
        var (mine, owned) = (InventoryManager.IsVehicleOwned(livery.VehicleID), InventoryManager.IsLiveryOwned(livery.ID));
        buyButton.SetActive(!owned);
        buyButton.Setup(new Transaction { title = Texts.Buy, money = livery.CostMoney, tokens = livery.PaddockTokens, transactionType = Transaction.Type.Debit }, OnBuy, false);
        buyButton.SetInteractable(mine && !Game.instance.raceQueueManager.isInQueue);
        note.Say(owned ? Texts.OwnedAlready : mine ? "" : Texts.YouNeedTheCar);
    }

    private void OnBuy() => mSelected?.Buy(card =>
    {
        if (card == mSelected) Name(card.livery);
    });

    public override void OnUpdate()
    {
        base.OnUpdate();
        var left = mRefreshTime - Services.Current.Clock.UtcNow;
        if (left.Seconds == mLastSecond) return;
        mLastSecond = left.Seconds;
        GameUtility.FormatTimeSpan(left, storeTimer);
        if (left <= TimeSpan.Zero) RefreshStore();
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
        foreach (var widget in liveryWidgets) widget.carRender.Release();
    }
}

/// <summary>A leaning band of light that runs over the stage; under it the car changes its paint.</summary>
public sealed class LightBand : Graphic
{
    private const float Width = 420, Seconds = .5f;
    private float _at = 1;

    public LightBand() => CatchesTouches = false;

    public LiveryPropertiesEntry? Livery { get; private set; }

    /// <summary>When the band is over the middle.</summary>
    public Action Passes { get; set; } = () => { };

    public void Run(LiveryPropertiesEntry livery)
    {
        (Livery, _at) = (livery, CarStage.IsLive ? 1 : 0);
        // A real car gets its light from the studio.
        if (CarStage.IsLive) Passes();
    }

    protected override void OnFrame()
    {
        if (_at >= 1) return;
        var before = _at;
        _at = Math.Min(1, _at + Clock.SmoothDelta / Seconds);
        if (before < .5f && _at >= .5f) Passes();
        Repaint();
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (_at >= 1) return;
        var x = Ease.InOutQuad(_at) * (rect.Width + Width * 2) - Width;
        var lean = rect.Height * Theme.Lean / 2;
        using var band = Shapes.Polygon((x - Width / 2 + lean, 0, 0), (x + Width / 2 + lean, 0, 0), (x + Width / 2 - lean, rect.Height, 0), (x - Width / 2 - lean, rect.Height, 0));
        canvas.Fill(band, SKShader.CreateLinearGradient(new(x - Width / 2, rect.MidY), new(x + Width / 2, rect.MidY + Width * Theme.Lean),
            [Theme.SunCore.Alpha(0), Theme.SunCore.Alpha(.2f), Theme.Bone.Alpha(.85f), Theme.SunCore.Alpha(.2f), Theme.SunCore.Alpha(0)], [0, .3f, .5f, .7f, 1], SKShaderTileMode.Clamp));
    }
}

/// <summary>Darkens the stage at its head and foot, so that words and cards stand out.</summary>
public sealed class StageShade : StillPicture
{
    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        var foot = box with { Top = box.Bottom - 300 };
        canvas.Fill(foot, Shapes.Down(foot, Theme.Ink0.Alpha(0), Theme.Ink0.Alpha(.8f)));
    }
}
