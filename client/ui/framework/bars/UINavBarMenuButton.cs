/// <summary>The button that opens the menu of the game.</summary>
public sealed class UINavBarMenuButton : Component
{
    public Button? button;
    public Node? target, replayKitActive;
    public bool disableTargetOnAwake;

    protected override void OnCreate()
    {
        button ??= Get<Button>();
        if (disableTargetOnAwake) GameUtility.SetActive(target, false);
        // The target is read at each press, not now, so it may still be assigned later, as the
        // navigation bars do in their OnStart.
        button?.Clicked.AddPermanent(() => GameUtility.SetActive(target, true));
        GameUtility.SetActive(replayKitActive, false);
    }
}
