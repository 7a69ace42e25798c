/// <summary>The lead engineer says in two sentences what a page is good for, once.</summary>
public sealed class TutorialEngineerTip : Tooltip
{
    private const float UsableAfter = 1, Width = 460, Height = 184, Person = 132, Top = 88;

    public UICharacterPortrait engineer;
    public Label engineerName, tip;
    public Button gotItButton;
    private string _text = "";

    public void Setup(AuthoredTip tip)
    {
        (mID, _text) = (tip.Id, tip.Text);
        if (tip.High) Node.Rect.TopLeft(24, Top, Width, Height);
    }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.BottomLeft(24, 24, Width, Height);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Dialog;
        ui.Box(frame => frame.Add(out engineer).Foot(0, 0, Person, Person)).Clipped(Theme.PanelCorner).AlongLeft(Person);
        engineer.body.picture.Crop = Crop.Bust;
        ui.Column(words =>
        {
            words.Text(out engineerName, "", Cut.NameS).Tall(18);
            words.Text(out tip, "", Cut.Text).Grow();
            (tip.Wrap, tip.Vertical, engineerName.Plain) = (true, Align.Start, true);
            words.Row(foot => foot.Button(out gotItButton, Texts.TutorialGotIt).Wide(140), 0, Align.End).Tall(40);
        }, 4).Fill(Person + 12, 12, 12, 10);
        gotItButton.Clicked.Wire(OnGotItButton);
    }

    public void Show()
    {
        Setup();
        if (Game.instance.headquarters.engineerManager.engineer?.profileData is { } lead)
        {
            engineer.SetEngineerPortrait(lead.PortraitData);
            engineerName.Text = $"{lead.FirstName} {lead.LastName}";
        }
        tip.Say(UITutorialStep.KeyOf(_text));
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
        if (!Node.Active || !gotItButton.Interactable) return false;
        OnGotItButton();
        return true;
    }

    public void OnGotItButton()
    {
        Manager.OnTooltipSeen(ID);
        Hide();
        SetActive(false);
    }
}

/// <summary>A row of <c>content/tutorial/Tips.json</c>.</summary>
public sealed class AuthoredTip
{
    public int Id;

    /// <summary>Its page, and the name of its text.</summary>
    public string Screen = "", Text = "";

    /// <summary>Stands below the title, on pages whose foot is needed.</summary>
    public bool High;

    public static List<AuthoredTip> ReadAll(string contentFolder) => Json.ReadFile<List<AuthoredTip>>(Path.Combine(contentFolder, "tutorial", "Tips.json"));
}
