using System.Runtime.CompilerServices;

public partial class Services
{
    private readonly Dictionary<string, Delegate> _propertyOverrides = [];

    /// <summary>
    /// Returns the function from which a widget gets its data: the given one, which reads the game,
    /// unless it was replaced for this run. The gallery replaces such functions to show sample data.
    /// </summary>
    public static T GetPropertyOverrideOrDefault<T>(T defaultPropertyValue, [CallerFilePath] string file = "",
        [CallerMemberName] string name = "") where T : Delegate =>
        HasCurrent && Current._propertyOverrides.TryGetValue(file + name, out var replacement)
            ? (T)replacement
            : defaultPropertyValue;

    public static void SetPropertyOverride(Delegate newPropertyValue, [CallerFilePath] string file = "",
        [CallerMemberName] string name = "") =>
        Current._propertyOverrides[file + name] = newPropertyValue;
}
