/*
 * Runs account requests against a test server and checks what players may see, what they pay and
 * what a career reset keeps. Each test makes its own TestCareer, so no state passes from one test
 * to another. SendRequest and Call act as its player, while EditAccount changes the stored account
 * directly to set up states that are hard to reach by playing. Other players log in through
 * Server.HandleRequest with a ticket of their own, and RunAs then works on their accounts.
 * RestartServer is followed by a fresh login, so values in career.Login must be read again after
 * it.
 */
using System.Buffers.Binary;
using Backend;
using Career;

namespace Tests;

/// <summary>
/// A player's account: his name, profile picture and recovery key, and what remains when he begins a new career.
/// </summary>
public class AccountTests
{
    /// <summary>
    /// Makes just enough of a PNG for a check of its header: the signature and the size, with zeros
    /// in between and after. The length is that of the whole file before Base64 and must be at
    /// least 24, or the height doesn't fit.
    /// </summary>
    private static string CreatePng(int width, int height, int length = 200)
    {
        var bytes = new byte[length];
        ((ReadOnlySpan<byte>)[0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A]).CopyTo(bytes);
        // In a PNG, the signature takes 8 bytes, and the length and type of the first chunk take 4
        // each. So the width starts at byte 16 and the height at byte 20, both big-endian.
        BinaryPrimitives.WriteInt32BigEndian(bytes.AsSpan(16), width);
        BinaryPrimitives.WriteInt32BigEndian(bytes.AsSpan(20), height);
        return Convert.ToBase64String(bytes);
    }

    /// <summary>
    /// Goes through the picture's life in order: shared, replaced by bad ones, hidden by a reset,
    /// then hidden by missing consent. The later steps rely on the picture that the earlier ones
    /// stored.
    /// </summary>
    [Fact]
    public void Other_players_see_a_profile_picture_only_if_it_is_small_and_its_owner_shares_it()
    {
        using var career = new TestCareer();
        var playerId = career.Login.PlayerId;
        var small = CreatePng(128, 128);
        // The owner shares first. Then the profile gives only an address with the known prefix,
        // and the picture itself needs a second request.
        career.SendRequest(new LinkProfileRequest(true, small));
        Assert.StartsWith(ProfilePictures.AddressPrefix,
            career.SendRequest(new GetPlayerProfileRequest(playerId)).AvatarUrl);
        Assert.Equal(small, career.SendRequest(new GetPictureRequest(playerId)).Picture);
        // Each picture breaks one rule: huge dimensions in a file of only 200 bytes, small
        // dimensions in a file of 100,000 bytes, and a text that is no PNG. The first case shows
        // that the file's length alone isn't enough to judge a picture.
        foreach (var bad in (string[])[CreatePng(60000, 60000), CreatePng(128, 128, 100_000), "no picture"])
            Assert.Throws<RequestFailedException>(() => career.SendRequest(new LinkProfileRequest(true, bad)));
        // A refused picture must leave the stored one as it was, not delete it.
        Assert.Equal(small, career.SendRequest(new GetPictureRequest(playerId)).Picture);

        // A new career keeps the player's choices about privacy: he
        // still shares his profile with friends, but not his picture.
        career.Call(server => server.FB_UpdateDisplayFacebookPic(new() { Display = false }));
        // Display was switched off just before, so the pair expected below is true for the profile
        // and false for the picture. A reset to default values would not keep both choices.
        career.Call(server => server.ResetProgress());
        Assert.Equal((true, false),
            (career.Data(PlayerDataKeys.SHOW_PROFILE_TO_OTHERS), career.Data(PlayerDataKeys.SHOW_FACEBOOK_PICTURE)));

        // Without the player's consent, his profile picture is hidden. The consent is missing if he has
        // withdrawn it, or if an earlier version of the server deleted it when he began a new career.
        foreach (var end in (Action[])[() => career.SendRequest(new LinkProfileRequest(false)), RemoveConsent])
        {
            // Shares the picture again in each round, because otherwise the second way of losing
            // the consent would start with a picture that the first has already hidden.
            career.SendRequest(new LinkProfileRequest(true, small));
            end();
            Assert.Null(career.SendRequest(new GetPictureRequest(playerId)).Picture);
            Assert.Equal("", career.SendRequest(new GetPlayerProfileRequest(playerId)).AvatarUrl);
        }

        // Deletes the entry instead of setting it to false, so that the server meets an account
        // without any answer. A missing answer must count as a refusal.
        void RemoveConsent()
        {
            career.EditAccount(account => account.Player.Remove(PlayerDataKeys.SHOW_PROFILE_TO_OTHERS));
            career.RestartServer();
        }
    }

    /// <summary>
    /// Shares and withdraws twice, because a player could otherwise collect the reward again each
    /// time he links his profile.
    /// </summary>
    [Fact]
    public void The_reward_for_sharing_a_profile_is_paid_only_once()
    {
        using var career = new TestCareer();
        var tokens = career.Tokens;
        // Nothing is shared yet, so there is nothing to claim. This refusal must not use up the
        // reward, which is claimed with success in the first round below.
        Assert.False(Claim());
        for (var i = 0; i < 2; i++)
        {
            career.SendRequest(new LinkProfileRequest(true));
            // True in round 0 and false in round 1, although the profile is shared in both.
            Assert.Equal(i == 0, Claim());
            career.SendRequest(new LinkProfileRequest(false));
        }
        // Compares the balance after both rounds: 20 tokens in all, not 40. This also catches a
        // payment made by a claim that reports false.
        Assert.Equal(tokens + 20, career.Tokens);
        bool Claim() => career.Call(server => server.Retention_ClaimFacebookLinkReward()).claimed;
    }

    /// <summary>
    /// At every start, the game asks the server whether a car has a strategy card
    /// that the player may no longer use. The server reports such a card until it has
    /// been removed, because the game may be closed before it has removed the card.
    /// </summary>
    [Fact]
    public void At_every_start_the_server_tells_the_game_if_a_car_uses_a_strategy_that_is_not_unlocked()
    {
        using var career = new TestCareer();
        // A new account gets one report and then none. The second call shows that the check comes
        // to rest when no locked card is in use, so a later true must come from the changes below.
        Assert.True(IsReported());
        Assert.False(IsReported());
        // Puts the first strategy card that the player hasn't unlocked into his deck, and
        // remembers the card that was there to put it back later.
        var own = SetStrategy(account =>
            account.Content.Cards.Strategies
                .First(card => !account.CareerProgress.IsItemUnlocked(account.Content, card)).ID);
        career.EditAccount(account => account.Player.Remove(PrivateDataKeys.CardCatalogueVersion));
        // Asks twice while the locked card is still in the deck. One report isn't enough, since
        // the game may have been closed before it acted on it.
        Assert.True(IsReported());
        Assert.True(IsReported());
        // Stands for the game removing the card. One more report follows, and only then does the
        // server fall silent.
        SetStrategy(_ => own);
        Assert.True(IsReported());
        Assert.False(IsReported());

        bool IsReported() => career.Call(server => server.Validate_PlayerCards()).HasBeenUpdated;

        // Replaces the first strategy of the current team and returns the ID of the one before.
        // The new ID comes from a function because choosing a locked card needs the account, which
        // is only at hand inside EditAccount.
        string SetStrategy(Func<ServerFunctionCall, string> strategy)
        {
            var previousStrategy = "";
            career.EditAccount(account =>
            {
                var deck = account.CurrentTeam;
                previousStrategy = deck.Strategies[0].ItemId;
                deck.Strategies[0].ItemId = strategy(account);
                account.Player.Set(PlayerDataKeys.DECK_NAME, deck);
            });
            return previousStrategy;
        }
    }

    /// <summary>
    /// A player is paid for inviting a friend once the friend's team has made
    /// some progress, otherwise players would found teams just for the reward.
    /// </summary>
    [Fact]
    public void Inviting_a_friend_is_rewarded_only_once()
    {
        using var career = new TestCareer();
        string? ticket = null;
        // Logs in a second device directly at the server. The ticket starts as null and is passed
        // by reference, so the friend's login stays apart from that of the career's player.
        var friend =
            ((LoginReply)career.Server.HandleRequest(new LoginRequest("device-of-a-friend"), ref ticket).Reply!)
            .PlayerId;
        var tokens = career.Tokens;
        career.Server.RunAs(friend, account =>
        {
            // The friend names the career's player as the one who invited him. This alone pays
            // nothing, as the empty list below shows.
            new FriendFunctions(account).FB_ReferralReward(new() { playerID = career.Login.PlayerId });
            return true;
        });
        Assert.Empty(career.Call(server => server.Friends_CollectReferralPay()).Friends);
        // Credits the same friend twice, as could happen when he makes progress more than once.
        // Assert.Single below fails if the second credit adds him again.
        for (var i = 0; i < 2; i++)
            career.Server.RunAs(friend, account =>
            {
                account.Player.Tag("SANITISE_NAME", true);
                Referrals.CreditReferrer(account);
                return true;
            });
        // Other players have reported the friend's name, so it is replaced here, too.
        Assert.Equal(FallbackTeamNameGenerator.GetReplacementName(friend),
            Assert.Single(career.Data(PlayerDataKeys.REFERRED_FRIENDS)));
        var pay = career.Call(server => server.Friends_CollectReferralPay());
        // The balance must have grown by exactly the rewards that the reply lists. As this would
        // also hold for rewards of zero, the next check demands a real gain.
        Assert.Equal((1, career.Tokens), (pay.Friends.Count, tokens + pay.Rewards.Sum(reward => reward.rewardValue)));
        Assert.True(career.Tokens > tokens);
        // Collecting empties the list, so asking again brings no second payment.
        Assert.Empty(career.Call(server => server.Friends_CollectReferralPay()).Rewards);
    }

    [Fact]
    public void
        A_new_recovery_key_replaces_the_old_one_once_the_player_has_seen_it_and_still_works_after_a_career_reset()
    {
        using var career = new TestCareer();
        // Makes both keys before either is confirmed, so that the confirmations can arrive in an
        // awkward order.
        var (first, second) = (MakeKey(), MakeKey());
        Assert.False(career.SendRequest(new GetPlayerProfileRequest()).Secured);
        // The confirmation of the first key may arrive when the second one has been made.
        foreach (var key in (string[])[first, second, first])
        {
            // The newest key must open the career in each round: before any confirmation, after
            // that of the first key, and after its own. Otherwise a player who has noted it could
            // be locked out.
            Assert.Equal(career.Login.PlayerId, career.SendRequest(new FindCareerRequest(second)).PlayerId);
            career.SendRequest(new ConfirmRecoveryKeyRequest(key));
        }
        // The first key was confirmed again last, but it had been replaced by then. A late
        // confirmation must not bring it back.
        Assert.Throws<RequestFailedException>(() => career.SendRequest(new FindCareerRequest(first)));
        career.Call(server => server.ResetProgress());
        Assert.Equal(career.Login.PlayerId, career.SendRequest(new FindCareerRequest(second)).PlayerId);
        Assert.True(career.SendRequest(new GetPlayerProfileRequest()).Secured);
        // Looks for the key anywhere in the stored replies. A reply that is kept for repeated
        // requests must not hold the key in readable form.
        Assert.Equal(0, career.QueryNumber("SELECT count(*) FROM replies WHERE reply LIKE $1", $"%{second}%"));

        string MakeKey() => career.SendRequest(new MakeRecoveryKeyRequest()).Key;
    }

    /// <summary>
    /// If the connection is lost right after a new key was shown, its confirmation
    /// doesn't arrive. But whoever types the key on another machine has seen it.
    /// </summary>
    [Fact]
    public void Opening_a_career_with_a_new_recovery_key_confirms_the_key()
    {
        using var career = new TestCareer();
        var oldKey = career.SendRequest(new MakeRecoveryKeyRequest()).Key;
        career.SendRequest(new ConfirmRecoveryKeyRequest(oldKey));
        var newKey = career.SendRequest(new MakeRecoveryKeyRequest()).Key;
        string? ticket = null;
        // Logs in with an identity derived from the new key, which no request has confirmed. The
        // login itself has to retire the old key.
        career.Server.HandleRequest(new LoginRequest(RecoveryKeys.GetLoginIdentity(newKey)), ref ticket);
        Assert.Equal((BackendErrorCode.AccountNotFound, null), (FindCareer(oldKey), FindCareer(newKey)));

        // Uses HandleRequest because it returns an error instead of throwing it. So both outcomes
        // can be compared at once: a code for the old key, null for the new one.
        int? FindCareer(string key) => career.Server.HandleRequest(new FindCareerRequest(key), ref ticket).Error?.Code;
    }

    /// <summary>
    /// Completes the purchase after each request. The balance stays for the first name, falls by 20
    /// for the second, and stays when the same name is sent again, as after a lost reply.
    /// </summary>
    [Fact]
    public void The_first_team_name_is_free_and_each_later_one_is_charged_only_once()
    {
        using var career = new TestCareer();
        // A new team already has a name, but its player hasn't chosen it.
        Assert.NotEmpty(career.Login.Payload.Profile.DisplayName!);
        var tokens = career.Tokens;
        foreach (var (name, left) in new[]
            { ("Night Shift", tokens), ("Early Shift", tokens - 20), ("Early Shift", tokens - 20) })
        {
            career.SendRequest(new UpdateDisplayNameRequest(name));
            Assert.Equal(left, career.Call(server => server.Player_CompleteNameChangePurchase()).PT);
        }
    }

    [Fact]
    public void A_team_name_that_was_not_paid_for_is_reverted_at_the_next_start()
    {
        // The first name is completed and the second is not, so the restart has to go back to the
        // first one, not to the name that the account was created with.
        using var career = new TestCareer();
        career.SendRequest(new UpdateDisplayNameRequest("Night Shift"));
        career.Call(server => server.Player_CompleteNameChangePurchase());
        career.SendRequest(new UpdateDisplayNameRequest("Early Shift"));
        career.RestartServer();
        Assert.Equal("Night Shift", career.Login.Payload.Profile.DisplayName);

        // In a new career, the tutorial asks for a team name, which is free.
        career.Call(server => server.ResetProgress());
        // This name is kept without a call to complete its purchase, unlike a later one. It also
        // becomes the name that the next unpaid change goes back to.
        career.SendRequest(new UpdateDisplayNameRequest("Late Shift"));
        career.RestartServer();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);

        // Each further change of the team name costs something, even
        // during the tutorial. It isn't paid here, so it is reverted.
        career.SendRequest(new UpdateDisplayNameRequest("Day Shift"));
        career.RestartServer();
        Assert.Equal("Late Shift", career.Login.Payload.Profile.DisplayName);
    }

    [Fact]
    public void A_team_name_that_was_reported_often_is_hidden_until_it_is_changed()
    {
        using var career = new TestCareer();
        // The second and third chosen names cost 20 tokens each, so the player gets enough to pay
        // for them.
        career.Server.RunAs(career.Login.PlayerId, account => account.Player.Earn(CurrencyType.Tokens, 100));
        // After each change of the name, the same players can report it again, even if it is
        // a name that was hidden before. This also applies to the name in a new career.
        string? ticket = null;
        // Null leaves the name that the account was created with, so this can be reported too. Day
        // Shift comes twice to show that a name hidden earlier starts afresh when it is chosen
        // again.
        foreach (var (name, isNewCareer) in new[]
            {
                (null, false), ("Day Shift", false), ("Late Shift", false), ("Day Shift", false), ("Night Shift", true)
            })
        {
            if (isNewCareer) career.Call(server => server.ResetProgress());
            // The game sends a request again if the reply is lost.
            for (var i = 0; i < 2 && name != null; i++) career.SendRequest(new UpdateDisplayNameRequest(name));
            // In a new career, the first team name is free.
            if (!isNewCareer && name != null) career.Call(server => server.Player_CompleteNameChangePurchase());
            // Must be checked before the new reports, since it shows that the change of name or
            // the new career has lifted the earlier hiding.
            Assert.False(IsHidden());
            for (var i = 0; i < 3; i++)
            {
                // The device names are the same in each round, so these are the same three
                // players. If their earlier reports still blocked them, the name would not be
                // hidden again.
                var other = ((LoginReply)career.Server
                    .HandleRequest(new LoginRequest($"device-of-another-{i}"), ref ticket).Reply!).PlayerId;
                career.Server.RunAs(other, account =>
                {
                    // Moves the player on to series 1, because reports by players who have just
                    // begun don't count.
                    NewAccount.StartInSeries(account, 1);
                    new AccountFunctions(account).Player_ReportName(new()
                        { ReportedPlayfabID = career.Login.PlayerId });
                    return true;
                });
            }
            Assert.True(IsHidden());
            // The members of a friends' room see a replacement for the hidden name.
            Assert.Equal(FallbackTeamNameGenerator.GetReplacementName(career.Login.PlayerId),
                ((PlayerProfile)career.Server
                    .HandleRequest(new GetPlayerProfileRequest(career.Login.PlayerId), ref ticket).Reply!).DisplayName);
        }

        // The same name with another space is no new name.
        career.SendRequest(new UpdateDisplayNameRequest("Night  Shift"));
        career.Call(server => server.Player_CompleteNameChangePurchase());
        Assert.True(IsHidden());

        bool IsHidden() => career.SendRequest(new GetPlayerProfileRequest()).Tags.Contains("SANITISE_NAME");
    }

    /// <summary>
    /// Plays two careers in a row with the same vote and reports. The second career must add
    /// nothing to the counts of the first.
    /// </summary>
    [Fact]
    public void After_a_career_reset_a_player_cannot_vote_or_report_again_and_stays_in_his_group()
    {
        using var career = new TestCareer();
        string? ticket = null;
        var other = ((LoginReply)career.Server.HandleRequest(new LoginRequest("device-of-another"), ref ticket).Reply!)
            .PlayerId;
        var group = career.Call(server => server.Groups_CreateGroup(new() { GroupName = "Night shift" })).GroupId;
        for (var i = 0; i < 2; i++)
        {
            career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = i }));
            // Reports of a name by new players don't count.
            career.Call(server => server.Player_ReportName(new() { ReportedPlayfabID = other }));
            // In round 0, the report comes from a new player, so the count is still 0. In round 1,
            // it is 1 because of the report that counted before the reset.
            Assert.Equal(i,
                career.Server.RunAs(other,
                    account => account.Player.Statistics[PlayerStatistics.ReportsAboutPlayerName]));
            career.EditAccount(account => NewAccount.StartInSeries(account, 1));
            career.Call(server => server.Player_ReportName(new() { ReportedPlayfabID = other }));
            career.Call(server => server.ResetProgress());
        }
        // Both careers voted, for different choices, but only one vote is in the tallies.
        Assert.Equal(1, career.QueryNumber("SELECT sum(value) FROM tallies"));
        Assert.Equal(1,
            career.Server.RunAs(other, account => account.Player.Statistics[PlayerStatistics.ReportsAboutPlayerName]));
        Assert.Equal(group, career.Call(server => server.Groups_ListMembership()).Single().GroupId);
    }

    [Fact]
    public void After_a_career_reset_a_player_still_sees_his_own_vote_but_no_other_votes_or_reports()
    {
        // Starts in series 1, so that the report below counts. Otherwise the leaderboard of
        // reports would be empty for want of data, and the test would prove nothing.
        using var career = new TestCareer(series: 1);
        string? ticket = null;
        var other = ((LoginReply)career.Server.HandleRequest(new LoginRequest("device-of-another"), ref ticket).Reply!)
            .PlayerId;
        career.Call(server => server.GMA_CAST_PUBLIC_VOTE(new() { ChoiceIndex = 0 }));
        career.Call(server => server.Player_ReportName(new() { ReportedPlayfabID = other }));
        career.Call(server => server.ResetProgress());
        Assert.Equal(1,
            career.SendRequest(new GetLeaderboardAroundPlayerRequest(PlayerStatistics.StrategyBanVotesForOptionA))
                .Leaderboard.Single().StatValue);
        foreach (var secretStatistic in new[]
            { PlayerStatistics.StrategyBanVotesForOptionA, PlayerStatistics.ReportsAboutPlayerName })
        {
            // Neither the general list nor the one around another player may reveal these numbers,
            // even though a vote and a report exist.
            Assert.Empty(career.SendRequest(new GetLeaderboardRequest(secretStatistic)).Leaderboard);
            Assert.Empty(career.SendRequest(new GetLeaderboardAroundPlayerRequest(secretStatistic, PlayerId: other))
                .Leaderboard);
        }
    }

    [Fact]
    public void A_career_reset_leaves_nothing_of_the_old_career()
    {
        using var career = new TestCareer();
        career.Call(server => server.ResetProgress());
        // Takes the state after a reset as the measure, not that of the untouched account, because
        // a reset keeps some things. Both readings then follow a reset, and only the career
        // between them differs.
        var newCareer = ReadCareer();
        career.Race(1, 2);
        career.EditAccount(account =>
        {
            account.Player[CurrencyType.EventCurrency] = 5;
            account.GiveInventoryItem("DC1");
        });
        career.Call(server => server.ResetProgress());
        Assert.Equal(newCareer, ReadCareer());

        (string, string, string, int) ReadCareer()
        {
            var inventory = career.SendRequest(new GetInventoryRequest());
            var races = 0;
            career.EditAccount(account => races = account.Player.Statistics["Races"]);
            return (string.Join(", ", career.SendRequest(new GetReadOnlyDataRequest()).Data.Keys.Order()),
                string.Join(", ", inventory.VirtualCurrency.OrderBy(balance => balance.Key)),
                string.Join(", ", inventory.Inventory.Select(item => item.ItemId).Order()), races);
        }
    }

    [Fact]
    public void A_career_reset_keeps_friends_and_a_requested_account_deletion()
    {
        using var career = new TestCareer();
        career.EditAccount(account => MatchBackend.GetFriends(account.Player).Add(new() { Id = "A" }));
        career.Call(server => server.GDPR_DeleteAccount());
        career.Call(server => server.ResetProgress());
        career.EditAccount(account => Assert.Single(MatchBackend.GetFriends(account.Player)));
        // Moves the clock past the waiting time of the deletion. The login after the restart then
        // finds no account and creates one, which shows that the reset didn't cancel the request.
        career.Clock.ShiftTime(TimeSpan.FromDays(31));
        career.RestartServer();
        Assert.True(career.Login.NewlyCreated);
    }

    [Fact]
    public void Every_kind_of_achievement_can_be_reached()
    {
        using var career = new TestCareer();
        // Raises the statistics that races can increase to 10,000, then spends money and recycles
        // ten parts through the game's own methods. An achievement still at level 0 afterwards
        // depends on something that none of these steps moves.
        career.EditAccount(account =>
        {
            foreach (var (statistic, _) in CareerStatisticsCalculator.GetIncreases(new() { StoredResults = true },
                false))
                account.Player.Statistics.Set(statistic, 10_000);
            account.Player[CurrencyType.Money] = 10_000;
            account.Player.Pay(CurrencyType.Money, 10_000);
            for (var part = 0; part < 10; part++)
            {
                account.Parts.Building[0] = new();
                new CarPartFunctions(account).Parts_RecycleNewPart(new() { Part = new() });
            }
            Assert.All(new CosmeticItemFunctions(account).CosmeticRewards_CollectAllAchievements().levels.achievements,
                achievement => Assert.NotEqual(0, achievement.level));
        });
    }

    [Fact]
    public void An_older_career_gets_missing_cosmetics_and_the_new_text_of_its_open_dilemma()
    {
        using var career = new TestCareer();
        // Two wins earn exactly one cosmetic item, as Single demands below.
        career.EditAccount(account =>
        {
            account.Player.Statistics.Set("Wins", 2);
            account.Dilemmas.Races = 0;
        });
        var wonCosmetic = career.Call(server => server.CosmeticRewards_CollectAllAchievements()).rewards.Single();
        var questionText = career.Call(server => server.Dilemmas_GetDilemma()).Dilemma.text;
        var interview = "";
        career.EditAccount(account =>
        {
            interview = DilemmaBuilder.StartInterview(account)!.Dilemma.text;
            // Brings the account into the state of an older career: it lacks an item that it has
            // won, and its open dilemma has another text. The assertion makes sure that the item
            // was there to be removed.
            Assert.True(account.GetCosmetics((CosmeticType)wonCosmetic.rewardType).Remove($"{wonCosmetic.cosmeticID}"));
            account.Dilemmas.Open!.Dilemma.text = "KRD_Career_10000001";
        });
        career.RestartServer();
        career.EditAccount(account =>
            Assert.Contains($"{wonCosmetic.cosmeticID}", account.GetCosmetics((CosmeticType)wonCosmetic.rewardType)));
        // After the restart, the dilemma must have the text read before it was overwritten, and
        // the interview must still be the one started above.
        Assert.Equal((questionText, interview), (career.Call(server => server.Dilemmas_GetDilemma()).Dilemma.text,
            career.Call(server => server.Championship_GetJoinChampionshipInterview()).Interview?.Dilemma.text));
    }
}
