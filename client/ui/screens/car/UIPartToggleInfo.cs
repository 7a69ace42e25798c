using Career;

/// <summary>The state of a part on its department's tab: being built, finished, below the department's level, or worn.</summary>
public sealed class UIPartToggleInfo : UIElement
{
    public Icon marker;
    /// <summary>The remaining time is below the tab, because there is no room beside the names of three departments.</summary>
    public Label timeRemaining;
    private PartType partType;
    private BuildingPart? mBuildingPart;

    protected override void Layout(Ui ui) => ui.Icon(out marker, "", 14).Fill();

    public void Setup(PartType type)
    {
        partType = type;
        var parts = Game.instance.partsManager;
        mBuildingPart = parts.GetBuildingPart(type);
        var fitted = Enumerable.Range(0, Team.CAR_COUNT).Select(car => parts.carParts.GetPart(car, type)).OfType<Part>().ToArray();
        var (sign, colour) =
            mBuildingPart != null ? Workshop.IsFinished(type) ? ("check", Theme.Good) : ("clock", Theme.Bone2)
            : !Workshop.IsOpen(type) ? ("lock", Theme.Bone2)
            : fitted.Any(part => part.isSpecPart) ? ("", Theme.Bone2)
            : fitted.Any(part => part.level < parts.GetBuilderData(type)?.Level) ? ("upgrade", Theme.Good)
            : fitted.Any(IsWorn) ? ("spanner", Theme.Bad) : ("", Theme.Bone2);
        SetActive(sign.Length > 0);
        marker.Name = sign;
        timeRemaining.SetActive(sign == "clock");
        Node.GetAbove<ChoiceFace>()?.AddTinted(marker, colour, Ui.OnBone(colour));
    }

    private static bool IsWorn(Part part) => Game.instance.partsManager.balanceData?.GetPartBalanceData(part.partType, part.level) is { } asNew
        && (Workshop.WearColour(part.performance, asNew.Perf) == Theme.Bad || Workshop.WearColour(part.reliability, asNew.Rel) == Theme.Bad);

    protected override void OnFrame()
    {
        if (marker.Name != "clock" || mBuildingPart is not { } building) return;
        var left = PartsManager.GetBuildTimeRemaining(building);
        if (left <= TimeSpan.Zero) Setup(partType);
        else GameUtility.FormatTimeSpan(left, timeRemaining);
    }
}
