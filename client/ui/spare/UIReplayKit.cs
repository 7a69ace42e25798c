/// <summary>
/// Adds nothing to UINavBarReplayKitButton and can't be derived from.
/// </summary>
public sealed class UIReplayKit : UINavBarReplayKitButton;
