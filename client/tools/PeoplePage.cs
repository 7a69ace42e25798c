/*
 * Draws two contact pages on a canvas of their own: a grid of freshly invented people, and the
 * flag of each entry in the nationalities database. Both start from Page, which makes the root
 * node with its background, and place their texts through Write. Names, flags and faces come from
 * the running game's services, so a game has to be set up before either is opened. Positions are
 * fixed numbers and don't adapt to the size of the picture.
 */
using Engine;
using SkiaSharp;

/// <summary>
/// Invented people with face, flag and name, and all flags: a look tells whether they differ and fit. Shown by
/// <c>--shot people</c> and <c>--shot flags</c>.
/// </summary>
public static class PeoplePage
{
    /// <summary>
    /// 60 people; the last box ends at 1266 by 709, so the grid just fits into 1280x720. More
    /// columns or rows need smaller steps below.
    /// </summary>
    private const int Columns = 12, Rows = 5;

    public static void OpenPeople()
    {
        var page = Page();
        var databases = Services.Current.Database;
        for (var i = 0; i < Columns * Rows; i++)
        {
            var person = NewPeople.Invent();
            var box = new Node("Person", page);
            // The remainder gives the column and the quotient the row: person 13 is in column 1 of
            // row 1, at 119, 153. Steps of 105 and 141 leave 8 between the boxes.
            box.Rect.TopLeft(14 + i % Columns * 105, 12 + i / Columns * 141, 97, 133);
            var ground = box.Add<Image>();
            ground.Color = Theme.Ink4;

            var face = new Node("Face", box).Add<Portrait>();
            face.Node.Rect.TopLeft(0, 0, 97, 97);
            // The same three colours for everybody, so that faces differ only by what the portrait
            // code itself says.
            face.Look = PortraitCode.Read(person.PortraitData) with
            {
                Primary = new SKColor(0x13, 0x8A, 0x84), Secondary = new SKColor(0xF2, 0xED, 0xE2), Tertiary = new SKColor(0xFF, 0x7A, 0x33),
            };

            var flag = new Node("Flag", box).Add<FlagSign>();
            flag.Node.Rect.TopLeft(4, 4, 21, 15);
            // The person holds an ID, but the sign wants the name of the country.
            flag.Country = databases.nationalitiesDatabase.GetNationalityByID(person.Nationality)!.GetName().ToString();

            Write(box, 6, 96, 88, $"{person.FirstName}", Theme.Bone2);
            Write(box, 6, 112, 88, $"{person.LastName}, {person.Age}", Theme.Bone);
        }
    }

    public static void OpenFlags()
    {
        var page = Page();
        var nationalities = Services.Current.Database.nationalitiesDatabase;
        for (var i = 0; i < NationalitiesDatabase.NumEntries; i++)
        {
            var entry = nationalities.GetNationalityByIndex(i)!;
            // 14 flags to a row: flag 15 is the second of the second row, at 102, 56.5.
            float x = 12 + i % 14 * 90, y = 10 + i / 14 * 46.5f;
            var flag = new Node("Flag", page).Add<FlagSign>();
            flag.Node.Rect.TopLeft(x, y, 36, 25);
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
