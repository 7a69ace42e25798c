/*
 * Runs purchases, upgrades, races and rewards on a test career and compares what they change with
 * the content files, the title data or the game's texts. Most checks work inside EditAccount,
 * where a test sets the account to a known state, creates a function class for it and measures the
 * difference that an order makes. GetPrice does this for money and tokens, and can send the order
 * twice to show that it is charged once. Race stores a race outcome and settles it, for the tests
 * that need the effects of a race.
 */
using System.Globalization;
using System.Text.RegularExpressions;
using Backend;
using Career;
using VLTShared;
using DriverStats = Career.DriverBalanceData.DriverStats;
using GameEnums = Career.GameEnums;

namespace Tests;

/// <summary>
/// Prices and effects are as stated: everything costs what the game says, only once, and does what its text promises.
/// </summary>
public class CareerEconomyTests
{
    /// <summary>The number in the text of a project, or of an engineer's speciality, must equal its effect.</summary>
    [Fact]
    public void Projects_and_engineers_have_the_effects_that_their_texts_state()
    {
        using var career = new TestCareer(series: 6);
        // The lookup maps the first column to the third. The lines are split at every comma, so a
        // text is read only up to its first comma. A short row gives null instead of an exception.
        var textsByKey = File.ReadLines(ContentFolder.Path("texts", "Career.csv")).Select(line => line.Split(','))
            .ToLookup(row => row[0], row => row.ElementAtOrDefault(2));
        career.EditAccount(account =>
        {
            // Money and materials are plentiful, so that an action is refused for want of a bonus
            // and not for want of means.
            account.Player[CurrencyType.Money] = 1_000_000_000;
            Array.Fill(account.Materials.DevItems, 1_000_000);
            var engine = new EngineUpgradeFunctions(account);
            var engineer = account.Headquarters.Engineer!;
            // The getters for Engine_Modes and Engine_Traits send their orders for EC1, so the
            // player must own it.
            account.GiveInventoryItem("EC1");
            // Maps the name of a bonus, without its number, to a way to measure the value that it
            // changes. The getters run anew at each call and several of them change the account,
            // for instance by running a race or renewing a contract. A bonus that has no entry
            // here makes the test fail with a missing key.
            Dictionary<string, Func<double>> valueGettersByBonus = new()
            {
                ["Faster_Pitstop"] = () => Team().GetPitTime(1),
                ["Fuel_Efficiency"] = () => Team().GetFuelEfficiency(1),
                ["Driver_XP_Per_Race"] = () => Race(account).DriverResults[1].GainedXP,
                ["Driver_XP_Part_Built"] = FitPart,
                ["Driver_Upgrade_Cost"] = () => account.HeadquartersBonuses.ModifyDriverUpgradeCost(100),
                ["Driver_Trait_Chance"] = () => account.HeadquartersBonuses.GetTraitUpgradeBonus(),
                ["Extra_Patience"] = CountOffersUntilRefusal,
                ["Negotiate_Car_Quality"] = () => RunAndCountSuccess(() => OfferContract(carQuality: 2)),
                ["Motivated_Trait"] = GetAverageTemporaryTraitCount,
                ["Marketing_Tour"] = GetAverageTemporaryTraitCount,
                ["Intense_Training"] = GetAverageTemporaryTraitCount,
                ["Engineer_Feedback"] = () => Race(account).RewardsResult.DC!.TraitDeltas.Count / 2.0,
                ["Staff_Cost_Pct"] = () => account.HeadquartersBonuses.ModifyHireStaffCost(100),
                ["Projects_Staff_Pct"] = () => account.HeadquartersBonuses.GetProjectStaffCost(10),
                ["Custom_Engine_Staff"] = () => account.HeadquartersBonuses.GetCustomEngineStaffCost(10),
                ["Part_Staff_Cost"] = () => account.HeadquartersBonuses.GetPartStaffCost(10),
                ["Parts_Extra_Staff"] = () => account.HeadquartersBonuses.GetPartStaffCost(10),
                ["Brakes_Cost_Pct"] = () => account.HeadquartersBonuses.GetPartCost(100, 0),
                ["Gearbox_Cost_Pct"] = () => account.HeadquartersBonuses.GetPartCost(100, 1),
                ["Suspension_Cost_Pct"] = () => account.HeadquartersBonuses.GetPartCost(100, 2),
                ["Parts_Cost_Increase"] = () => account.HeadquartersBonuses.GetPartCost(100, 0),
                ["Brakes_Durability"] = () => GetWear(PartType.Brakes),
                ["Gearbox_Durability"] = () => GetWear(PartType.Gearbox),
                ["Suspension_Durability"] = () => GetWear(PartType.Suspension),
                ["All_Parts_Durability"] = () => GetWear(PartType.Gearbox),
                ["Worn_Damage"] = () => GetWear(PartType.Brakes),
                ["Brakes_Performance"] = () => GetNewPartPerformance(PartType.Brakes),
                ["Gearbox_Performance"] = () => GetNewPartPerformance(PartType.Gearbox),
                ["Suspension_Performance"] = () => GetNewPartPerformance(PartType.Suspension),
                ["Engineer_Slot"] = () => account.Content.Engineers.GetApplicantSlotCount(account.HeadquartersBonuses),
                ["Engineer_Length"] = GetRenewedContractRaceCount,
                ["Engineer_Hire_Level"] = () =>
                    Enumerable.Range(0, 500).Min(_ => EngineerApplicants.CreateApplicant(account, new()).ovr),
                ["Sponsor_Income"] = () => GetSponsorPayment(CurrencyType.Money),
                ["Sponsor_Income_Paddock"] = () => GetSponsorPayment(CurrencyType.Tokens),
                ["Sponsor_Slot"] = () => account.HeadquartersBonuses.GetSponsorSlotCount(),
                ["Engine_Modes"] = () => RunAndCountSuccess(() =>
                    engine.Engines_UnlockEngineMode(new() { ItemId = "EC1", EngineModeSlot = 1, ModeIndexInSlot = 1 })),
                ["Engine_Traits"] = () => RunAndCountSuccess(() =>
                    engine.Engines_UpgradeEngineTrait(new()
                        { CardID = "EC1", TraitID = account.Content.Engine("EC1")!.Traits[0] })),
                ["Driver_Qualifying_Positive"] = () => Team().GetDriverStat(1, DriverStats.Qualifying),
                ["Driver_Smoothness_Positive"] = () => Team().GetDriverStat(1, DriverStats.Smoothness),
                ["Driver_Overtaking_Positive"] = () => Team().GetDriverStat(1, DriverStats.Overtaking),
                ["Driver_Overtaking_Negative"] = () => Team().GetDriverStat(1, DriverStats.Overtaking),
                ["Driver_Race_Positive"] = () => Team().GetDriverStat(1, DriverStats.Race),
                ["Driver_RaceStarts_Positive"] = () => Team().GetDriverStat(1, DriverStats.Starts),
            };
            // The projects stay completed from one round to the next, so their bonuses add up.
            // This does no harm, because AssertEffect looks only at the difference that the newest
            // one makes.
            foreach (var project in account.Content.Projects.Projects)
                AssertEffect(project.desc, project.bonus, () =>
                {
                    // The project gets no end time, so it is already due and the next call
                    // completes it.
                    account.Headquarters.ProjectInProgress = new() { ProjectID = project.id };
                    FactoryRules.CompleteDueHeadquartersWork(account);
                });
            foreach (var speciality in account.Content.Engineers.bonuses.Where(speciality => speciality.value > 0))
            {
                engineer.bonusID = speciality.id;
                // Without races left on his contract, the engineer's speciality doesn't count. The
                // recalculation therefore gives the value without it, and the renewal that
                // AssertEffect runs as its activation switches it on.
                engineer.contractRaces = 0;
                FactoryRules.RecalculateHeadquartersBonuses(account);
                AssertEffect(speciality.description, speciality.bonus, () => GetRenewedContractRaceCount());
            }

            // Measures a value, activates the bonus, measures again and compares the difference
            // with the number in the text. The sign counts too: a text that promises less must
            // lower the value.
            void AssertEffect(string text, int bonus, Action activate)
            {
                // Races and projects can leave temporary traits behind. They would distort the
                // counts of traits and the drivers' values, so each measurement starts without
                // them.
                foreach (var driverInCar in account.CurrentTeam.Drivers)
                    account.Driver(driverInCar.ItemId).State.TemporaryTraits.Clear();
                // Some bonuses exist in several versions, such as Sponsor_Income
                // and Sponsor_Income_2. All versions change the same value.
                var getValue = valueGettersByBonus[$"{(FrontendBonuses.Type)bonus}".TrimEnd([.. "_0123456789"])];
                // TrimEnd has removed underscores and digits from the end of the name, so
                // Sponsor_Income_2 finds the getter of Sponsor_Income. This value must be taken
                // before the activation.
                var previousValue = getValue();
                activate();
                // Single makes the test fail if the text's key is missing from the table or occurs
                // twice.
                var statedEffect = Number(textsByKey[text].Single()!);
                // The measured difference is rounded as finely as the text states it: to a whole
                // number for 5, to one decimal for 0.2. A text with two decimals would need more
                // than this.
                var textDecimals = statedEffect % 1 == 0 ? 0 : 1;
                // The text stands on both sides only so that a failure shows which one is wrong.
                Assert.Equal((text, statedEffect),
                    (text, Math.Round(getValue() - previousValue, textDecimals)));
            }

            RaceTeam Team() => RaceTeamBuilder.BuildPlayerTeam(account, account.Player);

            // The average over the team's drivers is 1 if each of them has got one trait, and 0.5
            // if only one of two has.
            double GetAverageTemporaryTraitCount() => account.CurrentTeam.Drivers.Average(driverInCar =>
                account.Driver(driverInCar.ItemId).State.TemporaryTraits.Count);

            // How much a part wears, in per cent of its wear without any bonus.
            double GetWear(PartType part) =>
                100 * (1 - PartsRules.GetWearFactor(account.Content, part, account.HeadquartersBonuses))
                / (1 - PartsRules.GetWearFactor(account.Content, part, new()));

            // Creates a part of level 3 but doesn't fit it, so the cars stay as they are.
            double GetNewPartPerformance(PartType part) =>
                PartsRules.CreatePart(account.Content, part, 3, account.HeadquartersBonuses).performance;

            // Makes the same offer to DC25 except for the quality of the car. The default of 1
            // serves to count offers, and 2 to find out whether that quality can be offered at
            // all.
            PlayfabContractResult OfferContract(int carQuality = 1) =>
                new DriverFunctions(account).Driver_OfferContract(new()
                    { DriverID = "DC25", Option0 = carQuality, Option3 = 4 });

            double CountOffersUntilRefusal()
            {
                // Counts the offer that brings the refusal as well: if the third offer starts the
                // cooldown, the result is 3. A bonus that makes drivers more patient by one raises
                // it to 4.
                var offerCount = 1;
                while (OfferContract().driverContract.DriverCooldown!.Count == 0) offerCount++;
                // Without this, the cooldown would still be there at the second measurement, and
                // the count would stop at once.
                account.DriverNegotiationCooldowns.Clear();
                return offerCount;
            }

            double GetRenewedContractRaceCount()
            {
                // Starts from zero, so that the result is the length of the new contract and not
                // what was left of the old one.
                engineer.contractRaces = 0;
                new EngineerHiringFunctions(account).Engineer_RenewEngineer();
                return engineer.contractRaces;
            }

            // Returns the experience that the driver of the second car gains when a part is fitted
            // to it. The part is placed in the first building slot directly, so it needs no
            // materials or time.
            double FitPart()
            {
                var driver = account.Driver(account.CurrentTeam.Drivers[1].ItemId).State;
                var previousValue = driver.XP;
                account.Parts.Building[0] = new();
                new CarPartFunctions(account).Parts_FitPart(new() { Part = new(), CarIndex = 1 });
                return driver.XP - previousValue;
            }

            // Brings the sponsor straight to the point where he can be collected, with the first
            // objective and a finished race. The balance is read before the collection, so the
            // result is the payment alone.
            double GetSponsorPayment(CurrencyType currency)
            {
                var previousValue = account.Player[currency];
                account.Sponsor.OpenTier(0);
                account.Sponsor.state = SponsorState.InProgress;
                account.Sponsor.sponsorID = account.Content.Sponsors.Objectives[0].ID;
                account.Sponsor.raceComplete = true;
                new SponsorFunctions(account).Sponsor_Collect(new());
                return account.Player[currency] - previousValue;
            }
        });

        // Turns permission into a number: 0 if the action is refused, 1 if it goes through. A
        // bonus that unlocks something thus has an effect of 1. Exceptions of other types aren't
        // caught and fail the test.
        static double RunAndCountSuccess(Action action)
        {
            try
            {
                action();
                return 1;
            }
            catch (RefusedException)
            {
                return 0;
            }
        }

        // Takes the first number in a text and gives it a minus sign if the wording means a
        // decrease: "10% less" is -10 and "0.2s faster" is -0.2. A text without digits counts as
        // 1, which fits the bonuses that unlock an action. New wording for a decrease must be
        // added to the pattern.
        static double Number(string text) => (Regex.IsMatch(text, "less|fewer|s faster|−") ? -1 : 1)
            * (Regex.Match(text, @"\d+(\.\d+)?") is { Success: true } number
                ? double.Parse(number.Value, CultureInfo.InvariantCulture)
                : 1);
    }

    /// <summary>An exhibition race of the first tier, which doesn't shorten the engineer's contract.</summary>
    private static PostRaceProcessingResult Race(ServerFunctionCall account)
    {
        // The outcome must be stored first, because SettleLastRace gets only the account and finds
        // the race there.
        RaceOutcomes.Store(account, new() { Mode = GameModes.Exhibition }, new() { D1Pos = 1, D2Pos = 2 });
        return RaceResultProcessor.SettleLastRace(account);
    }

    /// <summary>
    /// Opens each dilemma once for each of its answers and for both amounts of money. The values
    /// that an answer can change are reset before it is chosen, so that the differences afterwards
    /// belong to this answer alone.
    /// </summary>
    [Fact]
    public void Every_answer_that_a_dilemma_offers_the_player_has_its_stated_effect()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            var engineer = account.Headquarters.Engineer!;
            // Sorted by rating from low to high, so the first driver is the worst and the last one
            // the best. The check of the traits below relies on this order.
            var drivers = account.CurrentTeam.Drivers.Select(driverInCar => account.Driver(driverInCar.ItemId))
                .OrderBy(driver => driver.OverallRating).ToArray();
            // With almost no money, the player pays what he has for an answer that costs more.
            foreach (var money in new[] { 10_000, 1 })
            foreach (var dilemma in account.Content.Dilemmas)
                for (var i = 0; i < dilemma.options.Count; i++)
                {
                    (account.Player[CurrencyType.Money], account.Player[CurrencyType.Tokens]) = (money, 1_000);
                    // The three abilities and the rating must fit together: 40 + 10 + 10 + 10 =
                    // 70. The check below expects the same sum after the answer, so an answer that
                    // changes an ability must also update the rating.
                    engineer.performance = 10;
                    engineer.reliability = 10;
                    engineer.pitstop = 10;
                    engineer.ovr = 70;
                    Array.Fill(account.Materials.DevItems, 100);
                    var previousExperience = account.Driver("DC40").State.XP;
                    // The later check allows one trait per driver at most, so traits from the
                    // previous answer must be gone.
                    foreach (var driver in drivers) driver.State.TemporaryTraits = [];
                    account.Dilemmas.Open = new() { Dilemma = dilemma };
                    DilemmaBuilder.ReloadOpenDilemmas(account);
                    // Read from the open dilemma after the reload and not from the content, so
                    // that the effect is compared with what is really open for the player.
                    var statedOutcome = account.Dilemmas.Open.Dilemma.options[i].outcome;
                    new DilemmaFunctions(account).Dilemmas_SelectOutcome(new() { outcome = i });

                    // A cost is limited to the money that is there: with 1 in the account, an
                    // answer that costs 500 takes 1. Gains aren't limited. An outcome that leaves
                    // a value out must change nothing. The tokens start at 1,000.
                    Assert.Equal(
                        (Math.Max(statedOutcome.MN ?? 0, -money), statedOutcome.PT ?? 0, statedOutcome.XPBoth ?? 0),
                        (account.Player.Money - money, account.Player.Tokens - 1_000,
                            account.Driver("DC40").State.XP - previousExperience));
                    Assert.Equal(
                        (statedOutcome.EngineerPerf ?? 0, statedOutcome.EngineerRel ?? 0,
                            statedOutcome.EngineerPit ?? 0),
                        (engineer.performance - 10, engineer.reliability - 10, engineer.pitstop - 10));
                    Assert.Equal(40 + engineer.performance + engineer.reliability + engineer.pitstop, engineer.ovr);
                    // If the outcome names no materials, all nine amounts must stay the same.
                    Assert.Equal(statedOutcome.Materials ?? [.. new int[9]],
                        account.Materials.DevItems.Select(amount => amount - 100));
                    // The lists are in the order worst driver, best driver. Only the last three
                    // digits of a trait's ID are compared, so 2015 counts as 15, and a driver
                    // without a trait counts as 0.
                    Assert.Equal(
                        [GetExpectedTraitId(Dilemma.Sender.WorstDriver), GetExpectedTraitId(Dilemma.Sender.BestDriver)],
                        drivers.Select(driver => driver.State.TemporaryTraits.SingleOrDefault()?.ID % 1000 ?? 0));

                    // A trait for both drivers goes before a trait for one. The latter is expected
                    // only for the driver who sent the dilemma. If the sender is somebody else,
                    // the result is 0 for both.
                    int GetExpectedTraitId(Dilemma.Sender of) => statedOutcome.BothTempTrait
                        ?? (dilemma.sender == of ? statedOutcome.TempTrait : null) ?? 0;
                }
        });
    }

    [Fact]
    public void Engine_upgrades_cost_their_materials_once_and_improve_the_car()
    {
        // The checks build on each other: they use one engine in one career, and its upgrades stay
        // from step to step.
        using var career = new TestCareer(series: 6);
        var engine = career.Server.Content.Engine("EC1")!;
        career.EditAccount(account =>
        {
            account.GiveInventoryItem(engine.ID);
            // Both cars get the engine, because the improvements are measured on the second car
            // and the choice of modes is compared across both.
            foreach (var engineInCar in account.CurrentTeam.Engines) engineInCar.ItemId = engine.ID;
            // The list of completed projects is set directly, so the bonuses have to be
            // recalculated before they include these projects.
            account.Headquarters.CompletedProjects = [50, 60];
            FactoryRules.RecalculateHeadquartersBonuses(account);
            Array.Fill(account.Materials.DevItems, 9_999);
        });
        // Only a quarter of the engine's reliability counts for the car.
        AssertImprovement(engine.TSCost, server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = engine.ID }),
            team => team.GetPerformance(1), 4 * engine.TopSpeedPerLevel);
        // Four upgrades, of which a quarter counts, make exactly one ReliabilityPerLevel. For top
        // speed and fuel efficiency the full gain of four levels is expected.
        AssertImprovement(engine.RelCost,
            server => server.Engines_UpgradeEngineReliability(new() { CardID = engine.ID }),
            team => team.GetReliability(1), engine.ReliabilityPerLevel);
        AssertImprovement(engine.FECost,
            server => server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = engine.ID }),
            team => team.GetFuelEfficiency(1), 4 * engine.FuelEfficiencyPerLevel);
        var trait = engine.Traits[0];
        // The same two orders run twice. The first time they cost the stated materials; the second
        // time the trait and the mode are already there, so the expected price is zero for all
        // nine materials.
        foreach (var isNew in new[] { true, false })
        {
            AssertMaterialCost(isNew ? career.Server.Content.GetTraitUpgradeMaterialAmounts(trait) : new int[9],
                server => server.Engines_UpgradeEngineTrait(new() { CardID = engine.ID, TraitID = trait }));
            AssertMaterialCost(isNew ? engine.EMCost[1].DI : new int[9],
                server => server.Engines_UnlockEngineMode(new()
                    { ItemId = engine.ID, EngineModeSlot = 1, ModeIndexInSlot = 1 }));
        }
        // Engine modes are chosen for each car separately.
        career.Call(server => server.Engines_ChooseEngineMode(new()
            { ItemId = engine.ID, CarId = 1, EngineModeSlot = 1, ModeIndexInSlot = 1 }));
        // The second car has chosen the second mode, while the first car has chosen nothing and
        // must still have the first one. Taken in the order of the cars, the modes are therefore
        // the same as the slot's list.
        Assert.Equal(engine.EngineModes[1].Ids, Team().Cars.Select(car => car.EngineModes[1]));

        // Builds the team anew at each call, so that it includes the upgrades made since the last
        // one.
        RaceTeam Team() => career.Server.RunAs(career.Login.PlayerId,
            account => RaceTeamBuilder.BuildPlayerTeam(account, account.Player));

        // Buys four levels in a row and checks the price of each, then compares the value of the
        // car with the start. The gain is the total for all four, so the engine must have at least
        // four prices in its list.
        void AssertImprovement(List<EngineBalanceData.DevItemCost> costs, Action<IServerFunctions> action,
            Func<RaceTeam, int> getValue, int gain)
        {
            var previousValue = getValue(Team());
            foreach (var cost in costs.Take(4)) AssertMaterialCost(cost.DI, action);
            Assert.Equal(previousValue + gain, getValue(Team()));
        }

        void AssertMaterialCost(int[] price, Action<IServerFunctions> action)
        {
            // The amounts are compared material by material, so an order that takes the right
            // number of the wrong material fails. The previous amounts must be read before the
            // call.
            var previousMaterials = career.Data(PlayerDataKeys.DEVELOPMENT_CURRENCY).DevItems;
            career.Call(action);
            Assert.Equal(price, previousMaterials.Zip(career.Data(PlayerDataKeys.DEVELOPMENT_CURRENCY).DevItems,
                (previousAmount, currentAmount) => previousAmount - currentAmount));
        }
    }

    [Fact]
    public void Items_of_the_tournament_shop_are_paid_only_once()
    {
        using var career = new TestCareer(series: 6);
        // One half of the shop changes every week, the other one every two weeks.
        career.Clock.ShiftTime(TimeSpan.FromDays(7));
        // The shift of the clock must come first, because the stores on sale are worked out from
        // the account's current time.
        career.EditAccount(account =>
        {
            account.Player[CurrencyType.TournamentTokens] = 10_000;
            var title = account.Server.TitleData;
            var now = TitleData.GetTournamentStores(account.Now);
            var costs = title.GetData<TournamentStoreEntryCosts[]>("CosmeticCosts");
            // The two halves must have different numbers here. If they were equal, code that mixes
            // them up would go unnoticed.
            Assert.NotEqual(now.longStoreID, now.shortStoreID);
            foreach (var store in new[]
                {
                    title.GetData<TournamentStoreEntry[]>("TournamentLongStore")[now.longStoreID],
                    title.GetData<TournamentStoreEntry[]>("TournamentShortStore")[now.shortStoreID]
                })
            {
                // The car is given before the measurement, so that only the livery's price is
                // counted.
                var livery = account.Content.Livery(store.liveryID)!;
                account.GiveVehicle(livery.VehicleID);
                AssertPaidOnce(livery.TournamentTokens,
                    () => new CarFunctions(account).Liveries_PurchaseTournamentLivery(new() { liveryID = livery.ID }));
                // Single fails for an offer that has no price or more than one. Colours are bought
                // by the offer's own id through the custom engine, while mottos and logos are
                // bought by their cosmetic id.
                foreach (var offer in store.cosmeticIDs.Select(id => costs.Single(cost => cost.id == id)))
                    AssertPaidOnce(offer.cosmeticCost, () =>
                    {
                        if (offer.type == "Colour")
                            new CustomBuiltEngineFunctions(account).CustomEngine_PurchaseColour(new()
                                { CosmeticID = offer.id });
                        else
                            new CosmeticItemFunctions(account).Cosmetics_PurchaseCosmetic(new()
                            {
                                cosmeticType = (int)(offer.type == "Motto" ? CosmeticType.motto : CosmeticType.logo),
                                cosmeticID = $"{offer.cosmeticID}"
                            });
                    });
            }

            // Sends the order twice and expects one price. The second order must also end without
            // an exception, since nothing here catches one.
            void AssertPaidOnce(int price, Action buy)
            {
                var previousTokens = account.Player[CurrencyType.TournamentTokens];
                buy();
                buy();
                Assert.Equal(price, previousTokens - account.Player[CurrencyType.TournamentTokens]);
            }
        });
    }

    [Fact]
    public void The_backend_charges_and_pays_what_the_content_files_define_for_each_series()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // The same account goes through the tiers one after the other, so the checks below
            // have to undo what an earlier round has left behind, such as a claimed reward or a
            // purchase of the day.
            var table = account.Server.TitleData.GetData<RetentionRewardData>("RetentionRewards");
            // Begins with the top tier. If it came last, the player could already have its cards from
            // a lower tier, and the test wouldn't notice that the top tier itself doesn't give them.
            foreach (var series in account.Content.Ladder.Series.Skip(1).Reverse())
            {
                NewAccount.StartInSeries(account, series.ID);
                // A series without an entry in the list of awards gives an empty list, and the
                // check passes.
                Assert.All(account.Content.Ladder.SeriesAwards.Find(awards => awards.Id == series.ID)?.Items ?? [],
                    card => Assert.True(account.Player.HasItem(card)));
                // Can be read only now, because StartInSeries has just moved the player to this
                // championship.
                var championship = account.Content.Championship(account.CareerProgress.Championship)!;
                CheckEntryFees(series, championship);
                CheckMaterialPrices(championship);
                CheckPartPrices();
                CheckFreeReward(series);
            }

            // Checks both currencies at once, so a fee that is taken in the wrong one is found
            // too.
            void CheckEntryFees(SeriesData series, ChampionshipData championship)
            {
                Assert.Equal((series.ExCost, series.ExCostTokens),
                    GetPriceInMoneyAndTokens(() => PayForRace(GameModes.Exhibition)));
                Assert.Equal((championship.RaceEntryFee, championship.RaceEntryFeeTokens),
                    GetPriceInMoneyAndTokens(() => PayForRace(GameModes.Championship)));
            }

            void CheckMaterialPrices(ChampionshipData championship)
            {
                // The offers are one flat list in which material and amount alternate: [3, 20, 5,
                // 10] means 20 of material 3 and 10 of material 5. Chunk(2) makes pairs of them.
                foreach (var offer in account.Server.TitleData.CreateMaterialOffers(account.Day)
                    .DevItems[championship.IDString].Chunk(2))
                {
                    var regularPrice =
                        offer[1] * account.Content.BalancingValues.DevelopmentItemBalance[offer[0]].tokenCost;
                    // Marks the material as not bought yet. Otherwise a purchase on the same day
                    // in an earlier round would block this one.
                    account.Materials.LastStorePruchase[offer[0]] = -1;
                    var ownedAmount = account.Materials.DevItems[offer[0]];
                    // MaterialPercentageDiscount is the share that the player still pays, not the
                    // part that is taken off: with 80, a regular price of 50 becomes 40 tokens.
                    // Money must not be touched.
                    Assert.Equal(
                        (0, (int)Math.Round(regularPrice * account.Number("MaterialPercentageDiscount") / 100)),
                        GetPriceInMoneyAndTokens(() =>
                        {
                            // Each offer is sold only once a day, so the second request changes nothing.
                            for (var press = 0; press < 2; press++)
                                new FactoryFunctions(account).DevItems_PurchaseDevItem(new()
                                    { DevItem = offer[0], Amount = offer[1] });
                        }));
                    Assert.Equal(ownedAmount + offer[1], account.Materials.DevItems[offer[0]]);
                }
            }

            void CheckPartPrices()
            {
                (account.Parts.PartBuilder[0].Level, account.Materials.DevItems[0]) = (0, 1000);
                // Three levels are bought at once from level 0. Their prices stand at the indices
                // 1 to 3, because the end of the range 1..4 is excluded. The sum must be taken
                // from material 0.
                new CarPartFunctions(account).Parts_LevelUpPart(new() { NumberOfLevels = 3 });
                Assert.Equal(account.Content.Parts.Brakes[1..4].Sum(level => level.DevItemCost[0]),
                    1000 - account.Materials.DevItems[0]);
                (account.Parts.PartBuilder[0].Level, account.Materials.DevItems[0]) = (0, 1);
                // The player owns one unit, so he lacks the price of level 1 minus one. If the
                // level costs 10, the 9 missing units are paid in tokens, rounded once for the
                // whole amount.
                var missingMaterials = account.Content.Parts.Brakes[1].DevItemCost[0] - 1;
                Assert.Equal(
                    (0, (int)Math.Round(missingMaterials
                        * account.Content.BalancingValues.DevelopmentItemBalance[0].tokenCost)),
                    GetPriceInMoneyAndTokens(() =>
                        new CarPartFunctions(account).Parts_LevelUpPart(new() { NumberOfLevels = 1 })));
            }

            void CheckFreeReward(SeriesData series)
            {
                // Claiming starts a waiting time. The stored claim of the previous round must go,
                // or this one would come too early.
                account.Player.Remove(PlayerDataKeys.FREE_REWARD_DATA);
                var freeReward = new RewardFunctions(account).Retention_ClaimFreeReward();
                Assert.Equal(
                    table.freeRewards[$"{series.ID}"].rewards.Select(reward => (reward.rewardType, reward.rewardValue)),
                    freeReward.rewards!.Select(reward => (reward.rewardType, reward.rewardValue)));
                // The clock of the test stands still, so the next time to collect can be compared
                // to the millisecond.
                Assert.Equal(account.NowMs + table.freeCooldowns[$"{series.ID}"].durationMS,
                    freeReward.nextCollectTimeUTCMS);
            }

            void PayForRace(GameModes mode) =>
                new RaceEntryFunctions(account).Championship_PayForRace(new() { GameMode = (int)mode });

            (int, int) GetPriceInMoneyAndTokens(Action action)
            {
                // A fee that is already paid would make the next payment free, so it is refunded
                // first. The balances are set after the refund, which would otherwise change them
                // and falsify the price.
                new RaceEntryFunctions(account).Championship_RefundRaceFees();
                account.Player[CurrencyType.Money] = account.Player[CurrencyType.Tokens] = 1_000_000;
                action();
                return (1_000_000 - account.Player.Money, 1_000_000 - account.Player.Tokens);
            }
        });
    }

    [Fact]
    public void Factory_levels_and_staff_cost_and_take_what_the_content_files_say()
    {
        using var career = new TestCareer(series: 6);
        career.EditAccount(account =>
        {
            var factoryFunctions = new FactoryFunctions(account);
            var headquarters = account.Headquarters;
            var costs = account.Content.Headquarters;
            // Levels count from 1 and the table from 0, so the entry for the current level is at
            // HQLevel - 1. The loop ends at the top level, which can't be upgraded.
            while (headquarters.HQLevel < costs.levelData.Length)
            {
                var level = costs.levelData[headquarters.HQLevel - 1];
                // Index StaffLevel is the next staff level: at level 2 with a maximum of 4, the
                // range gives the indices 2 and 3, for levels 3 and 4. It is fixed before the loop
                // starts, although StaffLevel rises inside.
                foreach (var nextStaffLevel in costs.staffData[headquarters.StaffLevel..level.MaxStaffLevel])
                {
                    // The price of an upgrade stands with the level that the player leaves, but
                    // the number of staff with the one he reaches. The expected price is read
                    // before GetPrice sends the order and raises the level.
                    Assert.Equal(costs.staffData[headquarters.StaffLevel - 1].UpgradeCost,
                        GetPrice(account, CurrencyType.Money,
                            () => factoryFunctions.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 })));
                    // Nobody has been assigned to any work here, so the whole staff must be free.
                    Assert.Equal(nextStaffLevel.StaffAmount, FactoryRules.GetUnassignedStaffCount(account));
                }
                // The factory level limits the staff, so one more upgrade is refused until the
                // factory itself grows.
                Assert.Throws<RefusedException>(() =>
                    factoryFunctions.HQ_UpgradeStaffLevel(new() { staffMultiplier = 1 }));
                Assert.Equal(level.UpgradeCost,
                    GetPrice(account, CurrencyType.Money, () => factoryFunctions.HQ_UpgradeHQLevel(), orderCount: 2));
                Assert.Equal(account.MinutesFromNow(level.UpgradeTime), headquarters.UpgradeTime);
                // The time is in minutes and the rate per hour: 90 minutes at a rate of 4 make 6
                // tokens. Fractions are cut off, and the price never falls below the minimum.
                Assert.Equal(
                    Math.Max(costs.minCostToRushHQ, (int)(level.UpgradeTime / 60.0 * costs.costToRushHQPerHourLeft)),
                    GetPrice(account, CurrencyType.Tokens, () => factoryFunctions.HQ_RushHQ(new())));
                // Hurrying takes away half of the time and doesn't finish the work: of 60 minutes,
                // 30 are left.
                Assert.Equal(account.MinutesFromNow(level.UpgradeTime / 2.0), headquarters.UpgradeTime);
                // An end time of 0 lies in the past, so the upgrade is due. The order that follows
                // must complete it and raise HQLevel, or the loop would never reach its end.
                headquarters.UpgradeTime = 0;
                // To hurry an upgrade that is already finished costs nothing, and completes it.
                Assert.Equal(0, GetPrice(account, CurrencyType.Tokens, () => factoryFunctions.HQ_RushHQ(new())));
            }
        });
    }

    [Fact]
    public void Factory_projects_cost_and_take_what_the_content_files_say()
    {
        using var career = new TestCareer(series: 6);
        career.EditAccount(account =>
        {
            var factoryFunctions = new FactoryFunctions(account);
            var headquarters = account.Headquarters;
            var costs = account.Content.Headquarters;
            // With the factory and the staff at their highest levels, no project is refused
            // because of the player's progress.
            headquarters.HQLevel = costs.levelData.Length;
            headquarters.StaffLevel = costs.staffData.Length;
            foreach (var project in account.Content.Projects.Projects)
            {
                // The project is ordered twice: the second order comes while it is already in
                // progress and must not be charged again.
                Assert.Equal(project.cost,
                    GetPrice(account, CurrencyType.Money,
                        () => factoryFunctions.Projects_StartProject(new() { ProjectID = project.id }), orderCount: 2));
                Assert.Equal(account.MinutesFromNow(project.buildTimeMins), headquarters.ProjectInProgress!.EndTime);
                // The same rule as for the factory's upgrade, but with the minimum and the hourly
                // rate of projects.
                Assert.Equal(
                    Math.Max(costs.minCostToRushProject,
                        (int)(project.buildTimeMins / 60.0 * costs.costToRushProjectPerHourLeft)),
                    GetPrice(account, CurrencyType.Tokens, () => factoryFunctions.Projects_RushProject(new())));
                // Makes the project due, so that the next order completes it and the loop can
                // start another one.
                headquarters.ProjectInProgress.EndTime = 0;
                // To hurry a project that is already finished costs nothing, and completes it.
                Assert.Equal(0,
                    GetPrice(account, CurrencyType.Tokens, () => factoryFunctions.Projects_RushProject(new())));
            }
        });
    }

    [Fact]
    public void Engineers_and_drivers_cost_what_the_game_shows()
    {
        using var career = new TestCareer(series: 6);
        career.EditAccount(account =>
        {
            var engineerFunctions = new EngineerHiringFunctions(account);
            var applicant = EngineerApplicants.CreateApplicant(account, new());
            // The new applicant replaces the whole list, so he is the one whom the request without
            // further details hires.
            account.Headquarters.Applicants = [applicant];
            Assert.Equal(applicant.signOnFee,
                GetPrice(account, CurrencyType.Money, () => engineerFunctions.Engineer_HireEngineer(new()),
                    orderCount: 2));
            // With one race left, the contract can be renewed. The renewal costs the sign-on fee
            // again, and the second order finds a fresh contract and must be free.
            applicant.contractRaces = 1;
            Assert.Equal(applicant.signOnFee,
                GetPrice(account, CurrencyType.Money, () => engineerFunctions.Engineer_RenewEngineer(),
                    orderCount: 2));

            var driver = account.Driver("DC18");
            var driverFunctions = new DriverFunctions(account);
            // One race is left, as for the engineer above, so that the first order renews the
            // contract and the second has nothing to do.
            driver.State.ContractRaceCount = 1;
            Assert.Equal(driver.RenewalCost,
                GetPrice(account, CurrencyType.Money,
                    () => driverFunctions.Driver_RenewContract(new() { DriverID = "DC18" }), orderCount: 2));

            // Read before the purchase, so that the check compares the experience with the boost
            // that was offered at that moment. They are equal only because the driver has no
            // experience before it.
            var experienceBoost = driver.ExperienceBoost;
            const int boostPrice = 12;
            Assert.Equal(boostPrice,
                GetPrice(account, CurrencyType.Tokens, () => driverFunctions.Driver_PurchaseXP(new())));
            Assert.Equal(experienceBoost, driver.State.XP);

            driver.State.Level = 1;
            // The price depends on the driver's overall rating and is looked up before the order
            // is sent. The second order asks for the same six values, so it changes nothing and
            // must be free.
            Assert.Equal(account.Content.BalancingValues.GetLevelCostsForOverallRating(driver.OverallRating)!.Respec,
                GetPrice(account, CurrencyType.Tokens,
                    () => driverFunctions.Driver_RespecDriver(new() { cardID = "DC18", stats = [1, 1, 1, 1, 1, 1] }),
                    orderCount: 2));
        });
    }

    [Fact]
    public void Cars_and_liveries_cost_what_the_content_files_say()
    {
        using var career = new TestCareer(series: 6);
        career.EditAccount(account =>
        {
            var carFunctions = new CarFunctions(account);
            // The condition is checked car by car while the loop runs, so a car that the player
            // has got in the meantime is skipped. Cars that are marked as store items, removed or
            // excluded are left out.
            foreach (var car in account.Content.Vehicles.vehicleData.Where(car =>
                !account.Garage.IsVehicleOwned(car.id) && !car.inStore && !car.removed && !car.exclude))
            {
                Assert.Equal(car.paddockTokens,
                    GetPrice(account, CurrencyType.Tokens,
                        () => carFunctions.Liveries_PurchaseVehicle(new() { vehicleID = car.id }), orderCount: 2));
                // Each car comes with a livery, because it can't race without one.
                Assert.True(account.Garage.IsLiveryOwned(car.defaultLiveryID));
            }
            foreach (var livery in account.Server.TitleData.GetLiveriesOfDay(account.Day)
                .Select(id => account.Content.Livery(id)!))
            {
                account.GiveVehicle(livery.VehicleID);
                // The car may have brought this very livery with it. An owned livery would cost
                // nothing, so it is taken away before it is bought.
                account.Garage.liveries.Remove(livery.ID);
                // The livery costs money if it has a price in money, and tokens otherwise. Max
                // picks the price that isn't zero: 0 money and 50 tokens give 50, measured in
                // tokens.
                Assert.Equal(Math.Max(livery.CostMoney, livery.PaddockTokens),
                    GetPrice(account, livery.CostMoney > 0 ? CurrencyType.Money : CurrencyType.Tokens,
                        () => carFunctions.Liveries_PurchaseLivery(new() { liveryID = livery.ID }), orderCount: 2));
            }
        });
    }

    /// <summary>
    /// Sends an order once, or several times in a row, and returns what the
    /// player has paid in all. An order that is sent twice must cost money only once.
    /// </summary>
    private static int GetPrice(ServerFunctionCall account, CurrencyType currency, Action order, int orderCount = 1)
    {
        const int wealth = 1_000_000_000;
        // Both balances are filled up at each call, so no order fails for want of money, but what
        // the player had before is lost. Only the given currency is measured; a charge in the
        // other one isn't noticed here.
        account.Player[CurrencyType.Money] = account.Player[CurrencyType.Tokens] = wealth;
        for (var press = 0; press < orderCount; press++) order();
        return wealth - account.Player[currency];
    }

    [Fact]
    public void Rewards_of_money_and_materials_are_added_to_what_the_player_has()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Relies on the order of the enum: the types before Livery are amounts that can be
            // added up, and the check makes sense only for these. A new type placed before Livery
            // is tested automatically.
            foreach (var type in Enum.GetValues<GlobalPlayerReward.RewardType>()
                .Where(type => type < GlobalPlayerReward.RewardType.Livery))
            {
                var owned = account.GetOwnedAmount(type);
                account.GiveReward(new GlobalPlayerReward { rewardType = type, rewardValue = 2 });
                // Owning something already matters here, because a reward that replaced the amount
                // would give 2 instead of owned + 2.
                Assert.Equal((type, owned + 2), (type, account.GetOwnedAmount(type)));
            }
        });
    }

    /// <summary>
    /// The limit is 10: 7 + 3 just fits, but 8 + 3 doesn't. Then the whole prize is changed and not
    /// only the excess, so 8 owned give no research and 3 times 5 = 15 tokens.
    /// </summary>
    [Theory]
    [InlineData(7, 3, 0)]
    [InlineData(8, 0, 15)]
    [InlineData(10, 0, 15)]
    public void A_prize_of_instant_research_is_paid_in_tokens_if_it_does_not_fit(int owned, int research, int tokens)
    {
        using var career = new TestCareer();
        career.EditAccount(account => account.Player[CurrencyType.InstantResearchTokens] = owned);
        // Taken after the starting amount is set, so that only the prize makes a difference.
        var before = career.Balances;
        career.EditAccount(account => account.GivePrize(new GlobalPlayerReward
            { rewardType = GlobalPlayerReward.RewardType.InstantResearchTokens, rewardValue = 3 }));
        Assert.Equal((research, tokens), (career.Balances["IR"] - before["IR"], career.Balances["PT"] - before["PT"]));
    }

    /// <summary>
    /// The tokens replace what it takes to train a driver: 12 tokens for each boost that
    /// gives him the experience for his levels, and one for each 400 that the levels cost.
    /// </summary>
    [Fact]
    public void A_player_gets_tokens_once_for_a_driver_who_was_removed_from_the_game()
    {
        using var career = new TestCareer();
        // At level 8, the experience is worth 8 * 12 = 96 tokens and the cost of the levels 1
        // more, so the player must get 97.
        const int level = 8, tokensForExperience = level * 12, tokensForLevelCosts = 1;
        career.EditAccount(account => account.Driver("DC18").State.Level = level);
        // The group also names two drivers for whom the expected sum contains nothing, so the
        // tokens come from DC18 alone.
        career.Publish("RemovedDrivers_2024.1.0",
            new DriverRemovalGroup[] { new() { GroupId = 1, DriverIds = ["DC18", "DC40", "DC1"] } });
        // Asks twice. If the first payment weren't remembered, the sum below would be 97 tokens
        // too high.
        for (var i = 0; i < 2; i++) career.Call(server => server.Driver_CollectDriverCompensation(new()));
        Assert.Equal(TestCareer.StartTokens + tokensForExperience + tokensForLevelCosts, career.Tokens);
    }

    [Fact]
    public void Every_sponsor_pays_what_he_has_offered()
    {
        using var career = new TestCareer(series: 6);
        career.EditAccount(account =>
        {
            var sponsorFunctions = new SponsorFunctions(account);
            // Goes through both options of each tier. OpenTier begins each round afresh, so the
            // sponsor who was collected before doesn't matter.
            for (var tier = 0; tier < account.HeadquartersBonuses.GetSponsorSlotCount(); tier++)
            for (var option = 0; option < 2; option++)
            {
                account.Sponsor.OpenTier(tier);
                var offers = sponsorFunctions.Sponsor_GetOptions();
                Assert.Equal((tier, tier), (offers.A!.tier, offers.B!.tier));
                sponsorFunctions.Sponsor_SelectOption(new() { optionIndex = option });
                // Two conditions must hold before a sponsor pays: the race is complete and his
                // time is over. Each refusal here tests a state in which at least one of them is
                // still missing.
                Assert.Throws<RefusedException>(() => sponsorFunctions.Sponsor_Collect(new()));
                account.Sponsor.raceComplete = true;
                Assert.Throws<RefusedException>(() => sponsorFunctions.Sponsor_Collect(new()));
                account.Sponsor.endTime = 0;
                var money = account.Player.Money;
                var tokens = account.Player.Tokens;
                // The reward depends on the series, and 6 must match the series in which the
                // career was created.
                var offeredReward = (option == 0 ? offers.A : offers.B).GetSeriesReward(6);
                sponsorFunctions.Sponsor_Collect(new());
                Assert.Equal((offeredReward.money, offeredReward.tokens),
                    (account.Player.Money - money, account.Player.Tokens - tokens));
            }
            // After the last tier of sponsors, the player has to run another
            // race before he can choose a sponsor of the first tier again.
            Assert.Equal(SponsorState.Locked, account.Sponsor.state);
            Race(account);
            Assert.Equal((SponsorState.Choosing, 0), (account.Sponsor.state, account.Sponsor.tier));
        });
    }

    /// <summary>A driver who was promised the better car is angry if he has the worse one.</summary>
    [Theory]
    [InlineData(GameEnums.CarQuality.Best, true, true)]
    [InlineData(GameEnums.CarQuality.Best, false, false)]
    [InlineData(GameEnums.CarQuality.Equal, true, false)]
    public void A_driver_is_angry_only_if_he_has_the_worse_car_despite_a_promise(GameEnums.CarQuality promisedCar,
        bool hasWorseCar, bool isAngry)
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // The second driver has the second car. Five points more for a part of the first car
            // make his car the worse one, and five points more for his own make it the better one.
            var driver = account.Driver(account.CurrentTeam.Drivers[1].ItemId).State;
            driver.Contract!.CarQuality = promisedCar;
            (hasWorseCar ? account.Parts.CarParts.Car1 : account.Parts.CarParts.Car2)[0].performance += 5;
            // The mood is decided when a race is settled, so the promise and the parts must be set
            // before.
            Race(account);
            Assert.Equal(isAngry,
                driver.TemporaryTraits.Exists(trait => trait.ID == TraitIds.GetTraitIDFromDesignString("DS20")));
        });
    }

    [Fact]
    public void A_win_pays_all_prizes_and_bonuses_whichever_car_wins()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Each championship is won once by the first car and once by the second, with the
            // other car in ninth place. Series of the end game are left out.
            foreach (var series in account.Content.Ladder.Series.Where(series => !series.EndGame))
            foreach (var championship in series.Championships.Select(id => account.Content.Championship(id)!))
            foreach (var (first, second) in new[] { (1, 9), (9, 1) })
            {
                // One point is missing for the promotion, so this single win must bring it. The
                // data is replaced in each round, because the previous win has moved the player
                // on.
                account.Player.Set(PlayerDataKeys.CHAMPIONSHIP_DATA, new PlayerChampionshipData
                {
                    Series = series.ID, Championship = championship.ID, HasJoinedSeries = true,
                    ChampionshipPoints = { [championship.IDString] = championship.PointsForPromotion - 1 },
                });
                account.Player[CurrencyType.Money] = account.Player[CurrencyType.Tokens] = 1_000_000;
                // Set to false beforehand, so that the check below sees that the race has changed
                // it.
                foreach (var driver in account.CurrentDrivers) driver.State.IsWillingToRenewContract = false;
                RaceOutcomes.Store(account,
                    new()
                    {
                        Mode = GameModes.Championship, Championship = championship.ID, Series = series.ID, Objective = 1
                    },
                    RaceOutcomes.Create(
                        new() { D1Pos = (byte)first, D2Pos = (byte)second, Q1 = (short)first, Q2 = (short)second },
                        []));
                var result = RaceResultProcessor.SettleLastRace(account).RewardsResult;

                var prizes = account.Content.FindRacePrizeTable(championship.PerRacePaymentID)!;
                Assert.True(result is { P: true, Promoted: true });
                // Because the team has reached its sponsor's target, both drivers want to stay.
                Assert.All(account.CurrentDrivers, driver => Assert.True(driver.State.IsWillingToRenewContract));
                // RD is the time when the shop's special offer for the new tier ends.
                if (account.CareerProgress.Series > series.ID)
                    Assert.Equal(account.FromNow(TimeSpan.FromDays(2)), result.RD);
                // The sum is the same whichever car wins: prizes for places 1 and 9, the sponsor's
                // bonus and the promotion bonus. Tokens come from the promotion alone.
                Assert.Equal(
                    (prizes.GetPrizeMoney(1) + prizes.GetPrizeMoney(9) + series.SponsorBonus + championship.PromotionBonus,
                        championship.PromotionBonusTokens),
                    (account.Player.Money - 1_000_000, account.Player.Tokens - 1_000_000));
            }
        });
    }

    [Fact]
    public void Drivers_traits_increase_race_rewards_as_stated()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Trait 0 serves as the point of comparison: a race that is run in the same way, but
            // without any of the bonuses tested below.
            var resultWithoutTrait = RaceWithTrait(0);
            // A driver who finishes one place further ahead gains 5 more points of experience.
            Assert.Equal(5,
                resultWithoutTrait.DriverResults[0].GainedXP - resultWithoutTrait.DriverResults[1].GainedXP);
            // Takes the traits that have at least one of these four bonuses. A trait may have
            // several, and those it lacks count as 0, so the checks also show that it gives
            // nothing else of this kind.
            foreach (var trait in account.Content.StatsTraitsById.Values.Where(trait =>
                trait.B.Keys.Any(bonus => bonus is "PRZMNY" or "XPRATE" or "TMXPRATE" or "EXTRA_MAT")))
            {
                var result = RaceWithTrait(trait.ID);
                Assert.Equal((GetBonus("PRZMNY"), GetBonus("EXTRA_MAT")),
                    (result.RewardsResult.RewardsDelta.TraitMoney,
                        result.RewardsResult.DC!.TraitDeltas.Sum(extra => extra.Items.Count)));
                // The second driver has the trait. XPRATE raises his own experience and TMXPRATE
                // that of his team-mate: with a rate of 20, 50 points become 60.
                Assert.Equal((resultWithoutTrait.DriverResults[0].GainedXP * (100 + GetBonus("TMXPRATE")) / 100,
                        resultWithoutTrait.DriverResults[1].GainedXP * (100 + GetBonus("XPRATE")) / 100),
                    (result.DriverResults[0].GainedXP, result.DriverResults[1].GainedXP));

                int GetBonus(string bonus) => trait.B.GetValueOrDefault(bonus);
            }

            PostRaceProcessingResult RaceWithTrait(int trait)
            {
                // The traits of both drivers are replaced before each race, so neither the
                // previous trait nor one that a race has added has any effect.
                foreach (var driverInCar in account.CurrentTeam.Drivers)
                    account.Driver(driverInCar.ItemId).State.TemporaryTraits =
                        driverInCar == account.CurrentTeam.Drivers[1] ? [new() { ID = trait }] : [];
                return Race(account);
            }
        });
    }

    [Fact]
    public void Memberships_give_their_stated_money_tokens_and_experience()
    {
        using var career = new TestCareer();
        career.EditAccount(account =>
        {
            // Measured before the first membership is given, as the basis for the multipliers
            // below.
            var regularExperience = Race(account).DriverResults[1].GainedXP;
            foreach (var kind in account.Server.TitleData.GetData<Dictionary<string, VIPData>>("VIP").Values)
            {
                // Only the membership that is being tested may count, so the previous one is
                // revoked. ToArray makes a copy, because revoking changes the list that is being
                // searched.
                foreach (var item in account.Player.Items.Where(VipMembershipRules.IsMembership).ToArray())
                    account.Player.Revoke(item);
                // A kind with 0 days gets no end date at all.
                VipMemberships.GiveVipMembership(account, kind.ID, "V",
                    kind.Days > 0 ? account.Now.AddDays(kind.Days) : null);
                // Read after the membership is given, so that only the collected reward is
                // counted.
                var money = account.Player.Money;
                var tokens = account.Player.Tokens;
                new RewardFunctions(account).VIP_CollectReward();
                Assert.Equal((kind.Money, kind.Tokens), (account.Player.Money - money, account.Player.Tokens - tokens));
                // The multiplied experience is cut down to a whole number: 35 points with a factor
                // of 1.5 make 52.5, of which the driver gets 52.
                Assert.Equal((int)(regularExperience * kind.XP), Race(account).DriverResults[1].GainedXP);
            }
        });
    }
}
