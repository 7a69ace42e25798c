using Career;

/// <summary>Shows the player's place and his prizes when a tournament or an event is over.</summary>
public class EventEndedDialogBox : UIDialogBox
{
    private const int Max = 4;

    public LeaderboardEntry leaderboardEntry;
    public Label descriptionLabel, title;
    public RewardCell[] rewards;
    private GameModes mGameMode;
    private TrophyPicture mTrophy = null!;
    private ResultSky mSky = null!;

    private static EndTournamentRewards Tournament => Game.instance.endTournamentRewards;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Picture(head =>
        {
            head.Put("Rays", out mSky).Fill().Clipped(Theme.PanelCorner);
            head.Put("Trophy", out mTrophy).AlongTop(110, 24);
        }, 158);
        dialog.Content.Space(118);
        dialog.Title(out title, centred: true);
        dialog.Content.Column(ended =>
        {
            ended.Text(out descriptionLabel, "", TextStyles.Text, TextColour.Soft, Align.Centre).Tall(24);
            ended.Space(4);
            ended.Add(out leaderboardEntry).Tall(48);
            ended.Space(8);
            ended.Row(row => rewards = row.Many<RewardCell>(Max), 12, Align.Centre).Tall(124);
        }, 4);
        dialog.Action(out continueButton, Texts.Collect);
    });

    public bool Show(GameModes gameMode)
    {
        mGameMode = gameMode;
        var isTournament = gameMode == GameModes.Tournament;
        var played = Game.instance.eventManager.GetEventLocalData(Game.instance.userDataManager.GetLastPlayedEventID());
        title.SetLocalisedText(isTournament ? Texts.TournamentCounted : played?.eventName ?? Texts.Event);
        if (isTournament)
        {
            var results = Tournament.results;
            if (results.RewardsToCollect != EndSeasonRewardsStatus.Available
                || Game.instance.tournamentManager.GetLeaderboardRewardTier(results.PlayerTournamentPosition, results.TournamentPlayerCount) is not { } bracket) return false;
            descriptionLabel.SetLocalisedText(Texts.TournamentResult, results.PlayerTournamentPosition + 1, TournamentManager.NameOf(bracket.bracket));
            // After a long absence, the prizes are for an older tournament than the board's, so the board's row is left out.
            var ownEntry = Game.instance.tournamentLeaderboards.Previous.Own is { StatValue: > 0 } row && row.Position == results.PlayerTournamentPosition ? row : null;
            leaderboardEntry.SetActive(ownEntry != null);
            if (ownEntry != null) leaderboardEntry.Setup(Leaderboards.Row(ownEntry) with { IsPlayer = true }, LeaderboardType.Masters);
            ShowCup(results.PlayerTournamentPosition, results.TournamentPlayerCount);
            Show(bracket.rewards.types.Zip(bracket.rewards.values));
        }
        else
        {
            var bracket = Game.instance.eventManager.endedBracket;
            if (bracket == null) descriptionLabel.Text = "";
            else descriptionLabel.SetLocalisedText(Texts.TournamentResult, Game.instance.eventManager.endedPlace + 1, EventManager.NameOf(bracket.bracketType));
            leaderboardEntry.SetActive(false);
            ShowCup(Game.instance.eventManager.endedPlace, Game.instance.eventManager.endedTeams);
            Show([(TournamentRewardType.Cash, bracket?.money ?? 0), (TournamentRewardType.PaddockTokens, bracket?.tokens ?? 0)]);
        }
        continueButtonInteractable = true;
        Open();
        return true;
    }

    /// <param name="place">Counted from 0.</param>
    private void ShowCup(int place, int teams)
    {
        var share = BoardPlaces.Percentage(place, teams);
        mTrophy.Cup = place == 0 ? "GoldCup" : share switch { <= 10 => "SilverCup", <= 50 => "BronzeCup", _ => "CopperCup" };
        (mSky.Team, mSky.Celebrates) = (UICharacterPortraitBody.PlayersLogo(), place == 0 || share <= 10);
        if (mSky.Celebrates) AudioManager.instance.fanfare.Play();
    }

    private void Show(IEnumerable<(TournamentRewardType Type, int Value)> prizes)
    {
        var won = prizes.Where(static reward => reward.Value > 0).ToArray();
        Ui.Fill(rewards, won, (face, reward) => face.Setup(FaceOf(reward.Type, reward.Value), RewardState.Ahead));
    }

    private static RewardFace FaceOf(TournamentRewardType type, int value) => type >= TournamentRewardType.C1 ? RewardFaces.Material(type - TournamentRewardType.C1, value)
        : RewardFaces.Currency(type switch
        {
            TournamentRewardType.Cash => CurrencyType.Money,
            TournamentRewardType.PaddockTokens => CurrencyType.Tokens,
            TournamentRewardType.TournamentTokens => CurrencyType.TournamentTokens,
            _ => CurrencyType.InstantResearchTokens,
        }, value);

    public override void OnContinueButton()
    {
        continueButtonInteractable = false;
        if (mGameMode != GameModes.Tournament)
        {
            EventManager.CollectRewards(granted =>
            {
                if (granted == null) Hide();
                else Payout.Apply(granted).Fly(rewards[0].Node.Parent!, () => ShowLooks(granted));
            });
            return;
        }
        Tournament.CollectTournamentEndAwards(payout =>
        {
            if (payout == null) Hide();
            else payout.Fly(rewards[0].Node.Parent!, Hide);
        });
    }

    private void ShowLooks(EventCosmeticRewards granted)
    {
        Hide();
        UIManager.instance.dialogBoxManager.GetDialog<CosmeticAwardedDialogBox>()?.Show(granted, granted.Bracket);
    }
}
