using System.Globalization;
using System.Text.Json;
using CareerTool;
using VLTShared;

// Writes numbers in the same format on every machine, whatever its language is.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;

if (args is not ["content"])
{
    Console.WriteLine(
        "career content      writes cards, ladder, balance and remote configuration from their formulas into content/");
    return 1;
}
try
{
    foreach (var (file, text) in ContentFileGenerator.CreateFiles(ContentFileGenerator.AuthoredFolder))
    {
        var path = ContentFolder.Path(file);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, text);
    }
    return 0;
}
catch (Exception error) when (error is InvalidDataException or JsonException or IOException
    or UnauthorizedAccessException)
{
    // Somebody has made a mistake in a file in "authored" or "content", or a file is missing. The message says where.
    Console.Error.WriteLine(error.Message);
    return 1;
}
