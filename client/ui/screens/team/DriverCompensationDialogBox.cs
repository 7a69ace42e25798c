/// <summary>Tells which drivers have ended their careers, and pays back what was put into them.</summary>
public class DriverCompensationDialogBox : UIDialogBox
{
    /// <summary>Coins take no longer to the wallet.</summary>
    private const float MostSeconds = 8;

    /// <summary>The wallet is so far behind the amount that runs out.</summary>
    private const float StillCounting = .6f;

    public Label driverNames;
    public UICurrencyPopWidget popWidget;
    private float _closing;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("helmet");
        dialog.Title(Texts.DriversRetiredTitle);
        dialog.Body(Texts.DriversRetiredInfo);
        dialog.Content.Body(out driverNames, "", Ink.Bone);
        dialog.Content.Add(out popWidget).Tall(48);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Collect).Button());
    });

    /// <returns>Whether anybody has left.</returns>
    public bool Show()
    {
        var game = Game.instance;
        if (game.titleDataManager.removedDrivers is not { Count: > 0 } groups || RemovedDrivers.CompensationAmount == 0) return false;
        Open();
        _closing = 0;
        driverNames.Text = string.Join("\n", groups.Where(group => group.GroupId > game.userDataManager.removedDriversVersion)
            .SelectMany(group => group.DriverIds).Select(game.balanceDataManager.GetDriverBalanceData).OfType<Career.DriverBalanceData>().Select(driver => driver.FullName));
        popWidget.Setup(Career.CurrencyType.Tokens, RemovedDrivers.CompensationAmount);
        continueButtonInteractable = true;
        return true;
    }

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        RemovedDrivers.CollectCompensation(() =>
        {
            _closing = MostSeconds;
            popWidget.PopParticles(() => _closing = StillCounting);
        }, () => continueButtonInteractable = true);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (_closing > 0 && (_closing -= Clock.Delta) <= 0) OnParticlesFinished();
    }

    private void OnParticlesFinished()
    {
        _closing = 0;
        Hide();
        TeamNews.About(Career.SourceEnum.Source.DriverRemoved, null);
    }
}
