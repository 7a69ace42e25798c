using Career;
using SkiaSharp;

/// <summary>A step with a panel, in which a person explains what to do and points at a control. Usually, everything else is darkened.</summary>
public class UITutorialStep : TutorialStep
{
    public enum CompletionMethod { UserInput, PartBuildFinished, UserInputOrWait }

    private const float Width = 560, Low = 152, High = 214, SpeakerWide = 150, Person = 208, Away = 24, Near = 8, Edge = 16, UsableAfter = 1;

    /// <summary>The portrait of race engineer Wanda Ekholm, who speaks in many steps.</summary>
    private static readonly PortraitLook Talmar = new() { Female = true, Head = 1, Tone = 2, Hair = 3, HairColour = 2 };

    public Node delayBlocker, backgroundMask, backgroundBlocker, invalidNameContainer;
    public Button gotItButton;
    public UITutorialStepToggleHolder tutorialToggleHolder;
    public TutorialButtonMask buttonMask;
    public TutorialMask highlightMask;
    public UICharacterPortrait talmarImage, driverPortrait;
    public Label headerText, bodyText, personName, personJob, invalidNameReason;
    public TextInput teamName;

    private AuthoredTutorialStep mStep = new();
    private string mHeaderLocID = "", mBodyLocID = "", mCachedTeamName = "";
    private bool mIsLaidOut, mIsClosing, mPointsAtControl, mCanConfirm;
    private float mTimeShowing, mMissingSince;
    private SKRect mPlaced;
    private System.Numerics.Vector2 mCanvas;
    private Node mPanel = null!, mNameField = null!;
    private Label mConfirmLabel = null!;
    private UIFormulaEPrincipal mRival = null!;
    private Graphic mArrow = null!;
    private Animator mAnimator = null!;

    public CompletionMethod completionMethod { get; private set; }

    /// <summary>Whether the step has no panel, and only runs its actions.</summary>
    private bool IsSilent => mBodyLocID.Length == 0 && completionMethod == CompletionMethod.UserInput;

    public override bool IsClosing => mIsClosing;
    public bool EndsWithMoment => mStep.Until is TutorialEnd.MomentGone or TutorialEnd.DepartmentLevelled or TutorialEnd.Built;
    public override bool IsPointless => mStep.Until switch
    {
        TutorialEnd.Joined => Game.instance.player.playerChampionshipData is { data.HasJoinedSeries: true, currentChampionship: { } championship } && !championship.IsTutorialChampionship(),
        TutorialEnd.PartOrdered or TutorialEnd.Built => HasOrderedPart,
        TutorialEnd.DepartmentLevelled => HasLevelled || HasOrderedPart,
        TutorialEnd.Signed => DriverContracts.HasSigned,
        TutorialEnd.Levelled => Game.instance.player.team.driver1 is not { } driver || driver.isAtMaxLevel || driver.XP < driver.xpRequiredToLevelUp,
        TutorialEnd.AtHome => UIManager.instance.currentScreen is HomeScreen,
        _ => false,
    };

    private static bool HasOrderedPart => Game.instance.partsManager.partsData is { } parts && (parts.Building.Exists(part => part != null) || parts.CarParts.Car1.Concat(parts.CarParts.Car2).Any(part => part.level > 0));
    private static bool HasLevelled => Game.instance.partsManager.partsData?.PartBuilder.Exists(department => department.Level > 0) == true;

    // ---- How it is built ----

    /// <summary>Sets up the step from its row in the list. The panel is only created when it is first needed.</summary>
    public void Setup(AuthoredTutorialStep row)
    {
        mStep = row;
        (mID, DEBUG_LABEL, screenToChangeTo, completionMethod) = (row.Id, row.Label, row.ChangeTo, row.Completion);
        (animationStepID, mustHaveFinishedRace, mustWaitToCloseDialogBox) = (row.AnimationStage, row.HaveFinishedRace, row.WaitForDialogs);
        (sessionEvent, sandboxStateRequirement) = (row.SessionEvent, row.Sandbox);
        optionalOnCompleteActions = [.. row.Actions];
        (mHeaderLocID, mBodyLocID) = (KeyOf(row.Header), KeyOf(row.Body));
    }

    /// <summary>The key of a text that a row names by its constant in <see cref="Texts"/>; empty if there is no such text.</summary>
    public static string KeyOf(string name) => name.Length == 0 ? "" : (string?)typeof(Texts).GetField(name)?.GetRawConstantValue() ?? "";

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Fill();
        Blocker("Delay", out delayBlocker);
        Blocker("Blocker", out backgroundBlocker);
        Blocker("Background", out backgroundMask);
        ui.Add(out highlightMask).Hidden();
        ui.Add(out buttonMask).Hidden();
        ui.Box(panel =>
        {
            panel.Put<SurfaceGraphic>("Surface", out var surface).Fill();
            surface.Kind = Surface.Dialog;
            panel.Put<FieldGraphic>("Sky", out var sky).AlongLeft(SpeakerWide);
            (sky.Kind, sky.Radius, sky.SunY) = (Field.Dusk, Theme.PanelCorner, .5f);

            // The speaker's head can reach above the panel, but his shoulders are cut off at the sides of the sky.
            panel.Box(frame =>
            {
                frame.Add(out talmarImage).BottomLeft((SpeakerWide - Person) / 2, 0, Person, Person);
                frame.Add(out driverPortrait).BottomLeft((SpeakerWide - Person) / 2, 0, Person, Person).Hidden();
            }).Clipped(Theme.PanelCorner).Part(out Clip? clip);
            clip.Node.Rect.AlongLeft(SpeakerWide);
            clip.Reach = new(0, Person - Low + 8, 0, 0);
            talmarImage.body.picture.Crop = driverPortrait.body.picture.Crop = Crop.Bust;
            panel.Column(words =>
            {
                words.Row(who =>
                {
                    who.Text(out personName, "", TextStyles.NameS);
                    who.Small(out personJob);
                }).Tall(18);
                words.Space(2);
                words.Heading(out headerText).ShrinkToFit(16);
                words.Text(out bodyText, "", TextStyles.Text).Grow();
                (bodyText.Wrap, bodyText.Vertical) = (true, Align.Start);
                words.Box(field => field.Input(out teamName, "", ProfaneUtility.MAX_NAME_LENGTH + 1).Fill(0, 0, 0, 8)).Tall(48).As(out mNameField).Hidden();
                teamName.Label!.Plain = true;
                words.Row(footer =>
                {
                    footer.Add(out tutorialToggleHolder).Tall(48).Grow();
                    footer.TextLine(out invalidNameReason, "", TextColour.Bad).Tall(48).Grow().ShrinkToFit(11).As(out invalidNameContainer);
                    (invalidNameReason.Wrap, invalidNameReason.Vertical) = (true, Align.Centre);
                    footer.Main(out gotItButton, Texts.TutorialGotIt, "").Wide(150).Label(out mConfirmLabel);
                }, 12, Align.End).Tall(48);
            }, 4).Fill(SpeakerWide + 20, 16, 16, 14);
            panel.Add(out mRival).Hidden();
        }, "Panel").As(out mPanel);
        mAnimator = mPanel.Add<Animator>().Add(AnimationHashes.RunOutroAnim, Motions.Leave).At(AnimationHashes.RunOutroAnim, 1, () => Node.SetActive(false));
        mAnimator.DefaultState = "Enter";
        ui.Put("Arrow", out mArrow);
        mArrow.CatchesTouches = false;
        mArrow.Painter = static (canvas, rect) =>
        {
            using var arrow = Shapes.Polygon((0, 0, 1), (rect.Width, 0, 1), (rect.MidX, rect.Height, 1));
            canvas.Fill(arrow, UIColors.instance.tutorialInfoHighlightColor);
        };
        personName.Plain = true;
        // Team names are put into texts in which these characters are markup.
        teamName.Accept = static (_, _, letter) => letter is '<' or '>' || char.IsControl(letter) ? '\0' : letter;
        gotItButton.Clicked.AddPermanent(OnTutorialComplete);
        buttonMask.Pressed = OnFakeButton;

        void Blocker(string name, out Node blocker)
        {
            ui.Put(name, out Graphic graphic).Fill().As(out blocker).Hidden();
            graphic.Painter = (canvas, rect) =>
            {
                if (IsAlone) canvas.Fill(rect, Theme.Dark0.Alpha(.56f));
            };
        }
    }

    /// <summary>
    /// Whether the step points at nothing on the home page or on the page where the player chooses
    /// his car. That page is then darkened, so that nothing there looks as if it could be pressed.
    /// </summary>
    private bool IsAlone => mStep.Screen is nameof(HomeScreen) or nameof(TutorialChooseCarScreen) && mPanel.ActiveSelf && !highlightMask.Node.ActiveSelf && !buttonMask.Node.ActiveSelf;

    private void EnsureLayout()
    {
        if (mIsLaidOut) return;
        mIsLaidOut = true;
        LayOut(new Ui(Node));
    }

    // ---- Showing ----

    public override bool CanShow(int inID)
    {
        if (!base.CanShow(inID) || Game.instance.playerRank.numTotalRaces - Game.instance.playerRank.numGuidedRaces < mStep.AfterRaces) return false;
        if (mStep is { Until: TutorialEnd.Built, Screen: nameof(PartDesignSelectionScreen) } && !HasLevelled)
        {
            // Skips the step if no department has been levelled up, because the player would pay for a part that is no better.
            Manager.SetTutorialSeen(inID);
            return false;
        }
        EnsureLayout();
        TutorialControls.Mark(mStep);
        mPointsAtControl = mStep.Control.Length > 0 && buttonMask.TrySetupTarget(inID);
        if (mStep.Control.Length == 0 || mPointsAtControl) return true;

        // The page may still be creating the control. If it doesn't appear, the step
        // is shown without pointing at anything, so that the player isn't stuck.
        const float timeout = 2;
        mMissingSince = mMissingSince == 0 ? (float)Clock.Time : mMissingSince;
        if (Clock.Time - mMissingSince < timeout) return false;
        Debug.LogWarning($"Tutorial step {inID} can't find {mStep.Control}.");
        return true;
    }

    public override void Show(TutorialData inData)
    {
        base.Show(inData);
        (mTimeShowing, mMissingSince, mIsClosing) = (0, 0, true);
        if (mStep.Delay <= 0)
        {
            Reveal();
            return;
        }
        foreach (var child in Node.Children) child.SetActive(child == delayBlocker);
        Game.instance.RunRoutine(Later());
        IEnumerator<Wait> Later()
        {
            var since = Clock.RealTime;
            yield return Wait.Until(() => Clock.RealTime - since >= mStep.Delay);
            if (isOn) Reveal();
        }
    }

    private void Reveal()
    {
        mIsClosing = false;
        delayBlocker.SetActive(false);
        backgroundMask.SetActive(false);
        backgroundBlocker.SetActive(!mStep.Free && !IsSilent);
        if (Manager.isRunningSessionTutorial) AudioManager.instance.StopCarsAmbience();

        if (mStep.Highlight.Length > 0 && highlightMask.TrySetupTarget(mTutorialData.Id)) highlightMask.Show();
        else highlightMask.Hide();
        var options = mTutorialData.optionData;
        var names = optionalOnCompleteActions.Contains(OnCompleteAction.SetTeamName);
        if (mPointsAtControl && options.Count == 0)
        {
            AddOnCompleteAction(OnCompleteAction.AUTO_InvokeTutorialMaskButton, false);
            buttonMask.TrySetupTarget(mTutorialData.Id);
            buttonMask.Show();
        }
        else buttonMask.Hide();
        gotItButton.SetActive(!mPointsAtControl && completionMethod == CompletionMethod.UserInput);
        tutorialToggleHolder.SetActive(options.Count > 0);
        if (options.Count > 0) tutorialToggleHolder.Setup(options, mStep.OptionTexts, OnOptionToggled);
        mNameField.SetActive(names);
        mCachedTeamName = "";
        invalidNameContainer.SetActive(false);
        if (names)
        {
            teamName.Text = "";
            Input.Focus = teamName;
        }
        mPanel.SetActive(mBodyLocID.Length > 0);
        mAnimator.SetBool(AnimationHashes.RunOutroAnim, false);
        mRival.SetActive(mStep.Rival);
        mConfirmLabel.SetLocalisedText(mStep.Confirm.Length > 0 ? KeyOf(mStep.Confirm) : Texts.TutorialGotIt);
        ShowTexts();
        if (mPanel.ActiveSelf) ShowSpeaker();
        Place(names || options.Count > 0 || gotItButton.Node.ActiveSelf);
        SetInteractable(true);
        SetGotitInteractable(!names && (options.Count == 0 || optionChoiceId >= 0));
        UIManager.instance.currentScreen?.UpdateTutorialLocks();
        if (!IsSilent) UIGame.Current.PlaySound("screenTransition");
    }

    private void ShowTexts()
    {
        if (!mIsLaidOut) return;
        headerText.SetLocalisedText(mHeaderLocID);
        bodyText.SetLocalisedText(mBodyLocID);
    }

    public void SetBodyID(string inID)
    {
        mBodyLocID = inID;
        ShowTexts();
    }

    public void SetHeaderID(string inID)
    {
        mHeaderLocID = inID;
        ShowTexts();
    }

    private void ShowSpeaker()
    {
        var driver = mStep.SubjectDriver ? Manager.given.selectedDriver as DriverInventoryItem ?? Game.instance.player.team.driver1 : null;
        talmarImage.SetActive(driver == null);
        driverPortrait.SetActive(driver != null);
        if (driver != null)
        {
            driverPortrait.body.picture.Look = DriverFaces.Of(driver).Portrait;
            personName.Text = driver.lastName;
            personJob.SetLocalisedText(Texts.TutorialDriverJob, driver);
            return;
        }
        talmarImage.SetEngineerPortrait(PortraitCode.Write(Talmar, 0));
        personName.SetLocalisedText(Texts.TutorialEngineerName);
        personJob.SetLocalisedText(Texts.TutorialEngineerJob);
        AudioQue.Play(AudioManager.SoundQue.RadioAck_Muffled);
    }

    /// <summary>
    /// Puts the panel beside the control that it points at, on the first
    /// side with enough room, or at the bottom of the page if there is none.
    /// </summary>
    private void Place(bool hasFooter)
    {
        var canvas = mCanvas = Node.Rect.Size;
        var height = hasFooter ? High : Low;
        mPanel.Rect.TopLeft(0, 0, Width, height);
        gotItButton.Node.Parent!.SetActive(hasFooter);
        var mask = buttonMask.Node.ActiveSelf ? buttonMask : highlightMask;
        mArrow.SetActive(mask.Node.ActiveSelf);
        if (!mask.Node.ActiveSelf)
        {
            var y = Edge + (canvas.Y - height - 2 * Edge) * mStep.Height;
            mPanel.Rect.TopLeft(mStep.Aside ? canvas.X - Width - Edge : (canvas.X - Width) / 2, y, Width, height);
            mRival.Node.Rect.TopLeft(Width - 300, height + 8, 300, 72);
            return;
        }
        var bounds = mPlaced = mask.highlightImage.Place();
        var free = bounds;
        if (mStep.Beside.Length > 0 && TutorialControls.Find(mStep.Beside) is { Active: true } choice) free.Union(mask.highlightImage.Node.Rect.PlaceOf(choice.Rect));
        var head = Person - Low + 8;    // how far the speaker's head reaches above the panel
        var left = Math.Clamp(bounds.MidX - Width * .62f, Edge, canvas.X - Width - Edge);
        var top = Math.Clamp(bounds.MidY - height / 2, Edge + head, canvas.Y - height - Edge);
        // The panel can be nearer to a choice around the control than to the control itself, because the arrow has room inside the choice.
        if (free.Top - (free == bounds ? Away : Near) - height - head > 0) Stand(left, Math.Max(head, free.Top - Away - height), bounds.MidX, bounds.Top - Away / 2, 0);
        else if (bounds.Top - Away - height - head > 0) Stand(left, bounds.Top - Away - height, bounds.MidX, bounds.Top - Away / 2, 0);
        else if (bounds.Bottom + Away + head + height + Edge < canvas.Y) Stand(left, bounds.Bottom + Away + head, bounds.MidX, bounds.Bottom + Away / 2, 180);
        else if (bounds.Left - Away - Width > Edge) Stand(bounds.Left - Away - Width, top, bounds.Left - Away / 2, bounds.MidY, -90);
        else if (bounds.Right + Away + Width + Edge < canvas.X) Stand(bounds.Right + Away, top, bounds.Right + Away / 2, bounds.MidY, 90);
        else Stand((canvas.X - Width) / 2, canvas.Y - height - Edge, 0, 0, null);

        void Stand(float x, float y, float tipX, float tipY, float? turn)
        {
            mPanel.Rect.TopLeft(x, y, Width, height);
            mArrow.SetActive(turn != null);
            mArrow.Node.Rect.Centre(28, 16, tipX - canvas.X / 2, tipY - canvas.Y / 2);
            mArrow.Node.Rect.Rotation = turn ?? 0;
        }
    }

    /// <summary>Keeps the panel beside its control while the control is still moving.</summary>
    protected override void OnLateFrame()
    {
        if (!isOn || !mIsLaidOut || !mPanel.ActiveSelf) return;
        var mask = buttonMask.Node.ActiveSelf ? buttonMask : highlightMask;
        if (mask.Node.ActiveSelf ? mask.highlightImage.Place() != mPlaced : Node.Rect.Size != mCanvas) Place(gotItButton.Node.Parent!.ActiveSelf);
    }

    // ---- Answers ----

    public void OnOptionToggled(TutorialOptionData inOption)
    {
        if (mTutorialData.nextTutorialId is { } next && Manager.GetTutorialByID(next) is UITutorialStep step)
        {
            if (inOption.nextBodyId.Length > 0) step.SetBodyID(KeyOf(inOption.nextBodyId));
            if (inOption.nextHeaderId.Length > 0) step.SetHeaderID(KeyOf(inOption.nextHeaderId));
            if (inOption.optionId < mStep.OptionTyres.Length) Manager.GetTutorialData(next)!.recommendedTyres = [mStep.OptionTyres[inOption.optionId], mStep.OptionTyres[inOption.optionId]];
        }
        SetGotitInteractable(true);
        optionChoiceId = inOption.optionId;
    }

    public void SetInteractable(bool inInteractable)
    {
        buttonMask.fakeButton.Interactable = inInteractable;
        tutorialToggleHolder.SetInteractable(inInteractable);
    }

    /// <summary>
    /// Enables or disables the "Got it" button. It is enabled only after a moment, so that nobody presses it before reading the text.
    /// </summary>
    public void SetGotitInteractable(bool inInteractable)
    {
        mCanConfirm = inInteractable;
        gotItButton.Interactable = inInteractable && !Node.Active;
        if (inInteractable && Node.Active) Run(Later());

        IEnumerator<Wait> Later()
        {
            yield return Wait.Seconds(UsableAfter);
            gotItButton.Interactable = mCanConfirm && !mIsClosing;
        }
    }

    /// <summary>Checks the name that the player is typing whenever it has changed.</summary>
    private void CheckName()
    {
        if (!mNameField.ActiveSelf || mIsClosing) return;
        // The name is the only thing to type here, so keep the focus on its field after a press beside it.
        Input.Focus ??= teamName;
        if (teamName.Text == mCachedTeamName) return;
        mCachedTeamName = teamName.Text;
        var check = ProfaneUtility.IsAllowableUserName(mCachedTeamName);
        gotItButton.Interactable = mCanConfirm = check == ProfaneUtility.Result.Okay;
        invalidNameContainer.SetActive(check != ProfaneUtility.Result.Okay && mCachedTeamName.Length > 0);
        invalidNameReason.Text = ProfaneUtility.Refusal(check);
    }

    protected override void OnFrame()
    {
        if (!isOn || !mIsLaidOut) return;
        if (backgroundBlocker.ActiveSelf)
        {
            backgroundMask.SetActive(true);
            backgroundBlocker.SetActive(false);
        }
        if (IsSilent) OnTutorialComplete();
        CheckName();
        if (completionMethod == CompletionMethod.UserInputOrWait) WaitForPart();

        mTimeShowing += Clock.RealDelta;
        // Pressing anywhere confirms the step, except on a panel with answers: that press may have been meant for one of them.
        var anywhere = mPanel.ActiveSelf && gotItButton.Node.Active && gotItButton.Interactable && !mNameField.ActiveSelf && !mStep.Free
            && !(tutorialToggleHolder.Node.ActiveSelf && mPanel.Rect.Contains(Input.Pointer));
        if (!anywhere || mIsClosing || mTimeShowing <= Game.instance.titleDataManager.balanceDataTable.tutorialStepTimeClickAnywhere || !Input.Pressed) return;
        mTimeShowing = 0;
        OnTutorialComplete();
    }

    /// <summary>Completes the step when the part has been ordered, without waiting until it is built.</summary>
    private void WaitForPart()
    {
        if (mIsClosing || mTimeShowing < 2 || Game.instance.partsManager.GetBuildingPart(PartType.Brakes) == null) return;
        OnTutorialComplete();
    }

    // ---- Done ----

    private void OnFakeButton()
    {
        if (completionMethod != CompletionMethod.PartBuildFinished) OnTutorialComplete();
    }

    public override void OnTutorialComplete()
    {
        if (mIsClosing || !IsOnline || !mCanMoveToNextShutdownState) return;
        mIsClosing = true;
        SetInteractable(false);
        gotItButton.Interactable = false;
        base.OnTutorialComplete();
    }

    /// <summary>Makes the panel usable again, so that the player can confirm once more.</summary>
    protected override void OnRefused()
    {
        mIsClosing = false;
        SetInteractable(true);
        SetGotitInteractable(true);
    }

    public override void SetShutdownState(OnCompleteAction inAction)
    {
        switch (inAction)
        {
            case OnCompleteAction.SetTeamName: SetTeamName(); break;
            case OnCompleteAction.AUTO_InvokeTutorialMaskButton:
                if (completionMethod == CompletionMethod.UserInput) buttonMask.InvokeScreenButtons();
                GoToNextShutdownState();
                break;
            default: base.SetShutdownState(inAction); break;
        }
    }

    /// <summary>Sends the team's name to the backend. If it is taken or refused, the player can type another one.</summary>
    private void SetTeamName()
    {
        Manager.tutorialHolder?.ShowLoadingScreen();
        PlayFabUtils.SendRequest(new UpdateDisplayNameRequest(teamName.Text), accepted =>
        {
            MultiplayerClient.instance.data.SetPlayerName(accepted.DisplayName);
            GoToNextShutdownState();
        }, error =>
        {
            Manager.tutorialHolder?.HideLoadingScreen();
            OnRefused();
            var reason = ProfaneUtility.Refusal(error);
            invalidNameContainer.SetActive(reason != null);
            if (reason == null) PlayFabUtils.OnErrorCallback(error);
            else invalidNameReason.Text = reason;
        });
    }

    public override void Hide()
    {
        if (!IsSilent) UIGame.Current.PlaySound("tutorialClick");
        if (mIsLaidOut && mPanel.Active)
        {
            // Hide everything except the panel, so that the page can be used while the panel is still fading out.
            OnHidden();
            foreach (var child in Node.Children) child.SetActive(child == mPanel);
            mAnimator.SetBool(AnimationHashes.RunOutroAnim, true);
        }
        else base.Hide();
        UIManager.instance.currentScreen?.UpdateTutorialLocks();
    }

    /// <summary>Also called when the page under the step closes. The step comes back with the page only if it is still due.</summary>
    protected override void OnDeactivate()
    {
        if (!isPaused) OnHidden();
        Node.SetActive(false);
    }
}

/// <summary>The answers that a step offers.</summary>
public sealed class UITutorialStepToggleHolder : UIElement
{
    private const int Max = 2;

    public TutorialOptionButton[] dialogBoxButtons;
    public ToggleGroup toggleGroup;

    protected override void Layout(Ui ui)
    {
        toggleGroup = ui.Node.Add<ToggleGroup>();
        ui.Row(row => dialogBoxButtons = row.Many<TutorialOptionButton>(Max), 8, stretch: true).Fill();
    }

    public void Setup(List<TutorialOptionData> inOptions, IReadOnlyList<string> texts, Action<TutorialOptionData> inChosen)
    {
        SetActive(inOptions.Count > 1);
        if (inOptions.Count == 1) inChosen(inOptions[0]);
        for (var i = 0; i < dialogBoxButtons.Length; i++)
        {
            dialogBoxButtons[i].SetActive(i < inOptions.Count);
            if (i < inOptions.Count) dialogBoxButtons[i].Setup(inOptions[i], texts[i], inChosen);
        }
    }

    public void SetInteractable(bool inInteractable)
    {
        foreach (var button in dialogBoxButtons) button.toggle.Interactable = inInteractable;
    }
}
