/*
 * Presents the factory as a scene or, if there is none, as a drawn picture, with panels for its
 * level, its staff and its current project. HQScreen.Refresh passes the present state on by
 * calling Setup on each panel, and the panels with countdowns then rewrite them in OnFrame.
 * HQScreen.OnUpdate watches for timers that have run out and hands them to HeadquartersUpgrade.
 * The panels read the shared Game.instance.headquarters and keep hardly any state of their own;
 * the main exception is the number of people the staff panel is about to hire.
 */
using Career;
using SkiaSharp;

/// <summary>The factory page: the next extension, the staff, and the current project.</summary>
public class HQScreen : UIScreen
{
    public HeadquartersGraphic picture;
    public UIHeadquartersLevelWidget levelWidget;
    public UIHeadquartersStaffWidget staffWidget;
    public UIActiveProject activeProject;
    public UIConstructionLabel constructionLabel;
    public Label avalibleEngineers;
    public Button engineersButton, projectsButton;
    /// <summary>
    /// Drawn once in OnEnter and applied in each Refresh, so the weather stays the same during a
    /// visit however often the page is refreshed.
    /// </summary>
    public float rain;

    /// <summary>The empty building site, which is shown until the tutorial has built the factory.</summary>
    public Node unbuiltHQ;

    public override bool isPrepared => UIManager.instance.PrepareHQ();

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;
    /// <summary>
    /// Null without a window, and also while there is no current scene. Refresh uses this to decide
    /// between the scene and the drawn picture.
    /// </summary>
    private static FactoryScene? Scene => World.Current.HasWindow ? FactoryScene.Current : null;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.Factory;
        navBarSettings = new() { showContinueButton = false, showStaff = true };
        page.Ui.Put("Factory", out picture).BottomLeft(-24, 0, 620, 620);
        // The position is provisional, as the label moves itself above the building site in
        // OnLateFrame. Its width of 220 is repeated there.
        page.Ui.Add(out constructionLabel).At(0, 0, 220, 48);
        page.Ui.Row(empty =>
            {
                empty.Icon("building", 26, TextColour.Soft);
                empty.Heading(Texts.FactorySite);
            }, 14).Pad(20, 0, 24, 0).FitToContent(true, false).BottomLeft(24, 24, 200, 64).On(Surface.Panel)
            .GetNode(out unbuiltHQ);
        page.Ui.Column(side =>
        {
            side.Add(out levelWidget).Height(UIHeadquartersLevelWidget.DefaultHeight);
            side.Add(out staffWidget).Height(150);
            side.Add(out activeProject).Height(104);
        }, 16, name: "Side").AlongRight(352, 24, 88, 96);
        page.Second(out engineersButton, Texts.Engineers, "spanner").GetLabel(out avalibleEngineers);
        page.MainButton(out projectsButton, Texts.Projects);
    });

    public override void OnStart()
    {
        base.OnStart();
        backgroundType = World.Current.HasWindow ? UIBackground.Type.Scene : UIBackground.Type.BackgroundVideo;
        engineersButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.LeadEngineerDetailsScreen));
        projectsButton.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.HQProjectsScreen));
        activeProject.button.Clicked.Add(() => UIManager.instance.ChangeScreen(UIScreenType.HQProjectsScreen));
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // The two random numbers are drawn separately. Light rain of 0.3 has a chance of 60%, and
        // the remaining 40% is split evenly, so 0.4 and 0.8 have 20% each.
        rain = RandomUtility.GetRandom01() < .6f ? .3f : RandomUtility.GetRandom01() < .5f ? .4f : .8f;
        UIManager.instance.EnableHQ(true);
    }

    public override void OnExit()
    {
        UIManager.instance.HideHQ();
        base.OnExit();
    }

    public override void Refresh()
    {
        base.Refresh();
        UIManager.instance.EnableHQ(false);
        unbuiltHQ.SetActive(!Game.instance.tutorialManager.hasBuiltHQ);
        // Reads the state that the line above has just set, so the order matters. The picture
        // appears only if there is no scene and the factory has been built.
        picture.SetActive(Scene == null && !unbuiltHQ.IsSelfActive);
        var livery = CarRenderManager.instance.GetPlayerLiveryData();
        // The scene only gets its rain here. Level and livery are passed on just for the picture,
        // which has no other source for them on this page.
        if (Scene is { } scene)
            scene.RainStrength = rain;
        else
        {
            picture.Level = PlayersHeadquarters.hqLevel;
            picture.Livery = CarAppearanceLookup.GetLiveryLook(livery);
        }
        avalibleEngineers.Text =
            $"{Localisation.Localise(Texts.Engineers)}  {PlayersHeadquarters.engineerManager.applicantCount}";
        levelWidget.Setup();
        staffWidget.Setup();
        activeProject.Setup();
        constructionLabel.Setup();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        // The extension counts as over at exactly zero, the other two only below it. The time left
        // for a project is tested only while one is being built. The condition holds on each frame
        // until the headquarters' data changes, so OnTimerExpired has to cope with repeated calls.
        if (levelWidget.upgradeFinished
            || PlayersHeadquarters.engineerManager.GetApplicantRefreshTimespan() < TimeSpan.Zero
            || (PlayersHeadquarters.projects.IsBuilding() && PlayersHeadquarters.GetProjectTimeLeft() < TimeSpan.Zero))
            HeadquartersUpgrade.OnTimerExpired();
    }
}

/// <summary>The name of the building that is under construction, above its crane.</summary>
public sealed class UIConstructionLabel : UIElement
{
    /// <summary>
    /// The position is the level minus one, so the order is part of the data: an entry put in the
    /// middle would rename the buildings of all later levels. Levels beyond the ends of the list
    /// get its first or last name.
    /// </summary>
    private static readonly string[] BuildingNames =
    [
        Texts.PieceWorkshop, Texts.PieceOffices, Texts.PieceWindTunnel, Texts.PieceRaceDock, Texts.PieceDesignStudio,
        Texts.PieceEngineHouse, Texts.PieceSimulator, Texts.PieceControlTower, Texts.PieceTestTrack,
        Texts.PieceWinterGarden,
    ];

    public Label name;
    /// <summary>
    /// The inner node is what gets shown or hidden, while the element's own node is only moved.
    /// </summary>
    private Node mLabelNode = null!;

    /// <summary>Returns the name of the building that the factory gets at a level. Levels are counted from 1.</summary>
    public static string GetUnlockedBuildingName(int level) =>
        BuildingNames[Math.Clamp(level, 1, BuildingNames.Length) - 1];

    protected override void Layout(UIBuilder ui) => ui.Box(label =>
    {
        // The line is 2 wide and starts at 109, so its middle is at 110, half the label's width of
        // 220. It runs from 26, the lower edge of the name, to 60, the label's full height.
        label.Put<Graphic>("Stalk", out var connectingLine).At(109, 26, 2, 34);
        connectingLine.CatchesTouches = false;
        connectingLine.Painter = static (canvas, rect) =>
            canvas.Fill(rect, ShapeUtility.Down(rect, Theme.Bone, Theme.Bone.Alpha(0)));
        label.Row(row => row.Tag(out name).FitToContent(true, false), 0, Align.Centre).AlongTop(26);
    }).GetNode(out mLabelNode);

    public void Setup()
    {
        var factory = Game.instance.headquarters;
        // The building under construction belongs to the next level. At level 3 this asks for
        // level 4, which is the entry at position 3, the race dock.
        name.SetLocalisedText(GetUnlockedBuildingName(factory.hqLevel + 1));
        mLabelNode.SetActive(factory.isUpgrading && FactoryScene.Current != null);
        // Places the label at once, so that it doesn't spend a frame at its former position after
        // becoming visible.
        OnLateFrame();
    }

    protected override void OnLateFrame()
    {
        // Does nothing while the label is hidden, the scene is missing or inactive, or no canvas
        // is found above this node. The label then keeps its last position.
        if (!mLabelNode.IsSelfActive || FactoryScene.Current is not { Node.Active: true } scene
            || Node.FindInSelfOrAncestors<Canvas>() is not { } canvas)
            return;
        var sitePosition = scene.camera.ToViewport(scene.ConstructionSiteTop);
        // The viewport runs from 0 to 1 with y pointing up, while the canvas counts y downwards,
        // hence 1 - Y. Subtracting 110 and 60 puts the lower end of the line on the site. On a
        // canvas of 1600 by 900, the point (0.5, 0.6) is at (800, 360), so the label's corner goes
        // to (690, 300).
        Node.Rect.PlaceTopLeft(sitePosition.X * canvas.Size.X - 110, (1 - sitePosition.Y) * canvas.Size.Y - 60, 220,
            60);
    }
}

/// <summary>The factory's level: what the next one brings, or how long it still takes.</summary>
public class UIHeadquartersLevelWidget : UIElement
{
    public enum Mode { Upgrade, Rush, Maxed }

    /// <summary>
    /// Used by the page's layout and by Setup, so that the panel starts at the height it has when
    /// the next level is open to the player.
    /// </summary>
    public const float DefaultHeight = 178;

    public UIHQLevel levelNumber, nextLevel;
    public Label staffCapacity, timeLeftText, lockedTier, nextLevelBuildingName;
    public SegmentedBar levels;
    public Node upgradeObject, lockedOject, maxLevelObject;
    public UIPurchaseButton upgradeHqButton;
    public UIRushButton rushButton;
    private Node mNextLevelNode = null!;

    /// <summary>Whether the time of the extension is over, so that the backend has to confirm it.</summary>
    public bool upgradeFinished =>
        PlayersHeadquarters.isUpgrading && PlayersHeadquarters.GetUpgradeTimeLeft() <= TimeSpan.Zero;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui) => ui.Column(level =>
    {
        level.Row(head =>
        {
            head.Heading(Texts.Factory).Grow().ShrinkToFit(16);
            head.HQLevel(out levelNumber);
            head.Row(next =>
            {
                next.Icon("forward", 14, TextColour.Soft);
                next.HQLevel(out nextLevel);
            }).GetNode(out mNextLevelNode);
        }).Height(28);
        level.Row(time =>
        {
            time.Segments(out levels, 10).Grow();
            time.Text(out timeLeftText, "", TextStyles.SlantedNameLarge);
        }, 14).Height(26);
        level.Row(next =>
        {
            next.Name(out nextLevelBuildingName).Grow();
            next.TextLine(out staffCapacity, "", TextColour.Good);
        }).Height(26).GetNode(out upgradeObject);
        level.Row(locked =>
        {
            locked.Icon("lock", 18, TextColour.Soft);
            locked.TextLine(out lockedTier, "", TextColour.Bone).Grow();
        }).Height(26).GetNode(out lockedOject);
        level.Body(Texts.HighestLevel).GetNode(out maxLevelObject);
        level.Space();
        level.Add(out upgradeHqButton).Height(48);
        level.Add(out rushButton).Height(48);
    }, 6).Pad(24, 12, 24, 14).Fill().On(Surface.Panel);

    public void Setup()
    {
        // The highest level is tested first, so a factory that can't grow any more shows neither a
        // price nor a countdown.
        var mode = PlayersHeadquarters.isMaxLevel ? Mode.Maxed
            : PlayersHeadquarters.isUpgrading ? Mode.Rush
            : Mode.Upgrade;
        levelNumber.Setup(PlayersHeadquarters.hqLevel);
        // Also filled in at the highest level, where there is no next one. That does no harm,
        // because its node is hidden below.
        nextLevel.Setup(PlayersHeadquarters.hqLevel + 1);
        levels.FilledCount = PlayersHeadquarters.hqLevel;
        maxLevelObject.SetActive(mode == Mode.Maxed);
        timeLeftText.SetActive(mode == Mode.Rush);
        rushButton.SetActive(mode == Mode.Rush);
        nextLevelBuildingName.SetLocalisedText(
            UIConstructionLabel.GetUnlockedBuildingName(PlayersHeadquarters.hqLevel + 1));

        // Outside Upgrade mode the required tier is 0, and no series numbered from 0 up is below
        // that. An extension already under way is therefore not shown as locked.
        var requiredTier = mode == Mode.Upgrade ? PlayersHeadquarters.nextLevelUnlockTier : 0;
        var locked = Game.instance.player.playerChampionshipData.currentSeriesID < requiredTier;
        lockedOject.SetActive(locked);
        upgradeObject.SetActive(mode != Mode.Maxed && !locked);
        mNextLevelNode.SetActive(mode != Mode.Maxed);
        // Depends on the state of upgradeObject set two lines above. A locked or fully extended
        // factory has no button at the bottom, so the panel shrinks to 118 and leaves the room to
        // the others.
        new PlacedElement(Node).Height(upgradeObject.IsSelfActive ? DefaultHeight : 118);
        // Series are numbered from 0 but shown from 1. With a required tier of 2, a player in
        // series 1 is locked out and reads that tier 3 is needed.
        lockedTier.SetLocalisedText(Texts.HomeOpensInTier, requiredTier + 1);
        upgradeHqButton.SetActive(mode == Mode.Upgrade && !locked);
        // Shows the gain, not the new total: room for 60 now and for 80 on the next level gives
        // 20. At the highest level there is nothing to compare with, so the text is left as it is.
        if (mode != Mode.Maxed)
            staffCapacity.SetLocalisedText(Texts.StaffRoomGain,
                PlayersHeadquarters.GetMaxStaffForHQLevel(PlayersHeadquarters.hqLevel + 1)
                - PlayersHeadquarters.GetMaxStaffForCurrentHQLevel());
        // The button gets the methods for time and cost, so it can ask for both again as the
        // extension goes on.
        if (mode == Mode.Rush)
            rushButton.Setup(Texts.RushFactory, PlayersHeadquarters.GetUpgradeTimeLeft, PlayersHeadquarters.GetRushCost,
                () => HeadquartersUpgrade.RushHQ());
        else if (mode == Mode.Upgrade)
        {
            upgradeHqButton.Setup(new() { title = Texts.UpgradeFactory, money = PlayersHeadquarters.GetUpgradeCost() },
                OnUpgradeHQ, true);
            // Has to follow Setup, so that the short text replaces the purchase's own title on the
            // button.
            upgradeHqButton.title.SetLocalisedText(Texts.LevelUp);
        }
        // Writes the countdown right away, so that the text which has just been shown isn't empty
        // or out of date until the next frame.
        OnFrame();
    }

    private static void OnUpgradeHQ() => HeadquartersUpgrade.UpgradeHQ(() =>
        Game.instance.tweetManager.SendTweet(SourceEnum.Source.HQUpgradeStarted, null,
            TweetsAboutPlayerTeam.AskToAllowNotifications));

    protected override void OnFrame()
    {
        // Asks for the headquarters' state again instead of keeping the mode from Setup, so the
        // countdown stops as soon as the extension is no longer under way.
        if (Game.IsActive() && PlayersHeadquarters.isUpgrading)
            GameUtility.FormatTimeSpan(PlayersHeadquarters.GetUpgradeTimeLeft(), timeLeftText);
    }
}

/// <summary>An icon for ten members of staff: working, free, or not hired yet.</summary>
public sealed class UIHeadquartersStaffIconWidget : UIElement
{
    public const int PeoplePerIcon = 10;
    /// <summary>
    /// The busy colour is mixed from the free one. Static fields are initialised in the order they
    /// are written, so Available has to stay first.
    /// </summary>
    private static readonly SKColor Available = Theme.FromHex("B9C6FF"),
        BusyColour = Theme.Mix(Available, Theme.DarkNavy, .6f);

    public Icon filled;

    protected override void Layout(UIBuilder ui) => ui.Icon(out filled, "staff", 28).Fill();

    /// <summary>
    /// Of the last two arguments, just one counts: filled_busy if the ten people have been hired,
    /// empty_available if not. An empty place is fainter still if the factory has no room for it
    /// yet.
    /// </summary>
    public void Setup(bool is_filled, bool filled_busy, bool empty_available)
    {
        if (is_filled)
            filled.Color = filled_busy ? BusyColour : Available;
        else
            filled.Color = Theme.Bone.Alpha(empty_available ? .17f : .07f);
    }
}

/// <summary>Shows how many people work in the factory, and how many more there is room for.</summary>
public class UIHeadquartersStaffWidget : UIElement
{
    /// <summary>
    /// With ten people for each icon, the 20 icons stand for a staff of up to 200, in two rows of
    /// 100.
    /// </summary>
    private const int MaxIcons = 20, IconsPerRow = 10;

    public Label currentStaff, occupiedStaff, avalibleStaff, nextStaffUpgradeAmount;
    public UIHQLevel hqLevel;
    public UIHeadquartersStaffIconWidget[] staffIcons;
    public Node noStaffToHireObject, hireStaffObject, maxHQLevelObject;
    public Button minusStaffButton, plusStaffButton, gotoHQButton;
    public UIPurchaseButton upgradeStaffButton;
    public UICurrencyPopWidget currencyPop;
    /// <summary>
    /// How many groups of ten the button hires. It survives a Setup, so a refresh doesn't undo the
    /// player's choice, and goes back to 1 when the panel is activated or staff have been hired.
    /// </summary>
    private int mStaffMultiplier = 1;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui) => ui.Column(staff =>
    {
        staff.Row(head =>
        {
            head.Heading(out currentStaff).Grow();
            head.Small(out avalibleStaff, "", TextColour.Bone);
            head.Small(out occupiedStaff);
        }, 12).Height(28);
        staff.Grid(iconGrid => staffIcons = iconGrid.AddMany<UIHeadquartersStaffIconWidget>(MaxIcons), 30, 28,
            IconsPerRow, 0).FitToContent();
        staff.Space();
        staff.Row(full =>
        {
            full.HQLevel(out hqLevel);
            full.Body(out nextStaffUpgradeAmount, "", TextColour.Good).Grow();
            full.Button(out gotoHQButton, Texts.Factory);
        }, 12).Height(48).GetNode(out noStaffToHireObject);
        staff.Row(max => max.TextLine(Texts.HighestLevel)).Height(48).GetNode(out maxHQLevelObject);
        staff.Row(hire =>
        {
            hire.IconButton(out minusStaffButton, "minus");
            hire.Add(out upgradeStaffButton).Height(48).Grow();
            hire.IconButton(out plusStaffButton, "plus");
        }).Height(48).GetNode(out hireStaffObject);
        // This text has a background, because it is in front of the staff's icons.
        staff.Add(out currencyPop).IgnoreLayout().At(134, 45, 84, 26).Hidden();
        currencyPop.Node.Add<SlantedBackground>().Color = Theme.Good;
        currencyPop.currencyAmount.Color = Theme.GetTextColourOn(Theme.Good);
    }, 6).Pad(24, 14, 24, 16).Fill().On(Surface.Panel);

    /// <summary>
    /// The buttons stay the same for the life of the panel, so their handlers are added once here
    /// and not in Setup, which runs again and again and would add them each time.
    /// </summary>
    protected override void OnCreate()
    {
        minusStaffButton.Clicked.AddPermanent(() => ModifyStaffMultiplier(-1));
        plusStaffButton.Clicked.AddPermanent(() => ModifyStaffMultiplier(1));
        gotoHQButton.Clicked.AddPermanent(() => UIManager.instance.ChangeScreen(UIScreenType.HQScreen));
    }

    protected override void OnActivate() => mStaffMultiplier = 1;

    public void Setup()
    {
        var now = PlayersHeadquarters.GetCurrentStaff();
        var capacity = PlayersHeadquarters.GetMaxStaffForCurrentHQLevel();
        // Kept from going below zero, as a negative number would make the people at work, now -
        // free, more than the whole staff.
        var free = Math.Max(0, PlayersHeadquarters.GetAvalibleStaff());
        currentStaff.Text = $"{UIConstants.STAFF_ICON} {now}/{capacity}";
        avalibleStaff.SetLocalisedText(Texts.PeopleFree, free);
        occupiedStaff.SetLocalisedText(Texts.PeopleAtWork, now - free);
        for (var i = 0; i < staffIcons.Length; i++)
        {
            // An icon lights up only when its ten are complete. With 47 people, 20 of them free,
            // and room for 60, there are 27 at work: icons 0 and 1 are busy, 2 and 3 are free, 4
            // and 5 are open places, and 6 to 9 are the faintest.
            var minStaffForIcon = (i + 1) * UIHeadquartersStaffIconWidget.PeoplePerIcon;
            // The first row is shown in full even in a small factory. Beyond it, the capacity
            // decides: room for 130 people shows 13 icons.
            staffIcons[i].SetActive(i < Math.Max(IconsPerRow, capacity / UIHeadquartersStaffIconWidget.PeoplePerIcon));
            staffIcons[i].Setup(now >= minStaffForIcon, now - free >= minStaffForIcon, capacity >= minStaffForIcon);
        }
        // Above 100 places the icons need a second row, and the difference between 178 and 150 is
        // the 28 units of that row.
        new PlacedElement(Node).Height(capacity > IconsPerRow * UIHeadquartersStaffIconWidget.PeoplePerIcon
            ? 178
            : 150);
        // At most one of the three rows at the bottom is visible: hiring while there is room, this
        // one if the staff can't grow any further, or the hint at a larger factory. A full factory
        // in the first tier shows none of them.
        maxHQLevelObject.SetActive(now >= capacity && PlayersHeadquarters.isMaxStaffLevel);
        // Suggests a larger factory if there is no room for more
        // staff. In the first tier, the factory can't be extended yet.
        noStaffToHireObject.SetActive(now >= capacity && !PlayersHeadquarters.isMaxStaffLevel
            && Game.instance.player.playerChampionshipData.currentSeriesID > 0);
        if (noStaffToHireObject.IsSelfActive)
        {
            nextStaffUpgradeAmount.SetLocalisedText(Texts.StaffRoomGain,
                PlayersHeadquarters.GetMaxStaffForHQLevel(PlayersHeadquarters.hqLevel + 1) - capacity);
            hqLevel.Setup(PlayersHeadquarters.hqLevel + 1);
            // The panel is also made for use on other pages. On the factory page itself, a button
            // leading there would be pointless.
            gotoHQButton.SetActive(UIManager.instance.currentScreen is not HQScreen);
        }
        hireStaffObject.SetActive(now < capacity);
        // A change of 0 keeps the player's choice but fits it to the room that is left now, and
        // renews the price and the two side buttons.
        if (now < capacity) ModifyStaffMultiplier(0);
    }

    /// <summary>
    /// Changes how many people the button hires. <paramref name="inValue"/> is the change in tens of people.
    /// </summary>
    public void ModifyStaffMultiplier(int inValue)
    {
        // The division drops the remainder, so only full groups of ten count: room for 25 more
        // people gives 2 groups, and room for 5 gives 0.
        var maxHireableStaffGroups =
            (PlayersHeadquarters.GetMaxStaffForCurrentHQLevel() - PlayersHeadquarters.GetCurrentStaff())
            / UIHeadquartersStaffIconWidget.PeoplePerIcon;
        // The inner Max keeps the upper limit at 1 or more, because Math.Clamp throws if it is
        // below the lower one. With 2 groups possible, going up from 2 stays at 2. With 0
        // possible, the number is 1 and both side buttons are off.
        mStaffMultiplier = Math.Clamp(mStaffMultiplier + inValue, 1, Math.Max(1, maxHireableStaffGroups));
        minusStaffButton.Interactable = mStaffMultiplier > 1;
        plusStaffButton.Interactable = mStaffMultiplier < maxHireableStaffGroups;
        // The price is worked out now, but the action reads the number of groups on the click.
        // They match because each press of plus or minus comes through this method and sets the
        // button up again.
        upgradeStaffButton.Setup(
            new() { title = Texts.HireStaff, money = PlayersHeadquarters.GetStaffUpgradeCost(mStaffMultiplier) },
            () => HeadquartersUpgrade.UpgradeStaff(mStaffMultiplier, OnStaffUpgraded), true);
        // Between the plus and minus buttons, there is only room for a number and an icon.
        upgradeStaffButton.title.Text =
            $"+{mStaffMultiplier * UIHeadquartersStaffIconWidget.PeoplePerIcon} {UIConstants.STAFF_ICON}";
    }

    /// <summary>
    /// Shows icons of the new staff flying to the top bar. The player can use the page in the meantime.
    /// </summary>
    private void OnStaffUpgraded()
    {
        currencyPop.SetActive(true);
        // Needs the number that was just hired, so it has to run before the multiplier is reset at
        // the end of the method.
        currencyPop.SetupAsStaff(mStaffMultiplier * UIHeadquartersStaffIconWidget.PeoplePerIcon);
        // The callback hides the widget and sends the tweet. It doesn't use the multiplier, which
        // has been reset or changed by the time it may run.
        currencyPop.PopParticles(() =>
        {
            currencyPop.SetActive(false);
            Game.instance.tweetManager.SendTweet(SourceEnum.Source.StaffHire);
        });
        mStaffMultiplier = 1;
    }
}

/// <summary>The factory's current project. A click on the panel opens the list of all projects.</summary>
public sealed class UIActiveProject : UIElement
{
    public Button button;
    public Icon icon;
    public Label nameText, descriptionText, staffAllocated, buildTimeRemaining;
    public ValueBar progressBar;
    public UIRushButton rushButton;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.ClickableBox(out button, press => press.Column(project =>
        {
            project.Row(head =>
            {
                head.Icon(out icon, "upgrade", 26);
                head.Name(out nameText).Grow().ShrinkToFit(15);
                head.Text(out buildTimeRemaining, "", TextStyles.SlantedNameLarge);
            }, 12).Height(30);
            project.Row(progressRow =>
            {
                progressRow.TextLine(out descriptionText).Grow().ShrinkToFit(13);
                progressRow.Name(out staffAllocated);
            }, 12).Height(24);
            project.Bar(out progressBar);
        }, 2).Pad(24, 12, 24, 14).Fill()).Fill();
        // Added next to the clickable box and not inside it, so that the button lies on top with a
        // click of its own and doesn't depend on the action that opens the project list.
        ui.Add(out rushButton).AlongBottom(48, 14, 24, 24);
    }

    public void Setup()
    {
        // Null if no project is running, and also if the project's id isn't found. The rest of the
        // method treats both as having no project.
        var running = PlayersHeadquarters.projects.GetProjectInProgress() is { } now
            ? ProjectsManager.GetProject(now.ProjectID)
            : null;
        foreach (var progressNode in new[]
            { buildTimeRemaining.Node, staffAllocated.Node, progressBar.Node, rushButton.Node })
            progressNode.SetActive(running != null);
        // The 64 extra units make room for the button to rush, which is 48 high and sits 14 above
        // the lower edge.
        new PlacedElement(Node).Height(running != null ? 148 : 84);
        if (running != null)
        {
            GameUtility.SetOptionalTextIntValue(staffAllocated,
                PlayersHeadquarters.projects.GetProjectInProgress()?.StaffAllocated ?? 0, UIConstants.STAFF_BUSY_ICON);
            rushButton.Setup(Texts.RushProject, PlayersHeadquarters.GetProjectTimeLeft,
                PlayersHeadquarters.GetProjectRushCost, () => HeadquartersUpgrade.RushProject());
        }
        icon.Name = running == null ? "upgrade" : ProjectIcons.Icon(running);
        // Matters only if nothing is running, as the running project's own name and description
        // come first below. If no project can be started, the text tells apart a fully extended
        // factory from one that needs another level.
        var canStartProject = PlayersHeadquarters.projects.CanBuildProject();
        nameText.SetLocalisedText(running?.name ?? (canStartProject ? Texts.NoProjectRuns : Texts.ProjectsFinished));
        var descriptionWithoutProject = canStartProject ? Texts.ChooseProject
            : PlayersHeadquarters.isMaxLevel ? Texts.ProjectsAllWork
            : Texts.ProjectsNeedLevel;
        descriptionText.SetLocalisedText(running?.desc ?? descriptionWithoutProject);
        OnFrame();
    }

    protected override void OnFrame()
    {
        // Looks up the project again on each frame and doesn't rely on Setup, so the time and the
        // bar simply stop changing once it has ended.
        if (!Game.IsActive() || PlayersHeadquarters.projects.GetProjectInProgress() is not { } running) return;
        var left = PlayersHeadquarters.GetProjectTimeLeft();
        GameUtility.FormatTimeSpan(left, buildTimeRemaining);
        var minutes = ProjectsManager.GetProject(running.ProjectID)?.buildTimeMins ?? 1;
        // The bar fills as the time runs down: with 45 of 60 minutes left, it stands at 0.25. A
        // project whose id isn't found is reckoned as taking one minute.
        progressBar.Value = 1 - (float)(left.TotalMinutes / minutes);
    }
}
