using Career;
using SkiaSharp;

/// <summary>A badge, a motto or a colour for the team's engine, sold for tournament tokens.</summary>
public class CosmeticWidget : UIElement
{
    public LogoGraphic iconImage;
    public Label kindText, mottoText, unlockTierLabel;
    public Graphic colorImage;
    public CarPartView engineImage;
    public UIPurchaseButton purchaseButton;
    public Button useButton;
    public Node ownedObject, refreshingObject, lockedObject;

    private CosmeticType mCosmeticType;
    private int mCosmeticCost, mItemID;
    private string mCosmeticID = "";
    private bool mIsEngineColour;
    private Action mOnBought = () => { };

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(176, 216);
        ui.Node.Add<UIElementBackground>();
        ui.Put<PanelGradientBackground>("Sky", out var sky).Fill(0, 0, 0, 88);
        sky.Kind = PanelGradientKind.Dusk;
        sky.Head = true;
        ui.Box(picture =>
        {
            picture.Put("Logo", out iconImage).Centre(88, 88);
            picture.Text(out mottoText, "", TextStyles.NameLarge, alignment: Align.Centre).Fill(14, 12, 14, 12);
            mottoText.Wrap = true;
            mottoText.MaxLines = 4;
            picture.Put("Colour", out colorImage).AlongBottom(8, 6, 20, 20);
            picture.Add(out engineImage).Fill(8, 8, 8, 18);
        }).Fill(0, 0, 0, 88);
        colorImage.Painter = (canvas, rect) => canvas.Fill(rect, Colour, 4);
        engineImage.Yaw = 46;
        engineImage.ShouldDrawOnlyOnce = true;
        ui.Name(out kindText).AlongBottom(22, 60, 12, 12).ShrinkToFit(12);
        ui.Add(out purchaseButton).AlongBottom(44, 10, 10, 10);
        ui.Button(out useButton, Texts.Use, "check").AlongBottom(44, 10, 10, 10).GetNode(out ownedObject);
        useButton.Clicked.AddPermanent(OnUseButton);
        LayoutUnavailableReason("clock", out var restockingNotice).GetNode(out refreshingObject);
        restockingNotice.SetLocalisedText(Texts.ShelvesBeingFilled);
        LayoutUnavailableReason("lock", out unlockTierLabel).GetNode(out lockedObject);

        PlacedElement LayoutUnavailableReason(string iconName, out Label text) => ui.Row(row =>
        {
            row.Icon(iconName, 16, TextColour.Soft);
            row.Text(out _, "", TextStyles.NameSmall, TextColour.Soft).ShrinkToFit(11);
        }, 8, Align.Centre).AlongBottom(44, 10, 10, 10).GetLabel(out text);
    }

    private SKColor Colour => CustomEngineManager.GetColour(int.TryParse(mCosmeticID, out var colour) ? colour : 0);

    private bool IsOwned => mIsEngineColour
        ? Game.instance.userDataManager.customEngine?.Colours.Contains(int.Parse(mCosmeticID)) == true
        : Game.instance.userDataManager.IsCosmeticOwned(mCosmeticType, mCosmeticID);

    /// <summary>Offers a badge or a motto.</summary>
    /// <param name="onBought">
    /// Runs after the purchase, so that the page can update the other
    /// offers: the player may have too few tokens for them now.
    /// </param>
    public void Setup(CosmeticType type, int cosmeticID, int cosmeticCost, Action onBought)
    {
        mCosmeticType = type;
        mIsEngineColour = false;
        if (type == CosmeticType.logo)
            iconImage.Look = CosmeticLooks.Logo(type, $"{cosmeticID}");
        else
            mottoText.SetLocalisedText(Game.instance.player.profileManager?.GetDataForItem(type, $"{cosmeticID}")
                ?? "");
        Fill(type == CosmeticType.logo ? Texts.TeamBadge : Texts.Motto, cosmeticID, cosmeticCost, onBought);
    }

    /// <param name="itemID">The ID under which the shop sells the colour.</param>
    /// <param name="cosmeticID">The ID of the colour itself.</param>
    public void SetupAsCustomEngineColor(int itemID, int cosmeticID, int cosmeticCost, Action onBought)
    {
        mItemID = itemID;
        mIsEngineColour = true;
        Fill(Texts.EngineColourOffer, cosmeticID, cosmeticCost, onBought);
        engineImage.Show(PartOrTrophy.Engine, Colour, Colour, EngineLooks.GetLook(new CustomEngine()).ShapeNumber);
        colorImage.Repaint();
    }

    private void Fill(string kind, int id, int cost, Action onBought)
    {
        mCosmeticID = $"{id}";
        mCosmeticCost = cost;
        mOnBought = onBought;
        kindText.SetLocalisedText(kind);
        iconImage.SetActive(!mIsEngineColour && mCosmeticType == CosmeticType.logo);
        mottoText.SetActive(!mIsEngineColour && mCosmeticType == CosmeticType.motto);
        GameUtility.SetActive([colorImage.Node, engineImage.Node], mIsEngineColour);
        // Sets the name that the player sees when he confirms the
        // purchase. For a motto, this name includes the motto's text.
        var offerName = mottoText.Node.IsSelfActive
            ? Localisation.Pair(Localisation.Localise(kind), mottoText.Text)
            : kind;
        purchaseButton.Setup(new Transaction { title = Texts.Buy, itemName = offerName, tournamentTokens = cost },
            CreatePurchaseAction(), false);
        purchaseButton.title.SetActive(false);
        refreshingObject.SetActive(false);
        RefreshInteractiveState();
    }

    /// <summary>
    /// Shows a notice instead of the offer, because the offer has ended and the next one hasn't arrived yet.
    /// </summary>
    public void SetRefreshingState()
    {
        GameUtility.SetActive([purchaseButton.Node, ownedObject, lockedObject], false);
        refreshingObject.SetActive(true);
    }

    public void RefreshInteractiveState()
    {
        if (refreshingObject.Active) return;
        ownedObject.SetActive(IsOwned);
        // Locks engine colours until the player reaches the top tier, because teams only build their own engine there.
        lockedObject.SetActive(!IsOwned && mIsEngineColour && !Game.instance.playerRank.IsInEndGame());
        unlockTierLabel.SetLocalisedText(Texts.HomeOpensInTier, Game.instance.seriesManager.series.Count);
        purchaseButton.SetActive(!IsOwned && !lockedObject.IsSelfActive);
        purchaseButton.SetInteractable(!Game.instance.raceQueueManager.isInQueue
            && Game.instance.financeManager.tournamentTokens >= mCosmeticCost);
    }

    /// <summary>
    /// Opens the dialog for engine colours or, for a badge or motto, the team's profile with this item selected.
    /// </summary>
    private void OnUseButton()
    {
        if (mIsEngineColour)
            UIManager.instance.dialogBoxManager.GetDialog<CustomEngineColourDialogBox>()?.Show();
        else
            EditProfileScreen.OpenAtTab(mCosmeticType, mCosmeticID);
    }

    /// <summary>
    /// Returns an action that buys the current offer, even if the shop shows
    /// another one by the time that the player has confirmed the price.
    /// </summary>
    private Action CreatePurchaseAction()
    {
        if (mIsEngineColour)
        {
            var colour = new CustomEnginePurchaseColourRequest { CosmeticID = mItemID };
            return () => BackendClient.Send(server => server.CustomEngine_PurchaseColour(colour), result =>
            {
                BackendClient.Pay(CurrencyType.TournamentTokens, result.TT,
                    TallyhornManager.VCPurchaseEvent.EngineColor);
                if (Game.instance.userDataManager.customEngine is { } engine && !engine.Colours.Contains(result.CID))
                {
                    engine.Colours.Add(result.CID);
                    engine.Colours.Sort();
                }
                OnBought();
            }, blocksInput: true);
        }
        var purchaseRequest = new RequestPurchaseCosmetic
            { cosmeticType = (int)mCosmeticType, cosmeticID = mCosmeticID, cosmeticCost = mCosmeticCost };
        return () => BackendClient.Send(server => server.Cosmetics_PurchaseCosmetic(purchaseRequest), result =>
        {
            BackendClient.Pay(CurrencyType.TournamentTokens, result.TT, TallyhornManager.VCPurchaseEvent.CarCosmetic);
            if (!Game.instance.userDataManager.IsCosmeticOwned((CosmeticType)result.CT, result.ID))
                Game.instance.userDataManager.LocalAddCosmeticOwned((CosmeticType)result.CT, result.ID);
            OnBought();
        }, blocksInput: true);
    }

    private void OnBought()
    {
        AudioManager.instance.rewardingJingle.Play();
        RefreshInteractiveState();
        mOnBought();
    }
}
