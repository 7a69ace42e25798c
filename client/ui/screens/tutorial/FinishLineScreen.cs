using SkiaSharp;

/// <summary>The player's car crosses the finish line; after the scripted race, together with its rival.</summary>
public class FinishLineScreen : UIScreen
{
    private const float Slide = 1400, ArrivesAfter = .9f;

    public float screenTime = 4;
    public CarViewImage myCarImage, rivalCarImage;
    public Node winner, podium;
    private Label mPlace = null!, mDriver = null!;
    private ResultSky mSky = null!;
    private float mCounter;
    private bool mAdvanced;

    private static bool IsFirstRace => Game.instance.tutorialManager.sessionTutorialId == TutorialManager.TUTORIAL_INTRO;

    protected override void Layout(Ui ui) => ui.SteppedResult(page =>
    {
        navBarSettings = new() { showTopBar = false, showMenu = false, showBottomBar = false, showBackground = false };
        canEnterPreferencesScreen = false;
        page.Ui.Put("Rays", out mSky).Fill();
        page.Ui.Put<Graphic>("Flag", out var flag).Fill();
        flag.CatchesTouches = false;
        flag.Painter = DrawFlag;
        page.Ui.Add(out rivalCarImage).Centre(600, 270, 330, 92);
        page.Ui.Add(out myCarImage).Centre(980, 441, -40, 128);
        page.Ui.Box(words => words.Text(out _, Texts.FinishWon, TextStyles.Banner, align: Align.Centre).Fill()).AlongTop(110, 40, 48, 48).As(out winner);
        page.Ui.Column(words =>
        {
            words.Text(out mPlace, "", TextStyles.Result, align: Align.Centre).Tall(200);
            words.Text(out _, Texts.FinishPodium, TextStyles.Title, align: Align.Centre).Tall(44);
        }, 0).AlongTop(250, 20, 48, 48).As(out podium);
        page.Ui.Text(out mDriver, "", TextStyles.Title, align: Align.Centre).AlongBottom(44, 8, 48, 48);
        mDriver.Plain = true;
    });

    /// <summary>Draws the finish line on the road, as seen from the pit wall.</summary>
    private static void DrawFlag(SKCanvas canvas, SKRect rect)
    {
        const float square = 34, lean = .5f;
        var bottom = rect.Bottom - 104;
        for (var row = 0; row < 2; row++)
            for (var i = -1; i * square < rect.Width + square; i++)
            {
                var (x, y) = (i * square + lean * row * square, bottom + row * square * .6f);
                using var tile = Shapes.Polygon((x, y, 0), (x + square, y, 0), (x + square * (1 + lean), y + square * .6f, 0), (x + square * lean, y + square * .6f, 0));
                canvas.Fill(tile, ((i + row) & 1) == 0 ? Theme.Bone.Alpha(.8f) : Theme.Dark0.Alpha(.8f));
            }
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        (mCounter, mAdvanced) = (0, false);
        var (game, cars) = (Game.instance, CarRenderManager.instance);
        winner.SetActive(!IsFirstRace);
        podium.SetActive(IsFirstRace);
        (game.userDataManager.IsUsingFormulaECar() ? AudioManager.instance.driveByFormulaE : AudioManager.instance.driveBy).Play();
        cars.Enable();
        Show(myCarImage, game.player.team);
        var rival = IsFirstRace ? game.teamManager.GetRivalTeam() : null;
        rivalCarImage.SetActive(rival != null);
        if (rival != null) Show(rivalCarImage, rival);

        if (game.vehicleManager.GetHighestPlacedPlayerVehicle() is not { } best) return;
        mPlace.Text = GameUtility.OrdinalString(best.mStandingsPosition);
        mDriver.Text = $"{best.driver.firstName} {best.driver.lastName}";
        mSky.Team = TeamAppearance.LogoOf(game.player.team);
        MoveCars();

        static void Show(CarViewImage image, Team team)
        {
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
        if (mAdvanced || mCounter <= screenTime || UIManager.instance.isScreenFadeActive) return;
        mAdvanced = true;
        UIManager.instance.ChangeScreenFull(UIScreenType.TutorialPodiumScreen, UIManager.ScreenTransition.Wipe);
    }

    /// <summary>Moves the cars, which arrive fast and then roll out slowly.</summary>
    private void MoveCars()
    {
        Move(myCarImage, mCounter);
        Move(rivalCarImage, mCounter - .25f);

        static void Move(CarViewImage car, float time)
        {
            var left = 1 - Math.Clamp(time / ArrivesAfter, 0, 1);
            car.Node.Rect.Shift = new(-Slide * left * left * left + 14 * Math.Max(0, time - ArrivesAfter), 0);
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
