using Career;

/// <summary>Sells experience to one of the team's two drivers, and says how many levels he gains by it.</summary>
public sealed class StoreScreenDriverXP : StoreOffer
{
    private StoreScreenDriverXP(int driverIndex, DriverInventoryItem driver)
    {
        Closed = !driver.career.IsMoreExperienceUseful;
        Title = driver.name;
        Driver = DriverCardFactory.CreateCardData(driver);
        Icon = "";
        Colour = Theme.FromHex("D08A4A");
        if (driver.isAtMaxLevel)
            Text = Localisation.Localise(Texts.HighestLevel);
        else
        {
            // A driver who already has the experience for all remaining levels gains nothing.
            var xpGain = Closed ? 0 : driver.career.ExperienceBoost;
            Text = Localisation.Format(Texts.NewLevels, driver.career.GetReachableLevelCount(xpGain));
            if (xpGain > 0) Text = $"{Localisation.Format(Texts.XpGained, xpGain)}   {Text}";
            DriverExperienceAfterPurchase = (driver.state.XP + xpGain, xpGain, Math.Max(1, driver.xpRequiredToLevelUp));
        }
        Price = new()
        {
            title = Texts.BuyXp, itemName = Texts.BuyXp,
            tokens = Game.instance.titleDataManager.balanceDataTable.purchaseXPTokensCost
        };
        OnPress = () => DriverXP.PurchaseDriverXP(driverIndex, Game.instance.storeManager.RefreshStoreScreen);
    }

    public static IEnumerable<StoreOffer> All()
    {
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (Game.instance.player.team.GetCar(car).driver is { } driver)
                yield return new StoreScreenDriverXP(car, driver);
    }
}
