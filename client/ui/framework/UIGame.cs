using Career;

/// <summary>
/// What the interface asks of the game around it. The running game answers from its managers; boot, pictures and tests
/// answer from what was set here.
/// </summary>
public class UIGame
{
    public static UIGame Current => Services.Current.UIGame;

    /// <summary>A game exists and is not on its way out; complete once all its managers stand.</summary>
    public virtual bool IsActive { get; set; }
    public virtual bool IsComplete => IsActive;
    public virtual bool IsPlaying { get; set; }

    public virtual EGameState State { get; set; }
    public event Action? StateChanged;

    /// <summary>The player's series, 0 to 6, and the one from which staff is hired.</summary>
    public virtual int SeriesId { get; set; }
    public virtual int StaffUnlockTier { get; set; } = 2;
    public virtual int PlayerVehicleId { get; set; }

    /// <summary>The mode of the match in hand, 0 for none.</summary>
    public virtual int GameMode { get; set; }
    public const int EventMode = 4;

    /// <summary>The tutorial allows only what it points at.</summary>
    public virtual bool InRingFence { get; set; }
    public virtual int SessionTutorial { get; set; } = -1;

    public virtual bool InRaceQueue { get; set; }
    public virtual bool RaceQueueNotifies { get; set; }
    public virtual TimeSpan TimeToRace { get; set; }
    public virtual int PlayersOnline { get; set; }
    public virtual bool HasVIP { get; set; }
    public virtual bool HasVIPReward { get; set; }

    public Dictionary<CurrencyType, int> Wallet { get; } = [];
    public virtual int Balance(CurrencyType currency) => Wallet.GetValueOrDefault(currency);
    public virtual int AvailableStaff { get; set; }
    public virtual int BusyStaff { get; set; }

    /// <summary>The race that a session is about: for the bars before and after it.</summary>
    public virtual RaceHead? Race { get; set; }

    /// <summary>A press on continue that the screen left to the game.</summary>
    public virtual void Continue() { }

    public virtual void PlaySound(string name) { }
    public virtual void StopSound(string name) { }
    public virtual bool IsPlayingSound(string name) => false;

    /// <summary>The circuit behind the screens: shown through a camera of its own, or not at all.</summary>
    public virtual void ShowCircuit(string? cameraUsage) { }

    /// <summary>Dialogs stop the cameras that nobody can see through.</summary>
    public virtual void SetCameras(bool session, bool cars) { }

    public virtual void NoteForCrashReports(string key, string value) { }

    public virtual string PlayerName { get; set; } = "";
    public virtual string TeamName { get; set; } = "";
    public virtual string PlayerId { get; set; } = "";

    public virtual void ShowNews() { }

    /// <summary>A page about the game, on the web or in a dialog.</summary>
    public virtual void OpenPage(InfoPage page) { }
    public virtual bool HasPage(InfoPage page) => true;
    public virtual void WarnOfDisabledPurchases(bool show) { }
    public virtual void ReloadIntoFrontend() { }

    /// <summary>A tap on a part of the wallet: its shop, its explanation.</summary>
    public virtual void OpenWallet(CurrencyType currency) { }

    public void RaiseStateChanged() => StateChanged?.Invoke();
}

public enum InfoPage { Privacy, Terms, Support, News, Friends, Update }

/// <summary>What the bars say about a race.</summary>
/// <param name="Country">As in the table of nationalities.</param>
public sealed record RaceHead(string? CircuitNameKey, string Country, int Laps, string? TraitNameKey = null);

public sealed partial class Services
{
    public UIGame UIGame { get; set; } = new();
    public UIManager? UIManager { get; set; }
}
