/*
 * Turns an event into a post and sees that its callback isn't lost. The public methods for sending
 * all end in the private SendTweet, where ChooseTweet gets a post from the database, finds its
 * author and builds an entry. SentTweet then shows the entry, queues it while the dialog is busy,
 * or calls the callback at once if there is no dialog. While choosing, the database calls back
 * into this class to skip posts already seen and to mark the chosen one. Check HasQueuedTweets
 * before calling ShowNextTweetInQueue.
 */
using Source = Career.SourceEnum.Source;

/// <summary>
/// Shows posts about the team one at a time, each by a suitable author. When the post is
/// closed, the caller's callback is called. If there is no post, it is called at once.
/// </summary>
public sealed class TweetManager
{
    private readonly Queue<TweetQueueEntry> mQueue = [];
    /// <summary>
    /// For each source, the positions of the seen posts in the database's list for that source.
    /// They are only valid as long as the order of that list stays the same.
    /// </summary>
    private readonly Dictionary<int, List<int>> mSeenTweets = [];
    /// <summary>
    /// There is room for one action; setting another replaces it.
    /// </summary>
    private Action? mPostQueueAction;

    private static TweetsDatabase CurrentTweetsDatabase => Services.Current.PeopleGenerationData.tweetsDatabase;

    // ---- Sending ----

    /// <param name="values">The values for the text of the post. By default, the post is about its sender.</param>
    public void SendTweet(Source tweet_source, IPerson? sender = null, Action? on_close_action = null,
        bool best = false, TweetAccesssoryData? extraData = null, StringVariableParser? values = null) =>
        SendTweet(tweet_source, sender, null, null, on_close_action, extraData, values);

    public void SendMediaTweet(Source tweet_source, Action? on_close_action = null,
        TweetAccesssoryData? extraData = null) =>
        SendMediaTweet(tweet_source, Services.Current.PeopleGenerationData.pressDatabase.GetRandomPressOutlet(),
            on_close_action, extraData);

    /// <summary>
    /// There is no sender, so without values the text has no subject either. The outlet is used
    /// only if the chosen post asks for the press as its author.
    /// </summary>
    public void SendMediaTweet(Source tweet_source, PressDatabase.PressDBEntry press, Action? on_close_action = null,
        TweetAccesssoryData? extraData = null, StringVariableParser? values = null) =>
        SendTweet(tweet_source, null, press, null, on_close_action, extraData, values);

    public void SendUniquePersonTweet(Source tweet_source, UniquePeopleDatabase.UniquePeopleDBEntry unique,
        Action? on_close_action = null, TweetAccesssoryData? extraData = null) =>
        SendTweet(tweet_source, null, null, unique, on_close_action, extraData);

    public void SendTweets(Source tweet_source, int num_tweets, IPerson? sender = null, Action? on_close_action = null)
    {
        // Starts at 1 because the last post is sent separately with the callback, which is thus
        // called once. For 3 posts, the loop sends 2.
        for (var i = 1; i < num_tweets; i++) SendTweet(tweet_source, sender);
        if (num_tweets > 0)
            SendTweet(tweet_source, sender, on_close_action);
        else
            on_close_action?.Invoke();
    }

    private void SendTweet(Source source, IPerson? sender, PressDatabase.PressDBEntry? press,
        UniquePeopleDatabase.UniquePeopleDBEntry? unique, Action? onClose, TweetAccesssoryData? extraData,
        StringVariableParser? values = null)
    {
        // The sender becomes the subject only if no values are given. A caller with its own values
        // must set the subject himself.
        if (ChooseTweet(source, sender, press, unique, onClose, extraData, values ?? new() { subject = sender }) is
            { } entry)
            SentTweet(entry);
        else
            onClose?.Invoke();
    }

    /// <summary>
    /// Chooses a post and its author; null if there is no suitable post. Each post
    /// says what kind of author it needs, such as a fan, a driver or a newspaper.
    /// </summary>
    private TweetQueueEntry? ChooseTweet(Source source, IPerson? sender, PressDatabase.PressDBEntry? press,
        UniquePeopleDatabase.UniquePeopleDBEntry? unique, Action? onClose, TweetAccesssoryData? extraData,
        StringVariableParser values)
    {
        // This is more than a query: the database also marks the post as seen.
        if (CurrentTweetsDatabase.GetTweet(source, this, values: values) is not { } tweet) return null;
        var recurringCharacterDatabase = Services.Current.PeopleGenerationData.uniquePeopleDatabase;
        // Only the first criterion decides the author, so every post needs at least one.
        var who = tweet.who.criteria[0];
        switch (who)
        {
            case CriteriaEnum.Criteria.MediaPerson or CriteriaEnum.Criteria.MediaOutlet
                or CriteriaEnum.Criteria.RandomMediaOutlet:
                press ??= Services.Current.PeopleGenerationData.pressDatabase.GetRandomPressOutlet();
                // The copy keeps the outlet out of the caller's values. An outlet is no IPerson,
                // so the text gets no sender.
                return new TweetQueueEntryPress(press, tweet, onClose,
                    LocaliseTweet(tweet, null, values with { mediaOutlet = press }), extraData);
            case CriteriaEnum.Criteria.Builder or CriteriaEnum.Criteria.GMAHead:
                unique ??= who == CriteriaEnum.Criteria.Builder
                    ? recurringCharacterDatabase.GetBuilder()
                    : recurringCharacterDatabase.GetGMAHead();
                return new TweetQueueEntryUnique(unique, tweet, onClose, LocaliseTweet(tweet, null, values), extraData);
            default:
                // The given sender writes the post only if he suits it. Otherwise someone is
                // looked up from the values, and a result that isn't a person counts as no author.
                var author = CriteriaEnum.IsPersonValidSender(sender, who)
                    ? sender
                    : CriteriaEnum.GetData(who, null, null, values) as IPerson;
                return author == null
                    ? null
                    : new TweetQueueEntryPerson(author, tweet, onClose, LocaliseTweet(tweet, author, values),
                        extraData);
        }
    }

    public static string LocaliseTweet(TweetsDatabase.TweetData tweet, IPerson? sender, StringVariableParser values) =>
        Localisation.Localise(tweet.localisationID, values with { tweetSender = sender });

    // ---- One after the other ----

    public void SentTweet(TweetQueueEntry queue_entry)
    {
        var dialog = UIManager.InstanceExists ? UIManager.instance.dialogBoxManager?.GetDialog<TweetDialogBox>() : null;
        // Without a dialog nobody could ever close the post, so the caller must go on now or it
        // would wait forever.
        if (dialog == null)
            queue_entry.onCloseAction?.Invoke();
        else if (dialog.IsActive())
            mQueue.Enqueue(queue_entry);
        else
            dialog.Show(queue_entry);
    }

    public bool HasQueuedTweets() => mQueue.Count > 0;

    /// <summary>
    /// Needs a waiting post, as Dequeue throws on an empty queue. It doesn't check whether the
    /// dialog is active, so call it when the previous post is done.
    /// </summary>
    public void ShowNextTweetInQueue() =>
        UIManager.instance.dialogBoxManager.GetDialog<TweetDialogBox>()!.Show(mQueue.Dequeue());

    public void SetPostTweetQueueAction(Action? post_action) => mPostQueueAction = post_action;
    public void ClearPostTweetQueueAction() => mPostQueueAction = null;

    public void TriggerPostTweetQueueAction()
    {
        var action = mPostQueueAction;
        // Cleared before the call, so that the action can set a successor without losing it and
        // can't run twice.
        mPostQueueAction = null;
        action?.Invoke();
    }

    public void Destroy()
    {
        ClearPostTweetQueueAction();
        // Removes the callbacks of waiting posts without calling them.
        foreach (var entry in mQueue) entry.Destroy();
    }

    // ---- What the player has read ----

    public bool HasPlayerSeenTweet(Source tweet_source, int tweet_index) =>
        mSeenTweets.GetValueOrDefault((int)tweet_source)?.Contains(tweet_index) == true;

    public void MarkTweetAsSeen(Source tweet_source, int tweet_index)
    {
        if (!mSeenTweets.TryGetValue((int)tweet_source, out var seenIndices))
            mSeenTweets[(int)tweet_source] = seenIndices = [];
        seenIndices.Add(tweet_index);
        // Once all posts of a source are seen, all become available again, including the one just
        // marked. With 3 posts, the third mark empties the list. This count relies on no position
        // being added twice, which holds because GetTweet picks only unseen posts.
        if (seenIndices.Count == CurrentTweetsDatabase.GetNumberOfTweetsForSource(tweet_source))
            ResetSeenTweets(tweet_source);
    }

    public void ResetSeenTweets(Source tweet_source) => mSeenTweets.GetValueOrDefault((int)tweet_source)?.Clear();
}
