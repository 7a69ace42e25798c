using Career;

/// <summary>
/// A large card for a strategy. It shows the strategy's image and
/// effect and, if the strategy is banned, how long the ban still lasts.
/// </summary>
public class UIStrategyBanCard : UIStrategy
{
    /// <summary>The height that the text at the bottom needs.</summary>
    protected virtual float BottomTextHeight => 118;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out image).Fill(0, 0, 0, BottomTextHeight);
        ui.Column(texts =>
        {
            texts.Heading(out title);
            texts.Body(out description, "", TextColour.Bone);
            texts.Body(out var secondDescription);
            description.MaxLines = 2;
            secondDescription.MaxLines = 2;
            tip = secondDescription;
        }, 2).AlongBottom(BottomTextHeight - 12, 0, 20, 20);
        LayoutStrategyBannedLabel(ui).Right(12, 12, 96, 26);
        ui.Row(row =>
        {
            row.TextLine(Texts.EndsIn, TextColour.Bone);
            row.Text(out bannedTimeRemaining, "", TextStyles.SlantedNameMedium);
        }, 8, Align.End).Right(16, 44, 280, 24).Hidden().GetNode(out var countdown);
        bannedObjects = [.. bannedObjects, countdown];
    }
}

/// <summary>One of the two strategies that all teams vote on.</summary>
public class UIGMAVoteOptionWidget : UIStrategyBanCard
{
    protected override float BottomTextHeight => 190;

    public Button voteButton;
    public Node votedObject;
    private int mVoteIndex;

    private static GmaManager Manager => Game.instance.gmaManager;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        ui.Button(out voteButton, Texts.BanStrategy).AlongBottom(48, 16, 16, 16);
        ui.Row(ownVoteRow =>
        {
            ownVoteRow.Icon("check", 20, TextColour.Good);
            ownVoteRow.Text(out _, Texts.YourVote, TextStyles.NameMedium, TextColour.Good);
        }, 8, Align.Centre).AlongBottom(48, 16, 16, 16).GetNode(out votedObject);
        voteButton.Clicked.AddPermanent(() => Manager.CastPublicVote(mVoteIndex));
    }

    public void Setup(int voteIndex)
    {
        mVoteIndex = voteIndex;
        Refresh();
        if (Game.instance.balanceDataManager.GetStrategyBalanceData(Manager.GetPublicVoteOption(voteIndex)) is
            { } strategy)
            Setup(strategy, false);
    }

    public void Refresh()
    {
        voteButton.SetActive(Manager.CurrentStratVoted == null && Manager.IsInPublicVoting);
        votedObject.SetActive(Manager.CurrentStratVoted == mVoteIndex);
    }
}

/// <summary>
/// A banned strategy, with the name and logo of the team that chose the ban. Only teams of the top tier can do that.
/// </summary>
public class UITier7BannedStrategy : UIStrategy
{
    public UITeamLogo teamLogo;
    public Label playerName;

    /// <summary>
    /// The name and logo of the team that chose to ban the strategy, and the flag that is shown instead if that team
    /// isn't known.
    /// </summary>
    public Node[] bannerTypeObjects;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        // The word "banned" is below the icon, because the right end of the row shows the team that chose the ban.
        bannedObjects[0].Rect.PlaceTopLeft(3, 45, 86, 20);
        ui.Row(team =>
        {
            team.Add(out teamLogo).Size(36, 36);
            team.Name(out playerName);
        }, 8, Align.End).Right(16, 15, 260, 36).GetNode(out var banner);
        playerName.IsPlainText = true;
        // Hides the tip, because the description needs both lines of the row.
        tip.SetActive(false);
        description.Wrap = true;
        description.Node.Rect.Fill();
        ui.Icon("flag", 28, TextColour.Soft).Right(16, 19, 28, 28).GetNode(out var own);
        bannerTypeObjects = [banner, own];
    }

    /// <summary>Shows as many banned strategies as there are rows.</summary>
    public static void Show(UITier7BannedStrategy[] rows, GmaBannedT7Strat[] bans) =>
        UIBuilder.Fill(rows, bans, (row, ban) => row.Setup(ban));

    public void Setup(GmaBannedT7Strat stratData)
    {
        if (Game.instance.balanceDataManager.GetStrategyBalanceData(stratData.BannedStratId) is { } strategy)
            Setup(strategy, false);
        var isTeamKnown = stratData is { PlayerId.Length: > 0, PlayerProfile: not null };
        bannerTypeObjects[0].SetActive(isTeamKnown);
        bannerTypeObjects[1].SetActive(!isTeamKnown);
        playerName.Text = isTeamKnown ? GetBanningTeamName(stratData) : "";
        // Ends the description where the team's name and logo begin, so that they don't overlap.
        description.Node.Parent!.Rect.Fill(108, 0,
            isTeamKnown ? Math.Min(260, playerName.PreferredWidth + 44) + 28 : 56);
        if (!isTeamKnown) return;
        var id = stratData.PlayerId;
        var profile = stratData.PlayerProfile!;
        teamLogo.badge.Look = id == MultiplayerClient.instance.data.mPlayfabPlayerID
            ? UICharacterPortraitBody.GetPlayersLogo()
            : TeamBadgesAndColours.LogoOf(playerName.Text);
        teamLogo.Setup(id, profile.AvatarUrl, VIPManager.GetVIPStatusFromTags(profile.Tags));
    }

    /// <summary>
    /// Returns the name of the team that chose to ban a strategy. If that name may not be shown, returns a substitute,
    /// which is always the same for a team.
    /// </summary>
    public static string GetBanningTeamName(GmaBannedT7Strat ban)
    {
        var ownPlayerData = MultiplayerClient.instance.data;
        if (ban.PlayerId == ownPlayerData.mPlayfabPlayerID) return ownPlayerData.mPlayerName;
        return ban.PlayerProfile!.Tags.Exists(tag => tag.Contains(PlayerProfile.HiddenNameTag))
            ? FallbackTeamNameGenerator.GetReplacementName(ban.PlayerId)
            : ban.PlayerProfile.DisplayName;
    }
}
