/*
 * Compares the cards that are active below the unlock dialog's node with the drivers and
 * strategies that the series data lists for the same tier.
 */
using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>Pages show all that there is, and go with it while somebody looks at them.</summary>
public class WhatPagesSayTests : InterfaceTest
{
    [Fact]
    public void A_tier_shows_every_card_that_it_unlocks()
    {
        // The tier with the most drivers is the one where a missing card is likeliest.
        var tier = Enumerable.Range(0, 7).MaxBy(id => Game.instance.seriesManager.GetSeriesData(id)!.GetAllDriversUnlocked().Count);
        var (series, unlocks) = (Game.instance.seriesManager.GetSeriesData(tier)!, Dialogs.GetDialog<UnlocksDialogBox>()!);
        unlocks.Show(tier, 0, true);
        Seconds(.2f);
        Assert.Equal((series.GetAllDriversUnlocked().Count, series.GetAllStrategiesUnlocked().Count),
            (unlocks.Node.Below<DriverCard>(alsoInactive: false).Count(), unlocks.Node.Below<StrategyCard>(alsoInactive: false).Count()));
    }
}
