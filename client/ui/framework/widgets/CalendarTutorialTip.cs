/// <summary>Shows another tip each time it is opened or tapped.</summary>
public class CalendarTutorialTip : UIElement
{
    public sealed record Tip(string name, string text, string icon);

    public Tip[] tips = [];
    public Label tip;
    public Button tipButton;
    public Icon icon;
    private int m_SelectedTip;

    protected override void Layout(UIBuilder ui) => ui.ClickableBox(out tipButton, press => press.Row(row =>
    {
        row.Icon(out icon, "info", 20, TextColour.Amber);
        row.Body(out tip).Grow();
    }, 12).Fill(0, 8, 0, 8)).Fill();

    protected override void OnActivate()
    {
        // OnDeactivate removes this handler again, so repeated opening does not make one tap run
        // RefreshTip several times.
        tipButton.Clicked.Add(RefreshTip);
        // Math.Max keeps the limit above zero when there are no tips; Show then leaves at once.
        Show(Services.Current.Random.Next(Math.Max(1, tips.Length)));
    }

    protected override void OnDeactivate() => tipButton.Clicked.Remove(RefreshTip);

    public void RefreshTip()
    {
        // Adding at least 1 and at most Length - 1 means the same tip never comes twice in a row.
        // With 4 tips and tip 2 shown, the sum is 3 to 5, which gives tip 3, 0 or 1.
        if (tips.Length > 1) Show((m_SelectedTip + 1 + Services.Current.Random.Next(tips.Length - 1)) % tips.Length);
    }

    private void Show(int index)
    {
        if (tips.Length == 0) return;
        m_SelectedTip = index;
        tip.SetLocalisedText(tips[index].text);
        icon.Name = tips[index].icon;
    }
}
