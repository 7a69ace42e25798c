using System.Collections;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace CVN.Utils;

/// <summary>
/// For developers: finds all collections that can be reached from an object,
/// and reports those that change although nothing should change them.
/// </summary>
public sealed class SaveMonitor : IDisposable
{
    private sealed record CollectionInfo(ICollection mCollection, int mCount, string Path);

    /// <summary>
    /// For developers: whether to report lists and other collections
    /// in the game's data that change while the game is paused.
    /// </summary>
    public static bool Enabled { get; set; }

    /// <summary>
    /// Whether a value is skipped, because it contains no collections,
    /// or belongs to the interface and not to the career.
    /// </summary>
    private static bool IsIgnored(object value) => value is string or Delegate or Type or Component or Node
        || value.GetType() is { IsPrimitive: true } or { IsEnum: true };

    private readonly HashSet<object> mIgnoredObjects = new(ReferenceEqualityComparer.Instance);
    private readonly List<CollectionInfo> mCollectionInfoList = [];
    private readonly Timer mFred;

    /// <param name="name">The name of the root object, with which all paths in the reports begin.</param>
    public SaveMonitor(object root, string name = "Game.instance", TimeSpan? timeBetweenChecks = null)
    {
        try
        {
            mIgnoredObjects.Add(root);
            FindCollectionsToWatch(root, name);
        }
        catch (Exception error)
        {
            Debug.LogException(error);
        }
        Debug.Log($"SaveMonitor: Found {mCollectionInfoList.Count} collections.");

        var checkInterval = timeBetweenChecks ?? TimeSpan.FromSeconds(1);
        mFred = new Timer(_ => LogChangesInWatchedCollections(), null, checkInterval, checkInterval);
    }

    public int Count => mCollectionInfoList.Count;

    /// <summary>
    /// Reports collections whose count has changed. It only reads the counts, because it runs on a thread of its own.
    /// </summary>
    public void LogChangesInWatchedCollections()
    {
        foreach (var info in mCollectionInfoList)
            if (info.mCollection.Count != info.mCount)
                Debug.LogError($"Collection changed at {info.Path}");
    }

    private void FindCollectionsToWatch(object owner, string path)
    {
        // This method calls itself for each object within an object. If they are nested too
        // deeply, throw an exception here, because a stack overflow would end the game.
        RuntimeHelpers.EnsureSufficientExecutionStack();
        if (owner is ICollection collection and not Array)
            mCollectionInfoList.Add(new(collection, collection.Count, path));

        for (var type = owner.GetType(); type != null; type = type.BaseType)
        {
            foreach (var field in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic
                | BindingFlags.DeclaredOnly))
            {
                if (field.FieldType.IsPointer || field.IsDefined(typeof(NonSerializedAttribute))) continue;
                if (field.GetValue(owner) is not { } value || IsIgnored(value) || !mIgnoredObjects.Add(value)) continue;
                FindCollectionsToWatch(value, $"{path}.{field.Name}");
            }
        }
    }

    public void Dispose() => mFred.Dispose();
}
