using System.Text;

/// <summary>A placeholder in a text: the character before which it is inserted, and the name of its value.</summary>
public sealed record SpecialStringLocation(int index, string spString);

/// <summary>
/// One gender variant of a text, with its placeholders taken out. The code "M" stands for male, any other for female.
/// </summary>
public sealed record ParsedLocText(string gender, string text, IReadOnlyList<SpecialStringLocation> spStrings);

/// <summary>
/// A text with its gender variants, the default first. <c>genderTarget</c>
/// names the person or word whose gender decides which variant is shown.
/// </summary>
public sealed record ParsedLocalisationEntry(string id, string genderTarget, IReadOnlyList<ParsedLocText> text);

/// <summary>All texts of one language, already parsed by the build, so that the game needn't do it.</summary>
public sealed class LocalisedLanguageAsset
{
    private const int Format = 1;

    public Dictionary<string, ParsedLocalisationEntry> entries = new(StringComparer.Ordinal);

    public void Write(Stream stream)
    {
        using var writer = new BinaryWriter(stream, Encoding.UTF8, leaveOpen: true);
        writer.Write7BitEncodedInt(Format);
        writer.Write7BitEncodedInt(entries.Count);
        foreach (var entry in entries.Values)
        {
            writer.Write(entry.id);
            writer.Write(entry.genderTarget);
            writer.Write7BitEncodedInt(entry.text.Count);
            foreach (var variant in entry.text)
            {
                writer.Write(variant.gender);
                writer.Write(variant.text);
                writer.Write7BitEncodedInt(variant.spStrings.Count);
                foreach (var placeholder in variant.spStrings)
                {
                    writer.Write7BitEncodedInt(placeholder.index);
                    writer.Write(placeholder.spString);
                }
            }
        }
    }

    /// <exception cref="InvalidDataException">
    /// The texts were stored in the format of another version of the game, or the stream contains something else.
    /// </exception>
    public static LocalisedLanguageAsset Read(Stream stream)
    {
        using var reader = new BinaryReader(stream, Encoding.UTF8, leaveOpen: true);
        if (reader.Read7BitEncodedInt() is var format and not Format)
            throw new InvalidDataException($"Texts of format {format}, expected {Format}.");

        var asset = new LocalisedLanguageAsset();
        for (var count = reader.Read7BitEncodedInt(); count > 0; count--)
        {
            var id = reader.ReadString();
            var target = reader.ReadString();
            asset.entries.Add(id, new(id, target, ReadList(() =>
                new ParsedLocText(reader.ReadString(), reader.ReadString(), ReadList(() =>
                    new SpecialStringLocation(reader.Read7BitEncodedInt(), reader.ReadString()))))));
        }
        return asset;

        T[] ReadList<T>(Func<T> readItem)
        {
            var length = reader.Read7BitEncodedInt();
            if (length == 0) return [];
            var list = new T[length];
            for (var i = 0; i < length; i++) list[i] = readItem();
            return list;
        }
    }
}
