using System.Globalization;
using Career;
using SkiaSharp;
using Notification = PopupNotificationQueue.NotificationType;

/// <summary>
/// The news from the backend. After each start, items that are new since the last
/// time are shown once; the button on the home screen shows all that are still valid.
/// </summary>
public sealed class NewsManager
{
    public const string READ_NEWS_PREF = PreferenceKeys.LastReadNewsID;
    public const int ALL_TIERS = TitleNewsBody.AllTiers;

    private const int MaxImageBytes = 4 << 20;
    private static readonly HttpClient ImageClient = new()
        { Timeout = TimeSpan.FromSeconds(15), MaxResponseContentBufferSize = MaxImageBytes };

    /// <summary>A news item that is meant for this player.</summary>
    public sealed class NewsItem(TitleNewsItem item, TitleNewsBody body)
    {
        public readonly TitleNewsItem Item = item;
        public readonly bool GMA = body.GMA, HomeScreen = body.HomeScreen;
        public readonly NewsActionOpenURL? OpenUrl =
            body.OpenUrl is { URL.Length: > 0 } openUrlAction ? openUrlAction : null;
        public readonly NewsQueueNotification? Notification =
            body.Notification is { Text.Length: > 0 } notification ? notification : null;

        /// <summary>The address of a picture that still has to be downloaded; otherwise empty.</summary>
        public string ImageURL = IsWebAddress(body.Image) ? body.Image : "";
        public Sprite? Image = IsWebAddress(body.Image) ? null : NewsFormatter.CreateImage(body.Image);

        private static bool IsWebAddress(string address) => Uri.TryCreate(address, UriKind.Absolute, out var uri)
            && uri.Scheme is ("https" or "http");

        /// <summary>The title in the player's language.</summary>
        public string Title => NewsFormatter.FormatText(Item.Title, body);
        public string Text => NewsFormatter.FormatText(body.Body, body);
    }

    private DateTime mLastReadNewsTimestamp;
    private string? mNewsIDToShowFirst;

    public List<NewsItem> newsItems { get; } = [];
    public List<NewsItem> allNewsItems { get; } = [];

    /// <summary>The newest item, read or not, which the home screen shows in a line; null if there is none.</summary>
    public NewsItem? Headline { get; private set; }
    public event Action? HeadlineChanged;

    private static DateTime Now => ServerTime.GetCurrentServerTime();

    /// <param name="includeReadNews">
    /// Whether to show all news at once, because the player has opened the news himself.
    /// Otherwise only unread news is shown, as soon as nothing else is open on the home screen.
    /// </param>
    /// <param name="first">The item to show first; null for the newest.</param>
    public void ShowNews(bool includeReadNews, NewsItem? first = null)
    {
        if (!includeReadNews)
        {
            var resumeNotifications = Game.instance.popupNotificationQueue.PauseAndGetResumeAction();
            PlayFabUtils.SendRequest(new GetTitleNewsRequest(), reply =>
            {
                OnNewsFetched(reply.News);
                resumeNotifications();
            }, _ => resumeNotifications());
            return;
        }
        mNewsIDToShowFirst = first?.Item.NewsId;
        PlayFabUtils.SendRequest(new GetTitleNewsRequest(), reply => OnNewsFetchedHomescreen(reply.News),
            _ => NoNewsToShow(), blocksInput: true);
    }

    /// <summary>Chooses the headline again, because the current one may expire while the game is open.</summary>
    public void RefreshHeadline() =>
        PlayFabUtils.SendRequest(new GetTitleNewsRequest(), reply => ChooseHeadline(reply.News), _ => { });

    private void ChooseHeadline(List<TitleNewsItem> news)
    {
        // Skip news about the week's event, because the home screen has a separate line for it.
        Headline = news.Select(item => IsNewItemValid(item, out var validItem, true) ? validItem : null)
            .FirstOrDefault(item => item != null && item.Item.Title != NewsTexts.Title(NewsTopic.EventBegins));
        HeadlineChanged?.Invoke();
    }

    private void OnNewsFetched(List<TitleNewsItem> news)
    {
        ChooseHeadline(news);
        // Ignore the time of the last news that was read if it is in the future, because the device's
        // clock was ahead then. Otherwise, no news would count as new until that time.
        mLastReadNewsTimestamp =
            ParseTime(Preferences.GetText(READ_NEWS_PREF)) is { } newestReadItemTime && newestReadItemTime <= Now
                ? newestReadItemTime
                : DateTime.MinValue;
        newsItems.Clear();
        ParseTheNews(news, newsItems, false);
        if (newsItems.Count == 0) return;
        if (!Game.instance.popupNotificationQueue.IsNotificationInQueue(Notification.News))
            Game.instance.popupNotificationQueue.AddNotificationToQueue(Notification.News);
        // Don't show a special offer to a player who is shown news.
        Game.instance.popupNotificationQueue.RemoveNotification(Notification.OpenAppBundle);
        if (newsItems.Exists(item => item.ImageURL.Length > 0)) Game.instance.RunCoroutine(DownloadImages(false));
    }

    public void MarkNewsRead(DateTime newestReadItemTime)
    {
        mLastReadNewsTimestamp = newestReadItemTime;
        Preferences.SetText(READ_NEWS_PREF, newestReadItemTime.ToString("O", CultureInfo.InvariantCulture));
        Preferences.Save();
    }

    private void OnNewsFetchedHomescreen(List<TitleNewsItem> news)
    {
        allNewsItems.Clear();
        ParseTheNews(news, allNewsItems, true);
        if (allNewsItems.Count == 0)
            NoNewsToShow();
        else
            Game.instance.RunCoroutine(DownloadImages(true));
        TalkingToPlayfabDialogBox.ShowWhile(() => allNewsItems.Exists(static item => item.ImageURL.Length > 0));
    }

    public static void NoNewsToShow() =>
        GenericConfirmationDialogBox.ShowMessage(Texts.NoNewsTitle, Texts.NoNewsInfo, Texts.Ok);

    // ---- Choosing the news for this player ----

    public void ParseTheNews(IEnumerable<TitleNewsItem> news, List<NewsItem> target, bool includeReadNews)
    {
        foreach (var item in news)
            if (IsNewItemValid(item, out var validItem, includeReadNews))
                target.Add(validItem);
    }

    public bool IsNewItemValid(TitleNewsItem item,
        [System.Diagnostics.CodeAnalysis.NotNullWhen(true)]
        out NewsItem? validItem, bool includeReadNews)
    {
        validItem = null;
        if (item.Timestamp > Now || (!includeReadNews && mLastReadNewsTimestamp != DateTime.MinValue
            && item.Timestamp < mLastReadNewsTimestamp.AddSeconds(1)))
            return false;
        if (ReadNewsBody(item) is not { } body) return false;
        var series = Game.instance.player.playerChampionshipData.currentSeriesID;
        if (!body.IsShown(series, Now, PlayFabUtils.GetClientVersion(), VersionUtility.GetVersion())) return false;
        validItem = new(item, body);
        return true;
    }

    private static TitleNewsBody? ReadNewsBody(TitleNewsItem item)
    {
        try
        {
            return Json.Read<TitleNewsBody>(item.Body);
        }
        catch (System.Text.Json.JsonException error)
        {
            Debug.LogWarning($"The news {item.NewsId} can't be read: {error.Message}");
            return null;
        }
    }

    private static DateTime? ParseTime(string? text) =>
        DateTime.TryParse(text, CultureInfo.InvariantCulture,
            DateTimeStyles.AdjustToUniversal | DateTimeStyles.AssumeUniversal, out var time)
            ? time
            : null;

    // ---- Pictures ----

    private IEnumerator<Wait> DownloadImages(bool includeReadNews)
    {
        // Download all pictures at the same time, because the player may be waiting, and a website may not respond.
        var downloads = (includeReadNews ? allNewsItems : newsItems).Where(item => item.ImageURL.Length > 0)
            .Select(item => (item, DownloadImage(new(item.ImageURL)))).ToArray();
        foreach (var (item, download) in downloads)
        {
            while (!download.IsCompleted) yield return Wait.NextFrame;
            if (download.GetAwaiter().GetResult() is { } picture) item.Image = new ImageSprite(picture);
            // Each picture is requested only once, even if the download fails.
            item.ImageURL = "";
        }
        if (includeReadNews) ShowAllNews();
    }

    private void ShowAllNews() =>
        UIManager.instance.dialogBoxManager.GetDialog<NewsDialogBox>()?.Show(true,
            Math.Max(0, allNewsItems.FindIndex(item => item.Item.NewsId == mNewsIDToShowFirst)));

    /// <returns>The picture; null if it can't be downloaded or the file isn't a picture.</returns>
    private static async Task<SKImage?> DownloadImage(Uri address)
    {
        try
        {
            return SKImage.FromEncodedData(await ImageClient.GetByteArrayAsync(address).ConfigureAwait(false));
        }
        catch (Exception error) when (error is HttpRequestException or TaskCanceledException or ArgumentException)
        {
            return null;
        }
    }
}

/// <summary>Turns the text keys in the news, and names like "circuit:3:0", into texts and pictures.</summary>
public static class NewsFormatter
{
    public static string FormatText(string text, TitleNewsBody body)
    {
        var insertedTexts = Array.ConvertAll(body.Words, GetItemNames);
        return Localisation.GetTextOrKey(text, new StringVariableParser
        {
            stringValue1 = insertedTexts.ElementAtOrDefault(0) ?? "",
            stringValue2 = insertedTexts.ElementAtOrDefault(1) ?? "",
            intValue1 = body.Number,
        });
    }

    private static string GetItemNames(string itemReferences) => string.Join(", ",
        itemReferences.Split('|').Select(one => one.Split(':') switch
        {
            ["circuit", ..] => FindCircuit(one) is { } circuit ? Localisation.GetTextOrKey(circuit.Name) : "",
            ["strategy", var id] => Localisation.Localise(Game.instance.balanceDataManager.GetStrategyBalanceData(id)
                ?.trait?.name),
            _ => Localisation.GetTextOrKey(one),
        }));

    private static Circuit? FindCircuit(string circuitReference) =>
        circuitReference.Split(':') is ["circuit", var place, var layout]
        && int.TryParse(place, out var locationID) && int.TryParse(layout, out var layoutID)
            ? Game.instance.circuitManager.GetCircuitByLocationNameLayout(locationID, layoutID)
            : null;

    /// <summary>
    /// Draws the picture for a news item: a circuit or an icon. Returns null if the name stands for neither.
    /// </summary>
    public static Sprite? CreateImage(string name)
    {
        if (CircuitDetailsLookup.GetOutline(FindCircuit(name)) is { } outline)
            return new DrawnSprite(200, 140,
                (canvas, bounds, _) => CircuitOutlineArt.Draw(canvas, outline, bounds, true));
        return name.Split(':') is ["sign", var iconName]
            ? new DrawnSprite(140, 140, (canvas, bounds, _) => IconArt.Draw(canvas, iconName, bounds, Theme.Bone))
            : null;
    }
}
