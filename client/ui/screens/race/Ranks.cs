using Career;

/// <summary>Names and colours for the ranks of the top tier, for example "Bronze II".</summary>
public static class Ranks
{
    private static readonly string[] StepNumerals = ["III", "II", "I"];

    public static string Name(RankData? rank) => rank == null ? "" : $"{Localisation.GetTextOrKey(rank.Name)} {StepNumerals[Math.Clamp(rank.Index, 0, 2)]}";

    public static void Show(RankBadge badge, RankData rank) => (badge.MetalColour, badge.StepCount) = (GetMetalColour(rank.Group), rank.Group == GameEnums.RankGroup.Master ? 0 : rank.Index + 1);

    /// <summary>The colour of each group of ranks, from copper to master.</summary>
    private static readonly SkiaSharp.SKColor[] MetalColours = [Theme.Hex("B4684A"), Theme.Hex("C9853F"), Theme.Hex("AEB6C8"), Theme.Hex("F2C14E"), Theme.Hex("BFE3EA"), Theme.Hex("A27BFF")];

    public static SkiaSharp.SKColor GetMetalColour(GameEnums.RankGroup group) => MetalColours[(int)group];
}
