using Career;

/// <summary>Right after a race: what has worn appears part by part, and the engineer puts one thing right.</summary>
public class PartsDecayScreen : FixPartsScreen
{
    private const float BetweenParts = .5f;

    private float _shown;

    public override void OnEnter()
    {
        _shown = 0;
        base.OnEnter();
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (_shown > (int)PartType.Count) return;
        var before = (int)_shown;
        _shown += Clock.Delta / BetweenParts;
        if ((int)_shown > before && _shown <= (int)PartType.Count) UIGame.Current.PlaySound("screenTransition");
        foreach (var driver in drivers)
            for (var i = 0; i < driver.parts.Length; i++) driver.parts[i].Node.Rect.Fade = Math.Clamp(_shown - i, 0, 1);
    }
}
