/// <summary>
/// The game's sounds and music, by name. Both channels, music and effects, follow the player's settings.
/// </summary>
public sealed class AudioManager : Component
{
    /// <summary>
    /// The order matters: a cue's number is its index in AnimationSounds, so CommonCard_Reveal, the
    /// seventh name, is cue 6. Each name must also be a sound of the library, or the constructor
    /// throws; Button_Click alone is mapped to another sound.
    /// </summary>
    public enum SoundQue
    {
        CardCaseType1_Entry, CardCaseType2_Entry, CardCaseType3_Entry, CardCaseType1_Open, CardCaseType2_Open,
        CardCaseType3_Open, CommonCard_Reveal, UncommonCard_Reveal, GreatCard_Reveal, RareCard_Reveal, EpicCard_Reveal,
        LegendaryCard_Reveal, CardDuplicateBar, CardCaseSummary_Transition, Cash_Reward, PaddockToken_Reward,
        Blueprint_Reward, TutorialIntro_Cinematic, UpgradeCard_Animation, UpgradeCard_Complete_Animation,
        DriverStat_Upgrade, FE_Ambience, PodiumScreen_Enter, League_Promotion, SubRank_Increase, SubRank_Decrease,
        NextLocation_Animation, Livery_Reveal, RadioAck_Muffled, XP_Increase, Button_Click, Case_StartTimer,
        Screen_TransitionWipe, FindingPlayers, Rival_Reveal, Qualifying_Animation, Purchase_Complete, PostRace_Results,
        Engine_Upgrade,
    }

    private const float MusicFadeSeconds = 0.5f;

    /// <summary>
    /// Filled once in the constructor, with one entry for each name in the library.
    /// </summary>
    private readonly Dictionary<string, AudioBehaviour> mAudioBehaviours = [];
    private readonly Soundscape mSoundscape;
    /// <summary>
    /// True from the start of a fade-out until OnFrame finds the music stopped and starts the next
    /// piece.
    /// </summary>
    private bool mIsChangingMusic;
    private float mSecondsSinceMusicStart;
    /// <summary>
    /// The piece that was requested but didn't start playing; null if there is none. OnFrame keeps
    /// trying it.
    /// </summary>
    private int? mPendingMusicIndex;

    public AudioManager()
    {
        // The library comes first, because both the dictionary and the cue table are built from
        // it.
        library = new SoundLibrary();
        foreach (var name in library.SoundNames) mAudioBehaviours[name] = new AudioBehaviour(library, name);
        AnimationSounds =
        [
            .. Enum.GetNames<SoundQue>().Select(cue =>
                mAudioBehaviours[cue == nameof(SoundQue.Button_Click) ? nameof(confirmationClick) : cue])
        ];
        // Comes last, because it receives this manager, whose sounds must be there by then.
        mSoundscape = new(this);
    }

    protected override void OnCreate() => Node.Add<ButtonClickSound>();

    public static AudioManager instance
    {
        get
        {
            // A manager whose node is gone is replaced by a new one. The sounds of a new manager
            // are muted until UnMute or ReloadFromPrefs is called for their channel.
            if (Services.Current.Audio is { } audio && audio.Node.IsAlive()) return audio;
            return Services.Current.Audio = new Node("AudioManager").Add<AudioManager>();
        }
    }

    public SoundLibrary library { get; }
    public AudioBehaviour[] AnimationSounds { get; }

    public AudioBehaviour music => mAudioBehaviours["music"];
    /// <summary>
    /// Here and below, the property's name is also the key of the sound, so renaming a property
    /// makes it look for another sound.
    /// </summary>
    public AudioBehaviour cameraTransition => this[nameof(cameraTransition)];
    public AudioBehaviour attackModeActivation => this[nameof(attackModeActivation)];
    public AudioBehaviour ambienceCars => this[nameof(ambienceCars)];
    public AudioBehaviour ambienceCarsFormulaE => this[nameof(ambienceCarsFormulaE)];
    public AudioBehaviour ambienceLocation => this[nameof(ambienceLocation)];
    public AudioBehaviour ambiencePitlane => this[nameof(ambiencePitlane)];
    public AudioBehaviour ambienceCrowd => this[nameof(ambienceCrowd)];
    public AudioBehaviour driveBy => this[nameof(driveBy)];
    public AudioBehaviour driveByFormulaE => this[nameof(driveByFormulaE)];
    public AudioBehaviour commentaryFeed => this[nameof(commentaryFeed)];
    public AudioBehaviour sessionIntro => this[nameof(sessionIntro)];
    public AudioBehaviour pitlaneTannoy => this[nameof(pitlaneTannoy)];
    public AudioBehaviour raceStart => this[nameof(raceStart)];
    public AudioBehaviour radioMessage => this[nameof(radioMessage)];
    public AudioBehaviour rain => this[nameof(rain)];
    public AudioBehaviour screenTransition => this[nameof(screenTransition)];
    public AudioBehaviour confirmationClick => this[nameof(confirmationClick)];
    public AudioBehaviour tutorialClick => this[nameof(tutorialClick)];
    public AudioBehaviour tutorialButtonHighlight => this[nameof(tutorialButtonHighlight)];
    public AudioBehaviour tone => this[nameof(tone)];
    public AudioBehaviour fanfare => this[nameof(fanfare)];
    public AudioBehaviour applause => this[nameof(applause)];
    public AudioBehaviour acquireNode => this[nameof(acquireNode)];
    public AudioBehaviour moneyGain => this[nameof(moneyGain)];
    public AudioBehaviour moneySpend => this[nameof(moneySpend)];
    public AudioBehaviour setupCard => this[nameof(setupCard)];
    public AudioBehaviour zoomIn => this[nameof(zoomIn)];
    public AudioBehaviour zoomOut => this[nameof(zoomOut)];
    public AudioBehaviour championshipLogo => this[nameof(championshipLogo)];
    public AudioBehaviour rewardingJingle => this[nameof(rewardingJingle)];

    /// <summary>The sound of a yellow flag or the safety car.</summary>
    public AudioBehaviour warning => this[nameof(warning)];
    public AudioBehaviour failure => this[nameof(failure)];

    /// <exception cref="KeyNotFoundException">There is no sound of this name.</exception>
    public AudioBehaviour this[string name] => mAudioBehaviours[name];

    /// <summary>Whether the race's cars are electric. These have their own sounds.</summary>
    private bool HasElectricCars => library.CarClass == "electric";

    protected override void OnFrame()
    {
        // The fades advance before the music is checked below, because a fade-out stops the music
        // at its end and the next piece can then start in the same frame.
        var seconds = Clock.CappedDelta;
        foreach (var behaviour in mAudioBehaviours.Values) behaviour.Fade(seconds);
        mSoundscape.Update(seconds);
        // The time is added before the screen is checked, so it also runs during a session. A
        // piece held back there is tried in the first frame on another screen once more than 2
        // seconds have passed.
        if (mPendingMusicIndex is { } musicIndex && (mSecondsSinceMusicStart += seconds) > 2
            && UIManager.instance.currentScreenName != nameof(UIScreenType.SessionHUD))
            PlayMusic(musicIndex);
        else if (mIsChangingMusic && !music.isPlaying) StartNextMusicTrack();
    }

    private void StartNextMusicTrack()
    {
        // Cleared first, so that a piece that isn't ready is retried by its index, instead of
        // another one being drawn in the next frame.
        mIsChangingMusic = false;
        PlayMusic(music.GetClipID());
    }

    /// <summary>
    /// Plays a piece of music. When the game runs for the first time, the piece may still have to be rendered; it then
    /// starts as soon as it is ready.
    /// </summary>
    private void PlayMusic(int musicIndex)
    {
        // Also spaces out the retries: each failed attempt starts the wait of 2 seconds anew.
        mSecondsSinceMusicStart = 0;
        music.Play(musicIndex, 0);
        // Play reports no failure. It returns without starting anything if the library has no
        // clip, so only isPlaying tells whether the piece must be tried again.
        mPendingMusicIndex = music.isPlaying ? null : musicIndex;
    }

    public void Mute(AudioBehaviour.AudioType type) => ForEachSound(type, behaviour => behaviour.Mute());
    public void UnMute(AudioBehaviour.AudioType type) => ForEachSound(type, behaviour => behaviour.UnMute());

    /// <summary>Mutes or unmutes a channel, as the player has set it.</summary>
    public void ReloadFromPrefs(AudioBehaviour.AudioType type)
    {
        // Sfx_Cars has no setting and ends in the exception. AudioBehaviour gives its sounds only
        // the types Music and Sfx.
        var preference = type switch
        {
            AudioBehaviour.AudioType.Music => PreferencesScreen.musicPreference,
            AudioBehaviour.AudioType.Sfx => PreferencesScreen.sfxPreference,
            _ => throw new ArgumentOutOfRangeException(nameof(type), type, "No setting belongs to this channel."),
        };
        // True means that the channel is on.
        if (preference.Value)
            UnMute(type);
        else
            Mute(type);
    }

    /// <summary>Stops all effects; music goes on.</summary>
    public void StopAll() => ForEachSound(AudioBehaviour.AudioType.Sfx, behaviour => behaviour.Stop());

    private void ForEachSound(AudioBehaviour.AudioType type, Action<AudioBehaviour> action)
    {
        foreach (var behaviour in mAudioBehaviours.Values)
            if (behaviour.audioType == type)
                action(behaviour);
    }

    public void PlayAnimationQue(int cue)
    {
        // As an unsigned number, -1 becomes 4294967295, so this one comparison rejects negative
        // cues as well as those past the end.
        if ((uint)cue < (uint)AnimationSounds.Length) AnimationSounds[cue].Play();
    }

    public void StartMusic()
    {
        if (music.isPlaying) return;
        // The first piece is fixed, not random. Playing by index doesn't take it out of the
        // shuffle, so MarkAsPlayed does that; with three pieces, 0 and 2 then come before 1 is
        // repeated.
        PlayMusic(1);
        music.MarkAsPlayed(1);
    }

    /// <summary>Plays the next piece of music, after fading out the current one.</summary>
    public void PlayNextMusicTrack()
    {
        // FadeOut ignores a sound that isn't playing, so without music the next piece starts right
        // away.
        if (!music.isPlaying)
        {
            StartNextMusicTrack();
            return;
        }
        // Only begins the change. OnFrame lowers the volume, to half after 0.25 of the 0.5
        // seconds, and starts the next piece once the fade has stopped this one.
        music.FadeOut(MusicFadeSeconds);
        mIsChangingMusic = true;
    }

    public void PlayCarsAmbience() => (HasElectricCars ? ambienceCarsFormulaE : ambienceCars).Play();

    public void StopCarsAmbience()
    {
        // Stops both sounds whatever the car class is now, so that neither is left over from a
        // race of the other class.
        ambienceCars.Stop();
        ambienceCarsFormulaE.Stop();
    }

    /// <summary>Whether the cars are racing and can be heard.</summary>
    public bool AreCarsAudible => (HasElectricCars ? ambienceCarsFormulaE : ambienceCars) is
        { isPlaying: true, isMuted: false };

    public void PlayCarsDriveBy()
    {
        if (!HasElectricCars) driveBy.Play();
    }

    public void StopCarsDriveBy()
    {
        if (!HasElectricCars) driveBy.Stop();
    }

    /// <summary>
    /// True for electric cars even though PlayCarsDriveBy plays nothing for them, so true doesn't
    /// prove that a sound can be heard.
    /// </summary>
    public bool IsDriveByPlaying() => HasElectricCars || driveBy.isPlaying;
}

public sealed partial class Services
{
    /// <summary>
    /// Filled by AudioManager.instance. It may still hold a manager whose node is gone, which
    /// instance checks and this property doesn't.
    /// </summary>
    public AudioManager? Audio { get; set; }
}
