using Career;

/// <summary>A lesson for one of the two drivers: so much experience, and the levels that come of it.</summary>
public sealed class StoreScreenDriverXP : StoreOffer
{
    private StoreScreenDriverXP(int driverIndex, DriverInventoryItem driver)
    {
        var career = Game.instance.titleDataManager.career;
        var boost = DriverRules.GetExperienceBoost(career, driver.itemId, driver.state);
        var (gain, levels) = (Localisation.With(Texts.DriverExperience, boost), DriverRules.GetLevelsInReach(career, driver.itemId, driver.state, boost));
        if (levels > 0) gain += $", {Localisation.With(Texts.NewLevel, driver.level + levels + 1)}";
        (Title, Text, Icon, Colour, Crate) = (driver.name, gain, "helmet", Theme.Hex("D08A4A"), true);
        Closed = !DriverRules.CanLearnMore(career, driver.itemId, driver.state);
        if (Closed) Text = Localisation.Localise(Texts.HighestLevel);
        else Progress = (driver.state.XP + boost, boost, Math.Max(1, driver.xpRequiredToLevelUp));
        Price = new() { title = Texts.BuyXp, what = Texts.BuyXp, tokens = Game.instance.titleDataManager.balanceDataTable.purchaseXPTokensCost, transactionType = Transaction.Type.Debit };
        Press = () => DriverXP.PurchaseDriverXP(driverIndex, Game.instance.storeManager.RefreshStoreScreen);
    }

    public static IEnumerable<StoreOffer> All()
    {
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (Game.instance.player.team.GetCar(car).driver is { } driver) yield return new StoreScreenDriverXP(car, driver);
    }
}
