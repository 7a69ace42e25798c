/*
 * Each call of Update first sets the targets of all background sounds to 0, then lets the current
 * screen raise the ones it wants, and at last moves each level a step towards its target. A sound
 * that no screen asks for therefore fades out without any code for leaving a page. During a race,
 * the same path also sets the volumes of the cars, collects the vehicles for the engine sounds and
 * compares flag and retirements with those of the previous call.
 */
using System.Numerics;

/// <summary>
/// The background sounds of pages and races: the workshop, the paddock, the crowd, rain and the engines. Each
/// of them fades in and out slowly. Also plays the sounds of a race's events, like flags and retirements.
/// </summary>
public sealed class Soundscape
{
    /// <summary>Seconds in which a background sound fades in or out.</summary>
    private const float FadeSeconds = 1.5f;

    /// <summary>How far from the finish line the grandstand is heard, as a share of the lap.</summary>
    private const float GrandstandHearingRangeInLaps = 0.12f;

    /// <summary>Pages and dialogs that play a sound when they open.</summary>
    private static readonly Dictionary<string, string> OpeningSoundsByPage = new()
    {
        [nameof(UIScreenType.QualifyingScreen)] = nameof(AudioManager.SoundQue.Qualifying_Animation),
        [nameof(UIScreenType.PostRaceMaterialsScreen)] = nameof(AudioManager.SoundQue.Blueprint_Reward),
        [nameof(UIScreenType.ChampionshipPromotionScreen)] = nameof(AudioManager.rewardingJingle),
        [nameof(UIScreenType.LeagueIntroScreen)] = nameof(AudioManager.championshipLogo),
        [nameof(UIScreenType.CarUnlockedScreen)] = nameof(AudioManager.SoundQue.Livery_Reveal),
        [nameof(CosmeticAwardedDialogBox)] = nameof(AudioManager.SoundQue.Livery_Reveal),
        [nameof(UnlocksDialogBox)] = nameof(AudioManager.acquireNode),
    };

    private readonly AudioManager _audio;
    private readonly RaceEngineSounds _engineSounds;
    /// <summary>
    /// Level is the volume now, Target the one it moves towards. The constructor enters each
    /// background sound, and SetTarget throws for any other.
    /// </summary>
    private readonly Dictionary<AudioBehaviour, (float Level, float Target)> _soundLevels = [];
    private readonly AudioBehaviour[] _backgroundSounds;
    /// <summary>
    /// Refilled on each race frame, so that no new list is allocated.
    /// </summary>
    private readonly List<AudibleCar> _audibleCars = [];
    private string _screenName = "";
    private UIDialogBox? _topDialog;
    /// <summary>
    /// The finish line volume keeps its last value while no vehicle is the camera's target.
    /// </summary>
    private float _secondsToAnnouncement, _cameraZoom, _finishLineSoundVolume = 1, _raceVolume = 1;
    private SessionManager.Flag _previousFlag;
    private int _retiredOwnCarCount;

    public Soundscape(AudioManager audio)
    {
        _audio = audio;
        _engineSounds = new(audio.library);
        _backgroundSounds =
            [audio.ambienceLocation, audio.ambiencePitlane, audio.ambienceCrowd, audio.rain, audio["FE_Ambience"]];
        // These entries must exist before the first Update, because SetTarget and UpdateSoundLevel
        // read them by index.
        foreach (var backgroundSound in _backgroundSounds) _soundLevels[backgroundSound] = default;
    }

    public void Update(float seconds)
    {
        // This has to come before the screen's own targets, which it would otherwise erase.
        // Without a game or session they stay at 0, and the background fades out.
        foreach (var backgroundSound in _backgroundSounds) SetTarget(backgroundSound, 0);
        if (UIManager.instance is { } ui && Game.IsActive() && Game.instance.sessionManager is { } session)
        {
            // The name is stored within the call, so this runs once per change and the code below
            // already sees the new screen.
            if (ui.currentScreenName != _screenName) OnScreenOpened(_screenName = ui.currentScreenName);
            CheckForNewDialog(ui);
            UpdateSoundsForCurrentScreen(session, seconds);
        }
        foreach (var backgroundSound in _backgroundSounds) UpdateSoundLevel(backgroundSound, seconds);
        // Make the music in a new player's first race quieter while the engines can be heard.
        Sound.MusicVolume +=
            ((_screenName == nameof(UIScreenType.SessionHUD) && _audio.AreCarsAudible ? 0.5f : 1) - Sound.MusicVolume)
            * Math.Min(1, seconds * 3);
    }

    /// <summary>
    /// Replaces only the target and keeps the level, so a fade can turn around halfway. The last
    /// call before UpdateSoundLevel wins.
    /// </summary>
    private void SetTarget(AudioBehaviour backgroundSound, float level) =>
        _soundLevels[backgroundSound] = (_soundLevels[backgroundSound].Level, level);

    private void UpdateSoundLevel(AudioBehaviour backgroundSound, float seconds)
    {
        var (level, target) = _soundLevels[backgroundSound];
        // A silent sound that nobody wants has already been stopped, so Stop isn't repeated on
        // each frame.
        if (level == 0 && target == 0) return;
        var step = seconds / FadeSeconds;
        // With 0.3 seconds, a step is 0.2: a level of 0.4 rises to 0.6, and one of 0.9 ends at a
        // target of 1 instead of passing it. On the way down, Math.Max lands on exactly 0, which
        // the test for stopping needs.
        level = target > level ? Math.Min(target, level + step) : Math.Max(target, level - step);
        _soundLevels[backgroundSound] = (level, target);
        if (level == 0)
            backgroundSound.Stop();
        else
        {
            // Repeated on each frame while the level is above 0, not just when the fade begins.
            backgroundSound.Play();
            backgroundSound.ChangeVolume(level);
        }
    }

    // ---- Pages ----

    private void OnScreenOpened(string name)
    {
        // Any other screen sets 0, which cancels an announcement that is still waiting.
        _secondsToAnnouncement = name is nameof(UIScreenType.TyreSelectScreen) ? 1 : 0;
        // The library chooses the engine and the sound files by this class, so it is refreshed
        // with each change of screen.
        _audio.library.CarClass = GetCarClassForSounds();
        if (OpeningSoundsByPage.TryGetValue(name, out var sound)) _audio[sound].Play();
    }

    private void CheckForNewDialog(UIManager ui)
    {
        // Only the last open dialog counts. The result is null if none is open or the manager
        // isn't ready.
        var topDialog = ui.dialogBoxManager is { isReady: true, openDialogs: [.., var last] } ? last : null;
        if (topDialog == _topDialog) return;
        // Null is stored too, so a dialog that closes and opens again is noticed as new.
        _topDialog = topDialog;
        if (topDialog != null && OpeningSoundsByPage.TryGetValue(topDialog.GetType().Name, out var sound))
            _audio[sound].Play();
    }

    /// <summary>The class of the cars in the race, which is that of the player's own car.</summary>
    private static string GetCarClassForSounds() =>
        CarRenderManager.instance.GetCarBodyType(Game.instance.player?.team?.GetLiveryData()) switch
        {
            "Endurance" => "endurance",
            "GT" => "gt",
            "Electric1" or "Electric2" or "Electric3" or "Electric4" => "electric",
            "Stock" => "stock",
            "Sixties" or "Seventies" or "Eighties" => "retro",
            "Concept" => "concept",
            _ => "gp",
        };

    private void UpdateSoundsForCurrentScreen(SessionManager session, float seconds)
    {
        var races = false;
        switch (_screenName)
        {
            case nameof(UIScreenType.CircuitOverviewScreen):
                SetTarget(_audio.ambienceLocation, 1);
                break;
            case nameof(UIScreenType.TyreSelectScreen):
                SetTarget(_audio.ambiencePitlane, 1);
                PlayAnnouncementWhenDue(seconds);
                break;
            case nameof(UIScreenType.QualifyingScreen):
                SetTarget(_audio.ambienceCrowd, 0.4f);
                break;
            case nameof(UIScreenType.GridScreen):
                SetTarget(_audio.ambienceCrowd, 1);
                SetTarget(_audio.ambiencePitlane, 0.5f);
                break;
            case nameof(UIScreenType.SessionHUD):
                races = true;
                break;
            case nameof(UIScreenType.RacePodiumScreen):
                SetTarget(_audio.ambienceCrowd, 1);
                break;
            case nameof(UIScreenType.PostRaceSessionScreen) or nameof(UIScreenType.PostRaceRewardsScreen)
                or nameof(UIScreenType.PostRaceMaterialsScreen):
                SetTarget(_audio.ambienceLocation, 1);
                break;
            default:
                // Other screens get the menu's ambience only in this group of states; elsewhere
                // all targets stay at 0.
                if (Game.instance.stateManager?.currentState?.group == EGameStateGroup.Frontend)
                    SetTarget(_audio["FE_Ambience"], 1);
                break;
        }
        if (races)
            UpdateRaceSounds(session, seconds);
        else
        {
            _engineSounds.Stop(seconds);
            Sound.Distance = 0;
            _cameraZoom = 0;
            // After this reset, a yellow flag or a retired own car that is already there on the
            // first race frame counts as new and is heard.
            _previousFlag = SessionManager.Flag.None;
            _retiredOwnCarCount = 0;
        }
    }

    private void PlayAnnouncementWhenDue(float seconds)
    {
        // The second condition also counts down. From 1 with frames of 0.4 seconds, it leaves 0.6,
        // 0.2 and -0.2, so the third frame plays the sound; from then on, the first condition
        // returns.
        if (_secondsToAnnouncement <= 0 || (_secondsToAnnouncement -= seconds) > 0) return;
        _audio.pitlaneTannoy.Play();
    }

    // ---- The race ----

    private void UpdateRaceSounds(SessionManager session, float seconds)
    {
        // Let the volume follow the zoom slowly, as the camera does.
        _cameraZoom += (SessionHUD.GetNormalizedSliderValue() - _cameraZoom) * Math.Min(1, seconds * 3);
        // A zoom of 0 gives full volume, 0.5 gives 0.6 and 1 gives 0.2.
        var volume = float.Lerp(1, 0.2f, _cameraZoom);
        Sound.Distance = _cameraZoom;
        // Fade out the sounds of the cars while the race is paused.
        var isPaused = Game.instance.stateManager?.currentState switch
        {
            LocalSimRaceState race => race.IsPaused,
            TutorialSessionState => LocalSimRaceState.IsRaceCoveredByDialog,
            _ => false,
        };
        // The whole way between 0 and 1 takes 0.3 seconds in either direction.
        _raceVolume = Math.Clamp(_raceVolume + (isPaused ? -seconds : seconds) / 0.3f, 0, 1);
        _audio.ambienceCars.ChangeVolume(volume * _raceVolume);
        _audio.ambienceCarsFormulaE.ChangeVolume(volume * _raceVolume);
        // Make the sound of cars that cross the finish line quieter when the followed car is far from the line.
        _audio.driveBy.ChangeVolume(volume * _raceVolume * _finishLineSoundVolume);
        SetTarget(_audio.ambienceLocation, 1);
        // Any rain starts at 0.35, so that light rain is audible: 0.5 gives 0.675. Without rain or
        // event details, the target is 0.
        SetTarget(_audio.rain,
            session.mEventDetails?.weather.GetNormalizedRain() is > 0 and var rain ? 0.35f + 0.65f * rain : 0);

        var camera = App.IsActive() ? App.instance.sessionCameraManager : null;
        var followedCarId = 0;
        _audibleCars.Clear();
        foreach (var vehicle in Game.instance.vehicleManager.vehicles)
        {
            if (vehicle.visualVehicle is { } carVisual && carVisual.Node == camera?.target)
            {
                followedCarId = vehicle.id;
                // The volume for the finish line that is set here reaches the passing cars on the
                // next frame, since theirs was set above.
                UpdateTracksideSounds(vehicle);
            }
            // A heading of 0 points along Z, and a quarter turn along X. Multiplied by the speed,
            // the direction becomes the velocity.
            var (sin, cos) = MathF.SinCos(vehicle.headingInFullTurns * MathF.Tau);
            _audibleCars.Add(new(vehicle.id, new(vehicle.position.x, 0, vehicle.position.z),
                new Vector3(sin, 0, cos) * vehicle.speed, vehicle.pathController.IsOnPitlanePath(),
                !vehicle.vehicleData.isRetired));
        }
        // Mute the engines before the start, because a recording of the starting grid is played then.
        _engineSounds.Volume = _audio.AreCarsAudible && !isPaused ? volume : 0;
        // The span points into the list's own storage, so nothing may be added to the list until
        // this call returns.
        _engineSounds.Update(System.Runtime.InteropServices.CollectionsMarshal.AsSpan(_audibleCars), followedCarId,
            camera?.cameraController.GetCamera()?.Node.Transform.Right ?? Vector3.UnitX, seconds);
        PlayEventSounds(session);
    }

    /// <summary>
    /// Sets the background sounds for the position of the followed car:
    /// the grandstand near the line, the crews in the pits.
    /// </summary>
    private void UpdateTracksideSounds(RacingVehicle vehicle)
    {
        var lap = vehicle.pathController.GetDistanceAlongTrackPath01();
        // Measures the shorter way to the line, before or after it. At 0.97 of the lap it is 0.03,
        // a quarter of the range, which gives 0.75; from 0.12 on, the result is 0.
        _finishLineSoundVolume = 1 - Math.Clamp(Math.Min(lap, 1 - lap) / GrandstandHearingRangeInLaps, 0, 1);
        SetTarget(_audio.ambienceCrowd, float.Lerp(0.25f, 1, _finishLineSoundVolume));
        if (vehicle.pathController.IsOnPitlanePath()) SetTarget(_audio.ambiencePitlane, 1);
    }

    private void PlayEventSounds(SessionManager session)
    {
        // Only a change of flag makes a sound, not its duration.
        if (session.flag != _previousFlag)
        {
            _previousFlag = session.flag;
            if (_previousFlag is SessionManager.Flag.Yellow or SessionManager.Flag.SafetyCar
                or SessionManager.Flag.VirtualSafetyCar)
                _audio.warning.Play();
            if (_previousFlag == SessionManager.Flag.Chequered) _audio.applause.Play();
        }
        var retiredCarCount = 0;
        foreach (var vehicle in session.standings)
            if (vehicle.vehicleData.isRetired && vehicle.driver.IsPlayersDriver())
                retiredCarCount++;
        // Two cars that retire in the same frame cause one sound.
        if (retiredCarCount > _retiredOwnCarCount) _audio.failure.Play();
        _retiredOwnCarCount = retiredCarCount;
    }
}
