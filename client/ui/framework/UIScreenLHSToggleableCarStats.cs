/// <summary>A page that shows the values of one of the player's two cars.</summary>
public class UIScreenLHSToggleableCarStats : UIScreen
{
    public Toggle car1Toggle, car2Toggle;

    public ICarStatsWidget carStatsWidget;
    private int mCarIndex;

    public override void OnStart()
    {
        base.OnStart();
        car1Toggle.Changed.Add(OnCar1);
        car2Toggle.Changed.Add(OnCar2);
    }

    /// <summary>
    /// The toggle is set without its event, because the event would lead through OnCarToggleChanged
    /// back into Refresh.
    /// </summary>
    public override void Refresh()
    {
        base.Refresh();
        (mCarIndex == 0 ? car1Toggle : car2Toggle).SetWithoutEvent(true);
        carStatsWidget.Setup(mCarIndex);
    }

    private void OnCar1(bool val) => OnCarToggleChanged(val, 0);
    private void OnCar2(bool val) => OnCarToggleChanged(val, 1);

    private void OnCarToggleChanged(bool val, int car)
    {
        // A toggle going off is ignored; only the one going on picks the car.
        if (!val) return;
        mCarIndex = car;
        Refresh();
    }

    /// <summary>
    /// Only stores the index; the page shows it at its next Refresh.
    /// </summary>
    public void SetCarIndex(int car_index) => mCarIndex = car_index;
    public int GetCarIndex() => mCarIndex;
}
