/*
 * Draws pages of people and flags for a check by eye. Invented engineers and the drivers from the
 * game content go through one shared method, which works out the place in the grid from an index
 * and builds a tile with a face, a flag and two lines of text. The two pages differ in the number
 * of columns and the tile size they pass. The flag page walks the nationalities database itself
 * and shares only the small text label with the others. Countries reach the flag graphic by name,
 * so the nationality numbers are turned into names first.
 */
using Career;
using SkiaSharp;

public static partial class ComponentGallery
{
    /// <summary>
    /// Shows invented people with their faces, flags and names, to check that the faces differ and the names fit.
    /// </summary>
    private static void LayoutPersonSamples(UIBuilder ui)
    {
        // Makes 60 people. With tiles of 97 the last column ends at 14 + 11 * 102 + 97 = 1233 and
        // the last row at 12 + 4 * 138 + 133 = 697, so more columns or rows need smaller tiles.
        const int columnCount = 12, rows = 5;
        for (var i = 0; i < columnCount * rows; i++)
        {
            var person = new EngineerCreationData().RollData();
            Show(ui.Node, i, columnCount, 97, person.PortraitData, Country(person.Nationality), person.FirstName,
                $"{person.LastName}, {person.Age}");
        }
    }

    /// <summary>
    /// The number has to exist in the database: the result is used without a null check, so an
    /// unknown one would throw.
    /// </summary>
    private static string Country(int nationality) =>
        Services.Current.PeopleGenerationData.nationalitiesDatabase.GetNationalityByID(nationality)!.GetName()
            .ToString();

    /// <summary>Shows all drivers that a team can sign.</summary>
    private static void LayoutDriverSamples(UIBuilder ui)
    {
        var drivers = new GameContent().Cards.Drivers;
        for (var i = 0; i < drivers.Count; i++)
            Show(ui.Node, i, 19, 61, drivers[i].Portrait, CountryList.GetName(drivers[i].Nationality),
                drivers[i].FirstName, drivers[i].LastName);
    }

    private static void Show(Node page, int index, int columnCount, float size, byte[] code, string country,
        string first, string last)
    {
        var personNode = new Node("Person", page);
        // The division is between whole numbers and gives the row. Index 13 with 12 columns and a
        // size of 97 is column 1, row 1, placed at 116, 150. A tile is 36 higher than its face and
        // rows are 41 further apart than the face is high, which leaves a gap of 5.
        personNode.Rect.PlaceTopLeft(14 + index % columnCount * (size + 5), 12 + index / columnCount * (size + 41),
            size, size + 36);
        personNode.Add<Image>().Color = Theme.NeutralBackgroundColour;

        var face = new Node("Face", personNode).Add<Portrait>();
        face.Node.Rect.PlaceTopLeft(0, 0, size, size);
        // The decoded look is copied with fixed clothes colours, so that people differ by their
        // faces and not by their clothes.
        face.Look = PortraitLookCodec.Decode(code) with
        {
            PrimaryClothesColour = new SKColor(0x13, 0x8A, 0x84),
            SecondaryClothesColour = new SKColor(0xF2, 0xED, 0xE2),
            TertiaryClothesColour = new SKColor(0xFF, 0x7A, 0x33),
        };

        var flag = new Node("Flag", personNode).Add<CountryFlagGraphic>();
        flag.Node.Rect.PlaceTopLeft(4, 4, 21, 15);
        flag.Country = country;

        // The two lines are 16 high and follow each other directly. For a size of 97 they cover 96
        // to 112 and 112 to 128, inside a tile of 133.
        AddLabel(personNode, 4, size - 1, size - 6, first, Theme.SoftTextColour);
        AddLabel(personNode, 4, size + 15, size - 6, last, Theme.Bone);
    }

    private static void LayoutFlagSamples(UIBuilder ui)
    {
        var nationalities = Services.Current.PeopleGenerationData.nationalitiesDatabase;
        for (var i = 0; i < NationalitiesDatabase.NumEntries; i++)
        {
            // Goes by position in the database, from 0 to NumEntries - 1, whereas Country looks an
            // entry up by its ID. The two numbers are not interchangeable.
            var entry = nationalities.GetNationalityByIndex(i)!;
            // Fourteen flags fill a row. The row number is a whole number before it is multiplied:
            // entry 15 is column 1, row 1, at 102, 56.5.
            float x = 12 + i % 14 * 90, y = 10 + i / 14 * 46.5f;
            var flag = new Node("Flag", ui.Node).Add<CountryFlagGraphic>();
            flag.Node.Rect.PlaceTopLeft(x, y, 36, 25);
            flag.Country = entry.GetName().ToString();
            AddLabel(ui.Node, x, y + 26, 86, Localisation.Localise(entry.GetLocalisationID(), new Person()),
                Theme.SoftTextColour);
        }
    }

    private static void AddLabel(Node parent, float x, float y, float width, string text, SKColor colour)
    {
        var label = new Node("Text", parent).Add<Label>();
        label.Node.Rect.PlaceTopLeft(x, y, width, 16);
        label.Style = TextStyles.Small with { Size = 12 };
        label.Color = colour;
        label.IsPlainText = true;
        label.Text = text;
    }
}
