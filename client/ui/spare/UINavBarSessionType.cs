/// <summary>
/// Holds references to a session's flag and labels, without any logic.
/// </summary>
public sealed class UINavBarSessionType : Component
{
    public FlagSession? circuitFlag;
    public Label? locationName, sessionTypeLabel;
}
