/// <summary>Plays the sounds that belong to animations.</summary>
public static class AudioQue
{
    public static void Play(int cue)
    {
        if (Game.IsActive()) AudioManager.instance.PlayAnimationQue(cue);
    }

    public static void Play(AudioManager.SoundQue cue) => Play((int)cue);
}

/// <summary>
/// Plays a click for every control that the player operates, in addition to the sound of what it does.
/// </summary>
public sealed class ButtonClickSound : Component
{
    protected override void OnCreate() => Input.ControlClicked += OnPointerClick;
    protected override void OnRemove() => Input.ControlClicked -= OnPointerClick;

    private static void OnPointerClick(Control control) => AudioManager.instance.confirmationClick.Play();
}
