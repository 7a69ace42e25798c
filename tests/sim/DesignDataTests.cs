/*
 * Checks how balancing values from several XML files are merged into DesignData and how RaceRules
 * turns a list of rules into values. Most tests go through Load, which builds small files in
 * memory, passes them to LoadBalanceData inside a new SimContext and returns the loaded instance.
 * Each argument of Load replaces one file, so a test names only the file it is about.
 */
using System.Text;
using VLTShared;

namespace Tests;

public class DesignDataTests
{
    private static byte[] CreateXml(string content) => Encoding.UTF8.GetBytes($"<DesignData>{content}</DesignData>");

    /// <summary>
    /// The unknown element NoSuchValue is there on purpose: loading has to ignore it, or the tests
    /// with these files fail.
    /// </summary>
    private static byte[] CreateLapLimitXml(int laps) =>
        CreateXml($"<SessionData><LapLimit>{laps}</LapLimit><NoSuchValue>1</NoSuchValue></SessionData>");

    /// <summary>
    /// Only the soft tyres have the value 2, which lets a test change them alone by replacing
    /// "&gt;2&lt;".
    /// </summary>
    private const string Tyres =
        "<SoftTyres><HighPerformanceLapCount>2</HighPerformanceLapCount></SoftTyres><MediumTyres><HighPerformanceLapCount>3</HighPerformanceLapCount></MediumTyres><HardTyres><LowPerformanceLapCount>4</LowPerformanceLapCount></HardTyres><IntermediatesTyres><LowPerformanceLapCount>4</LowPerformanceLapCount></IntermediatesTyres><WetTyres><LowPerformanceLapCount>4</LowPerformanceLapCount></WetTyres>";

    private static DesignData Load(
        byte[]? sessionXml = null, byte[]? ruleSetXml = null, string tyres = $"<TyreData>{Tyres}</TyreData>",
        RaceSessionLength length = RaceSessionLength.Short,
        string generic = "<SessionData><LapLimit>25</LapLimit></SessionData>")
    {
        // The instance is fetched before the context is left at the end of the method, so callers
        // should read the returned object and not DesignData.instance.
        using var _ = new SimContext(1).Enter();
        DesignData.instance.LoadBalanceData(length, CreateXml(generic), sessionXml, ruleSetXml,
            CreateXml("<TrackData><LapTimeSeconds>0</LapTimeSeconds></TrackData>"), CreateXml(tyres));
        return DesignData.instance;
    }

    [Fact]
    public void The_rule_set_overrides_the_design_data_of_the_session()
    {
        // The three sources have different limits, so the result shows which one won: 25 in the
        // base file, 30 in the session and 20 in the rule set.
        Assert.Equal(30, Load(CreateLapLimitXml(30)).sessionData.lapLimit);
        Assert.Equal(20, Load(CreateLapLimitXml(30), CreateLapLimitXml(20)).sessionData.lapLimit);
    }

    /// <summary>
    /// With an empty base file, the 30 of the session is ignored. The 25 expected here is therefore
    /// the value lapLimit has without any file, not the one in Load's default text.
    /// </summary>
    [Fact]
    public void Only_values_in_the_base_balancing_file_can_be_overridden_by_other_files() =>
        Assert.Equal(25, Load(CreateLapLimitXml(30), generic: "").sessionData.lapLimit);

    /// <summary>
    /// Load sets LapTimeSeconds to 0, which stands for no lap time. The limit of 25 laps is too
    /// high to affect the result.
    /// </summary>
    [Fact]
    public void Without_a_lap_time_a_lap_counts_as_90_seconds() => Assert.Equal(11, Load().GetLapCount());

    [Fact]
    public void A_race_length_with_tyre_data_of_its_own_uses_that_data()
    {
        var tyreData =
            $"<TyreData>{Tyres}</TyreData><LongRaceTyreData>{Tyres.Replace(">2<", ">9<")}</LongRaceTyreData>";
        Assert.Equal(9,
            Load(tyres: tyreData, length: RaceSessionLength.Long).trackLayoutTyresDesignData.trackTyreData.softTyres
                .lapCount);
        // The file has no section for the tutorial length, so the general TyreData with its 2 laps
        // applies.
        Assert.Equal(2,
            Load(tyres: tyreData, length: RaceSessionLength.Tutorial).trackLayoutTyresDesignData.trackTyreData.softTyres
                .lapCount);

        var error = Assert.Throws<InvalidDataException>(() => Load(tyres: tyreData, length: RaceSessionLength.Short));
        Assert.Contains("SoftTyres", error.Message);
    }

    /// <summary>
    /// The test passes with any type of exception; what matters is that the document is not read
    /// with its entity expanded.
    /// </summary>
    [Fact]
    public void XML_files_with_balancing_values_may_not_define_entities() => Assert.ThrowsAny<Exception>(() =>
        DesignData.ReadDocument(
            Encoding.UTF8.GetBytes("<!DOCTYPE d [<!ENTITY e 'x'>]><DesignData><A>&e;</A></DesignData>")));

    [Fact]
    public void Balancing_XML_can_disable_simulation_effects_and_replace_default_lists()
    {
        var performance = Load(generic: """
            <CarPerformance>
              <DrivingStyle isActive="false"><AttackPerformance>0.9</AttackPerformance></DrivingStyle>
              <CriticalCarPart><CriticalPartTimeCosts><TimeCostForRank>1</TimeCostForRank><TimeCostForRank>2</TimeCostForRank></CriticalPartTimeCosts></CriticalCarPart>
            </CarPerformance>
            """).carPerformance;
        // isActive is an attribute of the effect's element. Values inside a disabled effect are
        // still read.
        Assert.Equal((false, 0.9f), (performance.drivingStyle.isActive, performance.drivingStyle.attackPerformance));
        // The listed costs replace the default list; they are not appended to it.
        Assert.Equal([1, 2], performance.criticalCarPart.timeCostForRank);
        // An effect that the XML doesn't mention stays active.
        Assert.True(performance.fuel.isActive);
    }

    [Fact]
    public void Race_rules_decide_on_the_tank_size_the_tyre_compounds_and_the_speed_in_the_pit_lane()
    {
        using var _ = new SimContext(1).Enter();
        var rules = new RaceRules();
        rules.PrepareForSession([RaceRules.RuleType.FuelTankSize_Small, RaceRules.RuleType.Tyres_TwoCompounds]);
        Assert.Equal((1f, 2), (rules.GetFuelTankSize01(), rules.tyreCompoundsAvailable));
        Assert.True(rules.pitlaneSpeed > 0, "Cars would stand in the pit lane for ever.");

        // The same small tank now counts as 0.6 instead of 1, because refuelling is allowed in
        // this session.
        rules.PrepareForSession([
            RaceRules.RuleType.Refuelling, RaceRules.RuleType.FuelTankSize_Small, RaceRules.RuleType.PitlaneSpeed_Slow
        ]);
        Assert.Equal((0.6f, 2, 17.8816f),
            (rules.GetFuelTankSize01(), rules.tyreCompoundsAvailable, rules.pitlaneSpeed));
        // PrepareForSession starts from the new list alone, so a rule from the previous session
        // must not linger. The compound count can't show this, as it is 2 both times.
        Assert.False(rules.IsRuleActive(RaceRules.RuleType.Tyres_TwoCompounds));
    }
}
