/*
 * Paints a person from numbered choices by stacking vector parts from back to front.
 * PortraitArt.Draw resolves the colours of skin and hair once and hands them to the methods for
 * body, head, face and accessories, which share one coordinate system with its middle at x = 100.
 * The parts are loaded at first use, together with the styles of the glasses. DrawHead with a box
 * and DrawPersonInGarageLight both call Draw, the first to crop the result and the second to light
 * it.
 */
using SkiaSharp;

/// <summary>What a drawn person looks like. The numbers are the same as in a stored portrait.</summary>
public readonly record struct PortraitLook
{
    public bool Female { get; init; }
    /// <summary>The shape of the head, from 1 to 4.</summary>
    public int Head { get; init; }
    /// <summary>The colour of the skin, from 1 for fair to 3 for dark.</summary>
    public int SkinTone { get; init; }
    /// <summary>The age group, from 0 for young to 2 for old.</summary>
    public int Age { get; init; }
    /// <summary>The hair style, from 1 up; 0 for none.</summary>
    public int Hair { get; init; }
    /// <summary>
    /// The number of a beard part; a number without a part draws none. Ignored for women. Number 1
    /// is drawn faintly, and number 7 may reach beyond the head.
    /// </summary>
    public int Beard { get; init; }
    public int Glasses { get; init; }
    /// <summary>
    /// From 1 to 6, and clamped to that range. It also decides the eye colour of people with the
    /// fairest skin.
    /// </summary>
    public int HairColour { get; init; }
    /// <summary>
    /// The value 1 swaps the colours of sleeves and stripes on a racing suit. It has no effect on a
    /// shirt.
    /// </summary>
    public int BodyDetail { get; init; }
    /// <summary>Whether the person wears a shirt instead of a racing suit.</summary>
    public bool Staff { get; init; }
    public bool HasHeadset { get; init; }
    /// <summary>Whether a shirt shows sponsors. Racing suits always do.</summary>
    public bool HasSponsorsOnShirt { get; init; }
    /// <summary>
    /// The first colour fills the body and the third the collar. The second is for the shirt, or
    /// for the sleeves or stripes of a racing suit.
    /// </summary>
    public SKColor PrimaryClothesColour { get; init; }
    public SKColor SecondaryClothesColour { get; init; }
    public SKColor TertiaryClothesColour { get; init; }
}

/// <summary>Draws people in layers, in a square of 200, from the parts in <c>portraits.txt</c>.</summary>
public static class PortraitArt
{
    private static readonly Lazy<Dictionary<string, SKPath>> Parts = new(Load);
    /// <summary>
    /// Filled by Load as a side effect, so it may be read only after Parts has been loaded.
    /// </summary>
    private static readonly Dictionary<string, (bool Line, SKColor Colour)> GlassesStylesByPartName = [];

    private static readonly SKColor DuskColour = Theme.FromHex("2B1A3E"),
        Low = Theme.FromHex("2B1220"),
        Night = Theme.FromHex("150C20");
    private static readonly SKColor Sun = Theme.FromHex("FFC79A"), Warm = Theme.FromHex("FFB98A");
    /// <summary>
    /// The last colour is the grey that the hair of old people is mixed with, so it must stay last.
    /// </summary>
    private static readonly SKColor[] HairColours =
        [.. "1E1A20 3B2620 6B4228 D9B06A B5482A 8C8A90".Split(' ').Select(Theme.FromHex)];

    // Eye colours for people with fair skin, one for each hair
    // colour: brown for dark hair, shades of blue for the others.
    private static readonly SKColor[] IrisColours =
        [.. "4C3426 4C3426 5A4030 4A7C94 4A7C94 4F6E78".Split(' ').Select(Theme.FromHex)];
    private static readonly SKPath HairStrands = DrawingFileReader.Path(
        "M116 34C98 40 84 52 76 68M126 39C108 46 94 58 86 73M134 47C118 52 105 62 97 75M139 56C127 57 115 63 108 72M143 65C134 63 124 65 117 70");
    /// <summary>
    /// Each skin tone has two neighbouring pairs, the second for head shapes 3 and 4.
    /// </summary>
    private static readonly (SKColor Skin, SKColor Shade)[] SkinColours =
    [
        (Theme.FromHex("F3CDB2"), Theme.FromHex("D99C80")), (Theme.FromHex("E8B48F"), Theme.FromHex("C78662")),
        (Theme.FromHex("D49A6E"), Theme.FromHex("AE7148")), (Theme.FromHex("B57A50"), Theme.FromHex("8B5535")),
        (Theme.FromHex("8E5A3B"), Theme.FromHex("683C27")), (Theme.FromHex("65402D"), Theme.FromHex("45281C")),
    ];

    /// <summary>
    /// A line holds a name and then path data, from the first capital M after the first space. If a
    /// name occurs twice, the later line wins.
    /// </summary>
    private static Dictionary<string, SKPath> Load()
    {
        var parts = new Dictionary<string, SKPath>();
        foreach (var line in File.ReadLines(ContentFolder.Path("ui", "portraits.txt")))
        {
            if (line.Length == 0 || line[0] == '#') continue;
            // The search starts after the first word, because names such as "hairM" and "browM"
            // contain an M themselves.
            var start = line.IndexOf('M', line.IndexOf(' '));
            if (start < 0) continue;
            var name = line[..start].TrimEnd();
            if (name.StartsWith("glasses "))
            {
                // A line for glasses has four words before its path: "glasses", the number, the
                // style and the colour. The last two are kept apart, so that the part can be found
                // by its number alone.
                var words = name.Split(' ');
                name = $"glasses {words[1]}";
                GlassesStylesByPartName[name] = (words[2] == "line", Theme.FromHex(words[3]));
            }
            // A second path after the bar is the layer behind the person, such as long hair, which
            // Draw paints before the body.
            var layers = line[start..].Split('|');
            parts[name] = DrawingFileReader.Path(layers[0].Trim());
            if (layers.Length > 1) parts[name + " behind"] = DrawingFileReader.Path(layers[1].Trim());
        }
        return parts;
    }

    /// <summary>
    /// Gives null for a missing part. Hair, beards and glasses rely on this to be left out; the
    /// other parts must be in the file.
    /// </summary>
    private static SKPath? Part(string name) => Parts.Value.GetValueOrDefault(name);

    /// <summary>Draws a person into a square of 200 by 200 at the canvas's origin.</summary>
    public static void Draw(SKCanvas canvas, in PortraitLook look)
    {
        // Skin tone 2 with head 3 gives (2 - 1) * 2 + 1 = 3, the fourth pair.
        var (skinColour, skinShadowColour) =
            SkinColours[(Math.Clamp(look.SkinTone, 1, 3) - 1) * 2 + (look.Head is 3 or 4 ? 1 : 0)];
        var hairColour = HairColours[Math.Clamp(look.HairColour, 1, 6) - 1];
        // The mixed colour also reaches the beard and the eyebrows, but the eyes follow the
        // unmixed number and keep their colour with age.
        if (look.Age == 2 && look.HairColour != 6) hairColour = Theme.Mix(hairColour, HairColours[5], .45f);
        var hairName = (look.Female ? "hairF " : "hairM ") + look.Hair;
        var head = Part("head " + Math.Clamp(look.Head, 1, 4))!;

        if (Part(hairName + " behind") is { } behind)
        {
            canvas.Fill(behind, hairColour);
            // Darken the hair behind the head, because it is in the shadow of the
            // neck. Very full hair reaches beyond that shadow, so it is darkened less.
            canvas.Fill(behind, Night.Alpha(look is { Female: true, Hair: 8 } ? .1f : .35f));
        }
        // The order matters: the head covers the neck, the front hair covers the forehead and
        // brows, and glasses and headset lie on top of the hair.
        DrawBody(canvas, look, skinShadowColour);
        DrawHead(canvas, look, head, skinColour, skinShadowColour, hairColour);
        DrawFace(canvas, look, skinShadowColour, hairColour);
        if (Part(hairName) is { } hair)
        {
            canvas.Fill(hair, hairColour);
            canvas.Save();
            canvas.ClipPath(hair, antialias: true);
            // Brightness from 0 to 1, as 765 is three times 255. The blond D9B06A gives 499 / 765
            // = .65 and so the full sunlight of .36, while the darkest hair gives .12 and gets
            // about .14.
            var light = (hairColour.Red + hairColour.Green + hairColour.Blue) / 765f;
            canvas.Fill(Part("hairlight")!, Sun.Alpha(.13f + .23f * Math.Clamp((light - .1f) / .5f, 0, 1)));
            canvas.Fill(Part("hairshade")!, Night.Alpha(.3f));
            // Dark strands are left out on dark hair: 6B4228 gives .28 and gets them, 3B2620 gives
            // .17 and does not.
            if (light > .25f) canvas.Stroke(HairStrands, Night.Alpha(.3f), 1);
            canvas.Restore();
        }
        DrawGlassesAndHeadset(canvas, look);
    }

    private static void DrawBody(SKCanvas canvas, in PortraitLook look, SKColor skinShadowColour)
    {
        var body = Part("body")!;
        canvas.Fill(body, look.PrimaryClothesColour);
        canvas.Save();
        // Keeps clothes, patches and light within the body's outline. The clip ends before the
        // neck and collar, which are not bound to that outline.
        canvas.ClipPath(body, antialias: true);
        if (look.Staff)
        {
            canvas.Fill(Part("shirt")!, look.SecondaryClothesColour);
            if (look.HasSponsorsOnShirt)
            {
                // The patch has the shirt's own colour, so only the logo and the name stand out.
                Sponsor(canvas, 36, look.SecondaryClothesColour, look.PrimaryClothesColour);
                Sponsor(canvas, 142, look.SecondaryClothesColour, look.PrimaryClothesColour);
            }
        }
        else
        {
            var (sleeveColour, stripeColour) = look.BodyDetail == 1
                ? (look.TertiaryClothesColour, look.SecondaryClothesColour)
                : (look.SecondaryClothesColour, look.TertiaryClothesColour);
            canvas.Fill(Part("sleeves")!, sleeveColour);
            canvas.Fill(Part("stripes")!, stripeColour);
            Sponsor(canvas, 70, sleeveColour, stripeColour);
            Sponsor(canvas, 110, stripeColour, sleeveColour);
        }
        // Tints the finished clothes, dark from the left and warm from the right. The neck and
        // collar come later and have their own shadows.
        canvas.Fill(new SKRect(0, 140, 200, 206),
            ShapeUtility.HorizontalGradient(new SKRect(8, 0, 192, 0),
                [DuskColour.Alpha(.52f), DuskColour.Alpha(.05f), Warm.Alpha(.26f)], [0, .55f, 1]));
        canvas.Restore();

        canvas.Fill(Part("neck")!, skinShadowColour);
        canvas.Fill(Part("chin")!, Low.Alpha(.35f));
        if (look.Staff)
        {
            canvas.Fill(Part("shirtcollar")!, look.TertiaryClothesColour);
            return;
        }
        var collar = Part("collar")!;
        canvas.Fill(collar, look.TertiaryClothesColour);
        canvas.Save();
        canvas.ClipPath(collar, antialias: true);
        // Darkens the half of the collar left of the middle, the side away from the sun.
        canvas.Fill(new SKRect(60, 130, 100, 180), DuskColour.Alpha(.35f));
        canvas.Restore();
    }

    /// <summary>Draws a sponsor's patch, with a logo and a name too small to read.</summary>
    private static void Sponsor(SKCanvas canvas, float x, SKColor patchColour, SKColor colour)
    {
        canvas.Fill(ShapeUtility.At(x, 182, 22, 7), patchColour);
        canvas.DrawDisc(x + 5, 185.5f, 2, colour);
        canvas.Fill(ShapeUtility.At(x + 9, 184.2f, 10, 2.6f), colour);
    }

    /// <summary>
    /// The ears come first, so that the head covers their inner edges. Shadows, beard and sunlight
    /// are then clipped to the head, with the light last so that it also falls on the beard.
    /// </summary>
    private static void DrawHead(
        SKCanvas canvas, in PortraitLook look, SKPath head, SKColor skinColour, SKColor skinShadowColour,
        SKColor hairColour)
    {
        // The ears reach up to the temples, so that no gap is left between a narrow head and its hair.
        var ear = Part("ear")!;
        canvas.Fill(ear, skinShadowColour);
        canvas.Save();
        // Mirrors around x = 100, so that x becomes 200 - x and one part serves for both ears.
        canvas.Scale(-1, 1, 100, 0);
        canvas.Fill(ear, skinColour);
        canvas.Restore();

        canvas.Fill(head, skinColour);
        var beard = look.Female ? null : Part("beard " + look.Beard);
        canvas.Save();
        canvas.ClipPath(head, antialias: true);
        canvas.Fill(Part("shade")!, skinShadowColour.Alpha(.72f));
        canvas.Fill(Part("brow")!, Low.Alpha(.16f));
        if (beard != null && look.Beard != 7) canvas.Fill(beard, hairColour.Alpha(look.Beard == 1 ? .34f : 1));
        canvas.Fill(Part("rim")!, Sun.Alpha(.42f));
        canvas.Restore();
        // This beard is drawn without the clip, so it can hang below the chin, and after the
        // light, which therefore does not touch it.
        if (beard != null && look.Beard == 7) canvas.Fill(beard, hairColour);
        canvas.Fill(Part("nose")!, skinShadowColour);
    }

    private static void DrawFace(SKCanvas canvas, in PortraitLook look, SKColor skinShadowColour, SKColor hairColour)
    {
        var eye = Part("eye")!;
        var eyelid = Part("lid")!;
        var irisColour = look.SkinTone == 1 ? IrisColours[Math.Clamp(look.HairColour, 1, 6) - 1] : IrisColours[0];
        for (var side = 0; side < 2; side++)
        {
            canvas.Save();
            // The second eye is the first one moved by 34, not mirrored, so the white glint sits
            // on the same side in both, as from a single light.
            canvas.Translate(side * 34, 0);
            canvas.Fill(eye, Theme.FromHex("F7EDE4"));
            canvas.Save();
            // The iris is a full disc; the clip cuts off what the opening of the eye does not
            // show.
            canvas.ClipPath(eye, antialias: true);
            canvas.DrawDisc(83.5f, 91.4f, 4.1f, irisColour);
            canvas.DrawDisc(83.5f, 91.4f, 2.1f, Night);
            canvas.DrawDisc(85, 90, .95f, SKColors.White);
            canvas.Restore();
            canvas.Stroke(eyelid, Theme.FromHex("2A1624"), look.Female ? 2.5f : 1.9f);
            canvas.Restore();
        }

        var brow = Part(look.Female ? "browF" : "browM")!;
        var browColour = Theme.Mix(hairColour, Night, .2f);
        canvas.Fill(brow, browColour);
        canvas.Save();
        canvas.Scale(-1, 1, 100, 0);
        canvas.Fill(brow, browColour);
        canvas.Restore();

        if (look.Female)
        {
            canvas.Fill(Part("mouthF")!, Theme.FromHex("B5505A"));
            using var mouthLine = SKPath.ParseSvgPathData("M87 122.4C95 126.4 105 126.4 113 122.4")!;
            canvas.Stroke(mouthLine, Theme.FromHex("5E2430"), 1.1f);
        }
        else
        {
            canvas.Stroke(Part("mouthM")!, Theme.FromHex("5E2C2A"), 2.6f);
        }
        // Age adds lines in steps: none at 0, cheek lines from 1, and forehead lines as well at 2.
        if (look.Age == 0) return;
        using var cheekLines = SKPath.ParseSvgPathData("M89 110C85 113 81 118 80 123M111 110C115 113 119 118 120 123")!;
        canvas.Stroke(cheekLines, skinShadowColour, 1.3f);
        if (look.Age < 2) return;
        using var foreheadLines = SKPath.ParseSvgPathData("M82 70C92 67 108 67 118 70M84 75.5C94 73 106 73 116 75.5")!;
        canvas.Stroke(foreheadLines, skinShadowColour.Alpha(.8f), 1.1f);
    }

    private static void DrawGlassesAndHeadset(SKCanvas canvas, in PortraitLook look)
    {
        if (Part("glasses " + look.Glasses) is { } glasses)
        {
            // The part must be looked up first, as above, because that loads the styles.
            var (hasWireRims, colour) = GlassesStylesByPartName["glasses " + look.Glasses];
            if (hasWireRims)
                canvas.Stroke(glasses, colour, 2.6f);
            else
                canvas.Fill(glasses, colour);
        }
        if (!look.HasHeadset) return;
        var frameColour = Theme.FromHex("1B1A24");
        canvas.Stroke(Part("headset")!, frameColour, 6);
        // The ear cups are centred on x = 60 and x = 140, the same distance from the middle. The
        // microphone's arm starts inside the left one.
        canvas.Fill(ShapeUtility.At(53, 80, 14, 26), frameColour, 6);
        canvas.Fill(ShapeUtility.At(133, 80, 14, 26), frameColour, 6);
        using var microphoneArm = SKPath.ParseSvgPathData("M60 104C62 118 72 126 86 128")!;
        canvas.Stroke(microphoneArm, frameColour, 2.4f);
        canvas.Fill(ShapeUtility.At(83, 124.5f, 11, 7), frameColour, 3.5f);
    }

    /// <summary>
    /// Draws the person that a page is about as if he stood in the garage,
    /// with evening light from the right and cold lamplight from the left.
    /// </summary>
    public static void DrawPersonInGarageLight(SKCanvas canvas, in PortraitLook look)
    {
        // The person is recorded once and replayed five times: once for the picture and twice for
        // each edge of light.
        using var recorder = new SKPictureRecorder();
        Draw(recorder.BeginRecording(new SKRect(-20, -20, 220, 220)), look);
        using var person = recorder.EndRecording();
        // The separate layer holds nothing but the person. SrcATop colours only what is already
        // painted, so without the layer the light would also tint the background.
        canvas.SaveLayer();
        canvas.DrawPicture(person);
        using (var garageLight = new SKPaint
            {
                BlendMode = SKBlendMode.SrcATop, IsDither = true,
                Shader = ShapeUtility.HorizontalGradient(new SKRect(30, 0, 170, 0),
                    [DuskColour.Alpha(.46f), DuskColour.Alpha(0), Warm.Alpha(.2f)], [0, .5f, 1])
            })
            canvas.DrawRect(-20, -20, 240, 240, garageLight);
        // The eraser is moved to the left and down, which leaves a warm edge on the right and top.
        // The next call moves it to the right and leaves a thinner, cold edge on the left.
        Outline(canvas, person, Sun.Alpha(.9f), -2.6f, 1.4f);
        Outline(canvas, person, Theme.FromHex("8FB8FF").Alpha(.5f), 1.7f, 1.2f);
        canvas.Restore();
    }

    /// <summary>
    /// Draws light along one side of a person. Fills his whole shape
    /// with the light's colour, then erases all but a narrow edge.
    /// </summary>
    private static void Outline(SKCanvas canvas, SKPicture person, SKColor light, float offsetX, float down)
    {
        using var overlayPaint = new SKPaint { BlendMode = SKBlendMode.SrcATop };
        // SrcIn keeps the person's transparency but replaces all his colours with the light, which
        // gives a plain silhouette.
        using var edgeLightPaint = new SKPaint
            { ColorFilter = SKColorFilter.CreateBlendMode(light, SKBlendMode.SrcIn) };
        // DstOut erases the silhouette wherever the moved person covers it, so a strip as wide as
        // the offset remains.
        using var without = new SKPaint { BlendMode = SKBlendMode.DstOut };
        // When this layer is restored, SrcATop merges the strip into the person's layer without
        // painting outside his shape. The restore also undoes the offset.
        canvas.SaveLayer(overlayPaint);
        canvas.DrawPicture(person, edgeLightPaint);
        canvas.Translate(offsetX, down);
        canvas.DrawPicture(person, without);
        canvas.Restore();
    }

    /// <summary>Draws only head and shoulders, for rows and small cards.</summary>
    public static void DrawHead(SKCanvas canvas, in PortraitLook look, SKRect box)
    {
        canvas.Save();
        canvas.ClipRect(box);
        // The longer side of the box shows 160 of the 200 units, starting 20 below the top of the
        // drawing. A box of 80 by 40 gives scale .5 and shows x from 20 to 180 and y from 20 to
        // 100; the clip removes the rest.
        var scale = Math.Max(box.Width, box.Height) / 160;
        canvas.Translate(box.MidX - 100 * scale, box.Top - 20 * scale);
        canvas.Scale(scale);
        Draw(canvas, look);
        canvas.Restore();
    }
}
