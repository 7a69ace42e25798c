using Career;
using SkiaSharp;

/// <summary>
/// One car's wardrobe: it stands on the dark stage and tries on whatever is chosen. What isn't the player's yet says where it
/// comes from.
/// </summary>
public class LiveryScreen : UIScreen
{
    public enum Mode { SeriesSelect, Preview, Frontend }

    public Label liveryNameLabel, vehicleNameLabel, liveryAmountLabel, source, dealsCountdown;
    public Node applyObject, purchaseObject;
    public ScrollView selectionScrollRect;
    public List<LiveryVariantWidget> variantEntries;
    public Button applyButton, storeButton;
    public CarStage stage;
    public LightBand band;

    private Template<LiveryVariantWidget> _template = null!;
    private VehicleData? mSelectedVehicleData;
    private LiveryPropertiesEntry? mSelectedLivery;
    private Mode mMode = Mode.Frontend;

    /// <summary>In a few words, where a livery comes from.</summary>
    public static Func<LiveryPropertiesEntry, string> SourceOf { get; set; } = livery => LiveryStoreWidget.IsForSale(livery) ? Texts.Store : Texts.NotForSaleToday;

    private static CarRenderManager Cars => CarRenderManager.instance;

    protected override void Layout(Ui ui) => ui.Showcase(page =>
    {
        screenName = Texts.Livery;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put("Band", out band).Fill();
        page.Ui.Put<StageShade>("Shade", out _).Fill();
        page.Ui.Column(head =>
        {
            head.Name(out vehicleNameLabel, "", Ink.Soft);
            head.Numeral(out liveryNameLabel).Shrinks(48);
            head.Words(out liveryAmountLabel);
        }, 0).At(24, 92, 620, 136);
        page.Ui.Press(out storeButton, deals => deals.Row(row =>
        {
            row.Icon("paint", 22).Icon(out var brush);
            brush.Color = Theme.Hex("7FE0D2");
            row.Column(words =>
            {
                words.Name("Liveries of the day");
                words.Small(out dealsCountdown);
            }, -2).Grow();
            row.Icon("forward", 14, Ink.Soft);
        }, 12).Pad(16, 0, 16, 0).Fill(), ButtonKind.Normal).Right(24, 88, 264, 60);

        page.Ui.ScrollRow(out selectionScrollRect, _ => { }).AlongFoot(148, 16, 24, 276);
        selectionScrollRect.Content.Add<ToggleGroup>();
        _template = ui.Template<LiveryVariantWidget>();
        variantEntries = [_template.Make(selectionScrollRect.Content)];
        page.Ui.Main(out applyButton, "Wear it", "check").FootRight(24, 16, 236, 56).As(out applyObject);
        page.Ui.Column(locked =>
        {
            locked.Text(out _, "You get it here", Cut.Small, Ink.Soft, Align.End);
            locked.Text(out source, "", Cut.NameL, align: Align.End);
        }, 0).FootRight(24, 20, 236, 46).Hidden().As(out purchaseObject);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        band.Passes = () => stage.Show(band.Livery);
        applyButton.Clicked.Add(OnApply);
        storeButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.LiveryStoreScreen));
    }

    public static void OpenWithVehicleData(VehicleData vehicle, Mode mode) => UIManager.instance.ChangeScreenFull<LiveryScreen>(UIManager.ScreenTransition.Fade, .5f,
        inPreScreenChangeAction: () =>
        {
            var screen = UIManager.instance.GetScreen<LiveryScreen>()!;
            (screen.mSelectedVehicleData, screen.mMode) = (vehicle, mode);
        });

    public override void OnEnter()
    {
        base.OnEnter();
        mSelectedVehicleData ??= Cars.GetVehicle(Cars.GetLivery(GarageScreen.PlayerLivery)?.VehicleID ?? 0);
        dealsCountdown.Text = $"New ones in {GameUtility.FormatTimeSpan(LiveryStoreScreen.NextDay() - Services.Current.Clock.UtcNow)}";
        Refresh();
    }

    public void Refresh()
    {
        if (mSelectedVehicleData is not { } vehicle) return;
        vehicle.SortLiveriesByOwnership();
        var liveries = vehicle.allVehicleLiveries;
        var worn = liveries.Find(livery => livery.ID == Game.instance.userDataManager.liverySelections.GetLiveryIDForVehicle(vehicle.id)) ?? liveries[0];
        while (variantEntries.Count < liveries.Count) variantEntries.Add(_template.Make(selectionScrollRect.Content));
        for (var i = 0; i < variantEntries.Count; i++)
        {
            variantEntries[i].SetActive(i < liveries.Count);
            if (i < liveries.Count) variantEntries[i].Setup(liveries[i], liveries[i] == worn, OnSelect);
        }
        vehicleNameLabel.Say(vehicle.nameCVNID);
        Cars.CountVehicleLiveries(vehicle, out var owned, out _, out var total, out _);
        liveryAmountLabel.Text = $"{owned} of {total} are yours";
        stage.Open(worn);
        Cars.carDisplay?.SetBackground(FrontendCarDisplay.BackgroundType.Tutorial);
        Name(worn);
    }

    private void OnSelect(LiveryPropertiesEntry livery)
    {
        band.Run(livery);
        Name(livery);
    }

    private void Name(LiveryPropertiesEntry livery)
    {
        mSelectedLivery = livery;
        liveryNameLabel.Say(livery.NameCVNID);
        var owned = InventoryManager.IsLiveryOwned(livery.ID);
        applyObject.SetActive(owned && mMode != Mode.Preview);
        purchaseObject.SetActive(!owned);
        source.Say(SourceOf(livery));
    }

    private void OnApply()
    {
        if (mSelectedLivery is { } livery) Cars.SetLiverySelection(livery.ID, _ => Refresh());
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
        foreach (var entry in variantEntries) entry.carRender.Release();
    }
}

/// <summary>A livery in the wardrobe: worn, there to be worn, or locked with the place it comes from.</summary>
public class LiveryVariantWidget : UIElement
{
    public Toggle toggle;
    public CarViewImage carRender;
    public Label nameLabel, source;
    public Icon sign;
    private Action<LiveryPropertiesEntry>? mOnSelect;
    private LiveryPropertiesEntry _livery = new();

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(188, 132);
        ui.Choice(out toggle, ChoiceFace.Form.Picture, card =>
        {
            card.Add(out carRender).Fill(8, 10, 8, 50);
            card.Name(out nameLabel).AlongFoot(22, 28, 12, 8);
            card.Row(row =>
            {
                row.Icon(out sign, "lock", 14, Ink.Soft);
                row.Small(out source).Grow();
            }, 6).AlongFoot(18, 10, 12, 8);
        }).Fill();
        toggle.Changed.Wire(on =>
        {
            if (on) mOnSelect?.Invoke(_livery);
        });
    }

    public void Setup(LiveryPropertiesEntry livery, bool worn, Action<LiveryPropertiesEntry> onSelect)
    {
        (_livery, mOnSelect) = (livery, onSelect);
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        var owned = InventoryManager.IsLiveryOwned(livery.ID);
        carRender.Setup(livery);
        carRender.Color = SKColors.White.Alpha(owned ? 1 : .5f);
        nameLabel.Say(livery.NameCVNID);
        nameLabel.Color = owned ? Theme.Bone : Theme.Bone2;
        (sign.Name, sign.Color) = owned ? ("check", Theme.Good) : ("lock", Theme.Bone2);
        source.Say(worn ? "On your car" : owned ? Texts.OwnedAlready : LiveryScreen.SourceOf(livery));
        toggle.SetQuietly(worn);
        toggle.Look.Finish();
    }
}
