/// <summary>Says at the first visit what an engine of one's own is about.</summary>
public sealed class CustomEngineIntroduction : FullScreenTooltip
{
    /// <summary>Under which it is remembered that it was read.</summary>
    public const int Number = 1_811_409;

    public Button closeButton;

    protected override void Layout(Ui ui)
    {
        mID = Number;
        ui.Put<Graphic>("Scrim", out var scrim).Fill();
        scrim.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Scrim);
        ui.Column(words =>
        {
            words.Row(sign => sign.Icon("engine", 40, Ink.Good)).Tall(40);
            words.Title(Texts.OwnEngine);
            foreach (var (icon, text) in new[] { ("calendar", Texts.OwnEngineWeek), ("research", Texts.OwnEngineDays), ("swap", Texts.OwnEngineSlots) })
                words.Row(line =>
                {
                    line.Icon(icon, 24, Ink.Soft);
                    line.Body(text, Ink.Bone).Grow();
                }, 16).Tall(50);
            words.Box(foot => foot.Main(out closeButton, Texts.Continue, "").Fill(0, 0, -11)).Tall(56);
        }, 12).Pad(24).Fit().Middle(520, 0).On(Surface.Dialog);
    }

    protected override void OnCreate() => closeButton.Clicked.Wire(() =>
    {
        Manager.OnTooltipSeen(ID);
        Hide();
        SetActive(false);
    });
}
