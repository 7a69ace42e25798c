/*
 * Shows a part with two build times and a purchase button for each, and runs the caller's action
 * for the one chosen. Show stores both actions and prepares the buttons; a press goes through
 * RunChoice, which hides the dialog before it calls the action. Closing the dialog without a
 * choice runs neither, and OnDeactivate forgets both.
 */
using Career;

/// <summary>Offers to build a part in the usual time, or in half of it for additional tokens.</summary>
public class BuildPartsChoiceDialog : UIDialogBox
{
    public CarPartView partSprite;
    public Label partName, usualBuildTime, halvedBuildTime;
    public UIPurchaseButton buildPuchaseButton, buildAndRushPurchaseButton;
    private Action? mBuildAction, mBuildAndRushAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Picture(stage => stage.Add(out partSprite).Fill(0, 8), 220);
        partSprite.Yaw = 40;
        partSprite.ModelSwingDegrees = 14;
        dialog.Content.Space(172);
        dialog.Title(out partName);
        dialog.Content.ValueRow(out usualBuildTime, Texts.ReadyIn, "clock").Height(32);
        dialog.Content.Add(out buildPuchaseButton);
        dialog.Content.ValueRow(out halvedBuildTime, Texts.ReadyIn, "stopwatch").Height(32);
        dialog.Content.Add(out buildAndRushPurchaseButton);
        buildPuchaseButton.showFinanceDialogBox = buildAndRushPurchaseButton.showFinanceDialogBox = false;
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    public void Show(PartType part_type, int level, int part_cost, int staff_cost, TimeSpan time, int rush_cost,
        Action build, Action build_and_rush)
    {
        mBuildAction = build;
        mBuildAndRushAction = build_and_rush;
        partSprite.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(part_type), level);
        partName.SetLocalisedText(CarPartInfo.NameOf(part_type));
        usualBuildTime.Text = GameUtility.FormatTimeSpan(time);
        // Half of the time given, so 8 hours become 4.
        halvedBuildTime.Text = GameUtility.FormatTimeSpan(time / 2);
        // The field is read at the press and its value handed to RunChoice. The action therefore
        // survives when hiding the dialog leads to OnDeactivate, which clears the field.
        buildPuchaseButton.Setup(Price(Texts.BuildPart, 0), () => RunChoice(mBuildAction), true);
        buildAndRushPurchaseButton.Setup(Price(Texts.HalveTime, rush_cost), () => RunChoice(mBuildAndRushAction), true);
        Open();

        // Money and staff are the same for both choices; only the tokens differ, 0 against
        // rush_cost.
        Transaction Price(string title, int tokens) => new()
            { title = title, money = part_cost, staff = staff_cost, tokens = tokens };
    }

    private void RunChoice(Action? chosenAction)
    {
        Hide();
        chosenAction?.Invoke();
    }

    protected override void OnDeactivate()
    {
        mBuildAction = null;
        mBuildAndRushAction = null;
    }
}
