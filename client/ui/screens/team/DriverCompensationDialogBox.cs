/// <summary>Tells the player which drivers have ended their careers, and pays him compensation in tokens.</summary>
public class DriverCompensationDialogBox : UIDialogBox
{
    private const int MaxVisibleNames = 12;

    public Label driverNames;
    public UICurrencyPopWidget popWidget;
    private ScrollView mNamesView = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("helmet");
        dialog.Title(Texts.DriversRetiredTitle);
        dialog.Body(Texts.DriversRetiredInfo);
        dialog.Content.ScrollableColumn(out mNamesView, names => names.Body(out driverNames, "", TextColour.Bone));
        dialog.Content.Add(out popWidget).Height(48);
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.Collect).GetFirstButton());
    });

    /// <returns>Whether the dialog has opened. It doesn't if no driver has left or no compensation is due.</returns>
    public bool Show()
    {
        var game = Game.instance;
        if (game.titleDataManager.removedDrivers is not { Count: > 0 } removedDriverGroups
            || RemovedDrivers.CompensationAmount == 0)
            return false;
        Open();
        var names = removedDriverGroups.Where(group => group.GroupId > game.userDataManager.removedDriversVersion)
            .SelectMany(group => group.DriverIds).Select(game.balanceDataManager.GetDriverBalanceData)
            .OfType<Career.DriverBalanceData>().Select(driver => driver.FullName).ToArray();
        driverNames.Text = string.Join("\n", names);
        // Lets the player scroll a long list. Otherwise, the button below it would be outside the window.
        new PlacedElement(mNamesView.Node).Height(Math.Min(names.Length, MaxVisibleNames) * driverNames.Style.Step);
        mNamesView.Offset = default;
        popWidget.Setup(Career.CurrencyType.Tokens, RemovedDrivers.CompensationAmount);
        continueButtonInteractable = true;
        return true;
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        RemovedDrivers.CollectCompensation(() => popWidget.PopParticles(OnParticlesFinished),
            () => continueButtonInteractable = true);
    }

    private void OnParticlesFinished()
    {
        // Does nothing if the dialog was closed meanwhile, for example by the countdown to the player's race.
        if (!IsActive()) return;
        Hide();
        TweetsAboutPlayerTeam.ShowTweet(Career.SourceEnum.Source.DriverRemoved, null);
    }
}
