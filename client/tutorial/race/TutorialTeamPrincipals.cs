using System.Text.Json.Serialization;

/// <summary>The principal of a guest team that new players race against.</summary>
public sealed class TutorialFormulaEData
{
    [JsonPropertyName("P")] public string Principal = "";
    [JsonPropertyName("N")] public string Name = "";
    [JsonPropertyName("I")] public string SpriteName = "";
}

/// <summary>
/// The guest teams with their principals. One of these teams is the player's rival in his first race.
/// The backend chooses it by its index in <see cref="Order"/>.
/// </summary>
public sealed class TutorialTeamPrincipals
{
    public List<string> Order = [];
    public Dictionary<string, TutorialFormulaEData> Data = [];

    public string GetTeamPrincipal(int index) => At(index)?.Principal ?? "";
    public string GetTeam(int index) => At(index)?.Name ?? "";
    public string GetTeamPrincipalSprite(int index) => At(index)?.SpriteName ?? "";

    private TutorialFormulaEData? At(int index) =>
        Data.GetValueOrDefault(Order.Count == 0 ? $"{index}" : Order[(int)((uint)index % (uint)Order.Count)]);
}

/// <summary>Shows the principal of the rival team in a new player's first race.</summary>
public sealed class UIFormulaEPrincipal : UIElement
{
    private static readonly PortraitLook Rival = new()
        { Head = 3, SkinTone = 1, Age = 1, Hair = 4, HairColour = 4, Glasses = 4, Staff = true };

    public HeadPortrait portrait;
    public Label principalName, teamName;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Dialog;
        ui.Put("Head", out portrait).At(12, 8, 56, 56);
        ui.Column(nameColumn =>
        {
            nameColumn.Name(out principalName).ShrinkToFit(14);
            nameColumn.Small(out teamName).ShrinkToFit(11);
        }, 0, Align.Centre).Fill(82, 8, 14, 8);
        principalName.IsPlainText = true;
        portrait.Look = UICharacterPortraitBody.GetStaffColours(TeamColours.instance.rivalColour).On(Rival);
    }

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        principalName.Text = Game.instance.titleDataManager.GetFormulaETeamPrincipal();
        teamName.SetLocalisedText(Texts.GuestTeamName);
    }
}
