using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>Connects the mixer to the sound device. Without a device, the clock drives the mixer.</summary>
internal sealed unsafe partial class SoundState : IDisposable
{
    private static readonly TimeSpan LongestFade = TimeSpan.FromSeconds(.3), LongestGoodbye = TimeSpan.FromSeconds(2);

    private static volatile Mixer? _heard;

    private readonly float[] _block = new float[4096 * 2];
    private AudioStream _stream;
    private double _owed;

    public readonly Mixer Mixer = new();
    public List<float>? Recording;

    /// <summary>How many seconds of processor time mixing the recording has taken.</summary>
    public double MixingTime;

    public bool HasDevice { get; private set; }

    public void OpenDevice()
    {
        SilenceDriver();
        Raylib.InitAudioDevice();
        if (!Raylib.IsAudioDeviceReady())
        {
            Log.Warning("No sound device was found; the game runs without sound.");
            return;
        }
        Raylib.SetAudioStreamBufferSizeDefault(1024);
        _stream = Raylib.LoadAudioStream(SoundClip.Rate, 32, 2);
        _heard = Mixer;
        Raylib.SetAudioStreamCallback(_stream, &Fill);
        Raylib.PlayAudioStream(_stream);
        HasDevice = true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(void* buffer, uint frames)
    {
        var output = new Span<float>(buffer, (int)frames * 2);
        if (_heard is { } mixer) mixer.Mix(output, (int)frames);
        else output.Clear();
    }

    public void Advance(float seconds)
    {
        if (HasDevice) return;
        _owed += seconds * SoundClip.Rate;
        while (_owed >= 1)
        {
            var frames = (int)Math.Min(_owed, _block.Length / 2);
            _owed -= frames;
            if (Recording == null)
            {
                Mixer.Mix(default, frames);
                continue;
            }
            var heard = _block.AsSpan(0, frames * 2);
            var start = System.Diagnostics.Stopwatch.GetTimestamp();
            Mixer.Mix(heard, frames);
            MixingTime += System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalSeconds;
            Recording.AddRange(heard);
        }
    }

    public void Dispose()
    {
        if (!HasDevice) return;
        HasDevice = false;
        Mixer.IsEnding = true;
        Mixer.Silence.Wait(LongestFade);
        _heard = null;
        Raylib.UnloadAudioStream(_stream);
        // Close the device on a thread of its own. If the sound server has
        // crashed, this call never returns, and the game has to end all the same.
        var closing = new Thread(Raylib.CloseAudioDevice) { Name = "Sound closes", IsBackground = true };
        closing.Start();
        closing.Join(LongestGoodbye);
    }

    // ---- Without a sound card, the Linux sound library would write 35 lines to the terminal ----

    private static void SilenceDriver()
    {
        if (!OperatingSystem.IsLinux()) return;
        try
        {
            SetErrorHandler(&Ignore);
        }
        catch (Exception error) when (error is DllNotFoundException or EntryPointNotFoundException)
        {
            // If the library is missing, it can't write messages either.
        }
    }

    [LibraryImport("libasound.so.2", EntryPoint = "snd_lib_error_set_handler")]
    private static partial int SetErrorHandler(delegate* unmanaged[Cdecl]<byte*, int, byte*, int, byte*, void> handler);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Ignore(byte* file, int line, byte* function, int error, byte* format) { }
}
