using System.Globalization;
using System.Text;

namespace VLTShared;

/// <summary>
/// Reads the values of a string that are separated by colons. At the end, the last value is returned again.
/// </summary>
public class StringReader
{
    public int readerPosition;

    private string data = "";

    public void SetData(string text)
    {
        data = text;
        readerPosition = 0;
    }

    public void ClearData() => SetData("");

    public void Read(StringBuilder builder)
    {
        var end = data.IndexOf(':', readerPosition);
        if (end < 0)
        {
            builder.Append(data, readerPosition, data.Length - readerPosition);
            return;
        }
        builder.Append(data, readerPosition, end - readerPosition);
        readerPosition = end + 1;
    }

    // Read numbers in the same format on every machine, whatever
    // its language, because the strings are written by programs.
    public int ReadInt() => int.Parse(ReadString(), CultureInfo.InvariantCulture);

    public float ReadFloat() => float.Parse(ReadString(), CultureInfo.InvariantCulture);

    public double ReadDouble() => double.Parse(ReadString(), CultureInfo.InvariantCulture);

    public string ReadString()
    {
        using var wrapper = GameUtility.GetBuilderSafe();
        Read(wrapper.stringBuilder);
        return wrapper.stringBuilder.ToString();
    }
}
