using Career;

/// <summary>
/// The name of an engine in one line. A name that a player has typed is shown exactly as he typed it.
/// </summary>
public sealed class UIEngineName : UIElement
{
    public Label engineName;

    protected override void Layout(UIBuilder ui)
    {
        ui.ValueRow(out engineName, Texts.OrdersEngine, "engine").Fill();
        engineName.IsPlainText = true;
    }

    /// <summary>
    /// For an engine that an opponent has built himself, shows only a
    /// general name, because this widget doesn't know what he calls it.
    /// </summary>
    public void Setup(Team team, EngineInventoryItem? engine) =>
        engineName.Text = engine == null ? ""
            : team is OpponentTeam ? Localisation.Localise(engine.name)
            : EngineLooks.GetName(engine);
}
