using System.Runtime.CompilerServices;

public partial class Services
{
    private readonly Dictionary<string, Delegate> _replacedSources = [];

    /// <summary>
    /// Where a widget gets its data: from the game, unless this run has replaced the source.
    /// The gallery replaces it with samples, which doesn't affect a game that runs beside it.
    /// </summary>
    public static T Source<T>(T defaultSource, [CallerFilePath] string file = "", [CallerMemberName] string name = "") where T : Delegate =>
        HasCurrent && Current._replacedSources.TryGetValue(file + name, out var replacement) ? (T)replacement : defaultSource;

    public static void ReplaceSource(Delegate source, [CallerFilePath] string file = "", [CallerMemberName] string name = "") =>
        Current._replacedSources[file + name] = source;
}
