/// <summary>Makes a node at least as wide or as high as its parent.</summary>
public class CVNLayoutElement : Component
{
    public bool setMinWidthToParentSize, setMinHeightToParentSize;

    protected override void OnFrame()
    {
        if (Node.Parent is not { } parent) return;
        var element = Node.GetOrAdd<LayoutElement>();
        if (setMinWidthToParentSize) element.MinWidth = parent.Rect.Size.X;
        if (setMinHeightToParentSize) element.MinHeight = parent.Rect.Size.Y;
    }
}
