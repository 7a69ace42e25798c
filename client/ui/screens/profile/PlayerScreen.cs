/*
 * Presents the team's card, car and career achievements, and leads to the card editor and the
 * account management. OnEnter opens the car stage and hands CareerStatistics a callback that
 * refreshes the page; Refresh then fills the card, the average place and the UIPlayerRewardStat
 * tiles. The edit button and the tiles share OnEditBanner, which collects the rewards that are due
 * before it opens the editor. OnExit closes the stage that OnEnter has opened. Without an active
 * game, the page shows only what doesn't depend on the career.
 */
using Career;

/// <summary>
/// Shows the team as others see it: its card in front of its garage and, below that, what it has achieved.
/// </summary>
public class PlayerScreen : UIScreen
{
    public UIPlayerProfileCard profileWidget;
    public UIPlayerRewardStat[] rewardStatWidgets;
    public Node accountSecuredContainer, accountNotSecuredContainer;
    public Button manageAccountButton, secureAccountButton, editBanner;
    public Label averageFinshingText;
    public NotificationBadge editBannerNotification;
    public CarShowcase stage;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        screenName = Texts.YourTeam;
        navBarSettings = new() { showContinueButton = false, showCalendarButton = false, showVIP = true };
        page.Ui.Add(out stage).Fill();
        stage.car.Node.Rect.Fill(632, 88, 24, 296);
        page.Ui.Put<CarImageDarkeningOverlay>("Shade", out _).Fill();
        page.Ui.Add(out profileWidget).At(24, 88, 584, 236);
        page.Ui.Row(buttonRow =>
        {
            buttonRow.Row(average =>
            {
                average.Text(out averageFinshingText, "", TextStyles.NameLarge);
                average.TextLine(Texts.AverageFinish);
            }, 8, name: "Average").Pad(16, 0, 16, 0).FitToContent(true, false).Height(48).On(Surface.Row);
            buttonRow.Button(out editBanner, Texts.EditCard, "edit");
            buttonRow.Button(out manageAccountButton, Texts.AccountSecured, "check")
                .GetNode(out accountSecuredContainer);
            buttonRow.Button(out secureAccountButton, Texts.SecureAccount, "warning")
                .GetNode(out accountNotSecuredContainer);
        }, 8).At(24, 340, 760, 48);
        // Attaches the badge to the edit button itself. It ignores the layout, and its negative
        // offsets let it stick out 8 units beyond the top right corner.
        new UIBuilder(editBanner.Node).Badge(out editBannerNotification).IgnoreLayout().Right(-8, -8, 24, 24);
        page.Ui.Box(achievementsBox =>
        {
            // Makes as many tiles as CareerStat.Count says, so that the number of a stat is also
            // the index of its tile. ShowAchievements relies on this.
            achievementsBox.Grid(grid => rewardStatWidgets = grid.AddMany<UIPlayerRewardStat>((int)CareerStat.Count),
                308, 128, 4, 0, shouldStretchCells: true).Fill(0, 6, 0, 6);
            // Separates the two rows of tiles. The box is 268 high and the grid leaves 6 free
            // above and below, so two rows of 128 fit and meet at 134, exactly half the height.
            achievementsBox.Line().Anchor(0, .5f, 1, .5f, 1, paddingLeft: 16, paddingRight: 16);
        }, "Career").AlongBottom(268, 16, 24, 24).On(Surface.Panel);
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        editBanner.Clicked.Add(OnEditBanner);
        manageAccountButton.Clicked.Add(OnManageAccountButton);
        secureAccountButton.Clicked.Add(OnManageAccountButton);
        // A click on any tile collects all the rewards that are due, not just the one on that
        // tile, and then leads to the card editor.
        foreach (var stat in rewardStatWidgets) stat.collectRewardButton.Clicked.Add(OnEditBanner);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        stage.Open(CarRenderManager.instance.GetLivery(GarageScreen.PlayerLiveryId));
        stage.ShowLogoOnGarageSigns(UICharacterPortraitBody.GetPlayersLogo());
        // The statistics get RefreshCurrentPage as a callback, so the tiles can be filled again
        // with newer numbers.
        if (Game.IsActive()) CareerStatistics.Refresh(UIManager.instance.RefreshCurrentPage);
    }

    public override void Refresh()
    {
        base.Refresh();
        var preferencesServices = Services.Current.PreferencesScreenModel;
        // The two containers exclude each other: a secured account shows the check mark, any other
        // the warning. Both buttons lead to the same account management.
        GameUtility.SetActive(accountSecuredContainer, preferencesServices.IsAccountSecured);
        GameUtility.SetActive(accountNotSecuredContainer, !preferencesServices.IsAccountSecured);
        // The account can't be managed while the player is in a lobby.
        manageAccountButton.Interactable = secureAccountButton.Interactable = !preferencesServices.IsPlayerInLobby;
        if (Game.IsActive()) ShowAchievements();
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
    }

    private void ShowAchievements()
    {
        profileWidget.Setup(CosmeticLooks.GetPlayersTeamProfileCard());
        averageFinshingText.Text = $"{CareerStatistics.AveragePlace:0.0}";
        // Counts what OnEditBanner would collect. At 0, the edit button opens the editor directly.
        editBannerNotification.Count = CareerStatistics.GetAchievementsToLevelUp();
        // Runs from Wins up to, but not including, Count, which is the number of stats and not a
        // stat itself. A new stat must therefore stand before Count in the enum.
        for (var stat = CareerStat.Wins; stat < CareerStat.Count; stat++)
            rewardStatWidgets[(int)stat].Setup(CareerStatistics.GetStatReward(stat));
    }

    public static void OnManageAccountButton() => Services.Current.PreferencesScreenModel.ShowAccountManagement();

    /// <summary>
    /// Opens the page where the player edits his team's profile card, such as its banner and badge.
    /// First collects the rewards that he has earned, so that he can already use them on the card.
    /// </summary>
    public void OnEditBanner()
    {
        // With nothing to collect, the editor opens at once, without a request or an animation.
        if (CareerStatistics.GetAchievementsToLevelUp() == 0)
        {
            UIManager.instance.ChangeScreen(UIScreenType.EditProfileScreen);
            return;
        }
        var rewards = Game.instance.player.careerRewards;
        rewards.CollectAllAchievements(done =>
        {
            // If the collection fails, the player stays on this page and the editor doesn't open.
            if (!done) return;
            // Is read only after a successful collection, which is expected to have set the
            // payout. The editor waits until the animation to the wallet has ended.
            rewards.payoutForDuplicates!.FlyToWallet(editBanner.Node, () =>
            {
                // Opens the page where the card is edited, unless the player has left this page during the animation.
                if (Node.Active) UIManager.instance.ChangeScreen(UIScreenType.EditProfileScreen);
            });
        });
    }
}

/// <summary>
/// One achievement of the career: what the player has reached, what he needs for the next level, and its reward.
/// </summary>
public class UIPlayerRewardStat : UIElement
{
    public Label titleLabel, levelLabel, progressValueLabel, progressCountLabel, rewardValueLabel;
    public Icon statIcon;
    public ValueBar progressSlider;
    public Button collectRewardButton;

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out collectRewardButton, tile =>
        {
            tile.Icon(out statIcon, "", 26, TextColour.Soft).At(16, 18, 26, 26);
            tile.Text(out progressValueLabel, "", TextStyles.Title).At(54, 10, 170, 40).ShrinkToFit(24);
            tile.Text(out levelLabel, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Right(16, 20, 90, 18);
            tile.TextLine(out titleLabel).At(54, 50, 200, 23);
            tile.Bar(out progressSlider, 8).AlongTop(8, 84, 16, 16);
            tile.Small(out progressCountLabel).At(16, 98, 130, 18);
            tile.Text(out rewardValueLabel, "", TextStyles.Small, TextColour.Soft, Align.End).Right(16, 98, 130, 18)
                .ShrinkToFit(11);
        }).Fill();
    }

    /// <summary>
    /// Expects that Ready and Completed have already been worked out, and turns them into texts,
    /// colours and the state of the button. Ready takes precedence in the reward text, so a last
    /// reward can still be collected.
    /// </summary>
    public void Setup(StatRewardData stat)
    {
        statIcon.Name = stat.Sign;
        titleLabel.SetLocalisedText(stat.Name);
        GameUtility.SetOptionalTextIntValue(progressValueLabel, stat.Progress,
            stat.Stat == CareerStat.MoneySpent ? GameUtility.NumberMode.Money : GameUtility.NumberMode.PlayerStat);
        levelLabel.SetLocalisedText(Texts.Level, stat.Level);
        // The cast prevents an integer division: 3 of 4 gives .75, not 0. A target of 0 counts as
        // 1 to avoid dividing by zero, and progress beyond the target, such as 12 of 10, stays at
        // a full bar.
        progressSlider.Value = stat.Completed ? 1 : Math.Clamp(stat.Progress / (float)Math.Max(1, stat.Target), 0, 1);
        progressSlider.Color = stat.Ready ? Theme.Amber : Theme.Bone;
        // After the last level there is no further target, so the count is left empty while the
        // bar stays full.
        progressCountLabel.Text = stat.Completed
            ? ""
            : $"{CareerStatistics.Amount(stat.Stat, stat.Progress)} / {CareerStatistics.Amount(stat.Stat, stat.Target)}";
        if (stat.Ready)
            rewardValueLabel.Text =
                Localisation.Pair(Localisation.Localise(Texts.Collect), Localisation.Localise(stat.Reward));
        else
            rewardValueLabel.SetLocalisedText(stat.Completed ? Texts.AllReached : stat.Reward);
        rewardValueLabel.Color = stat.Ready ? Theme.Amber : Theme.SoftTextColour;
        // Lets a tile be clicked only while its own reward is due, so the tiles don't act as plain
        // links to the editor.
        collectRewardButton.Interactable = stat.Ready;
    }
}
