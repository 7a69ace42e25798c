/*
 * Lays out portraits, flags and names in grids to be judged by eye. Each Open method makes a fresh
 * page with its own canvas and ground, then fills it cell by cell; people and drivers share Show
 * for their cells, while flags are placed directly. Positions are fixed and nothing scrolls, so
 * more entries simply run further down.
 */
using Career;
using Engine;
using SkiaSharp;

/// <summary>
/// Invented people with face, flag and name, and all flags: a look tells whether they differ and fit. Shown by
/// <c>--shot people</c>, <c>--shot drivers</c> and <c>--shot flags</c>.
/// </summary>
public static class PeoplePage
{
    private const int Columns = 12, Rows = 5;

    public static void OpenPeople()
    {
        var page = Page();
        for (var i = 0; i < Columns * Rows; i++)
        {
            var person = new EngineerCreationData().RollData();
            Show(page, i, Columns, 97, person.PortraitData, Country(person.Nationality), person.FirstName, $"{person.LastName}, {person.Age}");
        }
    }

    /// <summary>
    /// Here the nationality is an ID to look up in the database, whereas the cards in OpenDrivers
    /// hold an index into Countries.
    /// </summary>
    private static string Country(int nationality) =>
        Services.Current.Database.nationalitiesDatabase.GetNationalityByID(nationality)!.GetName().ToString();

    /// <summary>Everybody who can be signed.</summary>
    public static void OpenDrivers()
    {
        var page = Page();
        var drivers = new Career.CareerContent().Cards.Drivers;
        for (var i = 0; i < drivers.Count; i++)
            Show(page, i, 19, 61, drivers[i].Portrait, Countries.ByIndex(drivers[i].Nationality), drivers[i].FirstName, drivers[i].LastName);
    }

    private static void Show(Node page, int index, int columns, float size, byte[] code, string country, string first, string last)
    {
        var box = new Node("Person", page);
        // Integer division gives the row and the remainder the column. With 12 columns and size
        // 97, index 13 is column 1, row 1: x = 14 + 102 = 116, y = 12 + 138 = 150. Boxes are size
        // + 36 high, which leaves a gap of 5 both ways.
        box.Rect.TopLeft(14 + index % columns * (size + 5), 12 + index / columns * (size + 41), size, size + 36);
        box.Add<Image>().Color = Theme.Ink4;

        var face = new Node("Face", box).Add<Portrait>();
        face.Node.Rect.TopLeft(0, 0, size, size);
        // All faces get the same three colours, so any difference between them comes from the
        // portrait code.
        face.Look = PortraitCode.Read(code) with
        {
            Primary = new SKColor(0x13, 0x8A, 0x84), Secondary = new SKColor(0xF2, 0xED, 0xE2), Tertiary = new SKColor(0xFF, 0x7A, 0x33),
        };

        var flag = new Node("Flag", box).Add<FlagSign>();
        flag.Node.Rect.TopLeft(4, 4, 21, 15);
        flag.Country = country;

        Write(box, 4, size - 1, size - 6, first, Theme.Bone2);
        Write(box, 4, size + 15, size - 6, last, Theme.Bone);
    }

    public static void OpenFlags()
    {
        var page = Page();
        var nationalities = Services.Current.Database.nationalitiesDatabase;
        for (var i = 0; i < NationalitiesDatabase.NumEntries; i++)
        {
            var entry = nationalities.GetNationalityByIndex(i)!;
            // The row, i / 14, must stay an integer division before it is multiplied: i = 15 gives
            // x = 102 and y = 56.5.
            float x = 12 + i % 14 * 90, y = 10 + i / 14 * 46.5f;
            var flag = new Node("Flag", page).Add<FlagSign>();
            flag.Node.Rect.TopLeft(x, y, 36, 25);
            // The flag is chosen by the entry's name, while the text below it is the localised
            // one.
            flag.Country = entry.GetName().ToString();
            Write(page, x, y + 26, 86, Localisation.Localise(entry.GetLocalisationID()), Theme.Bone2);
        }
    }

    private static Node Page()
    {
        var page = new Node("Page");
        page.Add<Canvas>().SortingOrder = 100;
        var ground = new Node("Ground", page).Add<Image>();
        ground.Node.Rect.Fill();
        ground.Color = Theme.Ink2;
        return page;
    }

    private static void Write(Node parent, float x, float y, float width, string text, SKColor colour)
    {
        var label = new Node("Text", parent).Add<Label>();
        label.Node.Rect.TopLeft(x, y, width, 16);
        label.Style = Cut.Small with { Size = 12 };
        label.Color = colour;
        label.Plain = true;
        label.Text = text;
    }
}
