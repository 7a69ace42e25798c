namespace Engine;

/// <summary>
/// The sound of a car's engine, computed while it is played. The game sets engine speed,
/// throttle and volume. The sound follows within a few hundredths of a second, without jumps.
/// </summary>
public sealed class RunningEngine(EngineSound sound, int seed)
{
    private readonly CarEngineSoundGenerator _soundGenerator = new(sound, (uint)seed + 1);
    private float _leftVolume, _rightVolume;
    private int _generatedAudioFrameCount;
    private StateVariableFilter _airAbsorptionFilter;

    public int Seed => seed;

    /// <summary>
    /// The engine speed as a share of the highest engine speed. It may be slightly above 1,
    /// because it also contains the higher pitch of a car that comes closer (Doppler effect).
    /// </summary>
    public volatile float EngineSpeedFraction;

    /// <summary>The throttle, from 0 (closed) to 1 (full).</summary>
    public volatile float Load;

    /// <summary>
    /// Whether the speed limiter is on, as in the pit lane. It cuts the ignition fourteen times a second.
    /// </summary>
    public volatile bool IsSpeedLimiterOn;

    public volatile float Left, Right;

    /// <summary>The highest frequency that the air between car and listener lets through, in Hz.</summary>
    public volatile float LowPassCutoffFrequency = 16_000;

    internal void Mix(Span<float> bus, int frameCount)
    {
        _soundGenerator.EngineSpeedFraction = EngineSpeedFraction;
        _generatedAudioFrameCount += frameCount;
        _soundGenerator.Load = IsSpeedLimiterOn ? _generatedAudioFrameCount / (SoundClip.SampleRate / 28) % 2 : Load;
        _airAbsorptionFilter.Set(LowPassCutoffFrequency, 0.707f);
        // Change the volume gradually, because the game sets it only
        // thirty times a second, and such steps would be audible.
        var share = Math.Min(1, frameCount / (0.03f * SoundClip.SampleRate)) / frameCount;
        float leftVolumeChange = (Left - _leftVolume) * share, rightVolumeChange = (Right - _rightVolume) * share;
        for (var i = 0; i < frameCount; i++)
        {
            var x = _airAbsorptionFilter.Low(_soundGenerator.Next());
            bus[i * 2] += x * _leftVolume;
            bus[i * 2 + 1] += x * _rightVolume;
            _leftVolume += leftVolumeChange;
            _rightVolume += rightVolumeChange;
        }
    }
}
