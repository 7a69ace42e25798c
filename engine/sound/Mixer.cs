using System.Collections.Concurrent;

namespace Engine;

/// <summary>
/// Mixes all playing sounds. It runs on the sound device's thread, or is driven by the clock if
/// there is no device, so that every sound ends in time. It allocates no memory while mixing.
/// </summary>
internal sealed class Mixer
{
    private const int Block = 128;
    private const int MaxVoices = 48;
    private const float Ceiling = 0.851f;    // −1.4 dB
    private const float Ducked = 0.631f;     // −4 dB

    private readonly ConcurrentQueue<Voice> _starting = new();
    private readonly Voice?[] _voices = new Voice?[MaxVoices];
    private readonly float[][] _buses = [new float[Block * 2], new float[Block * 2], new float[Block * 2]];
    private readonly float[] _levels = [1, 1, 1];
    private float _duck = 1, _limit = 1, _distance, _dullLeft, _dullRight;

    /// <summary>
    /// The car engines that can be heard. To add or remove one, the game's
    /// thread replaces the whole array, because the mixer may be reading it.
    /// </summary>
    public volatile RunningEngine[] Engines = [];

    /// <summary>Whether the game is closing. All sound then fades out, and <see cref="Silence"/> is set when that is done.</summary>
    public volatile bool IsEnding;
    public readonly ManualResetEventSlim Silence = new();
    private float _fadeOut = 1;
    public volatile float MusicVolume = 1, Distance;

    /// <summary>A clip that is being played. The game's thread sets the target volume, and the mixer moves towards it smoothly.</summary>
    public sealed class Voice(SoundClip clip, SoundGroup group, bool loop, bool ducks)
    {
        private float _volume = float.NaN, _fade = 1;
        private float _rise;
        private bool _begun;
        private volatile float _fadeStep;

        public readonly SoundClip Clip = clip;
        public readonly SoundGroup Group = group;
        public readonly bool Loop = loop, Ducks = ducks;
        public volatile float Volume;

        /// <summary>The largest change of volume from one sample to the next.</summary>
        public volatile float Fastest = 1;
        public volatile bool Ended;
        public int Position;

        public bool Stopping => _fadeStep > 0;
        public float Loudness => Loop ? float.MaxValue : Volume * _fade;

        public void FadeOut(float seconds) => _fadeStep = Math.Max(_fadeStep, 1 / (seconds * SoundClip.Rate));

        /// <summary>Adds the next samples of this clip to a bus. If the bus is empty, the clip only advances.</summary>
        public unsafe void Mix(Span<float> bus, int frames)
        {
            if (float.IsNaN(_volume)) _volume = Volume;
            var samples = Clip.Samples;
            var length = Clip.Frames;
            var position = Position;
            float volume = _volume, fade = _fade;
            var volumeGlide = Math.Clamp((Volume - volume) / frames, -Fastest, Fastest);
            var fadeGlide = _fadeStep;

            // Fade in loops, music and continued sounds: they don't begin with
            // silence, so they would click. Cars and crowds are faded in more slowly.
            if (!_begun) _rise = Loop || Group == SoundGroup.Music || position > 0 ? 0 : 1;
            _begun = true;
            var riseStep = (Group == SoundGroup.Bed ? 3 : 100f) / SoundClip.Rate;
            for (var i = 0; i < frames; i++)
            {
                if (position >= length)
                {
                    if (!Loop || length == 0)
                    {
                        Ended = true;
                        break;
                    }
                    position = 0;
                }
                if (!bus.IsEmpty)
                {
                    if (_rise < 1) _rise = Math.Min(1, _rise + riseStep);
                    var level = volume * fade * _rise / 32768;
                    bus[i * 2] += samples[position * 2] * level;
                    bus[i * 2 + 1] += samples[position * 2 + 1] * level;
                }
                position++;
                volume += volumeGlide;
                fade -= fadeGlide;
                if (fade > 0) continue;
                Ended = true;
                break;
            }
            Position = position;
            (_volume, _fade) = (volume, Math.Max(0, fade));
            GC.KeepAlive(Clip);
        }
    }

    public void Start(Voice voice) => _starting.Enqueue(voice);

    /// <summary>
    /// Fills the output with stereo frames. If the output is empty, nothing
    /// is mixed, and all sounds only advance by this number of frames.
    /// </summary>
    public void Mix(Span<float> output, int frames)
    {
        while (_starting.TryDequeue(out var voice)) Place(voice);
        for (var done = 0; done < frames; done += Block)
        {
            var count = Math.Min(Block, frames - done);
            if (output.IsEmpty) Skip(count);
            else MixBlock(output.Slice(done * 2, count * 2), count);
        }
    }

    private void Skip(int frames)
    {
        for (var i = 0; i < _voices.Length; i++)
        {
            _voices[i]?.Mix(default, frames);
            if (_voices[i] is { Ended: true }) _voices[i] = null;
        }
    }

    /// <summary>Adds a voice. If the highest number of voices is already playing, it replaces the quietest one that doesn't loop.</summary>
    private void Place(Voice voice)
    {
        var quietest = 0;
        for (var i = 0; i < _voices.Length; i++)
        {
            if (_voices[i] == null)
            {
                _voices[i] = voice;
                return;
            }
            if (_voices[i]!.Loudness < _voices[quietest]!.Loudness) quietest = i;
        }
        _voices[quietest]!.Ended = true;
        _voices[quietest] = voice;
    }

    private void MixBlock(Span<float> output, int frames)
    {
        foreach (var bus in _buses) Array.Clear(bus);
        var ducks = false;
        for (var i = 0; i < _voices.Length; i++)
        {
            if (_voices[i] is not { } voice) continue;
            // A muted sound doesn't make the others quieter.
            ducks |= voice is { Ducks: true, Stopping: false } && voice.Volume > 0;
            voice.Mix(_buses[(int)voice.Group], frames);
            if (voice.Ended) _voices[i] = null;
        }

        foreach (var engine in Engines) engine.Mix(_buses[(int)SoundGroup.Bed], frames);

        // Music and background sounds become quieter within 60 ms, and recover within 600 ms.
        var seconds = frames / (float)SoundClip.Rate;
        _duck = ducks ? Math.Max(Ducked, _duck - (1 - Ducked) * seconds / 0.06f) : Math.Min(1, _duck + (1 - Ducked) * seconds / 0.6f);
        Dull(_buses[(int)SoundGroup.Bed], frames);

        output.Clear();
        Add(output, 0, MusicVolume * _duck, frames);
        Add(output, 1, _duck, frames);
        Add(output, 2, 1, frames);
        Limit(output);
        if (IsEnding) DieAway(output);
    }

    private void DieAway(Span<float> output)
    {
        for (var i = 0; i < output.Length; i++)
        {
            if (i % 2 == 0) _fadeOut = Math.Max(0, _fadeOut - 6f / SoundClip.Rate);
            output[i] *= _fadeOut;
        }
        if (_fadeOut == 0) Silence.Set();
    }

    private void Add(Span<float> output, int bus, float target, int frames)
    {
        var source = _buses[bus];
        var level = _levels[bus];
        var glide = (target - level) / frames;
        for (var i = 0; i < frames; i++)
        {
            output[i * 2] += source[i * 2] * level;
            output[i * 2 + 1] += source[i * 2 + 1] * level;
            level += glide;
        }
        _levels[bus] = target;
    }

    /// <summary>
    /// Muffles the background sounds with growing distance. The filter moves to a new
    /// distance gradually, and starts from the current sample, otherwise it would click.
    /// </summary>
    private void Dull(float[] bus, int frames)
    {
        _distance += (Distance - _distance) * Math.Min(1, frames / (0.1f * SoundClip.Rate));
        if (_distance <= 0.001f)
        {
            (_dullLeft, _dullRight) = (bus[frames * 2 - 2], bus[frames * 2 - 1]);
            return;
        }
        var cutoff = 12_000 * MathF.Pow(0.12f, _distance);
        var share = 1 - MathF.Exp(-MathF.Tau * cutoff / SoundClip.Rate);
        for (var i = 0; i < frames; i++)
        {
            bus[i * 2] = _dullLeft += (bus[i * 2] - _dullLeft) * share;
            bus[i * 2 + 1] = _dullRight += (bus[i * 2 + 1] - _dullRight) * share;
        }
    }

    private void Limit(Span<float> output)
    {
        for (var i = 0; i + 1 < output.Length; i += 2)
        {
            var peak = Math.Max(MathF.Abs(output[i]), MathF.Abs(output[i + 1]));
            if (peak * _limit > Ceiling) _limit = Ceiling / peak;
            else _limit += (1 - _limit) * 0.0001f;
            output[i] *= _limit;
            output[i + 1] *= _limit;
        }
    }
}
