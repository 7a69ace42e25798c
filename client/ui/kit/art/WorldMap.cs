/*
 * Draws a dotted world map and tells callers where a circuit lies on it. Both the dots and PlaceOf
 * go through ShareOf, so a marker placed at the returned share of the same rectangle lines up with
 * the land.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>The continents as dots, five degrees apart, and where on them the circuits lie.</summary>
public sealed class WorldMap : Graphic
{
    /// <summary>
    /// In degrees. North and South are the latitudes of the top and bottom edges, so changing them
    /// moves dots and circuits together.
    /// </summary>
    private const float Step = 5, North = 78, South = -57;

    /// <summary>Land from north to south, row by row: from which longitude to which.</summary>
    private static readonly (int From, int To)[][] Land =
    [
        [(-120, -75), (-60, -20), (95, 115)], [(-160, -70), (-52, -22), (20, 30), (67, 180)], [(-165, -65), (-50, -40), (-24, -14), (12, 28), (32, 180)],
        [(-163, -95), (-78, -65), (5, 12), (15, 165)], [(-130, -80), (-77, -60), (-8, 0), (9, 15), (20, 137), (156, 162)], [(-127, -58), (-5, 142)],
        [(-124, -62), (-1, 15), (18, 142)], [(-124, -74), (-9, 0), (12, 28), (32, 128), (140, 141)], [(-120, -77), (-6, 10), (34, 120), (127, 129), (133, 140)],
        [(-115, -82), (-10, 120)], [(-112, -98), (-15, 56), (62, 120)], [(-105, -88), (-77, -70), (-17, 58), (73, 87), (93, 110)], [(-97, -84), (-17, 52), (74, 80), (97, 108), (120, 121)],
        [(-84, -83), (-75, -62), (-14, 50), (76, 79), (99, 106), (122, 125)], [(-77, -52), (-8, 47), (80, 81), (96, 103), (114, 118)], [(-80, -50), (10, 43), (100, 104), (110, 117), (120, 122), (131, 135)],
        [(-81, -36), (12, 40), (104, 106), (134, 148)], [(-78, -36), (13, 40), (142, 147)], [(-76, -39), (12, 40), (46, 50), (126, 145)], [(-70, -40), (13, 35), (44, 48), (119, 149)],
        [(-70, -48), (15, 33), (45, 47), (114, 152)], [(-71, -50), (17, 31), (115, 153)], [(-72, -57), (19, 26), (117, 120), (136, 150)], [(-73, -62), (146, 147), (173, 176)],
        [(-75, -66), (168, 171)], [(-75, -69)],
    ];

    /// <summary>As a share of the map's width and height.</summary>
    public static Vector2 PlaceOf(ECircuit circuit)
    {
        var place = CircuitBuilder.Venue(circuit).Place;
        return ShareOf(new(place.Longitude, place.Latitude));
    }

    /// <summary>
    /// X is longitude and Y latitude, which is subtracted from North because screen height grows
    /// downwards: (0, 10.5) gives (.5, .5).
    /// </summary>
    private static Vector2 ShareOf(Vector2 place) => new((place.X + 180) / 360, (North - place.Y) / (North - South));

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        var size = rect.Width * Step / 360 * .34f;
        // Range ends are rounded inwards to multiples of Step, keeping columns aligned between
        // rows: 12 to 28 gives dots at 15, 20 and 25, and -84 to -83 gives none.
        for (var row = 0; row < Land.Length; row++)
            foreach (var (from, to) in Land[row])
                for (var east = MathF.Ceiling(from / Step) * Step; east <= to; east += Step)
                {
                    // Row 0 lies at latitude 75 and row 15 on the equator, so a row inserted into
                    // Land shifts those after it south.
                    var at = ShareOf(new(east, 75 - row * Step));
                    canvas.Disc(rect.Left + at.X * rect.Width, rect.Top + at.Y * rect.Height, size, Theme.Ink4);
                }
    }
}
