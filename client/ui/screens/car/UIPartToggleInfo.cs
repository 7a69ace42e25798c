/*
 * Picks one state icon for a part type from the parts manager and the parts fitted to the cars,
 * and hides itself when no state applies. Setup has to run again when that data changes, because
 * OnFrame follows only the clock state. When the build time runs out, OnFrame calls Setup with the
 * stored type, which chooses the icon anew.
 */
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
        // Cars without a part of this type drop out here, so with none fitted the last three
        // checks give no icon.
        var fittedParts = Enumerable.Range(0, Team.CAR_COUNT).Select(car => parts.carParts.GetPart(car, type))
            .OfType<Part>().ToArray();
        var (iconName, colour) = GetStateIcon();
        SetActive(iconName.Length > 0);
        partStateIcon.Name = iconName;
        timeRemaining.SetActive(iconName == "clock");
        Node.FindInSelfOrAncestors<SelectableItemGraphic>()
            ?.AddTintedGraphic(partStateIcon, colour, UIBuilder.GetColourOnLightBackground(colour));

        (string Name, SkiaSharp.SKColor Colour) GetStateIcon()
        {
            // The first match wins, so a part being built hides a lock, an upgrade or wear.
            if (CarPartInfo.IsFinished(type)) return ("check", Theme.Good);
            if (mBuildingPart != null) return ("clock", Theme.SoftTextColour);
            if (!CarPartInfo.IsOpen(type)) return ("lock", Theme.SoftTextColour);
            if (fittedParts.Any(part => part.isSpecPart)) return ("", Theme.SoftTextColour);
            // A fitted level 3 in a department of level 4 gives "upgrade". Without builder data
            // the comparison with null is false.
            if (fittedParts.Any(part => part.level < parts.GetBuilderData(type)?.Level)) return ("upgrade", Theme.Good);
            return fittedParts.Any(IsWorn) ? ("spanner", Theme.Bad) : ("", Theme.SoftTextColour);
        }
    }

    /// <summary>
    /// A part without balance data counts as not worn.
    /// </summary>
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
