using Career;

/// <summary>A catalogue of looks for profiles: logos, banners, mottos, liveries.</summary>
public sealed class GenericCosmeticAsset
{
    public List<CosmeticContainer> commonDataContainer = [];

    public List<CosmeticContainer> Items => commonDataContainer;
}

public sealed class CosmeticContainer
{
    public string ID = "";
    public int IntID;
    public GameEnums.Rarity rarity;

    /// <summary>What it shows: a picture's name, a text, or a livery's number.</summary>
    public string data = "";
    public bool isVisible;
}

/// <summary>Looks that a long career earns.</summary>
[NotYet("Rewards for a long career")]
public sealed class PlayerCareerRewards
{
    public void OnAssetBundlesLoaded() { }
}

/// <summary>The looks that the player has and wears.</summary>
[NotYet("The player's own looks")]
public sealed class PlayerCosmetics;
