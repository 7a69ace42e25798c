using Career;

/// <summary>Calculates contract terms, and formats them as text.</summary>
public static class ContractFormatter
{
    /// <summary>Returns a text that says what matters most to the driver in a contract.</summary>
    public static string GetPreferenceText(string driver) =>
        FormatPreference(DriverCareerRules.GetMostValuedContractTerm(driver));

    public static string FormatPreference(ContractPriority priority) => priority switch
    {
        ContractPriority.Pay => Texts.DriverWantsPay,
        ContractPriority.Staff => Texts.DriverWantsStaff,
        _ => Texts.DriverWantsShortContract,
    };

    /// <summary>The text that says why a driver won't sign, or after how many races he will talk again.</summary>
    public static string GetRefusalText(DriverInventoryItem driver)
    {
        if (driver.data.Removed) return Localisation.Localise(Texts.DriverRetiresAfterContract);
        if (!InventoryManager.IsUnlocked(driver.data)) return Localisation.Localise(Texts.DriverWantsHigherClass);
        Game.instance.userDataManager.IsDriverInCooldown(driver, out var races);
        return Localisation.Format(races == 1 ? Texts.TalksAgainInOneRace : Texts.TalksAgainInRaces, races);
    }

    /// <summary>Returns what it costs to sign a driver. Some drivers have traits that make this cheaper.</summary>
    public static int ApplySigningDiscount(DriverInventoryItem driver, int cost) =>
        driver.career.GetSigningCost(cost, ServerTime.GetCurrentServerTime());

    public static int GetMaxPatience(DriverInventoryItem driver) =>
        driver.career.ContractTerms.BasePatience
        + Game.instance.headquarters.bonuses.GetBonus(FrontendBonuses.Type.Extra_Patience);

    /// <summary>
    /// Shows a driver's patience as a row of segments. Each offer that he
    /// refuses fills one segment. When all are filled, he ends the talks.
    /// </summary>
    public static void ShowPatience(SegmentedBar segments, DriverInventoryItem driver)
    {
        segments.Count = GetMaxPatience(driver);
        segments.FilledCount = GetMaxPatience(driver) - driver.patience;
        segments.Color = Theme.Bad;
        segments.Node.Rect.Width = segments.Count * 13;
    }

    public static string FormatCarQuality(GameEnums.CarQuality quality) => Localisation.Localise(quality switch
    {
        GameEnums.CarQuality.Worst => Texts.CarQualityWorse,
        GameEnums.CarQuality.Best => Texts.CarQualityBetter,
        _ => Texts.CarQualityEqual
    });

    public static string FormatRaceCount(int races) =>
        Localisation.Format(races == 1 ? Texts.OneRace : Texts.Races, races);

    public static string FormatMoney(int money) => GameUtility.Cash(money);
    public static string FormatStaffCount(int staff) => $"{UIConstants.STAFF_ICON} {staff}";
}
