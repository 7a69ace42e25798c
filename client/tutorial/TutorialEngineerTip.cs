/// <summary>
/// A tip that is shown once per page, in which the lead engineer explains in two sentences what the page is for.
/// </summary>
public sealed class TutorialEngineerTip : Tooltip
{
    private const float ButtonDisabledSeconds = 1, FadeOutSeconds = 1, Width = 548, Height = 72;

    public UIEngineer engineer;
    public Label tip;
    public Button gotItButton;
    private string _tipTextName = "";
    private bool _isAtBottom;

    public void Setup(TutorialTipData row)
    {
        mID = row.Id;
        _tipTextName = row.Text;
        _isAtBottom = row.AtFoot;
    }

    /// <summary>
    /// Places the tip between the page's title and the wallet, where it covers nothing.
    /// While a countdown to a race is shown there, the tip covers the title instead.
    /// </summary>
    private void LayoutTip()
    {
        if (_isAtBottom)
            Node.Rect.PlaceBottomLeft(24, 12, 800, Height);
        else if (Game.instance.raceQueueManager is { isInQueue: true } or { isNotifyActive: true })
            Node.Rect.PlaceTopLeft(84, 8, Width, Height);
        else
            Node.Rect.PlaceTopRight(424, 8, Width, Height);
    }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        ui.Node.Add<Animator>().DefaultState = "Enter";
        engineer = ui.Node.Add<UIEngineer>();
        ui.Box(frame => frame.Add(out engineer.portrait).Fill()).Clipped(Theme.PanelCornerRadius).AlongLeft(Height);
        engineer.portrait.body.picture.Crop = Crop.FullWidthBust;
        ui.Row(who =>
        {
            who.Text(out engineer.fullName, "", TextStyles.NameSmall, TextColour.Soft);
            who.Space(4);
            who.Small(out engineer.role);
        }, 4).AlongTop(18, 6, Height + 12, 148);
        engineer.fullName.IsPlainText = true;
        ui.Text(out tip, "", TextStyles.Text).Fill(Height + 12, 24, 148, 4).ShrinkToFit(13);
        tip.Wrap = true;
        tip.Vertical = Align.Centre;
        ui.Button(out gotItButton, Texts.TutorialGotIt).IgnoreLayout();
        gotItButton.Node.Rect.PlaceBottomRight(16, 16, 120, 40);
        gotItButton.Clicked.AddPermanent(OnGotItButton);
    }

    public void Show()
    {
        Setup();
        LayoutTip();
        engineer.SetupLeadEngineer();
        tip.SetLocalisedText(UITutorialStep.GetTextKeyByConstantName(_tipTextName));
        gotItButton.Interactable = false;
        Run(EnableButtonLater());

        IEnumerator<Wait> EnableButtonLater()
        {
            yield return Wait.Seconds(ButtonDisabledSeconds);
            gotItButton.Interactable = true;
        }
    }

    public bool TryHandleBackKey()
    {
        if (!Node.Active || !gotItButton.Interactable || Manager.tutorialsActive) return false;
        OnGotItButton();
        return true;
    }

    public void OnGotItButton()
    {
        Manager.OnTooltipSeen(ID);
        Hide();
        gotItButton.Interactable = false;
        Run(FadeOut());

        IEnumerator<Wait> FadeOut()
        {
            for (var left = FadeOutSeconds; left > 0; left -= Clock.Delta)
            {
                Node.Rect.Opacity = left / FadeOutSeconds;
                yield return Wait.NextFrame;
            }
            SetActive(false);
        }
    }
}

/// <summary>A tip in <c>content/tutorial/Tips.json</c>.</summary>
public sealed class TutorialTipData
{
    public int Id;

    /// <summary>
    /// <c>Screen</c> is the name of the page on which the tip is shown.
    /// <c>Text</c> is the name of the constant in <see cref="Texts"/> with the tip's text.
    /// </summary>
    public string Screen = "", Text = "";

    /// <summary>Whether the tip is at the bottom of the page, where there is more room than beside the title.</summary>
    public bool AtFoot;

    public static List<TutorialTipData> ReadAll(string contentFolder) =>
        Json.ReadFile<List<TutorialTipData>>(Path.Combine(contentFolder, "tutorial", "Tips.json"));
}
