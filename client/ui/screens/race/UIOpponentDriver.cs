/*
 * Shows one driver as a portrait with flag, last name and rating along the bottom. The two Setup
 * overloads take different kinds of driver and team data, turn them into the same card data and
 * portrait look, and pass both to Show, which fills the parts made in Layout. A null driver hides
 * the widget and leaves its old contents in place.
 */
using Career;

/// <summary>A driver's face in his team's colours, with his name and his rating.</summary>
public class UIOpponentDriver : UIElement
{
    public HeadPortrait portrait;
    public Label lastName, rating;
    public Flag flag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 208;
        ui.Node.Add<UIElementBackground>();
        ui.Put("Head", out portrait).Fill(0, 0, 0, 52);
        portrait.Corner = Theme.PanelCornerRadius;
        portrait.HasTextBelow = true;
        ui.Flag(out flag, 22).BottomLeft(16, 18, 22, 15.4f);
        // The side margins keep the name clear of its neighbours: the flag ends at 16 + 22 = 38,
        // and the rating takes 16 + 48 = 64 from the right.
        ui.Heading(out lastName).AlongBottom(26, 13, 48, 64).ShrinkToFit(15);
        ui.Text(out rating, "", TextStyles.NameLarge, alignment: Align.End).BottomRight(16, 13, 48, 26);
        lastName.IsPlainText = true;
    }

    public void Setup(Team team, DriverInventoryItem? driver)
    {
        this.SetActive(driver != null);
        if (driver != null)
            Show(DriverCardFactory.CreateCardData(driver), TeamDriverPortraits.GetPortrait(team, driver));
    }

    /// <summary>Shows a driver of a team on a leaderboard. Hides this widget if the driver is null.</summary>
    public void Setup(LogoLook team, DriverBalanceData? driver)
    {
        this.SetActive(driver != null);
        if (driver != null)
            Show(DriverCardData.FromDriver(driver), DriverCardData.FromDriver(driver).Portrait.In(team));
    }

    private void Show(DriverCardData data, PortraitLook portraitLook)
    {
        portrait.Look = portraitLook;
        portrait.Team = portraitLook.PrimaryClothesColour;
        flag.SetNationality(data.Country);
        lastName.Text = data.Last;
        rating.Text = $"{data.Rating}";
    }
}
