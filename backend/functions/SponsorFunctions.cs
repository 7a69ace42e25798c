/*
 * Leads a sponsor contract through its states. Sponsor_GetOptions draws two offers while the state
 * is Choosing, Sponsor_SelectOption signs one and starts its clock, and Sponsor_Collect pays it
 * and opens the next tier or locks the sponsor. All three work on call.Sponsor, and offers must be
 * drawn before one can be signed.
 */
using Career;

namespace Backend;

public sealed class SponsorFunctions(ServerFunctionCall call) : ISponsorFunctions
{
    /// <summary>
    /// Two sponsors' offers, between which the player can choose. They stay the same until he signs one.
    /// </summary>
    public SponsorOptionResponse Sponsor_GetOptions()
    {
        if (call.CareerProgress.Series < call.Number("SponsorsUnlockTier"))
            throw new RefusedException("You haven't unlocked sponsors yet.");
        var sponsor = call.Sponsor;
        if (sponsor.state != SponsorState.Choosing)
            throw new RefusedException("There are no sponsors to choose from at the moment.");
        // A negative optionA means that nothing has been drawn yet. Storing the drawn IDs keeps
        // later calls from drawing again.
        if (sponsor.optionA < 0)
        {
            // One offer is among those that pay the most money, the other among those
            // that pay the most tokens, and they never come from the same company.
            var money = call.Random.Pick(Best(pay => pay.money));
            var tokens =
                call.Random.Pick(Best(pay => pay.tokens).FindAll(objective => objective.logoID != money.logoID));
            sponsor.optionA = money.ID;
            sponsor.optionB = tokens.ID;
        }
        return new() { A = FindObjective(sponsor.optionA), B = FindObjective(sponsor.optionB) };

        // Keeps all objectives that tie for the highest pay: of 100, 300 and 300, both with 300
        // remain. The tier needs at least one objective, or there is no group to take.
        List<SponsorObjective> Best(Func<SponsorSeriesData, int> pay) =>
        [
            .. call.Content.Sponsors.Objectives.Where(objective => objective.tier == sponsor.tier)
                .GroupBy(objective => pay(objective.GetSeriesReward(call.CareerProgress.Series)))
                .MaxBy(group => group.Key)!
        ];
    }

    private SponsorObjective FindObjective(int id) =>
        call.Content.Sponsors.Objectives.Find(objective => objective.ID == id)!;

    public SponsorPlayerData Sponsor_SelectOption(RequestSponsorSelectOption request)
    {
        var sponsor = call.Sponsor;
        // A repeated request gets the running contract back, so it can neither restart the clock
        // nor switch the sponsor.
        if (sponsor.state == SponsorState.InProgress) return sponsor;
        if (sponsor.state != SponsorState.Choosing || sponsor.optionA < 0)
            throw new RefusedException("There is no sponsor offer to sign at the moment.");
        // Dividing by 60.0 rather than 60 keeps fractions of a minute: 90 becomes 1.5.
        var minutes = call.Content.Sponsors.Timings[sponsor.tier].seriesTimes[call.CareerProgress.Series] / 60.0;
        sponsor.state = SponsorState.InProgress;
        sponsor.sponsorID = request.optionIndex == 0 ? sponsor.optionA : sponsor.optionB;
        sponsor.startTime = call.NowMs;
        sponsor.endTime = call.MinutesFromNow(minutes);
        sponsor.raceComplete = false;
        return sponsor;
    }

    public SponsorCollectionResponse Sponsor_Collect(RequestRushProject request)
    {
        AdvertRules.RefuseAdvertAsPayment(request.WatchAd);
        var sponsor = call.Sponsor;
        // In any other state nothing is paid and the reply just shows the current balances, so
        // collecting twice pays once.
        if (sponsor.state == SponsorState.InProgress)
        {
            if (!sponsor.raceComplete || !call.IsDue(sponsor.endTime))
                throw new RefusedException("The sponsor's contract is still running.");
            // The pay follows the series the player is in now, not the one in which he signed.
            var reward = FindObjective(sponsor.sponsorID).GetSeriesReward(call.CareerProgress.Series);
            call.Player.Earn(CurrencyType.Money, reward.GetMoneyAtContractEnd(call.HeadquartersBonuses));
            call.Player.Earn(CurrencyType.Tokens, reward.GetTokensAtContractEnd(call.HeadquartersBonuses));
            // Tiers count from 0. With three slots, tier 1 is followed by tier 2, but after tier 2
            // the check 3 < 3 fails and the sponsor is locked.
            if (sponsor.tier + 1 < call.HeadquartersBonuses.GetSponsorSlotCount())
                sponsor.OpenTier(sponsor.tier + 1);
            else
            {
                // Locked is set after OpenTier, so that it holds whatever state OpenTier leaves.
                sponsor.OpenTier(sponsor.tier);
                sponsor.state = SponsorState.Locked;
            }
        }
        return new() { playerData = sponsor, reward = new() { MN = call.Player.Money, PT = call.Player.Tokens } };
    }
}
