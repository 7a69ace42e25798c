/*
 * Finds the dialog of a given type and opens it with invented data, so that it can be looked at
 * without playing up to it. Show first tries its own cases, then hands the dialog to
 * SampleCareer.Show, and if that returns false, it just activates the dialog and passes it to the
 * manager. Many dialogs take no data as arguments and read the game's state instead, so their
 * cases write that state before they open the dialog. Nothing here undoes such changes, so a
 * dialog can be affected by those shown before it in the same game.
 */
using Career;

/// <summary>Opens each dialog as the game would, with sample data.</summary>
public static class SampleDialogs
{
    public static void Show(Type type)
    {
        // The manager must have a dialog of this type. A null would match no case and only fail in
        // the default branch, far from its cause.
        var dialog = UIManager.instance.dialogBoxManager.GetDialog(type)!;
        // The first case that fits the dialog's type wins, and a case also catches subclasses, so
        // a more specific dialog has to stand above its base class.
        switch (dialog)
        {
            case GenericConfirmationDialogBox questionDialog:
                questionDialog.Show(null, Texts.KeepRacing, () => { }, Texts.Retire,
                    "You lose the 45,000 entry fee and score no points at Porto Vale.", Texts.RetireBothTitle);
                break;
            case PlayfabErrorDialogBox error:
                error.Show("Something went wrong (code 204417).", true, () => { }, "");
                break;
            case ServerMaintenanceDialogBox server:
                server.Show(MatchMakingError.InQueue_TimeOut, ServerMaintenanceDialogBox.ButtonMode.Reboot);
                break;
            case UpdateClientDialogBox updateDialog:
                updateDialog.Show(UpdateClientDialogBox.Mode.SoftUpdate, null);
                break;
            case LanguageSelectDialogBox language:
                language.Show(null);
                break;
            case HighActivityDialogBox busy:
                busy.Show();
                break;
            case ConnectionStatusDialogBox connectionDialog:
                connectionDialog.Show();
                break;
            case TalkingToPlayfabDialogBox:
                // The condition never becomes false, so the dialog stays open instead of closing
                // when a request ends.
                TalkingToPlayfabDialogBox.ShowWhile(static () => true);
                break;
            case NoInternetConnectionDialogBox offlineDialog:
                // Goes offline before the dialog opens, so that the dialog and the game agree
                // about the connection. The service stays offline afterwards.
                Services.Current.IsOnline = false;
                offlineDialog.Show();
                break;
            case RequestDataDialogBox dataRequestDialog:
                dataRequestDialog.Show(null, Texts.Cancel, () => { }, Texts.Continue, Texts.RequestDataInfo,
                    Texts.RequestDataTitle);
                // Filled in after Show, so that the address is there whatever Show does with the
                // field.
                dataRequestDialog.emailInputField.Text = "ines@corvane.example";
                break;
            case UsageConsentDialogBox usage:
                usage.Show();
                break;
            case RecoveryKeyDialogBox key:
                key.Show("7QF3M-K0XWT-9RBZC-4HN2E", () => { });
                break;
            case EnterRecoveryKeyDialogBox key:
                key.Show(null, Texts.Cancel, () => { }, Texts.Continue, Texts.EnterKeyInfo, Texts.RecoverAccount);
                break;
            case AdvertDialogBox card:
                card.Show(new() { sponsor = 3, seconds = 15 }, () => { }, _ => { });
                break;
            case GDPRDialogBox adverts:
                adverts.Show(GDPRDialogBox.Type.RevokePerm, null, () => { });
                break;
            case ExperiencingProblemsDialogBox problemsDialog:
                problemsDialog.Show();
                break;
            case FacebookLoginDialogBox loginDialog:
                loginDialog.Show();
                break;
            case EndGameDialogBox endGameDialog:
                endGameDialog.Show();
                break;
            case FacebookDialogBox accountLinkDialog:
                accountLinkDialog.Show(FacebookDialogBox.OpenMode.LinkAccount);
                break;
            case SecureAccountManagementDialogBox accountManagementDialog:
                // Sets how the player is signed in before the dialog opens, because Show is only
                // told which account is to be managed. The setting is static and remains for later
                // dialogs.
                SignInMethod.Current = new RecoveryKeySignIn();
                accountManagementDialog.Show(SecureAccountType.FACEBOOK);
                break;
            case ConfirmContractPopup contractConfirmationDialog:
                contractConfirmationDialog.Show(Game.instance.player.team.driver1!, () => { });
                break;
            case AssistantDialogBox:
                // Opens the assistant through its button in the top bar, as a player would, so the
                // frontend's top bar has to exist.
                UIManager.instance.navigationBars.GetTopBar(UINavigationBars.TopBar.Frontend)!.assistantButton
                    .OpenAssistant();
                break;
            case TweetDialogBox post:
                SampleFriendsPostsAndTutorial.Show(post);
                break;
            case DilemmaDialogBox questionDialog:
                SampleFriendsPostsAndTutorial.Show(questionDialog);
                break;
            case UnlocksDialogBox unlocks:
                unlocks.Show(2, 2, false);
                break;
            case CosmeticAwardedDialogBox awards:
                awards.Show([
                    CosmeticAward.Create("Top 10%", Career.CosmeticType.livery, "86"),
                    CosmeticAward.Create("Top 25%", Career.CosmeticType.logo, "12"),
                    CosmeticAward.Create("Top 25%", Career.CosmeticType.motto, "5"),
                    CosmeticAward.Create("Top 50%", Career.CosmeticType.banner, "7"),
                ]);
                break;
            case DriverLevelUpDialogBox points:
                points.Show(Game.instance.player.team.driver1!, null, DriverLevelUpDialogBox.Mode.Upgrade);
                // Spends a point on the first stat once the dialog is open, so that it shows a
                // choice in progress and not just its initial state.
                points.UpgradeStat(0);
                break;
            case CardUpgradeDialogBox cardUpgradeDialog:
                cardUpgradeDialog.Show(Game.instance.player.team.driver1!, [1, 0, 0, 1, 0, 0], null);
                break;
            case StandingsDriverDialogBox result:
                // There are no driver results until a race has been driven, and the next line
                // needs at least one of them.
                SampleRaceResults.DriveRace(World.Current);
                result.Show(Game.instance.sessionManager.eventResultsManager.driverResults[0]);
                SampleHeadquarters.GiveCustomEngine();
                // Hands the dialog a reply directly, so it doesn't have to wait for the backend.
                // The reply holds the player's custom engine as JSON under the name of its class,
                // which is why the engine is given to him just before.
                result.OnTitleDataResponse(new()
                {
                    Data =
                    {
                        [nameof(CustomEngine)] = VLTShared.Json.Write(Game.instance.customEngineManager.customEngine)
                    }
                });
                break;
            case MyDriversDialogBox drivers:
                // Without this, no driver might be out of contract, and the list would have
                // nothing to show.
                Game.instance.player.team.driver1!.SetRemainingContractRaceCount(0);
                drivers.ShowDriversOutOfContract();
                break;
            case LeaderboardRulesDialogBox rulesDialog:
                rulesDialog.Show(LeaderboardRulesDialogBox.Mode.Leagues);
                break;
            case LeaderboardPlayerDialogBox team:
                // Show is passed as a callback here, so the dialog opens when Setup calls it, not
                // through a separate call as elsewhere.
                team.Setup("team-Silver-3", "Calderwick GP", team.Show, false);
                break;
            case GmaNewBanDialogBox strategyBanDialog:
                strategyBanDialog.Show(GmaManager.BanType.Public);
                break;
            case NewsDialogBox newsDialog:
                // The dialog isn't given any news, so the samples have to go into the manager's
                // own list. It is cleared first, so that exactly the two items below are shown.
                var items = Game.instance.newsManager.allNewsItems;
                items.Clear();
                // Each entry has a topic, a picture and the words to insert into the text. Several
                // words are joined by "|" in one string, so the first item names five circuits,
                // yet its Words list has a single element. Both items share the number 54.
                foreach (var (topic, picture, textArguments) in new[]
                    {
                        (NewsTopic.TournamentAnnounced, "circuit:4:0",
                            "circuit:4:0|circuit:0:0|circuit:6:0|circuit:3:0|circuit:13:0"),
                        (NewsTopic.StrategyBannedByVote, "sign:contract", "strategy:MC4")
                    })
                    items.Add(new(new() { Title = NewsTexts.Title(topic), Timestamp = Services.Current.Clock.UtcNow },
                        new() { Body = NewsTexts.Text(topic), Words = [textArguments], Number = 54, Image = picture }));
                newsDialog.Show(true);
                break;
            case DailyLoginDialogBox dailyLoginDialog:
                dailyLoginDialog.Show();
                break;
            case PurchaseCompleteDialogBox purchaseCompleteDialog:
                SampleShopAndCompetitions.Show(purchaseCompleteDialog);
                break;
            case VIPDialogBox:
                VIPDialogBox.ShowOffers();
                break;
            case OfferDialogBox offer:
                SampleShopAndCompetitions.Show(offer);
                break;
            case GlobalRefundDialogBox refundDialog:
                refundDialog.Show();
                break;
            case SeasonPassClaimDialogBox level:
                level.Show(13, SeasonPassClaimPath.Premium,
                    new() { reward = new() { rewardType = GlobalPlayerReward.RewardType.Livery, rewardValue = 150 } });
                break;
            case EventPrizesDialogBox prizesDialog:
                prizesDialog.Show();
                break;
            case EventStoreDialogBox stars:
                stars.Show();
                break;
            case FriendsInviteDialogBox invitationDialog:
                // The sender has to be set before Show, which takes no arguments.
                invitationDialog.Setup(new() { SenderDisplayName = "Tin Hare" });
                invitationDialog.Show();
                break;
            case FriendsInvitePlayersDialogBox friendsDialog:
                friendsDialog.Show();
                // Waits for the backend's reply before it shows the sample friends,
                // because the reply contains no friends and would replace them.
                World.Current.RunFrames(6);
                friendsDialog.ShowFriends(SampleFriendsPostsAndTutorial.Friends);
                break;
            case FriendsLobbyReconnectDialogBox reconnectionDialog:
                reconnectionDialog.Show();
                break;
            case FriendsLobbyPlayerStatusDialogBox status:
                status.Show(CreateRoomMember("Tin Hare"), FriendsLobbyPlayerStatusDialogBox.EventType.JoinLobby);
                break;
            case KickPlayerDialogBox kickDialog:
                kickDialog.Show(CreateRoomMember("Second Breakfast"));
                break;
            case WeatherForecastDialogBox weatherForecast:
                // A forecast needs a race to belong to, so one is shown first with the weather
                // chosen here.
                SampleRace.Show(weather: 5);
                weatherForecast.Show();
                break;
            case SeasonRewardDialogBox week:
                // Show takes no arguments and reads these results, so they must be complete before
                // it runs. Keep each position within its count: 4 of 40 in the league, and 36 of
                // 840 overall. The tier is stored as text, and nameof keeps it in step with the
                // enum.
                var results = Game.instance.seasonRewardsManager.results;
                results.RewardsToCollect = EndSeasonRewardsStatus.Available;
                results.PlayerLeagueTier = nameof(LeaderboardTier.Silver);
                results.PlayerLeaguePosition = 4;
                results.LeaguePlayerCount = 40;
                results.PlayerGlobalPosition = 36;
                results.GlobalPlayerCount = 840;
                week.Show();
                break;
            case InstantResearchDialogBox research:
                // Moves the career to the last series before the dialog opens. SampleCareer.Show
                // has a case for the same dialog that leaves the series alone, but this one comes
                // first for calls that start here.
                Game.instance.player.playerChampionshipData.data!.Series = Game.instance.seriesManager.series[^1].ID;
                research.Show();
                break;
            default:
                // A true means that the dialog is already open. Otherwise it is opened without any
                // data, which also applies when a dialog's own Show has declined, as the one for
                // unlocked parts can.
                if (SampleCareer.Show(dialog)) break;
                dialog.Node.SetActive(true);
                UIManager.instance.dialogBoxManager.Show(dialog);
                break;
        }
    }

    /// <summary>A sample member of a room of friends.</summary>
    private static PWFGroupSlot CreateRoomMember(string name)
    {
        // Starts with an empty slot and then fills in a player who has a name but no VIP status,
        // which is enough for the dialogs about joining and kicking.
        var member = new PWFGroupSlot(false);
        member.SetPlayerData(new(new() { DisplayName = name }, VIPStatus.NotVIP, [], 0));
        return member;
    }
}
