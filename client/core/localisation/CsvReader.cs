using System.Text;

/// <summary>Reads CSV files. Quoted fields may contain commas, line breaks and doubled quotes.</summary>
public sealed class CsvReader
{
    /// <summary>What to say about a record for which <see cref="HasMisplacedQuote"/> is true.</summary>
    public const string MisplacedQuoteFault =
        "has a quote too many or too few. A text that contains quotes or a comma needs quotes around it, and those within it are doubled.";

    private readonly string _text;
    private int _position;

    public CsvReader(string text)
    {
        _text = text.TrimStart('\uFEFF');
        Header = ReadRecord() ?? [];
    }

    public IReadOnlyList<string> Header { get; }

    /// <summary>The line on which the last record began, counted from 1.</summary>
    public int Line { get; private set; }

    /// <summary>
    /// Whether the last record has a quote that doesn't begin or end a field. Then
    /// the record, and all that follow, may have been divided in the wrong places.
    /// </summary>
    public bool HasMisplacedQuote { get; private set; }

    private int _nextLineNumber = 1;

    /// <summary>The index of a column; -1 if there is none.</summary>
    public int FindColumn(string name)
    {
        for (var i = 0; i < Header.Count; i++)
            if (Header[i] == name)
                return i;
        return -1;
    }

    /// <summary>Reads the next record that isn't blank; null at the end.</summary>
    public List<string>? ReadRecord()
    {
        while (_position < _text.Length)
        {
            Line = _nextLineNumber;
            HasMisplacedQuote = false;
            var fields = new List<string>();
            do
                fields.Add(ReadField());
            while (TryConsume(','));
            TryConsume('\r');
            if (TryConsume('\n'))
                _nextLineNumber++;
            else if (_position < _text.Length) HasMisplacedQuote = true;

            if (fields is not [""]) return fields;
        }
        return null;
    }

    private string ReadField()
    {
        if (!TryConsume('"'))
        {
            var start = _position;
            while (_position < _text.Length && _text[_position] is not (',' or '\r' or '\n')) _position++;
            HasMisplacedQuote |= _text.AsSpan(start, _position - start).Contains('"');
            return _text[start.._position];
        }

        var field = new StringBuilder();
        while (_position < _text.Length)
        {
            var character = _text[_position++];
            if (character == '"' && !TryConsume('"')) return field.ToString();
            if (character == '\n') _nextLineNumber++;
            field.Append(character);
        }
        HasMisplacedQuote = true;
        return field.ToString();
    }

    private bool TryConsume(char character)
    {
        if (_position >= _text.Length || _text[_position] != character) return false;
        _position++;
        return true;
    }
}
