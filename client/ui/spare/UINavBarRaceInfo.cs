// Parts of the race bar that have a place in its layout, but no function.
public sealed class UINavBarRaceInfo : Component { public Label? lapsLabel; public Node? lapContainer, flagContainer; }
