/*
 * Rolls a random identity into the engineer record that the caller passes in, overwriting its
 * fields and returning the same object for chaining.
 */
using Career;

/// <summary>People who did not exist a moment ago: applicants and fans.</summary>
public static class NewPeople
{
    public static EngineerCreationData RollData(this EngineerCreationData person)
    {
        var databases = Services.Current.Database;
        person.Nationality = databases.nationalitiesDatabase.GetNationalityByCountry(databases.regenRules.GetRegenCountry())!.GetID();
        person.Age = RandomUtility.GetRandomInc(25, 59);
        person.Gender = RandomUtility.GetCoinFlip() ? (int)Person.Gender.Male : (int)Person.Gender.Female;
        var portrait = new PortraitData();
        // Runs after the rolls above, so the person passed in already has its new nationality, age
        // and gender.
        portrait.GenerateEngineerPortrait(person);
        person.PortraitData = portrait.code;
        databases.nameBuilder.GenerateName(person);
        return person;
    }
}
