/// <summary>A colour that the player can choose for the team's own engine.</summary>
public sealed class CustomEngineColourWidget : UIElement
{
    public Button selectButton;
    private Graphic _swatch = null!;
    private bool _isChosen;
    /// <summary>
    /// The empty default lets a click before Setup do nothing instead of failing on null.
    /// </summary>
    private Action<int> _onSelect = _ => { };

    public int Colour { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out selectButton, press => press.Put("Swatch", out _swatch).Fill()).Fill();
        // The swatch covers the whole button, so it has to let touches through to it.
        _swatch.CatchesTouches = false;
        // The painter reads Colour and _isChosen when it runs, not when it is assigned, so one
        // painter serves every later state.
        _swatch.Painter = (canvas, rect) =>
        {
            // The colour is inset by 4 and the outline by 1, so the ring of a chosen colour lies
            // around the swatch and doesn't cover it.
            canvas.Fill(rect.Inset(4, 4), CustomEngineManager.GetColour(Colour), Theme.CornerRadius);
            if (_isChosen) canvas.Outline(rect.Inset(1, 1), Theme.Bone, 2, Theme.CornerRadius + 2);
        };
    }

    /// <summary>
    /// The handler is added once and looks up the callback and the colour at the click. Setup can
    /// therefore be called again without stacking handlers.
    /// </summary>
    protected override void OnCreate() => selectButton.Clicked.AddPermanent(() => _onSelect(Colour));

    public void Setup(int colour, Action<int> select)
    {
        Colour = colour;
        _onSelect = select;
    }

    public void SetChosen(bool on)
    {
        _isChosen = on;
        // A new _isChosen becomes visible only when the painter runs again.
        _swatch.Repaint();
    }
}

/// <summary>A mode or trait that the player can choose for a slot of the team's own engine.</summary>
public sealed class UIEngineTraitOrModeChoice : UIElement
{
    public Toggle toggle;
    public Icon icon;
    public Label title, description;
    private Action<int> _onSelect = _ => { };

    public int Id { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 64;
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Row, row => row.Row(content =>
        {
            content.Icon(out icon, "", 28, TextColour.Soft);
            content.Column(texts =>
            {
                texts.Name(out title);
                texts.Small(out description);
            }, 0).Grow();
        }, 14).Fill(16, 0, 12)).Fill();
    }

    /// <summary>
    /// The new state of the toggle is ignored: turning a row on or off reports its Id alike, and
    /// the receiver decides which rows end up on.
    /// </summary>
    protected override void OnCreate() => toggle.Changed.AddPermanent(_ => _onSelect(Id));

    public void ShowTrait(int trait, Action<int> select)
    {
        // An unknown trait still gets a row with its id, but with empty texts and a star.
        var data = Game.instance.traitManager.GetTrait(trait);
        Fill(trait, data?.name ?? "", data?.description ?? "", select);
        icon.Name = data?.iconName ?? "star";
        icon.Color = Theme.Bone;
    }

    public void ShowMode(EngineMode mode, Action<int> select)
    {
        // The number of the mode serves as the Id, so the receiver can treat it like a trait id.
        Fill((int)mode, SimLocalisation.GetEningeModeID(mode), SimLocalisation.GetEningeModeDescriptionID(mode),
            select);
        UIEngineModeIcon.SetupIconLarge(icon, mode);
    }

    private void Fill(int id, string name, string descriptionKey, Action<int> select)
    {
        Id = id;
        _onSelect = select;
        // Rows are reused, so an old selection must be cleared. An event here would already reach
        // the new callback with the new Id and select the row by itself.
        toggle.SetWithoutEvent(false);
        title.SetLocalisedText(name);
        description.SetLocalisedText(descriptionKey);
    }
}
