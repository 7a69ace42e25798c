/*
 * Turns a stored portrait or a photograph into the picture of a person. UICharacterPortrait
 * chooses between the photograph and the drawn body. UICharacterPortraitBody stores the body type
 * and the portrait data, then settles the clothes colours, fills the parts of the head and of the
 * suit or shirt, and finally combines them into the look that is drawn. PortraitLookCodec converts
 * between stored portraits and part numbers. The clothes colours are kept from one portrait to the
 * next, so a person whose team isn't found is drawn in the previous ones.
 */
using Career;
using SkiaSharp;

/// <summary>One part of a drawn person: the name of its picture, and whether it is shown.</summary>
public sealed class PortraitPart
{
    public string sprite = "";
    public bool isShown;
    public SKColor color = SKColors.White;

    /// <summary>
    /// An empty name hides the part and any other shows it, so code that decides on isShown for
    /// another reason must do so after this call.
    /// </summary>
    internal void Set(string name)
    {
        sprite = name;
        isShown = name.Length > 0;
    }
}

/// <summary>The colours of a team's clothes.</summary>
public readonly record struct StaffColours(SKColor Primary, SKColor Secondary, SKColor Tertiary)
{
    /// <summary>
    /// Returns a copy with the three colours replaced; the person passed in stays the same.
    /// </summary>
    public PortraitLook On(PortraitLook person) => person with
    {
        PrimaryClothesColour = Primary, SecondaryClothesColour = Secondary, TertiaryClothesColour = Tertiary
    };
}

/// <summary>A person, drawn in layers from a stored code, or a photograph.</summary>
public class UICharacterPortrait : UIElement
{
    public UICharacterPortraitBody body;
    public Image photo;

    protected override void Layout(UIBuilder ui)
    {
        ui.Add(out body).Fill();
        ui.Put("Photo", out photo).Fill().Hidden();
    }

    /// <summary>
    /// A null item becomes null data, which the other overload ignores.
    /// </summary>
    public void SetPortrait(DriverInventoryItem? driver) => SetPortrait(driver?.data);

    /// <summary>
    /// Shows a driver's portrait. If there is a photograph of him, it is used instead of the drawn face.
    /// </summary>
    public void SetPortrait(DriverBalanceData? driver)
    {
        // Without a driver, the portrait that is already shown stays.
        if (driver == null) return;
        // An empty picture name means that there is no photograph, so the face is drawn: from the
        // stored code if the driver has one, otherwise at random. A random face can differ at each
        // call.
        var hasGeneratedPortrait = driver.Img.Length == 0;
        body.SetActive(hasGeneratedPortrait);
        photo.SetActive(!hasGeneratedPortrait);
        if (!hasGeneratedPortrait)
            photo.Sprite = Content.Asset<Sprite>($"{driver.Img}.png", "cardimages");
        else if (driver.HasPortrait())
            body.SetDriverPortrait(PortraitData.Generate(driver.Portrait), IsPlayersDriver(driver));
        else
            body.SetRandomDriverPortrait();
    }

    /// <summary>
    /// Compares the ID with both drivers of the player's team. The check for an active game comes
    /// first, so that outside a game the answer is false and the player isn't accessed.
    /// </summary>
    public static bool IsPlayersDriver(DriverBalanceData driver) =>
        Game.IsActive() && Game.instance.player.team is var team
        && (team.driver1?.itemId == driver.ID || team.driver2?.itemId == driver.ID);

    public void SetPortrait(byte[] code) => SetPortrait(PortraitData.Generate(code));
    public void SetPortrait(PortraitData portrait) => body.SetDriverPortrait(portrait);
    /// <summary>
    /// Engineers are dressed in the colours of the player's team, whatever team number the code
    /// contains.
    /// </summary>
    public void SetEngineerPortrait(byte[] code) => body.SetEngineerPortrait(code);
    public void SetFanPortrait(PortraitData portrait) => body.SetFanPortrait(portrait);
    public void SetRandomFanPortrait(Person.Gender gender) => body.SetRandomFanPortrait(gender);
}

/// <summary>The portrait that is shown during a race.</summary>
public sealed class UISessionDriverPortrait : UICharacterPortrait;

/// <summary>A drawn portrait: head, hair, glasses, beard, and a racing suit or a shirt.</summary>
public class UICharacterPortraitBody : UIElement
{
    public enum BodyType { None, Chairman, Mechanic, Engineer, Driver, Media, PitCrew, Fan, Player, YoungDriver }

    public readonly UICharacterPortraitDriverBody driverBody = new();
    public readonly UICharacterPortraitStaffBody staffBody = new();
    public readonly PortraitPart head = new(), hair = new(), glasses = new(), facialHair = new();
    public Portrait picture;

    private BodyType mBodyType = BodyType.Driver;
    /// <summary>
    /// White until a team is found. Also read as an input by SetClothesColours, which keeps some of
    /// the earlier colours for certain body types.
    /// </summary>
    private StaffColours mClothesColours = new(SKColors.White, SKColors.White, SKColors.White);
    private PortraitData mHelperPortraitData = new();

    /// <summary>The colours of the player's team.</summary>
    public static StaffColours PlayersStaffColours => GetStaffColours(TeamColours.instance.yourTeam);

    /// <summary>The colours of the team with this number; null if there is no such team.</summary>
    public static StaffColours? FindStaffColours(int team) =>
        TeamColours.instance.teamColours.ElementAtOrDefault(team) is { } colours ? GetStaffColours(colours) : null;

    /// <summary>The badge of the player's team, in the colours that he chose.</summary>
    /// <param name="selection">The cosmetic items that he is trying on; null for those that he has chosen.</param>
    public static LogoLook GetPlayersLogo(Dictionary<string, string>? selection = null)
    {
        var colours = TeamColours.instance.yourTeam;
        // The fallback badge, already in the team's colours. It is returned if no game is active,
        // there is no user data or no logo is chosen; otherwise it is the base that
        // CosmeticLooks.Logo receives.
        var logoLook = TeamLogos.GetLogo("Corvane") with
        {
            Primary = colours.primaryColor, Secondary = colours.secondaryColor, Tertiary = colours.tertiaryColor
        };
        if (!Game.IsActive() || Game.instance.userDataManager is not { } userData
            || userData.GetCosmeticDataID(Career.CosmeticType.logo, selection) is not { Length: > 0 } logo)
            return logoLook;
        // If the player hasn't chosen a background, use the default one.
        return CosmeticLooks.Logo(logo,
            userData.GetCosmeticDataID(Career.CosmeticType.logobackground, selection) is { Length: > 0 } background
                ? background
                : "1", logoLook);
    }

    public static StaffColours GetStaffColours(TeamColor team) =>
        new(team.staffPrimaryColor, team.staffSecondaryColor, team.tertiaryColor);

    protected override void Layout(UIBuilder ui) => ui.Put("Portrait", out picture).Fill();

    /// <summary>
    /// For any driver but the player's, the colours come from the team number in the portrait.
    /// </summary>
    public void SetDriverPortrait(PortraitData portrait, bool isPlayersDriver = false) =>
        Set(BodyType.Driver, portrait, isPlayersDriver);

    public void SetEngineerPortrait(byte[] code) => Set(BodyType.Engineer, PortraitData.Generate(code), true);
    public void SetFanPortrait(PortraitData portrait) => Set(BodyType.Fan, portrait, false);

    /// <summary>
    /// The generated portrait also supplies the team number that decides the colours of the fan's
    /// clothes.
    /// </summary>
    public void SetRandomFanPortrait(Person.Gender gender)
    {
        var portrait = new PortraitData();
        portrait.RandomizeFanPortrait(gender);
        SetFanPortrait(portrait);
    }

    public void SetRandomDriverPortrait()
    {
        var portrait = new PortraitData();
        portrait.RandomizePortrait();
        SetDriverPortrait(portrait);
    }

    /// <summary>
    /// The type and the portrait must be stored first, because SetPortrait and SetClothesColours
    /// read them from the fields.
    /// </summary>
    public void Set(BodyType type, PortraitData portrait, bool hasPlayersColours)
    {
        mBodyType = type;
        mHelperPortraitData = portrait;
        SetPortrait(hasPlayersColours);
    }

    /// <summary>
    /// Rebuilds the picture from the stored person, so it can be called again to change just the
    /// choice of colours.
    /// </summary>
    public void SetPortrait(bool shouldUsePlayersColours)
    {
        var person = mHelperPortraitData;
        // A team number outside the list gives null, and the colours of the previous portrait
        // stay.
        if ((shouldUsePlayersColours
                ? PlayersStaffColours
                : FindStaffColours(person.GetFeature(PortraitData.PortraitCodeIndex.TeamColour))) is { } colours)
            SetClothesColours(colours);
        // A part that the person lacks gets an empty name, which also hides what the previous
        // person had there.
        head.Set(person.head?.GetTexture() ?? "");
        hair.Set(person.hair?.GetTexture() ?? "");
        facialHair.Set(person.facialHair?.GetTexture() ?? "");
        glasses.Set(person.glasses?.GetTexture() ?? "");
        var look = PortraitLookCodec.Decode(person);
        var hasRacingSuit = mBodyType is BodyType.Driver or BodyType.YoungDriver;
        // Both bodies are switched, since either may still be shown from the previous person. This
        // must come before Setup, which hides the headset and sponsors of some staff again;
        // afterwards Enable(true) would bring them back.
        driverBody.Enable(hasRacingSuit);
        staffBody.Enable(!hasRacingSuit);
        if (hasRacingSuit)
            driverBody.Setup(look.Female, look.BodyDetail == 1, mClothesColours);
        else
            staffBody.Setup(mBodyType, look.Female, mClothesColours);
        // Built last, because it reads the headset and sponsor flags that were set above. For a
        // driver both are false, since the staff body was switched off.
        picture.Look = mClothesColours.On(look with
        {
            Staff = !hasRacingSuit, HasHeadset = staffBody.headSet.isShown,
            HasSponsorsOnShirt = staffBody.sponsorSprite.isShown
        });
    }

    /// <summary>
    /// Depends on mBodyType. Media and fans wear the primary colour throughout. The chairman has
    /// primary and secondary swapped and keeps the earlier tertiary colour. A young driver keeps
    /// all earlier colours, so a team has no effect on him.
    /// </summary>
    private void SetClothesColours(StaffColours team) => mClothesColours = mBodyType switch
    {
        BodyType.Media or BodyType.Fan => new(team.Primary, team.Primary, team.Primary),
        BodyType.Chairman => new(team.Secondary, team.Primary, mClothesColours.Tertiary),
        BodyType.YoungDriver => mClothesColours,
        _ => team,
    };
}

/// <summary>Converts between a stored portrait and the numbers of its parts.</summary>
public static class PortraitLookCodec
{
    /// <summary>
    /// Numbers are taken from the parts that PortraitData finds for the code, not from the bytes
    /// directly. The hair colour is limited to 1 to 6, so a stored 0 becomes 1.
    /// </summary>
    public static PortraitLook Decode(byte[] code) => Decode(PortraitData.Generate(code));

    /// <summary>
    /// Converts a stored portrait to the numbers of its parts. A part that
    /// isn't in the database is replaced by the first one of its kind.
    /// </summary>
    public static PortraitLook Decode(PortraitData person) => new()
    {
        Female = person.GetFeature(PortraitData.PortraitCodeIndex.Gender) != 0,
        Head = person.head?.GetCollection() ?? 1,
        SkinTone = person.head?.GetColor() ?? 1,
        Age = person.head?.GetLevel() ?? 0,
        Hair = person.hair?.GetSubIndex() ?? 0,
        HairColour = Math.Clamp((int)person.GetFeature(PortraitData.PortraitCodeIndex.HairColour), 1, 6),
        Beard = person.facialHair?.GetSubIndex() ?? 0,
        Glasses = person.glasses?.GetSubIndex() ?? 0,
        BodyDetail = person.GetFeature(PortraitData.PortraitCodeIndex.BodyDetail),
    };

    /// <summary>Converts a portrait to its stored form.</summary>
    public static byte[] Encode(in PortraitLook look, int team = 0) =>
    [
        (byte)(look.Female ? 1 : 0),
        (byte)(look.Head == 4 ? 46 + look.SkinTone : 3 * (look.Head - 1) + look.SkinTone),
        (byte)(look.Hair + (look.Female ? 9 : 10)),
        (byte)(21 + look.Beard),
        (byte)(look.Glasses == 7 ? 46 : 30 + look.Glasses),
        (byte)Math.Max(1, look.HairColour),
        (byte)look.BodyDetail,
        (byte)team,
        (byte)look.Age,
    ];
}

/// <summary>The racing suit of drivers.</summary>
public sealed class UICharacterPortraitDriverBody
{
    public readonly PortraitPart bodyBase = new(),
        bodyDetail1 = new(),
        bodyDetail2 = new(),
        bodyDetail3 = new(),
        bodyLogo = new(),
        bodyOverlay = new(),
        neckBraces = new();

    /// <summary>
    /// The parts that Enable switches. A new part has to be added here too, or it would stay
    /// visible when the suit is hidden.
    /// </summary>
    private PortraitPart[] All => [bodyBase, bodyDetail1, bodyDetail2, bodyDetail3, bodyLogo, bodyOverlay, neckBraces];

    public void Enable(bool on)
    {
        foreach (var layer in All) layer.isShown = on;
    }

    /// <summary>
    /// Shows all parts as well, since none of the names is empty. To hide the suit, call
    /// Enable(false) afterwards.
    /// </summary>
    public void Setup(bool isFemale, bool isSuitDesignV1, StaffColours colours)
    {
        var bodySpritePrefix = $"Body-{(isFemale ? "Female" : "Male")}DriverBody_";
        // The base and the overlay are shared by both designs, while the details and sponsors
        // differ: a woman in the first design gets "Body-FemaleDriverBody_V1A", a man in the
        // second "Body-MaleDriverBody_V2A".
        var suitSpritePrefix = bodySpritePrefix + (isSuitDesignV1 ? "V1" : "V2");
        bodyBase.Set(bodySpritePrefix + "Base");
        bodyDetail1.Set(suitSpritePrefix + "A");
        bodyDetail2.Set(suitSpritePrefix + "B");
        bodyDetail3.Set(suitSpritePrefix + "C");
        bodyLogo.Set(suitSpritePrefix + "Sponsors");
        bodyOverlay.Set(bodySpritePrefix + "Overlay");
        neckBraces.Set(isFemale ? "NeckBraceFemaleBase" : "NeckBraceMaleBase");
        // The three details carry the team's colours. The other parts aren't tinted here and keep
        // the white they start with.
        bodyDetail1.color = colours.Primary;
        bodyDetail2.color = colours.Secondary;
        bodyDetail3.color = colours.Tertiary;
    }
}

/// <summary>
/// The body of a person who isn't a driver: a shirt and, for people who speak to the cars, a headset.
/// </summary>
public sealed class UICharacterPortraitStaffBody
{
    public readonly PortraitPart bodyTop = new(),
        bodyDetail1 = new(),
        bodyDetail2 = new(),
        bodyOverlay = new(),
        headSet = new(),
        sponsorSprite = new();

    public void Enable(bool on)
    {
        // Also switches on the headset and sponsors, whatever the body type. Setup corrects them,
        // so it has to follow.
        foreach (var layer in new[] { bodyTop, bodyDetail1, bodyDetail2, bodyOverlay, headSet, sponsorSprite })
            layer.isShown = on;
    }

    public void Setup(UICharacterPortraitBody.BodyType type, bool isFemale, StaffColours colours)
    {
        // Ends before "Body" because the headset's name lacks that word: for a man, the shirt is
        // "...MaleStaffBody_BaseTop" and the headset "...MaleStaff_Headset".
        var bodySpritePrefix = $"CharactersStaffBody-Body-{(isFemale ? "Female" : "Male")}Staff";
        bodyTop.Set(bodySpritePrefix + "Body_BaseTop");
        bodyDetail1.Set(bodySpritePrefix + "Body_V1A");
        bodyDetail2.Set(bodySpritePrefix + "Body_V1B");
        bodyOverlay.Set(bodySpritePrefix + "Body_Overlay");
        headSet.Set(bodySpritePrefix + "_Headset");
        sponsorSprite.Set(bodySpritePrefix + "Body_Sponsors");
        // Unlike the racing suit, the shirt has its base tinted too, so the colours start one
        // layer lower: primary on the base, secondary and tertiary on the details.
        bodyTop.color = colours.Primary;
        bodyDetail1.color = colours.Secondary;
        bodyDetail2.color = colours.Tertiary;
        // Must come after the Set calls, which show both parts because their names aren't empty.
        // Mechanics and engineers get a headset and sponsors, the player a headset without
        // sponsors, and other types neither.
        headSet.isShown = type is UICharacterPortraitBody.BodyType.Mechanic or UICharacterPortraitBody.BodyType.Engineer
            or UICharacterPortraitBody.BodyType.Player;
        sponsorSprite.isShown =
            type is UICharacterPortraitBody.BodyType.Mechanic or UICharacterPortraitBody.BodyType.Engineer;
    }
}
