/*
 * Chooses the bytes of a portrait at random within rules for country, age and gender, and finds
 * the database entries that such bytes stand for. The methods for hair, beards and glasses fill
 * mLookupList with the permitted entries, then pick a group ID from it and empty it.
 * PopulatePortraitData goes the other way, from the stored group IDs to entries, and
 * ValidatePortraitData fills the gaps. The other queries filter the whole portrait database,
 * either for the first match or into a list that the caller supplies. The scratch lists and the
 * last choices are shared, so generating calls must not overlap.
 */
using Entry = PortraitsDatabase.PortraitsDBEntry;

/// <summary>
/// Generates portraits that suit a person's country, age and gender. Also finds the
/// head, hair, beard and glasses that make up a stored portrait.
/// </summary>
public sealed class PortraitManager(ReferenceDatabases databases)
{
    public enum FeatureType { Head, Hair, FacialHair, Glasses, Count }

    /// <summary>
    /// The numeric values matter: they are stored in the portrait's Age byte and serve as the level
    /// when the head is looked up.
    /// </summary>
    public enum AgeGroup { Young, Medium, Old }

    /// <summary>
    /// Stands for no previous choice in the fields below, and is also returned if the list has no
    /// entry with sub-index 0.
    /// </summary>
    private const byte None = 255;

    /// <summary>
    /// Sub-indices to leave out, not to choose from. Style 7 is in both lists, so it is never drawn
    /// for a man.
    /// </summary>
    private static readonly byte[] NeverFacialHair = [7], UncommonFacialHair = [1, 4, 6, 7, 8];
    /// <summary>
    /// These are also lists of what to leave out. Of the styles 1 to 7, ignoring Glasses leaves 4,
    /// 5 and 6, ignoring Sunglasses leaves 1, 2 and 3, and StaffGlassesToIgnore leaves 1 and 2.
    /// Sub-index 0 is in none of them, so it stays available.
    /// </summary>
    private static readonly byte[] Glasses =
            [1, 2, 3, 7],
        Sunglasses = [4, 5, 6, 7],
        StaffGlassesToIgnore = [3, 4, 5, 6, 7];

    /// <summary>
    /// The candidates for the current choice. It must be filled right before one of the two
    /// choosing methods, which empty it again.
    /// </summary>
    private readonly List<Entry> mLookupList = [];
    /// <summary>
    /// Holds hair colours to choose from in GenerateHairColor, but hair styles to leave out in
    /// GenerateHairStyle. Both clear it first.
    /// </summary>
    private readonly List<byte> mScratchPad = [];

    // The hair styles, beards and glasses that were chosen last. They are avoided,
    // so that people who are generated one after another don't look alike.
    private byte mLastBeard = None,
        mLastGlassesMale = None,
        mLastGlassesFemale = None,
        mLastHairMale = None,
        mLastHairFemale = None;

    /// <summary>
    /// The limits belong to the younger group: 32 is Young, 33 and 50 are Medium, 51 is Old.
    /// </summary>
    public static AgeGroup GetAgeGroup(int age) =>
        age <= 32 ? AgeGroup.Young : age <= 50 ? AgeGroup.Medium : AgeGroup.Old;

    public byte GenerateHead(Nationality nationality) =>
        databases.demographicsDatabase.GetHeadForNationality(nationality);

    /// <summary>
    /// Collects the possible colours and draws one with equal chances. Heads other than 1, 2 and 3
    /// get colour 1, apart from the early result for older men.
    /// </summary>
    public byte GenerateHairColor(Person.Gender gender, int age, byte head)
    {
        // Comes on top of the draw below, where colour 6 is also a candidate for men over 44 with
        // heads 1 to 3. For a man of 50 with head 1, the two together give it a chance of about
        // 35%.
        if (gender == Person.Gender.Male && age > 49 && RandomUtility.GetRandom01() < 0.2f) return 6;

        mScratchPad.Clear();
        mScratchPad.Add(1);
        if (head is 1 or 2 or 3)
        {
            // Colour 2 is rarer than the others, because it has to pass this draw before it can
            // take part in the next one.
            if (RandomUtility.GetRandom01() < 0.2f) mScratchPad.Add(2);
            mScratchPad.Add(3);
            mScratchPad.Add(4);
            // Colour 5 is possible for anyone with head 1, only for women with head 2, and for
            // nobody with head 3.
            if (head == 1 || (head == 2 && gender == Person.Gender.Female)) mScratchPad.Add(5);
            if (gender == Person.Gender.Male && age > 44) mScratchPad.Add(6);
        }
        return mScratchPad[RandomUtility.GetRandom(0, mScratchPad.Count)];
    }

    /// <summary>
    /// Collects the sub-indices that don't suit the person, and picks from the remaining styles. A
    /// man of 30 with head 1 and hair colour 3 can't get 2, 7, 9 or 10; at 40 with colour 5, he
    /// can't get 7, 8, 9 or 10.
    /// </summary>
    public byte GenerateHairStyle(int age, Person.Gender gender, bool isDriver, byte hairColour, byte head)
    {
        mScratchPad.Clear();
        if (gender == Person.Gender.Female)
        {
            // For any other head, nothing is left out.
            mScratchPad.AddRange(head switch
            {
                4 or 5 or 6 => [6, 7, 8, 9, 10],
                7 or 8 or 9 => [4, 6],
                47 or 48 or 49 => [4, 6, 7],
                _ => Array.Empty<byte>(),
            });
        }
        else
        {
            if (age <= 34) mScratchPad.Add(2);
            mScratchPad.AddRange([7, 9, 10]);
            if (head is not (1 or 2 or 3))
                mScratchPad.AddRange([8, 6]);
            else if (hairColour is not (1 or 3 or 4)) mScratchPad.Add(8);
        }

        // The list is filled at once, so mScratchPad can be reused afterwards.
        GetAllPortraitEntries(FeatureType.Hair, gender, hairColour, mLookupList, mScratchPad);
        // Men and women have separate memories, so a woman generated in between doesn't make the
        // last man's style available again.
        return gender == Person.Gender.Female
            ? PickStyleOtherThanLast(ref mLastHairFemale)
            : PickStyleOtherThanLast(ref mLastHairMale);
    }

    public byte GenerateFacialHair(int age, Person.Gender gender, bool isDriver, byte hairColour)
    {
        if (gender == Person.Gender.Female)
        {
            // Women's entries aren't filtered by style. At least one must exist, since the pick
            // below needs a list that isn't empty.
            GetAllPortraitEntries(FeatureType.FacialHair, gender, hairColour, mLookupList);
            // A local variable keeps this pick from overwriting mLastBeard, which is only meant
            // for men.
            var styleToAvoid = None;
            return PickStyleOtherThanLast(ref styleToAvoid);
        }

        // In 30% of cases, only style 7 is left out; otherwise the uncommon ones are too.
        var ignoredStyles = RandomUtility.GetRandom01() < 0.3f ? NeverFacialHair : UncommonFacialHair;
        GetAllPortraitEntries(FeatureType.FacialHair, gender, hairColour, mLookupList, ignoredStyles);
        // Men under 20 get the style without a beard, as do 60% of the others. The uncommon styles
        // are therefore open to only 12% of men from 20 on (0.4 × 0.3).
        return age < 20 || RandomUtility.GetRandom01() < 0.6f
            ? ChooseStyleWithoutBeardOrGlasses()
            : PickStyleOtherThanLast(ref mLastBeard);
    }

    /// <summary>
    /// Drivers get a pick from a filtered list in 65% of cases, and others in 50%. For drivers this
    /// splits into 19.5% with styles 1 to 3 and 45.5% with styles 4 to 6. A pick can still land on
    /// sub-index 0.
    /// </summary>
    public byte GenerateGlasses(Person.Gender gender, bool isDriver, bool isFan)
    {
        var roll = RandomUtility.GetRandom01();
        var ignoredStyles = (isDriver, roll) switch
        {
            (true, < 0.65f) => RandomUtility.GetRandom01() < 0.3f ? Sunglasses : Glasses,
            (false, < 0.5f) => StaffGlassesToIgnore,
            _ => null,
        };

        // The colour 0 has no effect here, because entries of all colours are included. The list
        // is filled even when no glasses are wanted, since the entry for that is searched for in
        // it.
        GetAllPortraitEntries(FeatureType.Glasses, gender, 0, mLookupList, ignoredStyles ?? [],
            shouldIncludeAllColours: true);
        if (ignoredStyles == null) return ChooseStyleWithoutBeardOrGlasses();
        return gender == Person.Gender.Female
            ? PickStyleOtherThanLast(ref mLastGlassesFemale)
            : PickStyleOtherThanLast(ref mLastGlassesMale);
    }

    /// <summary>
    /// Draws entries until the group differs from the last one, then remembers it in the caller's
    /// field. With the groups 12, 12 and 15 and 12 chosen last, it draws until it gets 15. A group
    /// with several entries is more likely to be drawn. The list must not be empty.
    /// </summary>
    private byte PickStyleOtherThanLast(ref byte last)
    {
        byte group;
        do
            group = mLookupList[RandomUtility.GetRandom(0, mLookupList.Count)].GetGroupID();
        while (group == last && mLookupList.Exists(CreateFilterExcludingGroup(last)));
        last = group;
        mLookupList.Clear();
        return group;
    }

    private static Predicate<Entry> CreateFilterExcludingGroup(byte group) => entry => entry.GetGroupID() != group;

    /// <summary>
    /// Returns the style that stands for no beard or no glasses.
    /// <see cref="mLookupList"/> contains either the beards or the glasses.
    /// </summary>
    private byte ChooseStyleWithoutBeardOrGlasses()
    {
        // If no entry has sub-index 0, the result is None. Should no entry match that code later,
        // ValidatePortraitData puts the first of its kind in its place.
        var group = mLookupList.Find(entry => entry.GetSubIndex() == 0)?.GetGroupID() ?? None;
        mLookupList.Clear();
        return group;
    }

    /// <summary>
    /// Finds the parts of the face that a portrait's code stands for. A
    /// part that can't be found is replaced by the first of its kind.
    /// </summary>
    public void PopulatePortraitData(PortraitData portrait)
    {
        byte GetFeatureCode(PortraitData.PortraitCodeIndex index) => portrait.GetFeature(index);
        var gender = (Person.Gender)GetFeatureCode(PortraitData.PortraitCodeIndex.Gender);
        var hairColour = GetFeatureCode(PortraitData.PortraitCodeIndex.HairColour);
        // Only the head is looked up by age group; the other parts use level 0. An older person
        // thus has the same head code but another entry.
        portrait.head = GetPortraitEntry(GetFeatureCode(PortraitData.PortraitCodeIndex.Head), gender,
            GetFeatureCode(PortraitData.PortraitCodeIndex.Age));
        portrait.hair =
            GetHairPortraitEntry(GetFeatureCode(PortraitData.PortraitCodeIndex.Hair), gender, hairColour, 0);
        portrait.facialHair = GetHairPortraitEntry(GetFeatureCode(PortraitData.PortraitCodeIndex.FacialHair), gender,
            hairColour, 0);
        portrait.glasses = GetPortraitEntry(GetFeatureCode(PortraitData.PortraitCodeIndex.Glasses), gender, 0);
        ValidatePortraitData(portrait, gender);
    }

    /// <summary>
    /// Only fills parts that are null, and leaves the portrait's bytes alone. The replacement head
    /// is of level 0, whatever the person's age. A part stays null if the database has no entry of
    /// that kind at level 0.
    /// </summary>
    public void ValidatePortraitData(PortraitData portrait, Person.Gender gender)
    {
        portrait.head ??= GetFirstEntry(FeatureType.Head, gender, 0);
        portrait.hair ??= GetFirstEntry(FeatureType.Hair, gender, 0);
        portrait.facialHair ??= GetFirstEntry(FeatureType.FacialHair, gender, 0);
        portrait.glasses ??= GetFirstEntry(FeatureType.Glasses, gender, 0);
    }

    /// <summary>
    /// Entries are read one by one as they are asked for, so a search for the first match stops
    /// there.
    /// </summary>
    private IEnumerable<Entry> All()
    {
        for (var i = 0; i < PortraitsDatabase.NumEntries; i++)
            yield return databases.portraitsDatabase.GetDatabaseEntry(i);
    }

    private IEnumerable<Entry> All(FeatureType featureType, Person.Gender gender) =>
        All().Where(entry => entry.GetType() == featureType && entry.GetGender() == gender);

    /// <summary>
    /// The list is emptied before the entries are read, so the query must not draw on that same
    /// list.
    /// </summary>
    private static void Fill(List<Entry> list, IEnumerable<Entry> entries)
    {
        list.Clear();
        list.AddRange(entries);
    }

    /// <summary>
    /// The feature type isn't part of the search: group, gender and level have to identify the
    /// entry. Returns the first match in database order, or null.
    /// </summary>
    public Entry? GetPortraitEntry(byte group, Person.Gender gender, int level) =>
        All().FirstOrDefault(entry => entry.Equals(group, gender, level));

    /// <summary>
    /// An entry with colour 0 fits every hair colour.
    /// </summary>
    public Entry? GetHairPortraitEntry(byte group, Person.Gender gender, byte hairColour, int level) =>
        All().FirstOrDefault(entry =>
            entry.Equals(group, gender, level) && (entry.GetColor() == 0 || entry.GetColor() == hairColour));

    public Entry? GetFirstEntry(FeatureType featureType, Person.Gender gender, int level) =>
        All(featureType, gender).FirstOrDefault(entry => entry.GetLevel() == level);

    public Entry? GetSubPortraitEntry(byte parentEntryID, Person.Gender gender, int level) =>
        All().FirstOrDefault(entry => entry.BelongsToGroupID(parentEntryID, gender, level));

    public void GetAllSubEntries(List<Entry> list, byte parentEntryID, Person.Gender gender, int level) =>
        Fill(list, All().Where(entry => entry.BelongsToGroupID(parentEntryID, gender, level)));

    /// <summary>
    /// Lists the entries of level 0 that can be chosen. Hair and beards must match the hair colour,
    /// while other features must have colour 1; colour 0 is accepted for both. With hair colour 3,
    /// glasses of colours 0 and 1 are listed, but not those of colour 3.
    /// </summary>
    public void GetAllPortraitEntries(
        FeatureType featureType, Person.Gender gender, byte hairColour, List<Entry> list,
        IReadOnlyList<byte>? styleNumbersToIgnore = null, bool shouldIncludeAllColours = false)
    {
        var hasHairColour = featureType is FeatureType.Hair or FeatureType.FacialHair;
        Fill(list, All(featureType, gender).Where(entry => entry.GetLevel() == 0
            && (shouldIncludeAllColours || entry.GetColor() == 0
                || entry.GetColor() == (hasHairColour ? hairColour : 1))
            && (styleNumbersToIgnore == null || !IsInList(styleNumbersToIgnore, entry.GetSubIndex()))));
    }

    public static bool IsInList(IReadOnlyList<byte> list, byte styleNumber) => list.Contains(styleNumber);

    /// <summary>
    /// Lists one entry for each style, or one for each of its
    /// colours if <paramref name="shouldIncludeAllColours"/> is set.
    /// </summary>
    public void GetAllPortraitEntriesByFeatureType(FeatureType featureType, Person.Gender gender, List<Entry> list,
        bool shouldIncludeAllColours) =>
        Fill(list, All(featureType, gender).Where(entry => shouldIncludeAllColours || entry.GetColor() == 1));

    /// <summary>
    /// The colour must match exactly. Unlike in GetAllPortraitEntries, entries with colour 0 are
    /// listed only if 0 is asked for.
    /// </summary>
    public void GetAllPortraitEntriesByFeatureType(FeatureType featureType, Person.Gender gender, List<Entry> list,
        byte colour) =>
        Fill(list, All(featureType, gender).Where(entry => entry.GetColor() == colour));

    public void GetAllEntriesForLevel(FeatureType featureType, Person.Gender gender, List<Entry> list, int level,
        byte colour) =>
        Fill(list, All(featureType, gender).Where(entry => entry.GetLevel() == level && entry.GetColor() == colour));

    /// <summary>
    /// Group 0 gives an empty list, even if entries have that number.
    /// </summary>
    public void GetAllPortraitEntriesInGroup(byte group, Person.Gender gender, List<Entry> list) =>
        Fill(list, All().Where(entry => group != 0 && entry.GetGroupID() == group && entry.GetGender() == gender));

    /// <summary>
    /// The result includes the given entry itself if it comes from the database. Without
    /// mustHaveSameStyle, other groups of the same collection and level are listed too.
    /// </summary>
    public void GetAllColourVariations(Entry entry, List<Entry> list, bool mustHaveSameStyle) =>
        Fill(list, All(entry.GetType(), entry.GetGender()).Where(other => other.GetCollection() == entry.GetCollection()
            && other.GetLevel() == entry.GetLevel()
            && (!mustHaveSameStyle || other.GetGroupID() == entry.GetGroupID())));
}
