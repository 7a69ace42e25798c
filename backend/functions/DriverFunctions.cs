/*
 * Runs a driver's career with the team: negotiation, signing, renewal, experience, levels, skill
 * points and compensation for removed drivers. StartNegotiation sets the demanded DealPoint and
 * the patience, OfferContract rates an offer against them and stores it in DealOffer, and
 * Driver_HireDriver reads it back, charges the player and writes the contract. A failed or
 * abandoned deal goes through OffendDriver, which clears the negotiation and adds a cooldown that
 * blocks the next. CurrentTeam holds its own copies of level and skill points, so changes to a
 * driver in a car must be written there too.
 */
using Career;

namespace Backend;

/// <summary>The server functions for drivers: contracts, experience and levels.</summary>
public sealed class DriverFunctions(ServerFunctionCall call) : IDriverFunctions
{
    /// <summary>
    /// Becomes RacesRemaining of a new cooldown. Driver_SkipCooldown can end the cooldown earlier
    /// for tokens.
    /// </summary>
    private const int NegotiationCooldownRaceCount = 5;

    /// <summary>
    /// Success stays null for calls that aren't an answer to an offer. The reply lists the
    /// cooldowns of all drivers, not just this one's.
    /// </summary>
    private PlayfabContractResult CreateReply(CareerDriver driver, bool? success = null) => new()
    {
        driverContract = new()
        {
            Success = success, WillRenew = driver.State.IsWillingToRenewContract, Patience = driver.State.Patience,
            DealPoint = driver.State.DealPoint,
            ContractRaceCount = driver.State.ContractRaceCount, DealOffer = driver.State.DealOffer,
            Contract = driver.State.Contract,
            DriverCooldown = call.DriverNegotiationCooldowns,
        },
        traits = driver.State.TemporaryTraits, Version = driver.State.Version,
    };

    /// <summary>
    /// An entry in the list is enough, whatever its RacesRemaining says, so a cooldown ends when
    /// its entry is removed.
    /// </summary>
    private bool HasContractCooldown(string driver) =>
        call.DriverNegotiationCooldowns.Exists(cooldown => cooldown.DriverID == driver);

    /// <summary>
    /// Turns the index from an offer into a number of races. An index outside the list, such as -1,
    /// or 5 in a list of five, falls back to the configured default index, which must itself lie
    /// within the list.
    /// </summary>
    private int GetContractLength(int index)
    {
        var contractLengths = call.Content.RemoteConfigIntLists["DriverContractRaces"];
        return contractLengths[
            index >= 0 && index < contractLengths.Length ? index : call.Number("DefaultDriverContractLengthIndex")];
    }

    /// <summary>
    /// Gives one of the drivers with whom the team was founded his first contract, which costs nothing.
    /// </summary>
    public PlayfabContractResult Driver_InitContract(RequestDriverContract request)
    {
        var driver = call.Driver(request.DriverID);
        // Without this check, the free contract could be had for drivers who have to be negotiated
        // with.
        if (!NewAccount.Drivers.Contains(driver.ID))
            throw new RefusedException("Negotiate a contract with this driver first.");
        // An existing contract is left as it is, so a repeated call doesn't refill its races.
        if (driver.State.Contract == null)
        {
            driver.State.Contract = new()
            {
                CarQuality = GameEnums.CarQuality.Equal, Cost = 85,
                Length = GetContractLength(OfferTerms.StandardLength)
            };
            // ContractRaceCount holds the races that are left and starts at the full length; the
            // contract keeps the length for later renewals.
            driver.State.ContractRaceCount = driver.State.Contract.Length;
        }
        return CreateReply(driver);
    }

    /// <summary>
    /// Despite its name, this leaves a running negotiation as it stands, because StartNegotiation
    /// sets demand and patience just when none has begun.
    /// </summary>
    public PlayfabContractResult Driver_ResetContract(RequestDriverContract request)
    {
        var driver = call.Driver(request.DriverID);
        StartNegotiation(driver);
        return CreateReply(driver);
    }

    /// <summary>
    /// Starts contract negotiations with a driver. If they have already
    /// begun, they continue with the patience that he has left.
    /// </summary>
    private void StartNegotiation(CareerDriver driver)
    {
        if (HasContractCooldown(driver.ID))
            throw new RefusedException("This driver won't negotiate with you for a while.");
        // A DealPoint of 0 means that no negotiation is running. Asking again therefore doesn't
        // restore lost patience.
        if (driver.State.DealPoint == 0)
        {
            driver.State.DealPoint = driver.ContractTerms.DealPoint;
            driver.State.Patience = driver.ContractTerms.BasePatience;
        }
    }

    public PlayfabContractResult Driver_OfferContract(RequestOfferDriverContract request) =>
        OfferContract(request, false);

    /// <summary>
    /// Offers a driver a contract in the tutorial. The first new driver of a career accepts any offer.
    /// </summary>
    public PlayfabContractResult Tutorials_OfferContract(RequestOfferDriverContract request) =>
        OfferContract(request, call.Player.IsSigningFirstDriver);

    /// <summary>
    /// Judges an offer and stores the result, but neither charges the player nor writes a contract;
    /// Driver_HireDriver does both. With isAlwaysAccepted the rating is still stored, but doesn't
    /// decide.
    /// </summary>
    private PlayfabContractResult OfferContract(RequestOfferDriverContract request, bool isAlwaysAccepted)
    {
        var driver = call.Driver(request.DriverID);
        // Must come first: it refuses drivers with a cooldown and sets the DealPoint that the
        // rating is compared with.
        StartNegotiation(driver);
        if (!call.CareerProgress.IsItemUnlocked(call.Content, driver.Data))
            throw new RefusedException("This driver isn't available to your team yet.");
        var terms = request.Terms;
        // The terms are positions in lists, not amounts. Cost and Staff are later used as indices
        // into the driver's contract terms, so this check also guards those lookups.
        if (terms is not
            { CarQuality: >= 0 and <= 2, Cost: >= 0 and <= 4, Staff: >= 0 and <= 3, Length: >= 0 and <= 4 })
            throw new RefusedException("This isn't a valid contract offer.");
        // Equal cars can be offered by every team; the other two qualities need the headquarters
        // bonus.
        if (terms.CarQuality != (int)GameEnums.CarQuality.Equal
            && call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Negotiate_Car_Quality) == 0)
            throw new RefusedException("You can't offer a better car yet.");

        var row = driver.ContractTerms;
        // This merely compares; the money is taken in Driver_HireDriver.
        if (call.Player.Money < driver.GetSigningCost(row.Costs[terms.Cost], call.Now))
            throw new RefusedException("You don't have enough money.");

        var rating = DriverCareerRules.RateOffer(driver.ID, terms);
        // Rating and terms are stored together, so that Driver_HireDriver can sign exactly what
        // was rated without trusting a second set of terms from the request.
        driver.State.DealOffer = new RatedOffer(rating, terms).ToList();
        var accepted = isAlwaysAccepted || rating >= driver.State.DealPoint;
        // Store whether a new driver has accepted an offer, so that he can still be signed after a restart of the game.
        driver.State.IsHiringPending = accepted && call.CurrentTeam.Drivers.All(entry => entry.ItemId != driver.ID);
        // The patience drops just for a refused offer, because && skips the rest if it was
        // accepted. The bonus isn't stored but added at each test: with patience 2 and a bonus of
        // 1, the sums after three refusals are 2, 1 and 0, so the third ends the negotiation.
        if (!accepted && --driver.State.Patience
            + call.HeadquartersBonuses.GetBonus(FrontendBonuses.Type.Extra_Patience) <= 0)
        {
            // The negotiations have failed and are deleted, but the
            // reply still contains how far apart offer and demand were.
            var dealPoint = driver.State.DealPoint;
            // Must be read before OffendDriver, which empties both values.
            var offer = driver.State.DealOffer;
            OffendDriver(driver);
            var last = CreateReply(driver, false);
            last.driverContract.DealPoint = dealPoint;
            last.driverContract.DealOffer = offer;
            return last;
        }
        // After a refusal that leaves some patience, Success is false but the negotiation stays
        // open for another offer.
        return CreateReply(driver, accepted);
    }

    /// <summary>
    /// Returns the driver to the state without a negotiation and blocks a new one. Patience is
    /// refilled for the time after the cooldown. An existing cooldown is kept, so its remaining
    /// races don't start again.
    /// </summary>
    private void OffendDriver(CareerDriver driver)
    {
        driver.State.DealOffer = [];
        driver.State.DealPoint = 0;
        driver.State.IsHiringPending = false;
        driver.State.Patience = driver.ContractTerms.BasePatience;
        if (!HasContractCooldown(driver.ID))
            call.DriverNegotiationCooldowns.Add(new()
                { DriverID = driver.ID, RacesRemaining = NegotiationCooldownRaceCount });
        CareerMaintenance.ReopenDriverNegotiations(call);
    }

    /// <summary>
    /// Signs the contract that a driver has accepted. If he already drives the chosen car, his contract is renewed.
    /// </summary>
    public PlayfabContractResult Driver_HireDriver(RequestHireDriver request)
    {
        var driver = call.Driver(request.DriverID);
        var replacedDriver = call.Driver(request.DriverToReplaceID);
        // Refuses if no offer is stored or its rating is below the demand. The exception for the
        // first driver matches Tutorials_OfferContract, which accepts offers below the demand.
        if (RatedOffer.FromList(driver.State.DealOffer) is not var (rating, terms)
            || (rating < driver.State.DealPoint && !call.Player.IsSigningFirstDriver))
        {
            // If the driver already has this contract, the request was sent
            // twice, and the first one has succeeded. So report success again.
            if (CarAssignments.IsCardAssignedToCar(call.CurrentTeam, driver.ID) && driver.State.IsUnderContract
                && !driver.State.IsHiringPending)
                return CreateReply(driver);
            throw new RefusedException("This driver hasn't accepted your offer.");
        }
        if (Array.Find(call.CurrentTeam.Drivers, entry => entry.ItemId == replacedDriver.ID) is not { } driverInCar)
            throw new RefusedException("The driver to replace isn't in one of your cars.");
        // Prevents one driver from sitting in both cars. Naming the same driver twice is allowed
        // and means a renewal.
        if (replacedDriver != driver && CarAssignments.IsCardAssignedToCar(call.CurrentTeam, driver.ID))
            throw new RefusedException("This driver already drives your other car.");

        var row = driver.ContractTerms;
        var requiredStaffCount = row.Staff[terms.Staff];
        // The crew of the replaced driver becomes free and counts as available. If 4 are needed, 1
        // is free and the old crew has 3, then 1 + 3 is enough. In a renewal this is the driver's
        // own present crew.
        if (requiredStaffCount > FactoryRules.GetUnassignedStaffCount(call)
            + (replacedDriver.State.Contract?.Staff ?? 0))
            throw new RefusedException("You don't have enough free staff for this driver's crew.");
        // The last of the refusals above has passed here, and nothing in the driver's state has
        // changed yet.
        call.Player.Pay(CurrencyType.Money, driver.GetSigningCost(row.Costs[terms.Cost], call.Now));

        // The stored contract holds amounts and races looked up from the offer's indices, not the
        // indices themselves.
        driver.State.Contract = new()
        {
            CarQuality = (GameEnums.CarQuality)terms.CarQuality, Cost = row.Costs[terms.Cost],
            Staff = requiredStaffCount,
            Length = GetContractLength(terms.Length)
        };
        driver.State.ContractRaceCount = driver.State.Contract.Length;
        // Clearing the offer keeps it from being signed twice. A repeated request finds no offer
        // and gets the success reply further up, because the driver is in a car, under contract
        // and no longer pending.
        driver.State.DealOffer = [];
        driver.State.DealPoint = 0;
        driver.State.IsHiringPending = false;
        driver.State.IsWillingToRenewContract = true;
        driver.State.Patience = row.BasePatience;
        // Notes the level at which he signed, replacing the value from an earlier contract. The
        // next line removes his entry from the broken promises, so a new contract starts without
        // it.
        call.Player.Get(PrivateDataKeys.DriverLevelsAtSigning)[driver.ID] = driver.State.Level;
        call.Player.Get(PrivateDataKeys.BrokenPromises).Remove(driver.ID);

        // Put the new driver into the stored team now, because the game sends the whole new team only after this call.
        if (replacedDriver != driver)
        {
            // Overwrites the replaced driver's entry in place, so the new driver takes over his
            // car. Upgrades gets its own array, separate from the driver's Stats.
            driverInCar.ItemId = driver.ID;
            driverInCar.Level = driver.State.Level;
            driverInCar.Upgrades = [.. driver.State.Stats];
        }

        CareerMaintenance.ReopenDriverNegotiations(call);
        var reply = CreateReply(driver);
        // CreateReply doesn't fill in the money or the replaced driver's traits, so they are added
        // here.
        reply.MN = call.Player.Money;
        reply.replaced_driver_traits = replacedDriver.State.TemporaryTraits;
        return reply;
    }

    /// <summary>
    /// Call if the player doesn't sign a new driver who has accepted his offer. The driver is offended, and refuses to
    /// negotiate for some races. Does nothing if the driver has accepted no offer, or already drives for the player.
    /// </summary>
    public PlayfabContractResult Driver_PissOffDriver(RequestDriverContract request)
    {
        var driver = call.Driver(request.DriverID);
        // OffendDriver clears IsHiringPending, so a second call changes nothing more.
        if (driver.State.IsHiringPending) OffendDriver(driver);
        return CreateReply(driver);
    }

    /// <summary>
    /// Refills the races of the present contract on the same terms, without a negotiation.
    /// </summary>
    public RenewResult Driver_RenewContract(RequestDriverContract request)
    {
        var driver = call.Driver(request.DriverID);
        var contract = driver.State.Contract ?? throw new RefusedException("This driver has no contract to renew.");
        // A contract stored without a length gets the standard one; with 0, the comparison below
        // would find nothing to refill.
        if (contract.Length == 0) contract.Length = GetContractLength(OfferTerms.StandardLength);
        // If the contract already has its full number of races, nothing is charged, which also
        // covers a request that is sent twice.
        if (driver.State.ContractRaceCount < contract.Length)
        {
            var cost = driver.RenewalCost;
            // While races are left, the full cost is due. Once they are used up, the fee is fitted
            // to the player's money and tokens.
            var price = driver.State.ContractRaceCount > 0
                ? cost
                : EntryFees.GetAffordableFee(cost, call.Player.Money, call.Player.Tokens);
            // A driver who wants to negotiate can still be renewed at a reduced fee. For example,
            // with a cost of 1000 and an affordable fee of 600 the two differ and the renewal goes
            // through; at the full 1000 it is refused.
            if (!driver.State.IsWillingToRenewContract && price == cost)
                throw new RefusedException("This driver wants to negotiate a new contract.");
            call.Player.Pay(CurrencyType.Money, price);
            driver.State.ContractRaceCount = contract.Length;
        }
        return new() { MN = call.Player.Money, Cooldown = call.DriverNegotiationCooldowns };
    }

    public PlayfabSkipCooldownResult Driver_SkipCooldown(RequestSkipCooldown request)
    {
        // The player pays to end the driver's refusal to negotiate. If the driver no
        // longer refuses, charge nothing, because the call may have been sent twice.
        if (HasContractCooldown(request.DriverID))
        {
            var overall = call.Driver(request.DriverID).OverallRating;
            // The price depends on the driver's overall rating, through the same table that sets
            // the costs for levels and redistribution.
            call.Player.Pay(CurrencyType.Tokens,
                call.Content.BalancingValues.GetLevelCostsForOverallRating(overall)!.SkipWontSign);
            call.DriverNegotiationCooldowns.RemoveAll(cooldown => cooldown.DriverID == request.DriverID);
        }
        return new() { PT = call.Player.Tokens, Cooldown = call.DriverNegotiationCooldowns };
    }

    // ---- levels ----

    public DriverXPResults Driver_PurchaseXP(RequestPurchaseDriverXP request)
    {
        if (request.DriverIndex is not (0 or 1)) throw new RefusedException("Choose car 1 or car 2.");
        var driver = call.Driver(call.CurrentTeam.Drivers[request.DriverIndex].ItemId);
        // Keeps the player from paying tokens for experience that could no longer raise a level.
        if (!driver.IsMoreExperienceUseful)
            throw new RefusedException("This driver already has the experience for his highest level.");
        // The amount is read before XP changes, so the driver gets the boost that applied when the
        // call came in.
        var purchasedExperience = driver.ExperienceBoost;
        call.Player.Pay(CurrencyType.Tokens, call.Number("DriverXPPurchaseTokensCost"));
        driver.State.XP += purchasedExperience;
        return new() { PT = call.Player.Tokens, XP = driver.State.XP };
    }

    /// <summary>
    /// Tells whether the tutorial is close enough before the step with the free level-up.
    /// </summary>
    private bool IsLevelUpFree()
    {
        if (!call.Player.IsInTutorial || !call.Player.Has(PlayerDataKeys.CHECKPOINT_DATA_KEY)) return false;
        var steps = call.Server.TitleData.GetData<VersionedTutorialData>("TutorialData").Data;
        var last = steps.FindIndex(step => step.Id == TutorialData.FreeLevelUpStepId);
        var now = steps.FindIndex(step => step.Id == call.Player.Get(PlayerDataKeys.CHECKPOINT_DATA_KEY));
        // The step itself is excluded. If it has index 20 and the period is 3, steps 17 to 19 are
        // free, and 16 and 20 are not. If the tutorial data lacks that step, its index is -1 and
        // nothing is free.
        return now < last && last - now <= TutorialData.FreeLevelUpPeriodInSteps;
    }

    /// <summary>
    /// Raises a driver by one level. The request holds the points to add for this level, unlike in
    /// Driver_RespecDriver, where it holds the whole distribution.
    /// </summary>
    public UpgradeResponse Driver_UpgradeDriver(RequestUpgradeDriver request)
    {
        var driver = call.Driver(request.cardID);
        var overall = driver.OverallRating;
        // The row is chosen by the rating before the upgrade, and its XP and Price are read at the
        // present level, which gives the cost of the step to the next.
        var row = call.Content.BalancingValues.GetLevelCostsForOverallRating(overall)!;
        var level = driver.State.Level;
        // Comes before row.XP[level] is read, so a driver at his highest level gets a refusal and
        // not a lookup beyond his levels.
        if (level >= driver.HighestLevel) throw new RefusedException("This driver has reached his highest level.");
        if (driver.State.XP < row.XP[level]) throw new RefusedException("This driver needs more experience first.");
        CheckSkillPoints(request.stats, call.Number("UpgradePointsPerLevel"));
        // The new totals go into a separate array, so the driver's Stats stay untouched if the
        // limit check refuses them.
        var stats = driver.State.Stats.Zip(request.stats, (delta, points) => delta + points).ToArray();
        CheckSkillLimits(driver, stats);

        if (!IsLevelUpFree())
            call.Player.Pay(CurrencyType.Money, call.HeadquartersBonuses.ModifyDriverUpgradeCost(row.Price[level]));
        // Experience beyond the cost is kept: 130 XP with a cost of 100 leaves 30 for the next
        // level.
        driver.State.XP -= row.XP[level];
        driver.State.Stats = stats;
        driver.State.Level++;
        driver.State.IsWillingToRenewContract = false; // an improved driver wants to negotiate a new contract
        // Trait levels count from 0, so the highest is one below TRAIT_LEVELS, and at that point
        // no chance is drawn. The chance is worked out with the level that was just raised.
        if (driver.State.TraitLevel < DriverBalanceData.TRAIT_LEVELS - 1
            && call.Random.Chance(DriverCareerRules.GetTraitUpgradeChance(call.Content, driver.State.TraitLevel,
                driver.State.Level, call.HeadquartersBonuses)))
            driver.State.TraitLevel++;
        UpdateDriverInTeam(driver);
        return new()
        {
            ItemId = driver.ID, XP = driver.State.XP, Money = call.Player.Money, Stats = driver.State.Stats,
            Level = driver.State.Level,
            TraitLevel = driver.State.TraitLevel,
        };
    }

    /// <summary>
    /// Replaces the whole distribution of a driver's skill points without changing his level.
    /// </summary>
    public RespecResponse Driver_RespecDriver(RequestUpgradeDriver request)
    {
        var driver = call.Driver(request.cardID);
        // The points must match those earned so far: with 3 points per level, a driver at level 4
        // has exactly 12 to distribute.
        CheckSkillPoints(request.stats, call.Number("UpgradePointsPerLevel") * driver.State.Level);
        CheckSkillLimits(driver, request.stats);
        var version = driver.Data.Version;
        // Sending the distribution that he already has costs nothing.
        if (!driver.State.Stats.SequenceEqual(request.stats))
        {
            // Redistributing a driver's stats is free once after an update has changed his base values.
            if (driver.State.Version >= version)
                call.Player.Pay(CurrencyType.Tokens,
                    call.Content.BalancingValues.GetLevelCostsForOverallRating(driver.OverallRating)!.Respec);
            driver.State.Stats = [.. request.stats];
        }
        // The version is noted even if the points stay the same, and with that the free
        // redistribution for this version is used up.
        driver.State.Version = version;
        UpdateDriverInTeam(driver);
        return new()
            { ItemId = driver.ID, Tokens = call.Player.Tokens, Stats = driver.State.Stats, Version = version };
    }

    /// <summary>
    /// Expects six values that are not negative and add up to the given sum: for 3, [1, 1, 1, 0, 0,
    /// 0] passes and [4, -1, 0, 0, 0, 0] fails. Limiting each value first also keeps Sum from
    /// throwing an overflow error on huge numbers.
    /// </summary>
    private static void CheckSkillPoints(int[] points, int sum)
    {
        if (points.Length != 6 || points.Any(value => value < 0 || value > sum) || points.Sum() != sum)
            throw new RefusedException($"Distribute exactly {sum} points.");
    }

    /// <summary>
    /// The deltas are a driver's total points on top of his base values, not just those of one
    /// level: base 70 with delta 12 is tested as 82. Call CheckSkillPoints first, because Zip would
    /// ignore skills missing from a short array.
    /// </summary>
    private void CheckSkillLimits(CareerDriver driver, int[] deltas)
    {
        var data = driver.Data;
        if (data.Stats.Zip(deltas, (stat, delta) => stat + delta)
            .Any(value => value > DriverBalanceData.MAX_DRIVER_STAT_VALUE))
            throw new RefusedException($"No skill can be higher than {DriverBalanceData.MAX_DRIVER_STAT_VALUE}.");
    }

    /// <summary>
    /// Call after changing a driver's level or points. Drivers who aren't in a car have no entry in
    /// the team and are skipped.
    /// </summary>
    private void UpdateDriverInTeam(CareerDriver driver)
    {
        if (Array.Find(call.CurrentTeam.Drivers, entry => entry.ItemId == driver.ID) is { } driverInCar)
        {
            driverInCar.Level = driver.State.Level;
            driverInCar.Upgrades = [.. driver.State.Stats];
        }
    }

    // ---- drivers who leave the game ----

    public PlayerRewardResult Driver_CollectDriverCompensation(RequestDriverCompensation request)
    {
        // The stored number is the highest group already dealt with. If it is 2 and there are
        // groups 1 to 4, groups 3 and 4 are compensated.
        var version = call.Player.Get(PlayerDataKeys.REMOVED_DRIVERS);
        // OfType drops the null results of FindDriver, so removed drivers for whom it finds
        // nothing are left out of the compensation.
        var removedDrivers = call.Server.TitleData.GetData<DriverRemovalGroup[]>("RemovedDrivers")
            .Where(group => group.GroupId > version).SelectMany(group => group.DriverIds)
            .Select(call.FindDriver).OfType<CareerDriver>()
            .Select(driver => (driver.ID, driver.State.Level));
        call.Player.Earn(CurrencyType.Tokens,
            DriverCareerRules.GetCompensationForRemovedDrivers(call.Content, removedDrivers, call.HeadquartersBonuses));
        // Comes after the payment and marks the groups as handled, so another call finds no newer
        // group and no drivers to compensate.
        Driver_UpdateRemovedDriverLevel();
        return new() { PT = call.Player.Tokens };
    }

    /// <summary>
    /// Can also be called alone; it then marks the groups as handled without paying anything.
    /// </summary>
    public void Driver_UpdateRemovedDriverLevel()
    {
        var groupsOfRemovedDrivers = call.Server.TitleData.GetData<DriverRemovalGroup[]>("RemovedDrivers");
        // Max throws on an empty array of numbers, so without any groups the stored value is left
        // as it is.
        if (groupsOfRemovedDrivers.Length > 0)
            call.Player.Set(PlayerDataKeys.REMOVED_DRIVERS, groupsOfRemovedDrivers.Max(group => group.GroupId));
    }
}
