using Career;

/// <summary>
/// What can be said about an engineer. Whoever shows one places the parts he wants and hangs them in here, as with drivers.
/// </summary>
public class UIEngineer : Component
{
    public Label firstName, lastName, ovr, bonusName, bonusDescription, racesRemainingText;
    public UICharacterPortrait portrait;
    public Flag flag;
    public Node contractExpired;

    private static Headquarters Factory => Game.instance.headquarters;

    public void SetupLeadEngineer() => SetupCommon(Factory.engineer);
    public void SetupApplicant(int inSlot) => SetupCommon(Factory.data?.Applicants.ElementAtOrDefault(inSlot));

    private void SetupCommon(Engineer? engineer)
    {
        if (engineer == null) return;
        var person = engineer.profileData;
        GameUtility.SetOptionalText(firstName, person.FirstName);
        GameUtility.SetOptionalText(lastName, person.LastName);
        GameUtility.SetOptionalTextIntValue(ovr, engineer.ovr);
        flag?.SetNationality(Countries.ByIndex(person.Nationality));
        portrait?.SetEngineerPortrait(person.PortraitData);
        racesRemainingText?.Say("KRD_Frontend_10008590", engineer.contractRaces);
        GameUtility.SetActive(contractExpired, engineer.contractRaces < 1);
        var bonus = Game.instance.titleDataManager.career.Engineers.GetBonus(engineer.bonusID);
        GameUtility.SetOptionalTextLocalise(bonusName, bonus?.nameID);
        GameUtility.SetOptionalTextLocalise(bonusDescription, bonus?.description);
    }
}
