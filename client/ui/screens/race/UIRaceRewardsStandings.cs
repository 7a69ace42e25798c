/// <summary>The team's place in large type, its points, and the experience that its drivers have gained.</summary>
public class UIRaceRewardsStandings : UIElement
{
    public Label positionLabel, pointsLabel;
    public Label[] driverNameLabel, driverPositionLabel, driverXPLabel;
    public Node[] championshipObjects, XPObjects, MaxObjects, vipObjects;
    private Label mHead = null!;
    private LogoSign mLogo = null!;
    private ResultSky mSky = null!;
    private HeadPicture[] mHeads = null!;
    private Bar[] mBars = null!;
    private int mTeamPoints;

    protected override void Layout(Ui ui)
    {
        ui.Put("Rays", out mSky).Fill();
        ui.Text(out positionLabel, "", TextStyles.Result).At(24, 56, 520, 248).With<FittedNumeral>();
        ui.Row(row =>
        {
            row.Put("Logo", out mLogo).Size(52, 52);
            row.Title(out mHead).Grow().ShrinkToFit(24);
            row.Row(points =>
            {
                points.Clock(out pointsLabel);
                points.Name(Texts.Points);
            }, 8).As(out var won);
            championshipObjects = [won];
        }, 16).BottomLeft(36, 336, 470, 64);
        mHead.Plain = mHead.KeepsWords = true;
        (driverNameLabel, driverPositionLabel, driverXPLabel) = (new Label[2], new Label[2], new Label[2]);
        (XPObjects, MaxObjects, vipObjects, mHeads, mBars) = (new Node[2], new Node[2], new Node[2], new HeadPicture[2], new Bar[2]);
        for (var i = 0; i < 2; i++) Driver(ui, i);
    }

    private void Driver(Ui ui, int index) => ui.Box(row =>
    {
        row.Put("Head", out mHeads[index]).AlongLeft(108);
        mHeads[index].Corner = Theme.PanelCorner;
        row.Heading(out driverNameLabel[index]).At(124, 16, 250, 26).ShrinkToFit(16);
        driverNameLabel[index].Plain = true;
        row.Box(xp =>
        {
            xp.Text(out driverXPLabel[index], "", TextStyles.NameS).At(0, 0, 160, 18);
            xp.Bar(out mBars[index]).At(0, 24, 252, 7);
            mBars[index].JustGained = true;
        }).At(124, 46, 252, 32).As(out XPObjects[index]);
        row.Small(Texts.TopLevel).At(124, 46, 252, 18).As(out MaxObjects[index]);
        row.Icon("crown", 18, TextColour.Amber).At(352, 45, 18, 18).As(out vipObjects[index]);
        row.Text(out driverPositionLabel[index], "", TextStyles.Clock, align: Align.End).Right(18, 26, 110, 40);
    }, "Driver").BottomLeft(24, index == 0 ? 216 : 116, 496, 92).On(Surface.Panel);

    protected override void OnActivate()
    {
        if (!Game.IsActive()) return;
        var game = Game.instance;
        var rewards = PostRaceRewards.GetPostRaceRewards() ?? PostRaceRewardsScreen.FromStandings();
        mSky.Team = mLogo.Look = UICharacterPortraitBody.PlayersLogo();
        GameUtility.SetActive(vipObjects, UIGame.Current.HasVIP);
        positionLabel.Text = GameUtility.OrdinalString(rewards.Pos + 1);
        mSky.Celebrates = rewards.Pos < PostRace.WorthCelebrating;
        for (var i = 0; i < 2; i++)
        {
            ShowDriver(i, i == 0 ? rewards.D1P : rewards.D2P, game.eventManager.WhoRaced(rewards, i, out var isLent));
            // Drivers whom an event lends gain no experience.
            if (isLent) GameUtility.SetActive([XPObjects[i], MaxObjects[i], vipObjects[i]], false);
        }

        mTeamPoints = (GameModes)rewards.GM == GameModes.Championship ? rewards.Pts : 0;
        pointsLabel.Text = "0";
        Run(PostRaceRewardsScreen.CountUp(mTeamPoints, true, points => pointsLabel.Text = $"{points:+#,0;-#,0;0}"));
    }

    /// <summary>
    /// Stops the counting sound if the player leaves before everything is counted. Other
    /// parts of the page play this sound, too, but only this one is shown after every race.
    /// </summary>
    protected override void OnDeactivate() => UIGame.Current.StopSound("moneyGain");

    public void ShowPoints(bool points)
    {
        GameUtility.SetActive(championshipObjects, points);
        mHead.Text = Game.instance.player.teamName;
    }

    private void ShowDriver(int car, int place, DriverInventoryItem? driver)
    {
        driverPositionLabel[car].Text = place == 0 ? "-" : GameUtility.OrdinalString(place);
        if (driver == null) return;
        driverNameLabel[car].Text = driver.name;
        mHeads[car].Show(Game.instance.player.team, driver);
        XPObjects[car].SetActive(!driver.isAtMaxLevel && !Game.instance.tutorialManager.tutorialFirstCoreLoop);
        MaxObjects[car].SetActive(driver.isAtMaxLevel);
        if (driver.isAtMaxLevel)
        {
            vipObjects[car].SetActive(false);
            return;
        }
        var gained = PostRaceRewards.GetPostRaceDriverData().Find(result => result.ID == driver.itemId)?.GainedXP ?? 0;
        // The player may have spent the driver's experience since the race.
        var before = Math.Max(0, driver.XP - gained);
        driverXPLabel[car].SetLocalisedText(Texts.XpGained, gained);
        var needed = (float)Math.Max(1, driver.xpRequiredToLevelUp);
        Run(PostRaceRewardsScreen.CountUp(gained, false, xp => (mBars[car].Value, mBars[car].Change) = (Math.Min(1, (before + xp) / needed), Math.Min(xp / needed, 1))));
        (mBars[car].Value, mBars[car].Change) = (before / needed, 0);
    }
}
