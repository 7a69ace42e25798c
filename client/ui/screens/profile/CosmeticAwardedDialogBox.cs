using Career;

/// <summary>
/// A cosmetic prize that the player has won. <c>PlaceRangeName</c> says for what: a
/// range of places, or an event. <c>Text</c> is the motto if the prize is a motto,
/// and empty if it is a livery. For all other prizes, it names the kind of prize.
/// </summary>
public sealed record CosmeticAward(
    string PlaceRangeName,
    CosmeticType Kind,
    string Text,
    LogoLook Logo = default,
    LiveryPropertiesEntry? Livery = null,
    PlayerBannerData Banner = default)
{
    public static CosmeticAward Create(string bracket, CosmeticType type, string id) => type switch
    {
        CosmeticType.livery when int.TryParse(id, out var number)
            && CarRenderManager.instance.GetLivery(number) is { } livery => new(bracket, type, "", Livery: livery),
        CosmeticType.banner => new(bracket, type, Texts.Banner,
            Banner: CosmeticLooks.Banner(id, UICharacterPortraitBody.GetPlayersLogo())),
        CosmeticType.motto => new(bracket, type, RewardLooks.Name(type, id)),
        _ => new(bracket, type, CareerStatistics.GetCosmeticTypeName(type), CosmeticLooks.Logo(type, id)),
    };
}

/// <summary>The cosmetic prizes of a season or an event.</summary>
public class CosmeticAwardedDialogBox : UIDialogBox
{
    public Button showMeButton;
    public ScrollView scrollRect;
    public CosmeticAwardedEntry[] rewards;
    private const float HeightWithoutRows = 208, RowHeight = 80, Max = 560;
    private Node mPanel = null!;
    private LiveryPropertiesEntry? mLivery;
    private CosmeticType mFirst;

    protected override void Layout(UIBuilder ui) => ui.LayoutListDialog(dialog =>
    {
        mPanel = dialog.Panel.Node;
        dialog.Title(Texts.CosmeticsWonTitle);
        dialog.Content.ScrollableColumn(out scrollRect, list => rewards = list.AddMany<CosmeticAwardedEntry>(16))
            .Grow();
        dialog.Buttons(buttons =>
        {
            showMeButton = buttons.Second(Texts.ShowMe).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Continue).GetFirstButton();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        showMeButton.Clicked.AddPermanent(OnShowMe);
    }

    /// <summary>
    /// Shows the cosmetic prizes that the player has won in a season, those for the best places first.
    /// </summary>
    /// <returns>False if there was no cosmetic prize, so that the dialog stays closed.</returns>
    public bool Show(EndSeasonCosmeticRewards granted)
    {
        var awards = new List<CosmeticAward>();
        foreach (var bracket in LeaderboardRewardsTables.GetLastSeasonPrizes().CosmeticRewardEntries)
        {
            var place = Leaderboards.GetName(bracket);
            awards.AddRange(bracket.liveries.Where(granted.Liveries.Contains)
                .Select(id => CosmeticAward.Create(place, CosmeticType.livery, $"{id}")));
            Add(CosmeticType.motto, bracket.mottos, granted.Mottos);
            Add(CosmeticType.logo, bracket.logos, granted.Logos);
            Add(CosmeticType.logobackground, bracket.logoBackgrounds, granted.LogoBackgrounds);
            Add(CosmeticType.banner, bracket.banners, granted.Banners);

            void Add(CosmeticType type, List<string> ids, string[] grantedIDs) =>
                awards.AddRange(ids.Where(grantedIDs.Contains).Select(id => CosmeticAward.Create(place, type, id)));
        }
        if (awards.Count > 0) Show(awards);
        return awards.Count > 0;
    }

    /// <summary>Shows the cosmetic prizes that the player has won in an event.</summary>
    /// <param name="bracket">
    /// The range of places that the player has reached. The dialog names it with each prize.
    /// </param>
    /// <returns>False if the player has won no cosmetic prize, so that the dialog stays closed.</returns>
    public bool Show(EventCosmeticRewards granted, EventBracketPercentage bracket)
    {
        var place = EventManager.GetPlaceRangeName(bracket);
        (CosmeticType Type, IEnumerable<string> Ids)[] grantedItems =
        [
            (CosmeticType.motto, granted.Mottos),
            (CosmeticType.banner, granted.Banners),
            (CosmeticType.logo, granted.Logos),
            (CosmeticType.logobackground, granted.LogoBackgrounds),
            (CosmeticType.livery, granted.Liveries.Select(id => $"{id}")),
        ];
        CosmeticAward[] awards =
            [.. grantedItems.SelectMany(kind => kind.Ids.Select(id => CosmeticAward.Create(place, kind.Type, id)))];
        if (awards.Length > 0) Show(awards);
        return awards.Length > 0;
    }

    /// <summary>Shows these prizes. If there are more than the dialog has rows, the last ones are left out.</summary>
    public void Show(IReadOnlyList<CosmeticAward> granted)
    {
        UIBuilder.Fill(rewards, granted, (row, award) => row.Setup(award));
        mLivery = granted.FirstOrDefault(award => award.Livery != null)?.Livery;
        mFirst = granted[0].Kind;
        mPanel.Rect.Height = Math.Min(Max, HeightWithoutRows + RowHeight * granted.Count);
        Open();
        scrollRect.NormalizedY = 1;
    }

    /// <summary>
    /// Opens the garage for a livery, and the profile for any other prize, so that the player can use it.
    /// </summary>
    public void OnShowMe()
    {
        Hide();
        if (mLivery is { } livery)
            LiveryScreen.OpenWithLivery(livery);
        else
            EditProfileScreen.OpenAtTab(mFirst);
    }
}

/// <summary>A row with one cosmetic prize.</summary>
public class CosmeticAwardedEntry : UIElement
{
    public Label bracket, text;
    public LogoGraphic icon;
    public CarViewImage carRender;
    public UIPlayerProfileBacking banner;
    public Icon mottoIcon;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 72;
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Box(picture =>
        {
            picture.Put("Logo", out icon).Centre(52, 52);
            picture.Add(out carRender).Centre(104, 48);
            picture.Icon(out mottoIcon, "chat", 32, TextColour.Soft).Centre(32, 32);
            picture.Put("Banner", out banner).Centre(104, 48);
        }).AlongLeft(120, 4);
        ui.Column(texts =>
        {
            texts.Name(out text);
            texts.Small(out bracket);
        }, 2, Align.Centre).Fill(140, 0, 16);
    }

    public void Setup(CosmeticAward award)
    {
        bracket.Text = award.PlaceRangeName;
        text.SetLocalisedText(award.Text);
        text.SetActive(award.Text.Length > 0);
        icon.Look = award.Logo;
        banner.Banner = award.Banner;
        carRender.Setup(award.Livery);
        icon.SetActive(award.Kind is CosmeticType.logo or CosmeticType.logobackground);
        carRender.SetActive(award.Kind == CosmeticType.livery);
        banner.SetActive(award.Kind == CosmeticType.banner);
        mottoIcon.SetActive(award.Kind == CosmeticType.motto);
    }
}
