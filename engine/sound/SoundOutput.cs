using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>Connects the mixer to the sound device. Without a device, the clock drives the mixer.</summary>
internal sealed unsafe partial class SoundOutput : IDisposable
{
    private static readonly TimeSpan MaxFadeTime = TimeSpan.FromSeconds(.3),
        MaxDeviceCloseTime = TimeSpan.FromSeconds(2);

    private static volatile Mixer? _playingMixer;

    private readonly float[] _outputBuffer = new float[4096 * 2];
    private AudioStream _stream;
    private double _unmixedAudioFrameCount;

    public readonly Mixer Mixer = new();
    public List<float>? CapturedOutputSamples;

    /// <summary>How many seconds of processor time mixing the recording has taken.</summary>
    public double SecondsSpentMixing;

    public bool HasDevice { get; private set; }

    public void OpenDevice()
    {
        SuppressSoundDriverMessages();
        Raylib.InitAudioDevice();
        if (!Raylib.IsAudioDeviceReady())
        {
            Log.Warning("No sound device was found; the game runs without sound.");
            return;
        }
        Raylib.SetAudioStreamBufferSizeDefault(1024);
        _stream = Raylib.LoadAudioStream(SoundClip.SampleRate, 32, 2);
        _playingMixer = Mixer;
        Raylib.SetAudioStreamCallback(_stream, &Fill);
        Raylib.PlayAudioStream(_stream);
        HasDevice = true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(void* buffer, uint frameCount)
    {
        var output = new Span<float>(buffer, (int)frameCount * 2);
        if (_playingMixer is { } mixer)
            mixer.Mix(output, (int)frameCount);
        else
            output.Clear();
    }

    public void Advance(float seconds)
    {
        if (HasDevice) return;
        _unmixedAudioFrameCount += seconds * SoundClip.SampleRate;
        while (_unmixedAudioFrameCount >= 1)
        {
            var frameCount = (int)Math.Min(_unmixedAudioFrameCount, _outputBuffer.Length / 2);
            _unmixedAudioFrameCount -= frameCount;
            if (CapturedOutputSamples == null)
            {
                Mixer.Mix(default, frameCount);
                continue;
            }
            var mixedSamples = _outputBuffer.AsSpan(0, frameCount * 2);
            var start = System.Diagnostics.Stopwatch.GetTimestamp();
            Mixer.Mix(mixedSamples, frameCount);
            SecondsSpentMixing += System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalSeconds;
            CapturedOutputSamples.AddRange(mixedSamples);
        }
    }

    public void Dispose()
    {
        if (!HasDevice) return;
        HasDevice = false;
        Mixer.IsEnding = true;
        Mixer.HasFadedOut.Wait(MaxFadeTime);
        _playingMixer = null;
        Raylib.UnloadAudioStream(_stream);
        // Close the device on a separate thread. If the sound server has crashed,
        // the call never returns, but the game must still be able to end.
        var closingThread = new Thread(Raylib.CloseAudioDevice) { Name = "Sound closes", IsBackground = true };
        closingThread.Start();
        closingThread.Join(MaxDeviceCloseTime);
    }

    /// <summary>
    /// Suppresses the 35 lines that the Linux sound library writes to the terminal if there is no sound card.
    /// </summary>
    private static void SuppressSoundDriverMessages()
    {
        if (!OperatingSystem.IsLinux()) return;
        try
        {
            SetErrorHandler(&Ignore);
        }
        catch (Exception error) when (error is DllNotFoundException or EntryPointNotFoundException)
        {
            // Do nothing: if the library is missing, it can't write messages either.
        }
    }

    [LibraryImport("libasound.so.2", EntryPoint = "snd_lib_error_set_handler")]
    private static partial int SetErrorHandler(delegate* unmanaged[Cdecl]<byte*, int, byte*, int, byte*, void> handler);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Ignore(byte* file, int line, byte* function, int error, byte* format) { }
}
