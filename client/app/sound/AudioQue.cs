/// <summary>What animations call when something in them sounds.</summary>
public static class AudioQue
{
    public static void Play(int cue)
    {
        if (Game.IsActive()) AudioManager.instance.PlayAnimationQue(cue);
    }

    public static void Play(AudioManager.SoundQue cue) => Play((int)cue);
}

/// <summary>Every control that a person operates clicks; what it sets off comes on top.</summary>
public sealed class ButtonClickSound : Component
{
    protected override void OnCreate() => Input.Operated += OnPointerClick;
    protected override void OnRemove() => Input.Operated -= OnPointerClick;

    private static void OnPointerClick(Control control) => AudioManager.instance.confirmationClick.Play();
}
