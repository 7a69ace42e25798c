using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>
/// Reads and writes all JSON of the game: public fields and properties with
/// their exact names, enumerations as numbers. Unknown keys are ignored.
/// </summary>
public static class Json
{
    public static readonly JsonSerializerOptions Options = new()
    {
        IncludeFields = true,
        AllowTrailingCommas = true,
        ReadCommentHandling = JsonCommentHandling.Skip,
        NumberHandling = JsonNumberHandling.AllowReadingFromString | JsonNumberHandling.AllowNamedFloatingPointLiterals,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
    };

    private static readonly JsonSerializerOptions IndentedOptions = new(Options) { WriteIndented = true };

    /// <exception cref="JsonException">The text isn't valid JSON for this type.</exception>
    public static T Read<T>(string text) =>
        JsonSerializer.Deserialize<T>(text, Options)
        ?? throw new JsonException($"Expected {typeof(T).Name}, found null.");

    /// <exception cref="JsonException">The text isn't valid JSON for this type.</exception>
    public static object Read(string text, Type type) =>
        JsonSerializer.Deserialize(text, type, Options)
        ?? throw new JsonException($"Expected {type.Name}, found null.");

    /// <exception cref="InvalidDataException">The file isn't valid JSON for this type. The message says where.</exception>
    public static T ReadFile<T>(string path)
    {
        try
        {
            return Read<T>(File.ReadAllText(path));
        }
        catch (JsonException error)
        {
            throw CreateFileError(path, error);
        }
    }

    /// <summary>
    /// An error that says in which file and line a mistake is. <see cref="JsonException"/> counts lines from 0.
    /// </summary>
    public static InvalidDataException CreateFileError(string path, JsonException error) => new(
        $"{path}{(error.LineNumber is { } line ? $", line {line + 1}" : "")}: {GetMessageWithoutLine(error)}");

    public static string GetMessageWithoutLine(JsonException error) =>
        error.Message.Split(" LineNumber:")[0].TrimEnd(' ', '|');

    public static string Write<T>(T value, bool isIndented = false) =>
        JsonSerializer.Serialize(value, isIndented ? IndentedOptions : Options);
}
