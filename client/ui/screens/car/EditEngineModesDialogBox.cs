/*
 * Shows the engine modes of one car, either in the widget for ordinary engines or in the slots for
 * the team's own engine. Show stores the car's engine, fills the dialog and listens for updates of
 * the own engine, so that Refresh redraws it while it is open. OnDeactivate ends this and clears
 * the stored engine, which also marks whether there is anything to clean up.
 */
using Career;

/// <summary>The modes of the engine in one car, chosen without leaving the page that shows the car.</summary>
public class EditEngineModesDialogBox : UIDialogBox
{
    public Label engineName;
    public UIUpgradeEngineModesWidget modes;
    public UICustomEngineTraitAndModeSlots customEngineModes;
    private EngineInventoryItem? _engine;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(680, 680, dialog =>
    {
        closesWithPage = true;
        dialog.Title(out engineName);
        engineName.IsPlainText = true;
        dialog.Content.Box(slots =>
        {
            // Both views fill the same box, so Refresh must keep just one of them active.
            slots.Add(out modes).Fill();
            slots.Add(out customEngineModes).Fill();
        }).Grow();
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    public void Show(int car)
    {
        // For a car without an engine the dialog stays closed and nothing is subscribed.
        if (Game.instance.player.team.GetCar(car).engine is not { } engine) return;
        _engine = engine;
        engineName.Text =
            $"{EngineLooks.GetName(engine)} · {Localisation.Localise(car == 0 ? Texts.Car1 : Texts.Car2)}";
        Refresh();
        Game.instance.customEngineManager.CustomEngineUpdated += Refresh;
        Open();
    }

    private void Refresh()
    {
        if (_engine is not { } engine) return;
        modes.SetActive(!engine.isCustomEngine);
        customEngineModes.SetActive(engine.isCustomEngine);
        if (engine.isCustomEngine)
            customEngineModes.ShowModes();
        else
            modes.Setup(engine);
    }

    protected override void OnDeactivate()
    {
        // A null engine means that Show never got as far as subscribing, or that the cleanup is
        // already done.
        if (_engine == null) return;
        _engine = null;
        if (Game.IsActive()) Game.instance.customEngineManager.CustomEngineUpdated -= Refresh;
        modes.CleanUp();
    }
}
