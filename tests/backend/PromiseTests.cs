/*
 * Compares promised amounts with what really changes in a test career: project descriptions,
 * dilemma answers, engine improvements and offers of the tournament shop. Three tests do their
 * work inside career.Arrange on the ServerCall itself, while the engine test arranges first and
 * then sends its wishes through career.Call. The pattern is the same throughout: bring the team
 * into a known state, act, and compare the difference with the authored number. Each test opens
 * its own career, so no state passes from one to another.
 */
using System.Globalization;
using System.Text.RegularExpressions;
using Backend;
using Career;
using VLTShared;

namespace Tests;

/// <summary>What is offered costs what it says, once, and brings what it says.</summary>
public class PromiseTests
{
    /// <summary>The number in a project's words is by how much something changes.</summary>
    [Fact]
    public void Projects_bring_what_their_words_promise()
    {
        using var career = new TestCareer();
        // The key is in the first column and the text in the third. Lines are split at every
        // comma, so a text is read only up to its first comma, and a row that is too short gives
        // null. A lookup accepts repeated keys; the Single call below is what rejects them.
        var words = File.ReadLines(ContentFolder.Path("texts", "Career.csv")).Select(line => line.Split(',')).ToLookup(row => row[0], row => row.ElementAtOrDefault(2));
        (int[] Projects, Func<ServerCall, double> Figure)[] promises =
        [
            ([10], call => call.Content.Engineers.GetPitStopTime(null, call.Bonuses)), ([11, 51, 93], call => call.Bonuses.GetDriverXPPerRaceBonus()),
            ([12], call => call.Bonuses.ModifyHireStaffCost(100)), ([21, 72], call => call.Bonuses.ModifyDriverUpgradeCost(100)),
            ([13], call => call.Bonuses.GetPartCost(100, 0)), ([41], call => call.Bonuses.GetPartCost(100, 1)), ([61], call => call.Bonuses.GetPartCost(100, 2)),
            ([23, 102], call => call.Bonuses.GetDurabilityBonus(PartType.Brakes)), ([52, 102], call => call.Bonuses.GetDurabilityBonus(PartType.Gearbox)),
            ([81, 102], call => call.Bonuses.GetDurabilityBonus(PartType.Suspension)), ([82], call => call.Bonuses.GetPerformanceBonus(PartType.Brakes)),
            ([90], call => call.Bonuses.GetPerformanceBonus(PartType.Gearbox)), ([101], call => call.Bonuses.GetPerformanceBonus(PartType.Suspension)),
            ([20, 70], call => call.Bonuses.GetEngineerSlotsBonus()), ([31, 91], call => call.Bonuses.GetEngineerContractRaces()),
            ([30, 63, 92], call => call.Bonuses.GetSponsorMoneyBonus()), ([53], call => call.Bonuses.GetSponsorPaddockBonus()), ([40, 80], call => call.Bonuses.GetSponsorTiers()),
            ([32], call => call.Bonuses.GetPartStaffCost(10)), ([71], call => call.Bonuses.GetProjectStaffCost(10)), ([100], call => call.Bonuses.GetCustomEngineStaffCost(10)),
            ([33, 103], call => call.Bonuses.GetFuelEfficiencyBonus()), ([42], call => call.Bonuses.GetTraitUpgradeBonus()),
        ];
        career.Arrange(call => Assert.All(promises, promise =>
        {
            // The absolute value lets one comparison serve both bonuses, which rise, and costs or
            // times, which fall. With([]) runs second, so each group leaves the team without
            // completed projects.
            var change = Math.Abs(With(promise.Projects) - With([]));
            // Each project must exist exactly once and its description key must have exactly one
            // row, otherwise Single throws. The sum may differ from the change only beyond the
            // third decimal place.
            Assert.Equal(promise.Projects.Sum(id => Number(words[call.Content.Projects.Projects.Single(project => project.id == id).desc].Single()!)), change, 3);

            double With(int[] projects)
            {
                call.Headquarters.CompletedProjects = [.. projects];
                // The bonuses must be refreshed after the list is replaced and before the figure
                // is read, because the figures are taken from the bonuses and not from the list.
                Housekeeping.RefreshBonuses(call);
                return promise.Figure(call);
            }
        }));

        // Takes the first number without its sign, which suits the absolute change above. The
        // invariant culture reads "0.5" alike on every machine. A text without digits counts as 1,
        // as for a project that adds a single thing.
        static double Number(string text) => Regex.Match(text, @"\d+(\.\d+)?") is { Success: true } number ? double.Parse(number.Value, CultureInfo.InvariantCulture) : 1;
    }

    [Fact]
    public void Every_answer_brings_what_stands_on_it()
    {
        using var career = new TestCareer();
        career.Arrange(call =>
        {
            var engineer = call.Headquarters.Engineer!;
            foreach (var dilemma in call.Content.Dilemmas)
                for (var i = 0; i < dilemma.options.Count; i++)
                {
                    (call.Player[CurrencyType.Money], call.Player[CurrencyType.Tokens]) = (10_000, 1_000);
                    (engineer.performance, engineer.reliability, engineer.pitstop) = (10, 10, 10);
                    Array.Fill(call.Materials.DevItems, 100);
                    // Experience is not reset like the other amounts, so its value before the
                    // answer is remembered instead.
                    var experience = call.Driver("DC40").State.XP;
                    // Placing the dilemma as the open question lets every one be answered at once,
                    // without waiting for the game to ask it.
                    call.Questions.Open = new() { Dilemma = dilemma };
                    new DilemmaFunctions(call).Dilemmas_SelectOutcome(new() { outcome = i });

                    var said = dilemma.options[i].outcome;
                    // An effect that is absent from the outcome is null and must leave its amount
                    // unchanged. XPBoth is checked on DC40 alone.
                    Assert.Equal((said.MN ?? 0, said.PT ?? 0, said.XPBoth ?? 0), (call.Player.Money - 10_000, call.Player.Tokens - 1_000, call.Driver("DC40").State.XP - experience));
                    Assert.Equal((said.EngineerPerf ?? 0, said.EngineerRel ?? 0, said.EngineerPit ?? 0), (engineer.performance - 10, engineer.reliability - 10, engineer.pitstop - 10));
                    // An outcome without materials must leave all nine amounts at 100, so it is
                    // compared with nine zeros.
                    Assert.Equal(said.Materials ?? [.. new int[9]], call.Materials.DevItems.Select(held => held - 100));
                }
        });
    }

    [Fact]
    public void Whatever_betters_an_engine_takes_its_materials_once()
    {
        using var career = new TestCareer(series: 6);
        EngineBalanceData engine = null!;
        career.Arrange(call =>
        {
            // The calls below need a trait to upgrade and a second mode in slot 1, since
            // ModeIndexInSlot = 1 counts from zero.
            engine = call.Content.Cards.Engines.First(card => card.Traits.Count > 0 && card.EngineModes[1].Ids.Length > 1);
            call.GiveCard(engine.ID);
            call.Headquarters.CompletedProjects = [50, 60];
            Housekeeping.RefreshBonuses(call);
            // The stock is far above what the test is meant to spend, so a wish should not fail
            // for want of materials.
            Array.Fill(call.Materials.DevItems, 9_999);
        });
        var trait = engine.Traits[0];
        Takes(engine.TSCost[0].DI, server => server.Engines_UpgradeEngineTopSpeed(new() { CardID = engine.ID }));
        Takes(engine.RelCost[0].DI, server => server.Engines_UpgradeEngineReliability(new() { CardID = engine.ID }));
        Takes(engine.FECost[0].DI, server => server.Engines_UpgradeEngineFuelEfficiency(new() { CardID = engine.ID }));
        // The first round pays the full price. The second repeats the same wishes for what the
        // team already has, and must cost nothing.
        foreach (var isNew in new[] { true, false })
        {
            Takes(isNew ? career.Server.Content.TraitCost(trait) : new int[9], server => server.Engines_UpgradeEngineTrait(new() { CardID = engine.ID, TraitID = trait }));
            Takes(isNew ? engine.EMCost[1].DI : new int[9], server => server.Engines_UnlockEngineMode(new() { ItemId = engine.ID, EngineModeSlot = 1, ModeIndexInSlot = 1 }));
        }

        void Takes(int[] price, Action<IServerFunctions> wish)
        {
            // Reads the stored amounts before and after the wish and subtracts them material by
            // material, so a charge on the wrong material fails even if the total is right.
            var before = career.Data<DevelopmentCurency>("DevelopmentCurrency").DevItems;
            career.Call(wish);
            Assert.Equal(price, before.Zip(career.Data<DevelopmentCurency>("DevelopmentCurrency").DevItems, (had, has) => had - has));
        }
    }

    [Fact]
    public void The_tournaments_shop_takes_its_tokens_once()
    {
        using var career = new TestCareer(series: 6);
        career.Arrange(call =>
        {
            call.Player[CurrencyType.TournamentTokens] = 10_000;
            var costs = call.Server.TitleData.Authored<TournamentStoreEntryCosts[]>("CosmeticCosts");
            foreach (var store in TournamentFunctions.Stores(call))
            {
                var livery = call.Content.Livery(store.liveryID)!;
                // The car is given before its livery is bought, so that the purchase can't depend
                // on what the team happened to own.
                call.GiveVehicle(livery.VehicleID);
                Takes(livery.TournamentTokens, () => new CarFunctions(call).Liveries_PurchaseTournamentLivery(new() { liveryID = livery.ID }));
                foreach (var offer in store.cosmeticIDs.Select(id => costs.Single(cost => cost.id == id)))
                    Takes(offer.cosmeticCost, () =>
                    {
                        // The type of the offer decides which function sells it: colours go to the
                        // custom engine, mottos and the rest to the cosmetics, where anything but
                        // a motto is bought as a logo.
                        if (offer.type == "Colour") new CustomEngineFunctions(call).CustomEngine_PurchaseColour(new() { CosmeticID = offer.id });
                        else new CosmeticFunctions(call).Cosmetics_PurchaseCosmetic(new() { cosmeticType = (int)(offer.type == "Motto" ? CosmeticType.motto : CosmeticType.logo), cosmeticID = $"{offer.cosmeticID}" });
                    });
            }

            void Takes(int price, Action buy)
            {
                var before = call.Player[CurrencyType.TournamentTokens];
                buy();
                // The second purchase asks for something already owned. If it were charged again,
                // the difference would be twice the price.
                buy();
                Assert.Equal(price, before - call.Player[CurrencyType.TournamentTokens]);
            }
        });
    }
}
