/// <summary>One sound with its variants, which are played in random order.</summary>
public sealed class AudioBehaviour
{
    public enum AudioType { Sfx, Music, Sfx_Cars }

    /// <summary>A factor that makes all sounds quieter.</summary>
    public static float baseVolume = 0.8f;

    public readonly AudioType audioType;
    public readonly float clipVolume = 1;
    public readonly bool loop;

    private readonly SoundLibrary mLibrary;
    private readonly string mName;
    private readonly List<int> mAvailableClipIDs = [];
    private readonly SoundSource mAudioSource;
    private bool mIsMuted = true;
    private float mVolume = 1, mFadeTargetVolume = 1;
    private float mFadeTimer, mFadeDuration;

    public AudioBehaviour(SoundLibrary library, string name)
    {
        var soundRecipe = library.GetRecipe(name);
        mLibrary = library;
        mName = name;
        audioType = name == "music" ? AudioType.Music : AudioType.Sfx;
        loop = soundRecipe?.Loop ?? name == "music";
        var isDriveBy = name.StartsWith("driveBy");
        var group = audioType == AudioType.Music ? SoundGroup.Music
            : isDriveBy || (loop && name != "moneyGain") ? SoundGroup.AmbienceAndEngines
            : SoundGroup.Front;
        // Let a loop continue where it was stopped, because the sound of
        // money being counted is stopped and started again in every frame.
        mAudioSource = new(group, maxOverlappingSounds: isDriveBy ? 3 : 1)
        {
            Loop = loop,
            ShouldDuckOthers = soundRecipe?.ShouldDuckOthers ?? false,
            MaxResumablePauseSeconds = loop ? 0.1f : 0
        };
        ResetAvailableClipIDs();
    }

    /// <summary>How often the sound has been played.</summary>
    public int mInstanceCount { get; private set; }

    public bool isMuted => mIsMuted;
    public bool isPlaying => mAudioSource.IsPlaying;
    public bool isFadingOut => mFadeDuration > 0 && mFadeTargetVolume == 0;

    /// <summary>Plays a variant of the sound, chosen at random.</summary>
    public void Play(float fade = 0) => Play(GetClipID(), fade);

    public void Play(int clipID, float fade)
    {
        if (loop && isPlaying) return;
        mInstanceCount++;
        if (mLibrary.GetClip(mName, clipID) is not { } sound) return;

        mVolume = fade > 0.0001f ? 0 : clipVolume;
        mFadeDuration = fade > 0.0001f ? fade : 0;
        mFadeTimer = 0;
        mFadeTargetVolume = clipVolume;
        Apply();
        mAudioSource.Play(sound);
    }

    /// <summary>Chooses a variant of the sound at random. Each variant is played once before any is repeated.</summary>
    public int GetClipID()
    {
        if (mAvailableClipIDs.Count == 0) return 0;
        var position = RandomUtility.GetRandom(0, mAvailableClipIDs.Count);
        var clipID = mAvailableClipIDs[position];
        MarkAsPlayed(clipID);
        return clipID;
    }

    /// <summary>Keeps a variant of the sound from being chosen again before all others have been played.</summary>
    public void MarkAsPlayed(int clipID)
    {
        if (mAvailableClipIDs.IndexOf(clipID) is >= 0 and var position) RemoveAvailableClipID(position);
        if (mAvailableClipIDs.Count == 0) ResetAvailableClipIDs();
    }

    public void RemoveAvailableClipID(int position) => mAvailableClipIDs.RemoveAt(position);

    public void ResetAvailableClipIDs()
    {
        mAvailableClipIDs.Clear();
        mAvailableClipIDs.AddRange(Enumerable.Range(0, mLibrary.GetVariantCount(mName)));
    }

    public void FadeOut(float duration)
    {
        if (!isPlaying || duration <= 0.0001f) return;
        mFadeTimer = 0;
        mFadeDuration = duration;
        mFadeTargetVolume = 0;
    }

    public void Stop()
    {
        mFadeDuration = 0;
        mAudioSource.Stop();
    }

    public void Mute() => SetMuted(true);
    public void UnMute() => SetMuted(false);

    public void ChangeVolume(float volume)
    {
        mVolume = volume;
        Apply();
    }

    private void SetMuted(bool shouldMute)
    {
        mIsMuted = shouldMute;
        Apply();
    }

    private void Apply()
    {
        mAudioSource.Volume = mVolume * baseVolume;
        mAudioSource.Mute = mIsMuted;
    }

    internal void Fade(float seconds)
    {
        if (mFadeDuration <= 0) return;
        mFadeTimer += seconds;
        var share = Math.Clamp(mFadeTimer / mFadeDuration, 0, 1);
        ChangeVolume(mFadeTargetVolume > 0 ? clipVolume * share : clipVolume * (1 - share));
        if (share < 1) return;
        mFadeDuration = 0;
        if (mFadeTargetVolume == 0) mAudioSource.Stop();
    }
}
