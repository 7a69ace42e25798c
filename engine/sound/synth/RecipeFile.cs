namespace Engine;

/// <summary>
/// Reads the recipes of sounds and music, which people write by hand. An
/// error names the file and the line, or the sound that can't be rendered.
/// </summary>
internal static class RecipeFile
{
    /// <summary>Calls <paramref name="readLine"/> for each line that is neither empty nor a comment.</summary>
    /// <exception cref="InvalidDataException">A line has a mistake.</exception>
    public static void ReadLines(string file, Action<string> readLine)
    {
        var lineNumber = 0;
        foreach (var line in File.ReadLines(file))
        {
            lineNumber++;
            if (string.IsNullOrWhiteSpace(line) || line[0] == '#') continue;
            Read($"{file}, line {lineNumber}", () =>
            {
                readLine(line);
                return true;
            });
        }
    }

    /// <param name="place">What is being read, for the error message.</param>
    public static T Read<T>(string place, Func<T> read)
    {
        try
        {
            return read();
        }
        catch (Exception error) when (error is InvalidDataException or FormatException or ArgumentException
            or IndexOutOfRangeException or KeyNotFoundException)
        {
            throw new InvalidDataException(
                $"{place}: this doesn't follow the description at the top of the file. {error.Message}");
        }
    }
}
