/// <summary>A post that waits in the queue, with its author and final text.</summary>
public abstract class TweetQueueEntry(
    TweetsDatabase.TweetData inTweet,
    Action? on_close_action,
    string localised_text,
    TweetAccesssoryData? attachment)
{
    public TweetsDatabase.TweetData tweet { get; } = inTweet;
    /// <summary>
    /// Localised when the post was chosen, so later changes to the game while it waits don't alter
    /// it.
    /// </summary>
    public string localisedString { get; } = localised_text;
    public TweetAccesssoryData? extraData { get; } = attachment;
    /// <summary>
    /// Whoever closes the post reads this; it can be null from the start or after Destroy.
    /// </summary>
    public Action? onCloseAction { get; private set; } = on_close_action;

    public void SetLocalisedText(Label? text)
    {
        // A missing label is simply skipped.
        if (text != null) text.Text = localisedString;
    }

    /// <summary>
    /// Drops the callback without calling it, so that a discarded post can't continue its caller's
    /// work.
    /// </summary>
    public void Destroy() => onCloseAction = null;
}

public sealed class TweetQueueEntryPerson(
    IPerson inPerson,
    TweetsDatabase.TweetData inTweet,
    Action? on_close_action,
    string localised_text,
    TweetAccesssoryData? attachment)
    : TweetQueueEntry(inTweet, on_close_action, localised_text, attachment)
{
    /// <summary>
    /// Either the sender that the caller gave or, if he didn't suit the post, the person found
    /// through its criterion.
    /// </summary>
    public IPerson person { get; } = inPerson;
}

public sealed class TweetQueueEntryPress(
    PressDatabase.PressDBEntry inPressOutlet,
    TweetsDatabase.TweetData inTweet,
    Action? on_close_action,
    string localised_text,
    TweetAccesssoryData? attachment)
    : TweetQueueEntry(inTweet, on_close_action, localised_text, attachment)
{
    /// <summary>
    /// The same outlet that was put into the values for the text, so author and text agree.
    /// </summary>
    public PressDatabase.PressDBEntry press { get; } = inPressOutlet;
}

/// <summary>A post by one of the paddock's well-known people.</summary>
public sealed class TweetQueueEntryUnique(
    UniquePeopleDatabase.UniquePeopleDBEntry inPerson,
    TweetsDatabase.TweetData inTweet,
    Action? on_close_action,
    string localised_text,
    TweetAccesssoryData? attachment)
    : TweetQueueEntry(inTweet, on_close_action, localised_text, attachment)
{
    public UniquePeopleDatabase.UniquePeopleDBEntry uniquePerson { get; } = inPerson;
}
