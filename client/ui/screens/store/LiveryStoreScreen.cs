using Career;
using SkiaSharp;

/// <summary>
/// The liveries of the day: six cars wait at the foot of a dark stage, and whichever is chosen stands on it. What the
/// player can drive comes first.
/// </summary>
public class LiveryStoreScreen : UIScreen
{
    public List<LiveryStoreCard> liveryWidgets;
    public ToggleGroup toggleGroup;
    public ScrollView scrollRect;
    public Label storeTimer, liveryName, carName, note;
    public CarStage stage;
    public LightBand band;
    public UIMainPurchaseButton buyButton;

    private Template<LiveryStoreCard> _template = null!;
    private DateTime mRefreshTime;
    private int mLastSecond = -1;

    /// <summary>What is for sale until midnight, by the liveries' numbers.</summary>
    public static Func<IReadOnlyList<int>> Today { get; set; } = () => [];
    public static Func<DateTime> NextDay { get; set; } = () => Services.Current.Clock.UtcNow.Date.AddDays(1);

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = "Liveries of the day";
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
            clock.Words("New ones in", Ink.Soft);
            clock.Name(out storeTimer);
        }, 8, Align.End).Right(24, 96, 400, 24);

        page.Ui.ScrollRow(out scrollRect, _ => { }).AlongFoot(148, 16, 24, 276);
        toggleGroup = scrollRect.Content.Add<ToggleGroup>();
        _template = ui.Template<LiveryStoreCard>();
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
        mRefreshTime = NextDay();
        var liveries = Sorted(Today());
        while (liveryWidgets.Count < liveries.Count) liveryWidgets.Add(_template.Make(scrollRect.Content));
        for (var i = 0; i < liveryWidgets.Count; i++)
        {
            liveryWidgets[i].SetActive(i < liveries.Count);
            if (i < liveries.Count) liveryWidgets[i].Setup(liveries[i], i == 0, OnSelect);
        }
        if (liveries.Count == 0) return;
        stage.Open(liveries[0]);
        Cars.carDisplay?.SetBackground(FrontendCarDisplay.BackgroundType.Tutorial);
        Name(liveries[0]);
        scrollRect.NormalizedX = 0;
    }

    /// <summary>First what fits the player's own cars, then by what it is paid with, then by price.</summary>
    public static List<LiveryPropertiesEntry> Sorted(IReadOnlyList<int> today) =>
    [
        .. today.Select(id => Cars.GetLivery(id)).OfType<LiveryPropertiesEntry>().Where(livery => livery.CostMoney > 0 || livery.PaddockTokens > 0)
            .OrderByDescending(livery => InventoryManager.IsVehicleOwned(livery.VehicleID)).ThenByDescending(livery => livery.CostMoney > 0)
            .ThenBy(livery => livery.CostMoney > 0 ? livery.CostMoney : livery.PaddockTokens),
    ];

    /// <summary>The new paint follows a band of light over the car.</summary>
    private void OnSelect(LiveryStoreCard card)
    {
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
        buyButton.Setup(new Transaction { title = Texts.Buy, money = livery.CostMoney, tokens = livery.PaddockTokens, transactionType = Transaction.Type.Debit }, null, false);
        buyButton.SetInteractable(mine);
        note.Say(owned ? Texts.OwnedAlready : mine ? "" : "You don't have this car yet");
    }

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

/// <summary>A livery for sale: its car, its name, and its price or why it has none.</summary>
public class LiveryStoreCard : UIElement
{
    public enum State { Available, VehicleNotOwned, Purchased, Refreshing }

    public Toggle toggle;
    public CarViewImage carRender;
    public Label titleText, carText, price;
    public Icon sign;
    private Action<LiveryStoreCard>? mOnSelect;

    public LiveryPropertiesEntry livery { get; private set; } = new();
    public State state { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(156, 132);
        ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
        {
            card.Add(out carRender).Fill(8, 26, 8, 50);
            card.Row(cost =>
            {
                cost.Icon(out sign, "lock", 14, Ink.Soft);
                cost.Text(out price, "", Cut.NameS);
            }, 6).At(12, 10, 136, 18);
            card.Name(out titleText).AlongFoot(22, 26, 12, 8);
            card.Small(out carText).AlongFoot(18, 9, 12, 8);
        }).Fill();
        toggle.Changed.Wire(on =>
        {
            if (on) mOnSelect?.Invoke(this);
        });
    }

    public void Setup(LiveryPropertiesEntry inLivery, bool chosen, Action<LiveryStoreCard> inSelect)
    {
        (livery, mOnSelect) = (inLivery, inSelect);
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        carRender.Setup(inLivery);
        titleText.Say(inLivery.NameCVNID);
        carText.Say(CarRenderManager.instance.GetVehicle(inLivery.VehicleID)?.nameCVNID ?? "");
        toggle.SetQuietly(chosen);
        toggle.Look.Finish();
        SetState(!InventoryManager.IsVehicleOwned(inLivery.VehicleID) ? State.VehicleNotOwned : InventoryManager.IsLiveryOwned(inLivery.ID) ? State.Purchased : State.Available);
    }

    public void SetState(State inState)
    {
        state = inState;
        sign.SetActive(inState is State.VehicleNotOwned or State.Purchased);
        (sign.Name, sign.Color) = inState == State.Purchased ? ("check", Theme.Good) : ("lock", Theme.Bone2);
        price.Color = inState == State.Available ? Theme.Bone : Theme.Bone2;
        if (inState == State.Purchased) price.Say(Texts.OwnedAlready);
        else price.Text = livery.CostMoney > 0 ? $"{UIConstants.CASH_ICON} {livery.CostMoney * (long)UIConstants.MONEY_MULTIPLIER:N0}" : $"{UIConstants.TOKEN_ICON} {livery.PaddockTokens}";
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
