using Backend;
using Career;

/// <summary>
/// A game with its own account and backend, but without a window and without the
/// usual start. Used for tests, and for pictures of screens that show a real team.
/// </summary>
public sealed class SampleGame : IDisposable
{
    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-").FullName;

    public readonly EmbeddedBackend Backend;
    public readonly LoginReply Login;

    /// <param name="editAccount">Changes the account before the game reads it.</param>
    public SampleGame(Action<ServerFunctionCall>? editAccount = null)
    {
        AssetBundleManager.OpenBundlesFromSourceFolder();
        Services.Current.Backend = Backend = new(new BackendOptions(_folder)
        {
            Clock = Services.Current.Clock, RequiredClientVersion = PlayFabUtils.GetClientFullVersion(), Seed = 7,
        });

        Login = LogIn();
        if (editAccount != null)
        {
            EditAccountInBackend(editAccount);
            Login = LogIn();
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
        ProcessBackendCalls();
    }

    /// <summary>Changes the account directly in the backend, without telling the game.</summary>
    public void EditAccountInBackend(Action<ServerFunctionCall> change) => Backend.Server.RunAs(Login.PlayerId, change);

    private LoginReply LogIn()
    {
        LoginReply? login = null;
        Backend.Send(new LoginRequest("sample-device-0001"), reply => login = reply,
            error => throw new InvalidOperationException(error.Message));
        Backend.Update();
        return login!;
    }

    /// <summary>Lets the backend reply to all calls, including those that the game makes after a reply.</summary>
    public void ProcessBackendCalls()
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
        if (Directory.Exists(_folder)) Directory.Delete(_folder, recursive: true);
    }
}
