using Career;

/// <summary>
/// Shows what the player has just bought or won. When he continues,
/// an animation adds currencies and materials to his balances.
/// </summary>
public class PurchaseCompleteDialogBox : UIDialogBox
{
    public Label itemName;
    public PurchaseCompleteItem mainItem;
    public PurchaseCompleteItem[] contents;
    public Button useButton;
    public Node row;

    private Payout mPayout = new();
    private Action? mOnClosed;
    private bool mHasPoppedParticles;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(560, Height, dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        dialog.Panel.Put<PanelGradientBackground>("Sky", out var sky).AlongTop(300).Node.MoveToBack();
        sky.Kind = PanelGradientKind.Reward;
        sky.Head = true;
        sky.FadeHeight = 150;
        dialog.Panel.Add(out mainItem).AlongTop(224, 28, 56, 56).IgnoreLayout();
        dialog.Content.Space(228);
        dialog.Title(out itemName, isCentred: true);
        itemName.IsPlainText = true;
        dialog.Content.Row(row => contents = row.AddMany<PurchaseCompleteItem>(Max), 8, Align.Centre).Height(96)
            .GetNode(out row);
        dialog.Buttons(buttons =>
        {
            useButton = buttons.Second(Texts.Use).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Collect).Grow().GetFirstButton();
        });
        useButton.Clicked.AddPermanent(OnUseButton);
        backButtons = [];
    });

    private const int Max = 6;
    private const float Height = 524, HeightWithOneItem = 448;

    /// <param name="name">
    /// The title, as a text key or as a text. If it is empty, the dialog
    /// shows the name of the first item that the player has received.
    /// </param>
    public void Show(Payout payout, string name = "", Action? then = null)
    {
        mPayout = payout;
        mOnClosed = then;
        mHasPoppedParticles = false;
        var receivedRewards = RewardLooks.GetLook(payout).ToList();
        mainItem.SetActive(receivedRewards.Count > 0);
        if (receivedRewards.Count > 0) mainItem.Setup(receivedRewards[0].Face);
        if (name.Length > 0)
            itemName.SetLocalisedText(name);
        else
            itemName.Text = receivedRewards.Count > 0 ? receivedRewards[0].Name : "";
        row.SetActive(receivedRewards.Count > 1);
        mainItem.Node.Parent!.Rect.Height = receivedRewards.Count > 1 ? Height : HeightWithOneItem;
        for (var i = 0; i < contents.Length; i++)
        {
            contents[i].SetActive(receivedRewards.Count > 1 && i + 1 < receivedRewards.Count);
            if (i + 1 < receivedRewards.Count) contents[i].Setup(receivedRewards[i + 1].Face);
        }
        useButton.SetActive(then == null && payout.Cosmetics.Count > 0 && payout.GainedVehicleIDs.Count == 0);
        continueButtonInteractable = true;
        Open();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Purchase_Complete);
    }

    public override void OnContinueButton()
    {
        if (mHasPoppedParticles) return;
        mHasPoppedParticles = true;
        continueButtonInteractable = false;
        mPayout.FlyToWallet(mainItem.Node.Parent!, HideAndContinue);
    }

    private void OnUseButton()
    {
        // Opens the livery that the player previewed before the purchase, if
        // it is in the pack that he has bought; otherwise, the first item.
        var previewedItem = (CosmeticType.livery, $"{LiveryScreen.previewedLivery?.ID}");
        var (type, id) = mPayout.Cosmetics.Contains(previewedItem) ? previewedItem : mPayout.Cosmetics[0];
        mOnClosed = () =>
        {
            if (type != CosmeticType.livery)
                EditProfileScreen.OpenAtTab(type, id);
            else if (CarRenderManager.instance.GetLivery(int.Parse(id)) is { } livery)
                LiveryScreen.OpenWithLivery(livery);
        };
        OnContinueButton();
    }

    public override void OnBackButton() => OnContinueButton();

    /// <summary>
    /// The back key presses the button that collects the items, because there is no other way to close the dialog.
    /// </summary>
    protected override Button? backKeyButton => continueButton;

    private void HideAndContinue()
    {
        // Does nothing if the dialog was closed during the animation, for example because another page has opened.
        if (!IsActive()) return;
        Hide();
        UIManager.instance.RefreshCurrentPage();
        (var then, mOnClosed) = (mOnClosed, null);
        then?.Invoke();
    }
}

/// <summary>One of the items that the player has received.</summary>
public class PurchaseCompleteItem : UIElement
{
    public RewardCell cell;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(76, 96);
        ui.Add(out cell).Fill();
    }

    public void Setup(RewardLook rewardLook) => cell.Setup(rewardLook, RewardState.NotReached);
}
