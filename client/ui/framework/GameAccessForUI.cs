using Career;

/// <summary>
/// The data and functions of the game that the interface needs. While the game runs, <c>LiveGameAccessForUI</c>
/// provides them; during start-up and in tests, the values that were set here are used.
/// </summary>
public class GameAccessForUI
{
    public static GameAccessForUI Current => Services.Current.GameAccessForUI;

    /// <summary>
    /// Whether a game exists and isn't being closed. While it starts, some
    /// of its managers may still be missing; see <see cref="IsComplete"/>.
    /// </summary>
    public virtual bool IsActive { get; set; }
    public virtual bool IsComplete => IsActive;
    public virtual bool IsPlaying { get; set; }

    public virtual EGameState State { get; set; }
    public event Action? GameStateChanged;

    /// <summary>The player's series, from 0 to 6.</summary>
    public virtual int PlayerSeriesId { get; set; }
    public virtual int StaffUnlockTier { get; set; } = 2;
    public virtual int PlayerCarModelId { get; set; }

    /// <summary>The current match's mode, as the number of a <see cref="GameModes"/>; 0 if there is no match.</summary>
    public virtual int GameMode { get; set; }
    public const int EventGameMode = (int)GameModes.Event;

    /// <summary>Whether the tutorial keeps controls locked until one of its steps unlocks them.</summary>
    public virtual bool AreControlsLockedByTutorial { get; set; }
    public virtual int TutorialStage { get; set; } = -1;

    public virtual bool IsInRaceQueue { get; set; }
    public virtual bool IsRaceReminderOn { get; set; }
    public virtual TimeSpan TimeToRace { get; set; }
    public virtual int OnlinePlayerCount { get; set; }
    public virtual bool HasVIP { get; set; }
    public virtual bool HasVIPReward { get; set; }

    public Dictionary<CurrencyType, int> BalancesByCurrency { get; } = [];
    public virtual int GetBalance(CurrencyType currency) => BalancesByCurrency.GetValueOrDefault(currency);
    public virtual int AvailableStaffCount { get; set; }
    public virtual int BusyStaffCount { get; set; }

    /// <summary>The current race, for the top bars before and after it; null if there is none.</summary>
    public virtual RaceHeaderData? Race { get; set; }

    /// <summary>Called when the player presses "continue" and the screen doesn't handle that itself.</summary>
    public virtual void Continue() { }

    public virtual void PlaySound(string name) { }
    public virtual void StopSound(string name) { }
    public virtual bool IsPlayingSound(string name) => false;

    /// <summary>
    /// Shows the circuit behind the screens. <paramref name="cameraViewName"/>
    /// says which camera to use; null hides the circuit.
    /// </summary>
    public virtual void ShowCircuitBackground(string? cameraViewName) { }

    /// <summary>
    /// Switches the cameras of the race and of the studio on or off.
    /// A dialog switches off the cameras whose picture it covers.
    /// </summary>
    public virtual void SetCamerasEnabled(bool areRaceCamerasOn, bool areCarStudioCamerasOn) { }

    public virtual void AddToCrashReports(string key, string value) { }

    public virtual string PlayerName { get; set; } = "";
    public virtual string TeamName { get; set; } = "";
    public virtual string PlayerId { get; set; } = "";

    public virtual void ShowNews() { }

    /// <summary>Opens a page about the game, such as its privacy policy, in the browser or in a dialog.</summary>
    public virtual void OpenPage(GameWebPage page) { }

    public virtual bool CanOpenPage(GameWebPage page) => true;
    public virtual void SetPurchasesDisabledWarningVisible(bool show) { }
    public virtual void ReturnToHomeScreen() { }

    /// <summary>Called when the player taps a currency in the wallet: opens its shop or its explanation.</summary>
    public virtual void OpenCurrencyPage(CurrencyType currency) { }

    public void RaiseGameStateChanged() => GameStateChanged?.Invoke();
}

public enum GameWebPage { Privacy, Terms, Support, News, Friends, Update }

/// <summary>The details of a race that the top bars show.</summary>
/// <param name="Country">The country's name, as in the table of nationalities.</param>
public sealed record RaceHeaderData(
    string? CircuitNameKey,
    string Country,
    int LapCount,
    string? CircuitTraitNameKey = null);

public sealed partial class Services
{
    public GameAccessForUI GameAccessForUI { get; set; } = new();
    public UIManager? UIManager { get; set; }
}
