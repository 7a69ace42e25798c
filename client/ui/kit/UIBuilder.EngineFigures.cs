public sealed partial class UIBuilder
{
    /// <summary>The stats of an engine, each with an icon before it.</summary>
    public void EngineStats(out Label topSpeed, out Label reliability, out Label fuelEfficiency, bool isLarge = false)
    {
        AddStat("speed", out topSpeed);
        AddStat("spanner", out reliability);
        AddStat("fuel", out fuelEfficiency);

        // Adds icon, value and gap straight to this builder, without a group for each stat, so the
        // order of the calls sets their order.
        void AddStat(string iconName, out Label value)
        {
            Icon(iconName, isLarge ? 22 : 18, isLarge ? TextColour.Soft : TextColour.Faint);
            if (isLarge)
                Heading(out value);
            else
                Name(out value);
            // Also runs after the last stat, so a gap follows the fuel value too.
            Space(isLarge ? 14 : 10);
        }
    }
}
