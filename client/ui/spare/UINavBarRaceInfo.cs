/// <summary>Refers to the lap counter and the flag in the race's top bar. Doesn't change them.</summary>
public sealed class UINavBarRaceInfo : Component
{
    public Label? lapsLabel;
    public Node? lapContainer, flagContainer;
}
