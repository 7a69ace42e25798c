using SkiaSharp;

/// <summary>One part of a drawn person: the name of its picture, and whether it is shown.</summary>
public sealed class PortraitLayer
{
    public string sprite = "";
    public bool shown;
    public SKColor color = SKColors.White;

    internal void Set(string name)
    {
        sprite = name;
        shown = name.Length > 0;
    }
}

/// <summary>The colours that people of a team wear.</summary>
public readonly record struct StaffColours(SKColor Primary, SKColor Secondary, SKColor Tertiary);

/// <summary>A person as the game stores them: one byte per feature.</summary>
public enum PortraitFeature { Gender, Head, Hair, FacialHair, Glasses, HairColour, BodyDetail, TeamColour, Age }

/// <summary>A person, drawn in layers from a stored code, or a photograph.</summary>
public class UICharacterPortrait : UIElement
{
    public UICharacterPortraitBody body;
    public Image photo;

    protected override void Layout(Ui ui)
    {
        ui.Add(out body).Fill();
        ui.Put("Photo", out photo).Fill().Hidden();
    }

    /// <param name="photograph">Its name among the card pictures; empty shows the drawn portrait.</param>
    public void SetPortrait(byte[]? code, bool isPlayers, string photograph = "")
    {
        var drawn = photograph.Length == 0;
        body.SetActive(drawn);
        photo.SetActive(!drawn);
        if (drawn) body.SetDriverPortrait(code ?? [], isPlayers);
        else photo.Sprite = Content.Asset<Sprite>($"{photograph}.png", "cardimages");
    }

    public void SetPortrait(byte[] code) => body.SetDriverPortrait(code, false);
    public void SetEngineerPortrait(byte[] code) => body.SetEngineerPortrait(code);
    public void SetFanPortrait(byte[] code) => body.SetFanPortrait(code);
    public void SetRandomFanPortrait(int seed, bool female) => body.SetFanPortrait(PortraitCode.Any(new Random(seed), female));
}

/// <summary>The portrait of the race's display.</summary>
public sealed class UISessionDriverPortrait : UICharacterPortrait;

/// <summary>Head, hair, glasses, beard and one of two bodies.</summary>
public class UICharacterPortraitBody : UIElement
{
    public enum BodyType { None, Chairman, Mechanic, Engineer, Driver, Media, PitCrew, Fan, Player, YoungDriver }

    public readonly UICharacterPortraitDriverBody driverBody = new();
    public readonly UICharacterPortraitStaffBody staffBody = new();
    public readonly PortraitLayer head = new(), hair = new(), glasses = new(), facialHair = new();
    public Portrait picture;

    private BodyType mBodyType = BodyType.Driver;
    private StaffColours _colours = new(SKColors.White, SKColors.White, SKColors.White);
    private byte[] _code = new byte[9];

    /// <summary>The colours of the player's team, and of the team with a number; none leaves the last ones.</summary>
    public static Func<StaffColours?> PlayersColours { get; set; } = () => Of(global::TeamColours.instance.yourTeam);
    public static Func<int, StaffColours?> TeamColours { get; set; } = team =>
        (uint)team < (uint)global::TeamColours.instance.teamColours.Count ? Of(global::TeamColours.instance.teamColours[team]) : null;

    /// <summary>The badge of the player's team, in the colours that he chose.</summary>
    public static LogoLook PlayersLogo()
    {
        var colours = global::TeamColours.instance.yourTeam;
        return TeamLooks.Of("Corvane") with { Primary = colours.primaryColor, Secondary = colours.secondaryColor, Tertiary = colours.tertiaryColor };
    }

    private static StaffColours Of(TeamColor team) => new(team.staffPrimaryColor, team.staffSecondaryColor, team.tertiaryColor);

    protected override void Layout(Ui ui) => ui.Put("Portrait", out picture).Fill();

    public void SetDriverPortrait(byte[] code, bool isPlayers) => Set(BodyType.Driver, code, isPlayers);
    public void SetEngineerPortrait(byte[] code) => Set(BodyType.Engineer, code, true);
    public void SetFanPortrait(byte[] code) => Set(BodyType.Fan, code, false);

    public void Set(BodyType type, byte[] code, bool playersColours)
    {
        mBodyType = type;
        _code = new byte[9];
        code.AsSpan(0, Math.Min(code.Length, 9)).CopyTo(_code);
        SetPortrait(playersColours);
    }

    private int Feature(PortraitFeature feature) => _code[(int)feature];

    public void SetPortrait(bool useYourTeamColour)
    {
        if ((useYourTeamColour ? PlayersColours() : TeamColours(Feature(PortraitFeature.TeamColour))) is { } colours) Dress(colours);
        var look = PortraitCode.Read(_code);
        var sex = look.Female ? "Female" : "Male";
        head.Set($"Heads-{sex}HeadV{look.Head}_Tone{look.Tone}_Age{look.Age + 1}");
        hair.Set(look.Hair == 0 ? "" : $"Hair-{sex}HairV{look.Hair}_Colour{look.HairColour}");
        facialHair.Set(look.Beard == 0 || look.Female ? "" : $"FacialHair-FacialHairV{look.Beard}_Colour{look.HairColour}");
        glasses.Set(look.Glasses switch
        {
            0 => "", <= 3 => $"Glasses-{sex}GlassesV{look.Glasses}", <= 6 => $"Glasses-{sex}SunGlassesV{look.Glasses - 3}", _ => $"Glasses-{sex}GoldGlassesV1",
        });
        var suit = mBodyType is BodyType.Driver or BodyType.YoungDriver;
        driverBody.Enable(suit);
        staffBody.Enable(!suit);
        if (suit) driverBody.Setup(look.Female, look.BodyDetail == 1, _colours);
        else staffBody.Setup(mBodyType, look.Female, _colours);
        picture.Look = look with
        {
            Staff = !suit, Headset = staffBody.headSet.shown, Primary = _colours.Primary, Secondary = _colours.Secondary, Tertiary = _colours.Tertiary,
        };
    }

    private void Dress(StaffColours team) => _colours = mBodyType switch
    {
        BodyType.Media or BodyType.Fan => new(team.Primary, team.Primary, team.Primary),
        BodyType.Chairman => new(team.Secondary, team.Primary, _colours.Tertiary),
        BodyType.YoungDriver => _colours,
        _ => team,
    };
}

/// <summary>Reads a stored portrait into the numbers of its parts.</summary>
public static class PortraitCode
{
    public static PortraitLook Read(ReadOnlySpan<byte> code)
    {
        if (code.Length < 9) return new PortraitLook { Head = 1, Tone = 1, Hair = 1, HairColour = 1 };
        var female = code[0] != 0;
        int head = code[1], hair = code[2];
        var design = head >= 47 ? 4 : (head - 1) / 3 + 1;
        var tone = head >= 47 ? head - 46 : (head - 1) % 3 + 1;
        return new PortraitLook
        {
            Female = female, Head = Math.Clamp(design, 1, 4), Tone = Math.Clamp(tone, 1, 3), Age = Math.Clamp((int)code[8], 0, 2),
            Hair = Math.Clamp(hair - (female ? 9 : 10), 0, female ? 11 : 10), HairColour = Math.Clamp((int)code[5], 1, 6),
            Beard = female ? 0 : Math.Clamp(code[3] - 21, 0, 8), Glasses = code[4] == 46 ? 7 : Math.Clamp(code[4] - 30, 0, 6), BodyDetail = code[6],
        };
    }

    /// <summary>Somebody, in the colours of some team.</summary>
    public static byte[] Any(Random random, bool female) => Write(new PortraitLook
    {
        Female = female, Head = random.Next(1, 5), Tone = random.Next(1, 4), Age = random.Next(3), Hair = random.Next(1, 11), HairColour = random.Next(1, 7),
        Beard = female ? 0 : Math.Max(0, random.Next(-6, 9)), Glasses = Math.Max(0, random.Next(-12, 8)),
    }, random.Next(10));

    /// <summary>The stored form of a look; for samples and editors.</summary>
    public static byte[] Write(in PortraitLook look, int team = 0) =>
    [
        (byte)(look.Female ? 1 : 0), (byte)(look.Head == 4 ? 46 + look.Tone : 3 * (look.Head - 1) + look.Tone),
        (byte)(look.Hair + (look.Female ? 9 : 10)), (byte)(21 + look.Beard), (byte)(look.Glasses == 7 ? 46 : 30 + look.Glasses),
        (byte)Math.Max(1, look.HairColour), (byte)look.BodyDetail, (byte)team, (byte)look.Age,
    ];
}

/// <summary>The racing suit of drivers.</summary>
public sealed class UICharacterPortraitDriverBody
{
    public readonly PortraitLayer bodyBase = new(), bodyDetail1 = new(), bodyDetail2 = new(), bodyDetail3 = new(), bodyLogo = new(), bodyOverlay = new(), neckBraces = new();

    private PortraitLayer[] All => [bodyBase, bodyDetail1, bodyDetail2, bodyDetail3, bodyLogo, bodyOverlay, neckBraces];

    public void Enable(bool on)
    {
        foreach (var layer in All) layer.shown = on;
    }

    public void Setup(bool female, bool firstDetail, StaffColours colours)
    {
        var body = $"Body-{(female ? "Female" : "Male")}DriverBody_";
        var detail = body + (firstDetail ? "V1" : "V2");
        bodyBase.Set(body + "Base");
        bodyDetail1.Set(detail + "A");
        bodyDetail2.Set(detail + "B");
        bodyDetail3.Set(detail + "C");
        bodyLogo.Set(detail + "Sponsors");
        bodyOverlay.Set(body + "Overlay");
        neckBraces.Set(female ? "NeckBraceFemaleBase" : "NeckBraceMaleBase");
        (bodyDetail1.color, bodyDetail2.color, bodyDetail3.color) = (colours.Primary, colours.Secondary, colours.Tertiary);
    }
}

/// <summary>The shirt of everybody else; those who speak to the cars wear a headset.</summary>
public sealed class UICharacterPortraitStaffBody
{
    public readonly PortraitLayer bodyTop = new(), bodyDetail1 = new(), bodyDetail2 = new(), bodyOverlay = new(), headSet = new(), sponsorSprite = new();

    public void Enable(bool on)
    {
        foreach (var layer in new[] { bodyTop, bodyDetail1, bodyDetail2, bodyOverlay, headSet, sponsorSprite }) layer.shown = on;
    }

    public void Setup(UICharacterPortraitBody.BodyType type, bool female, StaffColours colours)
    {
        var body = $"CharactersStaffBody-Body-{(female ? "Female" : "Male")}Staff";
        bodyTop.Set(body + "Body_BaseTop");
        bodyDetail1.Set(body + "Body_V1A");
        bodyDetail2.Set(body + "Body_V1B");
        bodyOverlay.Set(body + "Body_Overlay");
        headSet.Set(body + "_Headset");
        sponsorSprite.Set(body + "Body_Sponsors");
        (bodyTop.color, bodyDetail1.color, bodyDetail2.color) = (colours.Primary, colours.Secondary, colours.Tertiary);
        headSet.shown = type is UICharacterPortraitBody.BodyType.Mechanic or UICharacterPortraitBody.BodyType.Engineer or UICharacterPortraitBody.BodyType.Player;
        sponsorSprite.shown = type is UICharacterPortraitBody.BodyType.Mechanic or UICharacterPortraitBody.BodyType.Engineer;
    }
}

/// <summary>A cap to go over a portrait.</summary>
public sealed class UICharacterPortraitDriverCap
{
    public readonly PortraitLayer capBase = new(), capDetail = new();
    public void Setup() { }
}
