/*
 * Checks whole pages: their look, texts, requests and behaviour after a refresh, a resize or a
 * change of settings. Several tests loop over page types and collect their faults as text, so that
 * one failure names the pages concerned instead of stopping at the first. The others open a
 * certain page after preparing game state through shared objects such as Game.instance and
 * Services.Current. That state must be set before the page is opened or refreshed, because this is
 * when the page reads it. A shifted clock or a static flag is put back by the test that changed
 * it.
 */
using System.Numerics;
using Career;
using Engine;

namespace Tests.Interface;

public class PageTests : InterfaceTest
{
    [Theory]
    [InlineData("English", true)]
    [InlineData("German", false)]
    [InlineData("Russian", true)]
    public void Every_page_is_complete_and_legible_and_shows_true_values(string language, bool isFactoryBusy)
    {
        // The base class has already started an interface in English, so that one is stopped
        // before another starts in the tested language. The base class disposes Run once more at
        // the end of the test.
        Run.Dispose();
        SampleHeadquarters.HasWorkingStaff = isFactoryBusy;
        using var run = new StandaloneUserInterface(language: language);
        // When the test ends, the base class searches LogLines for warnings, so the messages of
        // this interface must get there too.
        Log.Received += LogLines.Add;
        // ToArray runs the lazy query here, while the flag still has the tested value.
        var pageFaults = PageThumbnailSheet.Open(run).SelectMany(page => page.Faults).ToArray();
        // The flag is static and outlives this test. It is reset before the assertion, so that a
        // failing assertion doesn't leave it set for later tests.
        SampleHeadquarters.HasWorkingStaff = false;
        Assert.Empty(pageFaults);
    }

    [Fact]
    public void A_page_that_requests_data_when_it_opens_becomes_visible_together_with_the_data()
    {
        // OpenScreen would wait until the change is complete and could miss the moment at which
        // the page is current but still hidden.
        Manager.ChangeScreen(UIScreenType.LeaderboardScreen);
        Assert.True(RunUntil(() => Manager.currentScreen is LeaderboardScreen));
        Assert.True(Run.World.IsDisplayFrozen);
        Assert.True(RunUntil(() => !Run.World.IsDisplayFrozen));
        // No call to the backend may still be open in the frame in which the display is released.
        Assert.Equal(0, Services.Current.BackendCallTracker.Open);
    }

    [Fact]
    public void A_page_that_only_leads_to_another_one_is_not_visible_while_that_one_loads()
    {
        // Without an active tournament, the event page passes the player on to the store page,
        // where the wait below ends.
        Game.instance.tournamentManager.SetupTournamentData(new() { Active = false });
        var (wasPageOpen, wasPageVisible) = (false, false);
        Manager.ChangeScreen(UIScreenType.MastersEventScreen);
        // The condition also records what it sees whenever it is evaluated. Without wasPageOpen,
        // the test would pass even if the event page had been skipped and so could not have been
        // visible.
        Assert.True(RunUntil(() =>
        {
            var isOpen = Manager.currentScreen is MastersEventScreen;
            wasPageOpen = wasPageOpen || isOpen;
            wasPageVisible = wasPageVisible || (isOpen && !Run.World.IsDisplayFrozen);
            return Manager.currentScreen is MastersStoreScreen;
        }));
        Assert.Equal((true, false), (wasPageOpen, wasPageVisible));
        // The display must not stay frozen once the store page has loaded.
        Assert.True(RunUntil(() => !Run.World.IsDisplayFrozen));
    }

    [Fact]
    public void The_switches_of_the_settings_show_and_change_what_earlier_versions_stored()
    {
        OpenScreen(UIScreenType.PreferencesScreen);
        var page = (PreferencesScreen)Manager.currentScreen!;
        // The names are written out here, so a renamed key in the game makes this test fail
        // instead of silently losing the players' stored choices.
        var switches = new (Toggle Toggle, string StoredName, bool IsOnByDefault)[]
        {
            (page.musicToggle, "MusicPreference", true), (page.sfxToggle, "SfxPreference", true),
            (page.autoManageERSToggle, "AutoManageERSPreference", false),
            (page.autoOpenRadioMessagesToggle, "AutoOpenRadioMessagesPreference", false),
            (page.devHqNotificationsToggle, "HQNotificationsEnabled", true),
            (page.sponsorNotificationsToggle, "SponsorNotificationsEnabled", true),
            (page.tournamentNotificationsToggle, "TournamentNotificationsEnabled", true),
        };
        Assert.All(switches, setting => Assert.Equal(setting.IsOnByDefault, setting.Toggle.On));

        // The opposite of the default is stored, "1" for on and "0" for off. A switch that ignores
        // the stored text would keep its default and be noticed: music is on by default, gets "0"
        // and must be off after the refresh.
        foreach (var setting in switches)
            Engine.Preferences.SetText(setting.StoredName, setting.IsOnByDefault ? "0" : "1");
        page.Refresh();
        Assert.All(switches, setting => Assert.Equal(!setting.IsOnByDefault, setting.Toggle.On));

        // This checks the other direction. The store still holds the opposite values, so a switch
        // that changes without saving fails the comparison.
        foreach (var setting in switches) setting.Toggle.On = setting.IsOnByDefault;
        Assert.All(switches,
            setting => Assert.Equal(setting.IsOnByDefault ? "1" : "0",
                Engine.Preferences.GetText(setting.StoredName)));
    }

    /// <summary>
    /// A page may be refreshed at any time, even at the moment when everything that it shows has expired.
    /// </summary>
    [Fact]
    public void Refreshing_a_page_sends_no_requests_opens_no_dialogs_and_changes_to_no_other_page()
    {
        var faults = new List<string>();
        foreach (var page in UIScenes.PageTypes)
        {
            Run.Open($"{page}");
            // The shift comes after opening, so the page was built with valid data and meets the
            // expired data in Refresh.
            Services.Current.Clock.ShiftTime(TimeSpan.FromDays(8));
            // The manager reacts to the new time before the counting starts. Requests or dialogs
            // that it causes are therefore not blamed on the page.
            Game.instance.tournamentManager.Update();
            var requests = new List<object>();
            var open = Dialogs.openDialogs.Count;
            // The subscription surrounds a single call and no frame runs in between, so the
            // requests in the list were sent during Refresh itself.
            FaultyBackend.Current.RequestSent += requests.Add;
            Manager.currentScreen!.Refresh();
            // Two delegates for the same method of the same list are equal, so this removes the
            // one that was added above.
            FaultyBackend.Current.RequestSent -= requests.Add;
            // The entry can consist of the page's name alone. In that case no request was sent,
            // but a dialog was opened or closed or the screen changed.
            if (requests.Count > 0 || Dialogs.openDialogs.Count != open || Manager.currentScreen.screenType != page
                || Manager.isChangingScreen)
                faults.Add($"{page} {string.Join(", ", requests)}");
            // Without this the shifts would add up, and the second page would be opened eight days
            // late and refreshed sixteen days late.
            Services.Current.Clock.ShiftTime(TimeSpan.FromDays(-8));
        }
        Assert.Equal("", string.Join('\n', faults));
    }

    [Fact]
    public void A_resized_page_looks_the_same_as_one_that_was_opened_at_the_new_size()
    {
        var faults = new List<string>();
        foreach (var page in UIScenes.PageTypes)
        {
            // The page starts at 16:9 and is then widened to about 21:9, so the proportions change
            // as well as the size. The size must be set back for each page, because the previous
            // round ended with the large one.
            Run.World.Resize(1280, 720);
            Run.Open($"{page}");
            Run.World.Resize(2560, 1080);
            var labelPositionsAfterResize = GetLabelPositions();
            Run.Open($"{page}");
            var labelPositionsAfterReopening = GetLabelPositions();
            // Labels are matched by path and text, and a distance of up to 4 is tolerated. A label
            // that occurs in only one of the lists is skipped. If nothing has moved, Find returns
            // a default tuple whose Path is null, which the pattern rejects. At most one label is
            // reported per page.
            if (labelPositionsAfterResize.Find(place => labelPositionsAfterReopening.Exists(other =>
                    other.Path == place.Path && other.Text == place.Text && Vector2.Distance(other.At, place.At) > 4))
                is { Path: not null } movedLabel)
                faults.Add($"{movedLabel} {labelPositionsAfterReopening.Find(other => other.Path == movedLabel.Path)}");
        }
        Assert.Equal("", string.Join('\n', faults));

        // Runs two seconds first, so that a page that has just been opened or resized can settle.
        // The Text in a result joins the texts of the active labels below the label's parent, not
        // just its own.
        List<(string Path, string Text, Vector2 At)> GetLabelPositions()
        {
            RunSeconds(2);
            // A countdown's changing digits move the labels beside it, so
            // labels are only compared if the texts beside them are the same.
            return
            [
                .. Manager.currentScreen!.Node.GetAllBelow<Label>(shouldIncludeInactive: false)
                    .Where(label => Run.World.IsMiddleVisible(label.Node))
                    .Select(label => (ScreenContentReader.GetPath(label.Node),
                        string.Join(' ',
                            label.Node.Parent!.GetAllBelow<Label>(shouldIncludeInactive: false)
                                .Select(neighbour => neighbour.Text)),
                        label.Node.Rect.ScreenPosition))
            ];
        }
    }

    /// <summary>
    /// The test below finds this property by its name and runs once per entry, so a new gallery
    /// page is tested without a change here.
    /// </summary>
    public static TheoryData<string> GalleryPageNames => [.. ComponentGallery.PageNames];

    [Theory]
    [MemberData(nameof(GalleryPageNames))]
    public void Every_page_of_the_component_gallery_opens(string name)
    {
        Run.Open(name);
        // A gallery page is a root node with the page's name. If there is none, First throws,
        // which fails the test as well.
        Assert.NotEmpty(SceneLoader.LoadedScenes.SelectMany(scene => scene.Roots).First(root => root.Name == name)
            .GetAllBelow<Label>(shouldIncludeInactive: false));
    }

    [Fact]
    public void Nothing_on_a_page_flickers_when_the_page_is_refreshed()
    {
        foreach (var type in UIScenes.PageTypes)
        {
            Run.Open($"{type}");
            Dialogs.HideAll(true);
            CheckFlicker();
        }
        // The loop above has shown the pages in the state that the sample data gives them. From
        // here on, the driver page is checked in two states that need preparation: a driver
        // without a team who has a cooldown of three races, and an own driver whose contract has
        // run out and who refuses another.
        var driver = Game.instance.inventoryManager.Drivers.Find(card => card.team == null)!;
        Game.instance.userDataManager.UpdateDriverCooldownList([
            new DriverCooldownData { DriverID = driver.itemId, RacesRemaining = 3 }
        ]);
        DriverDetailsScreen.OpenWithDriver(driver);
        CheckFlicker();
        driver = Game.instance.player.team.driver1!;
        driver.state.ContractRaceCount = 0;
        driver.state.IsWillingToRenewContract = false;
        DriverDetailsScreen.OpenWithDriver(driver);
        CheckFlicker();

        // The page gets a second to finish opening, so that its entry isn't taken for flickering.
        // Null means that no blinking control was found.
        void CheckFlicker()
        {
            RunSeconds(1);
            Assert.Null(GameInvariants.FindBlinkingControl(Manager.currentScreen!));
        }
    }

    /// <summary>
    /// A refreshed page must show the same texts as one that was just opened, even if everything on it has expired.
    /// </summary>
    [Fact]
    public void A_refreshed_page_shows_the_same_texts_as_a_page_that_was_just_opened()
    {
        // The sign changes before each use, so the first page gets -3, the second +3 and so on.
        // Every page is thus refreshed with values that differ from those it was opened with, and
        // the skills don't drift away over the loop.
        var (game, careerValueIncrement) = (Game.instance, 3);
        foreach (var type in new[]
            {
                UIScreenType.CarDetailsScreen, UIScreenType.ComparisonScreen, UIScreenType.ContractNegotiationScreen,
                UIScreenType.DriverDetailsScreen, UIScreenType.DriverScreen, UIScreenType.EngineerApplicationsScreen,
                UIScreenType.EngineSelectionScreen, UIScreenType.EngineUpgradeScreen, UIScreenType.HireStaffScreen,
                UIScreenType.HQScreen, UIScreenType.LeadEngineerDetailsScreen, UIScreenType.MyTeamScreen,
                UIScreenType.PartDesignSelectionScreen, UIScreenType.PlayerScreen, UIScreenType.ReplaceStaffScreen,
                UIScreenType.ScoutingScreen, UIScreenType.SponsorsScreen, UIScreenType.StoreScreen,
            })
        {
            Run.Open($"{type}");
            var page = Manager.currentScreen!;
            ChangeAllCareerValues(careerValueIncrement = -careerValueIncrement);
            page.Refresh();
            // Both counts are taken three seconds after a refresh, so that running animations
            // don't make them differ.
            RunSeconds(3);
            var refreshedTexts = GameInvariants.CountTextsAndControls(page);
            // The same page is left and entered again with unchanged values. A difference in the
            // texts is therefore something that the refresh alone did not update.
            page.OnExit();
            page.OnEnter();
            page.Refresh();
            RunSeconds(3);
            Assert.Equal(refreshedTexts, GameInvariants.CountTextsAndControls(page));
        }

        // Some values move by the increment, others are set to one of two values. With -3 and +3,
        // engine levels and remaining contract races become 0 or 6, the headquarters level 1 or 7,
        // and the money 497 or 503.
        void ChangeAllCareerValues(int by)
        {
            foreach (var driver in game.inventoryManager.Drivers)
            {
                driver.state.Stats = [.. driver.state.Stats.Select(skill => skill + by)];
                driver.SetXP(driver.XP + 100 * by);
                driver.state.Patience = by > 0 ? 1 : 4;
                driver.state.ContractRaceCount = 3 + by;
            }
            foreach (var engine in game.inventoryManager.Engines) engine.perfLevel = 3 + by;
            foreach (var part in game.partsManager.carParts.Car1) part.performance += by;
            game.partsManager.partsData.PartBuilder[0].Level = 4 + by;
            game.headquarters.data!.HQLevel = 4 + by;
            game.headquarters.data.Engineer!.performance += by;
            game.userDataManager.sponsorData.state = by > 0 ? SponsorState.Choosing : SponsorState.Locked;
            game.financeManager.SetMoney(500 + by, false);
            game.player.team.RefreshTraits();
        }
    }

    [Fact]
    public void The_key_for_the_developers_console_does_not_cover_a_page_with_an_empty_one()
    {
        OpenScreen(UIScreenType.HomeScreen);
        Run.World.TapKey(Engine.Key.KeypadMultiply);
        Assert.False(SceneLoader.First<UIButtonConsole>()!.consoleArea.Active);
    }

    [Fact]
    public void Without_a_download_page_the_update_dialog_has_no_update_button()
    {
        Run.Open(nameof(UpdateClientDialogBox));
        Assert.False(UIManager.instance.dialogBoxManager.GetDialog<UpdateClientDialogBox>()!.updateNowButton.Node
            .IsSelfActive);
    }

    [Fact]
    public void A_script_that_clicks_a_disabled_button_reports_it_at_once()
    {
        var folder = Directory.CreateTempSubdirectory("film");
        var scriptPath = Path.Combine(folder.FullName, "closed.film");
        File.WriteAllText(scriptPath, "open LanguageSelectDialogBox\nclick languageLeftButton\nuntil \"Français\"");
        // Single demands exactly one message, so the script's last step must not add another after
        // the refused click.
        Assert.Contains("closed", Assert.Single(new ClickScriptRunner(Run, folder.FullName).Play(scriptPath)));
        folder.Delete(recursive: true);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Only_the_host_of_a_room_can_change_the_gap_between_cars_to_that_of_his_tier_and_back(bool isHost)
    {
        const float initialGap = 0.25f;
        var lobby = PlayWithFriends.instance.lobbyManager;
        lobby.dataManager.SyncLobbyOptions(new() { performanceNormalized = initialGap });
        MultiplayerClient.instance.data.SetPlayfabPlayerID("own");
        // The player in the first slot counts as the host. With "friend" there, the own player is
        // a guest, and his choices must leave the gap at 0.25.
        lobby.groupManager.GetSlots_Real()[0]
            .Update(new() { playfabID = isHost ? "own" : "friend", status = VLTShared.GroupSlotStatus.Player });
        var tierGap = LobbyTexts.SecondsLostPerLapBySlowestCar;

        Save(page => page.carsMatchHostTierToggle.On = true);
        // While the cars match the host's tier, the option holds the tier's gap itself. With a
        // custom gap, it holds the gap divided by performanceMaxRange, which is why the second
        // expectation below differs although the gap is the same.
        Assert.Equal(isHost ? tierGap : initialGap, lobby.GetLobbyOptions().performanceNormalized);
        Save(page => page.customCarPerformanceGapToggle.On = true);
        Assert.Equal(isHost ? tierGap / VLTShared.PWFLobbyOptions.performanceMaxRange : initialGap,
            lobby.GetLobbyOptions().performanceNormalized, 0.001f);

        // Opens the page anew for each choice, so the second choice starts from the options that
        // the first one has saved.
        void Save(Action<PlayWithFriendsTrackSetupScreen> choose)
        {
            OpenScreen(UIScreenType.PlayWithFriendsTrackSetupScreen);
            var page = (PlayWithFriendsTrackSetupScreen)Manager.currentScreen!;
            choose(page);
            page.OnContinueButton();
            RunSeconds(2);
        }
    }

    [Fact]
    public void The_gap_that_a_host_can_choose_between_cars_starts_at_that_of_his_tier()
    {
        // With performanceEnabled off, the 1.5 is the gap itself and not a share of the range. The
        // custom setting must take it over unchanged when it is switched on.
        PlayWithFriends.instance.lobbyManager.dataManager.SyncLobbyOptions(new()
            { performanceEnabled = false, performanceNormalized = 1.5f });
        OpenScreen(UIScreenType.PlayWithFriendsTrackSetupScreen);
        var page = (PlayWithFriendsTrackSetupScreen)Manager.currentScreen!;
        page.customCarPerformanceGapToggle.On = true;
        Assert.Contains("1.5", page.carPerformanceGapLabel.Text);
    }
}
