/// <summary>
/// All parts of which portraits are made, such as heads and hair. A person's portrait
/// is saved as the group number of each part. Several parts can have the same number;
/// the first one that also fits the person's gender, age and hair colour is drawn.
/// </summary>
public sealed class PortraitsDatabase
{
    /// <summary>
    /// Hair and facial hair styles get one entry for each colour from 1 to this number. Parts
    /// without a colour have 0.
    /// </summary>
    private const int Colours = 6;

    /// <summary>
    /// Built once and shared by all instances. The order matters, because GetDatabaseEntry works by
    /// position and the first fitting part is drawn. Group numbers are saved with people, so they
    /// must stay as they are. Within a gender, each number belongs to one type of part: 1 to 9 and
    /// 47 to 49 are heads, 10 to 20 hair, 21 to 29 facial hair, 30 to 36 and 46 glasses.
    /// </summary>
    private static readonly PortraitsDBEntry[] mDatabaseEntries =
        [.. CreateHeadEntries(), .. Hair(), .. FacialHair(), .. Glasses()];

    public static int NumEntries => mDatabaseEntries.Length;

    public PortraitsDBEntry GetDatabaseEntry(int inIndex) => mDatabaseEntries[inIndex];

    private static string Key(int number) => $"KRD_Frontend_{number}";

    private static IEnumerable<PortraitsDBEntry> CreateHeadEntries()
    {
        foreach (var gender in new[] { Person.Gender.Male, Person.Gender.Female })
            for (byte design = 1; design <= 4; design++)
            for (byte tone = 1; tone <= 3; tone++)
            {
                // The first three designs fill the numbers 1 to 9, three skin tones each: design 2
                // with tone 3 gives 3 * 1 + 3 = 6. The numbers from 10 to 46 belong to other
                // parts, so design 4 continues at 47 to 49.
                var group = (byte)(design == 4 ? 46 + tone : 3 * (design - 1) + tone);
                // For one of the women's heads, the age groups are in a different order.
                int[] ageGroups = gender == Person.Gender.Female && group == 1 ? [1, 0, 2] : [0, 1, 2];
                // The three ages of a head share one group number and differ in their level.
                // Levels start at 0 but texture names at 1, so level 2 uses a texture ending in
                // Age3.
                foreach (var ageGroup in ageGroups)
                    yield return new(group, 0, design, ageGroup, $"Head V{design}", 0, tone,
                        PortraitManager.FeatureType.Head, gender,
                        $"Heads-{gender}HeadV{design}_Tone{tone}_Age{ageGroup + 1}", Key(10007702 + design));
            }
    }

    private static IEnumerable<PortraitsDBEntry> Hair()
    {
        // The number of keys decides how many styles there are. These ten take the numbers 11 to
        // 20; an eleventh would get 21, which already means no facial hair.
        int[] maleHairNameKeys =
            [10007683, 10007684, 10007685, 10007687, 10007681, 10007688, 10007669, 10007689, 10007690, 10007673];
        int[] femaleHairNameKeys =
        [
            10007687, 10007700, 10007667, 10007668, 10007670, 10007671, 10007702, 10007672, 10007701, 10007686, 10007669
        ];

        // Number 10 is baldness for men but the first hair style for women, so a group number
        // means nothing without the gender.
        yield return new(10, 0, 0, 0, "No Hair", 0, 0, PortraitManager.FeatureType.Hair, Person.Gender.Male, "",
            Key(10007682));
        foreach (var entry in CreateFeatureEntries(11, "Hair Style", PortraitManager.FeatureType.Hair,
            Person.Gender.Male, "Hair-MaleHair", maleHairNameKeys))
            yield return entry;
        foreach (var entry in CreateFeatureEntries(10, "Hair Style", PortraitManager.FeatureType.Hair,
            Person.Gender.Female, "Hair-FemaleHair", femaleHairNameKeys))
            yield return entry;
    }

    private static IEnumerable<PortraitsDBEntry> FacialHair()
    {
        // Eight styles take the numbers 22 to 29. A ninth would get 30, which stands for no
        // glasses.
        int[] styles = [10007676, 10007674, 10007675, 10007677, 10007678, 10007697, 10007679, 10007680];

        static PortraitsDBEntry None(Person.Gender gender) =>
            new(21, 0, 0, 0, "No Facial Hair", 0, 0, PortraitManager.FeatureType.FacialHair, gender, "", Key(10007696));

        yield return None(Person.Gender.Male);
        foreach (var entry in CreateFeatureEntries(22, "Facial Hair", PortraitManager.FeatureType.FacialHair,
            Person.Gender.Male, "FacialHair-FacialHair", styles))
            yield return entry;
        // Women get only this entry, so that number 21 can be found for both genders.
        yield return None(Person.Gender.Female);
    }

    /// <summary>
    /// Yields all colours of a style before the next style, under one group number. With a first
    /// number of 11, style 3 in colour 2 gets group 13, the third key and a texture name ending in
    /// V3_Colour2.
    /// </summary>
    private static IEnumerable<PortraitsDBEntry> CreateFeatureEntries(
        byte firstStyleID, string name, PortraitManager.FeatureType type, Person.Gender gender, string texture,
        int[] keys)
    {
        for (byte style = 1; style <= keys.Length; style++)
        for (byte colour = 1; colour <= Colours; colour++)
            yield return new((byte)(firstStyleID + style - 1), 0, 0, 0, $"{name} {style}", style, colour, type, gender,
                $"{texture}V{style}_Colour{colour}", Key(keys[style - 1]));
    }

    private static IEnumerable<PortraitsDBEntry> Glasses()
    {
        // Indexed by style: 0 is no glasses, 1 to 3 are glasses and 4 to 6 sunglasses, whose
        // textures are numbered from 1 again, so style 5 uses SunGlassesV2.
        int[] keys = [10002481, 10007699, 10007691, 10007692, 10007694, 10007695, 10007698];
        Person.Gender[] genders = [Person.Gender.Male, Person.Gender.Female];

        foreach (var gender in genders)
            for (byte style = 0; style <= 6; style++)
            {
                var texture = style switch
                {
                    0 => "", <= 3 => $"Glasses-{gender}GlassesV{style}",
                    _ => $"Glasses-{gender}SunGlassesV{style - 3}"
                };
                yield return new((byte)(30 + style), 0, 0, 0, style == 0 ? "No Glasses" : $"Glasses {style}", style, 0,
                    PortraitManager.FeatureType.Glasses, gender, texture, Key(keys[style]));
            }
        // A loop of its own keeps these entries behind all others, so the positions before them
        // don't depend on them. They have the number 46, since 37 doesn't follow on from style 6
        // here.
        foreach (var gender in genders)
            yield return new(46, 0, 0, 0, "Gold Glasses", 7, 0, PortraitManager.FeatureType.Glasses, gender,
                $"Glasses-{gender}GoldGlassesV1", Key(10007693));
    }

    public sealed class PortraitsDBEntry(
        byte groupID,
        byte parent,
        byte headShapeOrZero,
        int level,
        string name,
        byte styleNumber,
        byte color,
        PortraitManager.FeatureType type,
        Person.Gender gender,
        string texture,
        string localisedString)
        : IEqualityComparer<PortraitsDBEntry>
    {
        public byte GetGroupID() => groupID;
        public byte GetParent() => parent;
        public byte GetCollection() => headShapeOrZero;

        /// <summary>The age group of a head; 0 for all other parts.</summary>
        public int GetLevel() => level;

        public string GetName() => name;
        public byte GetSubIndex() => styleNumber;
        public byte GetColor() => color;
        /// <summary>
        /// Hides the method of the same name that every object has. Called through a variable of
        /// type object, GetType still returns the .NET type.
        /// </summary>
        public new PortraitManager.FeatureType GetType() => type;
        public Person.Gender GetGender() => gender;
        public string GetTexture() => texture;
        public string GetLocalisedString() => localisedString;

        /// <summary>
        /// False for the entries that stand for no hair, no facial hair or no glasses, whose
        /// texture name is empty. GetAtlasSprite doesn't check this itself.
        /// </summary>
        public bool IsSpriteActive => texture.Length > 0;
        public AtlasManager.Atlas GetAtlas() => AtlasManager.Atlas.CharactersDriversBody;
        public Sprite? GetAtlasSprite() => new AtlasManager().GetSprite(GetAtlas(), texture);

        /// <summary>
        /// Colour isn't compared, so all six colours of a hair style match and the caller must
        /// check GetColor too. For parts other than heads the level must be 0, whatever the
        /// person's age. Group 0 matches nothing.
        /// </summary>
        public bool Equals(byte inGroupID, Person.Gender inGender, int inLevel) =>
            inGroupID != 0 && groupID == inGroupID && level == inLevel && gender == inGender;

        public bool BelongsToGroupID(byte inParentGroupID, Person.Gender inGender, int inLevel) =>
            inParentGroupID != 0 && parent == inParentGroupID && level == inLevel && gender == inGender;

        /// <summary>
        /// Compares by identity, as does the hash code below: two entries with the same values
        /// count as different.
        /// </summary>
        public bool Equals(PortraitsDBEntry? x, PortraitsDBEntry? y) => ReferenceEquals(x, y);
        public int GetHashCode(PortraitsDBEntry x) => System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(x);
    }
}
