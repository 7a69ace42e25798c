/*
 * Runs ring-shaped menus that are opened by holding a button. UIRadialButton follows the pointer
 * and calls OnButtonSelected, OnButtonDeselected and OnButtonClick on the options, which it
 * collects from its panel when targetPanel is set. The options pass these calls on to their menu,
 * which changes its title or reports the choice. UISessionHUDOrdersPanel groups orders into
 * categories with menus of their own, while UIModeRadialMenu and UIModeButton offer the values of
 * a single enum. References between options and menus must be set before the pointer can reach an
 * option.
 */
using System.Numerics;

/// <summary>
/// A button that opens a ring of options when it is held for a moment. The option
/// nearest to the pointer is highlighted, and chosen when the button is released.
/// </summary>
public class UIRadialButton : UIElement
{
    /// <summary>
    /// By distance, the nearest option within a band around the middle is taken. By rectangle, the
    /// pointer has to be inside the option.
    /// </summary>
    public enum Mode { SelectObjectByDistance, SelectObjectByRect }

    public Mode mode;
    /// <summary>
    /// The hold time is in seconds. The distances are measured from the middle of the ring, in the
    /// panel's own units.
    /// </summary>
    public float holdTime = .25f, minDistanceFromCenter = 30, maxDistanceFromCenter = 60;
    public Button button;
    private UIRadialPanel? mTargetPanel;
    private UIRadialSubButton[] mTargetSelectables = [];
    private UIRadialSubButton? mCurrentTargetSelectable;
    /// <summary>
    /// The part of the hold time that is still left, counted down while the button is held.
    /// </summary>
    private float mHoldTime;
    /// <summary>
    /// True from the press until the pointer is released, even if the pointer leaves the button.
    /// </summary>
    private bool mActive;

    protected override void Layout(UIBuilder ui) => ui.IconButton(out button, "cog").Fill();

    /// <summary>The ring-shaped menu that this button opens.</summary>
    public UIRadialPanel? targetPanel
    {
        get => mTargetPanel;
        set
        {
            mTargetPanel = value;
            // The options are collected once, here. Options added to the panel later aren't found
            // until the panel is set again.
            mTargetSelectables = value == null ? [] : [.. value.Node.GetAllBelow<UIRadialSubButton>()];
            foreach (var option in mTargetSelectables) option.OnAwake();
            value?.OnAwake();
            mHoldTime = holdTime;
        }
    }

    public void OnPointerDown() => mActive = true;

    protected override void OnFrame()
    {
        if (mTargetPanel == null) return;
        // Runs in each frame while the button is pressed, which does no harm because it just sets
        // a flag.
        if (button.VisualState.Pressed) OnPointerDown();
        if (!mActive) return;
        // With 0.25 seconds to hold and frames of 0.1, the ring opens in the third frame.
        if ((mHoldTime -= Clock.RealDelta) <= 0 && !mTargetPanel.isActive) mTargetPanel.SetActive(true);
        // Comes before the check for the release, so the option under the pointer in the last
        // frame is the one chosen.
        Highlight(GetSelectableAtMousePosition());
        // Looks at the pointer and not at the button, because the pointer leaves the button on its
        // way to an option.
        if (!Input.Down) OnPointerUp();
    }

    private void Highlight(UIRadialSubButton? option)
    {
        if (option == mCurrentTargetSelectable) return;
        // The old option goes first: its deselection resets the menu's title, which would wipe out
        // the new option's title if it came second.
        mCurrentTargetSelectable?.OnButtonDeselected();
        option?.OnButtonSelected();
        mCurrentTargetSelectable = option;
    }

    /// <summary>
    /// Called when the button is released. Chooses the highlighted option, even if the ring hasn't opened yet.
    /// </summary>
    public void OnPointerUp()
    {
        mActive = false;
        mHoldTime = holdTime;
        mTargetPanel?.SetActive(false);
        mCurrentTargetSelectable?.OnButtonClick();
        // Without this, Highlight would take the same option as already highlighted at the next
        // hold and skip its OnButtonSelected.
        mCurrentTargetSelectable = null;
    }

    /// <summary>
    /// Returns null if no option is hit. Inactive options don't count in either mode.
    /// </summary>
    public UIRadialSubButton? GetSelectableAtMousePosition()
    {
        if (mode == Mode.SelectObjectByRect)
            return Array.Find(mTargetSelectables,
                option => option.Node.Active && option.Node.Rect.Contains(Input.PointerPosition));
        if (mTargetPanel?.Node.Rect is not { } rect) return null;
        // Subtracting half the size moves the origin from the panel's corner to its middle.
        return FindNearestOption(rect.ToLocal(Input.PointerPosition) - rect.Size / 2);
    }

    /// <param name="from">The pointer's position, measured from the middle of the ring.</param>
    public UIRadialSubButton? FindNearestOption(Vector2 from)
    {
        // With the default band of 30 to 60, a pointer 20 from the middle finds nothing and one at
        // 45 finds the nearest option. Both limits belong to the band.
        if (mTargetPanel == null || from.Length() < minDistanceFromCenter || from.Length() > maxDistanceFromCenter)
            return null;
        var middle = mTargetPanel.Node.Rect.Size / 2;
        // MinBy gives null when no option is active.
        return mTargetSelectables.Where(option => option.Node.Active).MinBy(option =>
        {
            // This area is in the coordinates of the option's parent, so the comparison expects
            // options that lie directly in the panel.
            var bounds = option.Node.Rect.AreaInParent;
            return Vector2.Distance(from, new Vector2(bounds.MidX, bounds.MidY) - middle);
        });
    }
}

/// <summary>The ring of options, which is hidden until it is opened.</summary>
public class UIRadialPanel : UIElement
{
    private bool mIsActive;

    public bool isActive => mIsActive;

    /// <summary>
    /// Calls the base method because this class's own SetActive returns early while mIsActive is
    /// still false, which would leave the panel visible.
    /// </summary>
    public virtual void OnAwake() => base.SetActive(false);

    /// <summary>
    /// Hides the inherited method instead of overriding it. A call through a UIElement reference
    /// would therefore skip mIsActive and the overrides in derived panels.
    /// </summary>
    public new virtual void SetActive(bool value)
    {
        if (value == mIsActive) return;
        mIsActive = value;
        base.SetActive(value);
    }
}

/// <summary>
/// An option in a ring: a disc with an icon, whose colours swap while it is highlighted. Derived
/// options override the hooks to act on their menu.
/// </summary>
public class UIRadialSubButton : UIElement
{
    public Icon icon;
    private Graphic mDisc = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(40, 40);
        ui.Put("Disc", out mDisc).Fill();
        // Reads the colour at drawing time, so the methods below just set mDisc.Color.
        mDisc.Painter = (canvas, rect) => canvas.DrawDisc(rect.MidX, rect.MidY, rect.Width / 2, mDisc.Color);
        mDisc.Color = Theme.NeutralBackgroundColour;
        ui.Icon(out icon, "neutral", 22).Centre(22, 22);
    }

    public virtual void OnAwake() { }

    public virtual void OnButtonSelected()
    {
        HapticManager.Vibrate(HapticManager.VibrationRequest.VeryLow);
        mDisc.Color = Theme.Bone;
        icon.Color = Theme.TextOnLight;
    }

    public virtual void OnButtonDeselected()
    {
        mDisc.Color = Theme.NeutralBackgroundColour;
        icon.Color = Theme.Bone;
    }

    /// <summary>
    /// The button forgets its option after a click without deselecting it, so the colours are
    /// restored here.
    /// </summary>
    public virtual void OnButtonClick() => OnButtonDeselected();
}

/// <summary>
/// A ring-shaped menu with the categories of orders for a driver. Each category
/// opens a menu of its own. The title names the option under the pointer.
/// </summary>
public class UISessionHUDOrdersPanel : UIRadialPanel
{
    public enum Mode { None, Engine, DrivingStyle, TeamOrders }

    /// <summary>
    /// Indexed by the number of the Mode, so the order must match the enum's.
    /// </summary>
    private static readonly string[] TitleKeys =
        [Texts.OrdersNone, Texts.OrdersEngine, Texts.OrdersDrivingStyle, Texts.OrdersTeam];

    public Label[] titles = [];
    public UIRadialPanel[] panels = [];
    public UISessionHUDSecondaryRolloverButton[] buttons = [];
    private Mode mMode;

    public override void SetActive(bool value)
    {
        base.SetActive(value);
        if (!value) return;
        // Each opening starts at the top level, with all categories visible and their menus
        // closed.
        SetMode(Mode.None, true);
        foreach (var panel in panels) panel.SetActive(false);
    }

    /// <summary>
    /// With activateButtons, Engine leaves just the engine category's buttons visible and None
    /// brings all of them back. Without it, the buttons stay as they are and the title alone
    /// changes.
    /// </summary>
    public void SetMode(Mode mode, bool activateButtons)
    {
        mMode = mode;
        SetTitle();
        if (!activateButtons) return;
        foreach (var button in buttons) button.SetActive(mode == Mode.None || button.mode == mode);
    }

    private void SetText(string key)
    {
        foreach (var title in titles) title.SetLocalisedText(key);
    }

    public void SetTitle() => SetText(TitleKeys[(int)mMode]);
    public void SetEngineMode(EngineMode mode) => SetText(SimLocalisation.GetEningeModeID(mode));
    public void SetDrivingStyle(DrivingStyle style) => SetText(SimLocalisation.GetDrivingStyleID(style));

    public void SetTeamOrder(bool shouldLetTeamMateBy) =>
        SetText(shouldLetTeamMateBy ? Texts.TeamOrderLetThrough : Texts.TeamOrderRace);

    /// <summary>
    /// The pointer has merely left an option, so the visible buttons must not change.
    /// </summary>
    public void OnButtonDeselected() => SetMode(Mode.None, false);
}

/// <summary>An option in a ring-shaped menu that gives the driver one order, such as an engine mode.</summary>
public class UISessionHUDButton : UIRadialSubButton
{
    /// <summary>
    /// Decides which of the three values below is shown in the title; the other two are ignored.
    /// </summary>
    public UISessionHUDOrdersPanel.Mode mode = UISessionHUDOrdersPanel.Mode.DrivingStyle;
    public UISessionHUDOrdersPanel ordersPanel = null!;
    public EngineMode engineMode = EngineMode.Low;
    public DrivingStyle drivingStyle = DrivingStyle.Attack;
    public bool isOrderToLetTeamMateBy = true;

    public override void OnButtonSelected()
    {
        base.OnButtonSelected();
        if (mode == UISessionHUDOrdersPanel.Mode.Engine) ordersPanel.SetEngineMode(engineMode);
        if (mode == UISessionHUDOrdersPanel.Mode.DrivingStyle) ordersPanel.SetDrivingStyle(drivingStyle);
        if (mode == UISessionHUDOrdersPanel.Mode.TeamOrders) ordersPanel.SetTeamOrder(isOrderToLetTeamMateBy);
    }

    public override void OnButtonDeselected()
    {
        base.OnButtonDeselected();
        ordersPanel.OnButtonDeselected();
    }
}

/// <summary>
/// An option that opens and closes the ring-shaped menu of one category of orders, such as engine modes.
/// </summary>
public class UISessionHUDSecondaryRolloverButton : UIRadialSubButton
{
    public UISessionHUDOrdersPanel.Mode mode = UISessionHUDOrdersPanel.Mode.DrivingStyle;
    public UISessionHUDOrdersPanel basePanel = null!;
    public UIRadialPanel targetPanel = null!;

    /// <summary>
    /// Hides the category's menu at the start, when the main ring is assigned to its button.
    /// </summary>
    public override void OnAwake() => targetPanel.OnAwake();

    /// <summary>
    /// Works on highlighting, without a click: the first visit opens the menu and hides the other
    /// categories, the next one closes it and brings them back. The base method isn't called, so
    /// there is no vibration or change of colour.
    /// </summary>
    public override void OnButtonSelected()
    {
        targetPanel.SetActive(!targetPanel.isActive);
        basePanel.SetMode(targetPanel.isActive ? mode : UISessionHUDOrdersPanel.Mode.None, true);
    }

    protected override void OnFrame()
    {
        // The main ring doesn't close this menu when it closes, so the option watches for that
        // itself.
        if (targetPanel.isActive && !basePanel.isActive) targetPanel.SetActive(false);
    }
}

/// <summary>
/// A ring-shaped menu. Its title names the option under the
/// pointer. If there is none, the title asks the player to choose.
/// </summary>
public abstract class UIModeRadialMenu<TMode>(TMode defaultMode, string defaultTitle)
    : UIRadialPanel where TMode : struct, Enum
{
    public Label header;
    public TMode mModeSelected { get; private set; }

    /// <summary>Called with the player's choice. Nothing uses this yet.</summary>
    public Action<TMode>? OnModeChosen { get; set; }

    protected abstract string GetModeName(TMode mode);

    public void SetMode(TMode inMode)
    {
        mModeSelected = inMode;
        header.SetLocalisedText(GetModeName(inMode));
    }

    /// <summary>
    /// Goes back to the default mode, so mModeSelected holds a valid value even when no option is
    /// highlighted.
    /// </summary>
    public void SetNoModeSelected()
    {
        mModeSelected = defaultMode;
        header.SetLocalisedText(defaultTitle);
    }

    /// <summary>
    /// Reports the mode it is given and not mModeSelected, which the clicked option has already
    /// reset by then.
    /// </summary>
    public void SetVehicleMode(TMode inMode)
    {
        OnModeChosen?.Invoke(inMode);
        SetNoModeSelected();
    }
}

/// <summary>
/// The menu of driving styles. Neutral stands as the mode while nothing is highlighted.
/// </summary>
public class UIDriverStrategyRollover() : UIModeRadialMenu<DrivingStyle>(DrivingStyle.Neutral, Texts.ChooseDrivingStyle)
{
    protected override string GetModeName(DrivingStyle mode) => SimLocalisation.GetDrivingStyleID(mode);
}

/// <summary>
/// The menu of engine modes. Low stands as the mode while nothing is highlighted.
/// </summary>
public class UIEngineModeRollover() : UIModeRadialMenu<EngineMode>(EngineMode.Low, Texts.ChooseEngineMode)
{
    protected override string GetModeName(EngineMode mode) => SimLocalisation.GetEningeModeID(mode);
}

/// <summary>An option on a <see cref="UIModeRadialMenu{TMode}"/>.</summary>
public abstract class UIModeButton<TMode>(TMode defaultMode) : UIRadialSubButton where TMode : struct, Enum
{
    public TMode mode = defaultMode;
    private UIModeRadialMenu<TMode> mMenu = null!;

    /// <summary>
    /// Must be called before the option can be highlighted, since the methods below use mMenu
    /// without a check. It is an overload: the OnAwake without a parameter doesn't set the menu.
    /// </summary>
    public void OnAwake(UIModeRadialMenu<TMode> menu) => mMenu = menu;

    public override void OnButtonSelected()
    {
        base.OnButtonSelected();
        mMenu.SetMode(mode);
    }

    public override void OnButtonDeselected()
    {
        base.OnButtonDeselected();
        mMenu.SetNoModeSelected();
    }

    public override void OnButtonClick()
    {
        // Restores the colours through OnButtonDeselected, which also resets the menu, so the
        // choice is passed on from this option's own field.
        base.OnButtonClick();
        mMenu.SetVehicleMode(mode);
    }
}

public class UIDriverStrategyButton() : UIModeButton<DrivingStyle>(DrivingStyle.Neutral);

public class UIEngineModeButton() : UIModeButton<EngineMode>(EngineMode.Low);
