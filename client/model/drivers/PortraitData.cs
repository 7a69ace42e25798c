/*
 * Holds a portrait as nine bytes, together with the database entries found for them. Every change
 * through SetCode or SetFeature ends in PortraitManager.PopulatePortraitData, which reads the
 * bytes back and sets the entries, so the two stay in step. GeneratePortrait asks the same manager
 * for suitable bytes and passes them to SetCode; the other generating methods only choose its
 * arguments.
 */
using Career;
using Entry = PortraitsDatabase.PortraitsDBEntry;

/// <summary>A stored portrait: a code with one byte per feature, and the parts that it stands for.</summary>
public sealed class PortraitData
{
    /// <summary>
    /// The order is the layout of the stored code, and GeneratePortrait lists its bytes in the same
    /// order. Moving a member would give existing codes another meaning. Count sets the length of
    /// both arrays.
    /// </summary>
    public enum PortraitCodeIndex
    {
        Gender, Head, Hair, FacialHair, Glasses, HairColour, BodyDetail, TeamColour, Age, Count
    }

    private readonly byte[] mPortraitCode = new byte[(int)PortraitCodeIndex.Count];
    private readonly Entry?[] mDBEntries = new Entry?[(int)PortraitCodeIndex.Count];

    private static ReferenceDatabases PeopleGenerationData => Services.Current.PeopleGenerationData;

    /// <summary>
    /// Returns the array itself, not a copy. Writing to it directly would leave the entries
    /// unchanged.
    /// </summary>
    public byte[] code => mPortraitCode;
    public Entry? head { get => Part(PortraitCodeIndex.Head); set => mDBEntries[(int)PortraitCodeIndex.Head] = value; }
    public Entry? hair { get => Part(PortraitCodeIndex.Hair); set => mDBEntries[(int)PortraitCodeIndex.Hair] = value; }
    public Entry? facialHair
    {
        get => Part(PortraitCodeIndex.FacialHair);
        set => mDBEntries[(int)PortraitCodeIndex.FacialHair] = value;
    }
    public Entry? glasses
    {
        get => Part(PortraitCodeIndex.Glasses);
        set => mDBEntries[(int)PortraitCodeIndex.Glasses] = value;
    }
    /// <summary>
    /// PopulatePortraitData doesn't set this part, so it stays null until a caller assigns it.
    /// </summary>
    public Entry? body
    {
        get => Part(PortraitCodeIndex.BodyDetail);
        set => mDBEntries[(int)PortraitCodeIndex.BodyDetail] = value;
    }

    private Entry? Part(PortraitCodeIndex index) => mDBEntries[(int)index];

    public static PortraitData Generate(byte[] code)
    {
        var portrait = new PortraitData();
        portrait.SetCode(code);
        return portrait;
    }

    public void SetCode(ReadOnlySpan<byte> code)
    {
        // Surplus bytes are dropped, and a shorter code leaves the remaining features as they
        // were: four bytes replace Gender to FacialHair and keep the rest.
        code[..Math.Min(code.Length, mPortraitCode.Length)].CopyTo(mPortraitCode);
        PeopleGenerationData.portraitManager.PopulatePortraitData(this);
    }

    public void SetFeature(PortraitCodeIndex index, byte value)
    {
        mPortraitCode[(int)index] = value;
        // All parts are looked up again, because one byte can affect several: Gender affects all
        // of them, and HairColour both hair and beard.
        PeopleGenerationData.portraitManager.PopulatePortraitData(this);
    }

    public byte GetFeature(PortraitCodeIndex index) => mPortraitCode[(int)index];

    public void GenerateEngineerPortrait(EngineerCreationData person)
    {
        var entry = PeopleGenerationData.nationalitiesDatabase.GetNationalityByID(person.Nationality);
        // An unknown nationality is replaced by a placeholder in Europe, so that a head can still
        // be chosen.
        var nationality = entry?.nationality ?? new(Nationality.Country.Count, Nationality.Continent.Europe);
        GeneratePortrait(nationality, person.Age, (Person.Gender)person.Gender, isDriver: false, isFan: false);
    }

    public void RandomizePortrait() => GeneratePortrait(
        PeopleGenerationData.nationalitiesDatabase.GetRandomNationality().nationality,
        RandomUtility.GetRandomInc(25, 59), RandomUtility.GetCoinFlip() ? Person.Gender.Male : Person.Gender.Female,
        isDriver: true, isFan: false);

    public void RandomizeFanPortrait(Person.Gender gender) => GeneratePortrait(
        PeopleGenerationData.nationalitiesDatabase.GetRandomNationality().nationality,
        RandomUtility.GetRandomInc(25, 48), gender, isDriver: true, isFan: true);

    /// <summary>
    /// The head is chosen first because the hair colour depends on it, and the hair style depends
    /// on both.
    /// </summary>
    public void GeneratePortrait(Nationality nationality, int age, Person.Gender gender, bool isDriver, bool isFan)
    {
        var manager = PeopleGenerationData.portraitManager;
        var head = manager.GenerateHead(nationality);
        var hairColour = manager.GenerateHairColor(gender, age, head);
        // The bytes must follow PortraitCodeIndex. BodyDetail is carried over from the current
        // code, so it is 0 in a new portrait. The Age byte holds the age group, not the years: 40
        // is stored as 1.
        SetCode(
        [
            (byte)gender,
            head,
            manager.GenerateHairStyle(age, gender, isDriver: false, hairColour, head),
            manager.GenerateFacialHair(age, gender, isDriver: false, hairColour),
            manager.GenerateGlasses(gender, isDriver, isFan: false),
            hairColour,
            GetFeature(PortraitCodeIndex.BodyDetail),
            isFan ? (byte)RandomUtility.GetRandom(0, TeamColours.instance.teamColours.Count) : (byte)0,
            (byte)PortraitManager.GetAgeGroup(age),
        ]);
    }
}
