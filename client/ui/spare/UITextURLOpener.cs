/// <summary>
/// Opens the links in a text. The first leads to the terms of service, the second to the privacy policy.
/// </summary>
public class UITextURLOpener : PointerTarget
{
    protected override void OnPointerClick(PointerEvent pointer)
    {
        if (Get<Label>()?.FindLinkAt(pointer.Position) is not { } link) return;
        if (link is "0" or "terms")
            GameWebPages.Open(GameWebPage.Terms);
        else if (link is "1" or "privacy") GameWebPages.Open(GameWebPage.Privacy);
    }
}
