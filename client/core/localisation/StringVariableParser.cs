/// <summary>What one text speaks of. Whoever asks for the text hands it along, and no other text sees it.</summary>
public sealed record StringVariableParser
{
    public long longValue;
    public int intValue1, intValue2, intValue3, prize = 3;
    public float floatValue1;
    public string? ordinalNumberString;

    /// <summary>Names, as they stand or by the key of a text: that one is in the sentence's language, whenever it is written.</summary>
    public string stringValue1 = "", stringValue2 = "";

    /// <summary>A kind of car part as its number; 3 is none.</summary>
    public int partType = 3;

    public object? circuit, subject, subject2, tweetSender, selectedDriver, selectedManager, mediaOutlet;

    public void ClearReferences() => circuit = subject = subject2 = null;
}
