/// <summary>
/// Explains a page when the player first visits it, in lines that appear one
/// after another. If there are more than three, they are shown in stages.
/// </summary>
public abstract class PageIntroduction : FullScreenTooltip
{
    private const string IntroAnimation = "Introduction";
    private const float IntroSeconds = 1.5f, OutroSeconds = .2f, LineHeight = 50, LineGap = 12;
    private const int MaxVisibleLines = 3;

    /// <param name="number">The ID under which the game remembers that the player has read this introduction.</param>
    protected void LayoutIntroduction(UIBuilder ui, int number, Action<UIBuilder> layoutIcon, string title,
        params (string Icon, string Text)[] lines)
    {
        mID = number;
        ui.Put<Graphic>("Scrim", out var backdrop).Fill();
        backdrop.Painter = static (canvas, rect) => canvas.Fill(rect, Theme.DialogBackdropColour);
        List<Node> textLineNodes = [];
        ui.Column(texts =>
        {
            texts.Row(layoutIcon).Height(40);
            texts.Title(title);
            if (lines.Length <= MaxVisibleLines)
                LayoutTextLines(texts);
            else
            {
                texts.ScrollableColumn(out var view, LayoutTextLines, LineGap)
                    .Height(MaxVisibleLines * (LineHeight + LineGap) - LineGap);
                stagedScroll = view.Node.Add(new TutorialStagedScroll
                    { scrollRect = view, stages = [.. textLineNodes.Where((_, i) => i % MaxVisibleLines == 0)] });
            }
            texts.Space(4);
            texts.Box(footer => footer.MainButton(out continueButton, Texts.Continue, "").Fill(0, 0, -11)).Height(56);
        }, LineGap).Pad(24).FitToContent().Centre(520, 0).On(Surface.Dialog);
        var animator = ui.Node.Add<Animator>();
        animator.DefaultState = IntroAnimation;
        animator.Add(IntroAnimation, new Motion(IntroSeconds, (node, t) =>
        {
            node.Rect.Opacity = Math.Min(1, t * 8);
            // Only the lines that are visible at first fade in. Later
            // lines are fully visible as soon as the list scrolls to them.
            var first = Math.Min(textLineNodes.Count, MaxVisibleLines);
            for (var i = 0; i < first; i++) textLineNodes[i].Rect.Opacity = Math.Clamp(t * (first + 1) - i - 1, 0, 1);
        }));
        animator.Add(AnimationHashes.RunOutroAnim,
                new Motion(OutroSeconds, static (node, t) => node.Rect.Opacity = 1 - t))
            .At(AnimationHashes.RunOutroAnim, 1, CloseAnimationFinished);

        void LayoutTextLines(UIBuilder column)
        {
            foreach (var (icon, text) in lines)
            {
                column.Row(line =>
                {
                    line.Icon(icon, 24, TextColour.Soft);
                    line.Body(text, TextColour.Bone).Grow();
                }, 16).Height(LineHeight).GetNode(out var row);
                textLineNodes.Add(row);
            }
        }
    }

    /// <summary>Call whenever the page opens: shows the introduction if the player hasn't read it yet.</summary>
    public void ShowIfUnread()
    {
        SetActive(false);
        if (Manager.CanShowTooltip(ID)) Show();
    }
}
