namespace Career;

/// <summary>Marks what only stands in for a feature that isn't there yet, so that nobody takes it for done.</summary>
[AttributeUsage(AttributeTargets.Method | AttributeTargets.Class)]
public sealed class NotYetAttribute(string what) : Attribute
{
    public string What => what;
}
