using Backend;
using Career;

/// <summary>
/// Sample data for a busy factory: staff at work, a building under construction, and a running project.
/// </summary>
public static class SampleHeadquarters
{
    /// <summary>
    /// Whether staff work in the sample factory. They do in pictures
    /// of screens, but test scripts begin with an empty factory.
    /// </summary>
    [field: ThreadStatic] public static bool HasWorkingStaff { get; set; }

    public static void SetUpFactory(ServerFunctionCall call)
    {
        var headquarters = call.Headquarters;
        headquarters.HQLevel = 4;
        headquarters.StaffLevel = 7;
        headquarters.IsUpgrading = true;
        headquarters.UpgradeTime = call.NowMs + 1_122_000;
        headquarters.CompletedProjects = [10, 11, 12, 13, 20, 21, 23, 30];
        headquarters.ProjectInProgress = new() { ProjectID = 31, EndTime = call.NowMs + 407_000, StaffAllocated = 24 };
        if (headquarters.Engineer is { } engineer)
        {
            engineer.ovr = 64;
            engineer.performance = 4;
            engineer.reliability = 9;
            engineer.pitstop = 11;
            engineer.contractRaces = 6;
        }

        // Wears the parts as two races do, and lets one department finish a better part.
        var parts = call.Parts;
        int[] levels = [6, 5, 4, 5, 4, 3];
        foreach (var (part, i) in parts.CarParts.GetAllParts().Select((part, i) => (part, i)))
        {
            SetCarPartLevel(call, part, levels[i]);
            part.performance -= i % 3;
            part.reliability -= i * 2 % 7;
        }
        parts.CarParts.Car1[1].performanceDamage = 3;
        parts.CarParts.Car2[0].reliabilityDamage = 5;
        parts.CarParts.Car1[1].performance -= 3;
        var next = call.Content.Parts.GetPartBalanceData(PartType.Gearbox, 8)!;
        foreach (var department in parts.PartBuilder) department.Level = 7;
        while (parts.Building.Count < 3) parts.Building.Add(null);
        parts.Building[(int)PartType.Gearbox] = new()
        {
            Level = 8,
            StaffAllocated = 0,
            EndTime = call.NowMs - 1_000,
            Part = new()
            {
                partType = PartType.Gearbox, level = 8, performance = next.Perf, maxPerformance = next.Perf,
                reliability = next.Rel, isNew = true
            },
        };
    }

    /// <summary>Sets a part to this level, without any wear.</summary>
    public static void SetCarPartLevel(ServerFunctionCall call, Part part, int level)
    {
        var row = call.Content.Parts.GetPartBalanceData(part.partType, level)!;
        part.level = level;
        part.maxPerformance = row.Perf;
        part.performance = row.Perf;
        part.reliability = row.Rel;
        part.isSpecPart = false;
    }

    /// <summary>
    /// Sets up the sample data that a page needs: a sponsor who is
    /// ready to pay, or an engine that the player builds himself.
    /// </summary>
    public static void Prepare(UIScreenType type)
    {
        var game = Game.instance;
        game.financeManager.SetTournamentTokens(95, true);
        if (type == UIScreenType.SponsorsScreen)
            game.userDataManager.SetSponsorData(new()
                { state = SponsorState.Complete, tier = 2, sponsorID = 210, raceComplete = true });
        if (type != UIScreenType.PowertrainDevelopmentScreen) return;
        game.financeManager.SetMoney(84_200, true);
        if (game.userDataManager.GetDevelopmentItems() is { } items) Array.Fill(items, 150);
        GiveCustomEngine();
        Game.instance.tutorialManager.OnTooltipSeen(CustomEngineIntroduction.Number);
    }

    /// <summary>Gives the player an engine of his own that he has been developing for some days.</summary>
    public static void GiveCustomEngine() => Game.instance.customEngineManager.SetCustomEngine(new()
    {
        Name = "Halcyon", Mark = 3, Colour1 = 3, Colour2 = 1, Colours = [0, 1, 2, 3, 5, 8],
        Data = new()
        {
            TournamentID = CustomEngineManager.CurrentOrNextTournament.ID,
            Seen = true,
            Perf = 252,
            Rel = 75,
            FE = 64,
            MaxModes = 3,
            Modes = [3, 2, 5, 9, 1],
            Traits = [210025, 210021],
            TraitsActive = [210025, null],
            Completed = [new() { Col = 0, Idx = 0 }, new() { Col = 1, Idx = 1 }, new() { Col = 0, Idx = 1 }],
            Building = new()
                { Col = 2, Idx = 0, Staff = 26, EndTime = ServerTime.GetCurrentServerTimeUTCMS() + 1_122_000 },
        },
    });
}
