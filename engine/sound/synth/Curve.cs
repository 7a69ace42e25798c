using System.Globalization;

namespace Engine;

/// <summary>
/// A value that may change over time. <c>200>800/.5>400/1</c> starts at 200, reaches 800 after
/// half a second, and 400 one second later. Between positive values it changes exponentially:
/// halfway from 200 to 800, it is 400. Notes such as A4 stand for their frequency, here 440.
/// </summary>
internal readonly struct Curve
{
    private readonly float[] _values, _times;

    private Curve(float[] values, float[] times) => (_values, _times) = (values, times);

    public static implicit operator Curve(float value) => new([value], [0]);

    public static Curve Parse(string text, float whole)
    {
        var points = text.Split('>');
        var values = new float[points.Length];
        var times = new float[points.Length];
        for (var i = 0; i < points.Length; i++)
        {
            var parts = points[i].Split('/');
            values[i] = Number(parts[0]);
            if (i == 0) continue;
            var secondsSinceLastPoint = parts.Length > 1 ? Number(parts[1]) : whole / (points.Length - 1);
            times[i] = times[i - 1] + secondsSinceLastPoint;
        }
        return new(values, times);
    }

    public static float Number(string text)
    {
        // Refuses a comma in a number; otherwise, 1,5 would mean 15.
        if (text.Length == 0 || text[0] is < 'A' or > 'G')
            return float.Parse(text, NumberStyles.Float, CultureInfo.InvariantCulture);
        var isFlatNote = text[1] == 'b';
        var step = "C D EF G A B".IndexOf(text[0]) - (isFlatNote ? 1 : 0);
        return 440 * MathF.Pow(2, (step - 9) / 12f + int.Parse(text[(isFlatNote ? 2 : 1)..]) - 4);
    }

    public float At(float time)
    {
        var last = _values.Length - 1;
        if (last == 0 || time <= 0) return _values[0];
        if (time >= _times[last]) return _values[last];
        var i = 1;
        while (_times[i] < time) i++;
        float from = _values[i - 1], to = _values[i], share = (time - _times[i - 1]) / (_times[i] - _times[i - 1]);
        return from > 0 && to > 0 ? from * MathF.Pow(to / from, share) : from + (to - from) * share;
    }
}
