using Career;

/// <summary>All posts that can be shown, sorted by the event that they are about.</summary>
public sealed class TweetsDatabase
{
    /// <summary>A post: who writes it, when it may be written, and its text.</summary>
    public sealed record TweetData(CriteriaData who, string criteriaExpression, string localisationID);

    public sealed class TweetDataBySource(SourceEnum.Source inSource = SourceEnum.Source.Count)
    {
        public readonly SourceEnum.Source source = inSource;
        public readonly List<TweetData> tweets = [];
    }

    private readonly record struct TweetCacheData(TweetData tweet, int index);

    public readonly TweetDataBySource[] tweets =
    [
        .. Enumerable.Range(0, (int)SourceEnum.Source.Count)
            .Select(source => new TweetDataBySource((SourceEnum.Source)source))
    ];

    private readonly List<TweetCacheData> mTweetCache = [];

    /// <param name="table">A table with the columns ID, Source, Who and When.</param>
    public TweetsDatabase(string table)
    {
        var reader = new CsvReader(table);
        while (reader.ReadRecord() is { } row)
            tweets[(int)Enum.Parse<SourceEnum.Source>(row[1])].tweets
                .Add(new(CriteriaData.GetCriteriaData(row[2]), row[3], row[0]));
    }

    public static TweetsDatabase LoadBuiltIn()
    {
        using var reader = new StreamReader(typeof(TweetsDatabase).Assembly.GetManifestResourceStream("texts/Posts")
            ?? throw new FileNotFoundException("The game was built without its posts."));
        return new(reader.ReadToEnd());
    }

    public int GetNumberOfTweetsForSource(SourceEnum.Source inSource) => tweets[(int)inSource].tweets.Count;

    /// <summary>
    /// Chooses a post that the player hasn't read lately and whose condition is met; null if there is none.
    /// </summary>
    public TweetData? GetTweet(SourceEnum.Source inSource, TweetManager tweet_manager, bool allow_reset = true,
        StringVariableParser? values = null)
    {
        mTweetCache.Clear();
        if ((uint)inSource >= (uint)tweets.Length) return null;
        var tweetsOfSource = tweets[(int)inSource].tweets;
        for (var i = 0; i < tweetsOfSource.Count; i++)
            if (!tweet_manager.HasPlayerSeenTweet(inSource, i)
                && IsConditionMet(tweetsOfSource[i].criteriaExpression, values))
                mTweetCache.Add(new(tweetsOfSource[i], i));

        if (mTweetCache.Count > 0)
        {
            var chosenTweetEntry =
                mTweetCache[mTweetCache.Count > 1 ? RandomUtility.GetRandom(0, mTweetCache.Count - 1) : 0];
            tweet_manager.MarkTweetAsSeen(inSource, chosenTweetEntry.index);
            return chosenTweetEntry.tweet;
        }
        if (!allow_reset) return null;
        tweet_manager.ResetSeenTweets(inSource);
        return GetTweet(inSource, tweet_manager, false, values);
    }

    /// <summary>
    /// Whether a post's condition is met. This also works without an
    /// <see cref="App"/>, because pages can be shown without one.
    /// </summary>
    private static bool IsConditionMet(string condition, StringVariableParser? values) =>
        condition.Length < 2 || (App.IsActive() ? App.instance.criteriaManager : new()).Evaluate(condition, values);
}
