/*
 * Fills in a new person's data in an order where each step uses the results of earlier ones, and
 * builds the name to display.
 */
using Career;

/// <summary>Generates random people: engineers, applicants and fans.</summary>
public static class PersonGenerator
{
    /// <summary>
    /// Both ends are included in the draw, so there are five possible handles.
    /// </summary>
    private const int FirstTweetHandleTextId = 10000001, LastTweetHandleTextId = 10000005;

    /// <summary>
    /// Changes the given person and returns the same object, so that calls can be chained.
    /// </summary>
    public static EngineerCreationData RollData(this EngineerCreationData person)
    {
        var referenceData = Services.Current.PeopleGenerationData;
        // The database must contain every country that GetRegenCountry can return, because a
        // missing one isn't handled here.
        person.Nationality =
            referenceData.nationalitiesDatabase.GetNationalityByCountry(referenceData.regenRules.GetRegenCountry())!
                .GetID();
        person.Age = RandomUtility.GetRandomInc(25, 59);
        person.Gender = RandomUtility.GetCoinFlip() ? (int)Person.Gender.Male : (int)Person.Gender.Female;
        var portrait = new PortraitData();
        // Reads nationality, age and gender, so it has to come after them. The name below needs
        // nationality and gender too.
        portrait.GenerateEngineerPortrait(person);
        person.PortraitData = portrait.code;
        referenceData.nameBuilder.GenerateName(person);
        person.TweetHandle =
            $"KRD_TweetHandles_{RandomUtility.GetRandomInc(FirstTweetHandleTextId, LastTweetHandleTextId)}";
        return person;
    }

    /// <summary>The full name. In some countries, the family name comes first.</summary>
    public static string FullName(this EngineerCreationData person) =>
        Services.Current.PeopleGenerationData.nationalitiesDatabase.GetNationalityByID(person.Nationality)?.GetName() is
            { } homeCountry
        && Person.UseEasternNamingConvention(homeCountry)
            ? $"{person.LastName} {person.FirstName}"
            : $"{person.FirstName} {person.LastName}";
}
