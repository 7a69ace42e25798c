using System.Runtime.CompilerServices;

public partial class Services
{
    private readonly Dictionary<string, Delegate> _replaced = [];

    /// <summary>
    /// Where a widget gets what it shows: from the game, unless this run replaced the source. The gallery does, with its
    /// samples, and a game that plays beside it goes on seeing its own.
    /// </summary>
    public static T Source<T>(T standing, [CallerFilePath] string file = "", [CallerMemberName] string name = "") where T : Delegate =>
        Exist && Current._replaced.TryGetValue(file + name, out var found) ? (T)found : standing;

    public static void Replace(Delegate source, [CallerFilePath] string file = "", [CallerMemberName] string name = "") =>
        Current._replaced[file + name] = source;
}
