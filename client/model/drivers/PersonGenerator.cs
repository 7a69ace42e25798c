using Career;

/// <summary>Generates random people: engineers, applicants and fans.</summary>
public static class PersonGenerator
{
    private const int FirstTweetHandleTextId = 10000001, LastTweetHandleTextId = 10000005;

    public static EngineerCreationData RollData(this EngineerCreationData person)
    {
        var databases = Services.Current.PeopleReferenceData;
        person.Nationality = databases.nationalitiesDatabase.GetNationalityByCountry(databases.regenRules.GetRegenCountry())!.GetID();
        person.Age = RandomUtility.GetRandomInc(25, 59);
        person.Gender = RandomUtility.GetCoinFlip() ? (int)Person.Gender.Male : (int)Person.Gender.Female;
        var portrait = new PortraitData();
        portrait.GenerateEngineerPortrait(person);
        person.PortraitData = portrait.code;
        databases.nameBuilder.GenerateName(person);
        person.TweetHandle = $"KRD_TweetHandles_{RandomUtility.GetRandomInc(FirstTweetHandleTextId, LastTweetHandleTextId)}";
        return person;
    }

    /// <summary>The full name. In some countries, the family name comes first.</summary>
    public static string FullName(this EngineerCreationData person) =>
        Services.Current.PeopleReferenceData.nationalitiesDatabase.GetNationalityByID(person.Nationality)?.GetName() is { } homeCountry && Person.UseEasternNamingConvention(homeCountry)
            ? $"{person.LastName} {person.FirstName}" : $"{person.FirstName} {person.LastName}";
}
