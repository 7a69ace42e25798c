using SkiaSharp;

/// <summary>One line on a card: an icon, a name and a value, such as an engine's reliability.</summary>
public readonly record struct CardStatLine(string Icon, string Name, string Value, SKColor? Colour = null);

/// <summary>A card with a picture at the top, a title, up to three facts, and other content at the bottom.</summary>
public abstract class PictureCard : UIElement
{
    public Label title;
    public Label[] statNames, statValues;
    public Icon[] statIcons;
    protected Node[] StatRows = [];

    protected void SetSizeAndBackground(UIBuilder ui, float width)
    {
        ui.Node.Rect.Size = new(width, 324);
        ui.Node.Add<UIElementBackground>();
    }

    protected void LayoutStats(UIBuilder ui, float y, int count)
    {
        statNames = new Label[count];
        statValues = new Label[count];
        statIcons = new Icon[count];
        StatRows = new Node[count];
        ui.Column(column =>
        {
            for (var i = 0; i < count; i++)
            {
                var index = i;
                column.Row(row =>
                {
                    row.Icon(out statIcons[index], "", 18, TextColour.Faint);
                    row.TextLine(out statNames[index]).Grow();
                    row.Value(out statValues[index]);
                }).Height(26).GetNode(out StatRows[index]);
            }
        }, 0).AlongTop(count * 26, y, 16, 16);
    }

    protected void Fill(IReadOnlyList<CardStatLine> stats)
    {
        for (var i = 0; i < StatRows.Length; i++)
        {
            StatRows[i].SetActive(i < stats.Count);
            if (i >= stats.Count) continue;
            statIcons[i].Name = stats[i].Icon;
            statNames[i].SetLocalisedText(stats[i].Name);
            statValues[i].Text = stats[i].Value;
            statValues[i].Color = stats[i].Colour ?? Theme.Bone;
        }
    }
}

/// <summary>The card of an engine: its maker, stats, progress, traits and engine modes.</summary>
public sealed class UIEngineInfoWidget : PictureCard
{
    /// <summary>The coloured background of the engine. The engine itself is drawn by <see cref="stage"/>.</summary>
    public PartOrTrophyPicture picture;
    public CarPartView stage;
    public Flag flag;
    public LogoGraphic enginesLogo;
    public Label value, maximum, engineMark;
    public Icon maxLevelObject;
    public Icon[] traitIcons, traitLockIcons;
    public UIEngineModeSlot[] engineModeSlots;

    private const int MaxTraits = 4;

    protected override void Layout(UIBuilder ui)
    {
        SetSizeAndBackground(ui, 320);
        ui.Put("Picture", out picture).Fill(0, 0, 0, 206);
        picture.At = .66f;
        picture.Kind = PartOrTrophy.None;
        ui.Add(out stage).Fill(112, 4, -8, 212);
        stage.ShouldDrawOnlyOnce = true;
        stage.Yaw = 40;
        ui.Heading(out title).At(16, 12, 190, 26);
        title.IsPlainText = true;
        ui.Row(from =>
        {
            from.Flag(out flag, 26);
            from.Put("Logo", out enginesLogo).Size(26, 26);
            from.TextLine(out engineMark, "", TextColour.Bone);
        }).At(16, 42, 200, 26);
        ui.Row(row =>
        {
            row.Title(out value);
            row.Small(out maximum, "", TextColour.Bone).Height(34);
            row.Icon(out maxLevelObject, "crown", 20, TextColour.Amber);
        }, 6).BottomLeft(16, 216, 200, 40);

        // Move the stats to the bottom of the card: if a page makes the card higher, only the picture gets higher.
        LayoutStats(ui, 0, 3);
        new PlacedElement(StatRows[0].Parent!).AlongBottom(78, 117, 16, 16);
        // The third row shows the traits, so Setup expects two stats.
        traitIcons = new Icon[MaxTraits];
        traitLockIcons = new Icon[MaxTraits];
        for (var i = 0; i < MaxTraits; i++)
        {
            new UIBuilder(StatRows[2]).Icon(out traitLockIcons[i], "lock", 12, TextColour.Soft);
            new UIBuilder(StatRows[2]).Icon(out traitIcons[i], "star", 22);
        }
        // Show the engine modes in two columns. An engine has two modes for each slot, so both modes of a slot are side
        // by side. If the card shows the modes of both cars instead, each car has a column.
        ui.Grid(grid => engineModeSlots = grid.AddMany<UIEngineModeSlot>(6), 142, 26, 2, 4, true)
            .AlongBottom(86, 16, 16, 16);
    }

    /// <param name="makerText">
    /// The text in place of the maker's flag, for an engine that the team has built itself; otherwise empty.
    /// </param>
    public void Setup(string name, string country, int performance, int maxPerformance, EngineLook look,
        IReadOnlyList<CardStatLine> stats, IReadOnlyList<(string Icon, SKColor Colour, bool IsLocked)> traits,
        IReadOnlyList<(EngineMode Mode, bool IsOpen)> engineModes, bool isAtMaxLevel = false, LogoLook logo = default,
        string makerText = "")
    {
        title.Text = name;
        flag.SetActive(makerText.Length == 0);
        flag.SetNationality(country);
        enginesLogo.SetActive(logo.BackgroundShape is { Length: > 0 });
        enginesLogo.Look = logo;
        engineMark.Text = makerText;
        var backgroundGradient = new UIEngineColours(look.First, look.Second).gradient;
        picture.Top = backgroundGradient.From;
        picture.BackgroundBottomColour = backgroundGradient.To;
        picture.Glow = look.First.Alpha(.5f);
        stage.Show(PartOrTrophy.Engine, look.First, look.Second, look.ShapeNumber);
        value.Text = $"{performance}";
        maximum.SetLocalisedText(Texts.OfMaximum, maxPerformance);
        maxLevelObject.SetActive(isAtMaxLevel);
        Fill([.. stats, new("star", Texts.Traits, traits.Count == 0 ? "-" : "")]);
        UIBuilder.Fill(traitIcons, traits.Take(MaxTraits).ToArray(),
            static (icon, trait) => (icon.Name, icon.Color, _) = trait);
        for (var i = 0; i < MaxTraits; i++) traitLockIcons[i].SetActive(i < traits.Count && traits[i].IsLocked);
        UIBuilder.Fill(engineModeSlots, engineModes, (slot, mode) => slot.Setup(mode.Mode, mode.IsOpen));
    }
}

/// <summary>One engine mode on a card. A mode that has to be unlocked first is only outlined.</summary>
public sealed class UIEngineModeSlot : UIElement
{
    public Label name;

    /// <summary>
    /// The car that uses this engine mode, 1 or 2, if the card shows the modes of both cars; otherwise empty.
    /// </summary>
    public Label car;
    public Icon icon;
    private bool _isUnlocked;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<Graphic>().Painter = (canvas, rect) =>
        {
            if (_isUnlocked)
                canvas.Fill(rect, ShapeUtility.Down(rect, Theme.DarkControlTopColour, Theme.DarkControlBottomColour),
                    Theme.CornerRadius);
            else
                canvas.Outline(rect, Theme.CardOutline, 1.5f, Theme.CornerRadius);
        };
        ui.Row(row =>
        {
            row.Icon(out icon, "engine", 16);
            row.Text(out name, "", TextStyles.NameSmall).Grow().ShrinkToFit(9);
            row.Text(out car, "", TextStyles.Small, TextColour.Soft);
        }, 4).Fill(6, 0, 5);
    }

    public void Setup(EngineMode mode, bool open)
    {
        _isUnlocked = open;
        if (open)
            UIEngineModeIcon.SetupIconLarge(icon, mode);
        else
        {
            icon.Name = "lock";
            icon.Color = Theme.FaintTextColour;
        }
        name.Color = UIColors.instance.GetEngineModeColor(mode);
        name.SetLocalisedText(SimLocalisation.GetEningeModeID(mode));
    }
}

/// <summary>The card of a car part, with its level.</summary>
public sealed class UIPart : PictureCard
{
    /// <summary>The coloured background of the part. The part itself is drawn by <see cref="stage"/>.</summary>
    public PartOrTrophyPicture picture;
    public CarPartView stage;
    public UIPartLevelColour level;
    public Button swapButton, buildButton;

    protected override void Layout(UIBuilder ui)
    {
        SetSizeAndBackground(ui, 200);
        ui.Put("Picture", out picture).AlongTop(150);
        picture.Kind = PartOrTrophy.None;
        ui.Add(out stage).AlongTop(146, 2, 0, 0);
        stage.ShouldDrawOnlyOnce = true;
        stage.Yaw = 34;
        ui.Row(row => row.PartLevel(out level)).At(12, 12, 170, 26);
        ui.Heading(out title).AlongTop(26, 162, 16, 16);
        LayoutStats(ui, 196, 2);
        ui.Row(buttonRow =>
        {
            buttonRow.Button(out swapButton, Texts.Swap).Pad(8, 0, 8, 0).Grow();
            buttonRow.Button(out buildButton, Texts.Build).Pad(8, 0, 8, 0).Grow();
        }, 8).AlongBottom(48, 12, 12, 12);
    }

    public void Setup(PartOrTrophy part, string name, int partLevel, IReadOnlyList<CardStatLine> stats)
    {
        stage.ShowPartInPlayersColours(part, partLevel);
        title.SetLocalisedText(name);
        level.Setup(partLevel);
        Fill(stats);
    }
}
