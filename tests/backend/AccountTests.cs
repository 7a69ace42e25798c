using System.Buffers.Binary;
using Backend;
using Career;

namespace Tests;

/// <summary>
/// A player's account: his name, profile picture and recovery key, and what remains when he begins a new career.
/// </summary>
public class AccountTests
{
    private static string Picture(int width, int height, int length = 200)
    {
        var bytes = new byte[length];
        ((ReadOnlySpan<byte>)[0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A]).CopyTo(bytes);
        BinaryPrimitives.WriteInt32BigEndian(bytes.AsSpan(16), width);
        BinaryPrimitives.WriteInt32BigEndian(bytes.AsSpan(20), height);
        return Convert.ToBase64String(bytes);
    }

    [Fact]
    public void Others_see_a_picture_only_while_its_owner_wants_it_and_only_a_small_one()
    {
        using var career = new TestCareer();
        var (me, small) = (career.Login.PlayerId, Picture(128, 128));
        career.SendRequest(new LinkProfileRequest(true, small));
        Assert.StartsWith(ProfilePictures.Scheme, career.SendRequest(new GetPlayerProfileRequest(me)).AvatarUrl);
        Assert.Equal(small, career.SendRequest(new GetPictureRequest(me)).Picture);
        foreach (var bad in (string[])[Picture(60000, 60000), Picture(128, 128, 100_000), "no picture"])
            Assert.Throws<RequestFailedException>(() => career.SendRequest(new LinkProfileRequest(true, bad)));
        Assert.Equal(small, career.SendRequest(new GetPictureRequest(me)).Picture);

        // A new career keeps both the link and the choice whether the picture is shown.
        career.Call(server => server.FB_UpdateDisplayFacebookPic(new() { Display = false }));
        career.Call(server => server.ResetProgress());
        Assert.Equal((true, false), (career.Data<bool>("FriendsLinked"), career.Data<bool>("ShowFacebookPicture")));

        // Without the player's consent, his profile picture is hidden. He may have withdrawn it,
        // or it may be missing, because earlier versions deleted it when he began a new career.
        foreach (var end in (Action[])[() => career.SendRequest(new LinkProfileRequest(false)), Forget])
        {
            career.SendRequest(new LinkProfileRequest(true, small));
            end();
            Assert.Null(career.SendRequest(new GetPictureRequest(me)).Picture);
            Assert.Equal("", career.SendRequest(new GetPlayerProfileRequest(me)).AvatarUrl);
        }

        void Forget()
        {
            career.ChangeRecord(call => call.Player.Remove("FriendsLinked"));
            career.Restart();
        }
    }

    [Fact]
    public void To_be_seen_pays_once()
    {
        using var career = new TestCareer();
        var tokens = career.Tokens;
        Assert.False(Claim());
        for (var i = 0; i < 2; i++)
        {
            career.SendRequest(new LinkProfileRequest(true));
            Assert.Equal(i == 0, Claim());
            career.SendRequest(new LinkProfileRequest(false));
        }
        Assert.Equal(tokens + 20, career.Tokens);
        bool Claim() => career.Call(server => server.Retention_ClaimFacebookLinkReward()).claimed;
    }

    /// <summary>
    /// At every start, the game asks whether a strategy card is locked again. The server reports
    /// the card until it is off the car, because the game may be closed before it removes it.
    /// </summary>
    [Fact]
    public void A_card_that_is_no_longer_open_is_told_of_until_it_is_off_the_car()
    {
        using var career = new TestCareer();
        Assert.True(IsTold());
        Assert.False(IsTold());
        var own = Drive(call => call.Content.Cards.Strategies.First(card => !call.CareerProgress.IsUnlocked(call.Content, card)).ID);
        career.ChangeRecord(call => call.Player.Remove("$cardsVersion"));
        Assert.True(IsTold());
        Assert.True(IsTold());
        Drive(_ => own);
        Assert.True(IsTold());
        Assert.False(IsTold());

        bool IsTold() => career.Call(server => server.Validate_PlayerCards()).HasBeenUpdated;
        string Drive(Func<ServerCall, string> strategy)
        {
            var before = "";
            career.ChangeRecord(call =>
            {
                var deck = call.Deck;
                (before, deck.Strategies[0].ItemId) = (deck.Strategies[0].ItemId, strategy(call));
                call.Player.Set("Team", deck);
            });
            return before;
        }
    }

    /// <summary>
    /// A player is paid for inviting a friend once the friend's team has made
    /// some progress, otherwise players would found teams just for the reward.
    /// </summary>
    [Fact]
    public void Whoever_brings_a_friend_is_told_and_paid_once()
    {
        using var career = new TestCareer();
        string? ticket = null;
        var friend = ((LoginReply)career.Server.Handle(new LoginRequest("device-of-a-friend"), ref ticket).Reply!).PlayerId;
        var tokens = career.Tokens;
        career.Server.RunAs(friend, call =>
        {
            new FriendFunctions(call).FB_ReferralReward(new() { playerID = career.Login.PlayerId });
            return true;
        });
        Assert.Empty(career.Call(server => server.Friends_CollectReferralPay()).Friends);
        for (var i = 0; i < 2; i++)
            career.Server.RunAs(friend, call =>
            {
                FriendFunctions.TellReferrer(call);
                return true;
            });
        Assert.Single(career.Data<List<string>>(ReferralPay.Key));
        var pay = career.Call(server => server.Friends_CollectReferralPay());
        Assert.Equal((1, career.Tokens), (pay.Friends.Count, tokens + pay.Rewards.Sum(reward => reward.rewardValue)));
        Assert.True(career.Tokens > tokens);
        Assert.Empty(career.Call(server => server.Friends_CollectReferralPay()).Rewards);
    }

    [Fact]
    public void A_new_recovery_key_ends_the_old_one_and_outlives_a_new_beginning()
    {
        using var career = new TestCareer();
        var first = career.SendRequest(new MakeRecoveryKeyRequest()).Key;
        var second = career.SendRequest(new MakeRecoveryKeyRequest()).Key;
        Assert.Throws<RequestFailedException>(() => career.SendRequest(new FindCareerRequest(first)));
        career.Call(server => server.ResetProgress());
        Assert.Equal(career.Login.PlayerId, career.SendRequest(new FindCareerRequest(second)).PlayerId);
        Assert.True(career.SendRequest(new GetPlayerProfileRequest()).Secured);
        Assert.Equal(0, career.Query("SELECT count(*) FROM replies WHERE reply LIKE $1", $"%{second}%"));
    }

    [Fact]
    public void A_new_name_costs_its_price_once_and_the_first_one_nothing()
    {
        using var career = new TestCareer();
        // A new team already has a name, but its player hasn't chosen it.
        Assert.NotEmpty(career.Login.Payload.Profile.DisplayName!);
        var tokens = career.Tokens;
        foreach (var (name, left) in new[] { ("Night Shift", tokens), ("Early Shift", tokens - 20), ("Early Shift", tokens - 20) })
        {
            career.SendRequest(new UpdateDisplayNameRequest(name));
            Assert.Equal(left, career.Call(server => server.Player_CompleteNameChangePurchase()).PT);
        }
    }

    [Fact]
    public void A_name_that_was_not_paid_for_is_gone_at_the_next_start()
    {
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Night Shift"));
        career.Call(server => server.Player_CompleteNameChangePurchase());
        career.SendRequest(new UpdateDisplayNameRequest("Early Shift"));
        career.Restart();
        Assert.Equal("Night Shift", career.Login.Payload.Profile.DisplayName);

        // In a new career, the tutorial asks for a team name, which is free.
        career.Call(server => server.ResetProgress());
        career.SendRequest(new UpdateDisplayNameRequest("Late Shift"));
        career.Restart();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);

        // A second name has to be paid for, even during the tutorial.
        career.SendRequest(new UpdateDisplayNameRequest("Day Shift"));
        career.Restart();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);
    }

    [Fact]
    public void Complaints_hide_a_name_until_there_is_another_one()
    {
        using var career = new TestCareer();
        career.Server.RunAs(career.Login.PlayerId, call => call.Player.Earn(CurrencyType.Tokens, 100));
        // Each new name can be reported again, even by the same players. This includes a name that was hidden before, and a name in a new career.
        string? ticket = null;
        foreach (var (name, isAnew) in new[] { ("Day Shift", false), ("Late Shift", false), ("Day Shift", false), ("Night Shift", true) })
        {
            if (isAnew) career.Call(server => server.ResetProgress());
            career.SendRequest(new UpdateDisplayNameRequest(name));
            // In a new career the first name is free.
            if (!isAnew) career.Call(server => server.Player_CompleteNameChangePurchase());
            Assert.False(IsHidden());
            for (var i = 0; i < 3; i++)
            {
                var other = ((LoginReply)career.Server.Handle(new LoginRequest($"device-of-another-{i}"), ref ticket).Reply!).PlayerId;
                career.Server.RunAs(other, call =>
                {
                    NewAccount.Season(call, 1);
                    new AccountFunctions(call).Player_ReportName(new() { ReportedPlayfabID = career.Login.PlayerId });
                    return true;
                });
            }
            Assert.True(IsHidden());
            // Members of a friends' room don't see a hidden name, either.
            Assert.Equal(TeamNames.InPlaceOf(career.Login.PlayerId), ((PlayerProfile)career.Server.Handle(new GetPlayerProfileRequest(career.Login.PlayerId), ref ticket).Reply!).DisplayName);
        }

        bool IsHidden() => career.SendRequest(new GetPlayerProfileRequest()).Tags.Contains("SANITISE_NAME");
    }

    [Fact]
    public void A_new_beginning_gives_no_second_vote_and_no_second_complaint_and_ends_nobodys_group()
    {
        using var career = new TestCareer();
        string? ticket = null;
        var other = ((LoginReply)career.Server.Handle(new LoginRequest("device-of-another"), ref ticket).Reply!).PlayerId;
        var group = career.Call(server => server.Groups_CreateGroup(new() { GroupName = "Night shift" })).GroupId;
        for (var i = 0; i < 2; i++)
        {
            career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = i }));
            // Reports of a name by new players don't count.
            career.Call(server => server.Player_ReportName(new() { ReportedPlayfabID = other }));
            Assert.Equal(i, career.Server.RunAs(other, call => call.Player.Statistics[PlayerStatistics.NameReports]));
            career.ChangeRecord(call => NewAccount.Season(call, 1));
            career.Call(server => server.Player_ReportName(new() { ReportedPlayfabID = other }));
            career.Call(server => server.ResetProgress());
        }
        Assert.Equal(1, career.Query("SELECT sum(value) FROM tallies"));
        Assert.Equal(1, career.Server.RunAs(other, call => call.Player.Statistics[PlayerStatistics.NameReports]));
        Assert.Equal(group, career.Call(server => server.Groups_ListMembership()).Single().GroupId);

        // The player still sees how he voted. Others see neither that nor how often a name was reported.
        Assert.Equal(1, career.SendRequest(new GetLeaderboardAroundPlayerRequest(PlayerStatistics.VoteForA)).Leaderboard.Single().StatValue);
        foreach (var secret in new[] { PlayerStatistics.VoteForA, PlayerStatistics.NameReports })
        {
            Assert.Empty(career.SendRequest(new GetLeaderboardRequest(secret)).Leaderboard);
            Assert.Empty(career.SendRequest(new GetLeaderboardAroundPlayerRequest(secret, PlayerId: other)).Leaderboard);
        }
    }

    [Fact]
    public void A_new_beginning_keeps_friends_and_the_wish_to_be_forgotten()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call => MatchBackend.FriendsOf(call.Player).Add(new() { Id = "A" }));
        career.Call(server => server.GDPR_DeleteAccount());
        career.Call(server => server.ResetProgress());
        career.ChangeRecord(call => Assert.Single(MatchBackend.FriendsOf(call.Player)));
        career.Clock.Move(TimeSpan.FromDays(31));
        career.Restart();
        Assert.True(career.Login.NewlyCreated);
    }

    [Fact]
    public void Every_ladder_of_achievements_begins_with_what_it_names()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            foreach (var (statistic, _) in RaceCounts.Of(new() { StoredResults = true }, false)) call.Player.Statistics.Set(statistic, 10_000);
            call.Player[CurrencyType.Money] = 10_000;
            call.Player.Pay(CurrencyType.Money, 10_000);
            for (var part = 0; part < 10; part++)
            {
                call.Parts.Building[0] = new();
                new PartsFunctions(call).Parts_RecycleNewPart(new() { Part = new() });
            }
            Assert.All(new CosmeticFunctions(call).CosmeticRewards_CollectAllAchievements().levels.achievements, ladder => Assert.NotEqual(0, ladder.level));
        });
    }

    [Fact]
    public void An_older_career_gets_the_looks_and_the_words_that_the_content_has_now()
    {
        using var career = new TestCareer();
        career.ChangeRecord(call =>
        {
            call.Player.Statistics.Set("Wins", 2);
            call.Dilemmas.Races = 0;
        });
        var won = career.Call(server => server.CosmeticRewards_CollectAllAchievements()).rewards.Single();
        var question = career.Call(server => server.Dilemmas_GetDilemma()).Dilemma.text;
        var interview = "";
        career.ChangeRecord(call =>
        {
            interview = DilemmaFunctions.Interview(call)!.Dilemma.text;
            Assert.True(call.Cosmetics((CosmeticType)won.rewardType).Remove($"{won.cosmeticID}"));
            call.Dilemmas.Open!.Dilemma.text = "KRD_Career_10000001";
        });
        career.Restart();
        career.ChangeRecord(call => Assert.Contains($"{won.cosmeticID}", call.Cosmetics((CosmeticType)won.rewardType)));
        Assert.Equal((question, interview), (career.Call(server => server.Dilemmas_GetDilemma()).Dilemma.text, career.Call(server => server.Championship_GetJoinChampionshipInterview()).Interview?.Dilemma.text));
    }
}
