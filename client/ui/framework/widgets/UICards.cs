using Career;

/// <summary>The countdown to the next race of a tournament, and the way in once it is open.</summary>
public class UITournamentTimer : UIElement
{
    public enum NotifyState { NotSet, Set, Notifying }

    public Node tournamentNotifyObject, tournamentNotifyNotReadyObject;
    [NotBuilt("Set by a bar that has something to hide.")] public Node[]? hideOnShowObjects;
    public Button tournamentNotifyReadyButton;
    public Label tournamentNotifyText;
    private int mLastTournamentSecond = -1;
    private NotifyState _shown = (NotifyState)(-1);

    /// <summary>Where the queue for the tournament stands, and the time left.</summary>
    public static Func<(NotifyState State, TimeSpan Left)> Queue { get; set; } = () => (NotifyState.NotSet, default);

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<HorizontalGroup>();
        ui.Row(row =>
        {
            row.Icon("tournament", 18).Part<Icon>(out var sign);
            sign.Color = CurrencyColours.Of(CurrencyType.TournamentTokens);
            row.Row(wait => wait.Text(out tournamentNotifyText, "", Cut.LiveM)).As(out tournamentNotifyNotReadyObject);
            row.Button(out tournamentNotifyReadyButton, Texts.Continue).Tall(40);
        }).Pad(12, 0, 12, 0).Tall(40).On(Surface.Well).Hidden().As(out tournamentNotifyObject);
    }

    protected override void OnFrame()
    {
        var (state, left) = Queue();
        if (state != _shown)
        {
            _shown = state;
            mLastTournamentSecond = -1;
            tournamentNotifyObject.SetActive(state != NotifyState.NotSet);
            tournamentNotifyNotReadyObject.SetActive(state == NotifyState.Set);
            tournamentNotifyReadyButton.SetActive(state == NotifyState.Notifying);
            GameUtility.SetActive(hideOnShowObjects, state == NotifyState.NotSet);
        }
        if (state != NotifyState.Set || (int)left.TotalSeconds == mLastTournamentSecond) return;
        mLastTournamentSecond = (int)left.TotalSeconds;
        GameUtility.FormatTimeSpan(left, tournamentNotifyText);
    }
}

/// <summary>A reward in money or tokens.</summary>
public class UICurrencyCard : UIElement
{
    public Label currencyName;
    public UICurrencyPopWidget currencyPop;
    public PrizePicture currencyImage;
    public Icon currencyIcon;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(224, 312);
        ui.Node.Add<SurfaceLook>();
        ui.Put("Picture", out currencyImage).Along(200);
        ui.Icon(out currencyIcon, "cash", 24).At(16, 212, 24, 24);
        ui.Heading(out currencyName).At(48, 211, 160, 26);
        ui.Add(out currencyPop).Along(40, 252, 16, 16);
    }

    public void Setup(CurrencyType currency, int amount)
    {
        currencyPop.Setup(currency, amount);
        currencyImage.SetActive(true);
        currencyImage.Colour = currencyIcon.Color = CurrencyColours.Of(currency);
        var (key, icon) = currency switch
        {
            CurrencyType.Money => (Texts.Money, "cash"), CurrencyType.Tokens => (Texts.Tokens, "token"),
            CurrencyType.TournamentTokens => (Texts.TournamentTokens, "tournament"), CurrencyType.InstantResearchTokens => (Texts.InstantResearch, "instant"), _ => ("", ""),
        };
        if (key.Length == 0) return;
        currencyName.Say(key);
        currencyIcon.Name = currencyImage.Icon = icon;
    }

    public void PopParticles()
    {
        currencyPop.PopParticles(null);
        currencyImage.SetActive(false);
    }

    public void UnhideCards() => currencyImage.SetActive(true);
}

/// <summary>A prize for the profile; one that is owned already pays money instead.</summary>
/// <param name="Kind">What it is, by <see cref="CosmeticType"/>.</param>
public sealed record CosmeticItem(int Id, CosmeticType Kind, bool IsDuplicate = false, int Money = 0);

/// <summary>A won logo, livery, banner or motto on a card in the colour of its rarity.</summary>
public class UICosmeticCard : UIElement
{
    public Label itemName, motto;
    public LogoSign border, profileImage;
    public Graphic[] rarityImage;
    public Node duplicateContainer, duplicateCashAnimationContainer;
    public UICurrencyPopWidget currencyWidget;
    public Node[] container;

    /// <summary>What the profile knows about an item: its rarity, picture and words.</summary>
    public static Func<CosmeticItem, (int Rarity, LogoLook Logo, string Words)> Data { get; set; } = _ => default;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(224, 312);
        ui.Node.Add<SurfaceLook>();
        ui.Put<FieldLook>("Rarity", out var sky).Along(200);
        sky.Head = true;
        rarityImage = [sky];
        LogoSign profile = null!, background = null!;
        Label words = null!;
        container = ui.PerValue((CosmeticType kind) => ui.Box(picture =>
        {
            if (kind == CosmeticType.logo) picture.Put("Logo", out profile).Middle(112, 112);
            else if (kind == CosmeticType.logobackground) picture.Put("Border", out background).Middle(112, 112);
            else if (kind == CosmeticType.motto) picture.Body(out words, "", Ink.Bone).Fill(20, 70, 20, 20);
            else picture.Icon(kind == CosmeticType.livery ? "paint" : "tag", 96).Middle(96, 96);
        }).Along(200).Node);
        (profileImage, border, motto) = (profile, background, words);
        ui.Heading(out itemName).Along(26, 212, 16, 16);
        ui.Small(Texts.OwnedAlready).Along(18, 238, 16, 16).As(out duplicateContainer);
        ui.Box(cash => cash.Add(out currencyWidget).Fill()).Along(40, 258, 16, 16).As(out duplicateCashAnimationContainer);
    }

    public void Setup(CosmeticItem item)
    {
        GameUtility.SetActive([duplicateContainer, duplicateCashAnimationContainer], item.IsDuplicate);
        currencyWidget.Setup(CurrencyType.Money, item.Money);
        var (rarity, logo, words) = Data(item);
        if (rarity is >= 0 and < 6) ((FieldLook)rarityImage[0]).Quality = rarity;
        itemName.Say(Localisation.GetEnumLocalisationID(item.Kind));
        if (item.Kind == CosmeticType.logo) profileImage.Look = logo;
        else if (item.Kind == CosmeticType.logobackground) border.Look = logo;
        else if (item.Kind == CosmeticType.motto) motto.Say(words);
        for (var i = 0; i < container.Length; i++) container[i].SetActive(i == (int)item.Kind);
    }

    public void PopParticles()
    {
        if (duplicateCashAnimationContainer.Active) currencyWidget.PopParticles(null);
    }

    public void OnFadeOutComplete() => duplicateCashAnimationContainer.SetActive(false);
}

/// <summary>A livery by its name.</summary>
public class UILiveryCard : UIElement
{
    public Label liveryName;

    protected override void Layout(Ui ui) => ui.Heading(out liveryName).Fill();

    /// <param name="nameKey">None changes nothing.</param>
    public void Setup(string? nameKey)
    {
        if (nameKey != null) liveryName.Say(nameKey);
    }
}

/// <summary>Circuits by their outline.</summary>
public class UITrackLayout : UIElement
{
    public CircuitSign mImage;
    private string? _outline;

    protected override void Layout(Ui ui) => ui.Put("Outline", out mImage).Fill();

    public string? circuit => _outline;

    public void SetCircuitIcon(string outline)
    {
        _outline = outline;
        UpdateIcon();
    }

    public void UpdateIcon()
    {
        if (_outline != null) mImage.Outline = OutlineArt.Named(_outline) ?? mImage.Outline;
    }

    public void CleanUp() => _outline = null;
    protected override void OnDeactivate() => CleanUp();
}

public class UICircuitImage : UITrackLayout;

public class UITrackTrait : UIElement
{
    public Label title, description;
    public Icon icon;

    protected override void Layout(Ui ui) => ui.Row(row =>
    {
        row.Icon(out icon, "info", 24);
        row.Column(words =>
        {
            words.Name(out title);
            words.Small(out description);
        }, 0).Grow();
    }, 16).Fill();

    public void Setup(string? nameKey, string? descriptionKey, string iconName)
    {
        if (nameKey == null) return;
        title.Say(nameKey);
        description.Say(descriptionKey ?? "");
        icon.Name = iconName;
    }
}

/// <summary>A signed value; zero shows nothing, or a dash.</summary>
public class UILeadership : UIElement
{
    public UILeadershipSlot positive, negative;
    public bool setZeroToDash;

    protected override void Layout(Ui ui)
    {
        ui.Add(out positive).Fill();
        ui.Add(out negative).Fill();
    }

    public void Setup(int value)
    {
        positive.SetActive(value > 0);
        negative.SetActive(value < 0 || (value == 0 && setZeroToDash));
        (value > 0 ? positive : negative).Setup(value);
    }
}

public class UILeadershipSlot : UIElement
{
    public Label text;
    public bool changeTextColor = true;

    protected override void Layout(Ui ui) => ui.Value(out text).Fill();

    public void Setup(int value)
    {
        text.Text = value > 0 ? $"+{value}" : $"{value}";
        if (changeTextColor) text.Color = value < 0 ? Theme.Bad : value > 0 ? Theme.Good : Theme.Bone;
    }
}

public class UICustomLogo : UIElement
{
    public enum ColorMode { Colored, BlackWhite }

    public UICustomLogoStyle[] styles = [];
    public int stylesCount => styles.Length;
    public UICustomLogoStyle? GetStyle(int inStyleId) => Array.Find(styles, style => style.styleID == inStyleId);
}

public class UICustomLogoStyle : UIElement
{
    public int styleID;

    public static void SetGraphicColor(Graphic? graphic, SkiaSharp.SKColor colour) => GameUtility.SetImageColour(graphic, colour);
}
