/// <summary>
/// Frees memory when the machine runs short of it, and then loads the liveries of a race's cars again.
/// </summary>
public sealed class MemoryManager : Component
{
    /// <summary>
    /// Counts the warnings since the last reset. Only the first of them reloads the liveries, so
    /// resetting the count allows one more reload.
    /// </summary>
    public int mWarningHitCount { get; private set; }

    public void ResetWarningCount() => mWarningHitCount = 0;

    protected override void OnFrame()
    {
        // Check every 300 frames whether the machine is running out of memory.
        if (Clock.FrameNumber % 300 != 0) return;
        // These figures date from the last garbage collection, not from this moment. A high load
        // on the machine isn't enough: the game's own managed heap must also exceed 400 million
        // bytes, as other programs may be using up the memory.
        var memoryInfo = GC.GetGCMemoryInfo();
        if (memoryInfo.MemoryLoadBytes > memoryInfo.HighMemoryLoadThresholdBytes
            && GC.GetTotalMemory(false) > 400_000_000)
            ReceivedMemoryWarning();
    }

    public void ReceivedMemoryWarning()
    {
        Debug.Log("Memory Manager RECEIVED LOW MEMORY WARNING!");
        Content.Unload();
        SystemMemory.ReturnUnusedMemory();
        // Empties the cache of profile pictures, including those of friends.
        App.instance.facebookHelper.OnLowMemory();
        // The first warning raises the count to 1 and goes on; the second makes it 2 and stops
        // here, with memory freed but nothing loaded again. Otherwise a lasting shortage could
        // unload and reload the liveries every 300 frames.
        if (++mWarningHitCount > 1) return;
        if (Game.IsActive() && Game.instance.sessionManager is { isCircuitLoaded: true }) Run(ReloadSimLiveries());
    }

    public IEnumerator<Wait> ReloadSimLiveries()
    {
        yield return Wait.NextFrame;
        // The vehicle manager is looked up only after the wait, and may be gone by then.
        Game.instance.vehicleManager?.ReloadVehicleLiveries();
    }
}

/// <summary>Detects when the game freezes, and stores when that last happened.</summary>
public sealed class ANRSupervisorManager
{
    public const string LastFreezeTimestampKey = PreferenceKeys.LastAppFreezeTimestamp;

    /// <summary>How long a frame takes before the game counts as frozen.</summary>
    private static readonly TimeSpan FreezeThreshold = TimeSpan.FromSeconds(5);

    /// <summary>
    /// In Stopwatch ticks, which setting the system clock doesn't affect. OnStart must set it
    /// before the first OnUpdate, which would otherwise measure from 0.
    /// </summary>
    private long _lastFrameTimestamp;

    public void OnStart() => _lastFrameTimestamp = System.Diagnostics.Stopwatch.GetTimestamp();

    public void OnUpdate()
    {
        var now = System.Diagnostics.Stopwatch.GetTimestamp();
        var frameTime = System.Diagnostics.Stopwatch.GetElapsedTime(_lastFrameTimestamp, now);
        // Moved on before the threshold check, so that each call measures only the time since the
        // previous one.
        _lastFrameTimestamp = now;
        if (frameTime < FreezeThreshold) return;
        Debug.LogWarning($"The game froze for {frameTime.TotalSeconds:0.0} s.");
        // Reached only once the frame has ended, so a freeze that the game never recovers from
        // isn't stored. A later freeze overwrites the earlier one.
        Preferences.SetText(LastFreezeTimestampKey, Services.Current.Clock.UtcNow.Ticks.ToString());
        Preferences.Save();
    }
}

/// <summary>Makes the gamepad vibrate as strongly as the player has set it.</summary>
public static class HapticManager
{
    /// <summary>
    /// Keep these in ascending order: AdjustVibrationForPlayerPrefs moves up and down by one and
    /// compares the values.
    /// </summary>
    public enum VibrationRequest { None, VeryLow, Low, Medium, Warning, Failure }

    public enum VibrationPreference { Off, Low, Medium, High }

    public static void Vibrate(VibrationRequest inVibration)
    {
        if (!Gamepad.Connected) return;
        var (strength, seconds) = AdjustVibrationForPlayerPrefs(inVibration) switch
        {
            VibrationRequest.None => (0f, 0f),
            VibrationRequest.VeryLow => (.15f, .05f),
            VibrationRequest.Low => (.3f, .08f),
            VibrationRequest.Medium => (.55f, .12f),
            VibrationRequest.Warning => (.75f, .25f),
            _ => (1f, .4f),
        };
        if (strength > 0) Vibration.Play(strength, seconds);
    }

    public static VibrationRequest AdjustVibrationForPlayerPrefs(VibrationRequest inVibration)
    {
        var level = inVibration;
        // Medium has no case, so it leaves the request as it is.
        switch (PreferencesScreen.vibrationPreference.Value)
        {
            case VibrationPreference.Off:
                return VibrationRequest.None;
            case VibrationPreference.Low:
                level--;
                break;
            case VibrationPreference.High:
                level++;
                break;
        }
        // Stepping can leave the enum's range. On Low, VeryLow (1) becomes 0 and stays silent; on
        // High, Failure (5) becomes 6 and is brought back to 5.
        if (level < VibrationRequest.VeryLow) return VibrationRequest.None;
        return level > VibrationRequest.Failure ? VibrationRequest.Failure : level;
    }
}
