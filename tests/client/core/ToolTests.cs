/*
 * Covers small tools of the game: text and name checks, start options, random draws, animated
 * values, JSON layout, design data, membership rewards, engine mode labels and picture packing.
 * Some of them work through Services.Current, which supplies the random source, the race step and
 * the profane words, so a test sets these before the call it checks. Time comes from the inherited
 * Clock, which the membership test moves by hand, and log output is read from Lines.
 */
using System.Numerics;
using Career;
using CVN.Utils;
using Engine;
using VLTShared;

namespace Tests;

public class ToolTests : TestRun
{
    /// <summary>
    /// The row with a line break at the end matters because $ in a .NET regex also matches before a
    /// final newline. A space passes inside a quoted local part but not in a bare one.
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
    public void E_mail_addresses_are_told_by_their_shape(string text, bool valid) => Assert.Equal(valid, GameUtility.IsValidEmail(text));

    /// <summary>
    /// 9999999 days fit into a TimeSpan but lead past the year 9999, where DateTime ends. A public
    /// address is a bare host: no scheme, port or space.
    /// </summary>
    [Theory]
    [InlineData("--clock", "+1w", true)]
    [InlineData("--clock", "+1q", false)]
    [InlineData("--clock", "+9999999d", false)]
    [InlineData("--size", "0x0", false)]
    [InlineData("--public", "192.168.1.7", true)]
    [InlineData("--public", "https://his.machine.example", false)]
    [InlineData("--public", "his.machine.example:7300", false)]
    [InlineData("--public", "my pc", false)]
    public void What_an_option_cannot_take_is_refused_at_once(string option, string value, bool isTaken)
    {
        var refusal = Record.Exception(() => new Options([option, value]));
        if (isTaken) Assert.Null(refusal);
        else Assert.Contains(value, Assert.IsType<InvalidDataException>(refusal).Message);
        if (value == "+1w") Assert.Equal(TimeSpan.FromDays(7), new Options([option, value]).ClockAhead);
    }

    [Fact]
    public void Texts_lose_their_tags_and_split_by_words()
    {
        Assert.Equal("box now > later", GameUtility.StripLinksFromString("<link=\"a\">box</link> <b>now</b> > later"));
        Assert.Equal("a < b", GameUtility.StripLinksFromString("a < b"));
        Assert.Equal(["one two three", "four five"], GameUtility.EvenlySplitString("one two three four five", 2));
        // The result has as many parts as asked for; with too few words the rest are null.
        Assert.Equal(["one", null], GameUtility.EvenlySplitString("one", 2));
    }

    [Fact]
    public void Draws_stay_in_their_bounds()
    {
        for (var i = 0; i < 200; i++)
        {
            // With the bounds reversed, the second one is returned. In the usual order GetRandom
            // leaves out the upper bound: 3 to 7 gives 3 to 6.
            Assert.Equal(3, RandomUtility.GetRandom(7, 3));
            Assert.Equal(3, RandomUtility.GetRandomInc(7, 3));
            Assert.InRange(RandomUtility.GetRandom(3, 7), 3, 6);
            Assert.InRange(GameUtility.GenerateRating(38), 40, 41);
            Assert.Equal(0, RandomUtility.GetRandomRoundedToStep(0, 1, 4) * 4 % 1);
            Assert.InRange(RandomUtility.GetClampedNormallyDistributed(5, 1, 4, 7), 4, 7);
        }
        int[] list = [1, 2, 3, 4, 5];
        GameUtility.ShuffleList(list);
        // Each number started at index value - 1, so this demands that no entry keeps its place,
        // which an ordinary shuffle would not ensure.
        Assert.All(list.Index(), entry => Assert.NotEqual(entry.Index + 1, entry.Item));
        Assert.Equal([1, 2, 3], RandomUtility.GenerateShuffledIndexList(1, 3).Order());
    }

    [Fact]
    public void A_seed_repeats_the_draws()
    {
        // Each call installs new Services with the same seed, so both lists start at the same
        // point of the sequence; otherwise the second would go on where the first ended. The list
        // is filled before the method returns.
        List<int> Draws()
        {
            Services.Current = new Services(Clock, seed: 99);
            return [.. Enumerable.Range(0, 20).Select(_ => RandomUtility.GetRandom(0, 1000))];
        }
        Assert.Equal(Draws(), Draws());
    }

    [Fact]
    public void A_value_moves_to_its_target_and_stops_there()
    {
        var value = new AnimatedFloat();
        value.SetValue(10, AnimatedFloat.Animation.Animate, 0, 1, VLTShared.SimEasingUtility.Easing.Linear);
        for (var i = 0; i < 10; i++) Step(0.05f);
        Assert.Equal(5, value.value, 0.01f);
        for (var i = 0; i < 10; i++) Step(0.05f);
        Assert.Equal((10f, AnimatedFloat.State.Idle), (value.value, value.state));

        // In a race, animated values advance by the race's time step, however long the frame took.
        value.SetValue(0, AnimatedFloat.Animation.Animate);
        // One step of 0.25 leads from 10 to 7.5; the frame's 0.05 would lead to 9.5.
        Services.Current.RaceStep = 0.25f;
        Step(0.05f);
        Assert.Equal(7.5f, value.value, 0.01f);

        void Step(float seconds)
        {
            World.Frame(seconds);
            value.Update();
        }
    }

    [Fact]
    public void Numbers_wrap_and_round()
    {
        // Both bounds belong to the range, so 0 to 2 has three values and -1 wraps to 2.
        Assert.Equal((2, 0, 1), (MathsUtility.Wrap(-1, 0, 2), MathsUtility.Wrap(3, 0, 2), MathsUtility.Wrap(1, 0, 2)));
        Assert.Equal(1, MathsUtility.NormaliseValue(5f, 3, 3));
        var average = new MathsUtility.Vector3MovingAverage(2);
        foreach (var x in new[] { 1, 2, 4 }) average.PushVector(new(x, 0, 0));
        Assert.Equal(new Vector3(3, 0, 0), average.GetVector());
        // 129 goes up to the next power of two, while 4097 is held at 4096 instead of growing to
        // 8192.
        var (width, height) = (129, 4097);
        GraphicsUtility.CalculateSensibleTextureSize(ref width, ref height);
        Assert.Equal((256, 4096), (width, height));
    }

    /// <summary>
    /// In the second row the string is one escaped backslash, so the quote after it does close the
    /// string. Looking only at the character before the quote would take it for escaped and leave
    /// the rest on one line.
    /// </summary>
    [Theory]
    [InlineData("{\"a\":[1,{\"b\":\"x{,}\"}]}", "{\n    \"a\": [\n        1,\n        {\n            \"b\": \"x{,}\"\n        }\n    ]\n}")]
    [InlineData("{\"a\":\"\\\\\",\"b\":1}", "{\n    \"a\": \"\\\\\",\n    \"b\": 1\n}")]
    public void Json_is_indented_outside_quotes(string json, string expected) => Assert.Equal(expected, JsonHelper.FormatJson(json));

    [Theory]
    [InlineData("ab ", ProfaneUtility.Result.IncorrectLength)]
    [InlineData("A name of 17 char", ProfaneUtility.Result.IncorrectLength)]
    [InlineData("Turnip Racing", ProfaneUtility.Result.Profane)]
    [InlineData("Corvane", ProfaneUtility.Result.Okay)]
    public void Names_are_checked(string name, ProfaneUtility.Result expected)
    {
        Services.Current.ProfaneWords = ["turnip"];
        Assert.Equal(expected, ProfaneUtility.IsAllowableUserName(name));
    }

    [Theory]
    [InlineData(BackendErrorCode.NameTaken, true)]
    [InlineData(BackendErrorCode.InvalidName, true)]
    [InlineData(BackendErrorCode.StorageFull, false)]
    [InlineData(BackendErrorCode.SessionExpired, false)]
    public void A_name_is_blamed_for_nothing_else_that_went_wrong(int code, bool isToBlame) =>
        Assert.Equal(isToBlame, ProfaneUtility.Refusal(new BackendError { Code = code }) != null);

    [Fact]
    public void A_listed_word_is_masked_once()
    {
        Services.Current.ProfaneWords = ["pip"];
        Assert.True(ProfaneUtility.IsProfaneName("PIP and pip", out var masked));
        // The search ignores case, only the first hit is masked, and it gets one symbol per
        // letter. Inside the brackets of the pattern, $ is an ordinary character.
        Assert.Matches("^[%$@#!?&]{3} and pip$", masked);
    }

    [Fact]
    public void A_lobby_code_cannot_add_to_the_link() => Assert.Equal(
        "https://game.example/?joinGroup=AB%26x%3D1&gameVersion=2024.1.0",
        ShareWrapper.LobbyLink("https://game.example/?", "AB&x=1", "2024.1.0"));

    [Fact]
    public void A_changed_collection_is_reported_with_its_path()
    {
        var save = new SampleSave();
        using var monitor = new SaveMonitor(save, "save", TimeSpan.FromDays(1));
        // Drivers can be reached through both Team and Again but is watched once, and Forgotten is
        // skipped because it is not serialized.
        Assert.Equal(1, monitor.Count);
        save.Team.Drivers.Add("Ines");
        save.Forgotten.Add(1);
        monitor.Check();
        Assert.Equal(["Collection changed at save.Team.Drivers"], Lines.Where(line => line.Level == LogLevel.Error).Select(line => line.Text));
    }

    private sealed class SampleSave
    {
        public sealed class SampleTeam { public List<string> Drivers = []; }
        public SampleTeam Team = new();
        public SampleTeam Again;
        [NonSerialized] public List<int> Forgotten = [];
        public SampleSave() => Again = Team;
    }

    [Fact]
    public void The_simulations_design_data_is_read()
    {
        static string Text(string file) => File.ReadAllText(ContentFolder.Path("simulation", file));
        Assert.Equal(6, ClimateDesignData.Read(SimContent.GetFile("Climates_DesignData.xml")).ClimateData.Count);
        Assert.NotEmpty(MatchmakingDesignData.Read(Text("Matchmaking_DesignData.json")).DesignData.GameModesWaitTimes);
        Assert.Equal(7, JsonHelper.FromJson<WaitTimeValue>("{}").MaxWaitIterations);
        Assert.Equal([4, 5], ForcedWeatherDesignData.Read("""[{ "circuitID": 3, "weatherCurves": [4, 5] }]""").data[0].weatherCurves);
    }

    [Fact]
    public void A_membership_pays_once_a_day()
    {
        // The paid day is the count of whole days left. 29.5 days give day 29, and the next
        // payment is due when the rest falls below 29, in 12 hours. Thirteen hours later 28 whole
        // days are left, so a new day can be collected; 40 days after that the membership has
        // ended.
        var account = new SampleAccount { Token = new() { ItemId = "viptoken_silver", Expiration = Clock.UtcNow.AddDays(29.5) } };
        var membership = new VIPManager(account);
        membership.LoadTitleData("""{ "s": { "ID": "s", "Type": 2 } }""");
        Assert.True(membership.HasVIPToCollect());
        Assert.Equal(VIPStatus.SilverVIP, membership.GetVIPStatus());

        var heard = new List<string>();
        account.Reply = new() { Success = true, Day = 29 };
        membership.CollectVIP(() => heard.Add("paid"), () => heard.Add("refused"));
        var next = default(DateTime);
        Assert.False(membership.HasVIPToCollect(ref next));
        Assert.Equal(Clock.UtcNow.AddHours(12), next);

        account.Reply = null;
        membership.CollectVIP(() => heard.Add("paid"), () => heard.Add("refused"));
        Assert.Equal(["paid", "refused"], heard);

        Clock.Move(TimeSpan.FromHours(13));
        Assert.True(membership.HasVIPToCollect());
        Clock.Move(TimeSpan.FromDays(40));
        Assert.False(membership.HasVIPToCollect());
    }

    /// <summary>
    /// Answers inside the call, so the test can look at the outcome right after CollectVIP. A null
    /// Reply stands for a failed request.
    /// </summary>
    private sealed class SampleAccount : IMembershipAccount
    {
        public MembershipReward? Reply;
        public ItemInstance? Token { get; set; }
        public void ApplyRewards(PlayerRewardResult rewards) { }

        public void CollectReward(Action<MembershipReward> onReply, Action onFailure)
        {
            if (Reply != null) onReply(Reply);
            else onFailure();
        }
    }

    /// <summary>
    /// A tag is the prefix followed by the end of the membership in UTC milliseconds. 60,000 is a
    /// minute, which leaves time between building the tag and checking it. The prefix must open the
    /// tag, so A_SILVER_ counts for nothing.
    /// </summary>
    [Theory]
    [InlineData(60_000, "SILVER_", VIPStatus.SilverVIP)]
    [InlineData(60_000, "GOLD_", VIPStatus.GoldVIP)]
    [InlineData(60_000, "A_SILVER_", VIPStatus.NotVIP)]
    [InlineData(-60_000, "SILVER_", VIPStatus.NotVIP)]
    public void Tags_tell_the_membership_of_others(long ahead, string tag, VIPStatus expected) => Assert.Equal(
        expected, VIPManager.GetVIPStatusFromTags(["new", tag + (ServerTime.GetCurrentServerTimeUTCMS() + ahead)]));

    [Fact]
    public void Modes_and_styles_of_the_race_have_texts()
    {
        foreach (var mode in Enum.GetValues<EngineMode>())
            Assert.True(Localisation.HasID(SimLocalisation.GetEningeModeID(mode)) && Localisation.HasID(SimLocalisation.GetEningeModeDescriptionID(mode)));
        Assert.Equal("Count_UnLoc", SimLocalisation.GetEningeModePowerID(EngineMode.Count));
        Assert.Equal("Count_UnLoc", SimLocalisation.GetDrivingStyleID(DrivingStyle.Count));
        Assert.Equal("KRD_Frontend_10002481", SimLocalisation.GetEningeModeCarWearID(EngineMode.Low));
    }

    [Fact]
    public void Modes_are_as_strong_thirsty_and_hard_on_the_car_as_they_are_called()
    {
        // Ordered from weakest to strongest, since the index of a label serves as its rank.
        string[] grades = [Texts.None, Texts.VeryLow, Texts.Low, Texts.Medium, Texts.High, Texts.VeryHigh];
        using var _ = new SimContext(seed: 1).Enter();
        new DesignData().LoadGenericDesignData(SimContent.GetFile("GenericDesignData.xml"));
        var modes = DesignData.instance.carPerformance.fuel.engineModes;
        Check(SimLocalisation.GetEningeModePowerID, data => data.performance);
        Check(SimLocalisation.GetEningeModePowerID, data => data.rateLevelEnum);
        Check(SimLocalisation.GetEningeModeFuelBurnID, data => data.fuelBurnRate);
        Check(SimLocalisation.GetEningeModeCarWearID, data => data.redZone);

        void Check(Func<EngineMode, string> grade, Func<EngineModeData, float> value)
        {
            // Groups the values of the modes by the rank of their label. The highest value of a
            // group must lie below the lowest of the next: 1 and 2 for Low with 3 for Medium pass,
            // 2 for both fails.
            var steps = Enumerable.Range(0, (int)EngineMode.Count).Select(mode => (EngineMode)mode)
                .GroupBy(mode => Array.IndexOf(grades, grade(mode)), mode => value(modes.GetEngineModeData(mode)!)).OrderBy(step => step.Key).ToArray();
            Assert.All(steps.Zip(steps.Skip(1)), pair => Assert.True(pair.First.Max() < pair.Second.Min(), $"{grade.Method.Name} {grades[pair.Second.Key]}"));
        }
    }

    [Fact]
    public void Each_packed_picture_has_a_place_of_its_own_and_a_large_one_stays_out()
    {
        // Sizes are shares of an atlas of 1 by 1. The first picture takes the corner, and the
        // second fits beside it at x = 0.25. Below them a height of 0.9 is left, too little for
        // 0.95, so Insert returns null and the rectangle stays empty.
        var atlas = BiTexturePackerNode.CreateTextureNode(1, 1);
        PackableRectangle first = new(.25, .1, 0), second = new(.25, .1, 1), large = new(1, .95, 2);
        Assert.Equal(0, atlas.Insert(first)!.imageIndex);
        Assert.Equal(new AtlasRect(.25, .1, 0, 0), first.atlasRect);
        Assert.Equal(1, atlas.Insert(second)!.imageIndex);
        Assert.Equal(.25, second.atlasRect.x);
        Assert.Null(atlas.Insert(large));
        Assert.Equal(0, large.atlasRect.width);
    }
}
