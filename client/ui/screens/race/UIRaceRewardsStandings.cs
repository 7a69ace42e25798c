/// <summary>The team's place in large type, its points, and the experience that its drivers have gained.</summary>
public class UIRaceRewardsStandings : UIElement
{
    public Label positionLabel, pointsLabel;
    public Label[] driverNameLabel, driverPositionLabel, driverXPLabel;
    /// <summary>
    /// Apart from championshipObjects, which holds just the row with the points, these arrays have
    /// one entry per car, with the same index as the driver labels.
    /// </summary>
    public Node[] championshipObjects, XPObjects, MaxObjects, vipObjects;
    private Label mTeamName = null!;
    private LogoGraphic mPlayerTeamLogo = null!;
    private ResultBackground mBackground = null!;
    private HeadPortrait[] mDriverPortraits = null!;
    private ValueBar[] mXPBars = null!;
    /// <summary>
    /// The number that the points count up to. It is 0 outside championship races.
    /// </summary>
    private int mTeamPoints;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put("Rays", out mBackground).Fill();
        ui.Text(out positionLabel, "", TextStyles.Result).At(24, 56, 520, 248).With<ResultNumberFontScaler>();
        ui.Row(row =>
        {
            row.Put("Logo", out mPlayerTeamLogo).Size(52, 52);
            row.Title(out mTeamName).Grow().ShrinkToFit(24);
            row.Row(points =>
            {
                points.Countdown(out pointsLabel);
                points.Name(Texts.Points);
            }, 8).GetNode(out var pointsRow);
            championshipObjects = [pointsRow];
        }, 16).BottomLeft(36, 336, 470, 64);
        mTeamName.IsPlainText = mTeamName.ShouldAvoidAbbreviations = true;
        // The arrays must exist before Driver runs, because it passes their elements as out
        // arguments.
        driverNameLabel = new Label[2];
        driverPositionLabel = new Label[2];
        driverXPLabel = new Label[2];
        XPObjects = new Node[2];
        MaxObjects = new Node[2];
        vipObjects = new Node[2];
        mDriverPortraits = new HeadPortrait[2];
        mXPBars = new ValueBar[2];
        for (var i = 0; i < 2; i++) Driver(ui, i);
    }

    /// <summary>
    /// Builds the row of one car and stores its widgets under the index. The first car sits 100
    /// units above the second, and as a row is 92 high, a gap of 8 remains.
    /// </summary>
    private void Driver(UIBuilder ui, int index) => ui.Box(row =>
    {
        row.Put("Head", out mDriverPortraits[index]).AlongLeft(108);
        mDriverPortraits[index].Corner = Theme.PanelCornerRadius;
        row.Heading(out driverNameLabel[index]).At(124, 16, 250, 26).ShrinkToFit(16);
        driverNameLabel[index].IsPlainText = true;
        row.Box(xpBox =>
        {
            xpBox.Text(out driverXPLabel[index], "", TextStyles.NameSmall).At(0, 0, 160, 18);
            xpBox.Bar(out mXPBars[index]).At(0, 24, 252, 7);
            mXPBars[index].ShowsGainInAmber = true;
        }).At(124, 46, 252, 32).GetNode(out XPObjects[index]);
        // Occupies the same spot as the experience box, so the two must not be visible together.
        // ShowDriver ensures this by testing isAtMaxLevel in opposite ways.
        row.Small(Texts.TopLevel).At(124, 46, 252, 18).GetNode(out MaxObjects[index]);
        row.Icon("crown", 18, TextColour.Amber).At(352, 45, 18, 18).GetNode(out vipObjects[index]);
        row.Text(out driverPositionLabel[index], "", TextStyles.Clock, alignment: Align.End).Right(18, 26, 110, 40);
    }, "Driver").BottomLeft(24, index == 0 ? 216 : 116, 496, 92).On(Surface.Panel);

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var game = Game.instance;
        // Falls back to rewards made from the standings, so the rest of the method can rely on
        // having an object.
        var rewards = PostRaceRewards.GetPostRaceRewards() ?? PostRaceRewardsScreen.CreateRewardsFromStandings();
        mBackground.Team = mPlayerTeamLogo.Look = UICharacterPortraitBody.GetPlayersLogo();
        // Sets the crowns of both cars before the loop, since the steps for each driver only ever
        // hide a crown. Moved below the loop, this would bring back crowns that were hidden on
        // purpose.
        GameUtility.SetActive(vipObjects, game.vipManager.HasVIPToken());
        // Pos counts from zero, unlike the places of the drivers below, which count from 1.
        positionLabel.Text = GameUtility.OrdinalString(rewards.Pos + 1);
        mBackground.HasConfetti = rewards.Pos < PostRace.LowestCelebratedPlace;
        for (var i = 0; i < 2; i++)
        {
            // Must run before the check for lent drivers, because ShowDriver switches on the
            // experience widgets which that check hides again.
            ShowDriver(i, i == 0 ? rewards.D1P : rewards.D2P,
                game.eventManager.FindRaceDriver(rewards, i, out var isEventDriver));
            // Hides the experience of drivers whom an event has lent to the player, because they gain none.
            if (isEventDriver) GameUtility.SetActive([XPObjects[i], MaxObjects[i], vipObjects[i]], false);
        }

        mTeamPoints = (GameModes)rewards.GM == GameModes.Championship ? rewards.Pts : 0;
        pointsLabel.Text = "0";
        // The format has one section each for positive, negative and zero values, so 12 appears as
        // +12 and 0 has no sign.
        Run(PostRaceRewardsScreen.CountUp(mTeamPoints, true, points => pointsLabel.Text = $"{points:+#,0;-#,0;0}"));
    }

    /// <summary>
    /// Stops the sound that plays while points and money are counted up, because the player may leave the page before
    /// it ends. Does this for the whole page, because this is the only part of the page that is shown after every race.
    /// </summary>
    protected override void OnDeactivate() => AudioManager.instance.moneyGain.Stop();

    /// <summary>
    /// The team name is written here and not in OnActivate, so the page has to call this for the
    /// name to appear.
    /// </summary>
    public void ShowTeamWithOptionalPoints(bool points)
    {
        GameUtility.SetActive(championshipObjects, points);
        mTeamName.Text = Game.instance.player.teamName;
    }

    private void ShowDriver(int car, int place, DriverInventoryItem? driver)
    {
        // A place of 0 stands for no result and is shown as a dash.
        driverPositionLabel[car].Text = place == 0 ? "-" : GameUtility.OrdinalString(place);
        // Without a driver, the place is the one thing that can be shown.
        if (driver == null) return;
        driverNameLabel[car].Text = driver.name;
        mDriverPortraits[car].Show(Game.instance.player.team, driver);
        XPObjects[car].SetActive(!driver.isAtMaxLevel && !Game.instance.tutorialManager.tutorialFirstCoreLoop);
        MaxObjects[car].SetActive(driver.isAtMaxLevel);
        // There is no next level to fill the bar for, so the method ends before any experience is
        // counted up.
        if (driver.isAtMaxLevel)
        {
            vipObjects[car].SetActive(false);
            return;
        }
        // A driver without an entry in the race data has gained nothing, and his bar then stays
        // where it starts.
        var gainedXP = PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId)?.GainedXP
            ?? 0;
        // Shows at least 0, because the player may have spent the driver's experience since the race.
        var previousXP = Math.Max(0, driver.XP - gainedXP);
        driverXPLabel[car].SetLocalisedText(Texts.XpGained, gainedXP);
        // At least 1, so that the divisions below cannot divide by zero. The cast to float keeps
        // them from being cut to whole numbers.
        var requiredXP = (float)Math.Max(1, driver.xpRequiredToLevelUp);
        Run(PostRaceRewardsScreen.CountUp(gainedXP, false,
            xp =>
            {
                // With 80 experience before the race, 40 gained and 100 required, the bar climbs
                // from 0.8 and stops at 1, while the highlighted gain grows to 0.4.
                mXPBars[car].Value = Math.Min(1, (previousXP + xp) / requiredXP);
                mXPBars[car].RecentChange = Math.Min(xp / requiredXP, 1);
            }));
        // Puts the bar at its level before the race, from where the count-up fills it.
        mXPBars[car].Value = previousXP / requiredXP;
        mXPBars[car].RecentChange = 0;
    }
}
