/*
 * Lists the team's open tasks as rows in groups and takes the player to the screen where a chosen
 * task is dealt with. Layout makes one row for each task in UIAssistant.Item, and Show then fills
 * as many rows of a group as it has tasks to list and hides the rest. Groups are ranges of that
 * enum, so its order decides which task lands in which group. A row keeps the task that Setup gave
 * it, and a press runs OnShowMe, which hides the dialog and opens a screen. What a task says,
 * looks like and leads to comes from GetTaskDetails.
 */
using Career;
using static UIAssistant.Item;

/// <summary>
/// The team's to-do list, in groups. Each task has a button to the page
/// where it is done, and tasks done since the last visit are ticked off.
/// </summary>
public sealed class AssistantDialogBox : UIDialogBox
{
    public Label subtitle;
    public Button[] qualityButtons;
    public Node allCompleteObject, carObject, driversObject, gmaObject, staffObject, engineObject, otherObject;
    /// <summary>
    /// The groups that Show turns off while the player's series ID is 0 or less.
    /// </summary>
    public Node[] offWhenHQIsLocked;
    public UIAssistantItem[] carItems, driverItems, gmaItems, staffItems, engineItems, otherItems;
    /// <summary>
    /// Set by Show and read by SetupTodoItems. While it is false, no row gets the "New" tag,
    /// however recent its task.
    /// </summary>
    private bool mShowNewInList;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(640, 600, dialog =>
    {
        dialog.Title(out subtitle);
        dialog.Content.ScrollableColumn(out _, list =>
        {
            (driverItems, driversObject) = Group(list, Texts.Drivers, 0, UIAssistant.Driver_End);
            (gmaItems, gmaObject) = Group(list, Texts.Federation, UIAssistant.Driver_End, UIAssistant.GMA_End);
            (carItems, carObject) = Group(list, Texts.Car, UIAssistant.GMA_End, UIAssistant.Car_End);
            (staffItems, staffObject) = Group(list, Texts.Staff, UIAssistant.Car_End, UIAssistant.Staff_End);
            (engineItems, engineObject) =
                Group(list, Texts.OrdersEngine, UIAssistant.Staff_End, UIAssistant.CustomEngine_End);
            (otherItems, otherObject) = Group(list, Texts.FactoryAndSponsors, UIAssistant.CustomEngine_End, Count);
            list.Row(done =>
            {
                done.Icon("check", 26, TextColour.Good);
                done.Heading(Texts.NothingToDo).Grow();
            }, 12).Height(56).GetNode(out allCompleteObject);
        }, 4).Grow();
        // The array takes the nodes as they are at this point, so it has to follow the Group calls
        // that assign them.
        offWhenHQIsLocked = [staffObject, engineObject, otherObject];
        dialog.Buttons(buttons => qualityButtons = [buttons.Second(Texts.AgainstTheField).GetFirstButton()]);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    /// <summary>
    /// Builds a heading and one row for each item from first up to, but not including, end. The GMA
    /// tasks run from 6 to 9, for instance, which makes three rows. Heading and rows share the
    /// returned node, so Show can hide them together.
    /// </summary>
    private static (UIAssistantItem[], Node) Group(UIBuilder list, string name, UIAssistant.Item first,
        UIAssistant.Item end)
    {
        UIAssistantItem[] rows = [];
        list.Column(group =>
        {
            group.Small(name, TextColour.Faint);
            rows = group.AddMany<UIAssistantItem>(end - first);
            group.Space(8);
        }, 0).FitToContent().GetNode(out var node);
        return (rows, node);
    }

    protected override void OnCreate()
    {
        base.OnCreate();
        foreach (var button in qualityButtons) button.Clicked.AddPermanent(OnQualityButton);
    }

    /// <summary>
    /// Both lists are indexed by UIAssistant.Item and need an entry for each task. They are read
    /// during the call and not kept. previous_list holds the tasks as they stood at the last visit;
    /// only by comparing the two can a task just done be told from one that was never open.
    /// num_items does no more than choose the subtitle.
    /// </summary>
    public void Show(IReadOnlyList<bool> todo_list, IReadOnlyList<bool> previous_list, int num_items,
        bool show_new_in_list)
    {
        mShowNewInList = show_new_in_list;
        if (num_items == 1)
            subtitle.SetLocalisedText(Texts.OneThingToDo);
        else
            subtitle.SetLocalisedText(Texts.AssistantOpenTasks, num_items);
        // Stays true only if each group that gets filled turns out empty. Fill changes it, so it
        // is set before the first call.
        var empty = true;
        Fill(driversObject, driverItems, 0, UIAssistant.Driver_End);
        Fill(gmaObject, gmaItems, UIAssistant.Driver_End, UIAssistant.GMA_End);
        Fill(carObject, carItems, UIAssistant.GMA_End, UIAssistant.Car_End);
        var hasFactory = Game.instance.player.playerChampionshipData.currentSeriesID > 0;
        // Has to come before the three Fill calls below: it turns these groups on as a whole, and
        // Fill then hides those that have nothing to list.
        GameUtility.SetActive(offWhenHQIsLocked, hasFactory);
        if (hasFactory)
        {
            Fill(staffObject, staffItems, UIAssistant.Car_End, UIAssistant.Staff_End);
            Fill(engineObject, engineItems, UIAssistant.Staff_End, UIAssistant.CustomEngine_End);
            Fill(otherObject, otherItems, UIAssistant.CustomEngine_End, Count);
        }
        // A task that was just done still takes up a row, so this line stays hidden on that visit
        // even if no task is open. It needs groups with neither open nor freshly ticked tasks.
        allCompleteObject.SetActive(empty);
        Open();

        void Fill(Node group, UIAssistantItem[] rows, UIAssistant.Item first, UIAssistant.Item end)
        {
            var isGroupEmpty = SetupTodoItems(todo_list, previous_list, first, end, rows);
            group.SetActive(!isGroupEmpty);
            empty &= isGroupEmpty;
        }
    }

    /// <returns>Whether the group has nothing to show.</returns>
    private bool SetupTodoItems(IReadOnlyList<bool> openTaskFlags, IReadOnlyList<bool> previous, UIAssistant.Item first,
        UIAssistant.Item end, UIAssistantItem[] rows)
    {
        // Doubles as the index of the next free row, so that the listed tasks close up at the top
        // in the order of the enum. With only items 1 and 4 to list, the driver group uses rows 0
        // and 1, and rows 2 to 5 are hidden.
        var usedRowCount = 0;
        for (var item = first; item < end && usedRowCount < rows.Length; item++)
        {
            var open = openTaskFlags[(int)item];
            var wasTaskOpen = previous[(int)item];
            // Open now and before gives a plain row; open only now gives a row that may be tagged
            // as new; open only before gives a ticked one. A task that was open neither time gets
            // no row.
            if (open || wasTaskOpen) rows[usedRowCount++].Setup(item, !open, open && mShowNewInList && !wasTaskOpen);
        }
        // Turns rows on as well as off, because they are reused, and an earlier visit may have
        // needed fewer.
        for (var row = 0; row < rows.Length; row++) rows[row].SetActive(row < usedRowCount);
        return usedRowCount == 0;
    }

    public void OnQualityButton()
    {
        Hide();
        ComparisonScreen.Open();
    }
}

/// <summary>A highlight behind the icon of a task that is still open.</summary>
public sealed class WarningBackground : Graphic
{
    protected override void Draw(SkiaSharp.SKCanvas canvas, SkiaSharp.SKRect rect) =>
        canvas.Fill(rect, Color, Theme.CornerRadius);
}

/// <summary>One task in the to-do list, with a button to the page where it is done.</summary>
public sealed class UIAssistantItem : UIElement
{
    /// <summary>
    /// Chooses the small symbol beside a task, with no symbol for None. Bad and Good also get a
    /// highlight behind it while the task is open; Upgrade has a symbol but no highlight.
    /// </summary>
    public enum WarningType { None, Good, Bad, Upgrade }

    public Label infoText;
    public Button button;
    public Icon icon, warning;
    public Node showMeObject, newNotification, done;
    private WarningBackground mWarningBackground = null!;
    /// <summary>
    /// The task this row stands for at present. Setup replaces it when the row is reused, and
    /// OnShowMe reads it when the button is pressed.
    /// </summary>
    private UIAssistant.Item mItem;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 48;
        ui.ClickableBox(out button, press => press.Row(row =>
        {
            row.Icon(out icon, "", 24);
            row.Name(out infoText).Grow().ShrinkToFit(14);
            row.Row(isNew => isNew.Tag(out _, Texts.New).FitToContent(true, false), 0).FitToContent(true, false)
                .GetNode(out newNotification);
            row.Box(warningBox =>
            {
                warningBox.Put("Ground", out mWarningBackground).Fill();
                warningBox.Icon(out warning, "", 16).Centre(16, 16);
            }).Size(28, 28);
            row.Icon("check", 18, TextColour.Good).GetNode(out done);
            row.Icon("forward", 14, TextColour.Soft).GetNode(out showMeObject);
        }, 16).Fill()).Fill();
        button.Node.Get<ButtonGraphic>()!.SideMargin = 12;
    }

    protected override void OnCreate() => button.Clicked.AddPermanent(OnShowMe);

    /// <summary>
    /// Overwrites whatever an earlier task left on the row. SetupTodoItems never passes complete
    /// and isNew together, since it tags only open tasks as new.
    /// </summary>
    public void Setup(UIAssistant.Item item, bool complete, bool isNew)
    {
        mItem = item;
        infoText.Text = GetTaskText(item);
        infoText.Color = complete ? Theme.SoftTextColour : Theme.Bone;
        var (_, iconName, urgency, _) = GetTaskDetails(item);
        icon.Name = iconName;
        icon.Color = complete ? Theme.FaintTextColour : Theme.SoftTextColour;
        // A task that is done keeps its icon, but isn't highlighted any more.
        (warning.Name, warning.Color) = urgency switch
        {
            WarningType.Bad => ("warning", Theme.Bad),
            WarningType.Good => ("info", Theme.Good),
            WarningType.Upgrade => ("up", Theme.Good),
            _ => ("", Theme.SoftTextColour),
        };
        // The ground takes the symbol's own colour, but faintly. An alpha of 0 makes it vanish for
        // done tasks and for the other two warning types.
        mWarningBackground.Color =
            warning.Color.Alpha(!complete && urgency is (WarningType.Bad or WarningType.Good) ? .24f : 0);
        newNotification.SetActive(isNew);
        done.SetActive(complete);
        showMeObject.SetActive(!complete);
        // A done task leads nowhere, so the press is switched off together with the forward arrow.
        button.Interactable = !complete;
    }

    /// <summary>
    /// Tasks that need a certain driver, car or page are handled in the switch. The cases that
    /// return have opened their screen themselves; the others go on to the screen named in
    /// GetTaskDetails.
    /// </summary>
    public void OnShowMe()
    {
        UIManager.instance.dialogBoxManager.GetDialog<AssistantDialogBox>()?.Hide();
        // For a task that isn't about a single car this is the driver of car 0, but only the first
        // case looks at it.
        var driver = Game.instance.player.team.GetCar(GetCarIndex(mItem)).driver;
        switch (mItem)
        {
            // Items 0 to 3, the tasks about contracts and levels. If the car has no driver, no
            // later case matches either, and the screen is opened below without naming one.
            case >= Driver1_OutOfContract and <= Driver2_CanBeUpgraded when driver != null:
                DriverDetailsScreen.OpenWithDriver(driver);
                return;
            case Driver1_ContractBreach or Driver2_ContractBreach:
                CarDetailsScreen.OpenWithCarIndex(GetCarIndex(mItem));
                return;
            case GMA_BannedStratsEquipped:
                // The task doesn't say which car it is about, so car 0 is asked first, and car 1
                // is taken if it isn't that one.
                DriverStrategyOptionsScreen.OpenWithCarIndex(Game.instance.gmaManager.HasBannedStrategy(0) ? 0 : 1);
                return;
            case GMA_CanBanT7Strat:
                GmaManager.GotoBanSelectionScreen();
                return;
            // Two ranges, because the reliability tasks stand between them in the enum. Those and
            // the tasks about old parts lead to the same screen but leave PartToOpenOn alone. It
            // is set before the change of screen, so that the screen can find it.
            case >= Brakes_New and <= Gearbox_New or >= Brakes_CanUpgrade and <= Gearbox_BelowAverage:
                PartDesignSelectionScreen.PartToOpenOn = GetPartType(mItem);
                break;
        }
        UIManager.instance.ChangeScreen(GetTaskDetails(mItem).Screen);
    }

    /// <summary>
    /// Fills in a subject and a part type for each task, even where neither is its topic; they are
    /// then the driver of car 0 and the brakes. The top bar uses this text too, through
    /// UIAssistant.Display.
    /// </summary>
    public static string GetTaskText(UIAssistant.Item item) => Localisation.Localise(GetTaskDetails(item).Text,
        new StringVariableParser
        {
            subject = item == Engineer_OutOfContract
                ? TeamEngineer.CurrentLeadEngineer
                : Game.instance.player.team.GetCar(GetCarIndex(item)).driver,
            partType = (int)GetPartType(item),
        });

    /// <summary>The index of the car that a task is about, 0 or 1; 0 if the task isn't about a single car.</summary>
    private static int GetCarIndex(UIAssistant.Item item) =>
        item is Driver2_OutOfContract or Driver2_CanBeUpgraded or Driver2_ContractBreach or Car2_ReliabilityLow
            or Car2_OutOfDatePart
            ? 1
            : 0;

    /// <summary>
    /// Brakes is also the answer for tasks that aren't about a part, so the result means something
    /// only if the item is known to be a part task.
    /// </summary>
    private static PartType GetPartType(UIAssistant.Item item) => item switch
    {
        Suspension_New or Suspension_CanUpgrade or Suspension_BelowAverage => PartType.Suspension,
        Gearbox_New or Gearbox_CanUpgrade or Gearbox_BelowAverage => PartType.Gearbox,
        _ => PartType.Brakes,
    };

    /// <summary>
    /// The last arm catches whatever isn't named above it, which among the tasks is just
    /// HQ_CanBeUpgraded. A task added to the enum would therefore appear as a factory upgrade until
    /// it gets an arm of its own.
    /// </summary>
    private static (string Text, string Icon, WarningType Warning, UIScreenType Screen) GetTaskDetails(
        UIAssistant.Item item) => item switch
    {
        Driver1_OutOfContract or Driver2_OutOfContract => (Texts.TaskNoContract, "helmet", WarningType.Bad,
            UIScreenType.DriverDetailsScreen),
        Driver1_CanBeUpgraded or Driver2_CanBeUpgraded => (Texts.TaskLevelUp, "helmet", WarningType.Upgrade,
            UIScreenType.DriverDetailsScreen),
        Driver1_ContractBreach or Driver2_ContractBreach => (Texts.TaskPromiseBroken, "helmet", WarningType.None,
            UIScreenType.CarDetailsScreen),
        GMA_BannedStratsEquipped => (Texts.TaskBannedStrategy, "ban", WarningType.Bad,
            UIScreenType.DriverStrategyOptionsScreen),
        GMA_CanVotePublicBan => (Texts.TaskVote, "vote", WarningType.Good, UIScreenType.GMAOverviewScreen),
        GMA_CanBanT7Strat => (Texts.TaskChooseBan, "ban", WarningType.Good, UIScreenType.DriverStrategyOptionsScreen),
        Brakes_New or Suspension_New or Gearbox_New => (Texts.TaskNewPart, CarPartInfo.IconOf(GetPartType(item)),
            WarningType.Good, UIScreenType.PartDesignSelectionScreen),
        Car1_ReliabilityLow or Car2_ReliabilityLow => (Texts.TaskReliabilityLow, "helmet", WarningType.None,
            UIScreenType.PartDesignSelectionScreen),
        Brakes_CanUpgrade or Suspension_CanUpgrade or Gearbox_CanUpgrade => (Texts.TaskUpgradePart,
            CarPartInfo.IconOf(GetPartType(item)), WarningType.None, UIScreenType.PartDesignSelectionScreen),
        Brakes_BelowAverage or Suspension_BelowAverage or Gearbox_BelowAverage => (Texts.TaskPartBehind,
            CarPartInfo.IconOf(GetPartType(item)), WarningType.None, UIScreenType.PartDesignSelectionScreen),
        Car1_OutOfDatePart or Car2_OutOfDatePart => (Texts.TaskOldPart, "helmet", WarningType.None,
            UIScreenType.PartDesignSelectionScreen),
        Engineer_OutOfContract => (Texts.TaskEngineerContract, "person", WarningType.Bad,
            UIScreenType.LeadEngineerDetailsScreen),
        Engineer_BelowAverage => (Texts.TaskEngineerBehind, "person", WarningType.None, UIScreenType.HireStaffScreen),
        Staff_BelowAverage => (Texts.TaskStaffBehind, "staff", WarningType.None, UIScreenType.HireStaffScreen),
        CustomEngine_New => (Texts.TaskNewCustomEngine, "engine", WarningType.None, UIScreenType.EngineSelectionScreen),
        CustomEngine_NoProject => (Texts.TaskEngineResearch, "engine", WarningType.None,
            UIScreenType.PowertrainDevelopmentScreen),
        Sponsor_Collect => (Texts.TaskSponsorCollect, "contract", WarningType.Good, UIScreenType.SponsorsScreen),
        Sponor_Unassigned => (Texts.TaskSponsorFree, "contract", WarningType.Good, UIScreenType.SponsorsScreen),
        HQ_ProjectUnassigned => (Texts.TaskFactoryProject, "building", WarningType.None, UIScreenType.HQProjectsScreen),
        _ => (Texts.TaskUpgradeFactory, "building", WarningType.None, UIScreenType.HQScreen),
    };
}
