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
    public void Every_page_is_complete_and_its_texts_fit_stand_out_and_are_true(string language, bool isBusy)
    {
        Run.Dispose();
        SampleFactory.IsBusy = isBusy;
        using var run = new InterfaceRun(language: language);
        Log.Received += Lines.Add;
        var complaints = ContactSheet.Open(run).SelectMany(page => page.Complaints).ToArray();
        SampleFactory.IsBusy = false;
        Assert.Empty(complaints);
    }

    [Fact]
    public void A_page_that_asks_as_it_opens_is_seen_with_the_answer()
    {
        Manager.ChangeScreen(UIScreenType.LeaderboardScreen);
        Assert.True(RunUntil(() => Manager.currentScreen is LeaderboardScreen));
        Assert.True(Run.World.IsPictureHeld);
        Assert.True(RunUntil(() => !Run.World.IsPictureHeld));
        Assert.Equal(0, Services.Current.BackendCalls.Open);
    }

    [Fact]
    public void A_page_that_only_leads_on_is_not_seen_while_the_next_one_loads()
    {
        Game.instance.tournamentManager.SetupTournamentData(new() { Active = false });
        var (was, seen) = (false, false);
        Manager.ChangeScreen(UIScreenType.MastersEventScreen);
        Assert.True(RunUntil(() =>
        {
            var isThere = Manager.currentScreen is MastersEventScreen;
            (was, seen) = (was || isThere, seen || isThere && !Run.World.IsPictureHeld);
            return Manager.currentScreen is MastersStoreScreen;
        }));
        Assert.Equal((true, false), (was, seen));
        Assert.True(RunUntil(() => !Run.World.IsPictureHeld));
    }

    /// <summary>A page may be refreshed at any time, even at the moment when everything that it shows has expired.</summary>
    [Fact]
    public void A_page_that_is_drawn_anew_asks_nothing_opens_nothing_and_leads_nowhere()
    {
        var faults = new List<string>();
        foreach (var page in UIScenes.Pages)
        {
            Run.Open($"{page}");
            Services.Current.Clock.Move(TimeSpan.FromDays(8));
            Game.instance.tournamentManager.Update();
            var (asked, open) = (new List<object>(), Dialogs.openDialogs.Count);
            FaultyBackend.Current.Asked += asked.Add;
            Manager.currentScreen!.Refresh();
            FaultyBackend.Current.Asked -= asked.Add;
            if (asked.Count > 0 || Dialogs.openDialogs.Count != open || Manager.currentScreen.screenType != page || Manager.isChangingScreen) faults.Add($"{page} {string.Join(", ", asked)}");
            Services.Current.Clock.Move(TimeSpan.FromDays(-8));
        }
        Assert.Equal("", string.Join('\n', faults));
    }

    [Fact]
    public void A_page_keeps_up_with_its_window()
    {
        var faults = new List<string>();
        foreach (var page in UIScenes.Pages)
        {
            Run.World.Resize(1280, 720);
            Run.Open($"{page}");
            Run.World.Resize(2560, 1080);
            var changed = Places();
            Run.Open($"{page}");
            var opened = Places();
            if (changed.Find(place => opened.Exists(other => other.Path == place.Path && other.Text == place.Text && Vector2.Distance(other.At, place.At) > 4)) is { Path: not null } moved)
                faults.Add($"{moved} {opened.Find(other => other.Path == moved.Path)}");
        }
        Assert.Equal("", string.Join('\n', faults));

        List<(string Path, string Text, Vector2 At)> Places()
        {
            RunSeconds(2);
            // A countdown's changing digits move the labels beside it, so labels are only compared if the texts beside them are the same.
            return [.. Manager.currentScreen!.Node.Below<Label>(alsoInactive: false).Where(label => Run.World.IsInSight(label.Node))
                .Select(label => (ScreenInspector.PathOf(label.Node), string.Join(' ', label.Node.Parent!.Below<Label>(alsoInactive: false).Select(beside => beside.Text)), label.Node.Rect.ScreenPosition))];
        }
    }

    public static TheoryData<string> GalleryPages => [.. Gallery.Names];

    [Theory]
    [MemberData(nameof(GalleryPages))]
    public void Every_page_of_the_gallery_opens(string name)
    {
        Run.Open(name);
        Assert.NotEmpty(Scenes.Loaded.SelectMany(scene => scene.Roots).First(root => root.Name == name).Below<Label>(alsoInactive: false));
    }

    [Fact]
    public void Nothing_on_a_page_is_gone_for_a_moment_when_it_is_drawn_anew()
    {
        foreach (var type in UIScenes.Pages)
        {
            Run.Open($"{type}");
            Dialogs.HideAll(true);
            Stays();
        }
        var driver = Game.instance.inventoryManager.Drivers.Find(card => card.parentTeam == null)!;
        Game.instance.userDataManager.UpdateDriverCooldownList([new DriverCooldownData { DriverID = driver.itemId, RacesRemaining = 3 }]);
        DriverDetailsScreen.OpenWithDriver(driver);
        Stays();
        driver = Game.instance.player.team.driver1!;
        (driver.state.ContractRaceCount, driver.state.Renew) = (0, false);
        DriverDetailsScreen.OpenWithDriver(driver);
        Stays();

        void Stays()
        {
            RunSeconds(1);
            Assert.Null(Invariants.Blinks(Manager.currentScreen!));
        }
    }

    /// <summary>A refreshed page must show the same texts as one that was just opened, even if everything on it has expired.</summary>
    [Fact]
    public void A_page_that_is_drawn_anew_tells_all_that_whoever_comes_in_would_read()
    {
        var (game, more) = (Game.instance, 3);
        foreach (var type in new[]
        {
            UIScreenType.CarDetailsScreen, UIScreenType.ComparisonScreen, UIScreenType.ContractNegotiationScreen, UIScreenType.DriverDetailsScreen, UIScreenType.DriverScreen, UIScreenType.EngineerApplicationsScreen,
            UIScreenType.EngineSelectionScreen, UIScreenType.EngineUpgradeScreen, UIScreenType.HireStaffScreen, UIScreenType.HQScreen, UIScreenType.LeadEngineerDetailsScreen, UIScreenType.MyTeamScreen,
            UIScreenType.PartDesignSelectionScreen, UIScreenType.PlayerScreen, UIScreenType.ReplaceStaffScreen, UIScreenType.ScoutingScreen, UIScreenType.SponsorsScreen, UIScreenType.StoreScreen,
        })
        {
            Run.Open($"{type}");
            var page = Manager.currentScreen!;
            Change(more = -more);
            page.Refresh();
            RunSeconds(3);
            var told = Invariants.Look(page);
            page.OnExit();
            page.OnEnter();
            page.Refresh();
            RunSeconds(3);
            Assert.Equal(told, Invariants.Look(page));
        }

        void Change(int by)
        {
            foreach (var driver in game.inventoryManager.Drivers)
            {
                driver.state.Stats = [.. driver.state.Stats.Select(skill => skill + by)];
                driver.SetXP(driver.XP + 100 * by);
                (driver.state.Patience, driver.state.ContractRaceCount) = (by > 0 ? 1 : 4, 3 + by);
            }
            foreach (var engine in game.inventoryManager.Engines) engine.perfLevel = 3 + by;
            foreach (var part in game.partsManager.carParts.Car1) part.performance += by;
            (game.partsManager.partsData.PartBuilder[0].Level, game.headquarters.data!.HQLevel) = (4 + by, 4 + by);
            game.headquarters.data.Engineer!.performance += by;
            game.userDataManager.sponsorData.state = by > 0 ? SponsorState.Choosing : SponsorState.Locked;
            game.financeManager.SetMoney(500 + by, false);
            game.player.team.RefreshTraits();
        }
    }

    [Fact]
    public void Nobody_is_sent_to_an_update_without_a_page()
    {
        Run.Open(nameof(UpdateClientDialogBox));
        Assert.False(UIManager.instance.dialogBoxManager.GetDialog<UpdateClientDialogBox>()!.updateNowButton.Node.ActiveSelf);
    }

    [Fact]
    public void A_film_says_at_once_that_a_button_is_closed()
    {
        var folder = Directory.CreateTempSubdirectory("film");
        var script = Path.Combine(folder.FullName, "closed.film");
        File.WriteAllText(script, "open LanguageSelectDialogBox\nclick languageLeftButton\nuntil \"Français\"");
        Assert.Contains("closed", Assert.Single(new Film(Run, folder.FullName).Play(script)));
        folder.Delete(recursive: true);
    }
}
