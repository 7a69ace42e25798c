/*
 * Checks helpers that the game and its server share or build on: command line options, text and
 * name rules, random numbers, animated values, saved data monitoring, balancing files, VIP
 * rewards, engine modes and image packing. Helpers that need a random source, a race step or a
 * list of profane words take them from Services.Current, so a test sets these before the call it
 * checks. Dates follow the inherited Clock, and logged errors are read from LogLines. The nested
 * Sample classes stand in for saved data and for a player's account.
 */
using System.Numerics;
using Career;
using CVN.Utils;
using Engine;
using VLTShared;

namespace Tests;

public class UtilityTests : GameTestContext
{
    /// <summary>
    /// A quoted local part may hold a space, a bare one may not, and the domain needs a dot. The
    /// address with a final newline is there because $ in a .NET regex would let it through.
    /// </summary>
    [Theory]
    [InlineData("ines@corvane.example", true)]
    [InlineData("i.nes+pit@corvane-racing.co.uk", true)]
    [InlineData("\"box box\"@corvane.example", true)]
    [InlineData(".ines@corvane.example", false)]
    [InlineData("ines..h@corvane.example", false)]
    [InlineData("ines@corvane", false)]
    [InlineData("ines@corvane.example\n", false)]
    [InlineData("two words@corvane.example", false)]
    [InlineData("", false)]
    public void E_mail_addresses_are_recognised_by_their_form(string text, bool isValid) =>
        Assert.Equal(isValid, GameUtility.IsValidEmail(text));

    /// <summary>
    /// The offset of 9999999 days is a valid TimeSpan, but added to the present it passes the last
    /// year that DateTime can hold.
    /// </summary>
    [Theory]
    [InlineData("--clock", "+1w", true)]
    [InlineData("--clock", "+1q", false)]
    [InlineData("--clock", "+9999999d", false)]
    [InlineData("--size", "0x0", false)]
    [InlineData("--laps", "75", false)]
    [InlineData("--public", "192.168.1.7", true)]
    [InlineData("--public", "https://his.machine.example", false)]
    [InlineData("--public", "his.machine.example:7300", false)]
    [InlineData("--public", "my pc", false)]
    [InlineData("--weather", "7", false)]
    public void Options_with_invalid_values_are_refused(string option, string value, bool isAccepted)
    {
        var exception = Record.Exception(() => new CommandLineOptions([option, value]));
        if (isAccepted)
            Assert.Null(exception);
        else
            Assert.Contains(value, Assert.IsType<InvalidDataException>(exception).Message);
        if (value == "+1w")
            Assert.Equal(TimeSpan.FromDays(7), new CommandLineOptions([option, value]).OffsetFromSystemClock);
    }

    /// <summary>Otherwise the game would start and do something else, such as no backup.</summary>
    [Theory]
    [InlineData("--backup file", "--backup only works with --serve.")]
    [InlineData("--serve --backup file", null)]
    [InlineData("--laps 5", "--laps only works with --race.")]
    [InlineData("--race 4 --laps 5", null)]
    [InlineData("--published folder --backend http://127.0.0.1:7300", "--published doesn't work with --backend.")]
    [InlineData("--join --backend http://127.0.0.1:7300", "Use either --join or --backend.")]
    public void An_option_that_would_have_no_effect_is_named(string arguments, string? fault) =>
        Assert.Equal(fault, new CommandLineOptions(arguments.Split(' ')).FindOptionWithoutEffect());

    /// <summary>
    /// The message comes first because params has to be the last parameter. A value attached with =
    /// gets a message of its own, and an empty argument is refused after a plain word as well as
    /// after an option.
    /// </summary>
    [Theory]
    [InlineData("The argument after --profile is empty.", "--profile", "")]
    [InlineData("The argument after ScoutingScreen is empty.", "ScoutingScreen", "")]
    [InlineData("--join= needs a folder.", "--join=")]
    public void Empty_arguments_are_refused(string message, params string[] arguments) =>
        Assert.Equal(message, Assert.Throws<InvalidDataException>(() => new CommandLineOptions(arguments)).Message);

    /// <summary>Otherwise the file that was to be written would be restored, if it exists.</summary>
    [Fact]
    public void A_server_refuses_to_write_one_backup_and_restore_another_at_once() => Assert.Equal(2,
        DedicatedServer.Run(new CommandLineOptions(["--backup", "new", "--restore", "old"]).DedicatedServerOptions));

    [Fact]
    public void Tags_can_be_removed_from_a_text_and_a_text_can_be_split_evenly()
    {
        // A tag is removed as a whole, while a lone < or > stays, because it belongs to no tag.
        Assert.Equal("box now > later", GameUtility.StripLinksFromString("<link=\"a\">box</link> <b>now</b> > later"));
        Assert.Equal("a < b", GameUtility.StripLinksFromString("a < b"));
        Assert.Equal(["one two three", "four five"], GameUtility.EvenlySplitString("one two three four five", 2));
        Assert.Equal(["one", null], GameUtility.EvenlySplitString("one", 2));
    }

    [Fact]
    public void Random_numbers_stay_within_their_limits()
    {
        for (var i = 0; i < 200; i++)
        {
            // Reversed bounds give the second one instead of an exception. In the right order the
            // upper bound of GetRandom is excluded, so 7 never comes out of 3 to 7.
            Assert.Equal(3, RandomUtility.GetRandom(7, 3));
            Assert.Equal(3, RandomUtility.GetRandomInc(7, 3));
            Assert.InRange(RandomUtility.GetRandom(3, 7), 3, 6);
            Assert.InRange(GameUtility.GenerateRating(38), 40, 41);
            // The result must be a multiple of a quarter: 0.75 * 4 = 3, and 3 % 1 = 0.
            Assert.Equal(0, RandomUtility.GetRandomRoundedToStep(0, 1, 4) * 4 % 1);
            Assert.InRange(RandomUtility.GetClampedNormallyDistributed(5, 1, 4, 7), 4, 7);
        }
        int[] list = [1, 2, 3, 4, 5];
        GameUtility.ShuffleList(list);
        // The list starts with index + 1 in each place, so after shuffling every entry must have
        // moved. A shuffle that may leave an entry where it was would fail here now and then.
        Assert.All(list.Index(), entry => Assert.NotEqual(entry.Index + 1, entry.Item));
        Assert.Equal([1, 2, 3], RandomUtility.GenerateShuffledIndexList(1, 3).Order());
    }

    [Fact]
    public void The_same_seed_gives_the_same_random_numbers()
    {
        // Replacing Services.Current restarts the random sequence. The list has to be filled at
        // once, as a lazy query would draw its numbers only after the second call had replaced the
        // services again.
        List<int> GetRandomNumbers()
        {
            Services.Current = new Services(Clock, seed: 99);
            return [.. Enumerable.Range(0, 20).Select(_ => RandomUtility.GetRandom(0, 1000))];
        }

        Assert.Equal(GetRandomNumbers(), GetRandomNumbers());
    }

    [Fact]
    public void An_animated_value_moves_to_its_target_and_stops_there()
    {
        var value = new AnimatedFloat();
        // The move takes one second. Ten steps of 0.05 are half of it, so the linear value stands
        // at 5, and ten more reach the end.
        value.SetValue(10, AnimatedFloat.Animation.Animate, 0, 1, VLTShared.SimEasingUtility.Easing.Linear);
        for (var i = 0; i < 10; i++) Step(0.05f);
        Assert.Equal(5, value.value, 0.01f);
        for (var i = 0; i < 10; i++) Step(0.05f);
        // Compared without tolerance: at the end the value has to be the target itself, not a sum
        // of small steps that comes close to it.
        Assert.Equal((10f, AnimatedFloat.State.Idle), (value.value, value.state));

        // In a race, animated values advance by the race's time step, however long the frame took.
        value.SetValue(0, AnimatedFloat.Animation.Animate);
        // A quarter of the one second takes the value from 10 to 7.5, whereas the frame's 0.05
        // would only take it to 9.5.
        Services.Current.RaceSimulationStepSeconds = 0.25f;
        Step(0.05f);
        Assert.Equal(7.5f, value.value, 0.01f);

        void Step(float seconds)
        {
            // The frame runs first, because Update takes no time argument and has to find the new
            // step.
            World.RunFrame(seconds);
            value.Update();
        }
    }

    [Fact]
    public void Numbers_are_wrapped_averaged_and_rounded()
    {
        Assert.Equal((2, 0, 1), (MathsUtility.Wrap(-1, 0, 2), MathsUtility.Wrap(3, 0, 2), MathsUtility.Wrap(1, 0, 2)));
        // A range without width can't be divided by; a value above it gives 1.
        Assert.Equal(1, MathsUtility.NormaliseValue(5f, 3, 3));
        // With a window of 2 the first vector drops out: (2 + 4) / 2 = 3.
        var average = new MathsUtility.Vector3MovingAverage(2);
        foreach (var x in new[] { 1, 2, 4 }) average.PushVector(new(x, 0, 0));
        Assert.Equal(new Vector3(3, 0, 0), average.GetVector());
        // Sizes go up to a power of two, even when a smaller one is nearer as for 129, but not
        // beyond 4096.
        var (width, height) = (129, 4097);
        GraphicsUtility.CalculateSensibleTextureSize(ref width, ref height);
        Assert.Equal((256, 4096), (width, height));
    }

    /// <summary>
    /// Braces and commas inside a string cause no line break. The second row holds an escaped
    /// backslash right before the closing quote: the two backslashes belong together, so the quote
    /// ends the string and the comma after it starts a new line.
    /// </summary>
    [Theory]
    [InlineData("{\"a\":[1,{\"b\":\"x{,}\"}]}",
        "{\n    \"a\": [\n        1,\n        {\n            \"b\": \"x{,}\"\n        }\n    ]\n}")]
    [InlineData("{\"a\":\"\\\\\",\"b\":1}", "{\n    \"a\": \"\\\\\",\n    \"b\": 1\n}")]
    public void Json_is_indented_except_inside_quotes(string json, string expected) =>
        Assert.Equal(expected, JsonHelper.FormatJson(json));

    [Theory]
    [InlineData("ab ", ProfaneUtility.Result.IncorrectLength)]
    [InlineData("A name of 17 char", ProfaneUtility.Result.IncorrectLength)]
    [InlineData("Turnip Racing", ProfaneUtility.Result.Profane)]
    [InlineData("Corvane", ProfaneUtility.Result.Okay)]
    public void Names_are_checked_for_their_length_and_for_bad_words(string name, ProfaneUtility.Result expected)
    {
        // Replaces the list so that the outcome rests on one known word, which is found in any
        // case and inside a longer name.
        Services.Current.ProfaneWords = ["turnip"];
        Assert.Equal(expected, ProfaneUtility.IsAllowableUserName(name));
    }

    [Theory]
    [InlineData(BackendErrorCode.NameTaken, true)]
    [InlineData(BackendErrorCode.InvalidName, true)]
    [InlineData(BackendErrorCode.NameMixesAlphabets, true)]
    [InlineData(BackendErrorCode.StorageFull, false)]
    [InlineData(BackendErrorCode.SessionExpired, false)]
    public void Only_errors_about_a_name_are_reported_as_a_fault_of_the_name(int code, bool isNameFault) =>
        Assert.Equal(isNameFault, ProfaneUtility.GetRefusalText(new BackendError { Code = code }) != null);

    [Fact]
    public void A_profane_word_is_masked_only_once()
    {
        Services.Current.ProfaneWords = ["pip"];
        Assert.True(ProfaneUtility.IsProfaneName("PIP and pip", out var maskedName));
        // Three symbols replace the three letters of the first match, found although its case
        // differs, and the second match stays readable. The symbols themselves are left open, so
        // the pattern accepts any of the set.
        Assert.Matches("^[%$@#!?&]{3} and pip$", maskedName);
    }

    [Fact]
    public void A_lobby_code_cannot_add_parameters_to_the_link() => Assert.Equal(
        "https://game.example/?joinGroup=AB%26x%3D1&gameVersion=2024.1.0",
        ShareWrapper.CreateLobbyLink("https://game.example/?", "AB&x=1", "2024.1.0"));

    [Fact]
    public void The_save_monitor_logs_which_list_in_the_saved_data_has_changed()
    {
        var save = new SampleSavedData();
        using var monitor = new SaveMonitor(save, "save", TimeSpan.FromDays(1));
        // The count is 1 because the list of drivers is watched once, though two fields lead to
        // it, and UnsavedNumbers is left out as it is not serialized. For the same reason the
        // change to it below must not be logged.
        Assert.Equal(1, monitor.Count);
        save.Team.Drivers.Add("Ines");
        save.UnsavedNumbers.Add(1);
        monitor.LogChangesInWatchedCollections();
        Assert.Equal(["Collection changed at save.Team.Drivers"],
            LogLines.Where(line => line.Level == LogLevel.Error).Select(line => line.Text));
    }

    private sealed class SampleSavedData
    {
        public sealed class SampleTeam
        {
            public List<string> Drivers = [];
        }

        public SampleTeam Team = new();
        public SampleTeam SecondReferenceToTeam;
        [NonSerialized] public List<int> UnsavedNumbers = [];
        /// <summary>
        /// Runs after the field initializers, so Team exists and both fields hold the same object.
        /// </summary>
        public SampleSavedData() => SecondReferenceToTeam = Team;
    }

    [Fact]
    public void Balancing_files_for_weather_and_matchmaking_can_be_read()
    {
        static string Text(string file) => File.ReadAllText(ContentFolder.Path("simulation", file));
        Assert.Equal(6,
            ClimateDesignData.Read(RaceBalancingValues.GetBalancingFile("Climates_DesignData.xml")).ClimateData.Count);
        Assert.NotEmpty(MatchmakingDesignData.Read(Text("Matchmaking_DesignData.json")).DesignData.GameModesWaitTimes);
        // An empty object has to keep the default of the class, 7.
        Assert.Equal(7, JsonHelper.FromJson<WaitTimeValue>("{}").MaxWaitIterations);
        Assert.Equal([4, 5],
            ForcedWeatherDesignData.Read("""[{ "circuitID": 3, "weatherCurves": [4, 5] }]""").data[0].weatherCurves);
    }

    [Fact]
    public void A_VIP_membership_pays_its_reward_once_a_day()
    {
        // A reward belongs to a whole day of the time that is left, not to a calendar day. With
        // 29.5 days left, day 29 is paid, and the next reward comes after 12 hours, when less than
        // 29 days remain. The shift of 13 hours passes that point, and the one of 40 days passes
        // the end of the membership.
        var account = new SampleAccount
            { MembershipItem = new() { ItemId = "viptoken_silver", Expiration = Clock.UtcNow.AddDays(29.5) } };
        var membership = new VIPManager(account);
        membership.LoadTitleData("""{ "s": { "ID": "s", "Type": 2 } }""");
        Assert.True(membership.HasVIPToCollect());
        Assert.Equal(VIPStatus.SilverVIP, membership.GetVIPStatus());

        var outcomes = new List<string>();
        account.RewardToCollect = new() { Success = true, Day = 29 };
        membership.CollectVIP(() => outcomes.Add("paid"), () => outcomes.Add("refused"));
        var next = default(DateTime);
        Assert.False(membership.HasVIPToCollect(ref next));
        Assert.Equal(Clock.UtcNow.AddHours(12), next);

        account.RewardToCollect = null;
        membership.CollectVIP(() => outcomes.Add("paid"), () => outcomes.Add("refused"));
        Assert.Equal(["paid", "refused"], outcomes);

        Clock.ShiftTime(TimeSpan.FromHours(13));
        Assert.True(membership.HasVIPToCollect());
        Clock.ShiftTime(TimeSpan.FromDays(40));
        Assert.False(membership.HasVIPToCollect());
    }

    /// <summary>
    /// Calls back before CollectReward returns, so the test needs no waiting. RewardToCollect
    /// decides the outcome: null leads to onFailure, anything else is handed over as the reply.
    /// </summary>
    private sealed class SampleAccount : IVipMembership
    {
        public MembershipReward? RewardToCollect;
        public ItemInstance? MembershipItem { get; set; }
        public void ApplyRewards(PlayerRewardResult rewards) { }

        public void CollectReward(Action<MembershipReward> onReply, Action onFailure)
        {
            if (RewardToCollect != null)
                onReply(RewardToCollect);
            else
                onFailure();
        }
    }

    /// <summary>
    /// The end of the membership follows the prefix as UTC milliseconds. One minute ahead is still
    /// valid when the tag is read, one minute back has expired. A prefix that doesn't open the tag
    /// is ignored, and so is an unrelated tag such as new.
    /// </summary>
    [Theory]
    [InlineData(60_000, "SILVER_", VIPStatus.SilverVIP)]
    [InlineData(60_000, "GOLD_", VIPStatus.GoldVIP)]
    [InlineData(60_000, "A_SILVER_", VIPStatus.NotVIP)]
    [InlineData(-60_000, "SILVER_", VIPStatus.NotVIP)]
    public void A_players_account_tags_show_whether_he_has_a_silver_or_gold_membership(long ahead, string tag,
        VIPStatus expected) => Assert.Equal(
        expected, VIPManager.GetVIPStatusFromTags(["new", tag + (ServerTime.GetCurrentServerTimeUTCMS() + ahead)]));

    [Fact]
    public void Each_engine_mode_has_rules_texts_a_colour_and_an_icon()
    {
        string[] wordsForLowFuelUse = [Texts.VeryLow, Texts.Low];
        // Count marks the end of the enum and is no mode, so it is left out. The null checks must
        // stay before the lines that use rules and look.
        Assert.All(Enum.GetValues<EngineMode>().Except([EngineMode.Count]), mode =>
        {
            var rules = EngineModeRules.Find(mode);
            var look = EngineModeLook.Find(mode);
            Assert.True(rules != null, "EngineModeRules lacks it.");
            Assert.True(look != null, "EngineModeLook lacks it.");
            Assert.True(IconArt.HasIcon(look.Icon), "Its icon isn't in icons.txt.");
            // Compares both ways: a mode that saves fuel must be described as low or very low, and
            // one that doesn't must not be.
            Assert.True(rules.SavesFuel == wordsForLowFuelUse.Contains(look.FuelBurn),
                "SavesFuel doesn't match its fuel use.");
        });
        Assert.Equal("Count_UnLoc", SimLocalisation.GetEningeModePowerID(EngineMode.Count));
        Assert.Equal("Count_UnLoc", SimLocalisation.GetDrivingStyleID(DrivingStyle.Count));
        Assert.Equal("KRD_Frontend_10002481", SimLocalisation.GetEningeModeCarWearID(EngineMode.Low));
    }

    [Fact]
    public void Descriptions_of_engine_modes_match_their_power_fuel_use_and_wear()
    {
        // The order matters, since the index of a text key is used as its rank.
        string[] descriptionTextKeys = [Texts.None, Texts.VeryLow, Texts.Low, Texts.Medium, Texts.High, Texts.VeryHigh];
        using var _ = new SimContext(seed: 1).Enter();
        // Has to be loaded before the modes are fetched through the static instance.
        new DesignData().LoadGenericDesignData(RaceBalancingValues.GetBalancingFile("GenericDesignData.xml"));
        var modes = DesignData.instance.carPerformance.fuel.engineModes;
        AssertDescriptionsMatchValues(SimLocalisation.GetEningeModePowerID, data => data.performance);
        AssertDescriptionsMatchValues(SimLocalisation.GetEningeModePowerID, data => data.rateLevelEnum);
        AssertDescriptionsMatchValues(SimLocalisation.GetEningeModeFuelBurnID, data => data.fuelBurnRate);
        AssertDescriptionsMatchValues(SimLocalisation.GetEningeModeCarWearID, data => data.redZone);

        void AssertDescriptionsMatchValues(Func<EngineMode, string> getDescriptionTextKey,
            Func<EngineModeData, float> getValue)
        {
            // Sorts the values into steps by the rank of their description and compares
            // neighbouring steps. Modes with the same description may differ, but the largest
            // value of a step must be smaller than the smallest of the next, so an equal value
            // under two descriptions fails.
            var steps = Enumerable.Range(0, (int)EngineMode.Count).Select(mode => (EngineMode)mode)
                .GroupBy(mode => Array.IndexOf(descriptionTextKeys, getDescriptionTextKey(mode)),
                    mode => getValue(modes.GetEngineModeData(mode)!))
                .OrderBy(step => step.Key).ToArray();
            Assert.All(steps.Zip(steps.Skip(1)),
                pair => Assert.True(pair.First.Max() < pair.Second.Min(),
                    $"{getDescriptionTextKey.Method.Name} {descriptionTextKeys[pair.Second.Key]}"));
        }
    }

    [Fact]
    public void Each_packed_image_gets_an_area_of_its_own_and_images_that_are_too_large_are_left_out()
    {
        var atlas = BiTexturePackerNode.CreateTextureNode(1, 1);
        // Width and height are shares of the atlas. The first image lies at 0, 0 and the second to
        // its right at x = 0.25. The third needs the full width and a height of 0.95, but only 0.9
        // is free below the others, so it gets no node and its area keeps a width of 0.
        PackableRectangle first = new(.25, .1, 0), second = new(.25, .1, 1), oversizedImage = new(1, .95, 2);
        Assert.Equal(0, atlas.Insert(first)!.imageIndex);
        Assert.Equal(new AtlasRect(.25, .1, 0, 0), first.atlasRect);
        Assert.Equal(1, atlas.Insert(second)!.imageIndex);
        Assert.Equal(.25, second.atlasRect.x);
        Assert.Null(atlas.Insert(oversizedImage));
        Assert.Equal(0, oversizedImage.atlasRect.width);
    }
}
