using Career;

/// <summary>An engine in one line. What a team calls its own stands there as it was typed.</summary>
public sealed class UIEngineName : UIElement
{
    public Label engineName;

    protected override void Layout(Ui ui)
    {
        ui.Fact(out engineName, Texts.OrdersEngine, "engine").Fill();
        engineName.Plain = true;
    }

    /// <summary>An opponent's own engine has only its kind until the backend has told its name.</summary>
    public void Setup(Team team, EngineInventoryItem? engine) =>
        engineName.Text = engine == null ? "" : team is OpponentTeam ? Localisation.Localise(engine.name) : EngineLooks.NameOf(engine);
}
