/*
 * Lets the player look through one car's liveries as a row of small colour samples, and buy one
 * through the backend. Setup fills the samples from the car's sorted list and shows the livery
 * that is worn. Turning a sample's toggle on calls Show, which writes the name and passes the
 * livery on to the owner through Chosen. Buy records the new livery and then has each sample check
 * its lock again. SwatchLook only paints what its sample assigns to it.
 */
using Career;

/// <summary>The liveries of one car: those that the player has, and those that are for sale today.</summary>
public class LiveryStoreWidget : UIElement
{
    public const string Liveries_PurchaseLivery = "Liveries_PurchaseLivery_2024.1.0";

    public Label liveryName;
    public LiverySwatch[] swatches;

    public Action<LiveryPropertiesEntry> Chosen { get; set; } = _ => { };

    protected override void Layout(Ui ui)
    {
        var column = ui.Node.Add<VerticalGroup>();
        (column.Spacing, column.FitHeight) = (8, true);
        ui.Row(row =>
        {
            row.Words(Texts.Livery).Grow();
            row.Name(out liveryName);
        }).Tall(26);
        ui.Row(row =>
        {
            swatches = row.Many<LiverySwatch>(5);
            row.Node.Add<ToggleGroup>();
        }).Tall(40);
    }

    /// <summary>
    /// False when the store data is missing, because a null result is not equal to true, and false
    /// for liveries that the player already owns.
    /// </summary>
    public static bool IsForSale(LiveryPropertiesEntry livery) =>
        Game.instance.titleDataManager.liveryStore?.selections.Any(offer => offer.Liveries.Contains(livery.ID)) == true && !InventoryManager.IsLiveryOwned(livery.ID);

    public void Setup(VehicleData vehicle, LiveryPropertiesEntry worn)
    {
        // Sorting comes first because only as many liveries as there are swatches can appear: with
        // 7 liveries and 5 swatches, the last two are left out; with 3, two swatches are hidden.
        vehicle.SortLiveriesByOwnership();
        var liveries = vehicle.allVehicleLiveries;
        for (var i = 0; i < swatches.Length; i++)
        {
            swatches[i].SetActive(i < liveries.Count);
            if (i >= liveries.Count) continue;
            swatches[i].Chosen = Show;
            swatches[i].Setup(liveries[i], liveries[i] == worn);
        }
        // Swatches are preselected without an event, so the name and the owner are updated here.
        // Chosen has to be assigned before Setup to receive this call.
        Show(worn);
    }

    private void Show(LiveryPropertiesEntry livery)
    {
        liveryName.Say(livery.NameCVNID);
        Chosen(livery);
    }

    public void Buy(LiveryPropertiesEntry livery, Action done) =>
        BackendCalls.Send<LiveryPurchaseResult>(Liveries_PurchaseLivery, new RequestPurchaseLivery { liveryID = livery.ID }, result =>
        {
            var owned = Game.instance.userDataManager.vehicleOwnership.liveries;
            // Adds the livery once even if it is already listed, and before ShowLock asks again
            // what is owned.
            if (!owned.Contains(result.LiveryId)) owned.Add(result.LiveryId);
            Game.instance.financeManager.ParsePlayerRewardResult(result);
            foreach (var swatch in swatches) swatch.ShowLock();
            done();
        }, waits: true);
}

/// <summary>A livery as a small leaning sample of its colours.</summary>
public class LiverySwatch : UIElement
{
    public Toggle toggle;
    public Icon locked;
    private SwatchLook _look = null!;
    /// <summary>
    /// Starts as an empty entry because Buy also calls ShowLock on swatches that Setup never
    /// filled.
    /// </summary>
    private LiveryPropertiesEntry _livery = new();

    public Action<LiveryPropertiesEntry> Chosen { get; set; } = _ => { };

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(52, 40);
        toggle = ui.Node.Add<Toggle>();
        _look = ui.Node.Add<SwatchLook>();
        ui.Icon(out locked, "lock", 16).Middle(16, 16);
        toggle.Changed.Wire(on =>
        {
            if (on) Chosen(_livery);
        });
    }

    public void Setup(LiveryPropertiesEntry livery, bool chosen)
    {
        // The swatch's parent must carry a ToggleGroup by the time of the first Setup.
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        _livery = livery;
        _look.Livery = CarLooks.Of(livery);
        ShowLock();
        if (chosen)
        {
            // Clears the others quietly, so that preselecting doesn't call Chosen.
            foreach (var other in toggle.Group!.Toggles) other.SetQuietly(false);
            toggle.SetQuietly(true);
        }
    }

    public void ShowLock()
    {
        locked.SetActive(!InventoryManager.IsLiveryOwned(_livery.ID));
        locked.Name = LiveryStoreWidget.IsForSale(_livery) ? "cash" : "lock";
        _look.Pale = locked.Node.ActiveSelf;
    }
}

public sealed class SwatchLook : ControlFace
{
    public LiveryLook Livery { get; set { field = value; Repaint(); } }
    public bool Pale { get; set { field = value; Repaint(); } }

    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect)
    {
        Sink(canvas, rect);
        canvas.Save();
        // The shapes below reach x = 60 and y = 41, beyond the 52 by 40 swatch, so they are cut to
        // its rounded corners.
        using (var shape = new SkiaSharp.SKRoundRect(rect, Theme.Corner)) canvas.ClipRoundRect(shape, antialias: true);
        canvas.Fill(rect, Livery.Primary);
        using (var right = Shapes.Polygon((30, 0, 0), (60, 0, 0), (60, 41, 0), (20, 41, 0))) canvas.Fill(right, Livery.Secondary);
        // Covers the slanted seam between the two colours: it spans 26 to 32 around 30 at the top,
        // and 16 to 22 around 20 at the bottom.
        using (var stripe = Shapes.Polygon((26, 0, 0), (32, 0, 0), (22, 41, 0), (16, 41, 0))) canvas.Fill(stripe, Livery.Tertiary);
        if (Pale) canvas.Fill(rect, Theme.Ink1.Alpha(.55f));
        canvas.Restore();
        // Drawn after Restore, because this outline lies 3 outside the swatch and would be clipped
        // away. Selection takes precedence over hover.
        if (State.On > 0) canvas.Outline(new SkiaSharp.SKRect(-3, -3, rect.Width + 3, rect.Height + 3), Theme.Bone.Alpha(State.On), 2, 6);
        else if (State.Hover > 0) canvas.Outline(rect, Theme.Bone.Alpha(.5f * State.Hover), 1.5f, Theme.Corner);
    }
}
