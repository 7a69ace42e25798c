/// <summary>Random names for teams without a name, or with one that mustn't be shown.</summary>
public static class RandomNameAsset
{
    public static string GetRandomName(Random random) => Career.FallbackTeamNameGenerator.ChooseRandomName(random);

    /// <summary>
    /// The name of a computer team in races with friends, where it should be obvious which teams aren't players.
    /// </summary>
    public static string GetBotName() => $"Bot {++Services.Current.LastUsedBotNumber}";

    public static void ResetBotNameIndex() => Services.Current.LastUsedBotNumber = 0;
}

public sealed partial class Services
{
    internal int LastUsedBotNumber { get; set; }
}
