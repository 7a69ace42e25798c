// Elements in the layout of the race's top bar that have no function.
public sealed class UINavBarRaceInfo : Component { public Label? lapsLabel; public Node? lapContainer, flagContainer; }
