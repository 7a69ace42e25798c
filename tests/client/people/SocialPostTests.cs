/*
 * Lets the TweetManager send posts and checks what appears in the post dialog, in which order, and
 * which callbacks run. The dialog shows a single post, and its back button leads to the next one
 * in the queue or closes the dialog after the last. Each test therefore closes its posts itself.
 * The test about car parts skips the dialog and draws posts straight from the database.
 */
using Career;
using Tests.Interface;
using Source = Career.SourceEnum.Source;

namespace Tests.People;

/// <summary>The posts about the team on the game's social network.</summary>
public class SocialPostTests : InterfaceTest
{
    private static TweetManager PostManager => Game.instance.tweetManager;
    private static TweetDialogBox PostDialog => UIManager.instance.dialogBoxManager.GetDialog<TweetDialogBox>()!;

    /// <summary>Every post needs an author. In this test, the team has all the people who can write posts.</summary>
    [Fact]
    public void Every_kind_of_post_has_an_author_and_a_text()
    {
        // Uses the number of each kind as an index into the database. A kind beyond the end of the
        // list yields null, and the comparison with 0 is then false, so it is skipped.
        var postKinds = Enum.GetValues<Source>()
            .Where(postKind =>
                Services.Current.PeopleGenerationData.tweetsDatabase.tweets.ElementAtOrDefault((int)postKind)?.tweets
                    .Count > 0).ToList();
        // The loops below check only kinds that have posts. This list makes the test fail if one
        // of these kinds has lost all of its posts.
        foreach (var postKind in (Source[])
            [
                Source.PartBuilding, Source.PartFinished, Source.StaffHire, Source.DriverNegotiationFailed,
                Source.DriverRenegotiatedSuccess,
                Source.DriverHired, Source.HQUpgradeStarted, Source.ChampionshipPromotion, Source.TierPromotion,
                Source.DriverRemoved, Source.TraitNewTeamExcitement
            ])
            Assert.Contains(postKind, postKinds);

        foreach (var postKind in postKinds)
            for (var i = 0;
                i < Services.Current.PeopleGenerationData.tweetsDatabase.GetNumberOfTweetsForSource(postKind);
                i++)
            {
                // One post is sent for each text of the kind. The subject and the part type supply
                // the values that a text may refer to.
                PostManager.SendTweet(postKind, Game.instance.player.team.driver1,
                    values: new() { subject = Game.instance.player.team.driver1, partType = (int)PartType.Gearbox });
                Assert.True(PostDialog.IsActive(), $"Nobody says anything about {postKind}.");
                // Checks the author's name and handle along with the text, since each of them
                // could be left as an untranslated key.
                Assert.DoesNotContain("KRD_",
                    PostDialog.tweetText.Text + PostDialog.senderName.Text + PostDialog.senderHandle.Text);
                // Text is inserted at places marked with braces, so a remaining brace means that a
                // value was missing.
                Assert.False(PostDialog.tweetText.Text.Contains('{'), PostDialog.tweetText.Text);
                PostDialog.OnBackButton();
            }
    }

    [Fact]
    public void Posts_appear_one_after_the_other_and_each_calls_back_when_it_is_closed()
    {
        var callbackLog = new List<string>();
        // This action is for the whole queue and runs once it is empty, whichever post was the
        // last.
        PostManager.SetPostTweetQueueAction(() => callbackLog.Add("all read"));
        PostManager.SendTweets(Source.PartBuilding, 3, null, () => callbackLog.Add("third"));
        // No post can be found for this kind, so nothing is queued. The callback still runs, and
        // immediately, so that a caller waiting for it can go on.
        PostManager.SendTweet(Source.Count, null, () => callbackLog.Add("nobody writes"));
        Assert.Equal(["nobody writes"], callbackLog);

        PostDialog.OnBackButton();
        PostDialog.OnBackButton();
        // Two of the three posts are closed by now, so the third must be visible.
        Assert.True(PostDialog.IsActive());
        PostDialog.OnBackButton();
        Assert.False(PostDialog.IsActive());
        // The order is fixed: the action for the empty queue comes before the callback of the post
        // that was closed last.
        Assert.Equal(["nobody writes", "all read", "third"], callbackLog);
    }

    [Fact]
    public void No_post_is_repeated_before_all_others_have_been_shown()
    {
        var count =
            Services.Current.PeopleGenerationData.tweetsDatabase.GetNumberOfTweetsForSource(Source.HQUpgradeStarted);
        var shownTexts = new HashSet<string>();
        for (var i = 0; i < count; i++)
        {
            PostManager.SendTweet(Source.HQUpgradeStarted);
            // The set refuses a text that it already contains. With five posts, for example, five
            // different texts have to appear before one may return.
            Assert.True(shownTexts.Add(PostDialog.tweetText.Text));
            PostDialog.OnBackButton();
        }
    }

    [Theory]
    [InlineData(PartType.Brakes)]
    [InlineData(PartType.Gearbox)]
    [InlineData(PartType.Suspension)]
    public void Posts_about_one_part_are_never_used_for_another(PartType part)
    {
        var postDatabase = Services.Current.PeopleGenerationData.tweetsDatabase;
        // Posts are drawn at random, so the test takes two full rounds of them. Only conditions
        // that start with PartType matter, and for Brakes the single one left must be PartType ==
        // "Brakes".
        var postConditions = Enumerable.Range(0, postDatabase.GetNumberOfTweetsForSource(Source.PartFinished) * 2)
            .Select(_ =>
                postDatabase.GetTweet(Source.PartFinished, PostManager, values: new() { partType = (int)part })!
                    .criteriaExpression)
            .Where(condition => condition.StartsWith("PartType")).Distinct();
        Assert.Equal([$"PartType == \"{part}\""], postConditions);
    }
}
