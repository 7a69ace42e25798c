/*
 * Checks the text sheets and builds from them a class of constants, a binary file per language and
 * a table of social posts, or prints a sheet's next free ID. The arguments select the command, and
 * Run reads the sheets before handing them to it. The result is the exit code: 0 for success, 1
 * for faults in the sheets, 2 for wrong arguments.
 */
using System.Globalization;
using System.Text;

// Keeps the output independent of the machine's regional settings.
CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;

return args switch
{
    ["build", var folder, var output] => Run(folder, sheets =>
    {
        WriteConstants(sheets, Path.Combine(output, "Texts.g.cs"));
        foreach (var language in TextSheets.Languages)
            WriteLanguage(sheets, language, Path.Combine(output, language + ".texts"));
        // Each field is quoted and its inner quotes are doubled, so that commas and quotes in a
        // field don't split the row.
        GeneratedFileWriter.WriteIfChanged(Path.Combine(output, "Posts.csv"), Encoding.UTF8.GetBytes(string.Join('\n',
            sheets.Rows
                .Where(row => row.SocialPostTriggerAndAuthor.Count > 0)
                .Select(row =>
                    $"{row.Id},{string.Join(',', row.SocialPostTriggerAndAuthor.Select(field => $"\"{field.Replace("\"", "\"\"")}\""))}")
                .Prepend($"ID,{string.Join(',', TextSheets.SocialPostColumns)}"))));
    }),
    ["free", var folder, var sheet] => Run(folder,
        sheets => Console.WriteLine(sheets.GetNextFreeId(Path.GetFileNameWithoutExtension(sheet)))),
    _ => PrintHelp(),
};

static int Run(string folder, Action<TextSheets> processSheets)
{
    var sheets = TextSheets.Read(Path.GetFullPath(folder));
    foreach (var fault in sheets.Faults) Console.Error.WriteLine(fault);
    // Stops before any output is written, so faulty sheets leave the earlier files as they were.
    if (sheets.Faults.Count > 0) return 1;
    processSheets(sheets);
    return 0;
}

static int PrintHelp()
{
    Console.Error.WriteLine("""
        texttool build FOLDER OUTPUT   writes the constants Texts.<Name>, a file per language, and who posts what
        texttool free FOLDER SHEET     prints the next free ID of a sheet
        """);
    return 2;
}

static void WriteConstants(TextSheets sheets, string file)
{
    // Line endings are fixed to \n because the file is compared byte by byte, and must not differ
    // between platforms.
    var code = new StringBuilder("""
        // Built from the sheets in content/texts. Change the sheets, not this file.

        /// <summary>The keys of all texts. Each constant is described by its English text.</summary>
        public static class Texts
        {

        """.ReplaceLineEndings("\n"));
    // Sorted by name, so that moving rows within the sheets doesn't change the file.
    foreach (var row in sheets.Rows.Where(row => row.Name.Length > 0).OrderBy(row => row.Name, StringComparer.Ordinal))
    {
        // The ampersand is replaced first; otherwise the one in &lt; would be escaped again.
        var english = row.Translations[0].ReplaceLineEndings(" ").Replace("&", "&amp;").Replace("<", "&lt;");
        code.Append($"    /// <summary>{english}</summary>\n    public const string {row.Name} = \"{row.Id}\";\n");
    }
    GeneratedFileWriter.WriteIfChanged(file, Encoding.UTF8.GetBytes(code.Append("}\n").ToString()));
}

static void WriteLanguage(TextSheets sheets, string language, string file)
{
    // Languages and each row's Translations must have the same order, since this index is used for
    // both.
    var column = Array.IndexOf(TextSheets.Languages, language);
    var asset = new LocalisedLanguageAsset();
    foreach (var row in sheets.Rows)
    {
        // genderTarget names the person whose gender decides which variant of the text is
        // shown. It is stored for all languages, even those without variants, so that the
        // game warns in any language if the code doesn't say which person is meant.
        var entries = row.Translations.Select(text => TextMarkupParser.Prepare(row.Id, text)).ToList();
        // Max skips nulls, so a target found in a single language reaches all of them.
        asset.entries.Add(row.Id, entries[column] with { genderTarget = entries.Max(entry => entry.genderTarget)! });
    }
    using var stream = new MemoryStream();
    asset.Write(stream);
    GeneratedFileWriter.WriteIfChanged(file, stream.ToArray());
}
