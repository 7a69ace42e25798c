/*
 * Checks that mistakes in handwritten content are reported with the file, the place and the cause,
 * so that an author can find them. The constructor copies the authored files to a temporary
 * folder, a test damages one there, and the generator or a reader of single files must then throw
 * InvalidDataException. The last test changes the files only in ways that must not matter and
 * expects the usual content.
 */
using CareerTool;
using VLTShared;

namespace Tests;

/// <summary>Damages the files that people write by hand for the career tool.</summary>
public sealed class AuthoredFileTests : IDisposable
{
    /// <summary>
    /// xUnit creates an instance for each test case, so each one damages a fresh copy and the real
    /// files stay as they are.
    /// </summary>
    private readonly string _folder = Directory.CreateTempSubdirectory("undercut-").FullName;

    public AuthoredFileTests()
    {
        // File.Copy doesn't create folders. Another subfolder among the authored files must
        // therefore be created here as well.
        Directory.CreateDirectory(Path.Combine(_folder, "texts"));
        foreach (var file in Directory.GetFiles(ContentFileGenerator.AuthoredFolder, "*", SearchOption.AllDirectories))
            File.Copy(file, Path.Combine(_folder, Path.GetRelativePath(ContentFileGenerator.AuthoredFolder, file)));
    }

    public void Dispose() => Directory.Delete(_folder, recursive: true);

    /// <summary>
    /// Each row gives a file, the text to replace, the mistake and a part of the error. Without a
    /// text to replace, the mistake becomes the whole file. A leading line break ties a pattern to
    /// the start of a line, as "1: " might also occur elsewhere. The rows depend on the present
    /// content: when an authored file changes, their texts and line numbers may have to follow.
    /// </summary>
    [Theory]
    [InlineData("drivers.csv", "Ines,Caldeira,Portugal,F", "Ines,Caldeira,Portugal", "line 3: Ines must have one text")]
    [InlineData("drivers.csv", "Ines,Caldeira,Portugal,F", "Ines,Caldeira,Portugl,F", "line 3: Portugl has no flag")]
    [InlineData("drivers.csv", "Ines,Caldeira,Portugal,F", "Ines,Caldeira,Portugal,f", "line 3: \"f\" can't be used")]
    [InlineData("drivers.csv", "Ines,Caldeira,Portugal,F", "Tobias,Winmore,UK,M", "line 3: Tobias Winmore is already")]
    [InlineData("drivers.csv", "Ines,Caldeira", "Ines,\"Caldeira", "line 3: Ines has a quote too many or too few")]
    [InlineData("drivers.csv", "Ines,Caldeira,Portugal,F\n", "", "must have 132 drivers, not 131")]
    [InlineData("drivers.csv", "Ines,Caldeira", "Ines,Cald\uFFFDira", "letters were lost")]
    [InlineData("drivers.csv", ",", "\t", "the columns must be First, Last")]
    [InlineData("calendar.txt", "Milan 1, Sydney 0", "Milan 1, Sidney 0", "line 8: \"Sidney\" can't be used")]
    [InlineData("calendar.txt", "Milan 1, Sydney 0", "Milan 1, Sydney O", "line 8: \"O\" isn't a whole number")]
    [InlineData("calendar.txt", "Milan 1, Sydney 0", "Milan 9, Sydney 0", "line 8: Milan has no layout 9")]
    [InlineData("calendar.txt", "Milan 1, Sydney 0", "Milan, Sydney 0", "line 8: \"Milan\" must be a circuit")]
    [InlineData("calendar.txt", "\n1: ", "\n0: ", "line 9: Championship 0 already has races")]
    [InlineData("calendar.txt", "\n1: ", "\n#1: ", "championship 1 has no races")]
    [InlineData("calendar.txt", "\n1: ", "\n1:\t", "line 9: A championship must be written as")]
    [InlineData("dilemmas.txt", "\n1 Engineer", "\n1 Enginer", "line 24: \"Enginer\" can't be used")]
    [InlineData("dilemmas.txt", "\n2 BestDriver", "\n1 BestDriver", "line 28: Question 1 must have a higher number")]
    [InlineData("dilemmas.txt", "\n30 BestDriver", "\n41 BestDriver", "has no social media post for answer 1")]
    [InlineData("dilemmas.txt", "if Stops >", "if Stop >", "line 36: \"Stop\" can't be used")]
    [InlineData("dilemmas.txt", "  MN 30: Sell", "MN 30: Sell", "line 25: \"MN 30\" must be NUMBER SENDER")]
    [InlineData("dilemmas.txt", "  MN 30: Sell", "  MN -30: Sell", "line 25: The first answer must cost nothing")]
    [InlineData("dilemmas.txt", "Sell them|Vendre|", "Sell them|", "must have 7 languages, not 6")]
    [InlineData("dilemmas.txt", "Sell them|Vendre|", "Sell them||", "line 25: \"Sell them\" in French has no text")]
    [InlineData("dilemmas.txt", null, "\n", "is empty")]
    [InlineData("texts/shop.csv", null, "", "is empty")]
    public void An_error_names_the_file_and_line_and_the_mistake(string file, string? originalText, string mistake,
        string expectedError)
    {
        var path = Path.Combine(_folder, file);
        var text = File.ReadAllText(path);
        // Replaces all occurrences. If the text isn't found, the file stays intact, no error is
        // thrown and the test fails, which reveals an outdated row.
        File.WriteAllText(path, text.Replace(originalText ?? text, mistake));

        var error = Assert.Throws<InvalidDataException>(() => ContentFileGenerator.CreateFiles(_folder));
        Assert.StartsWith(Path.GetFileName(file), error.Message);
        Assert.Contains(expectedError, error.Message);
    }

    /// <summary>
    /// The last two rows differ in what they break. Renaming LapLimit everywhere leaves valid XML
    /// with an unknown value, while renaming only the start tag leaves a tag without its partner.
    /// </summary>
    [Theory]
    [InlineData("circuits/Monaco.json", "\"Heading\"", "\"Haeding\"", "line 4: The JSON property 'Haeding'")]
    [InlineData("circuits/Monaco.json", "\"Corners\": [", "\"Corners\": [ [100, 20],",
        "layout 0 must have x, y and radius")]
    [InlineData("simulation/GenericDesignData.xml", ">110<", ">11O<", "line 10: The input string '11O'")]
    [InlineData("simulation/GenericDesignData.xml", "LapLimit", "LapLimits", "line 11: There is no value LapLimits")]
    [InlineData("simulation/GenericDesignData.xml", "<LapLimit>", "<LapLimits>", "line 11: The 'LapLimits' start tag")]
    public void An_error_in_a_circuit_or_in_the_race_balance_names_the_file_too(string file, string originalText,
        string mistake, string expectedError)
    {
        // Reads from the content folder, since these files aren't among the copied ones, and
        // writes the damaged version to the temporary folder.
        var text = File.ReadAllText(ContentFolder.Path(file));
        var path = Path.Combine(_folder, Path.GetFileName(file));
        File.WriteAllText(path, text.Replace(originalText, mistake));

        var error = Assert.Throws<InvalidDataException>(() =>
        {
            // A JSON file is read as the circuit of Monaco, so a row for another circuit needs a
            // change here.
            if (file.EndsWith(".json", StringComparison.Ordinal))
                CircuitBuilder.ReadVenue(path, Circuit.ECircuit.Monaco);
            else
                DesignData.CheckFile(path, File.ReadAllBytes(path), typeof(DesignData));
        });
        Assert.StartsWith(path, error.Message);
        Assert.Contains(expectedError, error.Message);
    }

    [Fact]
    public void Files_from_Windows_give_the_same_content()
    {
        // Adds a byte order mark, Windows line endings and blank lines at the end, as an editor
        // might.
        foreach (var file in Directory.GetFiles(_folder, "*", SearchOption.AllDirectories))
            File.WriteAllText(file, $"\uFEFF{File.ReadAllText(file).ReplaceLineEndings("\r\n")}\r\n\r\n");
        // Compares with the content files on disk, so this also fails if an authored file was
        // changed without generating the content again.
        Assert.All(ContentFileGenerator.CreateFiles(_folder),
            file => Assert.Equal(File.ReadAllText(ContentFolder.Path(file.Key)), file.Value));
    }
}
