/*
 * Presents the result of a race: RacePodiumScreen runs the page, UIRacePodiumDriverEntry is the
 * card on each step, and PodiumCars shows the cars. OnEnter rebuilds the results from the
 * session's standings, from which the cards, the podium picture and the player's own panel are
 * filled. A coroutine then reveals the cards from third to first. A press to continue passes
 * several checks in OnContinueButton and may first finish the reveal or bring up the review
 * prompt. After a career race, the page also waits until the rewards are processed before Continue
 * picks the next page.
 */
using Career;
using SkiaSharp;

/// <summary>Shown after a race: the first three drivers on the podium, and how the player's team has done.</summary>
public class RacePodiumScreen : UIScreen
{
    private const int PodiumPlaceCount = 3;
    /// <summary>
    /// The third driver appears after .3 seconds, the second after .7 and the winner after 1.1. The
    /// reveal counts as finished only at 1.5, since a wait follows the last card too.
    /// </summary>
    private const float FirstRevealDelaySeconds = .3f, NextRevealDelaySeconds = .4f;

    /// <summary>
    /// The column and height of each place's step: the winner's in the middle, the second's on the left.
    /// </summary>
    private static readonly (int Column, float Height)[] PodiumSteps = [(1, 386), (0, 368), (2, 350)];

    public UIRacePodiumDriverEntry[] driverCards;
    public UIRacePodiumTrophyWidget trophyWidget;
    public PodiumCars podiumImage;
    public Node podiumArtParent, playerResultParent;
    public Label placementText, gapText;
    public Image driverPhoto;
    public Portrait driverPortrait;
    private Label mDriver = null!,
        mTeam = null!,
        mStartPlaceLabel = null!,
        mPlacesGainedLabel = null!,
        mPitStopsLabel = null!;
    private Icon mPlacesGainedArrow = null!;
    private Node mGapToWinnerRow = null!;
    private ResultBackground mBackground = null!;
    /// <summary>
    /// mAreDriversRevealed is set by the end of Reveal or by an early press to continue, which also
    /// makes Reveal stop. mIsLeaving makes Refresh keep the button disabled.
    /// </summary>
    private bool mIsPlayerOnThePodium, mAreDriversRevealed, mIsLeaving;
    private readonly GameReviewPrompt mReviewManager = new();

    private static EventResultsManager Results => Game.instance.sessionManager.eventResultsManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        screenName = Texts.RaceResult;
        navBarSettings = PostRace.GetNavigationBarSettings();
        page.Ui.Put("Rays", out mBackground).Fill();
        page.Ui.Box(own =>
        {
            own.Text(out placementText, "", TextStyles.Result).At(0, 64, 456, 248).With<ResultNumberFontScaler>();
            own.Box(frame =>
            {
                frame.Put("Portrait", out driverPortrait).Fill();
                frame.Put("Photo", out driverPhoto).Fill().Hidden();
            }).BottomLeft(0, 96, 300, 300);
            driverPortrait.Crop = Crop.FullWidthBust;
            driverPhoto.KeepsProportions = true;
            own.Column(factsColumn =>
            {
                LayoutFact(factsColumn, Texts.StartingGrid, out mStartPlaceLabel).Row(change =>
                {
                    change.Icon(out mPlacesGainedArrow, "down", 14);
                    change.Name(out mPlacesGainedLabel);
                }, 2).Height(26);
                // LayoutFact returns only the row with the number. Its parent also holds the name
                // below, so hiding that node removes the whole fact when there is no gap to show.
                mGapToWinnerRow = LayoutFact(factsColumn, Texts.GapHead, out gapText).Node.Parent!;
                LayoutFact(factsColumn, Texts.PitStops, out mPitStopsLabel);
            }, 10).Pad(16, 14, 12, 14).FitToContent().BottomLeft(304, 96, 152, 190).On(Surface.Panel);
        }, "Own result").AlongLeft(456, 24).GetNode(out playerResultParent);
        page.Ui.Box(artBox => artBox.Add(out trophyWidget).Fill(0, 72, 0, 104), "Podium art").AlongLeft(456, 24)
            .GetNode(out podiumArtParent);
        page.Ui.Column(texts =>
        {
            texts.Title(out mDriver).ShrinkToFit(24);
            texts.TextLine(out mTeam, "", TextColour.Bone);
        }, 0).BottomLeft(24, 24, 456, 64);
        mDriver.IsPlainText = mTeam.IsPlainText = true;

        driverCards = new UIRacePodiumDriverEntry[PodiumPlaceCount];
        var cards = driverCards;
        PodiumCars podiumCars = null!;
        page.Ui.Box(stage =>
        {
            for (var place = 0; place < PodiumPlaceCount; place++)
            {
                // Cards are indexed by place but positioned by column: place 0, the winner, gets
                // column 1 and so the middle third of the stage.
                var (column, height) = PodiumSteps[place];
                stage.Add(out cards[place])
                    .Anchor(column / 3f, 0, (column + 1) / 3f, 1, paddingLeft: 4, paddingRight: 4);
                cards[place].SetStepHeight(height);
            }
            stage.Add(out podiumCars).AlongBottom(178);
        }, "Podium").AlongRight(752, 24, 16, 88);
        podiumImage = podiumCars;

        // Lays out a fact about the player's result: a number with its name below it.
        static UIBuilder LayoutFact(UIBuilder factsColumn, string name, out Label value)
        {
            (UIBuilder row, Label number) = (null!, null!);
            factsColumn.Column(factColumn =>
            {
                factColumn.Row(numberRow =>
                {
                    numberRow.Heading(out number);
                    row = numberRow;
                }, 10).Height(26);
                factColumn.Small(name).ShrinkToFit(11);
            }, 0).Height(46);
            // A lambda can't use an out parameter, so the label takes the way through a local.
            // This relies on Column and Row running their callbacks before they return.
            value = number;
            return row;
        }
    });

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mIsLeaving = false;
        var game = Game.instance;
        var session = Game.instance.sessionManager;
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.PodiumScreen_Enter);
        // The results are filled anew before anything else, since the cards, the podium picture
        // and the player's panel below all read them.
        Results.ClearResults();
        Results.SetResults(session.standings);
        if (PostRace.IsCareerRace) PostRaceRewards.TryAndProcessRaceResults();
        SetupCards();

        Clock.Scale = 1;
        game.vehicleManager.HideVehicles();
        CarRenderManager.instance.Enable();
        podiumImage.RenderPodium([.. Results.driverResults.Take(PodiumPlaceCount)], GetPodiumLivery);
        mIsPlayerOnThePodium = session.GetPositionOfHighestPlacedPlayerDriver() <= PodiumPlaceCount;
        CarRenderManager.instance.Disable();
        if (mIsPlayerOnThePodium) AudioManager.instance.applause.Play();
        SetupPlayerResult(Results);
        // Has to follow SetupCards, which hides the states node of each card. Reveal switches
        // these nodes on again.
        Run(Reveal());

        TallyhornManager.OnMatchEnd();
        if (PostRace.IsCareerRace) IncrementRaceCount(game);
        if (mIsPlayerOnThePodium) Run(mReviewManager.RequestReview());
    }

    /// <summary>
    /// Keeps the button to continue disabled after the first press, however long the backend takes to reply.
    /// </summary>
    public override void Refresh()
    {
        base.Refresh();
        continueButtonInteractable = !mIsLeaving;
    }

    public override void OnExit()
    {
        base.OnExit();
        podiumArtParent.SetActive(false);
    }

    /// <summary>
    /// Updates this machine's count of races, on which notifications and offers in the shop depend. The backend has a
    /// count of its own for the career.
    /// </summary>
    private static void IncrementRaceCount(Game game)
    {
        game.playerRank.numSessionRaces++;
        var mode = MultiplayerClient.instance.data.mGameMode;
        // The pattern covers both modes, and the check of App applies to either. The placement is
        // passed counted from zero, so a win is 0.
        if (mode is GameModes.Championship or GameModes.Tournament && App.IsActive())
            App.instance.notifications.SetLastRacePlacement(game.sessionManager.GetPositionOfHighestPlacedPlayerDriver()
                - 1);
        game.upsellManager.OnPostRace();
    }

    /// <summary>
    /// Pairs cards and results by index, so driverResults has to be in finishing order for each
    /// driver to land on the right step.
    /// </summary>
    public void SetupCards() =>
        UIBuilder.Fill(driverCards, Results.driverResults, (card, result) => card.Setup(result));

    /// <summary>Shows the three drivers one after another, beginning with the third.</summary>
    private IEnumerator<Wait> Reveal()
    {
        mAreDriversRevealed = false;
        yield return Wait.Seconds(FirstRevealDelaySeconds);
        // Counts down from 2, the third place, to 0, the winner. If a press to continue has
        // already revealed the cards, the loop ends after the current wait.
        for (var place = PodiumPlaceCount - 1; place >= 0 && !mAreDriversRevealed; place--)
        {
            driverCards[place].states.SetActive(true);
            yield return Wait.Seconds(NextRevealDelaySeconds);
        }
        mAreDriversRevealed = true;
    }

    /// <returns>Null if the team is hidden; its place in front of the podium then stays empty.</returns>
    private static LiveryPropertiesEntry? GetPodiumLivery(RaceResultDriverEntry inResult)
    {
        if (TeamBadgesAndColours.IsBotExcludedFromRace(inResult.teamFrontend)) return null;
        var livery = inResult.teamFrontend.GetLiveryData();
        // The podium picture is rendered right after this, so textures that are still missing are
        // loaded now.
        if (livery is { isTexturesLoaded: false }) CarRenderManager.instance.LoadLiveryTextures(livery);
        return livery;
    }

    private void SetupPlayerResult(EventResultsManager inResults)
    {
        var best = inResults.GetBestResultForTeam(Game.instance.teamManager.GetTeam()!);
        // Place 4 or worse shows the panel with the player's own result, and places 1 to 3 show
        // the trophy. Without any result both are hidden, and the texts below are left as they
        // are.
        playerResultParent.SetActive(best is { racePosition: > PodiumPlaceCount });
        podiumArtParent.SetActive(best is { racePosition: <= PodiumPlaceCount });
        if (best == null) return;
        mBackground.Team = TeamBadgesAndColours.LogoOf(best.teamFrontend);
        mBackground.HasConfetti = best.racePosition <= PostRace.LowestCelebratedPlace;
        mDriver.Text = best.driverCard?.name ?? "";
        // In the tutorial, the team has no name yet, so only its place is shown.
        var place = GameUtility.OrdinalString(best.racePosition);
        mTeam.Text = Game.instance.tutorialManager.tutorialFirstCoreLoop
            ? place
            : Localisation.Localise(Texts.FinishedForTeam,
                new StringVariableParser { ordinalNumberString = place, stringValue1 = best.teamFrontend.teamName });
        // The panel with the player's own result is hidden on the podium, so its facts and
        // portrait needn't be filled in.
        if (best.racePosition <= PodiumPlaceCount)
        {
            trophyWidget.Setup();
            return;
        }
        placementText.Text = GameUtility.OrdinalString(best.racePosition);
        ShowRaceFacts(best);
        if (best.driverCard is not { } driver) return;
        // A driver without a portrait gets a photo found by his image name. If there is no such
        // photo, the portrait is shown after all, which is why its look is set in either case.
        var fallbackPhoto = driver.hasPortrait ? null : Content.Asset<Sprite>($"{driver.imageName}.png", "cardimages");
        driverPhoto.SetActive(fallbackPhoto != null);
        driverPortrait.SetActive(fallbackPhoto == null);
        driverPhoto.Sprite = fallbackPhoto;
        driverPortrait.Look = DriverCardFactory.CreateCardData(driver).Portrait;
    }

    private void ShowRaceFacts(RaceResultDriverEntry result)
    {
        // Positive if places were gained: from 8th to 5th gives 3 with an arrow up, and from 5th
        // to 8th gives -3, shown as 3 with an arrow down. At 0 the arrow is hidden and the text is
        // empty, so the colour for a loss, which is also chosen then, isn't seen.
        var placesGained = result.qualifyingPosition - result.racePosition;
        mStartPlaceLabel.Text = GameUtility.OrdinalString(result.qualifyingPosition);
        mPlacesGainedArrow.SetActive(placesGained != 0);
        (mPlacesGainedArrow.Name, mPlacesGainedArrow.Color) =
            placesGained > 0 ? ("up", Theme.Good) : ("down", Theme.Bad);
        mPlacesGainedLabel.Text = placesGained == 0 ? "" : $"{Math.Abs(placesGained)}";
        mPlacesGainedLabel.Color = mPlacesGainedArrow.Color;
        mGapToWinnerRow.SetActive(result.gap.Length > 0);
        gapText.Text = result.gap;
        mPitStopsLabel.Text = $"{result.stops}";
    }

    // ---- Continuing to the next page ----

    public override NavigationButtonEvent OnContinueButton()
    {
        if (!PostRace.CanContinue) return NavigationButtonEvent.HandledByScreen;
        // A press during the reveal only shows all cards at once. Leaving takes another press.
        if (!mAreDriversRevealed)
        {
            mAreDriversRevealed = true;
            foreach (var card in driverCards) card.states.SetActive(true);
            return NavigationButtonEvent.HandledByScreen;
        }
        // If the review manager reports that it asks for a review, the press is used up, and the
        // player has to press again to leave.
        if (mIsPlayerOnThePodium && mReviewManager.TryToAskForReview()) return NavigationButtonEvent.HandledByScreen;
        // Doesn't ask whether there is a reward, because that could be the unseen one of an earlier race.
        if (!PostRace.IsCareerRace || PostRaceRewards.mState == PostRaceRewards.State.Finished)
            Continue();
        else
        {
            // Continue is handed over as a callback, and the other callback restarts the game. The
            // dialog stays up until the state is Finished, and mIsLeaving is set already so that
            // the button stays disabled meanwhile.
            PostRaceRewards.WaitForRaceResults(Continue, () => App.instance.RestartGame(false, true));
            TalkingToPlayfabDialogBox.ShowWhile(static () => PostRaceRewards.mState != PostRaceRewards.State.Finished);
            mIsLeaving = true;
            continueButtonInteractable = false;
        }
        return NavigationButtonEvent.HandledByScreen;
    }

    private void Continue()
    {
        // Set here as well, because OnContinueButton also calls this method directly, without the
        // wait that sets both.
        mIsLeaving = true;
        continueButtonInteractable = false;
        // The game mode matters only for career races. Any other race goes to the session page,
        // whatever its mode.
        if (!PostRace.IsCareerRace)
            PostRace.ChangeScreen(UIScreenType.PostRaceSessionScreen);
        else if (MultiplayerClient.instance.data.mGameMode == GameModes.PlayWithFriends)
            PostRace.ChangeScreen(UIScreenType.RaceWithFriendsResultsScreen);
        else
            PostRace.ChangeScreen(UIScreenType.PostRaceRewardsScreen);
    }
}

/// <summary>A driver on his step of the podium. The steps of the player's own drivers have a light colour.</summary>
public class UIRacePodiumDriverEntry : UIElement
{
    private const float PortraitSize = 208;

    public SKColor lightTextColor = Theme.Bone, darkTextColor = Theme.TextOnLight;
    public Flag flag;
    public Label firstNameLabel, lastNameLabel, positionText;
    public Node playerSetActive, leader, states;
    public Node[] nonPlayerBacking;
    public Portrait portrait;
    public UIPlayerProfileCard profileWidget;
    public SlantedStripe teamColour;
    private SlantedBackground mPlaceBackground = null!;
    private Node mPodiumStep = null!;
    /// <summary>
    /// Lets OnFrame play the sound just once, when the card is first visible, instead of in every
    /// frame.
    /// </summary>
    private bool mHasPlayedAudio;

    protected override void Layout(UIBuilder ui) => ui.Box(card =>
    {
        card.Put("Portrait", out portrait).BottomLeft(17, 0, PortraitSize, PortraitSize);
        portrait.Crop = Crop.FullWidthBust;
        card.Box(step =>
        {
            step.Box(name: "Back").Fill().On(Surface.Panel).GetNode(out var back);
            nonPlayerBacking = [back];
            step.Put<Graphic>("Own", out var own).Fill().GetNode(out playerSetActive);
            own.Painter = static (canvas, rect) =>
                canvas.Fill(rect,
                    ShapeUtility.Down(rect, Theme.SelectedControlTopColour, Theme.SelectedControlBottomColour),
                    Theme.PanelCornerRadius);
            step.Put("Colour", out teamColour).AlongTop(8, 0, 6, 6);
            step.Put("Place", out mPlaceBackground).At(12, 20, 76, 36);
            step.Text(out positionText, "", TextStyles.SlantedNameLarge, alignment: Align.Centre).At(12, 25, 76, 26);
            step.Icon("trophy", 30).Right(16, 23, 30, 30).GetNode(out leader);
            leader.Get<Icon>()!.Color = Theme.Gold;
            leader.Add<ApplyGlow>();
            var tilt = leader.Add<CardTilt>();
            tilt.start = new(0, 0, -7);
            tilt.end = new(0, 0, 7);
            tilt.speed = 1.6f;
            step.Row(name =>
            {
                name.Flag(out flag, 20);
                name.Small(out firstNameLabel);
            }, 8).At(16, 66, 200, 18);
            step.Heading(out lastNameLabel).AlongTop(26, 84, 16, 12).ShrinkToFit(16);
            step.Add(out UIPlayerProfileStrip profile).AlongTop(52, 116, 12, 12);
            profileWidget = profile;
        }, "Step").GetNode(out mPodiumStep);
        firstNameLabel.IsPlainText = lastNameLabel.IsPlainText = true;
    }, "States").With<Animator>(animator => animator.Add("Rise", Motion.FromFrames(12, Ease.OutCubic, (node, t) =>
    {
        node.Rect.Opacity = t;
        // As t runs from 0 to 1, the card starts transparent and 48 units off, is 12 off at t =
        // .75 and ends in its place.
        node.Rect.Shift = new(0, -48 * (1 - t));
    })).DefaultState = "Rise").GetNode(out states);

    /// <summary>
    /// Has to run after Layout, which creates the nodes and leaves the portrait at the bottom. The
    /// portrait's lower edge then goes one unit below the top of the step, so that the two overlap:
    /// 385 for the winner's step of 386.
    /// </summary>
    internal void SetStepHeight(float height)
    {
        mPodiumStep.Rect.PlaceAlongBottom(height);
        portrait.Node.Rect.PlaceBottomLeft(17, height - 1, PortraitSize, PortraitSize);
    }

    public void Setup(RaceResultDriverEntry inResult)
    {
        var team = inResult.teamFrontend;
        var driver = inResult.driverCard;
        this.SetActive(!TeamBadgesAndColours.IsBotExcludedFromRace(team));
        // The card of an excluded team is hidden as a whole, and nothing more of it is filled in.
        // Reveal may still switch on its states node, which has no visible effect inside a hidden
        // card.
        if (TeamBadgesAndColours.IsBotExcludedFromRace(team)) return;
        states.SetActive(false);

        var own = team.isPlayersTeam;
        // The names on the driver card take precedence. Without a card, those of the driver in the
        // race are used.
        firstNameLabel.Text = driver?.firstName ?? inResult.driver.firstName;
        lastNameLabel.Text = driver?.lastName ?? inResult.driver.lastName;
        positionText.Text = GameUtility.OrdinalString(inResult.racePosition);
        playerSetActive.SetActive(own);
        GameUtility.SetActive(nonPlayerBacking, !own);
        leader.SetActive(inResult.racePosition == 1);

        // The player's step is light, so the names on it are dark, while the place stands in light
        // text on navy. On the other steps it is the other way round.
        positionText.Color = own ? lightTextColor : darkTextColor;
        mPlaceBackground.Color = own ? Theme.DarkNavy : Theme.Bone;
        firstNameLabel.Color = lastNameLabel.Color = own ? darkTextColor : lightTextColor;
        profileWidget.Setup(CosmeticLooks.GetTeamProfileCard(team));
        teamColour.Color = TeamBadgesAndColours.GetTeamColours(team).primaryColor;
        // The flag and the portrait are derived from the driver card, so there is nothing to set
        // them from without one.
        if (driver == null) return;
        flag.SetNationality(DriverCardFactory.CreateCardData(driver).Country);
        flag.Node.GetOrAdd<UIEffects>().ApplyEffect(UIEffects.EffectType.Flag);
        portrait.Look = TeamDriverPortraits.GetPortrait(team, driver);
    }

    protected override void OnFrame()
    {
        if (mHasPlayedAudio || !states.Active) return;
        mHasPlayedAudio = true;
        AudioManager.instance.screenTransition.Play();
    }
}

/// <summary>The first three cars in front of the podium. Without 3D, they are drawn from the side.</summary>
public class PodiumCars : FrontendCarImage
{
    /// <summary>
    /// Has to agree with the columns in PodiumSteps, or a drawn car would stand in front of the
    /// wrong driver.
    /// </summary>
    private static readonly int[] ColumnsByPlace = [1, 0, 2];

    public CarPicture[] drawnCars;

    protected override void Layout(UIBuilder ui)
    {
        renderType = RenderMode.Podium;
        drawnCars = new CarPicture[3];
        for (var column = 0; column < 3; column++)
            ui.Put("Car", out drawnCars[column]).Anchor(column / 3f, 0, (column + 1) / 3f, 0, 72, 42, 8, 8);
        base.Layout(ui);
    }

    public void RenderPodium(IReadOnlyList<RaceResultDriverEntry> inResults,
        Func<RaceResultDriverEntry, LiveryPropertiesEntry?> livery)
    {
        // Always yields three entries: with only two results the third is null, and so is the
        // entry of a hidden team.
        var liveries = Enumerable.Range(0, 3).Select(place => place < inResults.Count ? livery(inResults[place]) : null)
            .ToArray();
        RenderPodium(liveries[0], liveries[1], liveries[2]);
        for (var place = 0; place < 3; place++)
        {
            var car = drawnCars[ColumnsByPlace[place]];
            // Checked after the rendering above, which decides whether there is a picture. If
            // there is none, the drawn cars take its place, except where the livery is null: that
            // place stays empty.
            car.SetActive(image.Sprite == null && liveries[place] != null);
            if (liveries[place] != null)
                car.Show(inResults[place].teamFrontend, inResults[place].driver.teamDriverID + 1);
        }
    }
}
