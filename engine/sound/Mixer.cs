using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Mixes all playing sounds, on the sound device's thread. Without a device, the game's thread calls the mixer
/// in each frame, so that every sound still ends in time. The mixer allocates no memory while mixing.
/// </summary>
internal sealed class Mixer
{
    private const int FramesPerBlock = 128;
    private const int MaxPlayingSounds = 48;
    private const float MaxLevel = 0.851f; // −1.4 dB
    private const float DuckedVolume = 0.631f; // −4 dB

    private readonly ConcurrentQueue<PlayingSound> _newSounds = new();
    private readonly PlayingSound?[] _playingSounds = new PlayingSound?[MaxPlayingSounds];
    private readonly float[][] _buses =
        [new float[FramesPerBlock * 2], new float[FramesPerBlock * 2], new float[FramesPerBlock * 2]];
    private readonly float[] _busVolumes = [1, 1, 1];
    private float _duckingVolume = 1,
        _limiterVolume = 1,
        _smoothedCameraDistance,
        _muffledLeftSample,
        _muffledRightSample;

    /// <summary>
    /// The car engines that can be heard. To add or remove one, the game's
    /// thread replaces the whole array, because the mixer may be reading it.
    /// </summary>
    public volatile RunningEngine[] Engines = [];

    /// <summary>
    /// Whether the game is closing. All sound then fades out, and <see cref="HasFadedOut"/> is set when that is done.
    /// </summary>
    public volatile bool IsEnding;
    public readonly ManualResetEventSlim HasFadedOut = new();
    private float _gameExitFadeVolume = 1;
    public volatile float MusicVolume = 1, Distance;

    /// <summary>
    /// A clip that is being played. The game's thread sets the target volume, and the mixer moves towards it smoothly.
    /// </summary>
    public sealed class PlayingSound(SoundClip clip, SoundGroup group, bool loop, bool shouldDuckOthers)
    {
        private float _volume = float.NaN, _fadeOutVolume = 1;
        private float _fadeInVolume;
        private bool _hasBegun;
        private volatile float _fadeOutStep;
        private readonly float[] _blockSamples = new float[CompressedSound.FramesPerBlock * 2];
        private int _blockIndex = -1;

        public readonly SoundClip Clip = clip;
        public readonly SoundGroup Group = group;
        public readonly bool Loop = loop, ShouldDuckOthers = shouldDuckOthers;
        public volatile float Volume;

        /// <summary>
        /// The limit for changes of the volume from one sample to the next. A low limit avoids audible jumps.
        /// </summary>
        public volatile float MaxVolumeChangePerSample = 1;
        public volatile bool HasEnded;
        public int Position;

        public bool IsStopping => _fadeOutStep > 0;
        public float PlaybackPriority => Loop ? float.MaxValue : Volume * _fadeOutVolume;

        public void FadeOut(float seconds) =>
            _fadeOutStep = Math.Max(_fadeOutStep, 1 / (seconds * SoundClip.SampleRate));

        /// <summary>
        /// Adds the next samples of this clip to those in <paramref name="bus"/>. If <paramref name="bus"/> has no room
        /// for samples, as on machines without a sound device, the clip only moves on, so that it still ends in time.
        /// </summary>
        public void Mix(Span<float> bus, int frameCount)
        {
            if (float.IsNaN(_volume)) _volume = Volume;
            var length = Clip.AudioFrameCount;
            var position = Position;
            float volume = _volume, fade = _fadeOutVolume;
            var volumeChange = Math.Clamp((Volume - volume) / frameCount, -MaxVolumeChangePerSample,
                MaxVolumeChangePerSample);
            var fadeOutStep = _fadeOutStep;

            // Fade in loops, music and resumed sounds: they don't begin with
            // silence, so they would click. Cars and crowds are faded in more slowly.
            if (!_hasBegun) _fadeInVolume = Loop || Group == SoundGroup.Music || position > 0 ? 0 : 1;
            _hasBegun = true;
            var fadeInStep = (Group == SoundGroup.AmbienceAndEngines ? 3 : 100f) / SoundClip.SampleRate;
            for (var i = 0; i < frameCount; i++)
            {
                if (position >= length)
                {
                    if (!Loop || length == 0)
                    {
                        HasEnded = true;
                        break;
                    }
                    position = 0;
                }
                if (!bus.IsEmpty)
                {
                    if (_fadeInVolume < 1) _fadeInVolume = Math.Min(1, _fadeInVolume + fadeInStep);
                    var level = volume * fade * _fadeInVolume;
                    var (blockIndex, frame) = Math.DivRem(position, CompressedSound.FramesPerBlock);
                    if (blockIndex != _blockIndex) Clip.ReadBlock(_blockIndex = blockIndex, _blockSamples);
                    bus[i * 2] += _blockSamples[frame * 2] * level;
                    bus[i * 2 + 1] += _blockSamples[frame * 2 + 1] * level;
                }
                position++;
                volume += volumeChange;
                fade -= fadeOutStep;
                if (fade > 0) continue;
                HasEnded = true;
                break;
            }
            Position = position;
            _volume = volume;
            _fadeOutVolume = Math.Max(0, fade);
        }
    }

    public void Start(PlayingSound sound) => _newSounds.Enqueue(sound);

    /// <summary>
    /// Fills the output with stereo frames. If the output is empty, as on machines without a sound device, all sounds
    /// only advance by <paramref name="frameCount"/> frames, so that they still end in time.
    /// </summary>
    public void Mix(Span<float> output, int frameCount)
    {
        while (_newSounds.TryDequeue(out var sound)) AddOrReplaceQuietest(sound);
        for (var done = 0; done < frameCount; done += FramesPerBlock)
        {
            var count = Math.Min(FramesPerBlock, frameCount - done);
            if (output.IsEmpty)
                Skip(count);
            else
                MixBlock(output.Slice(done * 2, count * 2), count);
        }
    }

    private void Skip(int frameCount)
    {
        for (var i = 0; i < _playingSounds.Length; i++)
        {
            _playingSounds[i]?.Mix(default, frameCount);
            if (_playingSounds[i] is { HasEnded: true }) _playingSounds[i] = null;
        }
    }

    /// <summary>
    /// Adds a voice. If the highest number of voices is already
    /// playing, it replaces the quietest one that doesn't loop.
    /// </summary>
    private void AddOrReplaceQuietest(PlayingSound sound)
    {
        var quietestIndex = 0;
        for (var i = 0; i < _playingSounds.Length; i++)
        {
            if (_playingSounds[i] == null)
            {
                _playingSounds[i] = sound;
                return;
            }
            if (_playingSounds[i]!.PlaybackPriority < _playingSounds[quietestIndex]!.PlaybackPriority)
                quietestIndex = i;
        }
        _playingSounds[quietestIndex]!.HasEnded = true;
        _playingSounds[quietestIndex] = sound;
    }

    private void MixBlock(Span<float> output, int frameCount)
    {
        foreach (var bus in _buses) Array.Clear(bus);
        var shouldDuck = false;
        for (var i = 0; i < _playingSounds.Length; i++)
        {
            if (_playingSounds[i] is not { } sound) continue;
            // Ignore muted sounds here: they must not make other sounds quieter.
            shouldDuck |= sound is { ShouldDuckOthers: true, IsStopping: false } && sound.Volume > 0;
            sound.Mix(_buses[(int)sound.Group], frameCount);
            if (sound.HasEnded) _playingSounds[i] = null;
        }

        foreach (var engine in Engines) engine.Mix(_buses[(int)SoundGroup.AmbienceAndEngines], frameCount);

        // While a sound plays that the player should hear clearly, music and background
        // sounds become quieter. This takes 60 ms, and the return to full volume 600 ms.
        var seconds = frameCount / (float)SoundClip.SampleRate;
        _duckingVolume = shouldDuck
            ? Math.Max(DuckedVolume, _duckingVolume - (1 - DuckedVolume) * seconds / 0.06f)
            : Math.Min(1, _duckingVolume + (1 - DuckedVolume) * seconds / 0.6f);
        MuffleBackground(_buses[(int)SoundGroup.AmbienceAndEngines], frameCount);

        output.Clear();
        Add(output, 0, MusicVolume * _duckingVolume, frameCount);
        Add(output, 1, _duckingVolume, frameCount);
        Add(output, 2, 1, frameCount);
        LimitPeaks(output);
        if (IsEnding) FadeOutForClosing(output);
    }

    private void FadeOutForClosing(Span<float> output)
    {
        for (var i = 0; i < output.Length; i++)
        {
            if (i % 2 == 0) _gameExitFadeVolume = Math.Max(0, _gameExitFadeVolume - 6f / SoundClip.SampleRate);
            output[i] *= _gameExitFadeVolume;
        }
        if (_gameExitFadeVolume == 0) HasFadedOut.Set();
    }

    private void Add(Span<float> output, int busIndex, float target, int frameCount)
    {
        var source = _buses[busIndex];
        var level = _busVolumes[busIndex];
        var volumeChange = (target - level) / frameCount;
        for (var i = 0; i < frameCount; i++)
        {
            output[i * 2] += source[i * 2] * level;
            output[i * 2 + 1] += source[i * 2 + 1] * level;
            level += volumeChange;
        }
        _busVolumes[busIndex] = target;
    }

    /// <summary>
    /// Muffles the background sounds with growing distance. The filter moves to a new
    /// distance gradually, and starts from the current sample, otherwise it would click.
    /// </summary>
    private void MuffleBackground(float[] bus, int frameCount)
    {
        _smoothedCameraDistance += (Distance - _smoothedCameraDistance)
            * Math.Min(1, frameCount / (0.1f * SoundClip.SampleRate));
        if (_smoothedCameraDistance <= 0.001f)
        {
            _muffledLeftSample = bus[frameCount * 2 - 2];
            _muffledRightSample = bus[frameCount * 2 - 1];
            return;
        }
        var maxFrequency = 12_000 * MathF.Pow(0.12f, _smoothedCameraDistance);
        var share = 1 - MathF.Exp(-MathF.Tau * maxFrequency / SoundClip.SampleRate);
        for (var i = 0; i < frameCount; i++)
        {
            bus[i * 2] = _muffledLeftSample += (bus[i * 2] - _muffledLeftSample) * share;
            bus[i * 2 + 1] = _muffledRightSample += (bus[i * 2 + 1] - _muffledRightSample) * share;
        }
    }

    private void LimitPeaks(Span<float> output)
    {
        for (var i = 0; i + 1 < output.Length; i += 2)
        {
            var peak = Math.Max(MathF.Abs(output[i]), MathF.Abs(output[i + 1]));
            if (peak * _limiterVolume > MaxLevel)
                _limiterVolume = MaxLevel / peak;
            else
                _limiterVolume += (1 - _limiterVolume) * 0.0001f;
            output[i] *= _limiterVolume;
            output[i + 1] *= _limiterVolume;
        }
    }
}
