/*
 * Holds the outlines and measures of the cars as static data, which the drawing methods of CarArt
 * look up by the body name of a livery. Draw searches ClosedCars first, then SingleSeaters, and
 * takes ModernCar for a name that neither table has. The coordinates share one box of 400 by 120
 * with y pointing down, so a part fits its car only at the position written in its path. The paths
 * are parsed once and used again for each drawing, so drawing code must neither change nor dispose
 * them. The static fields depend on their order here, because the cars read None while they are
 * being created.
 */
using SkiaSharp;

/// <summary>The outlines of all cars, as SVG paths.</summary>
public static partial class CarArt
{
    /// <summary>
    /// ParseSvgPathData returns null for text that it can't parse, and the "!" only silences the
    /// compiler, so a typing error shows up only when the part is used. Numbers that follow a
    /// complete command repeat it: a C takes three points per curve, so six points make two curves.
    /// Lower-case commands count from the current point, and z goes back to the start of its shape.
    /// In "116 70V43h8v27zm14 0", the first box therefore begins at x 116 and the next at x 130.
    /// </summary>
    private static SKPath P(string data) => SKPath.ParseSvgPathData(data)!;

    /// <summary>The parts of a single-seater: of a modern one, unless others are given.</summary>
    private sealed class SingleSeater
    {
        /// <summary>
        /// These initial values are the modern car. They are set before an object initialiser runs,
        /// so an entry of SingleSeaters replaces only the parts it names and keeps the modern shape
        /// of the others. To leave a part out, an entry must set it to None. "Seventies", for
        /// example, drops the nose and the halo but keeps the modern floor, sidepod, front wing and
        /// stripe. A change to a path here thus also changes the older and electric cars that don't
        /// replace it. HaloOrRollHoop is an open line to be stroked, while the other paths in this
        /// list are filled.
        /// </summary>
        public SKPath Floor = P("M64 99C150 94 280 96 356 100L368 104H70Z"),
            Nose = P("M246 64C288 68 336 80 384 96L362 101H232Z"),
            Body = P("M84 70C110 62 150 60 186 60L246 64C278 68 302 76 322 86L300 101H100L84 94Z"),
            EngineCover = P("M82 69C112 60 146 47 172 34 182 31 190 36 194 48L198 62 150 68Z"),
            Sidepod = P("M128 73C160 66 196 66 226 70L236 78 216 96 138 97Z"),
            RearWing = P("M28 30H66L78 62 74 72H40Z"),
            RearWingTop = P("M24 25H78L82 33H26Z"),
            UnpaintedParts = P("M66 52L100 62 98 69 64 62Z"),
            FrontWing = P("M336 93L394 96 399 105 326 104Z"),
            HaloOrRollHoop = P("M192 57C204 40 236 42 250 62"),
            Stripe = P("M206 60L226 61 190 101H164Z"),
            SunlitEdge = P("M82 69C112 60 146 47 172 34 180 31 186 33 189 38 160 48 120 62 88 70Z");

        /// <summary>Glowing parts of electric cars, drawn as lines.</summary>
        public SKPath Lights = None;

        /// <summary>The covers above the wheels.</summary>
        public SKPath Fenders = None;

        /// <summary>A plate in front of the rear wheel.</summary>
        public SKPath WheelPlate = None;

        /// <summary>The radius of the rear wheel. The front wheel is a little smaller.</summary>
        public float WheelRadius = 27;

        /// <summary>The middle of the number, which is written on a part in the livery's second colour.</summary>
        public SKPoint Number = new(146, 57);
    }

    /// <summary>
    /// Filling or stroking an empty path leaves no mark, so the drawing code needs no null checks
    /// for parts that a car lacks. Static fields are initialised from top to bottom: if this one
    /// stood below ModernCar or SingleSeaters, their Lights, Fenders and WheelPlate could be null
    /// instead of empty. Many parts share this one object, so adding a line to it would draw that
    /// line on each car that lacks a part.
    /// </summary>
    private static readonly SKPath None = new();
    /// <summary>
    /// Uses the initial values of SingleSeater without any change. It has no name in either table,
    /// because Draw falls back on it when a livery gives no body or one that isn't listed.
    /// </summary>
    private static readonly SingleSeater ModernCar = new();

    /// <summary>All other single-seaters. The names are those of <see cref="CarMeshes.CarBodyTypes"/>.</summary>
    private static readonly Dictionary<string, SingleSeater> SingleSeaters = new()
    {
        ["Electric1"] = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Floor = P("M100 100H300L310 107H96Z"),
            Body = P("M49 86L79 79 116 71 169 66 178 60 236 62 255 63C285 67 325 79 397 97L396 102 300 106H110L49 97Z"),
            EngineCover = P("M49 85L79 78 116 68 166 62 178 54 196 56 200 66 196 76 110 82 52 96Z"),
            Sidepod = P("M116 90C132 77 170 75 232 79L238 84V94L226 105 140 106Z"),
            RearWing = P("M22 42L48 38 64 50 68 64 44 70 24 62Z"),
            RearWingTop = P("M16 33H54L66 43H20Z"),
            UnpaintedParts = P("M50 66L62 86H69L59 66Z"),
            FrontWing = P("M356 93L378 92 396 99 400 108H352Z"),
            SunlitEdge = None,
            Lights = P("M183 57L187 39H197L199 57M116 69L164 63"),
            Number = new(138, 72),
        },
        ["Electric2"] = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Body = P("M36 88L60 78 100 72 150 68 180 62 236 62 256 63C290 67 330 79 396 97L392 102 300 106H100L40 98Z"),
            EngineCover = P("M30 86L57 75C85 66 100 52 128 44 150 39 170 38 180 40 190 43 194 54 196 64L150 72 60 90Z"),
            Sidepod = P("M122 80C150 74 190 76 236 82L240 88 216 103 124 105Z"),
            RearWing = None,
            RearWingTop = P("M22 45L56 40 72 62 46 68Z"),
            UnpaintedParts = None,
            FrontWing = P("M398 110L391 88 371 72 346 66 352 77 364 90 367 110Z"),
            SunlitEdge = None,
            Lights = P("M192 57C204 40 236 42 250 62"),
            WheelPlate = P("M133 103L131 80 116 68 79 60 42 60 57 69 87 74 113 90 122 103Z"),
            Number = new(158, 53),
        },
        ["Electric3"] = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Body = P(
                "M42 80L87 64 139 51 172 46 188 50 194 62 236 62 256 63C285 67 320 78 398 101L396 106 300 107H100L44 94Z"),
            EngineCover = P("M176 74L128 64 92 59 54 33H16L30 58V63L128 70Z"),
            Sidepod = P("M244 84L176 74 128 70 150 105 220 105Z"),
            RearWing = None, RearWingTop = None, UnpaintedParts = None,
            FrontWing = P("M340 98L350 96 400 104 399 109H342Z"),
            SunlitEdge = None,
            Lights = P("M192 57C204 40 236 42 250 62M30 61L128 68"),
            Number = new(44, 47),
        },
        ["Electric4"] = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Body = P(
                "M19 84L49 75 94 62 139 49 172 46 188 50 194 62 236 62 256 62C290 66 330 78 398 95V100L300 107H110L20 98Z"),
            EngineCover = None,
            Sidepod = P("M150 74H256L250 105H156Z"),
            RearWing = None, UnpaintedParts = None, SunlitEdge = None,
            RearWingTop = P("M8 77H40V83H8Z"),
            FrontWing = P("M364 97L399 98V103H364Z"),
            Lights = P("M192 57C204 40 236 42 250 62M11 76V92"),
            Fenders = P(
                "M380 93C364 76 346 56 320 56 294 56 274 72 246 92L252 103 290 107H366ZM166 92C140 78 120 55 94 55 66 55 38 70 10 82V89L40 104 130 107Z"),
            WheelRadius = 24,
            Number = new(42, 86),
        },
        ["Sixties"] = new()
        {
            Floor = None, Nose = None, RearWing = None, RearWingTop = None, FrontWing = None,
            Body = P("M92 76C140 60 250 52 364 82 374 86 374 92 364 95 300 101 240 101 120 101L92 92Z"),
            EngineCover = P("M258 80A12 12 0 1 1 282 80A12 12 0 1 1 258 80Z"),
            Sidepod = P("M124 75C160 71 200 71 238 75L230 95H126Z"),
            UnpaintedParts = P("M22 74L112 66V72L22 81ZM116 70V43h8v27zm14 0V43h8v27zm14 0V43h8v27zm14 0V43h8v27z"),
            HaloOrRollHoop = P("M188 60V42H198V60"),
            Stripe = P("M338 60H352V104H338Z"),
            SunlitEdge = P("M92 76C140 60 250 52 364 82 250 57 140 65 92 80Z"),
            Number = new(270, 80),
        },
        ["Seventies"] = new()
        {
            Nose = None, HaloOrRollHoop = None,
            Body = P("M100 76L130 65 186 62 250 62C290 68 340 82 390 98L384 102H100L92 90Z"),
            EngineCover = P("M116 67C140 56 160 30 180 21L204 19 206 38 197 42 192 64 150 68Z"),
            RearWing = P("M20 34H78L76 52H22Z"),
            RearWingTop = P("M18 28H80L82 35H20Z"),
            UnpaintedParts = P("M48 50H57V72L104 68V76L48 82Z"),
            SunlitEdge = P("M130 60C150 46 164 28 180 21L204 19V22L182 25C168 32 152 50 130 60Z"),
            Number = new(177, 46),
        },
        ["Eighties"] = new()
        {
            Nose = None,
            Body = P("M84 75L110 67 236 64 250 63C290 70 344 84 388 97L384 101H100L84 95Z"),
            EngineCover = P("M96 70C130 64 160 56 186 46L202 44 206 62 150 68ZM256 74H280V93H256Z"),
            Sidepod = P("M122 74L146 72V60H166L172 70 242 68 248 78 240 97 124 98Z"),
            RearWing = P("M22 26H84L90 58 80 76H34Z"),
            RearWingTop = P("M18 19H86L90 28H20Z"),
            FrontWing = P("M334 90L398 90 402 105 324 104Z"),
            HaloOrRollHoop = P("M190 52L194 37H203L205 52"),
            SunlitEdge = P("M96 70C130 64 160 56 186 46L202 44V47L188 50C160 60 130 67 96 72Z"),
            Number = new(268, 84),
        }
    };

    /// <summary>The parts of a car with a cabin.</summary>
    private sealed record ClosedCar(SKPath Body, SKPath Windows, SKPath Wing, float RearWheelX, float FrontWheelX);

    /// <summary>
    /// One slanted band serves the closed cars together, because DrawClosedCar clips it to the
    /// body. It may therefore stick out of an outline: on "Endurance" its upper left corner at
    /// (230, 60) lies about 3 above the bodywork and is cut off. At the height of the number, y 80,
    /// the band begins at x 205, which leaves the number at x 168 on the main colour. Moving the
    /// band to the left would put it behind the number.
    /// </summary>
    private static readonly SKPath ClosedCarStripe = P("M230 60L258 62 214 100H180Z");

    /// <summary>The names are those of <see cref="CarMeshes.CarBodyTypes"/>.</summary>
    private static readonly Dictionary<string, ClosedCar> ClosedCars = new()
    {
        ["GT"] = new(P("M24 78C26 66 44 62 70 60L112 36C140 26 196 26 222 38L262 60C310 64 360 72 374 84L372 100H26Z"),
            P("M120 42C146 33 190 33 214 43L240 60H104Z"), P("M14 40H70L66 48H58L54 62H46L50 48H14Z"), 88, 304),
        ["Stock"] = new(
            P(
                "M12 53L70 51C90 36 104 26 124 23 150 20 178 20 196 23 214 28 232 44 254 52 300 54 350 57 374 63L384 72V100H14Z"),
            P("M106 48L130 29H160V48ZM166 29H194L228 48H166Z"), P("M8 41L20 40 34 56H14Z"), 88, 304),
        ["Endurance"] = new(
            P("M16 74C40 62 70 60 96 66L128 46C150 34 190 34 208 48L226 64C270 58 330 62 376 84L384 100H18Z"),
            P("M140 48C156 40 182 40 196 50L206 62H132Z"), P("M12 42H58L56 50H44V66H36V50H12ZM64 62L134 40V58Z"), 76,
            312),
        ["Concept"] = new(
            P(
                "M14 66C34 58 56 56 76 57 110 58 130 64 168 66 210 68 250 67 274 64 290 61 300 60 312 61 340 64 370 80 388 90L386 100H16Z"),
            P("M284 65C262 54 236 44 190 42 150 41 110 50 84 58 120 62 150 67 190 68 230 68 262 67 284 65Z"),
            P("M68 60L24 45 4 44 16 68Z"), 76, 312),
    };
}
