/// <summary>Names for teams that have none of their own, or none that may be shown.</summary>
public static class RandomNameAsset
{
    private static readonly string[] First =
        ["Amber", "Northern", "Silver", "Falcon", "Harbour", "Granite", "Violet", "Summit", "Copper", "Meridian", "Winter", "Atlas", "Cobalt", "Ember", "Lunar", "Willow"];
    private static readonly string[] Second = ["Racing", "Motors", "Works", "Autosport", "Engineering", "Dynamics", "Speedworks", "Garage"];

    private static readonly string[] Names = [.. First.SelectMany(first => Second.Select(second => $"{first} {second}"))];

    public static string GetRandomName(Random random) => Names[(int)(random.NextDouble() * (Names.Length - 1))];

    /// <summary>In place of a name that may not be shown: for one team always the same.</summary>
    public static string NameFor(string id) => GetRandomName(new Random(id.Aggregate(17, static (hash, letter) => unchecked(hash * 31 + letter))));

    /// <summary>For races with friends, where it should be plain who is none.</summary>
    public static string GetBotName() => $"Bot {++Services.Current.BotNameIndex}";
    public static void ResetBotNameIndex() => Services.Current.BotNameIndex = 0;
}

public sealed partial class Services
{
    internal int BotNameIndex { get; set; }
}
