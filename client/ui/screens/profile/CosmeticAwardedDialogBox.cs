/// <summary>A prize for the profile: what it is, and where it was won.</summary>
/// <param name="Kind">logo, logobackground, livery, cardbacking, banner or motto, by number.</param>
public sealed record CosmeticAward(string Bracket, int Kind, string Name, LogoLook Logo = default, LiveryLook Livery = default);

/// <summary>The cosmetic prizes of a season or an event.</summary>
public class CosmeticAwardedDialogBox : UIDialogBox
{
    public Button showMeButton;
    public ScrollView scrollRect;
    public CosmeticAwardedEntry[] rewards;

    /// <summary>Runs when the dialog is closed: the next notice may come.</summary>
    public static Action ShowNextNotification { get; set; } = () => { };

    protected override void Layout(Ui ui) => ui.ListDialog(dialog =>
    {
        dialog.Title(Texts.CosmeticsWonTitle);
        dialog.Content.Scroll(out scrollRect, list => rewards = list.Many<CosmeticAwardedEntry>(16)).Grow();
        dialog.Buttons(buttons =>
        {
            showMeButton = buttons.Second(Texts.ShowMe).Button();
            continueButton = buttons.Main(Texts.Continue).Button();
        });
        backButtons = [continueButton!];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        showMeButton.Clicked.Wire(OnShowMe);
    }

    /// <summary>There is room for as many rows as there are; more are left out.</summary>
    public void Show(IReadOnlyList<CosmeticAward> granted)
    {
        for (var i = 0; i < rewards.Length; i++)
        {
            rewards[i].SetActive(i < granted.Count);
            if (i < granted.Count) rewards[i].Setup(granted[i]);
        }
        Open();
        scrollRect.NormalizedY = 1;
    }

    public void OnShowMe()
    {
        UIManager.instance.ChangeScreen(UIScreenType.EditProfileScreen);
        Hide();
    }

    public override void OnContinueButton()
    {
        Hide();
        ShowNextNotification();
    }
}

/// <summary>One prize.</summary>
public class CosmeticAwardedEntry : UIElement
{
    public Label bracket, text;
    public LogoSign icon;
    public CarPicture carRender;
    public Node mottoIconHolder, liveryIconHolder, liveryObject, bannerObject, textObject;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 72;
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Box(picture =>
        {
            picture.Put("Logo", out icon).Middle(52, 52);
            picture.Put("Car", out carRender).Middle(104, 40).As(out liveryObject);
            picture.Icon("chat", 32, Ink.Soft).Middle(32, 32).As(out mottoIconHolder);
            picture.Icon("tag", 32, Ink.Soft).Middle(32, 32).As(out bannerObject);
        }).AlongLeft(120, 4).As(out liveryIconHolder);
        ui.Column(words =>
        {
            words.Name(out text).As(out textObject);
            words.Small(out bracket);
        }, 2, Align.Centre).Fill(140, 0, 16);
    }

    public void Setup(CosmeticAward award)
    {
        bracket.Say(award.Bracket);
        text.Say(award.Name);
        icon.Look = award.Logo;
        carRender.Livery = award.Livery;
        icon.SetActive(award.Kind is 0 or 1);
        liveryObject.SetActive(award.Kind == 2);
        bannerObject.SetActive(award.Kind is 3 or 4);
        mottoIconHolder.SetActive(award.Kind == 5);
    }
}
