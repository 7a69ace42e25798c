public sealed partial class Ui
{
    /// <summary>The stats of an engine, each with an icon before it.</summary>
    public void EngineFigures(out Label topSpeed, out Label reliability, out Label fuelEfficiency, bool large = false)
    {
        Figure("speed", out topSpeed);
        Figure("spanner", out reliability);
        Figure("fuel", out fuelEfficiency);

        void Figure(string iconWidget, out Label value)
        {
            Icon(iconWidget, large ? 22 : 18, large ? TextColour.Soft : TextColour.Faint);
            if (large) Heading(out value);
            else Name(out value);
            // Space makes this a width only if this node has a HorizontalGroup, otherwise a
            // height. The last figure gets the gap too, so what is added next stands clear of it.
            Space(large ? 14 : 10);
        }
    }
}
