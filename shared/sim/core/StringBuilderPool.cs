/*
 * Lends out StringBuilders through Get and takes them back through Return, with one lock around
 * the shared queue.
 */
using System.Text;

namespace VLTShared;

/// <summary>A thread-safe pool of StringBuilders for log lines.</summary>
public static class StringBuilderPool
{
    private static readonly Queue<StringBuilder> mPool = [];
    private static readonly Lock mLock = new();

    public static StringBuilder Get()
    {
        lock (mLock)
        {
            if (mPool.TryDequeue(out var builder)) return builder;
        }
        return new StringBuilder();
    }

    public static void Return(StringBuilder builder)
    {
        // Clear before queuing, while no other caller can get this builder.
        builder.Clear();
        lock (mLock) mPool.Enqueue(builder);
    }
}
