/// <summary>
/// Shows all components of the interface in use, on pages by topic, so that a developer sees
/// what he can use for a new screen. Includes components that no screen uses at the moment.
/// </summary>
public static partial class ComponentGallery
{
    private static readonly Dictionary<string, Action<UIBuilder>> Pages = new()
    {
        ["controls"] = LayoutControlSamples,
        ["cards"] = LayoutCardSamples,
        ["identity"] = LayoutSymbolSamples,
        ["widgets"] = LayoutCommonWidgets,
        ["stats"] = LayoutStatSamples,
        ["shop"] = LayoutShopSamples,
        ["grid"] = LayoutPreRaceSamples,
        ["race"] = LayoutRaceWidgets,
        ["orders"] = LayoutRaceMenuSamples,
        ["finish"] = LayoutPostRaceSamples,
        ["scenery"] = LayoutScenerySamples,
        ["people"] = LayoutPersonSamples,
        ["drivers"] = LayoutDriverSamples,
        ["flags"] = LayoutFlagSamples,
        ["formats"] = LayoutTextFormatSamples,
    };

    public static IEnumerable<string> PageNames => Pages.Keys;

    public static Node Open(string name)
    {
        var page = new Node(name);
        page.Add<Canvas>().SortingOrder = 100;
        var ui = new UIBuilder(page);
        ui.Put<Graphic>("Ground", out var background).Fill();
        background.Painter = static (canvas, rect) =>
            canvas.Fill(rect, ShapeUtility.Down(rect, Theme.FromHex("1A1C30"), Theme.FromHex("0F111B")));
        Pages[name](ui);
        return page;
    }

    /// <summary>Opens all pages of the gallery, with arrows to go from page to page.</summary>
    public static void OpenAllPages()
    {
        Node[] pages = [.. PageNames.Select(Open)];
        var pageArrowsCanvas = new Node("Leaf");
        pageArrowsCanvas.Add<Canvas>().SortingOrder = 101;
        new UIBuilder(pageArrowsCanvas).Stepper(out var pageStepper).BottomRight(8, 8, 200, 48);
        pageStepper.isListCyclic = true;
        pageStepper.Setup([.. PageNames], Show);
        Show();

        void Show() => GameUtility.SetActive(pages, true, pageStepper.index);
    }

    /// <summary>
    /// Adds a component to a control and sets its fields while the control
    /// is inactive, so that the fields are set when the component starts.
    /// </summary>
    private static T AddComponent<T>(Node to, Action<T>? set = null) where T : Component, new()
    {
        to.SetActive(false);
        var part = to.Add<T>();
        set?.Invoke(part);
        to.SetActive(true);
        return part;
    }

    private static T AddComponent<T>(Component to, Action<T>? set = null) where T : Component, new() =>
        AddComponent(to.Node, set);

    /// <summary>Places small components in columns, each below a caption that says what it does.</summary>
    private sealed class SampleTileGrid(UIBuilder page)
    {
        private const float TileWidth = 412, TileHeight = 62, Gap = 8;
        private const int RowCount = 9;

        private int _tileCount;

        public UIBuilder Add(string name)
        {
            var column = _tileCount / RowCount;
            var row = _tileCount++ % RowCount;
            UIBuilder content = null!;
            page.Box(tile =>
            {
                tile.Small(name, TextColour.Faint).At(8, 2, TileWidth - 16, 16);
                tile.Box(box => content = box).Fill(8, 18, 8, 2);
            }, name).On(Surface.Row).At(12 + column * (TileWidth + Gap), 8 + row * (TileHeight + Gap), TileWidth,
                TileHeight);
            return content;
        }

        public void Add(string name, Action<UIBuilder> row) => Add(name).Row(row).Fill();
    }
}
