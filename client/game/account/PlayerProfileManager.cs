using Career;

/// <summary>The six catalogues of cosmetics for player profiles. Items are found by type and ID.</summary>
public sealed class PlayerProfileManager
{
    private static readonly (string Type, string Asset)[] CosmeticCatalogueAssets =
    [
        ("logo", "PlayerLogos"),
        ("logobackground", "PlayerLogoBackgrounds"),
        ("livery", "Liveries"),
        ("cardbacking", "CardThemesImages"),
        ("banner", "PlayerBanners"),
        ("motto", "PlayerMottos"),
    ];

    private readonly GenericCosmeticAsset?[] mCosmeticCatalogues = new GenericCosmeticAsset?[(int)CosmeticType.Count];

    public PlayerProfileManager() => ReturnAllProfileImages();

    public void OnStart() => LoadAsset();

    public static PlayerProfileManager Load()
    {
        var manager = new PlayerProfileManager();
        manager.LoadAsset();
        return manager;
    }

    public void LoadAsset()
    {
        for (var i = 0; i < mCosmeticCatalogues.Length; i++)
            mCosmeticCatalogues[i] =
                AssetBundleManager.instance.GetAsset<GenericCosmeticAsset>(CosmeticCatalogueAssets[i].Asset,
                    AssetBundleNames.CARD_IMAGES);
    }

    public GenericCosmeticAsset? GetAsset(CosmeticType type) => (uint)type < (uint)mCosmeticCatalogues.Length
        ? mCosmeticCatalogues[(int)type]
        : throw new ArgumentOutOfRangeException(nameof(type), $"Enum value not implemented: {type}");

    public GameEnums.Rarity GetRarity(CosmeticType type, string id)
    {
        if (GetAsset(type)?.GetEntry(id) is { } item) return item.rarity;
        Debug.LogWarning($"Could not find entry for ID: {id}");
        return GameEnums.Rarity.Count;
    }

    public int GetItemCount(CosmeticType type) => GetAsset(type)?.GetAllItems().Count ?? 0;
    public string GetRandomItemID(CosmeticType type, Random random) => GetAsset(type)?.GetRandomID(random) ?? "";
    public string GetDataForItem(CosmeticType type, string id) => GetAsset(type)?.GetDataObject(id) ?? "";

    public string GetLiveryCosmeticIDFromData(int liveryId) =>
        GetAsset(CosmeticType.livery)?.GetCosmeticIDFromData($"{liveryId}") ?? "";

    public int GetLiveryIDFromCosmeticID(string cosmeticId) =>
        int.TryParse(GetDataForItem(CosmeticType.livery, cosmeticId), out var livery) ? livery : -1;

    public static CosmeticType GetCosmeticType(Career.CosmeticItem item) =>
        Array.FindIndex(CosmeticCatalogueAssets, entry => entry.Type == item.ItemType.ToLowerInvariant()) is >= 0
            and var type
            ? (CosmeticType)type
            : CosmeticType.Count;

    // ---- Profile pictures of computer teams ----

    private const int MAX_BOT_FB_IMAGES = 3;
    private readonly ProfileImagesAsset mFBProfileImages = new();
    private readonly List<int> mAvilableFBProfiles = [];
    private int mNumFBPicsAssigned;

    /// <summary>
    /// Makes all profile pictures available for computer teams again. Call before the teams of a race are set up.
    /// </summary>
    public void ReturnAllProfileImages()
    {
        mAvilableFBProfiles.Clear();
        mAvilableFBProfiles.AddRange(Enumerable.Range(0, mFBProfileImages.FBProfileImages.Length));
        mNumFBPicsAssigned = 0;
    }

    /// <summary>
    /// Chooses a profile picture for a computer team at random. Returns null for most
    /// teams. They show their badge instead, as most players do.
    /// </summary>
    public Sprite? AssignProfileImage(Random random)
    {
        // Always draw both random numbers, even if the team gets no profile picture. Otherwise, the
        // team's later random values would depend on how many pictures other teams already have.
        var hasPicture = random.NextDouble() < .5;
        var randomForPicture = random.NextDouble();
        if (!hasPicture || mNumFBPicsAssigned >= MAX_BOT_FB_IMAGES || mAvilableFBProfiles.Count == 0) return null;
        return TakeFromAvailablePictures(mAvilableFBProfiles[(int)(randomForPicture * mAvilableFBProfiles.Count)]);
    }

    /// <summary>
    /// Assigns the picture with this name to an opponent in a tutorial race. Such an
    /// opponent always has the same picture. Returns null if there is no such picture.
    /// </summary>
    public Sprite? AssignProfileImage(string spriteName) =>
        mFBProfileImages.GetImageIndex(spriteName) is >= 0 and var picture ? TakeFromAvailablePictures(picture) : null;

    private Sprite TakeFromAvailablePictures(int picture)
    {
        mNumFBPicsAssigned++;
        mAvilableFBProfiles.Remove(picture);
        return mFBProfileImages.FBProfileImages[picture].Picture;
    }
}
