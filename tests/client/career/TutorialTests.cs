using Backend;
using Career;
using Engine;
using VLTShared;

namespace Tests;

/// <summary>The tutorial, from the choice of the first car to free play.</summary>
public sealed class TutorialTests : IDisposable
{
    private static readonly List<TutorialStepData> TutorialSteps = TutorialStepData.ReadAll(ContentFolder.Root);

    private readonly string _profileFolder = Directory.CreateTempSubdirectory("undercut-first-").FullName;

    public void Dispose() => Directory.Delete(_profileFolder, recursive: true);

    /// <summary>
    /// Stores in the account that the player has reached a checkpoint of the tutorial, and the championship
    /// that belongs to it. The next start of the game continues behind this step.
    /// </summary>
    private static void StoreCheckpoint(int stepId, Action<ServerFunctionCall>? changeAccount = null) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            account =>
            {
                account.Player.Set(PlayerDataKeys.CHECKPOINT_DATA_KEY, stepId);
                var isTutorialChampionshipOver = TutorialSteps.FindIndex(step => step.Id == stepId)
                    > TutorialSteps.FindIndex(step =>
                        step.Actions.Contains(OnCompleteAction.PromoteFromTutorialChampionship));
                account.CareerProgress.Championship = isTutorialChampionshipOver
                    ? account.Content.Series(0)!.Championships[0]
                    : ChampionshipData.TutorialChampionshipID;
                changeAccount?.Invoke(account);
            });

    /// <summary>Starts the game with a career that has reached a checkpoint of the tutorial.</summary>
    private StartedGame StartBehindCheckpoint(int stepId, Action<ServerFunctionCall> changeAccount)
    {
        using (var first = new StartedGame(_profileFolder, new() { StartsWithTutorial = true }))
        {
            first.World.RunUntil(() => Game.IsActive() && UIManager.instance is
                { isChangingScreen: false, currentScreen: TutorialChooseCarScreen }, 900);
            StoreCheckpoint(stepId, changeAccount);
        }
        return new(_profileFolder, new() { StartsWithTutorial = true });
    }

    [Fact]
    public void Every_tutorial_step_has_an_existing_page_existing_controls_and_a_short_text()
    {
        var faults = new List<string>();
        var textRows = TextSheets.Read(Path.Combine(ContentFolder.Root, "texts")).Rows.ToLookup(row => row.Name);
        foreach (var step in TutorialSteps)
        {
            if (!Enum.IsDefined(typeof(UIScreenType), step.Screen)) AddFault($"there is no page {step.Screen}");
            foreach (var path in new[] { step.Control, step.Highlight }.Where(path => path.Length > 0))
                if (TutorialControlFinder.FindErrorInPath(path) is { } fault)
                    AddFault(fault);
            foreach (var text in step.OptionTexts.Concat(step.optionData.Select(option => option.nextBodyId))
                .Append(step.Header).Append(step.Body).Where(text => text.Length > 0))
                if (!textRows[text].Any())
                    AddFault($"there is no text {text}");
                else if (textRows[text].First().Translations.Any(translation => translation.Split(' ').Length > 20))
                    AddFault($"{text} is too long to read in a race");

            // The game stores a checkpoint before it carries out the step's actions. If it were
            // closed in between, the tutorial would go on after this step, and the actions would
            // never happen. So a step with a checkpoint mustn't start a race, for example.
            if (step.isCheckpoint && step.Actions.Any(action => action is OnCompleteAction.GoToRace1
                or OnCompleteAction.GoToRace2 or OnCompleteAction.GoToRace3
                or OnCompleteAction.EndTutorialSession or OnCompleteAction.OpenDilemma
                or OnCompleteAction.PromoteFromTutorialChampionship))
                AddFault("keeps what has not happened yet");
            if (step.Actions.Contains(OnCompleteAction.ChangeScreen)
                && !Enum.IsDefined(typeof(UIScreenType),
                    Enum.TryParse<UIScreenType>(step.ChangeTo, out var next) ? next : -2))
                AddFault("leads nowhere");

            void AddFault(string fault) => faults.Add($"{step.Id} {step.Label}: {fault}");
        }

        foreach (var hint in TutorialTooltipData.ReadAll(ContentFolder.Root))
            if (TutorialControlFinder.FindErrorInPath(hint.Control) != null || !textRows[hint.Text].Any())
                faults.Add($"the hint {hint.Id} at {hint.Control}");
        foreach (var tip in TutorialTipData.ReadAll(ContentFolder.Root))
            if (!Enum.IsDefined(typeof(UIScreenType), tip.Screen) || !textRows[tip.Text].Any())
                faults.Add($"the advice {tip.Id} on {tip.Screen}");

        // After a restart, the tutorial continues after the last checkpoint. The game then shows the home screen
        // or the page before the first race, so the step after a checkpoint must belong to one of these two pages.
        foreach (var (step, nextStep) in TutorialSteps.Zip(TutorialSteps.Skip(1)))
            if (step.isCheckpoint && nextStep.Screen is not ("HomeScreen" or "CircuitOverviewScreen"))
                faults.Add($"{nextStep.Id} {nextStep.Label}: no start leads to {nextStep.Screen}");
        // The step in which the player chooses his car mustn't complete
        // by itself, because the game would then choose for him.
        if (TutorialSteps.FindLast(step => step.Screen == nameof(TutorialChooseCarScreen))
            is not { Completion: UITutorialStep.CompletionMethod.PartBuildFinished, isCheckpoint: true })
            faults.Add("the car is not chosen by the player");
        Assert.Empty(faults);
        Assert.Equal(TutorialSteps.Count, TutorialSteps.Select(step => step.Id).Distinct().Count());
    }

    [Fact]
    public void After_each_checkpoint_a_restarted_tutorial_continues_within_five_seconds()
    {
        var faults = new List<string>();
        foreach (var step in TutorialSteps.Where(step => step.isCheckpoint).Prepend(null))
        {
            using var game = new StartedGame(_profileFolder, new() { StartsWithTutorial = true });
            var isResumed = game.World.RunUntil(CanContinue, 30 * 30);
            if (!isResumed || Clock.Time > 5)
                faults.Add($"behind {step?.Id} {step?.Label}: {StartedGame.ScreenName} after {Clock.Time:0.0} s");

            var index = step == null ? 0 : TutorialSteps.IndexOf(step) + 1;
            if (TutorialSteps.Skip(index).FirstOrDefault(row => row.isCheckpoint) is not { } next) break;
            StoreCheckpoint(next.Id);
        }
        Assert.Empty(faults);

        // Whether the player can go on: a tutorial text or a question
        // is on screen, or he can use the whole home screen.
        static bool CanContinue() => Game.IsActive() && UIManager.instance is
                { isChangingScreen: false, isScreenFadeActive: false } ui
            && (Game.instance.tutorialManager.currentTutorial is { isOn: true }
                || ui.dialogBoxManager?.GetDialog<DilemmaDialogBox>()?.IsActive() == true
                || (ui.currentScreen is HomeScreen && !Game.instance.tutorialManager.isRingFenceMode));
    }

    /// <summary>
    /// The game was closed after the player had answered the tutorial's question, but before his progress was stored.
    /// </summary>
    [Fact]
    public void A_tutorial_question_that_was_already_answered_does_not_block_the_next_start()
    {
        const int homeReturnStepId = 320200485, secondRaceStartStepId = 40;
        using var game = StartBehindCheckpoint(homeReturnStepId, account => account.Dilemmas.HadFirst = true);
        Assert.True(game.World.RunUntil(() => Game.IsActive()
                && Game.instance.tutorialManager.currentTutorial is { isOn: true, ID: secondRaceStartStepId }, 900),
            StartedGame.ScreenName);
    }

    /// <summary>
    /// The game was closed after the player had levelled up the department. He still has to build the part.
    /// </summary>
    [Fact]
    public void A_player_who_closes_the_game_before_building_his_first_part_is_asked_again_to_build_it()
    {
        const int toDoListStep = 48, firstCarPartHintStep = -111537291, workshopStep = 51, buildCarPartStep = 53;
        using var game = StartBehindCheckpoint(toDoListStep, account =>
        {
            account.Parts.PartBuilder[0].Level = 1;
            account.Player.Statistics.Add("Races", 1);
            account.Player.Set(PlayerDataKeys.DEVELOPER_GIFTS, [DeveloperGift.CurrentGiftId]);
        });
        var shownSteps = new List<int>();
        game.World.RunUntil(() =>
        {
            if (!Game.IsActive()
                || Game.instance.tutorialManager.currentTutorial is not UITutorialStep { isOn: true } step)
                return false;
            if (shownSteps.LastOrDefault() != step.ID) shownSteps.Add(step.ID);
            if (step.ID != buildCarPartStep && step.buttonMask.Node.Active)
                game.World.Click(step.buttonMask.fakeButton);
            return step.ID == buildCarPartStep;
        }, 1_500);
        Assert.Equal([firstCarPartHintStep, workshopStep, buildCarPartStep], shownSteps);
        Assert.True(DriverContracts.IsSigningFirstDriver);

        // The Escape key leads back from page to page, as it does without the tutorial.
        foreach (var page in new[] { nameof(CarScreen), nameof(HomeScreen) })
        {
            game.World.RunFrames(30);
            game.World.TapKey(Key.Escape);
            Assert.True(
                game.World.RunUntil(() => StartedGame.ScreenName == page && !UIManager.instance.isChangingScreen, 300),
                StartedGame.ScreenName);
        }
        game.World.RunFrames(120);
        UIManager.instance.ChangeScreen(UIScreenType.PartDesignSelectionScreen);
        game.World.RunFrames(120);
        Assert.False(Game.instance.tutorialManager.tutorialHolder!.AnyFullScreenTutorialActive());
    }

    /// <summary>
    /// The tutorial only asks the player to build a part if he has levelled up the
    /// department, because the part would otherwise be no better than his own.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_tutorial_asks_for_a_new_part_only_if_the_department_was_levelled_up(bool levels)
    {
        const int toDoListStep = 48, buildCarPartStep = 53;
        using var game = StartBehindCheckpoint(toDoListStep, account =>
        {
            account.Player.Statistics.Add("Races", 1);
            account.Player.Set(PlayerDataKeys.DEVELOPER_GIFTS, [DeveloperGift.CurrentGiftId]);
        });
        UpgradePartDepartmentDialogBox? dialog = null;
        Assert.True(game.World.RunUntil(() =>
        {
            if (Game.IsActive() && Game.instance.tutorialManager.currentTutorial is UITutorialStep { isOn: true } step
                && step.buttonMask.Node.Active)
                game.World.Click(step.buttonMask.fakeButton);
            return (dialog = UIManager.instance.dialogBoxManager?.openDialogs.OfType<UpgradePartDepartmentDialogBox>()
                .FirstOrDefault()) != null;
        }, 1_500), StartedGame.ScreenName);
        game.World.RunFrames(30);
        if (levels)
        {
            game.World.Click(dialog!.purchaseButton.button);
            Assert.True(
                game.World.RunUntil(
                    () => UIManager.instance is { isChangingScreen: false, currentScreen: PartLevelUpScreen }, 300),
                StartedGame.ScreenName);
            game.World.RunFrames(90);
            game.World.TapKey(Key.Escape);
        }
        else
            game.World.TapKey(Key.Escape);
        game.World.RunFrames(90);
        Assert.Equal(levels, Game.instance.tutorialManager.currentTutorial is { isOn: true, ID: buildCarPartStep });
    }

    /// <summary>
    /// The tutorial skips what the player has already done. Otherwise "Somebody wants
    /// to drive for you" would appear long after that driver has joined the team.
    /// </summary>
    [Theory]
    [InlineData(true, 48, 3)]
    [InlineData(false, 49, 8)]
    public void The_tutorial_skips_what_the_player_has_already_done(bool done, int behind, int races)
    {
        const int firstCarPartHintStep = -111537291,
            workshopStep = 51,
            departmentStep = 52,
            buildCarPartStep = 53,
            firstSigningStep = 49;
        using var game = StartBehindCheckpoint(behind, account =>
        {
            account.Player.Statistics.Add("Races", races);
            if (!done) return;
            account.CurrentTeam.Drivers[1].ItemId = NewAccount.Drivers[2];
            account.Parts.Building[0] = new() { Part = new() { level = 1 }, EndTime = long.MaxValue };
        });
        Assert.True(game.World.RunUntil(() => Game.IsActive()
            && Game.instance.tutorialManager.GetNextTutorialData() is { } next
            && next.Id is not (firstCarPartHintStep or workshopStep or departmentStep or buildCarPartStep
                or firstSigningStep)
            && StartedGame.ScreenName == nameof(HomeScreen), 900), StartedGame.ScreenName);
        game.World.RunFrames(90);
        Assert.Null(Game.instance.tutorialManager.currentTutorial);
        Assert.Equal(!done, DriverContracts.IsSigningFirstDriver);
    }

    /// <summary>A team that reaches the second series has saved money, and its factory is new.</summary>
    [Fact]
    public void The_last_step_leads_to_the_factory()
    {
        const int stepBeforeLast = -1627436612;
        using var game = StartBehindCheckpoint(stepBeforeLast, account =>
        {
            var progress = account.CareerProgress;
            progress.Series = 1;
            progress.Championship = progress.ChampInterview = account.Series.Championships[0];
            progress.HasJoinedSeries = true;
            account.Player.Set(PlayerDataKeys.DEVELOPER_GIFTS, [DeveloperGift.CurrentGiftId]);
        });
        Assert.True(game.World.RunUntil(() =>
        {
            UIManager.instance.dialogBoxManager?.HideAll(true);
            if (Game.IsActive() && Game.instance.tutorialManager.currentTutorial is UITutorialStep { isOn: true } step
                && step.buttonMask.Node.Active)
                game.World.Click(step.buttonMask.fakeButton);
            return StartedGame.ScreenName == nameof(HQScreen);
        }, 1_500), StartedGame.ScreenName);
        Assert.False(Game.instance.tutorialManager.tutorialsActive);
    }

    [Theory]
    [InlineData(20, 21, "TyreSelectScreen")]
    [InlineData(26, 30, "DriverScreen")]
    [InlineData(42, 43, "SeriesSelectScreen")]
    public void A_short_outage_only_delays_the_tutorial(int behind, int expectedStep, string then)
    {
        using var game = StartBehindCheckpoint(behind,
            account => account.Driver(account.CurrentTeam.Drivers.First().ItemId).State.XP = 999);
        Assert.True(game.World.RunUntil(() => Step() is { isOn: true } step && step.ID == expectedStep, 900),
            $"the step {expectedStep} does not come");
        FaultyBackend.Break(seconds: 2);
        PressStepButton();
        game.World.RunFrames(60 * 30);
        Assert.NotEqual(true, Step()?.invalidNameContainer.IsSelfActive);
        FaultyBackend.Repair();
        game.World.RunFrames(60);
        PressStepButton();
        Assert.True(game.World.RunUntil(() => StartedGame.ScreenName == then, 3_000),
            $"after the outage there is {StartedGame.ScreenName}");

        static UITutorialStep? Step() =>
            Game.IsActive() ? Game.instance.tutorialManager.currentTutorial as UITutorialStep : null;

        void PressStepButton()
        {
            if (Step() is not { } step) return;
            if (expectedStep == 43) step.teamName.Text = "Tunnel Racing";
            game.World.RunFrames(45);
            game.World.ClickEvenIfCovered(step.gotItButton.Node.Active
                ? step.gotItButton.Node
                : step.buttonMask.fakeButton.Node);
            game.World.RunFrames(5);
        }
    }
}
