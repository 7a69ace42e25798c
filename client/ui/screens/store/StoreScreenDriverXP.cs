using Career;

/// <summary>Sells experience to one of the team's two drivers, and says how many levels he gains by it.</summary>
public sealed class StoreScreenDriverXP : StoreOffer
{
    private StoreScreenDriverXP(int driverIndex, DriverInventoryItem driver)
    {
        var career = Game.instance.titleDataManager.career;
        Closed = !DriverRules.CanLearnMore(career, driver.itemId, driver.state);
        (Title, Driver, Icon, Colour) = (driver.name, DriverFaces.Of(driver), "", Theme.Hex("D08A4A"));
        if (driver.isAtMaxLevel) Text = Localisation.Localise(Texts.HighestLevel);
        else
        {
            // A driver who already has the experience for all remaining levels gains nothing.
            var boost = Closed ? 0 : DriverRules.GetExperienceBoost(career, driver.itemId, driver.state);
            Text = Localisation.Format(Texts.NewLevels, DriverRules.GetLevelsInReach(career, driver.itemId, driver.state, boost));
            if (boost > 0) Text = $"{Localisation.Format(Texts.XpGained, boost)}   {Text}";
            Progress = (driver.state.XP + boost, boost, Math.Max(1, driver.xpRequiredToLevelUp));
        }
        Price = new() { title = Texts.BuyXp, itemName = Texts.BuyXp, tokens = Game.instance.titleDataManager.balanceDataTable.purchaseXPTokensCost };
        Press = () => DriverXP.PurchaseDriverXP(driverIndex, Game.instance.storeManager.RefreshStoreScreen);
    }

    public static IEnumerable<StoreOffer> All()
    {
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (Game.instance.player.team.GetCar(car).driver is { } driver) yield return new StoreScreenDriverXP(car, driver);
    }
}
