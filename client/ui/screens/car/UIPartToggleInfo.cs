using Career;

/// <summary>
/// The state of a part on its department's tab: being built, finished, below the department's level, or worn.
/// </summary>
public sealed class UIPartToggleInfo : UIElement
{
    public Icon partStateIcon;
    /// <summary>
    /// The time until the part is finished. It is shown below the tab, because the tab has no room for it.
    /// </summary>
    public Label timeRemaining;
    private PartType partType;
    private BuildingPart? mBuildingPart;

    protected override void Layout(UIBuilder ui) => ui.Icon(out partStateIcon, "", 14).Fill();

    public void Setup(PartType type)
    {
        partType = type;
        var parts = Game.instance.partsManager;
        mBuildingPart = parts.GetBuildingPart(type);
        var fittedParts = Enumerable.Range(0, Team.CAR_COUNT).Select(car => parts.carParts.GetPart(car, type))
            .OfType<Part>().ToArray();
        var (iconName, colour) =
            mBuildingPart != null
                ? CarPartInfo.IsFinished(type) ? ("check", Theme.Good) : ("clock", Theme.SoftTextColour)
                : !CarPartInfo.IsOpen(type) ? ("lock", Theme.SoftTextColour)
                    : fittedParts.Any(part => part.isSpecPart) ? ("", Theme.SoftTextColour)
                        : fittedParts.Any(part => part.level < parts.GetBuilderData(type)?.Level)
                            ? ("upgrade", Theme.Good)
                            : fittedParts.Any(IsWorn) ? ("spanner", Theme.Bad) : ("", Theme.SoftTextColour);
        SetActive(iconName.Length > 0);
        partStateIcon.Name = iconName;
        timeRemaining.SetActive(iconName == "clock");
        Node.FindInSelfOrAncestors<SelectableItemGraphic>()
            ?.AddTintedGraphic(partStateIcon, colour, UIBuilder.GetColourOnLightBackground(colour));
    }

    private static bool IsWorn(Part part) =>
        Game.instance.partsManager.balanceData?.GetPartBalanceData(part.partType, part.level) is { } statsWhenNew
        && (CarPartInfo.GetPartStatColour(part.performance, statsWhenNew.Perf) == Theme.Bad
            || CarPartInfo.GetPartStatColour(part.reliability, statsWhenNew.Rel) == Theme.Bad);

    protected override void OnFrame()
    {
        if (partStateIcon.Name != "clock" || mBuildingPart is not { } partBeingBuilt) return;
        var left = PartsManager.GetBuildTimeRemaining(partBeingBuilt);
        if (left <= TimeSpan.Zero)
            Setup(partType);
        else
            GameUtility.FormatTimeSpan(left, timeRemaining);
    }
}
