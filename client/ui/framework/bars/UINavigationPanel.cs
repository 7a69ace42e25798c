/// <summary>The menu of the game: preferences, the main menu, friends and news.</summary>
public sealed class UINavigationPanel : UIElement
{
    public Label playerName, Team, playFabID;
    public Button[] backingButton;
    public Button preferencesButton, mainMenuButton, facebookButton, twitterButton, debugConsoleButton;
    public Animator animator;
    /// <summary>
    /// Filled once at the end of Layout. The order of the entries decides the order in which they
    /// slide in.
    /// </summary>
    public UINavPanelButton[] allButtons;

    /// <summary>One animation for each visible entry, so that they appear one after the other.</summary>
    private readonly Motion[] animations =
    [
        .. Enumerable.Range(0, 5).Select(static place => Motion.FromFrames(7 + 2 * place, Ease.Linear,
            (node, t) =>
                CommonNodeAnimations.SlideIn.ApplyPose(node, Math.Max(0, t * (7 + 2 * place) - 2 * place) / 7)))
    ];

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Fill();
        ui.Put("Backing", out Button backing).Fill();
        backing.Node.Add<Graphic>().Painter = static (canvas, rect) =>
            canvas.DrawColor(Theme.DialogBackdropColour, SkiaSharp.SKBlendMode.SrcOver);
        backingButton = [backing];
        ui.Column(panel =>
        {
            panel.Heading(out playerName);
            playerName.IsPlainText = true;
            // Teams have the same name as their player, which isn't shown twice.
            panel.Small(out Team).Hidden();
            panel.Space(8);
            preferencesButton = AddMenuButton(panel, Texts.Preferences, "settings", false);
            mainMenuButton = AddMenuButton(panel, Texts.MainMenu, "home", false);
            facebookButton = AddMenuButton(panel, Texts.FriendsPage, "friends", true);
            twitterButton = AddMenuButton(panel, Texts.NewsPage, "news", true);
            debugConsoleButton = AddMenuButton(panel, "Console", "edit", true);
            panel.Space();
            panel.Small(out playFabID, "", TextColour.Faint);
        }, 8).Pad(24).AlongRight(320, 0, 0, 0).On(Surface.Panel).With(out animator);
        animator.DefaultState = "Enter";
        // Has to follow the building of the column, because only entries that exist by now are
        // found.
        allButtons = [.. ui.Node.GetAllBelow<UINavPanelButton>()];
    }

    private static Button AddMenuButton(UIBuilder panel, string text, string icon, bool isOnlyInFrontend)
    {
        panel.Button(out var button, text, icon)
            .With<UINavPanelButton>(entry => entry.onlyOnInFrontend = isOnlyInFrontend);
        return button;
    }

    protected override void OnCreate()
    {
        foreach (var button in backingButton) button.Clicked.AddPermanent(OnBackingButton);
        preferencesButton.Clicked.AddPermanent(OnPreferencesButton);
        mainMenuButton.Clicked.AddPermanent(OnMainMenuButton);
        facebookButton.Clicked.AddPermanent(() => GameWebPages.Open(GameWebPage.Friends));
        twitterButton.Clicked.AddPermanent(() => GameWebPages.Open(GameWebPage.News));
        debugConsoleButton.Clicked.AddPermanent(OnDebugConsoleButton);
        debugConsoleButton.SetActive(false);
        // A press on the backing only starts the closing animation; this call at its end hides the
        // menu. It also comes when the animation is interrupted, so the menu can't stay open half
        // closed.
        animator.At("Close", 1, Close, isCalledWhenInterrupted: true);
        UIManager.OnScreenChange += OnScreenChange;
    }

    protected override void OnRemove()
    {
        // Without this, the event would go on calling a panel that has been removed.
        if (UIManager.InstanceExists) UIManager.OnScreenChange -= OnScreenChange;
    }

    protected override void OnActivate()
    {
        // First pass by the entries' own flag. The lines below then narrow it down for single
        // buttons, so they have to come after it.
        foreach (var button in allButtons) button.SetActive(IsInFrontend || !button.onlyOnInFrontend);
        facebookButton.SetActive(IsInFrontend && GameWebPages.Exists(GameWebPage.Friends));
        twitterButton.SetActive(IsInFrontend && GameWebPages.Exists(GameWebPage.News));
        // In the frontend the loop above has just switched this entry on. It must be off again
        // before the visible entries are counted.
        debugConsoleButton.SetActive(false);
        // Only visible entries are counted, so hidden ones leave no gap in the sequence. The
        // motion for place n lasts 7 + 2n frames and holds its first pose for 2n of them: at place
        // 2 it lasts 11, waits for 4 and slides for 7. There are five motions, so a sixth visible
        // entry would need another one.
        foreach (var (place, button) in allButtons.Where(static button => button.Node.IsSelfActive).Index())
            button.Setup(animations[place]);
        var player = MultiplayerClient.instance.data;
        (playerName.Text, playFabID.Text) = (player.mPlayerName, player.mPlayfabPlayerID);
        // IsInFrontend is also false when no game is active, so both are tested before the sounds
        // of the cars are stopped.
        if (Game.IsActive() && !IsInFrontend)
        {
            AudioManager.instance.ambienceCars.Stop();
            AudioManager.instance.driveBy.Stop();
        }
        AudioManager.instance.screenTransition.Play();
    }

    public void OnBackingButton() => animator.SetTrigger("Close");
    public void Close() => Node.SetActive(false);
    public void OnScreenChange() => Node.SetActive(false);
    public void OnSaveButton() => Close();
    public void LoadCurrentSlot() => Close();
    public void OnLoadButton() { }

    public void OnPreferencesButton()
    {
        Close();
        UIManager.instance.ChangeScreen(UIScreenType.PreferencesScreen);
    }

    public void OnMainMenuButton()
    {
        // The menu is gone before the question is answered, so a player who declines is back on
        // the page and not in the menu.
        Close();
        GenericConfirmationDialogBox.Confirm(Texts.MainMenu, Texts.MainMenuInfo, Texts.Confirm,
            static () =>
            {
                // If the player is in the menus already, only open the home
                // screen, so that he keeps his place in the queue for a race.
                if (IsInFrontend)
                    UIManager.instance.navigationBars.frontendTopBar.OnHomeButton();
                else
                    MultiplayerManager.GoToFrontend();
            });
    }

    /// <summary>
    /// Game.instance is only read once the game is known to be active. Without a game the result is
    /// false, which hides the entries meant for the frontend.
    /// </summary>
    private static bool IsInFrontend => Game.IsActive() && Game.instance.stateManager.IsInState(EGameState.Frontend);

    public void OnDebugConsoleButton() => SceneLoader.First<UIButtonConsole>()?.Toggle();

    public static void AddTrigger(Button button, Action action) => button.Clicked.Add(action);
}

/// <summary>A button in the menu. Some are hidden during a race.</summary>
public sealed class UINavPanelButton : Component
{
    /// <summary>
    /// An entry that doesn't set this is hidden outside the frontend.
    /// </summary>
    public bool onlyOnInFrontend = true;

    public void Setup(Motion controller)
    {
        // Called each time the menu opens. The animator may exist already, and the entry may have
        // another place than last time, so its motion is set and started anew.
        var animator = Node.GetOrAdd<Animator>().Add("Enter", controller);
        animator.DefaultState = "Enter";
        animator.Play("Enter");
    }
}

/// <summary>A toggle that opens a page, and is on while that page is open.</summary>
public sealed class NavigationButton : Component
{
    /// <summary>
    /// Has to be the exact name of a UIScreenType, as Enum.Parse throws for an unknown one. If
    /// empty, the toggle opens nothing.
    /// </summary>
    public string goToScreen = "";
    public EGameState[] useInGameStates = [];
    private Toggle? mToggle;

    protected override void OnCreate()
    {
        mToggle = Get<Toggle>();
        UIManager.OnScreenChange += OnScreenChange;
    }

    protected override void OnRemove()
    {
        if (UIManager.InstanceExists) UIManager.OnScreenChange -= OnScreenChange;
    }

    /// <summary>
    /// Any is false for an empty array, so that case is tested by itself: no states listed means
    /// that all are allowed.
    /// </summary>
    public bool CanBeUsedNow() =>
        useInGameStates.Length == 0 || useInGameStates.Any(Game.instance.stateManager.IsInState);

    protected override void OnActivate()
    {
        // Paired with the removal in OnDeactivate, so that repeated activations don't add up
        // listeners.
        if (Game.IsActive() && CanBeUsedNow()) mToggle?.Changed.Add(OnToggle);
        OnScreenChange();
    }

    protected override void OnDeactivate() => mToggle?.Changed.Remove(OnToggle);

    public void OnScreenChange()
    {
        if (mToggle != null) mToggle.On = UIManager.instance.currentScreenName == goToScreen;
    }

    public void OnToggle(bool on)
    {
        // Switching off must not open a page, since the toggle also goes off when another page
        // opens. The state is tested again because it may have changed since activation.
        if (on && Game.IsActive() && CanBeUsedNow() && goToScreen.Length > 0)
            UIManager.instance.ChangeScreen(Enum.Parse<UIScreenType>(goToScreen));
    }
}
