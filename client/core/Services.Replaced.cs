using System.Runtime.CompilerServices;

public partial class Services
{
    private readonly Dictionary<string, Delegate> _replaced = [];

    /// <summary>
    /// Where a widget gets its data: from the game, unless this run has replaced the source.
    /// The gallery replaces it with samples, which doesn't affect a game that runs beside it.
    /// </summary>
    public static T Source<T>(T standing, [CallerFilePath] string file = "", [CallerMemberName] string name = "") where T : Delegate =>
        Exist && Current._replaced.TryGetValue(file + name, out var found) ? (T)found : standing;

    public static void Replace(Delegate source, [CallerFilePath] string file = "", [CallerMemberName] string name = "") =>
        Current._replaced[file + name] = source;
}
