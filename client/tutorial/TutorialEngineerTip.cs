/// <summary>A tip that is shown once per page, in which the lead engineer explains in two sentences what the page is for.</summary>
public sealed class TutorialEngineerTip : Tooltip
{
    private const float UsableAfter = 1, LeavesIn = 1, Width = 548, Height = 72;

    public UIEngineer engineer;
    public Label tip;
    public Button gotItButton;
    private string _text = "";
    private bool _atFoot;

    public void Setup(AuthoredTip row) => (mID, _text, _atFoot) = (row.Id, row.Text, row.AtFoot);

    /// <summary>
    /// Places the tip between the page's title and the wallet, where it covers nothing.
    /// While a countdown to a race is shown there, the tip covers the title instead.
    /// </summary>
    private void Place()
    {
        if (_atFoot) Node.Rect.BottomLeft(24, 12, 800, Height);
        else if (UIGame.Current.InRaceQueue || UIGame.Current.RaceQueueNotifies) Node.Rect.TopLeft(84, 8, Width, Height);
        else Node.Rect.TopRight(424, 8, Width, Height);
    }

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Panel;
        ui.Node.Add<Animator>().DefaultState = "Enter";
        engineer = ui.Node.Add<UIEngineer>();
        ui.Box(frame => frame.Add(out engineer.portrait).Fill()).Clipped(Theme.PanelCorner).AlongLeft(Height);
        engineer.portrait.body.picture.Crop = Crop.Bust;
        ui.Row(who =>
        {
            who.Text(out engineer.fullName, "", TextStyles.NameS, TextColour.Soft);
            who.Space(4);
            who.Small(out engineer.role);
        }, 4).AlongTop(18, 6, Height + 12, 148);
        engineer.fullName.Plain = true;
        ui.Text(out tip, "", TextStyles.Text).Fill(Height + 12, 24, 148, 4).ShrinkToFit(13);
        (tip.Wrap, tip.Vertical) = (true, Align.Centre);
        ui.Button(out gotItButton, Texts.TutorialGotIt).IgnoreLayout();
        gotItButton.Node.Rect.BottomRight(16, 16, 120, 40);
        gotItButton.Clicked.AddPermanent(OnGotItButton);
    }

    public void Show()
    {
        Setup();
        Place();
        engineer.SetupLeadEngineer();
        tip.SetLocalisedText(UITutorialStep.KeyOf(_text));
        gotItButton.Interactable = false;
        Run(Later());
        IEnumerator<Wait> Later()
        {
            yield return Wait.Seconds(UsableAfter);
            gotItButton.Interactable = true;
        }
    }

    public bool OnBackKey()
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
        Run(Leave());
        IEnumerator<Wait> Leave()
        {
            for (var left = LeavesIn; left > 0; left -= Clock.Delta)
            {
                Node.Rect.Fade = left / LeavesIn;
                yield return Wait.Frame;
            }
            SetActive(false);
        }
    }
}

/// <summary>A tip in <c>content/tutorial/Tips.json</c>.</summary>
public sealed class AuthoredTip
{
    public int Id;

    /// <summary>The name of the page, and of the constant in <see cref="Texts"/> for the tip.</summary>
    public string Screen = "", Text = "";

    /// <summary>Whether the tip is at the bottom of the page, where there is more room than beside the title.</summary>
    public bool AtFoot;

    public static List<AuthoredTip> ReadAll(string contentFolder) => Json.ReadFile<List<AuthoredTip>>(Path.Combine(contentFolder, "tutorial", "Tips.json"));
}
