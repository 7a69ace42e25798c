/// <summary>
/// What the next text shall speak of. Callers fill the slots right before they localise; the two string slots are
/// empty again afterwards, the others keep their values.
/// </summary>
public static class StringVariableParser
{
    public sealed class Slots
    {
        public long LongValue;
        public int IntValue1, IntValue2, IntValue3, Prize = 3, PartType = 3;
        public float FloatValue1;
        public string? OrdinalNumber;
        public string String1 = "", String2 = "";
        public object? Circuit, Subject, Subject2, TweetSender, SelectedDriver, SelectedManager, MediaOutlet;
    }

    private static Slots Current => Services.Current.Localisation.Slots;

    public static ref long longValue => ref Current.LongValue;
    public static ref int intValue1 => ref Current.IntValue1;
    public static ref int intValue2 => ref Current.IntValue2;
    public static ref int intValue3 => ref Current.IntValue3;
    public static ref float floatValue1 => ref Current.FloatValue1;
    public static ref string? ordinalNumberString => ref Current.OrdinalNumber;
    public static ref string stringValue1 => ref Current.String1;
    public static ref string stringValue2 => ref Current.String2;
    public static ref int prize => ref Current.Prize;

    /// <summary>A kind of car part as its number; 3 is none.</summary>
    public static ref int partType => ref Current.PartType;

    public static ref object? circuit => ref Current.Circuit;
    public static ref object? subject => ref Current.Subject;
    public static ref object? subject2 => ref Current.Subject2;
    public static ref object? tweetSender => ref Current.TweetSender;
    public static ref object? selectedDriver => ref Current.SelectedDriver;
    public static ref object? selectedManager => ref Current.SelectedManager;
    public static ref object? mediaOutlet => ref Current.MediaOutlet;

    /// <summary>What a text has been given to speak of, for saying it once more.</summary>
    public readonly record struct Given(string String1, string String2, string? Ordinal, int Int1, int Int2, int Int3, float Float, int PartType, object? Subject);

    public static Given given
    {
        get => new(stringValue1, stringValue2, ordinalNumberString, intValue1, intValue2, intValue3, floatValue1, partType, subject);
        set => (stringValue1, stringValue2, ordinalNumberString, intValue1, intValue2, intValue3, floatValue1, partType, subject) = value;
    }

    public static void ClearReferences() => circuit = subject = subject2 = null;
}
