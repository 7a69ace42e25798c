/// <summary>
/// Explains a page when the player first visits it, in lines that appear one
/// after another. If there are more than three, they are shown in stages.
/// </summary>
public abstract class PageIntroduction : FullScreenTooltip
{
    private const string Comes = "Introduction";
    private const float ComesIn = 1.5f, GoesIn = .2f, LineHigh = 50, Gap = 12;
    private const int Together = 3;

    /// <param name="number">The ID under which the game remembers that the player has read this.</param>
    protected void Say(Ui ui, int number, Action<Ui> sign, string title, params (string Icon, string Text)[] lines)
    {
        mID = number;
        ui.Put<Graphic>("Scrim", out var scrim).Fill();
        scrim.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.Scrim);
        List<Node> read = [];
        ui.Column(words =>
        {
            words.Row(sign).Tall(40);
            words.Title(title);
            if (lines.Length <= Together) Lines(words);
            else
            {
                words.Scroll(out var view, Lines, Gap).Tall(Together * (LineHigh + Gap) - Gap);
                stagedScroll = view.Node.Add(new TutorialStagedScroll { scrollRect = view, stages = [.. read.Where((_, i) => i % Together == 0)] });
            }
            words.Space(4);
            words.Box(footer => footer.Main(out continueButton, Texts.Continue, "").Fill(0, 0, -11)).Tall(56);
        }, Gap).Pad(24).Fit().Centre(520, 0).On(Surface.Dialog);
        var animator = ui.Node.Add<Animator>();
        animator.DefaultState = Comes;
        animator.Add(Comes, new Motion(ComesIn, (node, t) =>
        {
            node.Rect.Fade = Math.Min(1, t * 8);
            // Only the lines of the first stage fade in. The others are there when the list scrolls to them.
            var first = Math.Min(read.Count, Together);
            for (var i = 0; i < first; i++) read[i].Rect.Fade = Math.Clamp(t * (first + 1) - i - 1, 0, 1);
        }));
        animator.Add(AnimationHashes.RunOutroAnim, new Motion(GoesIn, static (node, t) => node.Rect.Fade = 1 - t)).At(AnimationHashes.RunOutroAnim, 1, CloseAnimationFinished);

        void Lines(Ui column)
        {
            foreach (var (icon, text) in lines)
            {
                column.Row(line =>
                {
                    line.Icon(icon, 24, TextColour.Soft);
                    line.Body(text, TextColour.Bone).Grow();
                }, 16).Tall(LineHigh).As(out var row);
                read.Add(row);
            }
        }
    }

    /// <summary>Call whenever the page opens: shows the introduction if the player hasn't read it yet.</summary>
    public void Offer()
    {
        SetActive(false);
        if (Manager.CanShowTooltip(ID)) Show();
    }
}
