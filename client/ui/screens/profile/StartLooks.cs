/// <summary>The game's name, large.</summary>
public sealed class GameName : UIElement
{
    /// <summary>
    /// The line is 8 taller than the letters' size, 96 against 88.
    /// </summary>
    protected override void Layout(Ui ui) => ui.Text(out _, "UNDERCUT", Cut.Title with { Size = 88, LineHeight = 96 }, Ink.Bone, Align.Centre).Fill();
}
