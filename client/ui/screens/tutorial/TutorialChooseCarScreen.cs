/*
 * Lets a new player choose between two cars, previews the choice in a showroom and sends it to the
 * backend. OnEnter adds the cars to the player's local collection, preselects one, sets up the
 * cards and opens the stage. A card's toggle calls OnSelect, which stores the index in
 * mCurrentOption and has the stage turn the car, with ShowCurrentLivery as callback.
 * OnContinueButton locks the controls and sends the index; success stores the livery and completes
 * the tutorial step, while an error unlocks the controls. That index links the cards, both
 * selection arrays and the poster cache, so their order must match.
 */
using System.Globalization;
using Career;
using SkiaSharp;

/// <summary>The first page that a new player sees. He chooses one of two cars as his own.</summary>
public class TutorialChooseCarScreen : UIScreen
{
    /// <summary>How many seconds the car takes for one full turn.</summary>
    private const float CarTurnSeconds = .9f;

    /// <summary>
    /// The first two arrays belong together by index: option 0 is vehicle 0 with livery 39, option
    /// 1 is vehicle 5 with livery 149. The starting liveries are given to the player but not
    /// offered here.
    /// </summary>
    private static readonly int[] liverySelection =
            [39, 149],
        vehicleSelection = [0, 5],
        startingLiveries = [86, 14, 159, 167];

    public TutorialCarOption[] garageVehicleWidgets;
    public Label vehicleName;
    public CarShowcase stage;
    public Node finger;
    public Button continueButton;
    private TutorialStep? chooseCarTutorialStep;
    private int mCurrentOption;

    private static TutorialManager Tutorial => Game.instance.tutorialManager;
    private static UserDataManager Player => Game.instance.userDataManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutLargePicturePage(page =>
    {
        navBarSettings = new() { showTopBar = false };
        page.Ui.Add(out stage).Fill();
        page.Ui.Put<Graphic>("Shade", out var shade).Fill();
        shade.CatchesTouches = false;
        shade.Painter = static (canvas, rect) =>
        {
            // Two gradients darken the top 400 and the bottom 320 units behind the texts and
            // buttons. Both fade to full transparency towards the middle, which keeps the car
            // clear.
            var head = rect with { Bottom = 400 };
            var bottomShadeArea = rect with { Top = rect.Bottom - 320 };
            canvas.Fill(head, ShapeUtility.Down(head, Theme.DarkestNavy.Alpha(.9f), Theme.DarkestNavy.Alpha(0)));
            canvas.Fill(bottomShadeArea,
                ShapeUtility.Down(bottomShadeArea, Theme.DarkestNavy.Alpha(0), Theme.DarkestNavy.Alpha(.85f)));
        };
        page.Ui.Box(panel =>
        {
            panel.Column(head =>
            {
                head.Title(Texts.ChooseCarTitle).ShrinkToFit(24);
                head.LargeText(out vehicleName).ShrinkToFit(48);
                head.TextLine(Texts.ChooseCarAlike, TextColour.Bone);
            }, 0).At(48, 28, 760, 148);
            panel.Row(row => garageVehicleWidgets = row.AddMany<TutorialCarOption>(2), 16, name: "Cars")
                .BottomLeft(48, 32, 620, 164);
            // The group sits on the parent that both cards share, where TutorialCarOption.Setup
            // looks for it.
            garageVehicleWidgets[0].Node.Parent!.Add<ToggleGroup>();
            panel.MainButton(out continueButton, Texts.ChooseCarButton).BottomRight(48, 32, 300, 56);
            panel.Put("Finger", out Graphic fingerGraphic).BottomRight(178, 96, 40, 34).GetNode(out finger);
            fingerGraphic.CatchesTouches = false;
            fingerGraphic.Painter = static (canvas, rect) =>
            {
                using var arrow = ShapeUtility.Polygon((0, 0, 2), (rect.Width, 0, 2), (rect.MidX, rect.Height, 2));
                canvas.Fill(arrow, Theme.Amber);
            };
        }).Fill();
    });

    public override void OnStart()
    {
        base.OnStart();
        stage.Prepare(this);
        // Added here and not in OnEnter, where each further visit would add another handler and
        // one click would run several.
        continueButton.Clicked.Add(() => OnContinueButton());
    }

    public override void OnEnter()
    {
        base.OnEnter();
        // Finds the tutorial step in which the player chooses his car.
        // It is the last one on this page; the others only show texts.
        chooseCarTutorialStep = Tutorial.tutorialHolder?.GetCurrentScreen()?.tutorialSteps.LastOrDefault();
        GivePlayerFirstCars();
        // The preselected card is the second one for the en-US culture and the first one for any
        // other.
        mCurrentOption = CultureInfo.CurrentUICulture.Name == "en-US" ? 1 : 0;
        // A successful choice leaves the button and the toggles locked, so each visit has to
        // unlock them, here and in the loop.
        continueButton.Interactable = true;
        for (var i = 0; i < garageVehicleWidgets.Length; i++)
        {
            garageVehicleWidgets[i].Setup(i, CarRenderManager.instance.GetVehicle(vehicleSelection[i])!, GetLivery(i)!,
                i == mCurrentOption, OnSelect);
            garageVehicleWidgets[i].toggle.Interactable = true;
        }
        stage.Open(GetLivery(mCurrentOption));
        ShowCurrentLivery();
        // Loads the cars of the other teams, because the first race after this page needs them.
        FrontendCarDisplay.PreloadVehicles();
    }

    private static LiveryPropertiesEntry? GetLivery(int carIndex) =>
        CarRenderManager.instance.GetLivery(liverySelection[carIndex]);

    /// <summary>
    /// Already gives the player the cars and liveries that the backend will store in his career after his choice.
    /// </summary>
    private static void GivePlayerFirstCars()
    {
        var owned = Player.vehicleOwnership;
        // Except leaves out what the player already owns, so a repeated visit adds nothing. It
        // reads the owned list completely before it yields the first item, so AddRange can extend
        // that same list.
        owned.vehicles.AddRange(vehicleSelection.Except(owned.vehicles));
        owned.liveries.AddRange(liverySelection.Concat(startingLiveries).Except(owned.liveries));
    }

    private void OnSelect(int carIndex)
    {
        // Stored before the turn starts, because ShowCurrentLivery takes no index and reads this
        // field when the stage calls it.
        mCurrentOption = carIndex;
        stage.TurnAndSwapCar(GetLivery(carIndex), CarTurnSeconds, ShowCurrentLivery);
    }

    /// <summary>
    /// Brings the car on the stage, the poster on the walls and the name in line with
    /// mCurrentOption.
    /// </summary>
    public void ShowCurrentLivery()
    {
        stage.Show(GetLivery(mCurrentOption));
        CarRenderManager.instance.carDisplay?.ApplySignUITextures(DrawCarPoster(mCurrentOption));
        vehicleName.SetLocalisedText(CarRenderManager.instance.GetVehicle(vehicleSelection[mCurrentOption])!.nameCVNID);
    }

    /// <summary>
    /// One poster per option, drawn on first use. A missing livery leaves the entry null, so the
    /// next call tries again.
    /// </summary>
    private readonly Sprite?[] screenTextures = new Sprite?[2];

    /// <summary>
    /// Draws a poster for the showroom's walls: the car from the side on a light board, with a stripe in its colour.
    /// </summary>
    private Sprite? DrawCarPoster(int carIndex) => screenTextures[carIndex] ??= GetLivery(carIndex) is not { } livery
        ? null
        : new DrawnSprite(100, 100, (canvas, posterArea, _) =>
        {
            var liveryLook = CarAppearanceLookup.GetLiveryLook(livery);
            canvas.Save();
            canvas.Translate(posterArea.Left, posterArea.Top);
            // From here on the poster is 100 units wide whatever its real size: an area 250 wide
            // gives a scale of 2.5. The later scale for the car multiplies with this one, and
            // Restore undoes both.
            canvas.Scale(posterArea.Width / 100);
            canvas.Fill(new SKRect(0, 0, 100, 100),
                ShapeUtility.Down(new(0, 0, 100, 100), Theme.SelectedControlTopColour,
                    Theme.SelectedControlBottomColour), 5);
            using var stripe = ShapeUtility.SlantedBox(new(30, 8, 70, 92));
            canvas.Fill(stripe, liveryLook.Tertiary);
            canvas.Translate(1, 35);
            canvas.Scale(.245f);
            CarArt.Draw(canvas, liveryLook, 0);
            canvas.Restore();
        });

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Game.IsActive() || Tutorial == null) return;
        // The finger points at the button only during the choosing step, and disappears while a
        // request has the button locked.
        GameUtility.SetActive(finger, Tutorial.currentTutorial == chooseCarTutorialStep && continueButton.Interactable);
    }

    public override NavigationButtonEvent OnContinueButton()
    {
        // The second test stops a repeated call from sending another request, since the button is
        // locked as soon as the first one starts.
        if (!PlayFabUtils.Backend.IsReachable || !continueButton.Interactable)
            return NavigationButtonEvent.HandledByScreen;
        SetInteractable(false);
        Tutorial.tutorialHolder?.ShowLoadingScreen();
        // The toggles are locked by now, so a tap can't change mCurrentOption while the request
        // runs, and the reply handler uses the same index that was sent.
        BackendClient.Send(server => server.Liveries_TutorialLiveryPick(new() { optionIndex = mCurrentOption }), _ =>
        {
            // The local livery is changed only after the backend has accepted the choice, so an
            // error leaves nothing to undo here.
            if (GetLivery(mCurrentOption) is { } livery)
            {
                CarRenderManager.instance.SetPlayerLiveryLocal(livery);
                Player.SetLiveryID(livery.ID);
                Player.liverySelections.SetLiverySelection(livery);
            }
            if (chooseCarTutorialStep == null) return;
            // The choice has to be in the step before the step is completed, so that it is there
            // for whatever completion triggers.
            chooseCarTutorialStep.optionChoiceId = mCurrentOption;
            chooseCarTutorialStep.OnTutorialComplete();
        }, onError: error =>
        {
            // Takes back the loading screen and the lock, so that the player can try again.
            Tutorial.tutorialHolder?.HideLoadingScreen();
            SetInteractable(true);
            PlayFabUtils.OnErrorCallback(error);
        });
        return NavigationButtonEvent.HandledByScreen;
    }

    private void SetInteractable(bool on)
    {
        continueButton.Interactable = on;
        foreach (var widget in garageVehicleWidgets) widget.toggle.Interactable = on;
    }

    public override void OnExit()
    {
        base.OnExit();
        stage.Close();
        foreach (var widget in garageVehicleWidgets) widget.carRender.Release();
    }
}

/// <summary>One of the two cars from which a new player chooses.</summary>
public class TutorialCarOption : UIElement
{
    public Toggle toggle;
    public CarViewImage carRender;
    public Label vehicleNameLbl, kind;
    private Action<int>? mOnSelected;
    private int mCarIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(300, 164);
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Picture, card =>
        {
            card.Add(out carRender).Fill(12, 12, 12, 56);
            card.Name(out vehicleNameLbl).AlongBottom(22, 30, 16, 16);
            card.Small(out kind).AlongBottom(18, 12, 16, 16);
        }).Fill();
        // Registered once in Layout. It reads the callback and index from fields, so Setup can
        // replace them on each visit without adding handlers.
        toggle.Changed.AddPermanent(on =>
        {
            // Choosing one card switches the other off, which is a change too. Only the card that
            // goes on reports itself.
            if (on) mOnSelected?.Invoke(mCarIndex);
        });
    }

    public void Setup(int index, VehicleData vehicle, LiveryPropertiesEntry livery, bool isChosen,
        Action<int> onSelected)
    {
        mCarIndex = index;
        mOnSelected = onSelected;
        // Joins the group here and not in Layout, because the page adds the group to the parent
        // only after it has created the cards.
        toggle.Group ??= Node.Parent!.Get<ToggleGroup>();
        vehicleNameLbl.SetLocalisedText(vehicle.nameCVNID);
        kind.SetLocalisedText(CarAppearanceLookup.GetCarKindText(vehicle));
        carRender.Setup(livery);
        // Raising the event here would call OnSelect and turn the car although the player hasn't
        // tapped anything.
        toggle.SetWithoutEvent(isChosen);
        // Shows the preselected state at once instead of animating towards it as the page opens.
        toggle.VisualState.FinishTransitions();
    }
}
