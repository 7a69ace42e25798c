using Career;

/// <summary>Names and colours for the ranks of the top tier, for example "Bronze II".</summary>
public static class PlayerRankFormatter
{
    private static readonly string[] RankNumerals = ["III", "II", "I"];

    public static string Name(RankData? rank) => rank == null
        ? ""
        : $"{Localisation.GetTextOrKey(rank.Name)} {RankNumerals[Math.Clamp(rank.Index, 0, 2)]}";

    public static void Show(RankBadge badge, RankData rank)
    {
        badge.MetalColour = GetRankGroupColour(rank.Group);
        badge.BarCount = rank.Group == GameEnums.RankGroup.Master ? 0 : rank.Index + 1;
    }

    /// <summary>The colour of each group of ranks, from copper to master.</summary>
    private static readonly SkiaSharp.SKColor[] RankGroupColours =
    [
        Theme.FromHex("B4684A"), Theme.FromHex("C9853F"), Theme.FromHex("AEB6C8"),
        Theme.FromHex("F2C14E"), Theme.FromHex("BFE3EA"), Theme.FromHex("A27BFF")
    ];

    public static SkiaSharp.SKColor GetRankGroupColour(GameEnums.RankGroup group) => RankGroupColours[(int)group];
}
