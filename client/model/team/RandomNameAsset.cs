/// <summary>Names for teams that have none of their own, or none that may be shown.</summary>
public static class RandomNameAsset
{
    public static string GetRandomName(Random random) => Career.TeamNames.Draw(random);

    /// <summary>For races with friends, where it should be obvious which teams aren't players.</summary>
    public static string GetBotName() => $"Bot {++Services.Current.BotNameIndex}";
    public static void ResetBotNameIndex() => Services.Current.BotNameIndex = 0;
}

public sealed partial class Services
{
    internal int BotNameIndex { get; set; }
}
