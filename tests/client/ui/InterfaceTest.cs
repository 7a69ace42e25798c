using Career;
using Engine;

namespace Tests.Interface;

/// <summary>
/// Base class for tests of the interface. The interface runs with sample data and without a window, and the tests run
/// its frames one by one.
/// </summary>
public abstract class InterfaceTest : IDisposable
{
    protected readonly StandaloneUserInterface Run = new(language: "English");
    protected readonly List<LogLine> LogLines = [];

    protected InterfaceTest() => Log.Received += LogLines.Add;

    protected static UIManager Manager => UIManager.instance;
    protected static UIDialogBoxManager Dialogs => Manager.dialogBoxManager;

    protected void RunSeconds(float seconds) => Run.World.RunFrames((int)MathF.Round(seconds * 30));
    protected bool RunUntil(Func<bool> done) => Run.World.RunUntil(done, 300);

    protected void OpenScreen(UIScreenType screen)
    {
        Manager.ChangeScreen(screen);
        Assert.True(RunUntil(() => Manager.currentScreen?.screenType == screen && !Manager.isChangingScreen));
    }

    /// <summary>Confirms the payment if the game has opened the dialog for it.</summary>
    protected static void ConfirmPayment() =>
        (Dialogs.openDialogs.LastOrDefault() as FinanceDialogBox)?.OnContinueButton();

    /// <summary>Loads the player's cards again, as the next start of the game would.</summary>
    protected void ReloadInventoryFromBackend()
    {
        var cards = Game.instance.inventoryManager;
        InventoryReply? inventory = null;
        PlayFabUtils.SendRequest(new GetInventoryRequest(), reply => inventory = reply);
        Assert.True(RunUntil(() => inventory != null));
        cards.LoadInventoryData(inventory!.Inventory, inventory.VirtualCurrency);
        cards.ParseInventoryData();
    }

    /// <summary>Creates a component on an empty page.</summary>
    protected static T AddToEmptyPage<T>() where T : UIElement, new()
    {
        var canvas = new Node("Test");
        canvas.Add<Canvas>();
        new UIBuilder(canvas).Add(out T element);
        return element;
    }

    public void Dispose()
    {
        Run.Dispose();
        Assert.DoesNotContain(LogLines,
            line => line.Text.StartsWith(SpecialStringsGenderTable.TextAboutNobodyWarning, StringComparison.Ordinal));
        GC.SuppressFinalize(this);
    }
}
