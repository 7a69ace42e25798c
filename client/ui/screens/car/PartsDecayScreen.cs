using Career;

/// <summary>Shown right after a race: the worn parts appear one by one, and the player chooses what the engineer repairs.</summary>
public class PartsDecayScreen : FixPartsScreen
{
    private const float IntroEnds = 2.2f, FirstPart = 2.9f, BetweenParts = 1.5f, Fading = .3f;

    private Node _intro = null!;
    private float _time;

    private static float End => FirstPart + BetweenParts * (int)PartType.Count;

    protected override void Layout(Ui ui)
    {
        base.Layout(ui);
        foreach (var car in drivers) car.KeepsChoice = true;
        ui.Column(intro =>
        {
            intro.Space();
            intro.Icon("spanner", 56, TextColour.Amber);
            intro.Text(out _, Texts.WornParts, TextStyles.Board, align: Align.Centre).Tall(84);
            intro.Space();
        }, 12, Align.Centre).Fill(0, 0, 0, 128).As(out _intro);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        _time = 0;
    }

    /// <summary>Ends the animation once the player has chosen a repair.</summary>
    public override void Refresh()
    {
        base.Refresh();
        if (Parts.carParts.HasImprovedPart()) _time = End;
        ShowMoment(_time);
    }

    public override void OnUpdate()
    {
        base.OnUpdate();
        if (_time >= End + Fading) return;
        // A press skips the animation and shows all parts.
        if (Input.Pressed) _time = Math.Max(_time, End);
        var before = _time;
        _time += Clock.Delta;
        ShowMoment(before);
    }

    private void ShowMoment(float before)
    {
        _intro.SetActive(_time < IntroEnds + Fading);
        _intro.Rect.Fade = Math.Min(Since(0), 1 - Since(IntroEnds));
        foreach (var car in drivers) car.Node.Parent!.Rect.Fade = Since(IntroEnds);
        var at = FirstPart;
        for (var i = 0; i < (int)PartType.Count; i++)
        {
            foreach (var car in drivers) car.parts[i].Appear(Since(at));
            if (!drivers[0].parts[i].Node.ActiveSelf) continue;
            if (before < at && _time >= at) UIGame.Current.PlaySound("screenTransition");
            at += BetweenParts;
        }
    }

    private float Since(float moment) => Math.Clamp((_time - moment) / Fading, 0, 1);
}
