/// <summary>The lead engineer says in two sentences what a page is good for, once.</summary>
public sealed class TutorialEngineerTip : Tooltip
{
    private const float UsableAfter = 1, Person = 132;

    public UICharacterPortrait engineer;
    public Label engineerName, tip;
    public Button gotItButton;
    private string _text = "";
    private Node _words = null!;

    public void Setup(AuthoredTip row)
    {
        (mID, _text) = (row.Id, row.Text);
        if (!row.Flat) return;
        const float height = 72, button = 140;
        if (row.High) Node.Rect.TopLeft(24, 76, 800, height);
        else Node.Rect.BottomLeft(24, 12, 800, height);
        engineerName.SetActive(false);
        engineer.Node.Parent!.Rect.AlongLeft(height);
        engineer.Node.Rect.BottomLeft(0, 0, height, height);
        _words.Rect.Fill(height + 12, 0, button + 28);
        tip.Vertical = Align.Centre;
        gotItButton.Node.Rect.BottomRight(16, 16, button, 40);
    }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.BottomLeft(24, 24, 460, 184);
        ui.Node.Add<SurfaceLook>().Kind = Surface.Dialog;
        ui.Box(frame => frame.Add(out engineer).Foot(0, 0, Person, Person)).Clipped(Theme.PanelCorner).AlongLeft(Person);
        engineer.body.picture.Crop = Crop.Bust;
        ui.Column(words =>
        {
            words.Text(out engineerName, "", Cut.NameS).Tall(18);
            words.Text(out tip, "", Cut.Text).Grow();
            (tip.Wrap, tip.Vertical, engineerName.Plain) = (true, Align.Start, true);
        }, 4).Fill(Person + 12, 12, 12, 54).As(out _words);
        ui.Button(out gotItButton, Texts.TutorialGotIt).Loose();
        gotItButton.Node.Rect.BottomRight(12, 10, 140, 40);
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

    /// <summary>A single row, where a page has no more room; below the title where its foot is needed, too.</summary>
    public bool Flat, High;

    public static List<AuthoredTip> ReadAll(string contentFolder) => Json.ReadFile<List<AuthoredTip>>(Path.Combine(contentFolder, "tutorial", "Tips.json"));
}
