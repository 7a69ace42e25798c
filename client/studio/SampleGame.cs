using Backend;
using Career;

/// <summary>
/// A game with an account of its own behind it, without window and boot sequence: for tests, and for pictures of screens
/// that show a real team.
/// </summary>
public sealed class SampleGame : IDisposable
{
    private readonly string _folder;
    private readonly bool _own;

    public readonly EmbeddedBackend Backend;
    public readonly LoginReply Login;

    /// <param name="folder">The profile's folder; without one it is thrown away afterwards.</param>
    /// <param name="arrange">Sets a scene in the account before the game reads it.</param>
    public SampleGame(string? folder = null, string device = "sample-device-0001", Action<ServerCall>? arrange = null)
    {
        _own = folder == null;
        _folder = folder ?? Directory.CreateTempSubdirectory("undercut-").FullName;
        AssetBundleManager.OpenAuthored();
        Services.Current.Backend = Backend = new(new BackendOptions(_folder)
        {
            Clock = Services.Current.Clock, ClientVersion = PlayFabUtils.GetClientFullVersion(), Seed = 7,
        });

        Login = LogIn(device);
        if (arrange != null)
        {
            Arrange(arrange);
            Login = LogIn(device);
        }
        var data = MultiplayerClient.instance.data;
        data.SetPlayfabPlayerID(Login.PlayerId);
        data.SetPlayerName("Corvane");

        Game.CreateGame();
        var (game, payload) = (Game.instance, Login.Payload);
        game.titleDataManager.LoadTitleData(payload.TitleData);
        game.userDataManager.LoadUserData(payload.ReadOnlyData, payload.ReadOnlyDataVersion);
        game.userStatisticsManager.LoadUserStatistics(payload.Statistics);
        game.inventoryManager.LoadInventoryData(payload.Inventory, payload.VirtualCurrency);
        game.titleDataManager.ParseTitleData();
        game.userDataManager.ParseUserData();
        game.userStatisticsManager.ParseStatisticsData();
        game.OnTitleDataLoaded();
        game.OnAssetBundlesLoaded();
        game.OnPreResourcesLoaded();
        game.inventoryManager.ParseInventoryData();
        game.OnResourcesLoaded();
        game.inventoryManager.ValidatePlayerCards();
        Answer();
    }

    /// <summary>Changes the account itself, behind the game's back.</summary>
    public void Arrange(Action<ServerCall> arrange) => Backend.Server.Change(Login.PlayerId, arrange);

    private LoginReply LogIn(string device)
    {
        LoginReply? login = null;
        Backend.Send(new LoginRequest(device), reply => login = reply, error => throw new InvalidOperationException(error.Message));
        Backend.Update();
        return login!;
    }

    /// <summary>Lets everything that was asked be answered, and what follows from the answers too.</summary>
    public void Answer()
    {
        for (var frame = 0; frame < 30; frame++)
        {
            PlayFabUtils.ProcessQueuedCloudScriptRequests();
            Backend.Update();
        }
    }

    public void Dispose()
    {
        Backend.Dispose();
        if (_own && Directory.Exists(_folder)) Directory.Delete(_folder, recursive: true);
    }
}
