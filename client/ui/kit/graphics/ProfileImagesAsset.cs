/*
 * Builds square portraits from a fixed table of looks and colours, and finds them again by name.
 * Creating an instance walks through PicturedPeople, passes each row to CreateProfilePicture and
 * stores the sprite beside a name made from the row's index. GetImageIndex searches those stored
 * names, so the order of the table decides both name and index.
 */
using SkiaSharp;

/// <summary>Profile pictures for computer teams, which look like selfies at the track.</summary>
public sealed class ProfileImagesAsset
{
    /// <summary>
    /// The twelve rows give Avatar_0 to Avatar_11. The static table is filled before this instance
    /// field reads it; a static field would have to stand below the table.
    /// </summary>
    public readonly (string Name, Sprite Picture)[] FBProfileImages =
        [.. PicturedPeople.Select((person, i) => ($"Avatar_{i}", CreateProfilePicture(person.Look, person.Light)))];

    /// <summary>The index of the picture with this name; -1 if there is none.</summary>
    public int GetImageIndex(string name) => Array.FindIndex(FBProfileImages, picture => picture.Name == name);

    /// <summary>
    /// Light is two hex colours with one space between them: the top and the bottom of the
    /// background. Inserting a row renames the pictures after it.
    /// </summary>
    private static readonly (PortraitLook Look, string Light)[] PicturedPeople =
    [
        (new() { Staff = true, Female = true, Head = 2, SkinTone = 1, Hair = 4, HairColour = 4 }, "F2B46B C4524A"),
        (new() { Staff = true, Head = 1, SkinTone = 2, Hair = 2, HairColour = 2, Beard = 2 }, "8FC7E8 3F6FA8"),
        (new() { Staff = true, Head = 3, SkinTone = 3, Hair = 4, HairColour = 1, Glasses = 1 }, "F6D58A D98A3E"),
        (new() { Staff = true, Female = true, Head = 3, SkinTone = 3, Hair = 5, HairColour = 1 }, "9ED8B4 2F7F72"),
        (new() { Staff = true, Head = 2, SkinTone = 1, Hair = 6, HairColour = 6, Beard = 4, Age = 2 }, "C9D3E0 6B7C96"),
        (new() { Staff = true, Female = true, Head = 1, SkinTone = 2, Hair = 2, HairColour = 2, Glasses = 2 },
            "F0A7B0 8E4B8A"),
        (new() { Staff = true, Head = 4, SkinTone = 2, Hair = 1, HairColour = 1, Age = 1 }, "A8E0DA 2E6E8C"),
        (new() { Staff = true, Female = true, Head = 4, SkinTone = 1, Hair = 3, HairColour = 5 }, "FFD9A0 E0703A"),
        (new() { Staff = true, Head = 1, SkinTone = 3, Hair = 5, HairColour = 1, Beard = 3 }, "BFE08A 4E8A3E"),
        (new() { Staff = true, Head = 3, SkinTone = 1, Hair = 3, HairColour = 4 }, "B9B4F2 5A4FA8"),
        (new() { Staff = true, Female = true, Head = 2, SkinTone = 2, Hair = 1, HairColour = 1, Age = 1 },
            "F7E3B0 B98A4A"),
        (new() { Staff = true, Head = 4, SkinTone = 1, Hair = 4, HairColour = 5, Glasses = 3, Age = 1 },
            "E8B0A0 A03E4E"),
    ];

    private static DrawnSprite CreateProfilePicture(PortraitLook look, string light)
    {
        var colours = light.Split(' ').Select(Theme.FromHex).ToArray();
        // The clothes reuse the background's two colours, so person and scene match.
        look = look with
        {
            PrimaryClothesColour = Theme.Bone, SecondaryClothesColour = colours[1],
            TertiaryClothesColour = colours[0]
        };
        return new(128, 128, (canvas, box, _) =>
            {
                // The rounded clip must be set before anything is drawn, and Restore removes it
                // again for whatever uses the canvas next.
                canvas.Save();
                using (var roundedBox = new SKRoundRect(box, Theme.CornerRadius))
                    canvas.ClipRoundRect(roundedBox, antialias: true);
                using var skyPaint = new SKPaint { Shader = ShapeUtility.Down(box, colours[0], colours[1]) };
                canvas.DrawRect(box, skyPaint);
                PortraitArt.DrawHead(canvas, look, box);
                canvas.Restore();
            })
            { Name = "FacebookSprite" };
    }
}
