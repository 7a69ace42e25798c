/*
 * Follows a BootAppState while the game starts, and passes the player's choice of login to it.
 * OnEnter remembers the state it finds; OnFrame compares that with the present state, calls
 * OnStateLeft and OnStateEntered after a change, and then updates the bar, the loading text and
 * the download. The login buttons share mState and are disabled before the boot state is called;
 * an error, a cancellation or a new request for a choice enables them again. UIDownloadProgress
 * only displays the numbers that ShowDownloadProgress hands it.
 */
using System.Globalization;
using static BootAppState;

/// <summary>Shows the progress while the game starts, and asks how to log in if there is more than one way.</summary>
public class LoginScreen : UIScreen
{
    /// <summary>What the player has answered on the first page.</summary>
    public enum State { None, NewGame, Continue }

    private const float barTimerUpdateIntervalSec = .25f, loadingTextChangeIntervalSec = 2;

    private static readonly string[] loadingTextIds =
    [
        Texts.Loading1, Texts.Loading2, Texts.Loading3, Texts.Loading4, Texts.Loading5, Texts.Loading6, Texts.Loading7,
        Texts.Loading8
    ];

    public Label titleText, progressLabel, playFabIDText;
    public Node titleObject, loginBox, loginAccountBox, loginTypeBox, playfabIDContainer;
    public UIDownloadProgress downloadProgressBar;
    public Button newPlayerButton,
        continuePlayerButton,
        signInWithFacebook,
        signInWithApple,
        continueOnDeviceButton,
        backButton;
    public ValueBar progressBar;

    /// <summary>
    /// The value that the bar shows, before SetProgress limits it. It runs after the target in
    /// mLastProgressValue, but OnStateEntered can also animate it directly.
    /// </summary>
    private readonly AnimatedFloat progressFloat = new();
    /// <summary>
    /// The loading texts that haven't been used since the page was entered, in random order. They
    /// are taken from the front.
    /// </summary>
    private readonly List<string> mAvailableTextIDS = [];
    /// <summary>
    /// Is null while the page is closed or if the app wasn't active on entering; OnFrame then
    /// leaves the page as it is.
    /// </summary>
    private BootAppState? mBootState;
    private PlayfabState mPreviousState;
    /// <summary>
    /// Reveals a restart that ends in the same playfabState as before, which a comparison of the
    /// states alone would miss.
    /// </summary>
    private int mPreviousStartCount;
    /// <summary>
    /// Decides whether a sign-in may create a career (NewGame) or must find an existing one. None
    /// is treated like Continue.
    /// </summary>
    private State mState;
    private string currentLocID = "";
    /// <summary>
    /// The first timer counts down to the next target of the bar, the second counts up to the next
    /// loading text. mLastProgressValue is the target, not what is shown, and
    /// mInitialProgressBarValue is the least that the bar shows.
    /// </summary>
    private float mUpdateBarTimer = .5f, mChangeLoadingTextTimer, mLastProgressValue, mInitialProgressBarValue;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false, showBackButton = false, showContinueButton = false };
        page.Ui.Put<GameTitleGraphic>("Title", out _).Fill();
        page.Ui.Column(box =>
        {
            box.Column(buttonsColumn =>
            {
                buttonsColumn.MainButton(out newPlayerButton, Texts.NewPlayer);
                buttonsColumn.Button(out continuePlayerButton, Texts.ReturningPlayer);
            }).GetNode(out loginAccountBox);
            box.Column(buttonsColumn =>
            {
                buttonsColumn.MainButton(out continueOnDeviceButton, Texts.OnThisMachine);
                buttonsColumn.Button(out signInWithFacebook, Texts.WithFriendsAccount);
                buttonsColumn.Button(out signInWithApple, Texts.WithDeviceAccount);
                buttonsColumn.OutlinedButton(out backButton, Texts.Back, "back");
            }).GetNode(out loginTypeBox);
        }).Centre(340, 180, 0, 110).GetNode(out loginBox);

        page.ProgressBar(out titleText, out progressBar);
        titleObject = titleText.Node;
        page.PercentLabel(out progressLabel);
        page.Ui.Add(out downloadProgressBar).AlongBottom(23, 96, 24, 160);
        page.Ui.Row(row =>
        {
            row.Small(Texts.PlayerNumber, TextColour.Faint);
            row.Small(out playFabIDText, "", TextColour.Faint);
        }, 8).BottomLeft(24, 44, 480, 20).GetNode(out playfabIDContainer);
    });

    public override void OnStart()
    {
        base.OnStart();
        newPlayerButton.Clicked.Add(OnNewGame);
        continuePlayerButton.Clicked.Add(OnContinueGame);
        signInWithFacebook.Clicked.Add(OnFacebookButton);
        signInWithApple.Clicked.Add(OnSignInWithAppleButton);
        continueOnDeviceButton.Clicked.Add(OnDeviceIdButton);
        backButton.Clicked.Add(OnBackClicked);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        mAvailableTextIDS.Clear();
        mAvailableTextIDS.AddRange(loadingTextIds);
        GameUtility.ShuffleList(mAvailableTextIDS);
        mState = State.None;
        mBootState = App.IsActive() ? App.instance.stateManager.GetState<BootAppState>() : null;
        mPreviousState = mBootState?.playfabState ?? PlayfabState.None;
        mPreviousStartCount = mBootState?.StartCount ?? 0;

        downloadProgressBar.Node.SetActive(false);
        // Forced, because mLastProgressValue still holds the target of an earlier visit, which may
        // be .9 or more and would block the first text.
        TrySetRandomLoadingText(true);
        // If the boot state is already waiting for a choice, OnFrame sees no change and doesn't
        // call OnStateEntered. The login box must therefore be opened here.
        var isChoosingLogin = mPreviousState == PlayfabState.LoginPlayerChoice;
        loginBox.SetActive(isChoosingLogin);
        SetInteractable(isChoosingLogin);
        ShowFirstPage();
        titleObject.SetActive(false);
        // Compares by the order of the enum's members, so a state inserted or moved there can
        // change when the player's number is visible.
        playfabIDContainer.SetActive(mPreviousState > PlayfabState.ConnectToPlayFab);
        playFabIDText.Text = MultiplayerClient.instance.data.mPlayfabPlayerID;

        // After a restart of the game, this bar continues where the loading page's bar has stopped.
        var manager = UIManager.instance;
        mInitialProgressBarValue = manager.previousScreenName == nameof(TitleLoadingScreen)
            ? manager.GetScreen<TitleLoadingScreen>()?.progressBar.Value ?? 0
            : 0;
        mUpdateBarTimer = barTimerUpdateIntervalSec;
        mChangeLoadingTextTimer = 0;
        // Starts with a random target between 0 and the real progress. At a progress of .6, for
        // example, the bar runs from 0 to some value up to .6 within a quarter of a second.
        mLastProgressValue = RandomUtility.GetRandom(0, mBootState?.loadingProgress01 ?? 0);
        progressFloat.SetValue(0, mLastProgressValue, AnimatedFloat.Animation.Animate, 0, barTimerUpdateIntervalSec,
            EasingUtility.Easing.InOutQuad);
        signInWithApple.Node.SetActive(false);
        signInWithFacebook.Label.SetLocalisedText(SignInMethod.Current.Name);
        // Runs one update at once, so that the bar, the title and the download match the boot
        // state as soon as the page is entered.
        OnFrame();
    }

    public override void OnExit()
    {
        base.OnExit();
        // Stops the work in OnFrame and lets go of the boot state until OnEnter fetches it again.
        mBootState = null;
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mBootState is not { } bootState) return;
        // This page stays open during a restart. Wait until the dialogs
        // are loaded again, because the buttons need them.
        if (UIManager.instance.isReady
            && (bootState.playfabState != mPreviousState || bootState.StartCount != mPreviousStartCount))
        {
            // Leaving must come before entering. After a restart both can be LoginPlayerChoice:
            // the box is then hidden by the first call, and shown again with working buttons by
            // the second.
            OnStateLeft(mPreviousState);
            OnStateEntered(bootState.playfabState);
            mPreviousState = bootState.playfabState;
            mPreviousStartCount = bootState.StartCount;
        }
        // Fills the bar as soon as the game moves on to another page, even if the animation hasn't
        // got that far. A bar at .1 or below is left alone, so one that has just begun doesn't
        // jump to the end.
        if (progressFloat.value > .1f && UIManager.instance.isChangingScreen)
        {
            progressFloat.SetValueNoAnimation(1);
            progressFloat.SetState(AnimatedFloat.State.Idle);
        }
        UpdateTarget(bootState.loadingProgress01);
        progressFloat.Update();
        SetProgress(progressFloat.value);

        mChangeLoadingTextTimer += Clock.Delta;
        if (mChangeLoadingTextTimer >= loadingTextChangeIntervalSec)
        {
            TrySetRandomLoadingText(false);
            mChangeLoadingTextTimer = 0;
        }
        // The download bar and the title exclude each other, and the title also gives way to the
        // login box.
        var isDownloading = ShowDownloadProgress(bootState);
        titleObject.SetActive(!isDownloading && !loginBox.IsSelfActive);
        downloadProgressBar.Node.SetActive(isDownloading);
    }

    /// <summary>
    /// Moves the progress bar a little ahead of the real progress,
    /// so that it never seems to stop. It only fills at the end.
    /// </summary>
    private void UpdateTarget(float done)
    {
        mUpdateBarTimer -= Clock.Delta;
        // Below a target of .8, a new target is set every quarter of a second. From .8 on, this
        // runs in every frame, so that the bar follows the real progress closely.
        if (mUpdateBarTimer > 0 && mLastProgressValue < .8f) return;
        mUpdateBarTimer = barTimerUpdateIntervalSec;
        // Below .8 the target lies .1 ahead: .5 gives .6, and .75 gives .85. From .8 on it is the
        // real progress, but no less than the last target: after .85, a progress of .82 keeps .85,
        // so the bar doesn't run backwards.
        mLastProgressValue = done < .8f ? Math.Clamp(done + .1f, 0, .9f) : Math.Max(done, mLastProgressValue);
        if (mLastProgressValue < .8f)
        {
            progressFloat.SetValue(mLastProgressValue, AnimatedFloat.Animation.Animate, 0, barTimerUpdateIntervalSec,
                EasingUtility.Easing.InOutQuad);
            return;
        }
        // Ends the running animation first, so that it can't go on changing the value that is set
        // directly afterwards.
        progressFloat.FinishAnimation();
        progressFloat.SetValue(mLastProgressValue, AnimatedFloat.Animation.DontAnimate);
    }

    private void ShowFirstPage()
    {
        // Asks for a new or an existing career if the sign-in method needs its token only for the
        // first login, or if the preference isn't stored yet. Otherwise the ways to log in appear
        // at once, without Back, because there is no earlier page; mState then stays None unless
        // it was set before.
        var shouldAskForAccount =
            SignInMethod.Current.IsTokenOnlyForFirstLogin || !Preferences.Has(SHOW_LOGIN_BUTTONS_KEY);
        loginAccountBox.SetActive(shouldAskForAccount);
        loginTypeBox.SetActive(!shouldAskForAccount);
        backButton.Node.SetActive(shouldAskForAccount);
    }

    private void OnStateEntered(PlayfabState inState)
    {
        switch (inState)
        {
            // Is also reached after a restart. The buttons may still be disabled from the previous
            // choice, so they are enabled here.
            case PlayfabState.LoginPlayerChoice:
                loginBox.SetActive(true);
                ShowFirstPage();
                SetInteractable(true);
                break;
            // Moves the bar a quarter further within 1 to 3 seconds, for example from .4 to .65.
            // The sum may exceed 1, because SetProgress cuts it off there.
            case PlayfabState.ConnectToPlayFab:
                AnimateProgress(progressFloat.value + .25f, 1, 3);
                break;
            case PlayfabState.VerifyClientVersion:
                AnimateProgress(progressFloat.value + .25f, 3, 5);
                break;
            // Nothing is left to wait for in these states, so the bar runs to the end within .5 to
            // 1.5 seconds.
            case PlayfabState.CheckReconnect or PlayfabState.Finished_Frontend or PlayfabState.Finished_InRace
                or PlayfabState.Finished_PreTutorial:
                AnimateProgress(1, .5f, 1.5f);
                break;
        }

        void AnimateProgress(float value, float minSeconds, float maxSeconds) => progressFloat.SetValue(value,
            AnimatedFloat.Animation.Animate, 0, RandomUtility.GetRandom(minSeconds, maxSeconds),
            EasingUtility.Easing.InOutQuad);
    }

    private void OnStateLeft(PlayfabState inState)
    {
        if (inState == PlayfabState.LoginPlayerChoice) loginBox.SetActive(false);
        if (inState != PlayfabState.ConnectToPlayFab) return;
        // The player's number can have changed while connecting, so it is read again afterwards.
        // Without login data, its row stays hidden.
        playfabIDContainer.SetActive(App.instance.playfabAccountManager.TryGetPlayfabLoginData() != null);
        playFabIDText.Text = MultiplayerClient.instance.data.mPlayfabPlayerID;
    }

    private void SetProgress(float inValue01)
    {
        // Keeps the bar from falling below the point where the loading page stopped: with a start
        // of .35, a value of .1 still shows 35%. The start must not exceed 1, or Clamp throws.
        var value = Math.Clamp(inValue01, mInitialProgressBarValue, 1);
        progressBar.Value = value;
        // Rounds to whole percents with at least two digits, so .07 becomes "07%". The invariant
        // culture keeps the digits the same in all regions.
        progressLabel.Text = string.Create(CultureInfo.InvariantCulture, $"{MathF.Round(value * 100):00}%");
    }

    /// <summary>Shows how much of the newer content has been downloaded; false if there is no download.</summary>
    private bool ShowDownloadProgress(BootAppState bootState)
    {
        if (bootState.assetBundlesState != AssetBundlesState.Downloading
            || AssetBundleManager.instance.state != AssetBundleManager.State.ReadyToDownload)
            return false;
        // Despite its name, done is a share from 0 to 1, while total is a size in bytes; Setup
        // takes them in the opposite order.
        AssetBundleManager.instance.GetDownloadProgress(out var total, out var done);
        if (total == 0) return false;
        downloadProgressBar.Setup(done, total);
        return true;
    }

    /// <summary>Shows another loading text, unless all have been shown or loading is almost complete.</summary>
    private void TrySetRandomLoadingText(bool inForce)
    {
        // Uses up one text per call. When the list is empty, the last text stays until the page is
        // entered again.
        if (mAvailableTextIDS.Count == 0 || (!inForce && mLastProgressValue >= .9f)) return;
        var next = mAvailableTextIDS[0];
        mAvailableTextIDS.RemoveAt(0);
        // currentLocID outlives a visit, so after a new shuffle the first text can be the one
        // already on show. It is then used up without a change, and the next one follows at the
        // next interval.
        if (next == currentLocID) return;
        currentLocID = next;
        titleText.SetLocalisedText(next);
    }

    // ---- The choice of a login ----

    private void SetInteractable(bool inInteractable)
    {
        foreach (var button in new[]
            {
                newPlayerButton, continuePlayerButton, signInWithFacebook, signInWithApple, continueOnDeviceButton,
                backButton
            })
            button.Interactable = inInteractable;
    }

    private void EnableButtons() => SetInteractable(true);
    private void OnNewGame() => ChooseLoginType(State.NewGame);
    private void OnContinueGame() => ChooseLoginType(State.Continue);

    private void ChooseLoginType(State state)
    {
        // Must be set before the handlers below are called, because OnFacebookButton reads it to
        // choose between creating a career and finding one.
        mState = state;
        // With recovery keys, the player needn't choose how to log in: a new career
        // begins on this machine at once, and an existing career asks for its key.
        if (SignInMethod.Current.IsTokenOnlyForFirstLogin)
        {
            if (state == State.NewGame)
                OnDeviceIdButton();
            else
                OnFacebookButton();
            return;
        }
        loginAccountBox.SetActive(false);
        loginTypeBox.SetActive(true);
    }

    private void OnBackClicked()
    {
        // Leaves mState as it is; the next answer on the first page replaces it.
        loginAccountBox.SetActive(true);
        loginTypeBox.SetActive(false);
    }

    /// <summary>
    /// Disables the buttons, because only one login can run at a time. Returns the state in which the game starts
    /// up; null if the game has already started, or is just restarting. The buttons work again after the restart.
    /// </summary>
    private BootAppState? DisableButtonsAndGetBootState()
    {
        SetInteractable(false);
        return App.IsActive() && UIManager.instance.isReady
            ? App.instance.stateManager.currentState as BootAppState
            : null;
    }

    /// <summary>
    /// Passes no callbacks, unlike the other two logins. If the boot state asks for a choice again,
    /// OnStateEntered enables the buttons.
    /// </summary>
    private void OnDeviceIdButton() => DisableButtonsAndGetBootState()?.OnPlayerChoiceDevice();

    private void OnFacebookButton()
    {
        if (DisableButtonsAndGetBootState() is not { } bootState) return;
        // Only a new game may create a career. If the first page was skipped, mState is None and
        // the sign-in looks for an existing career.
        if (mState == State.NewGame)
            bootState.OnPlayerChoiceFacebookLoginOrCreate(OnErrorFacebookLogin, OnCancelFacebookLogin);
        else
            bootState.OnPlayerChoiceFacebook(OnErrorFacebookLogin, OnCancelFacebookLogin);
    }

    private void OnSignInWithAppleButton()
    {
        if (DisableButtonsAndGetBootState() is not { } bootState) return;
        if (mState == State.NewGame)
            bootState.OnPlayerChoiceSignInWithAppleLoginOrCreate(OnErrorSignInWithAppleLogin,
                OnCancelSignInWithAppleLogin);
        else
            bootState.OnPlayerChoiceSignInWithApple(OnErrorSignInWithAppleLogin, OnCancelSignInWithAppleLogin);
    }

    private void OnErrorFacebookLogin() => ShowFailure(SignInMethod.Current.FailureText);
    private void OnErrorSignInWithAppleLogin() => ShowFailure(Texts.DeviceSignInFailed);
    /// <summary>
    /// The player cancelled by himself, so he gets the buttons back without a message.
    /// </summary>
    private void OnCancelFacebookLogin() => EnableButtons();
    private void OnCancelSignInWithAppleLogin() => EnableButtons();

    /// <summary>
    /// The buttons stay disabled behind the message, and work again when the player has closed it.
    /// </summary>
    private void ShowFailure(string text) =>
        GenericConfirmationDialogBox.ShowMessage(Texts.SignInFailedTitle, text, Texts.Ok, EnableButtons);
}

/// <summary>A progress bar for the download of newer content.</summary>
public sealed class UIDownloadProgress : UIWidget
{
    public Label titleText, pctComplete, downloadSize;
    public ValueBar progressBar;

    protected override void Layout(UIBuilder ui) => ui.Row(row =>
    {
        row.TextLine(out titleText);
        row.TextLine(out downloadSize);
        row.Bar(out progressBar).Grow();
        row.Value(out pctComplete).Width(56);
    }, 16).Fill();

    /// <summary>
    /// Takes a share from 0 to 1 and a size in bytes. The size is shown in units of a million bytes
    /// with up to two decimals, so 12,345,678 gives 12.35 MB. The percentage is cut off, not
    /// rounded: .999 shows 99%, and 100% appears only at the end.
    /// </summary>
    public void Setup(float inNormalizedProgress, ulong inTotalSize)
    {
        titleText.SetLocalisedText(Texts.Downloading);
        downloadSize.Text = $"{inTotalSize / 1e6:0.##} MB";
        progressBar.Value = inNormalizedProgress;
        pctComplete.Text = $"{(int)(inNormalizedProgress * 100)}%";
    }
}
