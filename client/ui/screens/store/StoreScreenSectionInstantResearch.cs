using SkiaSharp;

/// <summary>
/// Shows the team's own engine beside the packs of tokens that finish
/// its research at once, and how many of these tokens the player has.
/// </summary>
public sealed class StoreScreenSectionInstantResearch : UIElement
{
    public CarPartView customEngine;
    public UICustomEngineButtons engineButtons;
    public Label engineName, instantResearchTokensText;
    private PartOrTrophyPicture _engineBackground = null!;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(224, 270);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out _engineBackground).Fill(0, 0, 0, 116);
        _engineBackground.Kind = PartOrTrophy.None;
        ui.Add(out customEngine).Fill(16, 4, 16, 118);
        customEngine.ShouldDrawOnlyOnce = true;
        customEngine.Yaw = 40;
        ui.Name(out engineName).AlongBottom(22, 82, 16, 12);
        engineName.IsPlainText = true;
        ui.Small(out instantResearchTokensText).AlongBottom(18, 64, 16, 12).ShrinkToFit(11);
        ui.Add(out engineButtons).AlongBottom(UICustomEngineButtons.Height, 12, 12, 4);
    }

    /// <param name="available">Whether there is a pack to buy; otherwise nothing is shown.</param>
    public void Setup(bool available)
    {
        var engine = available ? Game.instance.customEngineManager.customEngine : null;
        Node.SetActive(engine != null);
        if (engine == null) return;
        var engineLook = EngineLooks.GetLook(engine);
        var backgroundColours = new UIEngineColours(engineLook.First, engineLook.Second).gradient;
        _engineBackground.Top = backgroundColours.From;
        _engineBackground.BackgroundBottomColour = backgroundColours.To;
        _engineBackground.Glow = engineLook.First.Alpha(.5f);
        customEngine.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
        engineName.Text = engine.Name;
        instantResearchTokensText.Text = StoreScreen.ResearchTokensText;
        engineButtons.Setup(engine);
    }
}
