namespace Career;

/// <summary>What an item of the news carries beside its title; missing members keep their defaults.</summary>
public sealed class TitleNewsBody
{
    public const int AllTiers = -1;

    /// <summary>The words that title and text speak of: keys of texts, names, or a thing that the game knows, such as "circuit:4:0" or "strategy:MC4".</summary>
    public string[] Words = [];
    public int Number;

    /// <summary>A key of the game's texts; any other text is shown as it is.</summary>
    public string Body = "";

    /// <summary>Only for this version of the game; empty for all.</summary>
    public string Version = "", FullVersion = "";

    /// <summary>A picture's address, or one of the game's own: "sign:trophy", "circuit:4:0".</summary>
    public string Image = "";

    public int Tier = AllTiers;

    /// <summary>Whether the item comes from the governing body.</summary>
    public bool GMA;

    public NewsActionOpenURL? OpenUrl;
    public NewsQueueNotification? Notification;
    public string ExpiryTime = "";

    /// <summary>Whether the item is hidden from players in the first series.</summary>
    public bool HomeScreen;
}

/// <summary>A button that leads out of the game.</summary>
public sealed class NewsActionOpenURL { public string Button = "", URL = ""; }

/// <summary>Reminds a player who has followed the link, this many minutes later.</summary>
public sealed class NewsQueueNotification { public string Text = ""; public int Mins; }

/// <summary>What the news can be about. Title and text of each stand side by side among the game's texts.</summary>
public enum NewsTopic
{
    Ban = 1, Vote, TopTierBans, WeeksWinner, TournamentComes, TournamentBegins, TournamentEnds, TournamentGoods, PassBegins, PassEnds, TopTierCircuits, Version, PassSettled, EventBegins, EventEnds,
}

public static class NewsTexts
{
    private const int First = 20000000;

    public static string Title(NewsTopic topic) => $"KRD_News_{First + 2 * (int)topic - 1}";
    public static string Text(NewsTopic topic) => $"KRD_News_{First + 2 * (int)topic}";
}
