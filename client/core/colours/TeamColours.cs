/*
 * Describes a team's look as seven colours and builds one such set per built-in team.
 * TeamColours.instance creates the sets through TeamColor.Create from each team's three colour
 * texts, once, when it is constructed. The sets are mutable and handed out by reference, so a
 * change to one is seen wherever it is used. To alter colours for one purpose only, take a copy
 * with Clone() first.
 */
using Career;
using SkiaSharp;

/// <summary>The colours in which a team's cars, logo and staff are drawn.</summary>
public class TeamColor
{
    public SKColor primaryColor = SKColors.White, secondaryColor = SKColors.White, tertiaryColor = SKColors.White;
    public SKColor trimColor = SKColors.White, staffPrimaryColor = SKColors.White, staffSecondaryColor = SKColors.White;
    public SKColor carColor = SKColors.White;

    public SKColor logoPrimaryColor => primaryColor;
    public SKColor logoSecondaryColor => secondaryColor;

    public TeamColor() { }
    public TeamColor(TeamColor other) => Clone(other);

    /// <summary>
    /// Overwrites this set in place, so whoever holds a reference to it sees the new colours.
    /// </summary>
    public void Clone(TeamColor other)
    {
        primaryColor = other.primaryColor;
        secondaryColor = other.secondaryColor;
        tertiaryColor = other.tertiaryColor;
        trimColor = other.trimColor;
        staffPrimaryColor = other.staffPrimaryColor;
        staffSecondaryColor = other.staffSecondaryColor;
        carColor = other.carColor;
    }

    public TeamColor Clone() => new(this);

    /// <summary>
    /// Compares the seven stored colours. Equals and == aren't overridden, so they still compare
    /// references.
    /// </summary>
    public bool Equal(TeamColor other) => primaryColor == other.primaryColor && secondaryColor == other.secondaryColor
        && tertiaryColor == other.tertiaryColor && trimColor == other.trimColor && carColor == other.carColor
        && staffPrimaryColor == other.staffPrimaryColor && staffSecondaryColor == other.staffSecondaryColor;

    /// <summary>
    /// Spreads three colours over seven fields: the primary also serves the car and staff, the
    /// secondary the staff, and the tertiary the trim.
    /// </summary>
    public static TeamColor Create(SKColor primary, SKColor secondary, SKColor tertiary) => new()
    {
        primaryColor = primary, secondaryColor = secondary, tertiaryColor = tertiary, trimColor = tertiary,
        staffPrimaryColor = primary, staffSecondaryColor = secondary, carColor = primary,
    };
}

/// <summary>The colour sets of all teams, of the player and of the rival. They are the same in all careers.</summary>
public sealed class TeamColours
{
    public static readonly TeamColours instance = new();

    /// <summary>Each team's colours, in the order of <see cref="BuiltInTeams.All"/>. The player's come first.</summary>
    public readonly IReadOnlyList<TeamColor> teamColours =
    [
        .. BuiltInTeams.All.Select(team =>
            TeamColor.Create(SKColor.Parse(team.PrimaryColour), SKColor.Parse(team.SecondaryColour),
                SKColor.Parse(team.TertiaryColour)))
    ];

    public readonly TeamColor playerColour, yourTeam;
    public readonly TeamColor rivalColour = TeamColor.Create(Theme.Bad, Theme.Bone, Theme.DarkerNavy);
    public readonly SKColor unemployedColour = Theme.FaintTextColour,
        youngDriverColour1 = Theme.SoftTextColour,
        youngDriverColour2 = Theme.FaintTextColour;

    /// <summary>
    /// Field initialisers run before this body, so teamColours is already filled. Both fields are
    /// the same object as its first entry.
    /// </summary>
    private TeamColours() => playerColour = yourTeam = teamColours[0];
}
