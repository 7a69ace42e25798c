// Places of the race bar that are only laid out.
public sealed class UINavBarRaceInfo : Component { public Label? lapsLabel; public Node? lapContainer, flagContainer; }
