/// <summary>
/// The values for the placeholders of one text. The caller passes
/// them with the text's key, so that no other text uses them.
/// </summary>
public sealed record StringVariableParser
{
    public long longValue;
    public int intValue1, intValue2, intValue3, prize = 3;
    public float floatValue1;
    public string? ordinalNumberString;

    /// <summary>
    /// Names or text keys. A key is only replaced by its text when the sentence
    /// is written, so that the text is in the language of the sentence.
    /// </summary>
    public string stringValue1 = "", stringValue2 = "";

    /// <summary>The type of a car part, as a number; 3 for none.</summary>
    public int partType = 3;

    public object? circuit, subject, subject2, tweetSender, selectedDriver, selectedManager, mediaOutlet;

    public void ClearReferences() => circuit = subject = subject2 = null;
}
