/*
 * Shows a dialog with the numbers of free and busy staff and one row for each task that occupies
 * somebody. Show opens it, picks the heading for the given state and fills the rows; while it is
 * open, OnFrame fills them again at intervals. The rows are created once during layout, and
 * ShowStaff switches them on or off to match the task list. CurrentStaffTasks builds that list
 * from the game's state on each call and keeps nothing between calls.
 */
using Career;

/// <summary>Shows how many of the team's staff are free, and what the others are working on.</summary>
public class StaffDialogBox : UIDialogBox
{
    public enum State { InsufficientStaff, Overview }

    public Label titleLabel, availableStaff, busyStaff;
    public UIAssignedStaffEntry[] assignedStaff;
    public Node insufficientStaff;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        closesWithPage = true;
        dialog.Sign("staff");
        dialog.Title(out titleLabel);
        dialog.Body(Texts.StaffShortHint).GetNode(out insufficientStaff);
        dialog.RowsWithoutGaps(rows =>
        {
            rows.ValueRow(out availableStaff, Texts.FreeStaff).Height(40);
            rows.Line();
            rows.ValueRow(out busyStaff, Texts.StaffAtWork).Height(40);
            assignedStaff = rows.AddMany<UIAssignedStaffEntry>(CurrentStaffTasks.MaxTasks);
        });
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.HireStaff).GetFirstButton();
        });
    });

    public void Show(State state)
    {
        Open();
        titleLabel.SetLocalisedText(state == State.Overview ? Texts.Staff : Texts.NotEnoughStaff);
        insufficientStaff.SetActive(state == State.InsufficientStaff);
        ShowStaff();
        // Set only when the dialog is shown; the regular refresh in OnFrame leaves the button as
        // it is.
        continueButton!.SetActive(Headquarters.IsOpen);
    }

    /// <summary>Updates the list regularly, because staff may become free while the dialog is open.</summary>
    protected override void OnFrame()
    {
        base.OnFrame();
        // The frame number is shared by the whole game, so the first refresh comes anywhere within
        // 30 frames of opening. Show therefore fills the rows itself.
        if (Clock.FrameNumber % 30 == 0) ShowStaff();
    }

    private void ShowStaff()
    {
        GameUtility.SetOptionalTextIntValue(availableStaff, Game.instance.headquarters.GetAvalibleStaff(),
            UIConstants.STAFF_ICON);
        GameUtility.SetOptionalTextIntValue(busyStaff, Game.instance.headquarters.GetAssignedStaff(),
            UIConstants.STAFF_BUSY_ICON);
        // The task list is a lazy query, so it is copied to an array once instead of being run
        // again for each row. Take keeps it within the rows that exist.
        var tasks = CurrentStaffTasks.GetTasks().Take(assignedStaff.Length).ToArray();
        for (var row = 0; row < assignedStaff.Length; row++)
        {
            assignedStaff[row].SetActive(row < tasks.Length);
            if (row < tasks.Length) assignedStaff[row].Setup(tasks[row].What, tasks[row].People);
        }
    }

    public override void OnContinueButton()
    {
        UIManager.instance.dialogBoxManager.CloseAll();
        UIManager.instance.ChangeScreen(UIScreenType.HireStaffScreen);
    }
}

/// <summary>Lists what the factory's staff are working on, and how many of them on each task.</summary>
public static class CurrentStaffTasks
{
    /// <summary>
    /// The maximum number of tasks that staff can have at once: both
    /// drivers, a project, one part of each type, and the team's own engine.
    /// </summary>
    public const int MaxTasks = 7;

    /// <summary>
    /// A comparison of null with 0 is false, so tasks without a staff number drop out together with
    /// those that have 0, and Value can't fail afterwards. Of (A, null), (B, 0) and (C, 3), only
    /// (C, 3) remains.
    /// </summary>
    public static IEnumerable<(string What, int People)> GetTasks() =>
        GetPossibleTasks().Where(static entry => entry.People > 0)
            .Select(static entry => (entry.What, entry.People!.Value));

    /// <summary>
    /// Yields candidates in the order in which the dialog lists them. A null number means that the
    /// task doesn't exist at the moment or has no staff figure; GetTasks removes it.
    /// </summary>
    private static IEnumerable<(string What, int? People)> GetPossibleTasks()
    {
        var game = Game.instance;
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (game.player.team.GetCar(car).driver is { } driver)
                yield return (driver.name, driver.contractDetails?.Staff);
        if (game.headquarters.projects.GetProjectInProgress() is { } project)
            yield return (ProjectsManager.GetProject(project.ProjectID)?.name ?? "", project.StaffAllocated);
        // Each part type adds one candidate. If a type is added before Count, MaxTasks has to grow
        // too, or the dialog cuts off the last task when all of them are staffed.
        for (var part = PartType.Brakes; part < PartType.Count; part++)
            yield return (CarPartInfo.NameOf(part), game.partsManager.GetBuildingPart(part)?.StaffAllocated);
        yield return (Texts.OwnEngine, game.userDataManager.customEngine?.Data.Building?.Staff);
    }
}

public class UIAssignedStaffEntry : UIElement
{
    public Label assignedTo, amount;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 30;
        ui.Row(row =>
        {
            row.TextLine(out assignedTo).Grow();
            row.Name(out amount);
        }).Fill();
    }

    public void Setup(string taskName, int staffCount)
    {
        assignedTo.SetLocalisedText(taskName);
        GameUtility.SetOptionalTextIntValue(amount, staffCount);
    }
}
