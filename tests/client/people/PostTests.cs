/*
 * Sends posts through the game's TweetManager and reads them from the dialog that shows them. Only
 * one post is visible at a time, and OnBackButton closes it and brings up the next one that waits.
 * A test therefore has to close each post before it can look at another. The last test asks the
 * database directly and needs no dialog.
 */
using Career;
using Tests.Interface;
using Source = Career.SourceEnum.Source;

namespace Tests.People;

/// <summary>The posts about the team on the game's social network.</summary>
public class PostTests : InterfaceTest
{
    private static TweetManager Posts => Game.instance.tweetManager;
    private static TweetDialogBox Dialog => UIManager.instance.dialogBoxManager.GetDialog<TweetDialogBox>()!;

    /// <summary>Every post needs an author. The team in this test has everybody who can be one.</summary>
    [Fact]
    public void Everything_that_is_told_has_an_author_and_a_text()
    {
        // The source's number is its index in the list of tweets. Numbers beyond the end give
        // null, which isn't greater than 0, so such sources are left out.
        var about = Enum.GetValues<Source>().Where(source => Services.Current.Database.tweetsDatabase.tweets.ElementAtOrDefault((int)source)?.tweets.Count > 0).ToList();
        // A source without posts would silently drop out of the loops below, so the important ones
        // are required by name.
        foreach (var source in (Source[])[Source.PartBuilding, Source.PartFinished, Source.StaffHire, Source.DriverNegotiationFailed, Source.DriverRenegotiatedSuccess,
            Source.DriverHired, Source.HQUpgradeStarted, Source.ChampionshipPromotion, Source.TierPromotion, Source.DriverRemoved, Source.TraitNewTeamExcitement])
            Assert.Contains(source, about);

        foreach (var source in about)
            for (var i = 0; i < Services.Current.Database.tweetsDatabase.GetNumberOfTweetsForSource(source); i++)
            {
                // Sends as many posts as the source has texts, so that each text gets its turn.
                // The driver and the part are there for texts that mention them.
                Posts.SendTweet(source, Game.instance.player.team.driver1, about: new() { subject = Game.instance.player.team.driver1, partType = (int)PartType.Gearbox });
                Assert.True(Dialog.IsActive(), $"Nobody says anything about {source}.");
                Assert.DoesNotContain("KRD_", Dialog.tweetText.Text + Dialog.senderName.Text + Dialog.senderHandle.Text);
                // A brace left in the text belongs to a placeholder that was not filled in.
                Assert.False(Dialog.tweetText.Text.Contains('{'), Dialog.tweetText.Text);
                Dialog.OnBackButton();
            }
    }

    [Fact]
    public void Posts_come_one_after_the_other_and_each_leads_on()
    {
        var told = new List<string>();
        Posts.SetPostTweetQueueAction(() => told.Add("all read"));
        // The action belongs to the last of the three posts, not to each of them.
        Posts.SendTweets(Source.PartBuilding, 3, null, () => told.Add("third"));
        // There are no posts for Source.Count, so its action runs at once, although three posts
        // are still waiting to be read.
        Posts.SendTweet(Source.Count, null, () => told.Add("nobody writes"));
        Assert.Equal(["nobody writes"], told);

        Dialog.OnBackButton();
        Dialog.OnBackButton();
        Assert.True(Dialog.IsActive());
        Dialog.OnBackButton();
        Assert.False(Dialog.IsActive());
        // Closing the last post runs the queue's action first and the post's own action after it.
        Assert.Equal(["nobody writes", "all read", "third"], told);
    }

    [Fact]
    public void No_post_returns_before_all_others_were_read()
    {
        var count = Services.Current.Database.tweetsDatabase.GetNumberOfTweetsForSource(Source.HQUpgradeStarted);
        var read = new HashSet<string>();
        for (var i = 0; i < count; i++)
        {
            Posts.SendTweet(Source.HQUpgradeStarted);
            // Add returns false for a text that was already read, so any repetition within one
            // round fails.
            Assert.True(read.Add(Dialog.tweetText.Text));
            Dialog.OnBackButton();
        }
    }

    [Theory]
    [InlineData(PartType.Brakes)]
    [InlineData(PartType.Gearbox)]
    [InlineData(PartType.Suspension)]
    public void What_is_true_of_one_part_only_is_said_of_no_other(PartType part)
    {
        var posts = Services.Current.Database.tweetsDatabase;
        // Draws twice as many posts as exist, so that every suitable one should come up. Posts
        // without a condition on the part are ignored.
        var conditions = Enumerable.Range(0, posts.GetNumberOfTweetsForSource(Source.PartFinished) * 2)
            .Select(_ => posts.GetTweet(Source.PartFinished, Posts, about: new() { partType = (int)part })!.criteriaExpression).Where(condition => condition.StartsWith("PartType")).Distinct();
        Assert.Equal([$"PartType == \"{part}\""], conditions);
    }
}
