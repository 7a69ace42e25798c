/// <summary>A word from the pit wall about a car whose tyres are going, with the button that helps.</summary>
public class TutorialDilemma : UIElement
{
    public enum SessionDilemma { Driver2TyresLow, Driver1TyresAt0, Driver2TyresAt0, Count }

    public SessionDilemma dilemmaType;

    public int TimesShown { get; private set; }
    public bool IsEnabled() => Node.ActiveSelf;

    public void Show(ICarView inVehicle)
    {
        TimesShown++;
        SetActive(true);
    }
}
