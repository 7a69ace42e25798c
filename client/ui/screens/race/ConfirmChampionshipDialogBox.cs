/*
 * Shows one championship in a dialog and, when joining is allowed, starts the join. Layout creates
 * the labels and hands them to a UIChampionship card, so Show only needs to call Setup on that
 * card and fill the track entries. The continue button leads to JoinChampionship, whose callback
 * opens a wait dialog and hides this one; the garage opens when that wait is over.
 * JoinChampionship takes its championship and dialog as arguments and keeps no state, so other
 * dialogs can use it too.
 */
using Career;

/// <summary>
/// The details of a championship: its rules, prizes and races. After a promotion, the player joins it here.
/// </summary>
public class ConfirmChampionshipDialogBox : UIDialogBox
{
    public UIChampionship championshipWidget;
    public Node[] joinObjects;
    public UIMiniTrackEntry[] tracks;
    /// <summary>
    /// Set by Show and cleared in OnDeactivate. While it is null, OnContinueButton does nothing,
    /// because JoinChampionship returns at once.
    /// </summary>
    private ChampionshipData? mChampionship;
    private Node mPanel = null!;

    protected override void Layout(UIBuilder ui) => ui.LayoutListDialog(dialog =>
    {
        mPanel = dialog.Panel.Node;
        mPanel.Rect.Size = new(680, 520);
        var card = championshipWidget = dialog.Panel.Node.Add<UIChampionship>();
        dialog.Picture(picture =>
        {
            picture.ChampionshipLogo(out card.championshipLogo).Right(84, 26, 124, 124);
            picture.Put("Class", out card.classBackground).At(18, 24, 72, 52);
            picture.Title(out card.championshipName).At(24, 88, 420, 40).ShrinkToFit(24);
            picture.TextLine(out card.carCategory, "", TextColour.Bone).At(24, 128, 400, 23);
        }, 176);
        dialog.Close(out var closeButton);
        var content = dialog.Content;
        content.Space(144);
        content.Row(columns =>
        {
            columns.Column(prizesColumn =>
            {
                prizesColumn.ValueRow(out card.firstPlaceReward, Texts.FirstPlace);
                prizesColumn.ValueRow(out card.raceFee, Texts.EntryFee);
                prizesColumn.ValueRow(out card.promotionBonus, Texts.PromotionBonus).GetNode(out var bonus);
                card.careerProgressionObject = [bonus];
                prizesColumn.ValueRow(out card.difficulty, Texts.Difficulty);
            }, 6).Grow();
            columns.Column(rulesColumn =>
            {
                rulesColumn.Row(row =>
                {
                    row.TextLine(out card.pointsDistribution, "", TextColour.Bone);
                    row.TextLine("·", TextColour.Faint);
                    row.TextLine(out card.pointsDistributionDescription, "", TextColour.Bone).ShrinkToFit(12);
                }, 6).Height(26);
                rulesColumn.TextLine(out card.qualifying, "", TextColour.Bone).Height(26);
                rulesColumn.TextLine(out card.safetyCar, "", TextColour.Bone).Height(26);
                rulesColumn.Row(row =>
                {
                    row.TextLine(out card.tyreCompounds, "", TextColour.Bone);
                    row.TextLine("·", TextColour.Faint);
                    row.TextLine(out card.refueling, "", TextColour.Bone);
                }, 6).Height(26);
            }, 6).Grow();
        }, 40, hasFullHeightChildren: true).Height(124);
        content.Line();
        content.Grid(grid => tracks = grid.AddMany<UIMiniTrackEntry>(8), 148, 64, 4, 12, true).Grow();
        dialog.Buttons(buttons =>
        {
            // The cross in the corner and the Close button both count as back buttons, so they act
            // alike.
            backButtons = [closeButton, buttons.Second(Texts.Close).GetFirstButton()];
            continueButton = buttons.MainButton(Texts.Join).GetFirstButton();
        });
        // Holds only the join button, so Show can take away joining and still leave both ways to
        // close. The Buttons callback above assigns continueButton, so this line has to come after
        // it.
        joinObjects = [continueButton!.Node];
    });

    /// <summary>
    /// With can_join false the dialog is for reading only: everything is filled in the same way,
    /// but the join button is inactive.
    /// </summary>
    public void Show(ChampionshipData championship, bool can_join)
    {
        Open();
        mChampionship = championship;
        championshipWidget.Setup(championship);
        UIBuilder.Fill(tracks, championship.Races, (track, race) => track.Setup(race));
        GameUtility.SetActive(joinObjects, can_join);
        // Replaces the height of 520 from Layout on each Show, so a change to that number alone is
        // not seen here. Four races give 524, and a fifth raises the panel to 600 to make room for
        // more track entries.
        mPanel.Rect.Height = championship.Races.Count > 4 ? 600 : 524;
    }

    /// <summary>
    /// Clearing the field doesn't disturb a join that is under way, because JoinChampionship works
    /// with the reference it was given.
    /// </summary>
    protected override void OnDeactivate() => mChampionship = null;

    public override void OnContinueButton() => JoinChampionship(mChampionship, this);

    /// <summary>Joins a championship. The open dialog stays until the player has joined.</summary>
    public static void JoinChampionship(ChampionshipData? championship, UIDialogBox dialogToClose)
    {
        if (championship == null) return;
        Game.instance.player.playerChampionshipData.JoinChampionship(championship, () =>
        {
            // The garage is not opened from here: OnWaitComplete is handed to the wait dialog,
            // which calls it when the wait ends.
            UIManager.instance.dialogBoxManager.GetDialog<PleaseWaitDialogBox>()?.Show(OnWaitComplete);
            dialogToClose.Hide();
        });
    }

    /// <summary>Opens the garage, because the player first chooses a car for the new championship.</summary>
    public static void OnWaitComplete() => GarageScreen.OpenWithMode(GarageScreen.Mode.SeriesSelect);
}

/// <summary>A circuit in a list of races: its outline, name and flag.</summary>
public class UIMiniTrackEntry : UIElement
{
    public CircuitOutlineGraphic outline;
    public Label trackName;
    public Flag flag;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Outline", out outline).AlongLeft(60, 6, 8, 8);
        ui.Flag(out flag, 20).At(74, 12, 20, 14);
        ui.Text(out trackName, "", TextStyles.NameSmall).AlongTop(18, 34, 74, 4).ShrinkToFit(11);
    }

    public void Setup(ChampionshipData.CircuitAndLayout race)
    {
        // A race names its circuit by location and layout, and both are needed to find it. If no
        // circuit matches, the entry keeps what it showed before.
        if (Game.instance.circuitManager.GetCircuitByLocationNameLayout(race.circuit, race.layout) is not { } circuit)
            return;
        outline.Outline = CircuitDetailsLookup.GetOutline(circuit);
        trackName.SetLocalisedText(circuit.Name);
        flag.SetNationality(circuit.Country);
    }
}
