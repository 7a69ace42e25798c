public static partial class ComponentGallery
{
    /// <summary>Shows the bar at the top of a race, and the round menus with orders for a driver.</summary>
    private static void LayoutRaceMenuSamples(UIBuilder ui)
    {
        var tiles = new SampleTileGrid(ui);
        tiles.Add("Camera, car, menu; the last two are not offered", row =>
        {
            row.Add<UINavBarCameraModeToggle>().Size(42, 42);
            row.Add<UINavBarToggleDriverButton>().Size(42, 42);
            // The text line is made before the component is added, because the callback hands its
            // node over as the target.
            row.IconButton(out var menu, "menu", 42);
            row.TextLine(out var menuText, "Menu");
            AddComponent<UINavBarMenuButton>(menu, menuButton =>
            {
                menuButton.target = menuText.Node;
                menuButton.disableTargetOnAwake = true;
            });
            row.TextLine(out var screenRecordingButtonLabel, "Recorder");
            AddComponent<UINavBarReplayKitButton>(screenRecordingButtonLabel);
            row.TextLine(out var screenRecordingLabel, "Recorder");
            AddComponent<UIReplayKit>(screenRecordingLabel);
        });
        tiles.Add("Next session", row =>
        {
            // The flag and the texts get sample content first and are then passed to the
            // components, which hold references to these same objects and not copies of their
            // content.
            row.Add(out FlagSession flag).Size(40, 28);
            flag.Setup("Italy");
            row.TextLine(out var lap, "Lap 4 of 10");
            AddComponent<UINavBarRaceInfo>(lap, info => info.lapsLabel = lap);
            row.TextLine(out var type, "Race");
            AddComponent<UINavBarSessionType>(type, session =>
            {
                session.circuitFlag = flag;
                session.sessionTypeLabel = type;
            });
            row.TextLine(out var rain, "20 %");
            AddComponent<UINavBarCalendarButton>(rain, next => next.rainChance = rain);
        });
        tiles.Add("Stints before the first time").Add<UIStintDataWidget>().Fill();
        tiles.Add("Hold the cog for a ring of orders", LayoutDriverOrderMenu);
        // The three type arguments have to agree on one mode type, which the constraints of the
        // method enforce. The two menus start 260 apart, and a header is 220 wide, which leaves 40
        // between them.
        LayoutDrivingModeMenu<UIDriverStrategyRollover, UIDriverStrategyButton, DrivingStyle>(ui, 564,
            DrivingStyle.Attack, DrivingStyle.Neutral, DrivingStyle.Conserve);
        LayoutDrivingModeMenu<UIEngineModeRollover, UIEngineModeButton, EngineMode>(ui, 824, EngineMode.Overtake,
            EngineMode.Medium, EngineMode.Low);
    }

    /// <summary>
    /// A button that opens a round menu of modes while it is held
    /// down. The text below it names the mode under the pointer.
    /// </summary>
    private static void LayoutDrivingModeMenu<TRollover, TButton, TMode>(UIBuilder ui, float x, params TMode[] modes)
        where TRollover : UIModeRadialMenu<TMode>, new()
        where TButton : UIModeButton<TMode>, new()
        where TMode : struct, Enum
    {
        // The button starts 90 further right than the header and is 40 wide, so both are centred
        // on x + 110. For x = 564 that is 674.
        ui.Add(out UIRadialButton menuButton).At(x + 90, 80, 40, 40);
        ui.Small(out var header).At(x, 180, 220, 20);
        // The menu is a child of the button, four times as wide and centred on it, so it reaches
        // 60 beyond the button on each side. It is left out of the layout so that its size does
        // not count there.
        new UIBuilder(menuButton.Node).Add(out TRollover menu).IgnoreLayout().Centre(160, 160);
        menu.header = header;
        foreach (var (i, mode) in modes.Index())
        {
            // Three modes get the offsets (-50, 20), (0, 50) and (50, 20), an arc around the
            // centre. A fourth would land at 100 across, outside the menu, whose half width is 80.
            new UIBuilder(menu.Node).Add(out TButton modeButton).Centre(40, 40, (i - 1) * 50, i == 1 ? 50 : 20);
            // The mode is assigned before OnAwake is called by hand with the menu, so the button
            // already knows its mode by then.
            modeButton.mode = mode;
            modeButton.OnAwake(menu);
        }
        menuButton.targetPanel = menu;
        // Comes last, when the header and the mode buttons are in place, so the menu starts with
        // no mode chosen.
        menu.SetNoModeSelected();
    }

    /// <summary>
    /// A button that opens a round menu of orders while it is held
    /// down. The text next to it names the order under the pointer.
    /// </summary>
    private static void LayoutDriverOrderMenu(UIBuilder row)
    {
        row.Add(out UIRadialButton button).Size(40, 40);
        row.TextLine(out var title, "", TextColour.Bone);
        new UIBuilder(button.Node).Add(out UISessionHUDOrdersPanel orders).IgnoreLayout().Centre(160, 160);
        orders.titles = [title];
        // A builder on the panel's node makes the order buttons children of the ring instead of
        // the row.
        var menu = new UIBuilder(orders.Node);
        foreach (var (i, style) in new[] { DrivingStyle.Attack, DrivingStyle.Neutral, DrivingStyle.Conserve }.Index())
        {
            // Uses the same arc of offsets as the menus for driving modes, and likewise has room
            // for three.
            menu.Add(out UISessionHUDButton order).Centre(40, 40, (i - 1) * 50, i == 1 ? 50 : 20);
            order.ordersPanel = orders;
            order.drivingStyle = style;
        }
        // A second panel inside the ring holds the engine order. It sits at -50, on the other side
        // of the centre from the middle style button at 50.
        menu.Add(out UIRadialPanel engines).Centre(80, 40, 0, -50);
        new UIBuilder(engines.Node).Add(out UISessionHUDButton engine).Fill();
        engine.ordersPanel = orders;
        // The style buttons leave the mode at its default and set a driving style. This one has to
        // state the engine mode as well as the value for it.
        engine.mode = UISessionHUDOrdersPanel.Mode.Engine;
        engine.engineMode = EngineMode.High;
        menu.Add(out UISessionHUDSecondaryRolloverButton engineMenuButton).Centre(40, 40, 50, -30);
        // This button joins the two levels: the ring is its base and the inner panel its target.
        // It carries the same mode as the order inside that panel.
        engineMenuButton.basePanel = orders;
        engineMenuButton.targetPanel = engines;
        engineMenuButton.mode = UISessionHUDOrdersPanel.Mode.Engine;
        // The ring needs both lists as well as the links set on the button above, so another inner
        // panel has to be added to both.
        orders.panels = [engines];
        orders.buttons = [engineMenuButton];
        // The ring is attached to the button that opens it only after its orders and inner panel
        // are complete.
        button.targetPanel = orders;
    }
}
