public sealed partial class Ui
{
    /// <summary>Creates the node that holds everything on a page, and that glides in when the page is entered.</summary>
    private Ui NewPage(SkyArt.Evening evening)
    {
        if (Node.Get<UIScreen>() is { } screen) screen.evening = evening;
        var page = Box(name: "Page");
        var animator = page.Node.Add<Animator>();
        animator.Add("Forward", PageMotion(24)).Add("Back", PageMotion(-24));
        return new(page.Node);
    }

    private static Motion PageMotion(float from) => Motion.Frames(12, Ease.InOutCubic, (node, t) =>
    {
        node.Rect.Fade = Math.Min(1, t * 1.6f);
        node.Rect.Shift = new(from * (1 - t), 0);
    });

    public void Hub(Action<HubPage> inside) => inside(new HubPage(NewPage(SkyArt.Evening.Bright)));
    public void ListAndDetail(Action<ListPage> inside) => inside(new ListPage(NewPage(SkyArt.Evening.Usual)));
    public void OneSubject(Action<SubjectPage> inside) => inside(new SubjectPage(NewPage(SkyArt.Evening.Person)));
    public void TwoCars(Action<TwoCarsPage> inside) => inside(new TwoCarsPage(NewPage(SkyArt.Evening.Usual)));
    public void Shop(Action<ShopPage> inside) => inside(new ShopPage(NewPage(SkyArt.Evening.Shop)));
    public void Showcase(Action<ShowcasePage> inside) => inside(new ShowcasePage(NewPage(SkyArt.Evening.Usual)));
    public void Ladder(Action<LadderPage> inside) => inside(new LadderPage(NewPage(SkyArt.Evening.Grid)));
    public void Table(Action<TablePage> inside) => inside(new TablePage(NewPage(SkyArt.Evening.Usual)));
    public void SteppedResult(Action<ResultPage> inside) => inside(new ResultPage(NewPage(SkyArt.Evening.Bright)));
    public void Form(Action<FormPage> inside) => inside(new FormPage(NewPage(SkyArt.Evening.Usual)));
    public void Loading(Action<LoadingPage> inside) => inside(new LoadingPage(NewPage(SkyArt.Evening.Person)));
    public void RaceOverlay(Action<RacePage> inside) => inside(new RacePage(NewPage(SkyArt.Evening.Usual)));
}

/// <summary>What all pages have: elements with a position of their own, and the buttons at the bottom right.</summary>
public abstract class Page(Ui ui)
{
    private Ui? _actions;

    /// <summary>The whole page, for elements with a position of their own.</summary>
    public Ui Ui { get; } = ui;

    /// <summary>
    /// The distance from the bottom edge to panels that end above the page's buttons, and from the top edge to those below the top bar.
    /// </summary>
    protected const float AboveActions = 96, Top = 88;

    private Ui Actions => _actions ??= new(Ui.Row(_ => { }, 24, Align.End, name: "Actions").BottomRight(24, 16, 860, 56).Node);

    /// <summary>The page's main button, in amber. Add the other buttons first, because they are to the left of it.</summary>
    public Placed Main(out Button button, string text = "", string after = "forward") => Actions.Main(out button, text, after).AtLeast(220);

    public Placed Second(out Button button, string text = "", string icon = "") => Actions.Button(out button, text, icon).AtLeast(112);

    /// <summary>A button with a price, in line with the others.</summary>
    public Placed Priced<T>(out T button) where T : Component, new() => Actions.Add(out button).Size(280, 56);

    /// <summary>A widget for which this kind of page has no fixed position.</summary>
    public Placed Add<T>(out T element) where T : Component, new() => Ui.Add(out element);
}

/// <summary>A page whose content is chosen by tabs at the top left.</summary>
public abstract class TabbedPage(Ui ui) : Page(ui)
{
    private Ui? _tabs;

    private Ui Tabs => _tabs ??= new(Ui.Tabs(_ => { }).At(32, 84, 760, 40).Node);

    public Placed Tab(out Toggle toggle, string text) => Joined(Tabs.Tab(out toggle, text));

    /// <summary>A tab with a count after its name.</summary>
    public Placed Tab(out Toggle toggle, string text, out Label count) => Joined(Tabs.Tab(out toggle, text, out count));

    private Placed Joined(Placed tab)
    {
        Ui.JoinGroup(_tabs!.Node);
        return tab;
    }
}

/// <summary>A page with a list, and the details of the selected item at the right.</summary>
public sealed class ListPage(Ui ui) : TabbedPage(ui)
{
    /// <summary>The headings of the columns. Those by which the list can be sorted are toggles.</summary>
    public void Heads(Action<Ui> content) => content(new(Ui.Box(name: "Heads").AlongTop(32, 132, 24, 496).Node));

    public Placed List<T>(out T list) where T : Component, new() => Ui.Add(out list).Fill(24, 170, 496, 32);

    /// <summary>The panel at the right with the details of the selected item.</summary>
    public Placed Detail(Action<Ui> content)
    {
        var panel = Ui.Box(name: "Detail").AlongRight(432, 24, Top, AboveActions).On(Surface.Panel);
        content(new(panel.Node));
        return panel;
    }
}

/// <summary>A page about one person or thing, which is shown large, with its details beside it.</summary>
public sealed class SubjectPage(Ui ui) : Page(ui)
{
    /// <summary>The area for the large person or thing, 464 wide, from the top bar down to the lower edge.</summary>
    public void Subject(Action<Ui> content) => content(new(Ui.Box(name: "Subject").AlongLeft(464, 24, Top).Node));

    public Placed Stats(Action<Ui> content) => Panel(content, 404, Top, AboveActions, false);

    /// <summary>The upper one of the two panels at the right edge, which share the height.</summary>
    public Placed Upper(Action<Ui> content) => Panel(content, 24, Top, 0, true);
    public Placed Lower(Action<Ui> content) => Panel(content, 24, 0, AboveActions, true);

    private Placed Panel(Action<Ui> content, float right, float top, float bottom, bool half)
    {
        var panel = Ui.Column(content, 0, name: "Panel").Pad(24, 16, 24, 16).On(Surface.Panel);
        if (!half) return panel.AlongRight(364, right, top, bottom);

        // Each panel takes up half of the height between the top bar and the buttons. They are 16 apart.
        var rect = panel.Node.Rect;
        var upper = bottom == 0;
        rect.AnchorMin = new(1, upper ? .5f : 0);
        rect.AnchorMax = new(1, upper ? 1 : .5f);
        rect.Pivot = new(1, upper ? 1 : 0);
        rect.Position = new(-right, upper ? -Top : AboveActions);
        rect.SizeDelta = new(364, -(upper ? Top : AboveActions) - 8 + (upper ? -4 : 4));
        return panel;
    }
}

/// <summary>A page with the team's two cars side by side, and one row of cards for both.</summary>
public sealed class TwoCarsPage(Ui ui) : Page(ui)
{
    /// <summary>The height of the free area below the two halves. Make it smaller if there is no row of cards.</summary>
    public float Foot { get; set; } = 248;

    private readonly Node?[] _halves = new Node?[2];

    public Placed First(Action<Ui> content) => Half(content, 0);
    public Placed Second(Action<Ui> content) => Half(content, 1);

    private Placed Half(Action<Ui> content, int side)
    {
        var panel = Ui.Box(name: side == 0 ? "Car 01" : "Car 02").On(Surface.Panel);
        _halves[side] = panel.Node;
        MoveFoot(Foot);
        content(new(panel.Node));
        return panel;
    }

    /// <summary>Changes the height of the free area below the two halves.</summary>
    public void MoveFoot(float bottom)
    {
        Foot = bottom;
        for (var side = 0; side < 2; side++)
        {
            if (_halves[side]?.Rect is not { } rect) continue;
            (rect.AnchorMin, rect.AnchorMax, rect.Pivot) = (new(side * .5f, 0), new(side * .5f + .5f, 1), new(.5f, .5f));
            rect.Position = new(side == 0 ? 8 : -8, (Foot - Top) / 2);
            rect.SizeDelta = new(-32, -Top - Foot);
        }
    }
}

/// <summary>A shop page with one large offer and a list of cards.</summary>
public sealed class ShopPage(Ui ui) : TabbedPage(ui)
{
    public Placed Lead(Action<Ui> cards)
    {
        var panel = Ui.Box(name: "Lead").AlongLeft(512, 24, 140, 24).On(Surface.Panel);
        cards(new(panel.Node));
        return panel;
    }

    /// <summary>Cards in two rows, or in one if there are only a few. They fill the page, and scroll sideways if there are more.</summary>
    public Placed Cards(out ScrollView view, Action<Ui> cards)
    {
        var area = Ui.ScrollRow(out view, _ => { }).Fill(552, 140, 0, 24);
        var content = view.Content;
        content.Get<HorizontalGroup>()!.Enabled = false;
        content.Add<TwoRows>();
        cards(new(content));
        return area;
    }
}

/// <summary>A page that is filled by one large object, such as a car.</summary>
public sealed class ShowcasePage(Ui ui) : Page(ui)
{
    /// <summary>The panel with facts at the right, only as high as its content.</summary>
    public Placed Facts(Action<Ui> content) => Ui.Column(content, 8, name: "Facts").Pad(24, 16, 24, 16).Fit().Right(24, Top, 344, 100).On(Surface.Panel);

    /// <summary>A row of cards along the bottom, each 182 by 120.</summary>
    public Placed Strip(out ScrollView view, Action<Ui> content) => Ui.ScrollRow(out view, content).AlongBottom(120, 24, 24, 260);
}

/// <summary>
/// A page of steps in a fixed order, such as championships. The next one is
/// large at the left, with the others behind it like cars on a starting grid.
/// </summary>
public sealed class LadderPage(Ui ui) : Page(ui)
{
    /// <summary>The player's progress: a badge, a bar, and a button at the right.</summary>
    public Placed Standing(Action<Ui> body) => Ui.Row(body, 16, name: "Standing").AlongTop(64, 88, 24, 24);

    public Placed Next(Action<Ui> body)
    {
        var panel = Ui.Box(name: "Next").AlongLeft(396, 24, 176, 24).On(Surface.Panel);
        body(new(panel.Node));
        return panel;
    }

    /// <summary>A grid of slots in two lanes, of which the lower one is set back.</summary>
    public Placed Grid(out ScrollView view, Action<Ui> body)
    {
        var area = Ui.ScrollRow(out view, _ => { }).Fill(444, 176, 0, 24);
        var content = view.Content;
        content.Get<HorizontalGroup>()!.Enabled = false;
        content.Add<GridSlots>();
        body(new(content));
        return area;
    }
}

/// <summary>A page with a table of places, names and values. The player's own row is light.</summary>
public sealed class TablePage(Ui ui) : TabbedPage(ui)
{
    public Placed Rows<T>(out T list) where T : Component, new() => Ui.Add(out list).Fill(24, 168, 336, 24);
}

/// <summary>A page that shows a result step by step: first a huge number in front of the sun, then the rewards.</summary>
public sealed class ResultPage(Ui ui) : Page(ui)
{
    /// <summary>The huge number of the result, which gets smaller in low windows.</summary>
    public Placed Numeral(out Label label)
    {
        Ui.Put<ResultSky>("Rays", out _).Fill();
        var placed = Ui.Text(out label, "", TextStyles.Result).At(24, 56, 520, 248);
        placed.Node.Add<FittedNumeral>();
        return placed;
    }

    /// <summary>The two drivers, each in a row 92 high.</summary>
    public Placed Drivers(Action<Ui> content) => Ui.Column(content, 8, Align.End, name: "Drivers").BottomLeft(24, 116, 496, 192);

    /// <summary>The list of everything that was earned.</summary>
    public Placed Ledger(Action<Ui> content) => Ui.Column(content, 0, name: "Ledger").Pad(24, 16, 24, 24).Right(24, 24, 696, 336).On(Surface.Panel);

    public Placed Progress(Action<Ui> content)
    {
        var panel = Ui.Box(name: "Progress").AlongRight(696, 24, 376, 116).On(Surface.Panel);
        content(new(panel.Node));
        return panel;
    }
}

/// <summary>A page for settings and long texts, with sections at the left and their rows beside them.</summary>
public sealed class FormPage : Page
{
    private readonly Ui _sections, _fields;
    private readonly List<Node> _pages = [];
    private readonly ToggleGroup _group;
    private readonly AsHighAsItsRows _panel;

    public FormPage(Ui ui) : base(ui)
    {
        Ui.Put<PassingCar>("Car", out _).AlongBottom(CarHeight).Hidden().As(out var car);
        _sections = new(Ui.Column(_ => { }, 8, name: "Sections").AlongLeft(280, 24, Top, 24).Node);
        _group = _sections.Node.Add<ToggleGroup>();
        _fields = new(Ui.Box(name: "Fields").Fill(320, Top, 24, Foot).On(Surface.Panel).Node);
        _panel = _fields.Node.Add<AsHighAsItsRows>();
        _panel.Below = car;
    }

    private const float Foot = 24, Around = 8, CarHeight = 230;

    /// <summary>Makes the panel only as high as its rows. If there is enough room below it, the player's car drives there.</summary>
    private sealed class AsHighAsItsRows : Component
    {
        private float _rest;

        public ScrollView? Shown { get; set; }
        public Node? Below { get; set; }

        protected override void OnLateFrame()
        {
            if (Shown?.Content.Rect is not { Height: > 0 } rows) return;
            var rest = MathF.Round(Math.Max(0, Node.Rect.Height + _rest - rows.Height - 2 * Around));
            if (rest == _rest) return;
            _rest = rest;
            Node.Rect.Fill(320, Top, 24, Foot + rest);
            Below?.SetActive(Foot + rest > CarHeight - 40);
        }
    }

    /// <summary>Adds a section: its name is at the left, and its rows are at the right while it is selected.</summary>
    public Placed Section(string text, string icon, Action<FormRows> inside)
    {
        var choice = _sections.Choice(out var toggle, ChoiceFace.Form.Row, row =>
        {
            var line = row.Row(line =>
            {
                line.Icon(icon, 22, TextColour.Soft);
                line.Text(out _, text, TextStyles.Button).Grow();
            }, 16).Fill(16, 0, 16);
        }).Tall(56);
        var page = _fields.Scroll(out var view, rows => inside(new FormRows(rows)), 0).Fill(24, Around, 24, Around).Node;
        _pages.Add(page);
        toggle.Group = _group;
        page.SetActive(_pages.Count == 1);
        if (_pages.Count == 1)
        {
            toggle.SetQuietly(true);
            _panel.Shown = view;
        }
        toggle.Changed.AddPermanent(on =>
        {
            page.SetActive(on);
            if (!on) return;
            view.NormalizedY = 1;
            _panel.Shown = view;
        });
        return choice;
    }
}

/// <summary>The rows of a section, each 64 high, with a name at the left and its control at the right.</summary>
public sealed class FormRows(Ui column)
{
    private bool _any;

    public Ui Column => column;

    public Placed Row(string text, Action<Ui> control, string? hint = null)
    {
        var placed = column.Row(row =>
        {
            row.Column(words =>
            {
                words.TextLine(text, TextColour.Bone);
                if (hint != null) words.Small(hint, TextColour.Faint);
            }, 0).Grow();
            control(row);
        }, 16).Tall(64);
        // The line above a row is a part of the row, so that both disappear together.
        if (_any) new Ui(placed.Node).Line().AlongTop(1).IgnoreLayout();
        _any = true;
        return placed;
    }

    public Placed Switch(out Toggle toggle, string text, string? hint = null) => Row(text, static control => control.Switch(out _), hint).Part(out toggle);

    public Placed Button(out Button button, string text, string action, ButtonKind kind = ButtonKind.Normal) =>
        Row(text, control => control.Button(out _, action, kind: kind).Size(200, 44)).Part(out button);
}

/// <summary>A loading page: the destination at the left, and the current step above a progress bar at the bottom.</summary>
public sealed class LoadingPage(Ui ui) : Page(ui)
{
    public Placed Progress(out Bar bar)
    {
        var placed = Ui.Bar(out bar, 8).AlongBottom(8, 80, 24, 24);
        bar.Color = Theme.Amber;
        return placed;
    }

    public Placed Progress(out Label step, out Bar bar)
    {
        Ui.TextLine(out step, "", TextColour.Soft).BottomLeft(24, 96, 800, 23);
        return Progress(out bar);
    }

    /// <summary>The progress as a percentage, above the right end of the bar.</summary>
    public Placed Percent(out Label label) => Ui.Value(out label).BottomRight(24, 96, 120, 23);
}

/// <summary>The page over a race: the standings at the left, the cars' consoles at the bottom, and the view of the track between them.</summary>
public sealed class RacePage(Ui ui) : Page(ui)
{
    private const float Edge = 16;

    public Placed Board(Action<Ui> content)
    {
        var board = Ui.Box(name: "Board").AlongLeft(232, Edge, Edge, Edge);
        content(new(board.Node));
        return board;
    }

    /// <summary>The lap and the weather, at the top.</summary>
    public Placed Head(Action<Ui> content) => Ui.Row(content, 16, name: "Head").At(264, Edge, 560, 48);

    /// <summary>The buttons at the top right, each 48 wide.</summary>
    public Placed Buttons(Action<Ui> content) => Ui.Row(content, 8, Align.End, name: "Buttons").Right(Edge, Edge, 400, 48);

    /// <summary>The banners of race control, in the middle above the view, as far as the commentary at their left leaves room.</summary>
    public void Control(Action<Ui> content)
    {
        var area = new Ui(Ui.Box(name: "RaceControl").AlongTop(300, 84, 308).Node);
        content(new(area.Column(_ => { }, 6).Share(.5f, 0, .5f, 1).Wide(448).Node));
    }

    /// <summary>One console for each car. They share the width beside the standings.</summary>
    public void Consoles(Action<Ui> content) => content(new(Ui.Row(_ => { }, 8, stretch: true, name: "Consoles").AlongBottom(116, Edge, 264, Edge).Node));
}

/// <summary>The home page. A live scene fills the page, with the entries to other pages round it.</summary>
public sealed class HubPage(Ui ui) : Page(ui)
{
    public Placed Shortcuts(Action<Ui> content) => Ui.Row(content, 8, name: "Shortcuts").At(24, 96, 800, 48);

    /// <summary>The main entry at the right. Its picture gets smaller in low windows.</summary>
    public Placed Entry(Action<Ui> content)
    {
        var panel = Ui.Box(name: "Entry").AlongRight(352, 24, Top, 280).On(Surface.Panel);
        content(new(panel.Node));
        return panel;
    }

    /// <summary>Three more entries below the main one, each 70 high.</summary>
    public Placed Entries(Action<Ui> content) => Ui.Column(content, 0, name: "Entries").Pad(24, 10, 24, 10).BottomRight(24, 24, 352, 240).On(Surface.Panel);

    /// <summary>The tiles at the lower left, each 120 high.</summary>
    public Placed Tiles(Action<Ui> content) => Ui.Row(content, 16, stretch: true, name: "Tiles").AlongBottom(120, 24, 24, 392);
}
