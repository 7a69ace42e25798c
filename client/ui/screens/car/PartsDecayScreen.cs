/*
 * Plays a timed introduction over the repair page: a title fades in and out, then the cars appear,
 * then their parts one after another. A single clock, _elapsedAnimationSeconds, drives it all.
 * OnUpdate advances the clock, and UpdateAnimation derives every opacity from it, so skipping
 * ahead only means moving the clock to End. Choosing a repair does this in Refresh, and a pointer
 * press does it in OnUpdate.
 */
using Career;

/// <summary>
/// Shown right after a race: the worn parts appear one by one, and the player chooses what the engineer repairs.
/// </summary>
public class PartsDecayScreen : FixPartsScreen
{
    private const float IntroEndSeconds = 2.2f,
        SecondsUntilFirstCarPart = 2.9f,
        SecondsBetweenParts = 1.5f,
        FadeSeconds = .3f;

    private Node _introTitleNode = null!;
    private float _elapsedAnimationSeconds;

    /// <summary>
    /// One interval after the last possible part has started to fade in, so at this time all parts
    /// are fully visible. With n part types it is 2.9 + 1.5 × n seconds.
    /// </summary>
    private static float End => SecondsUntilFirstCarPart + SecondsBetweenParts * (int)PartType.Count;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        foreach (var car in drivers) car.IsOnlyOneRepairAllowed = true;
        ui.Column(introColumn =>
        {
            introColumn.Space();
            introColumn.Icon("spanner", 56, TextColour.Amber);
            introColumn.Text(out _, Texts.WornParts, TextStyles.HugeName, alignment: Align.Centre).Height(84);
            introColumn.Space();
        }, 12, Align.Centre).Fill(0, 0, 0, 128).GetNode(out _introTitleNode);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        _elapsedAnimationSeconds = 0;
    }

    /// <summary>Ends the animation once the player has chosen a repair.</summary>
    public override void Refresh()
    {
        base.Refresh();
        if (Parts.carParts.HasPartChosenForRepair()) _elapsedAnimationSeconds = End;
        // Passing the current time as the previous time means that no start time is crossed, so a
        // refresh never plays a sound.
        UpdateAnimation(_elapsedAnimationSeconds);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (_elapsedAnimationSeconds >= End + FadeSeconds) return;
        // A press skips the animation and shows all parts.
        if (Input.WasPointerPressed) _elapsedAnimationSeconds = Math.Max(_elapsedAnimationSeconds, End);
        // Taken after a possible skip, so the parts that were jumped over don't all play their
        // sound in one frame.
        var previousElapsedSeconds = _elapsedAnimationSeconds;
        _elapsedAnimationSeconds += Clock.Delta;
        UpdateAnimation(previousElapsedSeconds);
    }

    private void UpdateAnimation(float previousElapsedSeconds)
    {
        _introTitleNode.SetActive(_elapsedAnimationSeconds < IntroEndSeconds + FadeSeconds);
        // The lower of the two fades wins: the title appears from 0 to 0.3 seconds, stays, and
        // disappears from 2.2 to 2.5 seconds.
        _introTitleNode.Rect.Opacity = Math.Min(GetFadeInProgress(0), 1 - GetFadeInProgress(IntroEndSeconds));
        foreach (var car in drivers) car.Node.Parent!.Rect.Opacity = GetFadeInProgress(IntroEndSeconds);
        var secondsUntilNextCarPart = SecondsUntilFirstCarPart;
        for (var i = 0; i < (int)PartType.Count; i++)
        {
            foreach (var car in drivers) car.parts[i].FadeIn(GetFadeInProgress(secondsUntilNextCarPart));
            // A part whose node is inactive on the first car takes up no time slot, so the next
            // part moves up and there is no silent gap.
            if (!drivers[0].parts[i].Node.IsSelfActive) continue;
            // True only in the frame in which the clock passes the start time, so the sound plays
            // once per part.
            if (previousElapsedSeconds < secondsUntilNextCarPart && _elapsedAnimationSeconds >= secondsUntilNextCarPart)
                AudioManager.instance.screenTransition.Play();
            secondsUntilNextCarPart += SecondsBetweenParts;
        }
    }

    /// <summary>
    /// Gives 0 before the start and 1 once the fade is over. For a start at 2.2 seconds, 2.35
    /// seconds gives 0.5.
    /// </summary>
    private float GetFadeInProgress(float startSeconds) =>
        Math.Clamp((_elapsedAnimationSeconds - startSeconds) / FadeSeconds, 0, 1);
}
