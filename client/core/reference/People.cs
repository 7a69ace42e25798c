/// <summary>The recurring characters who write messages to the player.</summary>
public sealed class UniquePeopleDatabase
{
    public const int NumEntries = 5;

    /// <summary>
    /// The getters below pick people by their position here, so reordering the rows makes them
    /// return the wrong person. The picture number is the position plus one: the builder is at
    /// position 4 and has picture 5.
    /// </summary>
    private readonly UniquePeopleDBEntry[] mDatabaseEntries =
    [
        new("Ottoline Vasquer", "Ottoline", "Vasquer", "@OttolineVasquer", 1, Texts.Federation),
        new("Pip", "", "Pip", "@PipOnTheWall", 2, Texts.Assistant),
        new("First Grid", "First", "Grid", "@FirstGridDrivers", 3, ""),
        new("Marlstone Bank", "Marlstone", "Bank", "@MarlstoneBank", 4, ""),
        new("T.J. Corbrick", "T.J.", "Corbrick", "@CorbrickBuilds", 5, Texts.Builder),
    ];

    public UniquePeopleDBEntry GetGMAHead() => mDatabaseEntries[0];
    public UniquePeopleDBEntry GetAssistant() => mDatabaseEntries[1];
    public UniquePeopleDBEntry GetYoungDriverProgramme() => mDatabaseEntries[2];
    public UniquePeopleDBEntry GetTheBank() => mDatabaseEntries[3];
    public UniquePeopleDBEntry GetBuilder() => mDatabaseEntries[4];

    /// <summary>
    /// Searches by picture number, not by position: 1 gives the same person as GetGMAHead, while 0
    /// or 6 gives null.
    /// </summary>
    public UniquePeopleDBEntry? GetUniquePersonByLogoIndex(int index) =>
        Array.Find(mDatabaseEntries, entry => entry.GetLogoIndex() == index);

    public sealed class UniquePeopleDBEntry(
        string name,
        string firstName,
        string lastName,
        string socialMediaHandle,
        int senderPictureIndex,
        string roleTextKey)
    {
        public string GetName() => name;
        public string GetFirstName() => firstName;
        public string GetLastName() => lastName;
        public string GetHandle() => socialMediaHandle;
        public int GetLogoIndex() => senderPictureIndex;

        /// <summary>The text key of the person's role, such as the player's assistant; empty for none.</summary>
        public string GetMailCategory() => roleTextKey;
    }
}

/// <summary>The newspapers and TV channels that report on the team.</summary>
public sealed class PressDatabase
{
    /// <summary>
    /// Must match the number of rows below, because GetRandomPressOutlet draws its index from this
    /// range. If it is too low, the last outlets are never drawn; if too high, the index can run
    /// past the end of the array.
    /// </summary>
    public const int NumEntries = 9;

    /// <summary>
    /// Logo numbers run from 1 to 9 but don't follow the row order: logo 8 belongs to the first
    /// row, at position 0. Rows can therefore move freely, as long as each keeps its own number.
    /// </summary>
    private readonly PressDBEntry[] mDatabaseEntries =
    [
        new("Channel Apex", "@ChannelApex", 8),
        new("Sportnet Live", "@SportnetLive", 9),
        new("The Morning Lap", "@MorningLap", 4),
        new("The Harbour Post", "@HarbourPost", 5),
        new("Paddock Daily", "@PaddockDaily", 6),
        new("The Evening Flag", "@EveningFlag", 7),
        new("Camber", "@CamberMagazine", 3),
        new("Flat Out Monthly", "@FlatOutMonthly", 1),
        new("Slipstream Weekly", "@SlipstreamWeekly", 2),
    ];

    public PressDBEntry GetRandomPressOutlet() => mDatabaseEntries[RandomUtility.GetRandom(0, NumEntries)];

    /// <summary>
    /// Gives null for a number that no outlet has, such as 0 or 10. The numbers 1 to 5 are also
    /// picture numbers in UniquePeopleDatabase, so a caller must know which of the two tables a
    /// number is for.
    /// </summary>
    public PressDBEntry? GetPressOutletByLogoIndex(int index) =>
        Array.Find(mDatabaseEntries, entry => entry.GetLogoIndex() == index);

    public sealed class PressDBEntry(string name, string socialMediaHandle, int logoIndex)
    {
        public string GetName() => name;
        public string GetHandle() => socialMediaHandle;
        public int GetLogoIndex() => logoIndex;
    }
}
