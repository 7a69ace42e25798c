/// <summary>The layer of the tutorial's hints over all pages.</summary>
public sealed class TutorialTooltipHolder : Component
{
    public Canvas? canvas;
    /// <summary>
    /// Copied to the canvas once, in OnBegin. This class doesn't apply later changes.
    /// </summary>
    public int screenSortOrder = UIScenes.TutorialLayer;
    private readonly List<TutorialTooltipScreen> mTutorialScreens = [];

    protected override void OnCreate()
    {
        // Without an active game there is no registration and no list of pages. The event below is
        // subscribed to in either case, so OnScreenChange checks again.
        if (Game.IsActive())
        {
            Game.instance.tutorialManager.RegisterTooltipHolder(this);
            CacheTutorialScreens();
        }
        UIManager.OnScreenChange += OnScreenChange;
    }

    protected override void OnRemove()
    {
        if (UIManager.InstanceExists) UIManager.OnScreenChange -= OnScreenChange;
    }

    protected override void OnBegin()
    {
        if (canvas != null) canvas.SortingOrder = screenSortOrder;
    }

    /// <summary>
    /// Rebuilds the lists of pages and their hints from the nodes below this one, so call it again
    /// after adding or removing any. Everything is off afterwards; the current page's hints appear
    /// with the next OnScreenChange.
    /// </summary>
    public void CacheTutorialScreens()
    {
        mTutorialScreens.Clear();
        Node.GetAllBelow(mTutorialScreens);
        foreach (var screen in mTutorialScreens) screen.CacheTutorial();
        TurnOffEverything();
    }

    public void TurnOffEverything()
    {
        foreach (var screen in mTutorialScreens) screen.SetActive(false);
    }

    public void OnScreenChange()
    {
        if (!Game.IsActive()) return;
        // Tells all pages, not just the new one, because each page switches itself off when it
        // isn't the current one.
        foreach (var screen in mTutorialScreens) screen.OnScreenChange();
    }

    /// <summary>
    /// Goes by the page's name, not by what is switched on; null if the current page has no hints.
    /// </summary>
    public TutorialTooltipScreen? GetCurrentScreen() => mTutorialScreens.Find(screen => screen.IsActiveScreen());
}

/// <summary>The hints of one page. Its node has the page's name.</summary>
public sealed class TutorialTooltipScreen : Component
{
    private readonly List<TutorialTooltip> mTooltips = [];

    public void CacheTutorial()
    {
        mTooltips.Clear();
        Node.GetAllBelow(mTooltips);
    }

    public bool IsActiveScreen() => Node.Name == UIManager.instance.currentScreenName;

    public void OnScreenChange()
    {
        SetActive(IsActiveScreen());
        // While a dialog is open, the page is switched on but its hints aren't set up; that waits
        // for the next page change.
        if (!Node.IsSelfActive || UIManager.instance.dialogBoxManager.IsDialogOpen()) return;
        foreach (var tooltip in mTooltips) tooltip.Setup();
    }

    protected override void OnFrame()
    {
        foreach (var tooltip in mTooltips) tooltip.OnUpdate();
    }

    /// <summary>
    /// Returns whether there was an open hint to close. Closing takes the hint out of the Open
    /// state at once, so a second call during the fade returns false.
    /// </summary>
    public bool TryCloseOpenTooltip()
    {
        var open = mTooltips.Find(tooltip => tooltip.IsVisible);
        open?.CloseTutorial();
        return open != null;
    }

    /// <summary>Hides the "?" buttons of all hints on this page, except that of the hint whose text is open.</summary>
    public void HideAllTooltips()
    {
        // For a hint that isn't open, CloseTutorial switches it off without reporting it as read.
        // A hint that is still fading out disappears at once.
        foreach (var tooltip in mTooltips)
            if (!tooltip.IsVisible)
                tooltip.CloseTutorial();
    }
}

/// <summary>
/// A hint that explains a control: a small "?" beside it opens the
/// text. Once the player has read the hint, the "?" doesn't come back.
/// </summary>
public sealed class TutorialTooltip : Tooltip
{
    /// <summary>
    /// Closed shows only the "?", Open also shows the text, and Off covers the fade after closing
    /// and the time after it. Only Setup leads back from Off to Closed.
    /// </summary>
    public enum State { Closed, Open, Off }

    private const float ButtonSize = 30, Width = 340, Height = 96, GapToControl = 14, Fade = .5f, PageMargin = 16;

    public TutorialButton openButton;
    public Node tutorial, background;
    public Button backgroundCloseButton;
    public TutorialMask highlightMask;
    /// <summary>
    /// While the hint is open, this is the opacity of the text and the frame; after closing, that
    /// of the whole hint.
    /// </summary>
    private readonly AnimatedFloat mLerp = new();
    private TutorialTooltipData mTooltipData = new();
    private Label mText = null!;
    private Node? mExplainedControl;
    private State mCurrentState;

    public bool IsVisible => mCurrentState == State.Open;

    /// <summary>
    /// Must run before the parameterless Setup, which looks up the control by this row.
    /// </summary>
    public void Setup(TutorialTooltipData row)
    {
        mTooltipData = row;
        mID = row.Id;
    }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.ClickableBox(out backgroundCloseButton, _ => { }).Fill().GetNode(out background).Hidden();
        ui.Add(out highlightMask).Hidden();
        highlightMask.highlightImage.CatchesTouches = false;
        ui.Box(panel => panel.Text(out mText, "", TextStyles.Text).Fill(16, 12, 16, 12)).On(Surface.Dialog)
            .GetNode(out tutorial).Hidden();
        mText.Wrap = true;
        mText.Vertical = Align.Centre;
        ui.Add(out openButton);
        openButton.button.IsSwitch = true;
        openButton.button.Clicked.AddPermanent(() =>
        {
            if (IsVisible)
                CloseTutorial();
            else
                OpenTutorial();
        });
        backgroundCloseButton.Clicked.AddPermanent(CloseTutorial);
    }

    /// <summary>
    /// Decides anew, at each page change, whether the hint appears. It stays off if its control
    /// can't be found, if the manager refuses it, or if an introduction or tip is open.
    /// </summary>
    public override void Setup()
    {
        mExplainedControl = TutorialControlFinder.FindControl(mTooltipData.Control);
        mCurrentState = State.Closed;
        if (mExplainedControl == null || !Manager.CanShowTooltip(ID) || Manager.IsIntroductionOrTipOpen())
        {
            FinallyTurnOff();
            return;
        }
        base.Setup();
        Show(false);
        openButton.Setup();
        // The hint stays invisible until the next update, which places it beside its control.
        Node.Rect.Opacity = 0;
    }

    private void Show(bool open)
    {
        tutorial.SetActive(open);
        background.SetActive(open);
        highlightMask.SetActive(open);
    }

    public void OpenTutorial()
    {
        // Ignores a press on the button while the hint is fading out, because the state is then
        // Off.
        if (mCurrentState != State.Closed) return;
        mCurrentState = State.Open;
        mText.SetLocalisedText(UITutorialStep.GetTextKeyByConstantName(mTooltipData.Text));
        highlightMask.PointAtNode(mExplainedControl!);
        mLerp.SetValue(0, 1, AnimatedFloat.Animation.Animate, 0, Fade, EasingUtility.Easing.Linear);
        Show(true);
        // The first update only comes later; without this, the text could flash up fully opaque
        // before fading in.
        SetPanelAndHighlightOpacity(0);
        openButton.Open();
        Manager.OnTooltipOpened();
        AudioManager.instance.tutorialClick.Play();
    }

    /// <summary>
    /// Only closing an open hint reports it as read and fades it; OnUpdate switches it off when the
    /// fade ends.
    /// </summary>
    public void CloseTutorial()
    {
        if (mCurrentState == State.Open)
        {
            Manager.OnTooltipSeen(ID);
            mLerp.SetValue(1, 0, AnimatedFloat.Animation.Animate, 0, Fade, EasingUtility.Easing.Linear);
            // Stops the page-wide box from catching presses while the text is still fading.
            background.SetActive(false);
            AudioManager.instance.tutorialClick.Play();
        }
        else
            FinallyTurnOff();
        mCurrentState = State.Off;
    }

    public void FinallyTurnOff() => SetActive(false);

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Node.IsSelfActive) return;
        // A hidden control only makes the hint transparent, so the hint returns with it. Fades
        // pause meanwhile, because mLerp isn't updated.
        if (!mExplainedControl.IsAlive() || !mExplainedControl.Active)
        {
            Node.Rect.Opacity = 0;
            return;
        }
        LayoutAtControl();
        Node.Rect.Opacity = 1;
        if (mCurrentState == State.Closed) return;
        // Real time keeps the fade independent of the game's clock.
        mLerp.Update(isRealTime: true);
        if (mCurrentState == State.Open)
            SetPanelAndHighlightOpacity(mLerp.value);
        else
            Node.Rect.Opacity = mLerp.value;
        if (mCurrentState == State.Off && mLerp.state == AnimatedFloat.State.Idle) FinallyTurnOff();
    }

    /// <summary>
    /// Fades the text and the frame. The "?" button stays visible, because the player also closes the text with it.
    /// </summary>
    private void SetPanelAndHighlightOpacity(float value) =>
        tutorial.Rect.Opacity = highlightMask.Node.Rect.Opacity = value;

    /// <summary>
    /// Places the "?" at the upper right corner of the control. Places
    /// the text below the control, or above it if there is no room below.
    /// </summary>
    private void LayoutAtControl()
    {
        var bounds = Node.Rect.ConvertToLocalArea(mExplainedControl!.Rect);
        var canvas = Node.Rect.Size;
        // The button overlaps the control's corner by 4. On a page 1280 wide, a control ending at
        // 1000 puts it at 996; one ending at 1280 puts it at 1246, which leaves a margin of 4.
        openButton.Node.Rect.PlaceTopLeft(Math.Min(bounds.Right - 4, canvas.X - ButtonSize - 4),
            bounds.Top - ButtonSize + 4, ButtonSize, ButtonSize);
        // Below needs 14 + 96 + 16 = 126. On a page 720 high, a control ending at 593 gets the
        // text below, one ending at 594 above.
        var isBelowControl = bounds.Bottom + GapToControl + Height + PageMargin < canvas.Y;
        // Aligns the right edges, within the margins: a control ending at 200 would give -140, so
        // the text starts at 16. The page must be at least 372 wide, because Math.Clamp throws if
        // its minimum exceeds its maximum.
        tutorial.Rect.PlaceTopLeft(Math.Clamp(bounds.Right - Width, PageMargin, canvas.X - Width - PageMargin),
            isBelowControl ? bounds.Bottom + GapToControl : bounds.Top - GapToControl - Height, Width, Height);
    }
}

/// <summary>The "?" button that opens a hint and closes it again.</summary>
public sealed class TutorialButton : UIElement
{
    private const string OPEN_TEXT = "?", CLOSE_TEXT = "X";

    public Button button;
    public Label buttonText;
    private Graphic mRing = null!, mBackground = null!;
    /// <summary>
    /// The painters below read this when they draw, so a change only shows after Repaint.
    /// </summary>
    private bool mIsTooltipOpen;

    protected override void Layout(UIBuilder ui)
    {
        ui.ClickableBox(out button,
                press => press.Text(out buttonText, OPEN_TEXT, TextStyles.NameSmall, TextColour.Bone, Align.Centre)
                    .Fill())
            .Fill();
        ui.Put("Ring", out mRing).Fill();
        mRing.CatchesTouches = false;
        mRing.Painter = (canvas, rect) =>
            canvas.Outline(rect, mIsTooltipOpen ? Theme.DangerTopColour : Theme.Amber, 2, rect.Width / 2);
        new UIBuilder(button.Node).Put("Field", out mBackground).Fill();
        // The field is added after the label, and would otherwise cover it.
        mBackground.Node.MoveToBack();
        mBackground.CatchesTouches = false;
        mBackground.Painter = (canvas, rect) =>
            canvas.Fill(rect, mIsTooltipOpen ? Theme.DangerBottomColour : Theme.DarkNavy, rect.Width / 2);
    }

    /// <summary>
    /// Brings back the "?". Closing a hint doesn't, so the "X" stays during the fade.
    /// </summary>
    public void Setup() => Show(false);
    public void Open() => Show(true);

    private void Show(bool open)
    {
        mIsTooltipOpen = open;
        buttonText.Text = open ? CLOSE_TEXT : OPEN_TEXT;
        mRing.Repaint();
        mBackground.Repaint();
    }
}

/// <summary>A hint in <c>content/tutorial/Tooltips.json</c>.</summary>
public sealed class TutorialTooltipData
{
    public int Id;

    /// <summary>
    /// The path of the control that the hint explains, see <see cref="TutorialControlFinder"/>,
    /// and the name of the constant in <see cref="Texts"/> for the hint.
    /// </summary>
    public string Control = "", Text = "";

    /// <summary>
    /// The part of the path before the first dot, or the whole path if it has none.
    /// </summary>
    public string Screen => Control.Split('.')[0];

    /// <summary>
    /// The file holds a bare array of rows, unlike Steps.json, whose rows are inside an object.
    /// </summary>
    public static List<TutorialTooltipData> ReadAll(string contentFolder) =>
        Json.ReadFile<List<TutorialTooltipData>>(Path.Combine(contentFolder, "tutorial", "Tooltips.json"));
}
