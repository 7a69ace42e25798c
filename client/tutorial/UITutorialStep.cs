using Career;
using SkiaSharp;

/// <summary>
/// A step with a panel, in which a person explains what to do and
/// points at a control. Usually, everything else is darkened.
/// </summary>
public class UITutorialStep : TutorialStep
{
    public enum CompletionMethod { UserInput, PartBuildFinished, UserInputOrWait }

    private const float Width = 560,
        HeightWithoutFooter = 152,
        HeightWithFooter = 214,
        PortraitBackgroundWidth = 150,
        PortraitSize = 208,
        GapToControl = 24,
        GapToControlWithoutArrow = 8,
        PageMargin = 16,
        ConfirmButtonDisabledSeconds = 1;

    /// <summary>The portrait of race engineer Wanda Ekholm, who speaks in many steps.</summary>
    private static readonly PortraitLook EngineerPortrait = new()
        { Female = true, Head = 1, SkinTone = 2, Hair = 3, HairColour = 2 };

    public Node delayBlocker, backgroundMask, backgroundBlocker, invalidNameContainer;
    public Button gotItButton;
    public UITutorialStepToggleHolder tutorialToggleHolder;
    public TutorialButtonMask buttonMask;
    public TutorialMask highlightMask;
    public UICharacterPortrait talmarImage, driverPortrait;
    public Label headerText, bodyText, personName, personJob, invalidNameReason;
    public TextInput teamName;

    private TutorialStepData mStepConfiguration = new();
    private string mHeaderLocID = "", mBodyLocID = "", mCachedTeamName = "";
    private bool mIsLaidOut, mIsClosing, mIsPointingAtControl, mCanConfirm;
    private float mTimeShowing, mControlMissingSinceTime;
    private SKRect mTargetBounds;
    private System.Numerics.Vector2 mCanvas;
    private Node mPanel = null!, mTeamNameInputBox = null!;
    private Label mConfirmLabel = null!;
    private UIFormulaEPrincipal mRivalPrincipal = null!;
    private Graphic mArrow = null!;
    private Animator mAnimator = null!;

    public CompletionMethod completionMethod { get; private set; }

    /// <summary>Whether the step has no panel, and only runs its actions.</summary>
    private bool HasNoPanel => mBodyLocID.Length == 0 && completionMethod == CompletionMethod.UserInput;

    public override bool IsRunningCompletionActions => mIsClosing;
    public bool IsOptional => mStepConfiguration.Until is TutorialSkipCondition.MomentGone
        or TutorialSkipCondition.DepartmentLevelled or TutorialSkipCondition.Built;
    public override bool ShouldBeSkipped => mStepConfiguration.Until switch
    {
        TutorialSkipCondition.Joined => Game.instance.player.playerChampionshipData is
                { data.HasJoinedSeries: true, currentChampionship: { } championship }
            && !championship.IsTutorialChampionship(),
        TutorialSkipCondition.PartOrdered or TutorialSkipCondition.Built => HasOrderedPart,
        TutorialSkipCondition.DepartmentLevelled => HasLevelledUpDepartment || HasOrderedPart,
        TutorialSkipCondition.Signed => DriverContracts.HasSignedDriver,
        TutorialSkipCondition.Levelled => Game.instance.player.team.driver1 is not { } driver || driver.isAtMaxLevel
            || driver.XP < driver.xpRequiredToLevelUp,
        TutorialSkipCondition.AtHome => UIManager.instance.currentScreen is HomeScreen,
        _ => false,
    };

    private static bool HasOrderedPart => Game.instance.partsManager.partsData is { } parts
        && (parts.Building.Exists(part => part != null)
            || parts.CarParts.GetAllParts().Any(part => part.level > 0));
    private static bool HasLevelledUpDepartment =>
        Game.instance.partsManager.partsData?.PartBuilder.Exists(department => department.Level > 0) == true;

    // ---- Creating the panel ----

    /// <summary>Sets up the step from its row in the list. The panel is only created when it is first needed.</summary>
    public void Setup(TutorialStepData row)
    {
        mStepConfiguration = row;
        mID = row.Id;
        DEBUG_LABEL = row.Label;
        screenToChangeTo = row.ChangeTo;
        completionMethod = row.Completion;
        animationStepID = row.AnimationStage;
        mustHaveFinishedRace = row.HaveFinishedRace;
        mustWaitToCloseDialogBox = row.WaitForDialogs;
        sessionEvent = row.SessionEvent;
        sandboxStateRequirement = row.Sandbox;
        optionalOnCompleteActions = [.. row.Actions];
        mHeaderLocID = GetTextKeyByConstantName(row.Header);
        mBodyLocID = GetTextKeyByConstantName(row.Body);
    }

    /// <summary>
    /// Returns the key of a text by the name of its constant in
    /// <see cref="Texts"/>; empty if there is no such constant.
    /// </summary>
    public static string GetTextKeyByConstantName(string name) =>
        name.Length == 0 ? "" : (string?)typeof(Texts).GetField(name)?.GetRawConstantValue() ?? "";

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        AddBlocker("Delay", out delayBlocker);
        AddBlocker("Blocker", out backgroundBlocker);
        AddBlocker("Background", out backgroundMask);
        ui.Add(out highlightMask).Hidden();
        ui.Add(out buttonMask).Hidden();
        ui.Box(LayoutPanel, "Panel").GetNode(out mPanel);
        mAnimator = mPanel.Add<Animator>().Add(AnimationHashes.RunOutroAnim, CommonNodeAnimations.SlideOut)
            .At(AnimationHashes.RunOutroAnim, 1, () => Node.SetActive(false));
        mAnimator.DefaultState = "Enter";
        ui.Put("Arrow", out mArrow);
        mArrow.CatchesTouches = false;
        mArrow.Painter = static (canvas, rect) =>
        {
            using var arrow = ShapeUtility.Polygon((0, 0, 1), (rect.Width, 0, 1), (rect.MidX, rect.Height, 1));
            canvas.Fill(arrow, UIColors.instance.tutorialInfoHighlightColor);
        };
        gotItButton.Clicked.AddPermanent(OnTutorialComplete);
        teamName.Submitted.AddPermanent(_ => gotItButton.Click());
        buttonMask.OnPressed = OnControlPressed;

        void AddBlocker(string name, out Node blocker)
        {
            ui.Put(name, out Graphic graphic).Fill().GetNode(out blocker).Hidden();
            graphic.Painter = (canvas, rect) =>
            {
                if (IsPageDarkened) canvas.Fill(rect, Theme.DarkestNavy.Alpha(.56f));
            };
        }
    }

    private void LayoutPanel(UIBuilder panel)
    {
        panel.Put<UIElementBackground>("Surface", out var panelSurface).Fill();
        panelSurface.Kind = Surface.Dialog;
        panel.Put<PanelGradientBackground>("Sky", out var speakerBackground).AlongLeft(PortraitBackgroundWidth);
        speakerBackground.Kind = PanelGradientKind.Dusk;
        speakerBackground.CornerRadius = Theme.PanelCornerRadius;
        speakerBackground.SunY = .5f;

        // The speaker's head may stick out above the panel, but his
        // shoulders are cut off at the sides of the picture's background.
        panel.Box(frame =>
        {
            frame.Add(out talmarImage).BottomLeft((PortraitBackgroundWidth - PortraitSize) / 2, 0, PortraitSize,
                PortraitSize);
            frame.Add(out driverPortrait)
                .BottomLeft((PortraitBackgroundWidth - PortraitSize) / 2, 0, PortraitSize, PortraitSize).Hidden();
        }).Clipped(Theme.PanelCornerRadius).GetComponent(out ClippingArea? clippingArea);
        clippingArea.Node.Rect.PlaceAlongLeft(PortraitBackgroundWidth);
        clippingArea.OuterMargins = new(0, PortraitSize - HeightWithoutFooter + 8, 0, 0);
        talmarImage.body.picture.Crop = driverPortrait.body.picture.Crop = Crop.FullWidthBust;
        panel.Column(LayoutTexts, 4).Fill(PortraitBackgroundWidth + 20, 16, 16, 14);
        panel.Add(out mRivalPrincipal).Hidden();
    }

    private void LayoutTexts(UIBuilder textColumn)
    {
        textColumn.Row(who =>
        {
            who.Text(out personName, "", TextStyles.NameSmall);
            who.Small(out personJob);
        }).Height(18);
        personName.IsPlainText = true;
        textColumn.Space(2);
        textColumn.Heading(out headerText).ShrinkToFit(16);
        textColumn.Text(out bodyText, "", TextStyles.Text).Grow();
        bodyText.Wrap = true;
        bodyText.Vertical = Align.Start;
        textColumn.Box(field =>
                field.Input(out teamName, "", ProfaneUtility.MAX_NAME_LENGTH + 1).Fill(0, 0, 0, 8)).Height(48)
            .GetNode(out mTeamNameInputBox).Hidden();
        teamName.TypedTextLabel!.IsPlainText = true;
        // Team names can't contain < and >, because these characters are markup in the texts that show the name.
        teamName.FilterCharacter =
            static (_, _, letter) => letter is '<' or '>' || char.IsControl(letter) ? '\0' : letter;
        textColumn.Row(footer =>
        {
            footer.Add(out tutorialToggleHolder).Height(48).Grow();
            footer.TextLine(out invalidNameReason, "", TextColour.Bad).Height(48).Grow().ShrinkToFit(11)
                .GetNode(out invalidNameContainer);
            invalidNameReason.Wrap = true;
            invalidNameReason.Vertical = Align.Centre;
            footer.MainButton(out gotItButton, Texts.TutorialGotIt, "").Width(150).GetLabel(out mConfirmLabel);
        }, 12, Align.End).Height(48);
    }

    /// <summary>
    /// Whether the whole page is darkened, so that none of its buttons looks as if it could be pressed. Only
    /// for steps that highlight no control, on the home page and on the page where the player chooses his car.
    /// </summary>
    private bool IsPageDarkened => mStepConfiguration.Screen is nameof(HomeScreen) or nameof(TutorialChooseCarScreen)
        && mPanel.IsSelfActive && !highlightMask.Node.IsSelfActive && !buttonMask.Node.IsSelfActive;

    private void LayoutIfNeeded()
    {
        if (mIsLaidOut) return;
        mIsLaidOut = true;
        RunLayout(new UIBuilder(Node));
    }

    // ---- Showing the step ----

    public override bool CanShow(int inID)
    {
        if (!base.CanShow(inID)
            || Game.instance.playerRank.numTotalRaces - Game.instance.playerRank.numTutorialRacesDriven
            < mStepConfiguration.AfterRaces)
            return false;
        if (mStepConfiguration is { Until: TutorialSkipCondition.Built, Screen: nameof(PartDesignSelectionScreen) }
            && !HasLevelledUpDepartment)
        {
            // Skips the step if no department has been levelled up,
            // because the player would pay for a part that is no better.
            Manager.SetTutorialSeen(inID);
            return false;
        }
        LayoutIfNeeded();
        TutorialControlFinder.Mark(mStepConfiguration);
        mIsPointingAtControl = mStepConfiguration.Control.Length > 0 && buttonMask.TrySetupTarget(inID);
        if (mStepConfiguration.Control.Length == 0 || mIsPointingAtControl) return true;

        // The page may still be creating the control. If it doesn't appear, the step
        // is shown without pointing at anything, so that the player isn't stuck.
        const float timeoutSeconds = 2;
        mControlMissingSinceTime = mControlMissingSinceTime == 0 ? (float)Clock.Time : mControlMissingSinceTime;
        if (Clock.Time - mControlMissingSinceTime < timeoutSeconds) return false;
        Debug.LogWarning($"Tutorial step {inID} can't find {mStepConfiguration.Control}.");
        return true;
    }

    public override void Show(TutorialData inData)
    {
        base.Show(inData);
        mTimeShowing = 0;
        mControlMissingSinceTime = 0;
        mIsClosing = true;
        if (mStepConfiguration.Delay <= 0)
        {
            Reveal();
            return;
        }
        foreach (var child in Node.Children) child.SetActive(child == delayBlocker);
        Game.instance.RunCoroutine(RevealPanelLater());

        IEnumerator<Wait> RevealPanelLater()
        {
            var startTime = Clock.RealTime;
            yield return Wait.Until(() => Clock.RealTime - startTime >= mStepConfiguration.Delay);
            if (isOn) Reveal();
        }
    }

    private void Reveal()
    {
        mIsClosing = false;
        delayBlocker.SetActive(false);
        backgroundMask.SetActive(false);
        backgroundBlocker.SetActive(!mStepConfiguration.Free && !HasNoPanel);
        if (Manager.isRunningSessionTutorial) AudioManager.instance.StopCarsAmbience();

        if (mStepConfiguration.Highlight.Length > 0 && highlightMask.TrySetupTarget(mTutorialData.Id))
            highlightMask.Show();
        else
            highlightMask.Hide();
        var options = mTutorialData.optionData;
        var isNameRequired = optionalOnCompleteActions.Contains(OnCompleteAction.SetTeamName);
        if (mIsPointingAtControl && options.Count == 0)
        {
            AddOnCompleteAction(OnCompleteAction.AUTO_InvokeTutorialMaskButton, false);
            buttonMask.TrySetupTarget(mTutorialData.Id);
            buttonMask.Show();
        }
        else
            buttonMask.Hide();
        gotItButton.SetActive(!mIsPointingAtControl && completionMethod == CompletionMethod.UserInput);
        tutorialToggleHolder.SetActive(options.Count > 0);
        if (options.Count > 0) tutorialToggleHolder.Setup(options, mStepConfiguration.OptionTexts, OnOptionToggled);
        mTeamNameInputBox.SetActive(isNameRequired);
        mCachedTeamName = "";
        invalidNameContainer.SetActive(false);
        if (isNameRequired)
        {
            teamName.Text = "";
            Input.FocusedControl = teamName;
        }
        mPanel.SetActive(mBodyLocID.Length > 0);
        mAnimator.SetBool(AnimationHashes.RunOutroAnim, false);
        mRivalPrincipal.SetActive(mStepConfiguration.Rival);
        mConfirmLabel.SetLocalisedText(mStepConfiguration.Confirm.Length > 0
            ? GetTextKeyByConstantName(mStepConfiguration.Confirm)
            : Texts.TutorialGotIt);
        ShowTexts();
        if (mPanel.IsSelfActive) ShowSpeaker();
        LayoutPanel(isNameRequired || options.Count > 0 || gotItButton.Node.IsSelfActive);
        SetInteractable(true);
        SetGotitInteractable(!isNameRequired && (options.Count == 0 || optionChoiceId >= 0));
        UIManager.instance.currentScreen?.UpdateTutorialLocks();
        if (!HasNoPanel) AudioManager.instance.screenTransition.Play();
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
        var driver = mStepConfiguration.SubjectDriver
            ? Manager.tutorialTextVariables.selectedDriver as DriverInventoryItem ?? Game.instance.player.team.driver1
            : null;
        talmarImage.SetActive(driver == null);
        driverPortrait.SetActive(driver != null);
        if (driver != null)
        {
            driverPortrait.body.picture.Look = DriverCardFactory.CreateCardData(driver).Portrait;
            personName.Text = driver.lastName;
            personJob.SetLocalisedText(Texts.TutorialDriverJob, driver);
            return;
        }
        talmarImage.SetEngineerPortrait(PortraitLookCodec.Encode(EngineerPortrait, 0));
        personName.SetLocalisedText(Texts.TutorialEngineerName);
        personJob.SetLocalisedText(Texts.TutorialEngineerJob);
        AudioQue.Play(AudioManager.SoundQue.RadioAck_Muffled);
    }

    /// <summary>
    /// Puts the panel beside the control that it points at, on the first
    /// side with enough room, or at the bottom of the page if there is none.
    /// </summary>
    private void LayoutPanel(bool hasFooter)
    {
        var canvas = mCanvas = Node.Rect.Size;
        var height = hasFooter ? HeightWithFooter : HeightWithoutFooter;
        mPanel.Rect.PlaceTopLeft(0, 0, Width, height);
        gotItButton.Node.Parent!.SetActive(hasFooter);
        var mask = buttonMask.Node.IsSelfActive ? buttonMask : highlightMask;
        mArrow.SetActive(mask.Node.IsSelfActive);
        if (!mask.Node.IsSelfActive)
        {
            var y = PageMargin + (canvas.Y - height - 2 * PageMargin) * mStepConfiguration.Height;
            mPanel.Rect.PlaceTopLeft(mStepConfiguration.Aside ? canvas.X - Width - PageMargin : (canvas.X - Width) / 2,
                y, Width, height);
            mRivalPrincipal.Node.Rect.PlaceTopLeft(Width - 300, height + 8, 300, 72);
            return;
        }
        var bounds = mTargetBounds = mask.highlightImage.GetTargetBounds();
        var free = bounds;
        if (mStepConfiguration.Beside.Length > 0 && TutorialControlFinder.FindControl(mStepConfiguration.Beside) is
            { Active: true } controlToKeepVisible)
            free.Union(mask.highlightImage.Node.Rect.ConvertToLocalArea(controlToKeepVisible.Rect));
        var head = PortraitSize - HeightWithoutFooter + 8; // how far the speaker's head reaches above the panel
        var left = Math.Clamp(bounds.MidX - Width * .62f, PageMargin, canvas.X - Width - PageMargin);
        var panelTop = Math.Clamp(bounds.MidY - height / 2, PageMargin + head, canvas.Y - height - PageMargin);
        // Place the panel above the control, with a gap for the arrow, if there is enough
        // room. If a second control has to stay visible, place the panel above both. The gap
        // may then be smaller, because the arrow is drawn in front of the second control.
        if (free.Top - (free == bounds ? GapToControl : GapToControlWithoutArrow) - height - head > 0)
            PlacePanel(left, Math.Max(head, free.Top - GapToControl - height), bounds.MidX,
                bounds.Top - GapToControl / 2, 0);
        else if (bounds.Top - GapToControl - height - head > 0)
            PlacePanel(left, bounds.Top - GapToControl - height, bounds.MidX, bounds.Top - GapToControl / 2, 0);
        else if (bounds.Bottom + GapToControl + head + height + PageMargin < canvas.Y)
            PlacePanel(left, bounds.Bottom + GapToControl + head, bounds.MidX, bounds.Bottom + GapToControl / 2, 180);
        else if (bounds.Left - GapToControl - Width > PageMargin)
            PlacePanel(bounds.Left - GapToControl - Width, panelTop, bounds.Left - GapToControl / 2, bounds.MidY, -90);
        else if (bounds.Right + GapToControl + Width + PageMargin < canvas.X)
            PlacePanel(bounds.Right + GapToControl, panelTop, bounds.Right + GapToControl / 2, bounds.MidY, 90);
        else
            PlacePanel((canvas.X - Width) / 2, canvas.Y - height - PageMargin, 0, 0, null);

        void PlacePanel(float x, float y, float arrowX, float arrowY, float? arrowRotation)
        {
            mPanel.Rect.PlaceTopLeft(x, y, Width, height);
            mArrow.SetActive(arrowRotation != null);
            mArrow.Node.Rect.PlaceInCentre(28, 16, arrowX - canvas.X / 2, arrowY - canvas.Y / 2);
            mArrow.Node.Rect.Rotation = arrowRotation ?? 0;
        }
    }

    /// <summary>Keeps the panel beside its control while the control is still moving.</summary>
    protected override void OnLateFrame()
    {
        if (!isOn || !mIsLaidOut || !mPanel.IsSelfActive) return;
        var mask = buttonMask.Node.IsSelfActive ? buttonMask : highlightMask;
        if (mask.Node.IsSelfActive ? mask.highlightImage.GetTargetBounds() != mTargetBounds : Node.Rect.Size != mCanvas)
            LayoutPanel(gotItButton.Node.Parent!.IsSelfActive);
    }

    // ---- Answers ----

    public void OnOptionToggled(TutorialOptionData inOption)
    {
        if (mTutorialData.nextTutorialId is { } next && Manager.GetTutorialByID(next) is UITutorialStep step)
        {
            if (inOption.nextBodyId.Length > 0) step.SetBodyID(GetTextKeyByConstantName(inOption.nextBodyId));
            if (inOption.nextHeaderId.Length > 0) step.SetHeaderID(GetTextKeyByConstantName(inOption.nextHeaderId));
            if (inOption.optionId < mStepConfiguration.OptionTyres.Length)
                Manager.GetTutorialData(next)!.recommendedTyres =
                [
                    mStepConfiguration.OptionTyres[inOption.optionId], mStepConfiguration.OptionTyres[inOption.optionId]
                ];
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
    /// Enables or disables the "Got it" button. It is enabled only after
    /// a moment, so that nobody presses it before reading the text.
    /// </summary>
    public void SetGotitInteractable(bool inInteractable)
    {
        mCanConfirm = inInteractable;
        gotItButton.Interactable = inInteractable && !Node.Active;
        if (inInteractable && Node.Active) Run(EnableButtonLater());

        IEnumerator<Wait> EnableButtonLater()
        {
            yield return Wait.Seconds(ConfirmButtonDisabledSeconds);
            gotItButton.Interactable = mCanConfirm && !mIsClosing;
        }
    }

    /// <summary>Checks the name that the player is typing whenever it has changed.</summary>
    private void UpdateTeamNameValidity()
    {
        if (!mTeamNameInputBox.IsSelfActive || mIsClosing) return;
        // Keeps the keyboard focus on the name's field when the player
        // presses elsewhere, because there is nothing else to type.
        Input.FocusedControl ??= teamName;
        if (teamName.Text == mCachedTeamName) return;
        mCachedTeamName = teamName.Text;
        var okayOrRefusalReason = ProfaneUtility.IsAllowableUserName(mCachedTeamName);
        gotItButton.Interactable = mCanConfirm = okayOrRefusalReason == ProfaneUtility.Result.Okay;
        invalidNameContainer.SetActive(okayOrRefusalReason != ProfaneUtility.Result.Okay && mCachedTeamName.Length > 0);
        invalidNameReason.Text = ProfaneUtility.GetRefusalText(okayOrRefusalReason);
    }

    protected override void OnFrame()
    {
        if (!isOn || !mIsLaidOut) return;
        if (backgroundBlocker.IsSelfActive)
        {
            backgroundMask.SetActive(true);
            backgroundBlocker.SetActive(false);
        }
        if (HasNoPanel) OnTutorialComplete();
        UpdateTeamNameValidity();
        if (completionMethod == CompletionMethod.UserInputOrWait) CompleteWhenPartOrdered();

        mTimeShowing += Clock.RealDelta;
        // Pressing anywhere confirms the step, unless a dialog hides it. If the panel offers answers,
        // a press on the panel doesn't count, because it may have been meant for one of them.
        var canPressAnywhere = Manager.tutorialHolder is { canvas.Enabled: true }
            && mPanel.IsSelfActive && gotItButton.Node.Active && gotItButton.Interactable
            && !mTeamNameInputBox.IsSelfActive && !mStepConfiguration.Free
            && !(tutorialToggleHolder.Node.IsSelfActive && mPanel.Rect.Contains(Input.PointerPosition));
        if (!canPressAnywhere || mIsClosing
            || mTimeShowing <= Game.instance.titleDataManager.balanceDataTable.tutorialStepTimeClickAnywhere
            || !Input.WasPointerPressed)
            return;
        mTimeShowing = 0;
        OnTutorialComplete();
    }

    /// <summary>Completes the step when the part has been ordered, without waiting until it is built.</summary>
    private void CompleteWhenPartOrdered()
    {
        if (mIsClosing || mTimeShowing < 2 || Game.instance.partsManager.GetBuildingPart(PartType.Brakes) == null)
            return;
        OnTutorialComplete();
    }

    // ---- Completing the step ----

    private void OnControlPressed()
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
    protected override void OnRequestFailed()
    {
        mIsClosing = false;
        SetInteractable(true);
        SetGotitInteractable(true);
    }

    public override void SetShutdownState(OnCompleteAction inAction)
    {
        switch (inAction)
        {
            case OnCompleteAction.SetTeamName:
                SetTeamName();
                break;
            case OnCompleteAction.AUTO_InvokeTutorialMaskButton:
                if (completionMethod == CompletionMethod.UserInput) buttonMask.InvokeScreenButtons();
                GoToNextShutdownState();
                break;
            default:
                base.SetShutdownState(inAction);
                break;
        }
    }

    /// <summary>
    /// Sends the team's name to the backend. If it is taken or refused, the player can type another one.
    /// </summary>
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
            OnRequestFailed();
            var reason = ProfaneUtility.GetRefusalText(error);
            invalidNameContainer.SetActive(reason != null);
            if (reason == null)
                PlayFabUtils.OnErrorCallback(error);
            else
                invalidNameReason.Text = reason;
        });
    }

    public override void Hide()
    {
        if (!HasNoPanel) AudioManager.instance.tutorialClick.Play();
        if (mIsLaidOut && mPanel.Active)
        {
            // The panel now fades out. Hide the rest of this tutorial
            // step at once, because it would block the page until then.
            OnHidden();
            foreach (var child in Node.Children) child.SetActive(child == mPanel);
            mAnimator.SetBool(AnimationHashes.RunOutroAnim, true);
        }
        else
            base.Hide();
        UIManager.instance.currentScreen?.UpdateTutorialLocks();
    }

    /// <summary>
    /// Hides the step when the page under it closes. When the page
    /// opens again, the step is only shown if it is still due.
    /// </summary>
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

    protected override void Layout(UIBuilder ui)
    {
        toggleGroup = ui.Node.Add<ToggleGroup>();
        ui.Row(row => dialogBoxButtons = row.AddMany<TutorialOptionButton>(Max), 8, hasFullHeightChildren: true).Fill();
    }

    public void Setup(List<TutorialOptionData> inOptions, IReadOnlyList<string> texts,
        Action<TutorialOptionData> onOptionChosen)
    {
        SetActive(inOptions.Count > 1);
        if (inOptions.Count == 1) onOptionChosen(inOptions[0]);
        for (var i = 0; i < dialogBoxButtons.Length; i++)
        {
            dialogBoxButtons[i].SetActive(i < inOptions.Count);
            if (i < inOptions.Count) dialogBoxButtons[i].Setup(inOptions[i], texts[i], onOptionChosen);
        }
    }

    public void SetInteractable(bool inInteractable)
    {
        foreach (var button in dialogBoxButtons) button.toggle.Interactable = inInteractable;
    }
}
