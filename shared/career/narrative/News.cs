using System.Globalization;

namespace Career;

/// <summary>The contents of a news item except its title. Missing members keep their defaults.</summary>
public sealed class TitleNewsBody
{
    public const int AllTiers = -1;

    /// <summary>
    /// The values for the placeholders in title and text: keys of texts,
    /// names, or references such as "circuit:4:0" or "strategy:MC4".
    /// </summary>
    public string[] Words = [];
    public int Number;

    /// <summary>The text of the news item, or the key of a translated text.</summary>
    public string Body = "";

    /// <summary>
    /// The game versions that show the news item; empty for all. <c>Version</c> stands for
    /// a whole series of versions, such as "2024.1.0", and <c>FullVersion</c> for a single one, such as "2024.1.7".
    /// </summary>
    public string Version = "", FullVersion = "";

    /// <summary>The URL of a picture, or the name of a built-in one, such as "sign:trophy" or "circuit:4:0".</summary>
    public string Image = "";

    public int Tier = AllTiers;

    /// <summary>Whether the news item comes from the governing body of the sport.</summary>
    public bool GMA;

    public NewsActionOpenURL? OpenUrl;
    public NewsQueueNotification? Notification;
    public string ExpiryTime = "";

    /// <summary>
    /// Whether the item is hidden from players who are still in the first series. Despite its name, this field doesn't
    /// decide on which page the item is shown.
    /// </summary>
    public bool HomeScreen;

    /// <summary>Whether players in this series see the item at this time, provided that it has appeared.</summary>
    /// <param name="version">The game's version as in <see cref="Version"/>.</param>
    /// <param name="fullVersion">The game's version as in <see cref="FullVersion"/>.</param>
    public bool IsShown(int series, DateTime now, string version, string fullVersion) =>
        (Tier == AllTiers || Tier == series)
        && (string.IsNullOrEmpty(Version) || Version == version)
        && (string.IsNullOrEmpty(FullVersion) || FullVersion == fullVersion)
        && !(HomeScreen && series <= 0) && !(ParseExpiryTime() < now);

    /// <summary>The time in UTC after which nobody sees the item; null if <c>ExpiryTime</c> isn't a time.</summary>
    public DateTime? ParseExpiryTime() => DateTime.TryParse(ExpiryTime, CultureInfo.InvariantCulture,
        DateTimeStyles.AdjustToUniversal | DateTimeStyles.AssumeUniversal, out var time)
        ? time
        : null;
}

/// <summary>A button that opens a web page.</summary>
public sealed class NewsActionOpenURL
{
    public string Button = "", URL = "";
}

/// <summary>
/// A notification that the player gets <c>Mins</c> minutes after he has opened the web page of a news item.
/// </summary>
public sealed class NewsQueueNotification
{
    public string Text = "";
    public int Mins;
}

/// <summary>
/// The topics of the news that the backend generates. The game has a title and a text for each topic.
/// </summary>
public enum NewsTopic
{
    StrategyBannedByVote = 1, StrategyBanVote, StrategiesBannedByTopTierPlayers, WeeklyPrizeMoneyWinner,
    TournamentAnnounced, TournamentBegins, TournamentEnds, TournamentShopItems, SeasonPassBegins, SeasonPassEnds,
    NewTopTierCalendars, Version, SeasonPassRewardsPaid, EventBegins, EventEnds,
}

public static class NewsTexts
{
    private const int First = 20000000;

    public static string Title(NewsTopic topic) => $"KRD_News_{First + 2 * (int)topic - 1}";
    public static string Text(NewsTopic topic) => $"KRD_News_{First + 2 * (int)topic}";
}
