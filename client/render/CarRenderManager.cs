using Career;
using SkiaSharp;

/// <summary>
/// Has all that pages need to show a car: the catalogue of cars and liveries,
/// the player's livery, textures, and the scene in which cars are drawn.
/// </summary>
public sealed class CarRenderManager
{
    public const string FRONTEND_CAR_SCENE = "FrontendCar", PLAYER_LIVERY_PREF = PreferenceKeys.PlayerLivery;
    public const int PLAYER_LIVERY_DEFAULT = LiveryPropertiesEntry.DefaultLiveryID,
        shadowDownsample = 4,
        antiAliasing = 2;

    public static readonly LiveryDatabaseFile[] databaseFiles =
    [
        new("LiveryDatabase", "liveriesdata"),
        new("FELiveryDatabase", "feliverydata"),
        new("StockLiveryDatabase", "stockliverydata"),
        new("ConLiveryDatabase", "conliverydata"),
        new("RetroLiveryDatabase", "retroliverydata"),
    ];

    private readonly LiveryTextureCache mLiveryTextures = new();
    private VehicleAndLiveryDataAsset? mBalanceAndLiveryData;
    private LiveryDatabase mLiveryDatabase = new();
    private LiveryPropertiesEntry? mCachedLivery;
    private bool mIsLoaded, mIsEnable, mIsWaitingToShow;
    private int mVehicleCount;

    public static CarRenderManager instance =>
        Services.Current.App?.carRenderManager ?? (Services.Current.CarRenderer ??= new());

    public FrontendCarDisplay? carDisplay { get; private set; }
    public bool isLoaded => mIsLoaded;
    public bool isEnabled => mIsEnable;
    public LiveryDatabase liveryDatabase
    {
        get
        {
            LoadData();
            return mLiveryDatabase;
        }
    }
    public List<LiveryPropertiesEntry>? liveryData => VehicleCatalogue?.liveryData;
    public List<VehicleData>? vehicleData => VehicleCatalogue?.vehicleData;

    private VehicleAndLiveryDataAsset? VehicleCatalogue
    {
        get
        {
            LoadData();
            return mBalanceAndLiveryData;
        }
    }

    // ---- Loading and showing ----

    public void Load(Action? onComplete)
    {
        if (mIsLoaded)
        {
            onComplete?.Invoke();
            return;
        }
        LoadData();
        PreparePlayerCarMeshes();
        mIsWaitingToShow = false;
        if (!SceneLoader.IsRegistered(FRONTEND_CAR_SCENE))
            SceneLoader.Register(FRONTEND_CAR_SCENE, _ => new Node("FrontendCar").Add<FrontendCarDisplay>());
        var sceneLoad = SceneLoader.Load(FRONTEND_CAR_SCENE);
        App.instance.Run(WaitForMeshes());

        IEnumerator<Wait> WaitForMeshes()
        {
            while (!sceneLoad.Done || mMeshTasksByBodyAndUrgency.Values.Any(meshTask => !meshTask.IsCompleted))
                yield return Engine.Wait.NextFrame;
            OnSceneLoaded();
            onComplete?.Invoke();
        }
    }

    private readonly Dictionary<(string Body, bool First), Task> mMeshTasksByBodyAndUrgency = [];

    /// <summary>
    /// Starts to build the meshes of the player's car on other cores, while the game is still loading.
    /// </summary>
    public void PreparePlayerCarMeshes()
    {
        LoadData();
        if (mBalanceAndLiveryData != null)
            AreCarMeshesReady(GetLivery(Preferences.GetInt(PLAYER_LIVERY_PREF, PLAYER_LIVERY_DEFAULT)),
                inIsUrgent: true);
    }

    /// <summary>
    /// Whether the meshes of a car are ready, so that it can be drawn at once. The first call for
    /// a class of car starts to build them on other cores, which takes about a second.
    /// </summary>
    /// <param name="inIsUrgent">Whether to build these meshes before all others that are waiting.</param>
    public bool AreCarMeshesReady(LiveryPropertiesEntry? inLivery, bool inIsUrgent = false) =>
        AreCarMeshesReady(GetCarBodyType(inLivery), inIsUrgent);

    public bool AreCarMeshesReady(string body, bool inIsUrgent = false)
    {
        if (!World.Current.HasWindow) return true;
        if (!mMeshTasksByBodyAndUrgency.TryGetValue((body, inIsUrgent), out var meshTask))
            mMeshTasksByBodyAndUrgency[(body, inIsUrgent)] = meshTask =
                BackgroundWork.Start(() => Parallel.For(0, 4, BackgroundWork.ParallelLoopOptions, level =>
                {
                    if (level != CarMeshes.BlurredWheelDetailLevel)
                    {
                        CarMeshes.Body(body, level);
                        CarMeshes.Driver(body, level);
                    }
                    foreach (var front in (bool[])[true, false])
                    {
                        CarMeshes.GetWheel(body, front, null, level);
                        if (level == 0) CarMeshes.GetRim(body, front);
                    }
                }), inIsUrgent);
        return meshTask.IsCompleted;
    }

    /// <summary>
    /// Whether a car's meshes and its livery, painted at this size in pixels, are
    /// ready, so that it can be drawn at once. If not, other cores start to prepare them.
    /// </summary>
    public bool IsReady(LiveryPropertiesEntry inLivery, int inTextureSizePixels, int inNumber = 1,
        string? inSponsor = null, bool inIsUrgent = false) =>
        mLiveryTextures.IsTextureReady(GetPaint(inLivery, inNumber, inSponsor), GetCarBodyType(inLivery),
            inTextureSizePixels, inIsUrgent)
        & AreCarMeshesReady(inLivery, inIsUrgent);

    private void OnSceneLoaded()
    {
        carDisplay =
            (SceneLoader.FindNode(FRONTEND_CAR_SCENE)
                ?? throw new InvalidOperationException("The car's studio is missing.")).Get<FrontendCarDisplay>()!;
        if (GetLivery(Preferences.GetInt(PLAYER_LIVERY_PREF, PLAYER_LIVERY_DEFAULT)) is { } livery)
            mCachedLivery ??= livery;
        carDisplay.Setup();
        carDisplay.Node.SetActive(false);
        mIsLoaded = true;
        if (mIsWaitingToShow) Enable();
    }

    /// <summary>
    /// Loads the catalogue of cars and liveries if the asset bundles are ready. This is done before the
    /// studio, the scene in which cars are drawn, has been loaded, because pages need the catalogue earlier.
    /// </summary>
    private void LoadData()
    {
        var bundleManager = AssetBundleManager.instance;
        if (mBalanceAndLiveryData != null || bundleManager.state != AssetBundleManager.State.Finished) return;
        mBalanceAndLiveryData =
            bundleManager.GetAsset<VehicleAndLiveryDataAsset>("VehicleAndLiveryData", "vehicledata");
        if (mBalanceAndLiveryData == null) return;
        mLiveryDatabase = new();
        foreach (var file in databaseFiles)
            mLiveryDatabase.Merge(bundleManager.GetAsset<LiveryDatabase>(file.Name, file.AssetBundle));
        mLiveryDatabase.BuildTables();
        foreach (var vehicle in mBalanceAndLiveryData.vehicleData) vehicle.BuildTable(mBalanceAndLiveryData.liveryData);
    }

    public void Enable()
    {
        mIsEnable = true;
        if (mIsLoaded)
            carDisplay!.Node.SetActive(true);
        else
            mIsWaitingToShow = true;
    }

    /// <summary>Shows the player's car in 3D behind the open page.</summary>
    public void ShowPlayersCar()
    {
        Enable();
        carDisplay?.ShowRealtime(FrontendCarDisplay.BackgroundType.Default, true, GetPlayerLiveryWithTextures());
    }

    public void Disable()
    {
        mIsEnable = false;
        mIsWaitingToShow = false;
        if (carDisplay == null) return;
        carDisplay.HideRealtime();
        carDisplay.Node.SetActive(false);
    }

    // ---- Liveries ----

    public LiveryPropertiesEntry? GetLivery(int inID) => liveryData?.Find(livery => livery.ID == inID);
    public LiveryPropertiesEntry? GetDefaultLivery() => GetLivery(PLAYER_LIVERY_DEFAULT);
    public LiveryPropertiesEntry? GetLiveryProperties(int inID) => GetLivery(inID) ?? GetDefaultLivery();
    public LiveryPropertiesEntry? GetLiveryDataFromResponse(int inID) => GetLiveryProperties(inID);
    public LiveryPropertiesEntry? GetFirstLivery() => liveryData?[0];

    public List<LiveryPropertiesEntry>? GetLiveryListForVehicle(int inVehicleID) =>
        liveryData?.FindAll(livery => livery.VehicleID == inVehicleID);

    public LiveryPropertiesEntry? GetPlayerLiveryData() => mCachedLivery ?? GetDefaultLivery();
    public LiveryPropertiesEntry? GetEventLivery() => GetLivery(Game.instance.userDataManager.eventLiveryId);

    public LiveryPropertiesEntry? GetPlayerLiveryWithTextures()
    {
        LoadLiveryTextures(mCachedLivery);
        return mCachedLivery;
    }

    public void SetPlayerLiveryLocal(LiveryPropertiesEntry? inLivery)
    {
        mCachedLivery = inLivery;
        if (inLivery != null) Preferences.SetInt(PLAYER_LIVERY_PREF, inLivery.ID);
    }

    // ---- Vehicles ----

    public VehicleData? GetVehicle(int inID) => vehicleData?.Find(vehicle => vehicle.id == inID);

    public VehicleFilter? GetVehicleFilterByName(string inName) =>
        VehicleCatalogue?.championshipFilters.Find(championshipFilter => championshipFilter.name == inName);

    /// <exception cref="InvalidOperationException">
    /// There is no vehicle filter for the championship's type of car.
    /// </exception>
    public int[] GetAvailableVehiclesForChampionship(ChampionshipData inChampionship) =>
        GetVehicleFilterByName(inChampionship.CarType)?.vehiclesIDs
        ?? throw new InvalidOperationException("No vehicle filter available");

    public int[] GetAvailableVehiclesForChampionship() =>
        GetAvailableVehiclesForChampionship(Game.instance.player.playerChampionshipData.currentChampionship!);

    public int CountNumberOfVehicles()
    {
        if (mVehicleCount == 0) mVehicleCount = vehicleData?.Count(vehicle => !vehicle.removed) ?? 0;
        return mVehicleCount;
    }

    public void SortVehiclesByOwnership() => vehicleData?.Sort((a, b) =>
        InventoryManager.IsVehicleOwned(b.id).CompareTo(InventoryManager.IsVehicleOwned(a.id)) is not 0 and var owned
            ? owned
            : a.order.CompareTo(b.order));

    public void CountVehicleLiveries(VehicleData inVehicle, out int outOwnedLiveryCount,
        out int outOwnedLiveryVariantCount, out int outTotalLiveryCount, out int outTotalLiveryVariantCount)
    {
        var liveries = GetLiveryListForVehicle(inVehicle.id) ?? [];
        outTotalLiveryCount = outTotalLiveryVariantCount = liveries.Count;
        outOwnedLiveryCount = outOwnedLiveryVariantCount =
            liveries.Count(livery => InventoryManager.IsLiveryOwned(livery.ID));
    }

    /// <summary>
    /// The livery of the team with the longest car, to show all cars at the same scale; null if no team has one.
    /// </summary>
    public LiveryPropertiesEntry? CalculateBiggestLivery(IEnumerable<Team> inTeams)
    {
        var maxCarLength = 0f;
        var liveryOfLongestCar = (LiveryPropertiesEntry?)null;
        foreach (var team in inTeams)
        {
            if (team.GetLiveryData() is not { } livery) continue;
            var mesh = CarMeshes.Body(GetCarBodyType(livery), 2);
            var length = mesh.Max.Z - mesh.Min.Z;
            if (length > maxCarLength)
            {
                maxCarLength = length;
                liveryOfLongestCar = livery;
            }
        }
        return liveryOfLongestCar;
    }

    // ---- Paint and textures ----

    /// <summary>The class of body that a livery belongs to; a grand prix car if the class is unknown.</summary>
    public string GetCarBodyType(LiveryPropertiesEntry? inLivery)
    {
        var template = inLivery == null ? "" : GetVehicle(inLivery.VehicleID)?.simTemplate ?? "";
        var body = template[(template.IndexOf('_') + 1)..];
        return CarMeshes.CarBodyTypes.Contains(body) ? body : CarMeshes.CarBodyTypes[0];
    }

    /// <summary>The name of the sponsor under contract with the player's team; null if there is none.</summary>
    public static string? SignedSponsorName => Game.IsActive() && Game.instance.userDataManager.sponsorData is
            { state: SponsorState.InProgress or SponsorState.Complete } signed
        && Game.instance.sponsorManager.GetSponsorByID(signed.sponsorID) is { } objective
            ? CircuitTexturePainter.Sponsor(objective.logoID)
            : null;

    /// <summary>
    /// Design and colours of a livery. If the livery is unknown, the car is plain grey and a warning is logged once.
    /// </summary>
    /// <param name="inNumber">The number on the car: 1 for a team's first car, 2 for its second one.</param>
    public CarPaint GetPaint(LiveryPropertiesEntry? inLivery, int inNumber = 1, string? inSponsor = null)
    {
        var entry = inLivery == null ? null : liveryDatabase.GetLiveryFileData(inLivery);
        var variation = entry?.GetVariation(inLivery!.VariationID) ?? entry?.variations.FirstOrDefault();
        inSponsor ??= CircuitTexturePainter.Sponsor(inLivery?.ID ?? 0);
        var secondarySponsor =
            CircuitTexturePainter.Sponsor((inLivery?.ID ?? 0) * 5 + 3) is var name && name != inSponsor
                ? name
                : CircuitTexturePainter.Sponsor((inLivery?.ID ?? 0) * 5 + 4);
        if (entry == null || variation == null)
        {
            Log.WarningOnce($"Could not find meta for: {inLivery?.ID.ToString() ?? "a car without livery"}");
            return new("", new SKColor(150, 154, 162), new SKColor(90, 94, 102), SKColors.White, inNumber, inSponsor);
        }
        var design = entry.name[(entry.name.IndexOf('_') + 1)..];
        var paint = new CarPaint(design, variation.primary.ToColour(), variation.secondary.ToColour(),
            variation.tertiary.ToColour(), inNumber, inSponsor)
        {
            SecondarySponsor = secondarySponsor,
            SurfaceFinish = new(variation.roughness, variation.secondRoughness,
                variation.overrideMetallic ? variation.metallicness : 0),
        };
        return inLivery!.Colours is { } team
            ? paint with { Primary = team.primaryColor, Secondary = team.secondaryColor, Tertiary = team.tertiaryColor }
            : paint;
    }

    /// <summary>The texture of a livery, painted on the first call.</summary>
    public Texture GetLiveryTexture(CarPaint inPaint, string inBodyClass, int inTextureSizePixels) =>
        mLiveryTextures.Get(inPaint, inBodyClass, inTextureSizePixels);

    public void LoadLiveryTextures(LiveryPropertiesEntry? inLivery)
    {
        if (inLivery == null || liveryDatabase.GetLiveryFileData(inLivery) == null) return;
        // This small texture only marks the livery as loaded. Cars
        // are painted again at the size in which they are shown.
        inLivery.Texture ??= GetLiveryTexture(GetPaint(inLivery), GetCarBodyType(inLivery), 128);
    }

    /// <summary>
    /// Frees the textures of all liveries except the player's own, the given ones, and the one shown in the studio.
    /// </summary>
    public void CleanupTextureCache(LiveryPropertiesEntry[]? inKeptLiveries)
    {
        var keptTextures = new HashSet<Texture>();
        if (mIsEnable && carDisplay?.customizedCar.picture is { } displayedCarTexture)
            keptTextures.Add(displayedCarTexture);
        foreach (var livery in liveryData ?? [])
        {
            if (livery.Texture is not { } texture) continue;
            if (livery == mCachedLivery || inKeptLiveries?.Contains(livery) == true)
                keptTextures.Add(texture);
            else
                livery.Texture = null;
        }
        mLiveryTextures.Clear(keptTextures);
    }

    // ---- The server ----

    /// <summary>Changes the player's livery at once, and changes it back if the server refuses.</summary>
    public void EquipLivery(int inLiveryID, Action<FunctionReply>? onResponse, Action<BackendError>? onError = null)
    {
        if (!InventoryManager.IsLiveryOwned(inLiveryID)) return;
        var previousLivery = mCachedLivery;
        var userData = Game.instance.userDataManager;
        SetPlayerLiveryLocal(GetLiveryProperties(inLiveryID));
        CallBackend(server => server.Liveries_EquipLivery(new() { liveryID = inLiveryID }), onResponse, onError, () =>
        {
            SetPlayerLiveryLocal(previousLivery);
            if (previousLivery != null) userData.SetLiveryID(previousLivery.ID);
        });
    }

    public void SetLiverySelection(int inLiveryID, Action<FunctionReply>? onResponse,
        Action<BackendError>? onError = null)
    {
        if (!InventoryManager.IsLiveryOwned(inLiveryID)) return;
        var selections = Game.instance.userDataManager.liverySelections;
        var livery = GetLivery(inLiveryID);
        var previousLivery = livery == null ? null : GetLivery(selections.GetLiveryIDForVehicle(livery.VehicleID));
        if (livery != null) selections.SetLiverySelection(livery);
        CallBackend(server => server.Liveries_SetLiverySelection(new() { livID = inLiveryID }), onResponse, onError,
            () =>
            {
                if (previousLivery != null) selections.SetLiverySelection(previousLivery);
            });
    }

    private static void CallBackend(Action<IServerFunctions> function, Action<FunctionReply>? onResponse,
        Action<BackendError>? onError, Action undoChange) =>
        BackendClient.Send(function, onResponse, onError: error =>
        {
            undoChange();
            PlayFabUtils.OnErrorCallback(error);
            onError?.Invoke(error);
        });
}

public sealed partial class Services
{
    /// <summary>
    /// The manager for tests and tools that show cars without an <see cref="App"/>. Created when it is first needed.
    /// </summary>
    public CarRenderManager? CarRenderer { get; set; }
}
