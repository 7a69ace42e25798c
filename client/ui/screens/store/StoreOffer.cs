using Career;
using SkiaSharp;

/// <summary>Something on the shelves as the page shows it: what it is, what is in it, and what pressing its button does.</summary>
public class StoreOffer
{
    public string Title = "", Text = "";
    public string Icon = "cash", Verb = Texts.Buy;
    public SKColor Colour = Theme.Good;
    public int Amount = 1;
    public bool Crate, Owned;

    /// <summary>Costs nothing and lies ready.</summary>
    public bool Waits;

    /// <summary>What he who learns by it would have then, how much of that is new, and what his next level takes.</summary>
    public (int Total, int Gain, int Most)? Progress;

    /// <summary>The button waits until the player has raced, or has used up some of what he has.</summary>
    public bool Closed;
    public LiveryPropertiesEntry? Car;
    public BundlePlace Place;

    /// <summary>Shown itself where it is the first thing in it.</summary>
    public (CosmeticType Type, string Id)? Cosmetic;
    public List<(string Icon, SKColor Colour, string Text)> Contents = [];

    /// <summary>Whom it teaches.</summary>
    public DriverFace? Driver;

    /// <summary>None where the button only leads on.</summary>
    public Transaction? Price;
    public Action Press = () => { };

    /// <summary>When it goes. Some do so without a clock.</summary>
    public DateTime? Ends;
    public bool HasClock = true;

    /// <summary>When it costs as much as ever again.</summary>
    public DateTime? SaleEnds;

    /// <summary>On its plate: what speaks for it.</summary>
    public string? Mark;

    /// <summary>Lets the cars of the bundle be looked at first.</summary>
    public Action? Look;

    /// <summary>Leads to where the player puts on what he has of it.</summary>
    public Action? Use;

    public bool IsOver => !Owned && Ends <= Services.Current.Clock.UtcNow;
    public bool IsSaleOver => SaleEnds <= Services.Current.Clock.UtcNow;

    /// <summary>The first thing in it is on its picture.</summary>
    /// <param name="amount">Of a currency: from a hundred on a pile lies there.</param>
    protected void Take(RewardFace face, int amount = 0)
    {
        if (Contents.TrueForAll(content => content.Icon == "paint")) (Icon, Colour, Amount) = (face.Sign, face.Colour, face.Amount);
        Contents.Add((amount < 100 ? face.Sign : face.Sign switch { "cash" => "cashes", "token" => "tokens", var sign => sign }, face.Colour, face.Value));
    }

    public void ShowCosmetic(CosmeticDetailsItem item)
    {
        item.SetActive(Cosmetic != null && Car == null);
        if (Cosmetic is var (type, id) && Car == null) item.Setup(id, type);
    }
}
