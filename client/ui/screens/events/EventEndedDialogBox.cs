/*
 * Sums up a finished tournament or event and lets the player collect its prizes. The public Show
 * remembers the mode, fills the title, place, trophy and prize cells from that mode's manager, and
 * opens the dialog. The continue button then collects according to the remembered mode, and the
 * dialog hides once the payout has flown to the wallet. After an event, another dialog is asked to
 * present the cosmetics. Places are counted from 0, and 1 is added only for the text.
 */
using Career;

/// <summary>Shows the player's place and his prizes when a tournament or an event is over.</summary>
public class EventEndedDialogBox : UIDialogBox
{
    /// <summary>
    /// The number of prize cells. Layout creates them once, and each Show fills the same cells
    /// again.
    /// </summary>
    private const int Max = 4;

    public LeaderboardEntry leaderboardEntry;
    public Label descriptionLabel, title;
    public RewardCell[] rewards;
    private GameModes mGameMode;
    private TrophyGraphic mTrophy = null!;
    private ResultBackground mBackground = null!;

    private static EndTournamentRewards Tournament => Game.instance.tournamentRewardsManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        updateFinanceTopBar = false;
        dialog.Picture(head =>
        {
            head.Put("Rays", out mBackground).Fill().Clipped(Theme.PanelCornerRadius);
            head.Put("Trophy", out mTrophy).AlongTop(110, 24);
        }, 158);
        dialog.Content.Space(118);
        dialog.Title(out title, isCentred: true);
        dialog.Content.Column(content =>
        {
            content.Text(out descriptionLabel, "", TextStyles.Text, TextColour.Soft, Align.Centre).Height(24);
            content.Space(4);
            content.Add(out leaderboardEntry).Height(48);
            content.Space(8);
            content.Row(row => rewards = row.AddMany<RewardCell>(Max), 12, Align.Centre).Height(124);
        }, 4);
        dialog.Action(out continueButton, Texts.Collect);
    });

    /// <summary>
    /// Returns false without opening the dialog if a tournament has nothing to collect or the
    /// player's place earns no reward tier. The mode and the title have already changed by then. An
    /// event opens even if the place earned no bracket, with an empty description.
    /// </summary>
    public bool Show(GameModes gameMode)
    {
        mGameMode = gameMode;
        var isTournament = gameMode == GameModes.Tournament;
        var lastEvent =
            Game.instance.eventManager.GetEventLocalData(Game.instance.userDataManager.GetLastPlayedEventID());
        // The event's data may be missing, and then a general word stands in for its name.
        title.SetLocalisedText(isTournament ? Texts.TournamentCounted : lastEvent?.eventName ?? Texts.Event);
        if (isTournament)
        {
            var results = Tournament.results;
            if (results.RewardsToCollect != EndSeasonRewardsStatus.Available
                || Game.instance.tournamentManager.GetLeaderboardRewardTier(results.PlayerTournamentPosition,
                    results.TournamentPlayerCount) is not { } bracket)
                return false;
            // A position of 0 is shown as place 1.
            descriptionLabel.SetLocalisedText(Texts.TournamentResult, results.PlayerTournamentPosition + 1,
                TournamentManager.GetPlaceRangeName(bracket.bracket));
            // Hides the player's row of the leaderboard if he was away for weeks,
            // because his prizes are then from an older tournament than the leaderboard.
            var ownEntry = Game.instance.tournamentLeaderboards.PreviousLeaderboard.PlayerEntry is
                    { StatValue: > 0 } row
                && row.Position == results.PlayerTournamentPosition
                    ? row
                    : null;
            leaderboardEntry.SetActive(ownEntry != null);
            if (ownEntry != null)
                leaderboardEntry.Setup(Leaderboards.CreateRow(ownEntry) with { IsOwnTeam = true },
                    LeaderboardType.Masters);
            ShowTrophy(results.PlayerTournamentPosition, results.TournamentPlayerCount);
            Show(bracket.rewards.GetReceivedRewards(Game.instance.financeManager.instantResearchTokens,
                Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens));
        }
        else
        {
            var bracket = Game.instance.eventManager.rewardTierInLastEvent;
            if (bracket == null)
                descriptionLabel.Text = "";
            else
                descriptionLabel.SetLocalisedText(Texts.TournamentResult,
                    Game.instance.eventManager.placeInLastEvent + 1,
                    EventManager.GetPlaceRangeName(bracket.bracketType));
            leaderboardEntry.SetActive(false);
            ShowTrophy(Game.instance.eventManager.placeInLastEvent, Game.instance.eventManager.lastEventTeamCount);
            // Without a bracket both amounts are 0, and the private Show drops those, so no prize
            // is displayed.
            Show([
                (TournamentRewardType.Cash, bracket?.money ?? 0),
                (TournamentRewardType.PaddockTokens, bracket == null ? 0 : GetTokens(bracket))
            ]);
        }
        // OnContinueButton switches the button off, so it has to be enabled again each time the
        // dialog is shown.
        continueButtonInteractable = true;
        Open();
        return true;
    }

    /// <summary>The tokens for a place, including those that replace prizes that the player already has.</summary>
    private static int GetTokens(EventLeaderboardBracket bracket) => bracket.tokens
        + Game.instance.userDataManager.GetTokensInsteadOfOwned(
            bracket.rewards.Select(item => (EventRewardItem.GetCosmeticType(item.type)!.Value, item.value)));

    /// <param name="place">Counted from 0.</param>
    private void ShowTrophy(int place, int teams)
    {
        var share = LeaderboardPrizeBrackets.Percentage(place, teams);
        // First place is tested on its own and gets gold whatever its share is. For the others the
        // percentage decides: 10 still gives silver, 11 gives bronze, and 51 gives copper.
        mTrophy.TrophyName = place == 0
            ? "GoldCup"
            : share switch { <= 10 => "SilverCup", <= 50 => "BronzeCup", _ => "CopperCup" };
        mBackground.Team = UICharacterPortraitBody.GetPlayersLogo();
        // True for the places that get gold or silver. It is set on each call, so confetti from an
        // earlier result doesn't remain for a lower place.
        mBackground.HasConfetti = place == 0 || share <= 10;
        if (mBackground.HasConfetti) AudioManager.instance.fanfare.Play();
    }

    private void Show(IEnumerable<(TournamentRewardType Type, int Value)> prizes)
    {
        var receivedPrizes = prizes.Where(static reward => reward.Value > 0).ToArray();
        UIBuilder.Fill(rewards, receivedPrizes,
            (cell, reward) => cell.Setup(CreateRewardLook(reward.Type, reward.Value), RewardState.NotReached));
    }

    /// <summary>
    /// Depends on the order of the enum. Subtracting C1 turns a type into the index of an upgrade
    /// material, so C1 itself gives 0 and the next value gives 1. Below C1, a type without a case
    /// of its own is displayed as instant research tokens, so a new currency needs its own case.
    /// </summary>
    private static RewardLook CreateRewardLook(TournamentRewardType type, int value) => type >= TournamentRewardType.C1
        ? RewardLooks.GetUpgradeMaterialLook(type - TournamentRewardType.C1, value)
        : RewardLooks.Currency(type switch
        {
            TournamentRewardType.Cash => CurrencyType.Money,
            TournamentRewardType.PaddockTokens => CurrencyType.Tokens,
            TournamentRewardType.TournamentTokens => CurrencyType.TournamentTokens,
            _ => CurrencyType.InstantResearchTokens,
        }, value);

    public override void OnContinueButton()
    {
        // Switched off before the request starts, so that a second click can't collect again while
        // the reply is pending.
        continueButtonInteractable = false;
        if (mGameMode != GameModes.Tournament)
        {
            EventManager.CollectRewards(granted =>
            {
                // Null means that nothing was granted, so there is no payout to show and the
                // dialog just closes.
                if (granted == null)
                    Hide();
                else
                    Payout.Apply(granted).FlyToWallet(rewards[0].Node.Parent!, () => ShowCosmetics(granted));
            });
            return;
        }
        // This reply is already a payout that can fly, whereas an event's grant first goes through
        // Payout.Apply. No cosmetics follow, so the dialog simply hides at the end.
        Tournament.CollectTournamentEndAwards(payout =>
        {
            if (payout == null)
                Hide();
            else
                payout.FlyToWallet(rewards[0].Node.Parent!, Hide);
        });
    }

    private void ShowCosmetics(EventCosmeticRewards granted)
    {
        // Closes this dialog before the next one opens, so that they don't lie on top of each
        // other.
        Hide();
        UIManager.instance.dialogBoxManager.GetDialog<CosmeticAwardedDialogBox>()?.Show(granted, granted.Bracket);
    }
}
