/// <summary>
/// Records the game's sound in a WAV file. Also prints what the
/// commentator and the team radio say, with the time in the recording.
/// </summary>
public sealed class Listener : Component
{
    private double _recordingStartTime;
    private SessionManager? _subscribedSession;

    public static Listener Start()
    {
        Sound.StartRecording();
        return new Node("Listener").Add<Listener>();
    }

    protected override void OnCreate() => _recordingStartTime = Clock.RealTime;

    protected override void OnFrame()
    {
        if (!Game.IsActive() || Game.instance.sessionManager == _subscribedSession
            || Game.instance.sessionManager is not { } session)
            return;
        _subscribedSession = session;
        session.commentaryManager.OnNewCommentaryEntry += (text, source) => Print($"commentary  {source}", text);
        session.radioMessageManager.OnNewRadioMessage +=
            (car, _, source, text) => Print($"radio {car + 1}     {source}", text);
    }

    private void Print(string who, string text) =>
        Console.WriteLine(
            $"{Clock.RealTime - _recordingStartTime,7:0.0} s  lap {Game.instance.sessionManager.lap,2}  {who,-40} {text}");

    /// <summary>Ends the recording, and writes it to a file.</summary>
    public void SaveSoundRecording(string file)
    {
        var load = Sound.SaveRecordingAndGetCpuLoad(file);
        Console.WriteLine($"{file}: mixing takes {load:0.0 %} of a core");
        Node.Destroy();
    }
}
