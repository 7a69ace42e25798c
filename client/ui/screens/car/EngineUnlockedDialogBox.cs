using Career;

/// <summary>
/// Shows the engines that a new series has unlocked, one after the
/// other. The last of several has a button to the engines' page.
/// </summary>
public class EngineUnlockedDialogBox : UIDialogBox
{
    public UIEngineSelectionWidget upgradeEngineWidget;
    public Button gotoEngineScreenButton;
    private List<EngineBalanceData> mUnlockedEngines = [];
    private int mIndex;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Title(Texts.NewEngine, isCentred: true);
        dialog.Content.Add(out upgradeEngineWidget);
        upgradeEngineWidget.Node.Rect.Height = 396;
        dialog.Panel.Text(out _, Texts.EngineToFit, TextStyles.Text, TextColour.Bone, Align.Centre)
            .AlongBottom(24, 72, 24, 24).ShrinkToFit(12);
        dialog.Buttons(buttons =>
        {
            gotoEngineScreenButton = buttons.Second(Texts.ShowEngines).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Continue).GetFirstButton();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        gotoEngineScreenButton.Clicked.AddPermanent(OnGotoEngineScreen);
    }

    /// <returns>Whether the series has new engines.</returns>
    public bool Show() => Show(Game.instance.player.playerChampionshipData.currentSeriesID);

    public bool Show(int series)
    {
        mUnlockedEngines =
        [
            .. Game.instance.balanceDataManager.GetAllEngineBalanceData()
                .Where(engine => !engine.Removed && engine.UnlockSeries == series)
        ];
        mIndex = 0;
        if (mUnlockedEngines.Count == 0) return false;
        AudioManager.instance.rewardingJingle.Play();
        ShowEngine();
        Open();
        return true;
    }

    private void ShowEngine()
    {
        var engine = mUnlockedEngines[mIndex++];
        gotoEngineScreenButton.SetActive(mIndex > 1 && mIndex == mUnlockedEngines.Count);
        if (Game.instance.inventoryManager.GetEngineCard(engine.ID) is { } owned)
            upgradeEngineWidget.Setup(owned, "", true, () => { });
        else
            upgradeEngineWidget.Setup(engine);
        upgradeEngineWidget.ShowCardWithoutButtons();
    }

    public override void OnContinueButton()
    {
        if (mIndex == mUnlockedEngines.Count)
        {
            Hide();
            return;
        }
        // Hide the dialog and show it again, so that the next engine appears with the same animation as the first.
        Node.SetActive(false);
        ShowEngine();
        Node.SetActive(true);
    }

    private void OnGotoEngineScreen()
    {
        EngineSelectionScreen.OpenAndScrollToEngine(mUnlockedEngines[mIndex - 1]);
        Hide();
    }
}
