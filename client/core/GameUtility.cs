using System.Text;

/// <summary>
/// What every screen, dialog and manager calls: texts of numbers and times, setters that write only what has changed,
/// and small tools. Texts are built in pooled builders, so that refreshing them every frame creates nothing.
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

    /// <summary>Lends a builder until it is disposed; <c>using</c> gives it back also when an exception passes.</summary>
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
        get => Services.Exist ? Services.Current.AssertMode : AssertMode.LogError;
        set => Services.Current.AssertMode = value;
    }

    /// <summary>Whether a game runs on this thread. On the game's helper threads this is false.</summary>
    public static bool IsInMainThread => Services.Exist;

    public static void Assert(bool inExpression) => Assert(inExpression, "Assertion failed");

    /// <summary>A broken assumption: ends the session through the error dialog, or throws in tests that ask for it.</summary>
    public static void Assert(bool inExpression, string inErrorMessage, object? context = null)
    {
        if (inExpression) return;
        if (assertMode == AssertMode.LogError) Debug.LogError(inErrorMessage, context);
        else if (assertMode == AssertMode.ThrowException) throw new AssertException(inErrorMessage);
    }
}

public sealed partial class Services
{
    public GameUtility.AssertMode AssertMode { get; set; }
}
