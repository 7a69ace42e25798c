/*
 * Plays a short scene in which the player's car slides in from the left across a drawn finish
 * line, then opens the tutorial podium page. OnEnter resets the timer, enables the car renderer
 * and uses IsFirstRace to choose between the podium text with a rival car and the winner text
 * without one. OnUpdate adds the frame time to mCounter, from which MoveCars works out both
 * positions, and asks for the next page once screenTime has passed. OnExit disables the renderer
 * and releases both images.
 */
using SkiaSharp;

/// <summary>
/// Shows the player's car as it crosses the finish line. After
/// the first race of the tutorial, the rival team's car follows.
/// </summary>
public class FinishLineScreen : UIScreen
{
    /// <summary>
    /// The cars start this far to the left of the place that Layout gives them, and reach it after
    /// the arrival time.
    /// </summary>
    private const float CarSlideDistance = 1400, CarArrivalSeconds = .9f;

    public float screenTime = 4;
    public CarViewImage myCarImage, rivalCarImage;
    public Node winner, podium;
    private Label mPlaceLabel = null!, mDriverLabel = null!;
    private ResultBackground mBackground = null!;
    private float mCounter;
    /// <summary>
    /// Set when the next page is requested, so that later frames don't request it again.
    /// </summary>
    private bool mAdvanced;

    private static bool IsFirstRace =>
        Game.instance.tutorialManager.sessionTutorialId == TutorialManager.TUTORIAL_INTRO;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        navBarSettings = new() { showTopBar = false, showMenu = false, showBottomBar = false, showBackground = false };
        canEnterPreferencesScreen = false;
        page.Ui.Put("Rays", out mBackground).Fill();
        page.Ui.Put<Graphic>("Flag", out var flag).Fill();
        flag.CatchesTouches = false;
        flag.Painter = DrawFinishLine;
        page.Ui.Add(out rivalCarImage).Centre(600, 270, 330, 92);
        page.Ui.Add(out myCarImage).Centre(980, 441, -40, 128);
        page.Ui.Box(texts => texts.Text(out _, Texts.FinishWon, TextStyles.Banner, alignment: Align.Centre).Fill())
            .AlongTop(110, 40, 48, 48).GetNode(out winner);
        page.Ui.Column(texts =>
        {
            texts.Text(out mPlaceLabel, "", TextStyles.Result, alignment: Align.Centre).Height(200);
            texts.Text(out _, Texts.FinishPodium, TextStyles.Title, alignment: Align.Centre).Height(44);
        }, 0).AlongTop(250, 20, 48, 48).GetNode(out podium);
        page.Ui.Text(out mDriverLabel, "", TextStyles.Title, alignment: Align.Centre).AlongBottom(44, 8, 48, 48);
        mDriverLabel.IsPlainText = true;
    });

    /// <summary>Draws the finish line on the road, as seen from beside the road.</summary>
    private static void DrawFinishLine(SKCanvas canvas, SKRect rect)
    {
        const float squareSize = 34, slant = .5f;
        var bottom = rect.Bottom - 104;
        for (var row = 0; row < 2; row++)
        for (var i = -1; i * squareSize < rect.Width + squareSize; i++)
        {
            var x = i * squareSize + slant * row * squareSize;
            var y = bottom + row * squareSize * .6f;
            using var tile = ShapeUtility.Polygon((x, y, 0), (x + squareSize, y, 0),
                (x + squareSize * (1 + slant), y + squareSize * .6f, 0),
                (x + squareSize * slant, y + squareSize * .6f, 0));
            // Neighbouring tiles differ in colour both along a row and between rows. The bit test
            // also works for i = -1, since -1 & 1 is 1.
            canvas.Fill(tile, ((i + row) & 1) == 0 ? Theme.Bone.Alpha(.8f) : Theme.DarkestNavy.Alpha(.8f));
        }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mCounter = 0;
        mAdvanced = false;
        var game = Game.instance;
        var carRenderManager = CarRenderManager.instance;
        winner.SetActive(!IsFirstRace);
        podium.SetActive(IsFirstRace);
        (game.userDataManager.IsUsingFormulaECar()
            ? AudioManager.instance.driveByFormulaE
            : AudioManager.instance.driveBy).Play();
        carRenderManager.Enable();
        Show(myCarImage, game.player.team);
        var rivalTeam = IsFirstRace ? game.teamManager.GetRivalTeam() : null;
        rivalCarImage.SetActive(rivalTeam != null);
        if (rivalTeam != null) Show(rivalCarImage, rivalTeam);

        // Without a player vehicle the labels and the background keep their earlier content. The
        // cars still move, because OnUpdate places them too.
        if (game.vehicleManager.GetHighestPlacedPlayerVehicle() is not { } best) return;
        mPlaceLabel.Text = GameUtility.OrdinalString(best.mStandingsPosition);
        mDriverLabel.Text = $"{best.driver.firstName} {best.driver.lastName}";
        mBackground.Team = TeamBadgesAndColours.LogoOf(game.player.team);
        // Puts the cars at their starting point now, so that they aren't seen at their final place
        // before the first update.
        MoveCars();

        static void Show(CarViewImage image, Team team)
        {
            // A team without a livery leaves the image unchanged. Otherwise the textures are
            // requested before the image is set up with the livery.
            if (team.GetLiveryData() is not { } livery) return;
            if (!livery.isTexturesLoaded) CarRenderManager.instance.LoadLiveryTextures(livery);
            image.Setup(livery);
        }
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        mCounter += Clock.Delta;
        MoveCars();
        // The counter keeps running during a screen fade, so the change follows in the first
        // update after the fade if the time is already up.
        if (mAdvanced || mCounter <= screenTime || UIManager.instance.isScreenFadeActive) return;
        mAdvanced = true;
        UIManager.instance.ChangeScreenFull(UIScreenType.TutorialPodiumScreen, UIManager.ScreenTransition.Wipe);
    }

    /// <summary>Moves the cars, which arrive fast and then roll out slowly.</summary>
    private void MoveCars()
    {
        MoveCar(myCarImage, mCounter);
        // The rival is a quarter of a second behind. Until then its time is negative, which the
        // clamp turns into 0, so it waits at the start.
        MoveCar(rivalCarImage, mCounter - .25f);

        static void MoveCar(CarViewImage car, float time)
        {
            // The cube of the remaining fraction makes the car fast at first and slow near its
            // place. At .45 s the fraction is .5 and the shift is -1400 * .125 = -175. After .9 s
            // that part is 0 and the car rolls on at 14 units per second, about 43 units by 4 s.
            var remainingFraction = 1 - Math.Clamp(time / CarArrivalSeconds, 0, 1);
            car.Node.Rect.Shift =
                new(
                    -CarSlideDistance * remainingFraction * remainingFraction * remainingFraction
                    + 14 * Math.Max(0, time - CarArrivalSeconds), 0);
        }
    }

    public override void OnExit()
    {
        base.OnExit();
        CarRenderManager.instance.Disable();
        myCarImage.Release();
        rivalCarImage.Release();
    }
}
