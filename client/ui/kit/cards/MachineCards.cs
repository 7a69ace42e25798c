using SkiaSharp;

/// <summary>A line of a card: icon, name, value.</summary>
public readonly record struct CardFact(string Icon, string Name, string Value);

/// <summary>Cards with a picture at the head, a title, up to three facts and something at the foot.</summary>
public abstract class PictureCard : UIElement
{
    public Label title;
    public Label[] factNames, factValues;
    public Icon[] factIcons;
    protected Node[] Facts = [];

    protected void Begin(Ui ui, float width)
    {
        ui.Node.Rect.Size = new(width, 324);
        ui.Node.Add<SurfaceLook>();
    }

    protected void LayFacts(Ui ui, float y, int count)
    {
        (factNames, factValues, factIcons, Facts) = (new Label[count], new Label[count], new Icon[count], new Node[count]);
        ui.Column(column =>
        {
            for (var i = 0; i < count; i++)
            {
                var at = i;
                column.Row(row =>
                {
                    row.Icon(out factIcons[at], "", 18, Ink.Faint);
                    row.Words(out factNames[at]).Grow();
                    row.Value(out factValues[at]);
                }).Tall(26).As(out Facts[at]);
            }
        }, 0).Along(count * 26, y, 16, 16);
    }

    protected void Fill(IReadOnlyList<CardFact> facts)
    {
        for (var i = 0; i < Facts.Length; i++)
        {
            Facts[i].SetActive(i < facts.Count);
            if (i >= facts.Count) continue;
            factIcons[i].Name = facts[i].Icon;
            factNames[i].Say(facts[i].Name);
            factValues[i].Text = facts[i].Value;
        }
    }
}

/// <summary>An engine: what it can do, how far it is built, and the modes that it offers.</summary>
public sealed class UIEngineInfoWidget : PictureCard
{
    public MachinePicture picture;
    public MachineStage stage;
    public Flag flag;
    public Label value, maximum;
    public UIEngineModeSlot[] modes;

    protected override void Layout(Ui ui)
    {
        Begin(ui, 320);
        ui.Put("Picture", out picture).Fill(0, 0, 0, 182);
        picture.At = .66f;
        picture.Kind = Machine.None;
        ui.Add(out stage).Fill(112, 4, -8, 188);
        (stage.Still, stage.Yaw) = (true, 40);
        ui.Heading(out title).At(16, 12, 190, 26);
        title.Plain = true;
        ui.Flag(out flag, 26).At(16, 46, 26, 18.2f);
        ui.Row(row =>
        {
            row.Title(out value);
            row.Small(out maximum).Tall(34);
        }, 6).Foot(16, 192, 200, 40);

        // On a taller card the picture has the room.
        LayFacts(ui, 0, 3);
        new Placed(Facts[0].Parent!).AlongFoot(78, 93, 16, 16);
        ui.Row(row => modes = row.Many<UIEngineModeSlot>(4)).AlongFoot(62, 16, 16, 16);
    }

    public void Setup(string name, string country, int now, int atMost, SKColor covers, SKColor trim, int look, IReadOnlyList<CardFact> facts, IReadOnlyList<(string Name, SKColor Colour)> engineModes)
    {
        title.Text = name;
        flag.SetNationality(country);
        var sky = new UIEngineColours(covers, trim).gradient;
        (picture.Top, picture.Foot, picture.Glow) = (sky.From, sky.To, covers.Alpha(.5f));
        stage.Show(Machine.Engine, covers, trim, look);
        value.Text = $"{now}";
        maximum.Say(Texts.OfMaximum, atMost);
        Fill(facts);
        for (var i = 0; i < modes.Length; i++) modes[i].Setup(i < engineModes.Count ? engineModes[i] : null);
    }
}

/// <summary>One engine mode, or the place where another one could be.</summary>
public sealed class UIEngineModeSlot : UIElement
{
    public Label name;
    public Icon icon;
    private bool _empty;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(66, 62);
        ui.Node.Add<Graphic>().Painter = (canvas, rect) =>
        {
            if (_empty) canvas.Outline(rect, Theme.QuietLine, 1.5f, Theme.Corner);
            else canvas.Fill(rect, Shapes.Down(rect, Theme.Ink3Top, Theme.Ink3Foot), Theme.Corner);
        };
        ui.Icon(out icon, "engine", 20).Fill(0, 8, 0, 32);
        ui.Text(out name, "", Cut.NameS, align: Align.Centre).AlongFoot(18, 8, 2, 2).Shrinks(9);
    }

    public void Setup((string Name, SKColor Colour)? mode)
    {
        _empty = mode == null;
        icon.Name = _empty ? "lock" : "engine";
        icon.Color = mode?.Colour ?? Theme.Bone3;
        icon.Node.Rect.Fill(0, 8, 0, _empty ? 8 : 32);
        name.Say(mode?.Name ?? "");
    }
}

/// <summary>A car part with its level.</summary>
public sealed class UIPart : PictureCard
{
    public MachinePicture picture;
    public MachineStage stage;
    public UIPartLevelColour level;
    public Button swapButton;

    protected override void Layout(Ui ui)
    {
        Begin(ui, 200);
        ui.Put("Picture", out picture).Along(150);
        picture.Kind = Machine.None;
        ui.Add(out stage).Along(146, 2, 0, 0);
        (stage.Still, stage.Yaw) = (true, 34);
        ui.Row(row => row.PartLevel(out level)).At(12, 12, 170, 26);
        ui.Heading(out title).Along(26, 162, 16, 16);
        LayFacts(ui, 196, 2);
        ui.Button(out swapButton, Texts.Swap, "swap").AlongFoot(48, 12, 12, 12);
    }

    public void Setup(Machine part, string name, int partLevel, IReadOnlyList<CardFact> facts)
    {
        stage.ShowOwn(part, partLevel);
        title.Say(name);
        level.Setup(partLevel);
        Fill(facts);
    }
}
