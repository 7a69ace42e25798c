using Career;

// This file handles contract cooldowns: the drivers who refuse to negotiate with the team for some races.
public sealed partial class UserDataManager
{
    private List<DriverCooldownData> mDriverContractCooldown = [];

    public bool IsDriverInCooldown(DriverInventoryItem driver, out int races_remaining)
    {
        var entry = mDriverContractCooldown.Find(cooldown => cooldown.DriverID == driver.itemId);
        races_remaining = entry?.RacesRemaining ?? 0;
        return entry != null;
    }

    public void UpdateDriverCooldownList(DriverContractResult contract_data)
    {
        if (contract_data.DriverCooldown != null) mDriverContractCooldown = contract_data.DriverCooldown;
    }

    public void UpdateDriverCooldownList(List<DriverCooldownData> cooldown_data) =>
        mDriverContractCooldown = cooldown_data;
}
