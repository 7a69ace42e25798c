using System.Text;

/// <summary>
/// Helpers for all screens, dialogs and managers: texts of numbers and times, setters that only write changed values,
/// and small tools. Texts are built in pooled string builders, so that refreshing them every frame allocates no memory.
/// </summary>
public static partial class GameUtility
{
    public enum AssertMode { LogError, ThrowException }

    public class AssertException : Exception
    {
        public AssertException() { }
        public AssertException(string message) : base(message) { }
        public AssertException(string message, Exception innerException) : base(message, innerException) { }
    }

    /// <summary>
    /// A string builder on loan from the pool. Disposing returns it, so declare it with <c>using</c>.
    /// </summary>
    public sealed class StringBuilderWrapper : IDisposable
    {
        private readonly StringBuilder mStringBuilder;

        public StringBuilderWrapper(StringBuilder builder)
        {
            Assert(builder != null);
            mStringBuilder = builder!;
        }

        public StringBuilder stringBuilder => mStringBuilder;

        public void Dispose() => GlobalStringBuilderPool.ReturnBuilderWrapper(this);
    }

    /// <summary>Reusable string builders for any thread. The pool only grows.</summary>
    public sealed class StringBuilderPool
    {
        private readonly Stack<StringBuilder> builders = [];
        private readonly Stack<StringBuilderWrapper> wrappers = [];

        public StringBuilderWrapper GetBuilderSafe()
        {
            lock (wrappers)
            {
                if (wrappers.TryPop(out var wrapper)) return wrapper;

                sbp_counter++;
                Debug.Log($"Allocated {sbp_counter} String Builder Wrappers");
                return new StringBuilderWrapper(new StringBuilder(640));
            }
        }

        public void ReturnBuilderWrapper(StringBuilderWrapper wrapper)
        {
            wrapper.stringBuilder.Length = 0;
            lock (wrappers) wrappers.Push(wrapper);
        }

        public void ReturnBuilder(StringBuilder builder)
        {
            Assert(IsInMainThread);
            builder.Length = 0;
            builders.Push(builder);
        }
    }

    public static readonly StringBuilderPool GlobalStringBuilderPool = new();
    public static int sbp_counter;

    public static AssertMode assertMode
    {
        get => Services.HasCurrent ? Services.Current.AssertMode : AssertMode.LogError;
        set => Services.Current.AssertMode = value;
    }

    /// <summary>Whether this is the game's main thread. False on its worker threads.</summary>
    public static bool IsInMainThread => Services.HasCurrent;

    public static void Assert(bool inExpression) => Assert(inExpression, "Assertion failed");

    /// <summary>
    /// Checks a condition. If it is false, the error dialog ends the
    /// session, or an exception is thrown in tests that ask for it.
    /// </summary>
    public static void Assert(bool inExpression, string inErrorMessage, object? context = null)
    {
        if (inExpression) return;
        if (assertMode == AssertMode.LogError)
            Debug.LogError(inErrorMessage, context);
        else if (assertMode == AssertMode.ThrowException) throw new AssertException(inErrorMessage);
    }
}

public sealed partial class Services
{
    public GameUtility.AssertMode AssertMode { get; set; }
}
