/// <summary>
/// Answers every check for an iPhone X with false.
/// </summary>
public static class IphoneDetector
{
    public enum iPhoneType { Unknown, iPhoneX, NotiPhoneX }

    public static bool IsIphoneX() => false;
}
