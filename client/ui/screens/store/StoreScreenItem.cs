using SkiaSharp;

/// <summary>
/// What the shop's cards and its large offer have in common: the picture,
/// how long the offer stays, and whether the player has bought it.
/// </summary>
public abstract class StoreScreenOffer : UIElement
{
    public CarViewImage carRender;
    public CosmeticDetailsItem cosmetic;
    public StoreScreenDriver driver;
    public UIPurchaseButton purchaseButton;
    public Button viewButton;
    public Label ownedText;
    public UITextCountdown timer, saleTimer;
    public StoreScreenProgress progress;
    public Node timerObject, saleTimerObject, ownedObject;

    public StoreOffer offer { get; private set; } = new();

    /// <param name="use">The button that opens the offer's page or, after the purchase, the page where the player uses what he has bought.</param>
    protected void Wire(Button use)
    {
        use.Clicked.AddPermanent(() => (offer.Use ?? offer.Press)());
        viewButton.Clicked.AddPermanent(() => offer.Look?.Invoke());
    }

    protected void Show(StoreOffer shown, PrizePicture picture, Button use)
    {
        offer = shown;
        (picture.Icon, picture.Colour, picture.Amount, picture.Crate) = (offer.Car != null ? "" : offer.Icon, offer.Colour, offer.Amount, offer.Crate && offer.Car == null);
        picture.Place = offer.Place;
        carRender.SetActive(offer.Car != null);
        carRender.Setup(offer.Car);
        offer.ShowCosmetic(cosmetic);
        driver.Setup(offer.Driver);
        progress.Setup(offer.Progress);
        if (offer.Ends is { } end) timer.Set(end, UITextCountdown.TextUpdateRate.Seconds);
        saleTimerObject.SetActive(offer.SaleEnds != null);
        if (offer.SaleEnds is { } saleEnd) saleTimer.Set(saleEnd, UITextCountdown.TextUpdateRate.Seconds);
        ownedObject.SetActive(offer.Owned);
        ownedText.SetLocalisedText(offer.Ends != null ? Texts.BackTomorrow : Texts.Yours);
        use.Label.SetLocalisedText(offer.Use != null ? Texts.Use : offer.Verb);
        use.Interactable = !offer.Closed;
        purchaseButton.SetActive(offer.Price != null);
    }

    protected void Sell(Transaction price)
    {
        // Remembers the current offer, because the button may have another one by the time that the player confirms the price.
        var asked = offer;
        purchaseButton.Setup(price, () => asked.Press(), false);
        purchaseButton.SetInteractable(offer is { Owned: false, Closed: false } && !Game.instance.raceQueueManager.isInQueue);
    }
}

/// <summary>A card in the shop. It turns pale once the player has what it offers.</summary>
public class StoreScreenItem : StoreScreenOffer
{
    public ShopCard card;
    public Button lookButton;
    public Badge waits;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(224, 270);
        ui.Add(out card).Fill();
        card.button.SetActive(false);
        // The car stands on the ground of the card's picture, even if the card is as tall as the page.
        ui.Add(out carRender).Share(0, .23f, 1, .23f, 116, 120, 10, 10);
        ui.Add(out cosmetic).Fill(0, 16, 0, 116);
        ui.Add(out driver).Fill(0, 0, 0, 116);
        Clock(ui, Align.End).Part(out timer).Right(8, 8, 140, 24).As(out timerObject);
        Clock(ui, Align.Start).Part(out saleTimer).As(out saleTimerObject);
        ui.Add(out progress).AlongBottom(20, 120, 16, 12);
        ui.Add(out purchaseButton).AlongBottom(44, 12, 12, 12);
        ui.Button(out lookButton, Texts.HaveALook).AlongBottom(44, 12, 12, 12);
        new Ui(lookButton.Node).Badge(out waits).IgnoreLayout().Right(-6, -6, 20, 20);
        ui.Row(row =>
        {
            row.Icon("check", 16, TextColour.Good);
            row.Text(out ownedText, Texts.Yours, TextStyles.NameS);
        }, 6).AlongBottom(18, 64, 16, 12).As(out ownedObject);
        ui.IconButton(out viewButton, "eye", 36).Right(8, 8, 36, 36);
        Wire(lookButton);
    }

    /// <summary>The countdown has a dark background, because some pictures are light at the top.</summary>
    private static Placed Clock(Ui ui, Align side) => ui.Row(corner => corner.Row(clock =>
    {
        clock.Icon("clock", 14, TextColour.Soft);
        clock.Text(out _, "", TextStyles.NameS).With<UITextCountdown>();
    }, 6).Pad(8, 0, 8, 0).Tall(24).On(Surface.Well), 0, side);

    public void Setup(StoreOffer shown)
    {
        Show(shown, card.picture, lookButton);
        card.Setup(offer.Title, offer.Owned ? "" : offer.Text, "", offer.Mark);
        card.title.Color = offer.Owned ? Theme.Bone2 : Theme.Bone;
        carRender.Color = card.picture.Color = SKColors.White.Alpha(offer.Owned ? .4f : 1);
        // The time gives way to the button for a closer look or, after the purchase, to
        // "Use". An offer of the day that has been bought shows when the next one comes.
        timerObject.SetActive(offer is { Ends: not null, HasClock: true, Look: null } and not { Owned: true, Use: not null });
        lookButton.SetActive(offer.Owned ? offer.Use != null : offer.Price == null);
        waits.Waiting = offer.Waits;
        // After the purchase, "Use" is at the top, because the price that the player has paid stays at the bottom.
        if (offer.Owned) new Placed(lookButton.Node).Right(8, offer.Mark == null ? 8 : 40, 112, 36);
        else new Placed(lookButton.Node).AlongBottom(44, 12, 12, 12);
        viewButton.SetActive(offer.Look != null && !offer.Owned);
        saleTimerObject.Rect.TopLeft(8, offer.Mark == null ? 8 : 40, 140, 24);
        if (offer.Price == null) return;
        Sell(offer.Price);
        purchaseButton.title.SetActive(false);
    }
}

/// <summary>The large first offer of a tab, half as wide as the page: its picture, its contents, and its remaining time.</summary>
public class StoreScreenLead : StoreScreenOffer
{
    private const int Max = 6;

    public Label title, text, note, mark;
    public FieldGraphic sky;
    public PrizePicture picture;
    public Node markObject;
    public StoreScreenSubItem[] contents;
    public Button mainButton;

    private Node _things = null!, _terms = null!;

    protected override void Layout(Ui ui)
    {
        ui.Put("Sky", out sky).Fill(0, 0, 0, 280);
        (sky.Kind, sky.Head) = (Field.Dusk, true);
        ui.Put("Picture", out picture).Fill(0, 0, 0, 236);
        ui.Add(out carRender).Fill(16, 110, 16, 216);
        ui.Add(out cosmetic).Fill(16, 110, 16, 236);
        ui.Add(out driver).Fill(0, 92, 0, 88);
        driver.facts.Rect.TopLeft(24, 12, 90, 60);
        ui.Title(out title).AlongTop(40, 20, 24, 72).ShrinkToFit(24);
        ui.TextLine(out text, "", TextColour.Bone).AlongTop(23, 60, 24, 24);
        ui.Row(terms =>
        {
            terms.Plate(out mark).Tall(24).As(out markObject);
            Clock(terms).Part(out saleTimer).As(out saleTimerObject);
            Clock(terms).Part(out timer).As(out timerObject);
        }, 12).As(out _terms);
        ui.Add(out progress).AlongBottom(20, 98, 24, 24);
        ui.Grid(things => contents = things.Many<StoreScreenSubItem>(Max), 226, 30, 2, 8).As(out _things);
        ui.TextLine(out note).AlongBottom(23, 88, 24, 24);
        ui.Row(row =>
        {
            row.Icon("check", 18, TextColour.Good);
            row.Name(out ownedText);
        }).AlongBottom(23, 80, 24, 24).As(out ownedObject);
        ui.Add(out UIMainPurchaseButton buy).AlongBottom(56, 16, 16, 6);
        purchaseButton = buy;
        ui.Main(out mainButton, Texts.HaveALook).AlongBottom(56, 16, 16, 6);
        ui.IconButton(out viewButton, "eye", 48).Right(16, 16, 48, 48);
        Wire(mainButton);
    }

    private static Placed Clock(Ui terms) => terms.Row(clock =>
    {
        clock.Icon("clock", 18);
        clock.Text(out _, "", TextStyles.LiveM).With<UITextCountdown>();
    });

    public void Setup(StoreOffer shown)
    {
        Show(shown, picture, mainButton);
        title.SetLocalisedText(offer.Title);
        // If the title already names the only thing in the offer, it isn't listed again.
        // If things are listed, a text that only repeats their icons is left out.
        var listed = offer.Contents is [var only] && offer.Title.Contains(only.Text) ? 0 : Math.Min(offer.Contents.Count, Max);
        text.SetLocalisedText(listed > 0 && offer.Text.StartsWith('<') ? "" : offer.Text);
        new Placed(_terms).At(24, text.Text.Length > 0 ? 95 : 64, 300, 24);
        note.SetLocalisedText(offer.Car != null && !offer.Owned ? Texts.OnlyForLooks : "");
        sky.SetActive(offer.Car != null && offer.Place == BundlePlace.None);
        picture.SetActive(!sky.Node.ActiveSelf);
        timerObject.SetActive(offer is { Ends: not null, HasClock: true });
        markObject.SetActive(offer.Mark != null);
        mark.SetLocalisedText(offer.Mark ?? "");
        for (var i = 0; i < Max; i++)
        {
            contents[i].SetActive(i < listed);
            if (i < listed) contents[i].Setup(offer.Contents[i]);
        }
        MakeRoom((listed + 1) / 2, offer.Car != null, offer.Owned);
        viewButton.SetActive(offer.Look != null);
        mainButton.SetActive(offer.Price == null || offer.Use != null);
        new Placed(purchaseButton.Node).AlongBottom(56, 16, 16, offer.Use != null ? 264 : 6);
        new Placed(mainButton.Node).AlongBottom(56, 16, offer.Price != null ? 264 : 16, 6);
        if (offer.Price != null) Sell(new Transaction(offer.Price, true) { title = offer.Verb, itemName = offer.Price.itemName.Length > 0 ? offer.Price.itemName : offer.Title });
    }

    /// <summary>
    /// Gives the picture the height that the list of contents leaves free. If the offer is a car or already belongs to the
    /// player, the picture is one line shorter, because a text below it says that the car is only for looks or that he owns it.
    /// </summary>
    private void MakeRoom(int lines, bool car, bool owned)
    {
        const float line = 38, button = 88;
        var bottom = car || owned ? 120 : button + 16;
        new Placed(_things).AlongBottom(line * Math.Max(lines, 1) - 8, bottom, 24, 24);
        var freed = car ? line * (Max / 2 - lines) : 0;
        var below = car ? 236 - freed : lines == 0 && !owned ? button : bottom + line * lines;
        sky.Node.Rect.Fill(0, 0, 0, 280 - freed);
        carRender.Node.Rect.Fill(16, sky.Node.ActiveSelf ? 110 + freed : 110, 16, 216 - freed);
        picture.Node.Rect.Fill(0, 0, 0, below);
        cosmetic.Node.Rect.Fill(16, 110, 16, below);
    }
}

/// <summary>The driver who would gain experience: his face, his rating and his level.</summary>
public sealed class StoreScreenDriver : UIElement
{
    public Portrait portrait;
    public Label rating, level;
    public Node facts;

    protected override void Layout(Ui ui)
    {
        ui.Put("Portrait", out portrait).Fill(0, 8, 0, 0);
        portrait.Crop = Crop.Whole;
        ui.Put<Graphic>("Fade", out var fade).AlongBottom(46);
        fade.CatchesTouches = false;
        fade.Painter = static (canvas, rect) => canvas.Fill(rect, Shapes.Down(rect, Theme.Dark2.Alpha(0), Theme.Dark2));
        ui.Box(words =>
        {
            words.Title(out rating).AlongTop(40);
            words.Small(out level, "", TextColour.Bone).AlongTop(18, 40);
        }).At(16, 12, 90, 60).As(out facts);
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
public sealed class StoreScreenProgress : UIElement
{
    public Bar bar;
    public Label total;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Bar(out bar).Grow();
        row.Text(out total, "", TextStyles.NameS);
    }).Fill();

    public void Setup((int Total, int Gain, int Most)? progress)
    {
        Node.SetActive(progress != null);
        if (progress is not var (all, gain, max)) return;
        (bar.Value, bar.Change) = (all / (float)max, gain / (float)max);
        total.Text = $"{all:N0}/{max:N0}";
    }
}

/// <summary>One line in the list of a bundle's contents.</summary>
public class StoreScreenSubItem : UIElement
{
    public Icon sign;
    public Label amount;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out sign, "", 24);
        row.Name(out amount).ShrinkToFit(14).Grow();
    }, 16).Fill();

    public void Setup((string Icon, SKColor Colour, string Text) content)
    {
        (sign.Name, sign.Color) = (content.Icon, content.Colour);
        amount.Text = content.Text;
    }
}
