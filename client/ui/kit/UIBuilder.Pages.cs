public sealed partial class UIBuilder
{
    /// <summary>
    /// Creates the node that holds everything on a page, and that glides in when the page is entered.
    /// </summary>
    private UIBuilder CreatePage(SkyArt.EveningSky eveningSky)
    {
        if (Node.Get<UIScreen>() is { } screen) screen.eveningSky = eveningSky;
        var page = Box(name: "Page");
        var animator = page.Node.Add<Animator>();
        animator.Add("Forward", CreatePageMotion(24)).Add("Back", CreatePageMotion(-24));
        return new(page.Node);
    }

    private static Motion CreatePageMotion(float from) => Motion.FromFrames(12, Ease.InOutCubic, (node, t) =>
    {
        node.Rect.Opacity = Math.Min(1, t * 1.6f);
        node.Rect.Shift = new(from * (1 - t), 0);
    });

    public void LayoutMenuPage(Action<MenuPage> layoutPage) =>
        layoutPage(new MenuPage(CreatePage(SkyArt.EveningSky.Bright)));

    public void LayoutListPage(Action<ListPage> layoutPage) =>
        layoutPage(new ListPage(CreatePage(SkyArt.EveningSky.Default)));

    public void LayoutSingleItemPage(Action<SingleItemPage> layoutPage) =>
        layoutPage(new SingleItemPage(CreatePage(SkyArt.EveningSky.Person)));

    public void LayoutTwoCarsPage(Action<TwoCarsPage> layoutPage) =>
        layoutPage(new TwoCarsPage(CreatePage(SkyArt.EveningSky.Default)));

    public void LayoutShopPage(Action<ShopPage> layoutPage) =>
        layoutPage(new ShopPage(CreatePage(SkyArt.EveningSky.Shop)));

    public void LayoutLargePicturePage(Action<LargePicturePage> layoutPage) =>
        layoutPage(new LargePicturePage(CreatePage(SkyArt.EveningSky.Default)));

    public void LayoutStaggeredGridPage(Action<StaggeredGridPage> layoutPage) =>
        layoutPage(new StaggeredGridPage(CreatePage(SkyArt.EveningSky.Grid)));

    public void LayoutTablePage(Action<TablePage> layoutPage) =>
        layoutPage(new TablePage(CreatePage(SkyArt.EveningSky.Default)));

    public void LayoutRaceResultPage(Action<RaceResultPage> layoutPage) =>
        layoutPage(new RaceResultPage(CreatePage(SkyArt.EveningSky.Bright)));

    public void LayoutFormPage(Action<FormPage> layoutPage) =>
        layoutPage(new FormPage(CreatePage(SkyArt.EveningSky.Default)));

    public void LayoutLoadingPage(Action<LoadingPage> layoutPage) =>
        layoutPage(new LoadingPage(CreatePage(SkyArt.EveningSky.Person)));

    public void LayoutRaceHudPage(Action<RaceHudPage> layoutPage) =>
        layoutPage(new RaceHudPage(CreatePage(SkyArt.EveningSky.Default)));
}

/// <summary>What all pages have: elements with a position of their own, and the buttons at the bottom right.</summary>
public abstract class Page(UIBuilder ui)
{
    private UIBuilder? _buttonRow;

    /// <summary>The area of the whole page. Use it for elements that this kind of page has no method for.</summary>
    public UIBuilder Ui { get; } = ui;

    /// <summary>
    /// Panels keep this distance from the edges of the page: <c>SpaceForButtons</c> from the
    /// bottom edge, where the buttons are, and <c>Top</c> from the top edge, where the top bar is.
    /// </summary>
    protected const float SpaceForButtons = 96, Top = 88;

    private UIBuilder ButtonRow => _buttonRow ??=
        new(Ui.Row(_ => { }, 24, Align.End, name: "Actions").BottomRight(24, 16, 860, 56).Node);

    /// <summary>
    /// The page's main button, in amber. Add the other buttons first, because they are to the left of it.
    /// </summary>
    public PlacedElement MainButton(out Button button, string text = "", string trailingIcon = "forward") =>
        ButtonRow.MainButton(out button, text, trailingIcon).MinSize(220);

    public PlacedElement Second(out Button button, string text = "", string icon = "") =>
        ButtonRow.Button(out button, text, icon).MinSize(112);

    /// <summary>Adds a button with a price to the row of buttons at the bottom right.</summary>
    public PlacedElement PriceButton<T>(out T button) where T : Component, new() =>
        ButtonRow.Add(out button).Size(280, 56);

    /// <summary>Adds a widget to the page. The caller has to set its position.</summary>
    public PlacedElement Add<T>(out T element) where T : Component, new() => Ui.Add(out element);
}

/// <summary>A page whose content is chosen by tabs at the top left.</summary>
public abstract class TabbedPage(UIBuilder ui) : Page(ui)
{
    private UIBuilder? _tabs;

    private UIBuilder Tabs => _tabs ??= new(Ui.Tabs(_ => { }).At(32, 84, 760, 40).Node);

    public PlacedElement Tab(out Toggle toggle, string text) => AddToTabGroup(Tabs.Tab(out toggle, text));

    /// <summary>A tab with a count after its name.</summary>
    public PlacedElement Tab(out Toggle toggle, string text, out Label count) =>
        AddToTabGroup(Tabs.Tab(out toggle, text, out count));

    private PlacedElement AddToTabGroup(PlacedElement tab)
    {
        UIBuilder.JoinGroup(_tabs!.Node);
        return tab;
    }
}

/// <summary>A page with a list, and the details of the selected item at the right.</summary>
public sealed class ListPage(UIBuilder ui) : TabbedPage(ui)
{
    /// <summary>The headings of the columns. Those by which the list can be sorted are toggles.</summary>
    public void LayoutColumnHeaders(Action<UIBuilder> layoutContent) =>
        layoutContent(new(Ui.Box(name: "Heads").AlongTop(32, 132, 24, 496).Node));

    public PlacedElement List<T>(out T list) where T : Component, new() => Ui.Add(out list).Fill(24, 170, 496, 32);

    /// <summary>The panel at the right with the details of the selected item.</summary>
    public PlacedElement LayoutDetailPanel(Action<UIBuilder> layoutContent)
    {
        var panel = Ui.Box(name: "Detail").AlongRight(432, 24, Top, SpaceForButtons).On(Surface.Panel);
        layoutContent(new(panel.Node));
        return panel;
    }
}

/// <summary>A page about one person or thing, which is shown large, with its details beside it.</summary>
public sealed class SingleItemPage(UIBuilder ui) : Page(ui)
{
    /// <summary>The area for the large person or thing, 464 wide, from the top bar down to the lower edge.</summary>
    public void LayoutLargeItem(Action<UIBuilder> layoutContent) =>
        layoutContent(new(Ui.Box(name: "Subject").AlongLeft(464, 24, Top).Node));

    public PlacedElement LayoutStatsPanel(Action<UIBuilder> layoutContent) =>
        Panel(layoutContent).AlongRight(364, 404, Top, SpaceForButtons);

    /// <summary>The upper one of the two panels at the right edge, which share the height.</summary>
    public PlacedElement LayoutUpperPanel(Action<UIBuilder> layoutContent) =>
        HalfHeightPanel(layoutContent, upperHalf: 1, -Top);

    public PlacedElement LayoutLowerPanel(Action<UIBuilder> layoutContent) =>
        HalfHeightPanel(layoutContent, upperHalf: 0, SpaceForButtons);

    private PlacedElement HalfHeightPanel(Action<UIBuilder> layoutContent, float upperHalf, float y)
    {
        var panel = Panel(layoutContent);
        var rect = panel.Node.Rect;
        rect.AnchorMin = new(1, upperHalf / 2);
        rect.AnchorMax = new(1, upperHalf / 2 + .5f);
        rect.Pivot = new(1, upperHalf);
        rect.Position = new(-24, y);
        // Both panels are equally high, and 16 apart.
        rect.SizeBeyondAnchors = new(364, -(Top + 16 + SpaceForButtons) / 2);
        return panel;
    }

    private PlacedElement Panel(Action<UIBuilder> layoutContent) =>
        Ui.Column(layoutContent, 0, name: "Panel").Pad(24, 16, 24, 16).On(Surface.Panel);
}

/// <summary>A page with the team's two cars side by side, and one row of cards for both.</summary>
public sealed class TwoCarsPage(UIBuilder ui) : Page(ui)
{
    /// <summary>
    /// The height that the two cars' panels leave free below them. Make it smaller if the page has no row of cards.
    /// </summary>
    public float FooterHeight { get; set; } = 248;

    private readonly Node?[] _carPanels = new Node?[2];

    public PlacedElement LayoutFirstCar(Action<UIBuilder> layoutContent) => AddCarPanel(layoutContent, 0);
    public PlacedElement LayoutSecondCar(Action<UIBuilder> layoutContent) => AddCarPanel(layoutContent, 1);

    private PlacedElement AddCarPanel(Action<UIBuilder> layoutContent, int side)
    {
        var panel = Ui.Box(name: side == 0 ? "Car 01" : "Car 02").On(Surface.Panel);
        _carPanels[side] = panel.Node;
        SetFooterHeight(FooterHeight);
        layoutContent(new(panel.Node));
        return panel;
    }

    /// <summary>Changes the height that the two cars' panels leave free below them.</summary>
    public void SetFooterHeight(float height)
    {
        FooterHeight = height;
        for (var side = 0; side < 2; side++)
        {
            if (_carPanels[side]?.Rect is not { } rect) continue;
            rect.AnchorMin = new(side * .5f, 0);
            rect.AnchorMax = new(side * .5f + .5f, 1);
            rect.Pivot = new(.5f, .5f);
            rect.Position = new(side == 0 ? 8 : -8, (FooterHeight - Top) / 2);
            rect.SizeBeyondAnchors = new(-32, -Top - FooterHeight);
        }
    }
}

/// <summary>A shop page with one large offer and a list of cards.</summary>
public sealed class ShopPage(UIBuilder ui) : TabbedPage(ui)
{
    public PlacedElement LayoutMainOffer(Action<UIBuilder> cards)
    {
        var panel = Ui.Box(name: "Lead").AlongLeft(512, 24, 140, 24).On(Surface.Panel);
        cards(new(panel.Node));
        return panel;
    }

    /// <summary>
    /// Cards in two rows, or in one if there are only a few. They fill the page, and scroll sideways if there are more.
    /// </summary>
    public PlacedElement LayoutCards(out ScrollView view, Action<UIBuilder> cards)
    {
        var area = Ui.ScrollableRow(out view, _ => { }).Fill(552, 140, 0, 24);
        var content = view.Content;
        content.Get<HorizontalGroup>()!.Enabled = false;
        content.Add<TwoRowLayout>();
        cards(new(content));
        return area;
    }
}

/// <summary>A page that is filled by one large object, such as a car.</summary>
public sealed class LargePicturePage(UIBuilder ui) : Page(ui)
{
    /// <summary>The panel with facts at the right, only as high as its content.</summary>
    public PlacedElement LayoutFactsPanel(Action<UIBuilder> layoutContent) =>
        Ui.Column(layoutContent, 8, name: "Facts").Pad(24, 16, 24, 16).FitToContent().Right(24, Top, 344, 100)
            .On(Surface.Panel);

    /// <summary>A row of cards along the bottom, each 182 by 120.</summary>
    public PlacedElement LayoutCardRow(out ScrollView view, Action<UIBuilder> layoutContent) =>
        Ui.ScrollableRow(out view, layoutContent).AlongBottom(120, 24, 24, 260);
}

/// <summary>
/// A page of steps in a fixed order, such as championships. The next one is
/// large at the left, with the others behind it like cars on a starting grid.
/// </summary>
public sealed class StaggeredGridPage(UIBuilder ui) : Page(ui)
{
    /// <summary>The player's progress: a badge, a bar, and a button at the right.</summary>
    public PlacedElement LayoutProgressRow(Action<UIBuilder> body) =>
        Ui.Row(body, 16, name: "Standing").AlongTop(64, 88, 24, 24);

    public PlacedElement LayoutFeaturedItem(Action<UIBuilder> body)
    {
        var panel = Ui.Box(name: "Next").AlongLeft(396, 24, 176, 24).On(Surface.Panel);
        body(new(panel.Node));
        return panel;
    }

    /// <summary>Lays out slots in two rows. The lower row is shifted to the right, as on a starting grid.</summary>
    public PlacedElement LayoutStaggeredGrid(out ScrollView view, Action<UIBuilder> body)
    {
        var area = Ui.ScrollableRow(out view, _ => { }).Fill(444, 176, 0, 24);
        var content = view.Content;
        content.Get<HorizontalGroup>()!.Enabled = false;
        content.Add<StartingGridLayout>();
        body(new(content));
        return area;
    }
}

/// <summary>A page with a table of places, names and values. The player's own row is light.</summary>
public sealed class TablePage(UIBuilder ui) : TabbedPage(ui)
{
    public PlacedElement RowList<T>(out T list) where T : Component, new() => Ui.Add(out list).Fill(24, 168, 336, 24);
}

/// <summary>
/// A page that shows a result step by step: first a huge number in front of the sun, then the rewards.
/// </summary>
public sealed class RaceResultPage(UIBuilder ui) : Page(ui)
{
    /// <summary>The huge number of the result, which gets smaller in low windows.</summary>
    public PlacedElement AddMainResultNumber(out Label label)
    {
        Ui.Put<ResultBackground>("Rays", out _).Fill();
        var element = Ui.Text(out label, "", TextStyles.Result).At(24, 56, 520, 248);
        element.Node.Add<ResultNumberFontScaler>();
        return element;
    }

    /// <summary>The two drivers, each in a row 92 high.</summary>
    public PlacedElement LayoutDrivers(Action<UIBuilder> layoutContent) =>
        Ui.Column(layoutContent, 8, Align.End, name: "Drivers").BottomLeft(24, 116, 496, 192);

    /// <summary>The list of everything that was earned.</summary>
    public PlacedElement LayoutEarningsList(Action<UIBuilder> layoutContent) =>
        Ui.Column(layoutContent, 0, name: "Ledger").Pad(24, 16, 24, 24).Right(24, 24, 696, 336).On(Surface.Panel);

    public PlacedElement LayoutChampionshipProgressPanel(Action<UIBuilder> layoutContent)
    {
        var panel = Ui.Box(name: "Progress").AlongRight(696, 24, 376, 116).On(Surface.Panel);
        layoutContent(new(panel.Node));
        return panel;
    }
}

/// <summary>A page for settings and long texts, with sections at the left and their rows beside them.</summary>
public sealed class FormPage : Page
{
    private readonly UIBuilder _sectionList, _rowsPanel;
    private readonly List<Node> _sectionContents = [];
    private readonly ToggleGroup _sectionToggleGroup;
    private readonly PanelHeightFitter _panelFitter;

    public FormPage(UIBuilder ui) : base(ui)
    {
        Ui.Put<BackgroundCarPicture>("Car", out _).AlongBottom(BackgroundCarHeight).Hidden().GetNode(out var car);
        _sectionList = new(Ui.Column(_ => { }, 8, name: "Sections").AlongLeft(280, 24, Top, 24).Node);
        _sectionToggleGroup = _sectionList.Node.Add<ToggleGroup>();
        _rowsPanel = new(Ui.Box(name: "Fields").Fill(320, Top, 24, BottomMargin).On(Surface.Panel).Node);
        _panelFitter = _rowsPanel.Node.Add<PanelHeightFitter>();
        _panelFitter.CarBelowPanel = car;
    }

    private const float BottomMargin = 24, RowMargin = 8, BackgroundCarHeight = 230;

    /// <summary>
    /// Makes the panel only as high as its rows. If this leaves enough
    /// room below the panel, a picture of the player's car is shown there.
    /// </summary>
    private sealed class PanelHeightFitter : Component
    {
        private float _unusedHeight;

        public ScrollView? SelectedSectionScrollView { get; set; }
        public Node? CarBelowPanel { get; set; }

        protected override void OnLateFrame()
        {
            if (SelectedSectionScrollView?.Content.Rect is not { Height: > 0 } rows) return;
            var unusedHeight = MathF.Round(Math.Max(0, Node.Rect.Height + _unusedHeight - rows.Height - 2 * RowMargin));
            if (unusedHeight == _unusedHeight) return;
            _unusedHeight = unusedHeight;
            Node.Rect.Fill(320, Top, 24, BottomMargin + unusedHeight);
            CarBelowPanel?.SetActive(BottomMargin + unusedHeight > BackgroundCarHeight - 40);
        }
    }

    /// <summary>Adds a section: its name is at the left, and its rows are at the right while it is selected.</summary>
    public PlacedElement Section(string text, string icon, Action<FormRows> layoutRows)
    {
        var sectionButton = _sectionList.SelectableItem(out var toggle, SelectableItemGraphic.ControlKind.Row, row =>
        {
            var iconAndTextRow = row.Row(iconAndTextRow =>
            {
                iconAndTextRow.Icon(icon, 22, TextColour.Soft);
                iconAndTextRow.Text(out _, text, TextStyles.Button).Grow();
            }, 16).Fill(16, 0, 16);
        }).Height(56);
        var sectionRows = _rowsPanel.ScrollableColumn(out var view, rows => layoutRows(new FormRows(rows)), 0)
            .Fill(24, RowMargin, 24, RowMargin).Node;
        _sectionContents.Add(sectionRows);
        toggle.Group = _sectionToggleGroup;
        sectionRows.SetActive(_sectionContents.Count == 1);
        if (_sectionContents.Count == 1)
        {
            toggle.SetWithoutEvent(true);
            _panelFitter.SelectedSectionScrollView = view;
        }
        toggle.Changed.AddPermanent(on =>
        {
            sectionRows.SetActive(on);
            if (!on) return;
            view.NormalizedY = 1;
            _panelFitter.SelectedSectionScrollView = view;
        });
        return sectionButton;
    }
}

/// <summary>The rows of a section, each 64 high, with a name at the left and its control at the right.</summary>
public sealed class FormRows(UIBuilder column)
{
    private bool _hasRows;

    public UIBuilder Column => column;

    public PlacedElement Row(string text, Action<UIBuilder> layoutControl, string? hint = null)
    {
        var element = column.Row(row =>
        {
            row.Column(textColumn =>
            {
                textColumn.TextLine(text, TextColour.Bone);
                if (hint != null) textColumn.Small(hint, TextColour.Faint);
            }, 0).Grow();
            layoutControl(row);
        }, 16).Height(64);
        // The line above a row is a part of the row, so that both disappear together.
        if (_hasRows) new UIBuilder(element.Node).Line().AlongTop(1).IgnoreLayout();
        _hasRows = true;
        return element;
    }

    public PlacedElement Switch(out Toggle toggle, string text, string? hint = null) =>
        Row(text, static row => row.Switch(out _), hint).GetComponent(out toggle);

    public PlacedElement Button(out Button button, string text, string action, ButtonKind kind = ButtonKind.Normal) =>
        Row(text, row => row.Button(out _, action, kind: kind).Size(200, 44)).GetComponent(out button);
}

/// <summary>
/// A loading page: the destination at the left, and the current step above a progress bar at the bottom.
/// </summary>
public sealed class LoadingPage(UIBuilder ui) : Page(ui)
{
    public PlacedElement ProgressBar(out ValueBar bar)
    {
        var element = Ui.Bar(out bar, 8).AlongBottom(8, 80, 24, 24);
        bar.Color = Theme.Amber;
        return element;
    }

    public PlacedElement ProgressBar(out Label step, out ValueBar bar)
    {
        Ui.TextLine(out step, "", TextColour.Soft).BottomLeft(24, 96, 800, 23);
        return ProgressBar(out bar);
    }

    /// <summary>Shows the progress as a percentage, above the right end of the progress bar.</summary>
    public PlacedElement PercentLabel(out Label label) => Ui.Value(out label).BottomRight(24, 96, 120, 23);
}

/// <summary>
/// The page during a race: the standings at the left, the controls of the player's cars at the bottom, and the track.
/// </summary>
public sealed class RaceHudPage(UIBuilder ui) : Page(ui)
{
    private const float PageMargin = 16;

    public PlacedElement LayoutStandings(Action<UIBuilder> layoutContent)
    {
        var board = Ui.Box(name: "Board").AlongLeft(232, PageMargin, PageMargin, PageMargin);
        layoutContent(new(board.Node));
        return board;
    }

    /// <summary>Lays out the row at the top of the screen, with the lap and the weather.</summary>
    public PlacedElement LayoutHeaderRow(Action<UIBuilder> layoutContent) =>
        Ui.Row(layoutContent, 16, name: "Head").At(264, PageMargin, 560, 48);

    /// <summary>The buttons at the top right, each 48 wide.</summary>
    public PlacedElement LayoutButtons(Action<UIBuilder> layoutContent) =>
        Ui.Row(layoutContent, 8, Align.End, name: "Buttons").Right(PageMargin, PageMargin, 400, 48);

    /// <summary>The banners of race control, above the view of the track and to the right of the commentary.</summary>
    public void LayoutRaceControlMessages(Action<UIBuilder> layoutContent)
    {
        var area = new UIBuilder(Ui.Box(name: "RaceControl").AlongTop(300, 84, 308).Node);
        layoutContent(new(area.Column(_ => { }, 6).Anchor(.5f, 0, .5f, 1).Width(448).Node));
    }

    /// <summary>
    /// Lays out the controls of the player's cars, which share the width to the right of the standings.
    /// </summary>
    public void LayoutCarControls(Action<UIBuilder> layoutContent) =>
        layoutContent(new(Ui.Row(_ => { }, 8, hasFullHeightChildren: true, name: "Consoles")
            .AlongBottom(116, PageMargin, 264, PageMargin).Node));
}

/// <summary>The home page. A 3D scene fills the page, and the buttons round it lead to other pages.</summary>
public sealed class MenuPage(UIBuilder ui) : Page(ui)
{
    public PlacedElement LayoutShortcuts(Action<UIBuilder> layoutContent) =>
        Ui.Row(layoutContent, 8, name: "Shortcuts").At(24, 96, 800, 48);

    /// <summary>The largest button to another page, at the right. Its picture gets smaller in low windows.</summary>
    public PlacedElement LayoutLargestButton(Action<UIBuilder> layoutContent)
    {
        var panel = Ui.Box(name: "Entry").AlongRight(352, 24, Top, 280).On(Surface.Panel);
        layoutContent(new(panel.Node));
        return panel;
    }

    /// <summary>Three more buttons to other pages, below the largest one. Each is 70 high.</summary>
    public PlacedElement LayoutNavigationButtons(Action<UIBuilder> layoutContent) =>
        Ui.Column(layoutContent, 0, name: "Entries").Pad(24, 10, 24, 10).BottomRight(24, 24, 352, 240)
            .On(Surface.Panel);

    /// <summary>The tiles at the lower left, each 120 high.</summary>
    public PlacedElement LayoutTiles(Action<UIBuilder> layoutContent) => Ui
        .Row(layoutContent, 16, hasFullHeightChildren: true, name: "Tiles").AlongBottom(120, 24, 24, 392);
}
