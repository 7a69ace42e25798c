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
        var sources = Enum.GetValues<Source>().Where(source => Services.Current.GameCharacterData.tweetsDatabase.tweets.ElementAtOrDefault((int)source)?.tweets.Count > 0).ToList();
        foreach (var source in (Source[])[Source.PartBuilding, Source.PartFinished, Source.StaffHire, Source.DriverNegotiationFailed, Source.DriverRenegotiatedSuccess,
            Source.DriverHired, Source.HQUpgradeStarted, Source.ChampionshipPromotion, Source.TierPromotion, Source.DriverRemoved, Source.TraitNewTeamExcitement])
            Assert.Contains(source, sources);

        foreach (var source in sources)
            for (var i = 0; i < Services.Current.GameCharacterData.tweetsDatabase.GetNumberOfTweetsForSource(source); i++)
            {
                PostManager.SendTweet(source, Game.instance.player.team.driver1, values: new() { subject = Game.instance.player.team.driver1, partType = (int)PartType.Gearbox });
                Assert.True(PostDialog.IsActive(), $"Nobody says anything about {source}.");
                Assert.DoesNotContain("KRD_", PostDialog.tweetText.Text + PostDialog.senderName.Text + PostDialog.senderHandle.Text);
                Assert.False(PostDialog.tweetText.Text.Contains('{'), PostDialog.tweetText.Text);
                PostDialog.OnBackButton();
            }
    }

    [Fact]
    public void Posts_appear_one_after_the_other_and_each_calls_back_when_it_is_closed()
    {
        var callbackNames = new List<string>();
        PostManager.SetPostTweetQueueAction(() => callbackNames.Add("all read"));
        PostManager.SendTweets(Source.PartBuilding, 3, null, () => callbackNames.Add("third"));
        PostManager.SendTweet(Source.Count, null, () => callbackNames.Add("nobody writes"));
        Assert.Equal(["nobody writes"], callbackNames);

        PostDialog.OnBackButton();
        PostDialog.OnBackButton();
        Assert.True(PostDialog.IsActive());
        PostDialog.OnBackButton();
        Assert.False(PostDialog.IsActive());
        Assert.Equal(["nobody writes", "all read", "third"], callbackNames);
    }

    [Fact]
    public void No_post_is_repeated_before_all_others_have_been_shown()
    {
        var count = Services.Current.GameCharacterData.tweetsDatabase.GetNumberOfTweetsForSource(Source.HQUpgradeStarted);
        var shownTexts = new HashSet<string>();
        for (var i = 0; i < count; i++)
        {
            PostManager.SendTweet(Source.HQUpgradeStarted);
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
        var postDatabase = Services.Current.GameCharacterData.tweetsDatabase;
        var conditions = Enumerable.Range(0, postDatabase.GetNumberOfTweetsForSource(Source.PartFinished) * 2)
            .Select(_ => postDatabase.GetTweet(Source.PartFinished, PostManager, values: new() { partType = (int)part })!.criteriaExpression).Where(condition => condition.StartsWith("PartType")).Distinct();
        Assert.Equal([$"PartType == \"{part}\""], conditions);
    }
}
