/// <summary>Explains the rules of the championship, series or tournament whose page is open.</summary>
public class ChampionshipOverviewDialogBox : UIDialogBox
{
    /// <summary>
    /// Layout creates these three parts and Show fills them. The first two are attached to the
    /// dialog's own panel, and their labels and pictures are spread over the header and the facts
    /// below it. The third is a separate block of the content.
    /// </summary>
    public UIChampionship championship;
    public UISeries series;
    public UITournamentRules tournament;
    public Button viewButton;
    /// <summary>
    /// Show switches each of these lists as a whole, so a node that belongs to one mode only has to
    /// be in the matching list, or it stays visible in both.
    /// </summary>
    public Node[] championshipObjects, tournamentOnlyNodes;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        closesWithPage = true;
        // These get their values inside nested callbacks, which the compiler can't follow, hence
        // the placeholder nulls. The lists at the end of Layout read them, so the callbacks must
        // have run by then.
        Node careerHeader = null!, tournamentHeader = null!;
        // Both components have to exist before the picture is laid out, because the calls below
        // write straight into their fields.
        championship = dialog.Panel.Node.Add<UIChampionship>();
        series = dialog.Panel.Node.Add<UISeries>();
        dialog.Picture(picture =>
        {
            picture.Box(place =>
            {
                place.Put("Trophy", out series.trophy).Fill(330, 0, 0, 0);
                place.Put("Class", out championship.classBackground).At(92, 24, 72, 52);
                place.ChampionshipLogo(out championship.championshipLogo).At(24, 20, 60, 60);
                place.Title(out championship.championshipName).At(24, 90, 380, 40).ShrinkToFit(24);
                place.Row(row =>
                {
                    row.TextLine(out series.seriesName, "", TextColour.Bone);
                    row.TextLine("·", TextColour.Soft);
                    row.TextLine(out championship.carCategory, "", TextColour.Bone);
                }, 6).At(24, 130, 380, 23);
            }).Fill().GetNode(out careerHeader);
            // Fills the same area as the career header above, so only one of the two may be active
            // at a time.
            picture.Box(place =>
            {
                place.Put<TrophyGraphic>("Cup", out var trophy).Right(64, 24, 140, 136);
                trophy.TrophyName = "GoldCup";
                place.Title(Texts.Tournament).At(24, 106, 340, 40).ShrinkToFit(24);
            }).Fill().GetNode(out tournamentHeader);
        }, 176);
        dialog.Close(out var closeButton);
        dialog.Content.Space(144);
        dialog.Content.Column(factsColumn =>
        {
            factsColumn.Row(row =>
            {
                row.TextLine(out championship.promotionLabel).Grow();
                row.Name(out championship.pointsLabel);
            }).Height(26);
            factsColumn.Bar(out championship.pointsSlider, 8);
            factsColumn.Space(4);
            factsColumn.ValueRow(out championship.firstPlaceReward, Texts.FirstPlace);
            factsColumn.ValueRow(out championship.promotionBonus, Texts.PromotionBonus).GetNode(out var bonus);
            championship.careerProgressionObject = [bonus];
            factsColumn.ValueRow(out championship.difficulty, Texts.Difficulty);
        }, 8).GetNode(out var careerFacts);
        dialog.Content.Add(out tournament).GetNode(out var tournamentRulesNode);
        dialog.Buttons(buttons =>
        {
            backButtons = [closeButton, buttons.Second(Texts.Close).GetFirstButton()];
            viewButton = buttons.MainButton(Texts.ViewTiers).GetFirstButton();
        });
        // The button to view the tiers is in this list, so a tournament leaves only the ways to
        // close the dialog.
        championshipObjects = [careerHeader, careerFacts, viewButton.Node];
        tournamentOnlyNodes = [tournamentHeader, tournamentRulesNode];
        viewButton.Clicked.AddPermanent(OnViewAllSeriesButton);
    });

    public void Show(GameModes gameMode)
    {
        if (gameMode is GameModes.Tournament or GameModes.Championship)
        {
            GameUtility.SetActive(championshipObjects, gameMode == GameModes.Championship);
            GameUtility.SetActive(tournamentOnlyNodes, gameMode == GameModes.Tournament);
        }
        if (gameMode == GameModes.Tournament) tournament.Setup();
        // Read in every mode, so the player must exist even when a tournament is shown.
        var progress = Game.instance.player.playerChampionshipData;
        if (gameMode == GameModes.Championship)
        {
            championship.Setup(progress.currentChampionship);
            series.Setup(progress.currentSeries);
        }
        Open();
    }

    /// <summary>
    /// A player in the end game is taken to the overview of ranks, and anyone else to the choice of
    /// series.
    /// </summary>
    private void OnViewAllSeriesButton()
    {
        UIManager.instance.ChangeScreen(Game.instance.playerRank.IsInEndGame()
            ? UIScreenType.RankOverviewScreen
            : UIScreenType.SeriesSelectScreen);
        Hide();
    }
}
