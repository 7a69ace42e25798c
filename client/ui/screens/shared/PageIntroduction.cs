/// <summary>Says at the first visit what a page is about, in three lines.</summary>
public abstract class PageIntroduction : FullScreenTooltip
{
    /// <param name="number">Under which it is remembered that it was read.</param>
    protected void Say(Ui ui, int number, Action<Ui> sign, string title, params (string Icon, string Text)[] lines)
    {
        mID = number;
        ui.Put<Graphic>("Scrim", out var scrim).Fill();
        scrim.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Scrim);
        ui.Column(words =>
        {
            words.Row(sign).Tall(40);
            words.Title(title);
            foreach (var (icon, text) in lines)
                words.Row(line =>
                {
                    line.Icon(icon, 24, Ink.Soft);
                    line.Body(text, Ink.Bone).Grow();
                }, 16).Tall(50);
            words.Space(4);
            words.Box(foot => foot.Main(out continueButton, Texts.Continue, "").Fill(0, 0, -11)).Tall(56);
        }, 12).Pad(24).Fit().Middle(520, 0).On(Surface.Dialog);
    }

    /// <summary>Whenever its page is entered.</summary>
    public void Offer()
    {
        SetActive(false);
        if (Manager.CanShowTooltip(ID)) Show();
    }
}
