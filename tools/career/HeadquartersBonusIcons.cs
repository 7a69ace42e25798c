/*
 * Turns a bonus name into an icon name by searching it for known words, and throws if it contains
 * none.
 */
namespace CareerTool;

/// <summary>The interface's icon for each bonus that a project or an engineer gives.</summary>
public static class HeadquartersBonusIcons
{
    /// <summary>
    /// The order matters, because the first match wins: a name with both "Staff" and "Training"
    /// gets "staff". Upper and lower case count.
    /// </summary>
    private static readonly (string Word, string Icon)[] Icons =
    [
        ("Brakes", "brakes"), ("Gearbox", "gearbox"), ("Suspension", "suspension"), ("Parts_Cost", "cash"),
        ("Durability", "spanner"), ("Worn", "spanner"), ("Pitstop", "pit"), ("Fuel", "fuel"), ("Staff", "staff"),
        ("Engineer_", "person"), ("Engine_", "engine"), ("Sponsor", "cash"), ("XP", "upgrade"), ("Upgrade", "upgrade"),
        ("Patience", "contract"), ("Quality", "contract"), ("Training", "helmet"), ("Marketing", "camera"),
        ("Overtaking", "overtake"), ("Qualifying", "lap"), ("Starts", "starts"), ("Smoothness", "smooth"),
        ("Race", "speed"), ("Trait", "star"),
    ];

    /// <summary>
    /// Without a match, Find returns a default pair whose Icon is null, which leads to the
    /// exception.
    /// </summary>
    public static string Name(string bonus) =>
        $"Bonus-{Array.Find(Icons, entry => bonus.Contains(entry.Word)).Icon ?? throw new InvalidDataException($"No icon for {bonus}.")}";
}
