using SkiaSharp;

/// <summary>
/// What the shop's cards and its large offer have in common: the picture,
/// how long the offer stays, and whether the player has bought it.
/// </summary>
public abstract class StoreOfferWidget : UIElement
{
    public CarViewImage carRender;
    public CosmeticDetailsItem cosmetic;
    public StoreScreenDriverPortrait driver;
    public UIPurchaseButton purchaseButton;
    public Button viewButton;
    public Label ownedText;
    public UITextCountdown timer, saleTimer;
    public StoreScreenDriverXPPreview progress;
    public Node timerObject, saleTimerObject, ownedObject;

    public StoreOffer offer { get; private set; } = new();

    /// <param name="use">
    /// The button that opens the offer's page or, after the
    /// purchase, the page where the player uses what he has bought.
    /// </param>
    protected void ConnectButtons(Button use)
    {
        use.Clicked.AddPermanent(() => (offer.OpenPageToUseOwnedItem ?? offer.OnPress)());
        viewButton.Clicked.AddPermanent(() => offer.OnPreview?.Invoke());
    }

    protected void Show(StoreOffer newOffer, PrizePicture picture, Button use)
    {
        offer = newOffer;
        picture.Icon = offer.Car != null ? "" : offer.Icon;
        picture.Colour = offer.Colour;
        picture.Amount = offer.Amount;
        picture.HasCrate = offer.ShouldShowGoodsInCrate && offer.Car == null;
        picture.Scenery = offer.Background;
        carRender.SetActive(offer.Car != null);
        carRender.Setup(offer.Car);
        offer.ShowCosmetic(cosmetic);
        driver.Setup(offer.Driver);
        progress.Setup(offer.DriverExperienceAfterPurchase);
        if (offer.EndTime is { } end) timer.Set(end, UITextCountdown.TextUpdateRate.Seconds);
        saleTimerObject.SetActive(offer.SaleEndTime != null);
        if (offer.SaleEndTime is { } saleEndTime) saleTimer.Set(saleEndTime, UITextCountdown.TextUpdateRate.Seconds);
        ownedObject.SetActive(offer.Owned);
        ownedText.SetLocalisedText(offer.EndTime != null ? Texts.BackTomorrow : Texts.Yours);
        use.Label.SetLocalisedText(offer.OpenPageToUseOwnedItem != null ? Texts.Use : offer.ButtonText);
        use.Interactable = !offer.Closed;
        purchaseButton.SetActive(offer.Price != null);
    }

    protected void SetupPurchaseButton(Transaction price)
    {
        // Remembers the current offer, because the button may have
        // another one by the time that the player confirms the price.
        var offerToBuy = offer;
        purchaseButton.Setup(price, () => offerToBuy.OnPress(), false);
        purchaseButton.SetInteractable(offer is { Owned: false, Closed: false }
            && !Game.instance.raceQueueManager.isInQueue);
    }
}

/// <summary>A card in the shop. It turns pale once the player has what it offers.</summary>
public class StoreScreenItem : StoreOfferWidget
{
    public ShopItemCard card;
    public Button openOrUseButton;
    public NotificationBadge collectBadge;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(224, 270);
        ui.Add(out card).Fill();
        card.button.SetActive(false);
        // Places the car on the ground that the card's picture shows, however tall the card is.
        ui.Add(out carRender).Anchor(0, .23f, 1, .23f, 116, 120, 10, 10);
        ui.Add(out cosmetic).Fill(0, 16, 0, 116);
        ui.Add(out driver).Fill(0, 0, 0, 116);
        LayoutCountdown(ui, Align.End).GetComponent(out timer).Right(8, 8, 140, 24).GetNode(out timerObject);
        LayoutCountdown(ui, Align.Start).GetComponent(out saleTimer).GetNode(out saleTimerObject);
        ui.Add(out progress).AlongBottom(20, 120, 16, 12);
        ui.Add(out purchaseButton).AlongBottom(44, 12, 12, 12);
        ui.Button(out openOrUseButton, Texts.HaveALook).AlongBottom(44, 12, 12, 12);
        new UIBuilder(openOrUseButton.Node).Badge(out collectBadge).IgnoreLayout().Right(-6, -6, 20, 20);
        ui.Row(row =>
        {
            row.Icon("check", 16, TextColour.Good);
            row.Text(out ownedText, Texts.Yours, TextStyles.NameSmall);
        }, 6).AlongBottom(18, 64, 16, 12).GetNode(out ownedObject);
        ui.IconButton(out viewButton, "eye", 36).Right(8, 8, 36, 36);
        ConnectButtons(openOrUseButton);
    }

    /// <summary>Lays out the countdown with a dark background, because some pictures are light at the top.</summary>
    private static PlacedElement LayoutCountdown(UIBuilder ui, Align side) => ui.Row(corner => corner.Row(row =>
    {
        row.Icon("clock", 14, TextColour.Soft);
        row.Text(out _, "", TextStyles.NameSmall).With<UITextCountdown>();
    }, 6).Pad(8, 0, 8, 0).Height(24).On(Surface.SunkenArea), 0, side);

    public void Setup(StoreOffer newOffer)
    {
        Show(newOffer, card.picture, openOrUseButton);
        card.Setup(offer.Title, offer.Owned ? "" : offer.Text, "", offer.Mark);
        card.title.Color = offer.Owned ? Theme.SoftTextColour : Theme.Bone;
        carRender.Color = card.picture.Color = SKColors.White.Alpha(offer.Owned ? .4f : 1);
        // Hides the offer's remaining time if a button needs its space. This
        // is the preview button or, after the purchase, the "Use" button.
        timerObject.SetActive(offer is { EndTime: not null, HasCountdown: true, OnPreview: null } and not
            { Owned: true, OpenPageToUseOwnedItem: not null });
        openOrUseButton.SetActive(offer.Owned ? offer.OpenPageToUseOwnedItem != null : offer.Price == null);
        collectBadge.Waiting = offer.CanBeCollected;
        // Moves the "Use" button to the top after the purchase, because
        // the price that the player has paid stays at the bottom.
        if (offer.Owned)
            new PlacedElement(openOrUseButton.Node).Right(8, offer.Mark == null ? 8 : 40, 112, 36);
        else
            new PlacedElement(openOrUseButton.Node).AlongBottom(44, 12, 12, 12);
        viewButton.SetActive(offer.OnPreview != null && !offer.Owned);
        saleTimerObject.Rect.PlaceTopLeft(8, offer.Mark == null ? 8 : 40, 140, 24);
        if (offer.Price == null) return;
        SetupPurchaseButton(offer.Price);
        purchaseButton.title.SetActive(false);
    }
}

/// <summary>
/// The large first offer of a tab, half as wide as the page: its picture, its contents, and its remaining time.
/// </summary>
public class StoreScreenMainOffer : StoreOfferWidget
{
    private const int Max = 6;

    public Label title, text, carOnlyForLooksLabel, discountLabel;
    public PanelGradientBackground sky;
    public PrizePicture picture;
    public Node discountBadge;
    public StoreScreenSubItem[] contents;
    public Button mainButton;

    private Node _contentsGrid = null!, _countdownRow = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Sky", out sky).Fill(0, 0, 0, 280);
        sky.Kind = PanelGradientKind.Dusk;
        sky.Head = true;
        ui.Put("Picture", out picture).Fill(0, 0, 0, 236);
        ui.Add(out carRender).Fill(16, 110, 16, 216);
        ui.Add(out cosmetic).Fill(16, 110, 16, 236);
        ui.Add(out driver).Fill(0, 92, 0, 88);
        driver.ratingAndLevelBox.Rect.PlaceTopLeft(24, 12, 90, 60);
        ui.Title(out title).AlongTop(40, 20, 24, 72).ShrinkToFit(24);
        ui.TextLine(out text, "", TextColour.Bone).AlongTop(23, 60, 24, 24);
        ui.Row(countdownRow =>
        {
            countdownRow.Tag(out discountLabel).Height(24).GetNode(out discountBadge);
            LayoutCountdown(countdownRow).GetComponent(out saleTimer).GetNode(out saleTimerObject);
            LayoutCountdown(countdownRow).GetComponent(out timer).GetNode(out timerObject);
        }, 12).GetNode(out _countdownRow);
        ui.Add(out progress).AlongBottom(20, 98, 24, 24);
        ui.Grid(grid => contents = grid.AddMany<StoreScreenSubItem>(Max), 226, 30, 2, 8).GetNode(out _contentsGrid);
        ui.TextLine(out carOnlyForLooksLabel).AlongBottom(23, 88, 24, 24);
        ui.Row(row =>
        {
            row.Icon("check", 18, TextColour.Good);
            row.Name(out ownedText);
        }).AlongBottom(23, 80, 24, 24).GetNode(out ownedObject);
        ui.Add(out UIPrimaryPurchaseButton buy).AlongBottom(56, 16, 16, 6);
        purchaseButton = buy;
        ui.MainButton(out mainButton, Texts.HaveALook).AlongBottom(56, 16, 16, 6);
        ui.IconButton(out viewButton, "eye", 48).Right(16, 16, 48, 48);
        ConnectButtons(mainButton);
    }

    private static PlacedElement LayoutCountdown(UIBuilder countdownRow) => countdownRow.Row(clockRow =>
    {
        clockRow.Icon("clock", 18);
        clockRow.Text(out _, "", TextStyles.SlantedNameMedium).With<UITextCountdown>();
    });

    public void Setup(StoreOffer newOffer)
    {
        Show(newOffer, picture, mainButton);
        title.SetLocalisedText(offer.Title);
        // Shows no list if the title already names the only item. Next to a list, hides
        // a description that consists of icons, because the list shows the same icons.
        var listedItemCount = offer.Contents is [var singleItem] && offer.Title.Contains(singleItem.Text)
            ? 0
            : Math.Min(offer.Contents.Count, Max);
        text.SetLocalisedText(listedItemCount > 0 && offer.Text.StartsWith('<') ? "" : offer.Text);
        new PlacedElement(_countdownRow).At(24, text.Text.Length > 0 ? 95 : 64, 300, 24);
        carOnlyForLooksLabel.SetLocalisedText(offer.Car != null && !offer.Owned ? Texts.OnlyForLooks : "");
        sky.SetActive(offer.Car != null && offer.Background == ShopBundleScenery.None);
        picture.SetActive(!sky.Node.IsSelfActive);
        timerObject.SetActive(offer is { EndTime: not null, HasCountdown: true });
        discountBadge.SetActive(offer.Mark != null);
        discountLabel.SetLocalisedText(offer.Mark ?? "");
        for (var i = 0; i < Max; i++)
        {
            contents[i].SetActive(i < listedItemCount);
            if (i < listedItemCount) contents[i].Setup(offer.Contents[i]);
        }
        LayoutPictureAndContents((listedItemCount + 1) / 2, offer.Car != null, offer.Owned);
        viewButton.SetActive(offer.OnPreview != null);
        mainButton.SetActive(offer.Price == null || offer.OpenPageToUseOwnedItem != null);
        new PlacedElement(purchaseButton.Node).AlongBottom(56, 16, 16, offer.OpenPageToUseOwnedItem != null ? 264 : 6);
        new PlacedElement(mainButton.Node).AlongBottom(56, 16, offer.Price != null ? 264 : 16, 6);
        if (offer.Price != null)
            SetupPurchaseButton(new Transaction(offer.Price, true)
            {
                title = offer.ButtonText,
                itemName = offer.Price.itemName.Length > 0 ? offer.Price.itemName : offer.Title
            });
    }

    /// <summary>
    /// Gives the picture all the height that the list of contents doesn't need. If the offer is a car or
    /// the player already owns it, the picture is one line shorter, to make room for a text that says so.
    /// </summary>
    private void LayoutPictureAndContents(int lineCount, bool car, bool owned)
    {
        const float lineHeight = 38, button = 88;
        var contentsBottom = car || owned ? 120 : button + 16;
        new PlacedElement(_contentsGrid).AlongBottom(lineHeight * Math.Max(lineCount, 1) - 8, contentsBottom, 24, 24);
        var unusedListHeight = car ? lineHeight * (Max / 2 - lineCount) : 0;
        var pictureBottom = car ? 236 - unusedListHeight
            : lineCount == 0 && !owned ? button
            : contentsBottom + lineHeight * lineCount;
        sky.Node.Rect.Fill(0, 0, 0, 280 - unusedListHeight);
        carRender.Node.Rect.Fill(16, sky.Node.IsSelfActive ? 110 + unusedListHeight : 110, 16, 216 - unusedListHeight);
        picture.Node.Rect.Fill(0, 0, 0, pictureBottom);
        cosmetic.Node.Rect.Fill(16, 110, 16, pictureBottom);
    }
}

/// <summary>The driver who would gain experience: his face, his rating and his level.</summary>
public sealed class StoreScreenDriverPortrait : UIElement
{
    public Portrait portrait;
    public Label rating, level;
    public Node ratingAndLevelBox;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Portrait", out portrait).Fill(0, 8, 0, 0);
        portrait.Crop = Crop.UncroppedBust;
        ui.Put<Graphic>("Fade", out var fade).AlongBottom(46);
        fade.CatchesTouches = false;
        fade.Painter = static (canvas, rect) =>
            canvas.Fill(rect, ShapeUtility.Down(rect, Theme.DarkNavy.Alpha(0), Theme.DarkNavy));
        ui.Box(box =>
        {
            box.Title(out rating).AlongTop(40);
            box.Small(out level, "", TextColour.Bone).AlongTop(18, 40);
        }).At(16, 12, 90, 60).GetNode(out ratingAndLevelBox);
    }

    public void Setup(DriverCardData? data)
    {
        Node.SetActive(data != null);
        if (data == null) return;
        portrait.Look = data.Portrait;
        GameUtility.SetOptionalTextIntValue(rating, data.Rating);
        level.SetLocalisedText(Texts.Level, data.Level);
    }
}

/// <summary>The experience that a driver would have after the purchase, and how much his next level takes.</summary>
public sealed class StoreScreenDriverXPPreview : UIElement
{
    public ValueBar bar;
    public Label total;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Bar(out bar).Grow();
        row.Text(out total, "", TextStyles.NameSmall);
    }).Fill();

    public void Setup((int Total, int Gain, int Most)? progress)
    {
        Node.SetActive(progress != null);
        if (progress is not var (totalXp, gainedXp, max)) return;
        bar.Value = totalXp / (float)max;
        bar.RecentChange = gainedXp / (float)max;
        total.Text = $"{totalXp:N0}/{max:N0}";
    }
}

/// <summary>One line in the list of a bundle's contents.</summary>
public class StoreScreenSubItem : UIElement
{
    public Icon icon;
    public Label amount;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.Icon(out icon, "", 24);
        row.Name(out amount).ShrinkToFit(14).Grow();
    }, 16).Fill();

    public void Setup((string Icon, SKColor Colour, string Text) content)
    {
        icon.Name = content.Icon;
        icon.Color = content.Colour;
        amount.Text = content.Text;
    }
}
