/// <summary>The energy of a car: its battery charge, and the toggles for its energy modes and boosts.</summary>
public class UISessionERSWidget : UISessionInfoWidget
{
    public Button openButton;
    public Label modeLabel, chargeLabel;
    public Icon modeIcon;
    public ValueBar backingFill;

    /// <summary>
    /// Two toggles for each energy mode, indexed by the mode: a small one below the battery charge, and a large
    /// one in the panel that explains the modes. The toggles of modes that the car doesn't have are hidden.
    /// </summary>
    public Toggle[] modeToggles = [], largeModeToggles = [];
    public Node harvestingArrow, depletingArrow, fullyCharged;
    public Button attackModeButton, fanBoostButton;
    public UIDriverPanel panel = null!;
    private Button mCloseButton = null!;
    private Node mModeColumn = null!;
    private UIDriverPanelManager mPanelManager = null!;
    private UISessionAttackModeWidget mAttackMode = null!;
    private EnergyMode mMode = EnergyMode.Count;
    private double mNextCheckTime;
    private bool mRefreshingToggles, mIsInteractable = true;

    /// <summary>Whether the car has energy modes or boosts that the player can use.</summary>
    public bool isActive { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Order(out openButton, Texts.EnergyHarvest, "battery").Fill().GetIcon(out modeIcon).GetLabel(out modeLabel);
        var button = new UIBuilder(openButton.Node);
        button.Text(out chargeLabel, "", TextStyles.Small, TextColour.Soft, Align.Centre).AlongTop(16, 4, 2, 10)
            .ShrinkToFit(11);
        button.Icon("down", 10, TextColour.Good).Right(2, 7, 10, 10).GetNode(out harvestingArrow);
        button.Icon("up", 10, TextColour.Bad).Right(2, 7, 10, 10).GetNode(out depletingArrow);
        button.Icon("check", 10, TextColour.Good).Right(2, 7, 10, 10).GetNode(out fullyCharged);
        button.Bar(out backingFill, 4).AlongBottom(4, 8, 8, 8);
        ui.Column(rows =>
        {
            modeToggles = rows.CreatePerEnumValue<EnergyMode, Toggle>(mode =>
            {
                rows.SelectableItem(out var toggle, SelectableItemGraphic.ControlKind.Option, content =>
                {
                    content.Icon(out var icon, GetIconName(mode), 18).Centre(18, 18);
                    icon.Color = GetColour(mode);
                }).Grow();
                return toggle;
            });
            rows.Node.Add<ToggleGroup>().CanAllBeOff = true;
            UIBuilder.JoinGroup(rows.Node);
        }, 3).Fill(0, Charge + 3).GetNode(out mModeColumn);
    }

    /// <summary>
    /// <c>Charge</c> is the height of the battery charge display.
    /// <c>MaxModes</c> is how many toggles for energy modes fit below it.
    /// </summary>
    private const int Charge = 24, MaxModes = 3;

    /// <summary>
    /// Whether each energy mode has a toggle below the battery charge, so that the player needn't open the panel.
    /// </summary>
    public bool hasButtonForEachMode => mModeColumn.IsSelfActive;

    /// <summary>
    /// Shows the battery charge with a toggle for each energy mode below it.
    /// If there is no room for the toggles, shows one large button instead.
    /// </summary>
    private void LayoutEnergyModeToggles(bool hasRoomForModes)
    {
        mModeColumn.SetActive(hasRoomForModes);
        modeIcon.SetActive(!hasRoomForModes);
        modeLabel.SetActive(!hasRoomForModes);
        var buttonRect = openButton.Node.Rect;
        var chargeLabelRect = chargeLabel.Node.Rect;
        var chargeBarRect = backingFill.Node.Rect;
        if (hasRoomForModes)
            buttonRect.PlaceAlongTop(Charge);
        else
            buttonRect.Fill();
        chargeLabelRect.PlaceAlongTop(16, hasRoomForModes ? 1 : 4, 2, 10);
        chargeBarRect.PlaceAlongBottom(4, hasRoomForModes ? 2 : 8, hasRoomForModes ? 4 : 8, hasRoomForModes ? 4 : 8);
    }

    /// <summary>Lays out the panel that explains each energy mode. It opens above the car's controls.</summary>
    public void LayoutModePanel(UIBuilder ui) => ui.Box(page =>
    {
        panel = page.Panel(out _, out mCloseButton, Texts.EnergyModes);
        page.Row(row =>
        {
            largeModeToggles = row.CreatePerEnumValue<EnergyMode, Toggle>(mode =>
            {
                row.SelectableItem(out var toggle, SelectableItemGraphic.ControlKind.Option, content =>
                {
                    content.Icon(out var icon, GetIconName(mode), 24).AlongTop(24, 10);
                    icon.Color = GetColour(mode);
                    AddNameAndAdvantage(content, GetModeNameTextKey(mode), GetModeAdvantageTextKey(mode));
                }).Grow();
                return toggle;
            });
            row.Node.Add<ToggleGroup>().CanAllBeOff = true;
            UIBuilder.JoinGroup(row.Node);
            row.ClickableBox(out attackModeButton, content =>
            {
                content.Icon(out var icon, "attack", 24).AlongTop(24, 10);
                icon.Color = Theme.ColoursByRarity[3].Light;
                AddNameAndAdvantage(content, Texts.AttackMode, Texts.AttackModeGain);
            }, ButtonKind.Normal).Grow();
            row.ClickableBox(out fanBoostButton, content =>
            {
                content.Icon(out var icon, "friends", 24).AlongTop(24, 10);
                icon.Color = Theme.ColoursByRarity[4].Light;
                AddNameAndAdvantage(content, Texts.FanBoost, Texts.FanBoostGain);
            }, ButtonKind.Normal).Grow();
        }, 8, hasFullHeightChildren: true).Fill(10, 44, 10, 10);
    }, "Energy").Height(142);

    private static void AddNameAndAdvantage(UIBuilder content, string name, string advantage)
    {
        content.Text(out _, name, TextStyles.NameSmall, alignment: Align.Centre).AlongTop(18, 40, 4, 4).ShrinkToFit(11);
        content.Text(out _, advantage, TextStyles.Small, TextColour.Faint, Align.Centre).AlongTop(18, 60, 4, 4)
            .ShrinkToFit(10);
    }

    /// <summary>The mode that a toggle switches on; null for other controls.</summary>
    public EnergyMode? FindMode(Control? control) =>
        Math.Max(Array.IndexOf(modeToggles, control), Array.IndexOf(largeModeToggles, control)) is >= 0 and var mode
            ? (EnergyMode)mode
            : null;

    public static string GetModeNameTextKey(EnergyMode mode) => mode switch
    {
        EnergyMode.Hybrid => Texts.EnergyHybrid,
        EnergyMode.Power => Texts.EnergyPower,
        EnergyMode.BootstrapPower => Texts.EnergyBootstrapPower,
        EnergyMode.ExperimentalHybrid => Texts.EnergyExperimentalHybrid,
        EnergyMode.Defence => Texts.EnergyDefence,
        EnergyMode.PushToPass => Texts.EnergyPushToPass,
        EnergyMode.Off => Texts.EnergyOff,
        _ => Texts.EnergyHarvest,
    };

    private static string GetModeAdvantageTextKey(EnergyMode mode) => mode switch
    {
        EnergyMode.Hybrid => Texts.EnergyHybridGain,
        EnergyMode.Power => Texts.EnergyPowerGain,
        EnergyMode.BootstrapPower => Texts.EnergyBootstrapPowerGain,
        EnergyMode.ExperimentalHybrid => Texts.EnergyExperimentalHybridGain,
        EnergyMode.Defence => Texts.EnergyDefenceGain,
        EnergyMode.PushToPass => Texts.EnergyPushToPassGain,
        EnergyMode.Off => Texts.EnergyOffGain,
        _ => Texts.EnergyHarvestGain,
    };

    public static string GetIconName(EnergyMode mode) => mode switch
    {
        EnergyMode.Hybrid => "fuel",
        EnergyMode.Power => "instant",
        EnergyMode.BootstrapPower => "speed",
        EnergyMode.ExperimentalHybrid => "chip",
        EnergyMode.Defence => "defend",
        EnergyMode.PushToPass => "overtake",
        EnergyMode.Off => "close",
        _ => "battery",
    };

    public static SkiaSharp.SKColor GetColour(EnergyMode mode) => mode switch
    {
        EnergyMode.Harvest => Theme.Good,
        EnergyMode.Off => Theme.FaintTextColour,
        EnergyMode.Hybrid or EnergyMode.ExperimentalHybrid or EnergyMode.Defence => Theme.ColoursByRarity[2].Light,
        _ => Theme.ColoursByRarity[4].Light,
    };

    public void OnStart(UIDriverPanelManager panels, UISessionAttackModeWidget attackMode)
    {
        mPanelManager = panels;
        mAttackMode = attackMode;
        openButton.Clicked.Add(Toggle);
        mCloseButton.Clicked.Add(mPanelManager.CloseAll);
        attackModeButton.Clicked.Add(OnAttackMode);
        fanBoostButton.Clicked.Add(OnFanBoost);
        for (var i = 0; i < modeToggles.Length; i++)
        {
            var mode = (EnergyMode)i;
            foreach (var toggles in new[] { modeToggles, largeModeToggles })
                toggles[i].Changed.Add(on => OnValueChanged(on, mode, toggles));
        }
    }

    public override void Setup(ICarView car)
    {
        mMode = EnergyMode.Count;
        isActive = car.DriverOrderReceiver is { } orders
            && (orders.EnergyModes.Count > 0 || orders.IsEquippedWithAttackMode);
        for (var i = 0; i < modeToggles.Length; i++)
        {
            var hasMode = car.DriverOrderReceiver?.EnergyModes.Contains((EnergyMode)i) == true;
            modeToggles[i].SetActive(hasMode);
            largeModeToggles[i].SetActive(hasMode);
        }
        LayoutEnergyModeToggles(car.DriverOrderReceiver is { EnergyModes.Count: > 0 and <= MaxModes });
        SetActive(isActive);
        base.Setup(car);
    }

    public override void SetVisibility(bool show) => base.SetVisibility(show && isActive);

    /// <summary>Opens or closes the panel. If the car has nothing but attack mode, orders it at once instead.</summary>
    private void Toggle()
    {
        if (mVehicle?.DriverOrderReceiver is { EnergyModes.Count: 0, IsEquippedWithFanBoost: false })
            OnAttackMode();
        else if (panel.isOn)
            mPanelManager.CloseAll();
        else if (mVehicle != null) mPanelManager.ReplaceOpenPanel(panel, mVehicle.TeamCarIndex);
    }

    /// <summary>
    /// Whether the car accepts orders about its energy: not in the pits, not under
    /// a yellow flag or behind a safety car, and not before its first lap is over.
    /// </summary>
    private static bool CanUseEnergy(ICarView car) => RaceHudUtility.Race is { LeaderLap: > 1 } race
        && (car.CompletedLaps > 0 || car.DriverOrderReceiver!.EnergyModes.Count == 0) && !car.HasFinished
        && !car.IsOutOfRace && !car.IsInPitLane
        && race.Flag is not (RaceFlag.Yellow or RaceFlag.SafetyCar or RaceFlag.VirtualSafetyCar or RaceFlag.None);

    private static bool CanUseFanBoost(ICarView car) =>
        car is { DriverOrderReceiver.IsEquippedWithFanBoost: true, FanBoostMode: FanBoostController.Mode.Available }
        && RaceHudUtility.Race is { LeaderLap: >= FanBoostController.FirstAllowedLap };

    private static bool CanUseAttackMode(ICarView car) => car is
        { AttackMode: AttackModeController.Mode.Disabled, DriverOrderReceiver.WaypointCountToAttackZoneEnd: not null };

    /// <summary>Whether the car has no modes, but only boosts, and has used them all.</summary>
    private static bool HasUsedAllBoosts(ICarView car, IDriverOrderReceiver orders) => orders.EnergyModes.Count == 0
        && car.AttackMode == AttackModeController.Mode.Depleted
        && (!orders.IsEquippedWithFanBoost || car.FanBoostMode == FanBoostController.Mode.Used);

    private void UpdateAnimationStates(bool force)
    {
        var car = mVehicle!;
        var interactable = CanUseEnergy(car) && (car.DriverOrderReceiver!.EnergyModes.Count > 0 || CanUseAttackMode(car)
            || CanUseFanBoost(car));
        if (interactable == mIsInteractable && !force) return;
        openButton.Interactable = mIsInteractable = interactable;
        foreach (var toggle in modeToggles) toggle.Interactable = interactable;
        if (!interactable && panel.isOn) mPanelManager.CloseAll();
    }

    protected override void UpdateWidgetImpl()
    {
        var car = mVehicle!;
        var orders = mVehicle!.DriverOrderReceiver!;
        if (HasUsedAllBoosts(car, orders))
        {
            if (panel.isOn) mPanelManager.CloseAll();
            SetActive(isActive = false);
            return;
        }
        UpdateAnimationStates(mMode == EnergyMode.Count);
        if (orders.EnergyModes.Count == 0)
        {
            if (mMode == EnergyMode.Count)
                modeLabel.SetLocalisedText(orders.IsEquippedWithFanBoost ? Texts.Boosts : Texts.AttackMode);
            mMode = EnergyMode.Off;
            backingFill.Value = car.AttackModeTimeLeftFraction;
            modeIcon.Name = "attack";
            foreach (var chargeIcon in new[] { harvestingArrow, depletingArrow, fullyCharged })
                chargeIcon.SetActive(false);
        }
        else
        {
            ManageEnergyForPlayer(car, orders);
            ShowCharge(car);
        }
        attackModeButton.SetActive(orders.IsEquippedWithAttackMode
            && car.AttackMode != AttackModeController.Mode.Depleted);
        attackModeButton.Interactable = CanUseAttackMode(car);
        fanBoostButton.SetActive(orders.IsEquippedWithFanBoost && car.FanBoostMode != FanBoostController.Mode.Used);
        fanBoostButton.Interactable = CanUseFanBoost(car);
    }

    /// <summary>
    /// If the player has left the battery to the engineer, uses the energy
    /// when the battery is full, and charges the battery when it is empty.
    /// </summary>
    private void ManageEnergyForPlayer(ICarView car, IDriverOrderReceiver orders)
    {
        if (Clock.Time < mNextCheckTime) return;
        mNextCheckTime = Clock.Time + 1;
        if (!mIsInteractable || panel.isOn || !PreferencesScreen.autoManageERSPreference.Value) return;
        var isSavingEnergy = car.EnergyMode is EnergyMode.Harvest or EnergyMode.Off;
        if (!isSavingEnergy && car.StoredEnergyFraction <= .05f)
            SetDefaultMode(orders);
        else if (isSavingEnergy && car.StoredEnergyFraction >= .95f)
            foreach (var mode in orders.EnergyModes
                .Where(mode => mode is EnergyMode.Hybrid or EnergyMode.Power or EnergyMode.PushToPass).Take(1))
                orders.SetEnergyMode(mode);
    }

    private void ShowCharge(ICarView car)
    {
        chargeLabel.Text = $"{(int)(car.StoredEnergyFraction * 100)}%";
        backingFill.Value = car.StoredEnergyFraction;
        harvestingArrow.SetActive(car.EnergyMode == EnergyMode.Harvest && car.StoredEnergyFraction < 1);
        depletingArrow.SetActive(car.EnergyMode is not (EnergyMode.Harvest or EnergyMode.Off));
        fullyCharged.SetActive(car.StoredEnergyFraction >= 1 && !depletingArrow.IsSelfActive);
        if (car.EnergyMode == mMode) return;
        mMode = car.EnergyMode;
        for (var i = 0; i < modeToggles.Length; i++)
        {
            modeToggles[i].SetWithoutEvent(i == (int)mMode);
            largeModeToggles[i].SetWithoutEvent(i == (int)mMode);
        }
        modeLabel.SetLocalisedText(GetModeNameTextKey(mMode));
        modeIcon.Name = GetIconName(mMode);
        backingFill.Color = modeIcon.Color = GetColour(mMode);
    }

    /// <summary>
    /// Orders the energy mode whose toggle was switched on. If it
    /// was switched off, the car goes back to its default mode.
    /// </summary>
    private void OnValueChanged(bool on, EnergyMode mode, Toggle[] toggles)
    {
        // Ignore the event of a toggle that goes off only because the player has switched on another one.
        if (mRefreshingToggles || mVehicle?.DriverOrderReceiver is not { } orders
            || (!on && toggles.Any(toggle => toggle.On)))
            return;
        mRefreshingToggles = true;
        if (on)
            orders.SetEnergyMode(mode);
        else
            SetDefaultMode(orders);
        mRefreshingToggles = false;
        if (on && panel.isOn) mPanelManager.CloseAll();
        mMode = EnergyMode.Count;
        UpdateWidget();
    }

    private static void SetDefaultMode(IDriverOrderReceiver orders)
    {
        if (orders.EnergyModes.Contains(EnergyMode.Harvest))
            orders.SetEnergyMode(EnergyMode.Harvest);
        else if (orders.EnergyModes.Contains(EnergyMode.Off)) orders.SetEnergyMode(EnergyMode.Off);
    }

    private void OnAttackMode()
    {
        if (mVehicle == null) return;
        mVehicle.DriverOrderReceiver?.SetAttackMode(AttackModeController.Mode.ArmOnNextAttackZone);
        mAttackMode.Show(mVehicle);
        mPanelManager.CloseAll();
    }

    private void OnFanBoost()
    {
        mVehicle?.DriverOrderReceiver?.SetFanBoost(FanBoostController.Mode.Activating);
        mPanelManager.CloseAll();
    }
}

/// <summary>
/// Shows a car's attack mode: first how far it is to the zone where it is armed, then how many seconds are left.
/// </summary>
public class UISessionAttackModeWidget : UIElement
{
    private const int ChevronCount = 8;

    public Node armed, active;
    public ValueBar vehicleDistanceSlider;
    public Label countdownLabel;
    public Icon[] countdownChevrons = [];
    private ICarView? mVehicle;
    private AttackModeController.Mode mMode = AttackModeController.Mode.Disabled;
    private int mGateDistanceWhenArmed;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 40;
        ui.Node.Add<UIElementBackground>().Kind = Surface.Row;
        ui.Icon(out var icon, "attack", 18).At(12, 11, 18, 18);
        icon.Color = Theme.ColoursByRarity[3].Light;
        ui.Row(row =>
        {
            row.Text(out _, Texts.AttackModeAhead, TextStyles.NameSmall);
            row.Bar(out vehicleDistanceSlider, 6).Grow();
        }, 12).Fill(40, 0, 16).GetNode(out armed);
        ui.Row(row =>
        {
            row.Text(out _, Texts.AttackMode, TextStyles.NameSmall);
            countdownChevrons =
            [
                .. Enumerable.Range(0, ChevronCount).Select(_ =>
                {
                    row.Icon(out var chevron, "forward", 14);
                    chevron.Color = Theme.ColoursByRarity[3].Light;
                    return chevron;
                })
            ];
            row.Space();
            row.Text(out countdownLabel, "", TextStyles.SlantedNameMedium);
        }, 6).Fill(40, 0, 16).GetNode(out active);
    }

    public void Show(ICarView car)
    {
        mVehicle = car;
        mMode = AttackModeController.Mode.Disabled;
        vehicleDistanceSlider.Value = 0;
        SetActive(true);
        SetState(AttackModeController.Mode.ArmOnNextAttackZone);
    }

    public void SetState(AttackModeController.Mode mode)
    {
        if (mode == mMode) return;
        var isArming = mode is AttackModeController.Mode.ArmOnNextAttackZone or AttackModeController.Mode.Arming;
        if (isArming && mMode == AttackModeController.Mode.Disabled)
            mGateDistanceWhenArmed = mVehicle?.DriverOrderReceiver?.WaypointCountToAttackZoneEnd ?? 0;
        mMode = mode;
        armed.SetActive(isArming);
        active.SetActive(mode == AttackModeController.Mode.Active);
        if (mode == AttackModeController.Mode.Active) AudioManager.instance.attackModeActivation.Play();
        if (mode is AttackModeController.Mode.Disabled or AttackModeController.Mode.Depleted) SetActive(false);
    }

    protected override void OnFrame()
    {
        if (mVehicle is not { HasFinished: false, IsOutOfRace: false } car)
        {
            SetActive(false);
            return;
        }
        // When the player orders attack mode, this widget shows the order at once, but the car only receives it a
        // moment later. Until then, ignore the car's own attack mode: it is still disabled, and would hide this widget.
        if (mMode != AttackModeController.Mode.ArmOnNextAttackZone
            || car.AttackMode is AttackModeController.Mode.Arming or AttackModeController.Mode.Active)
            SetState(car.AttackMode);
        if (armed.IsSelfActive) UpdateArmedVehiclePositionSlider(car);
        if (!active.IsSelfActive) return;
        countdownLabel.Text =
            RaceHudUtility.Seconds(DesignData.instance.attackModeDesignData.armedDuration
                * car.AttackModeTimeLeftFraction);
        for (var i = 0; i < countdownChevrons.Length; i++)
            countdownChevrons[i].Node.Rect.Opacity =
                i < MathF.Round(car.AttackModeTimeLeftFraction * countdownChevrons.Length) ? 1 : 0;
    }

    /// <summary>Fills the bar while the car approaches the attack zone. After the zone, the bar stays full.</summary>
    private void UpdateArmedVehiclePositionSlider(ICarView car)
    {
        var share = mGateDistanceWhenArmed < 1
            ? 1
            : Math.Clamp((car.DriverOrderReceiver!.WaypointCountToAttackZoneEnd ?? 0) / (float)mGateDistanceWhenArmed,
                0, 1);
        vehicleDistanceSlider.Value = Math.Max(vehicleDistanceSlider.Value, 1 - share);
    }
}
