/*
 * Builds the views of an engineer and fills them with his data. A page first runs a layout method
 * or assigns the fields itself, which decides what there is to fill. SetupLeadEngineer,
 * SetupApplicant and Show then all end in SetupCommon, which writes to the elements that exist and
 * passes over the others. Comparing two engineers is a separate step: ShowSkillDifferencesToOther
 * fills labels that SetupCommon never touches, so it has to be called again whenever the engineer
 * shown changes.
 */
using Career;

/// <summary>
/// Shows an engineer's data in the labels and pictures of a page. The page sets only the fields that it needs.
/// </summary>
public class UIEngineer : Component
{
    public Label role, fullName, firstName, lastName, ovr, rarityText, bonusName, bonusDescription, racesRemainingText;
    public UICharacterPortrait portrait;
    public Flag flag;
    public Node contractExpired;
    /// <summary>
    /// The index is the skill's index in UIEngineerStatBar. SetupCommon loops over this array's
    /// length, so a layout without skills leaves it empty.
    /// </summary>
    public Label[] stats = [];
    /// <summary>
    /// Show how much better or worse the engineer is than another one: first in the rating, then in each skill.
    /// </summary>
    public Label[] differenceToOtherEngineerLabels = [];
    /// <summary>
    /// Has no data source of its own: SetupCommon copies its look from the portrait, so a page that
    /// uses this needs a portrait too, even a hidden one.
    /// </summary>
    public HeadPortrait head;
    public SlantedBackground ovrBackground;
    public Icon bonusIcon;
    public SegmentedBar racesRemaningSlider;
    public UIPurchaseButton renewButton;

    private static Headquarters PlayersHeadquarters => Game.instance.headquarters;

    /// <summary>
    /// Lays out the engineer's face, name, skills and rating in one line, and his bonus and contract in the next.
    /// </summary>
    public void LayoutSummary(UIBuilder ui)
    {
        ui.Row(summaryRow =>
        {
            summaryRow.Add(out portrait).Size(72, 62);
            summaryRow.Column(namesColumn =>
            {
                namesColumn.Small(out role);
                namesColumn.Name(out fullName).Height(22).ShrinkToFit(14);
                namesColumn.Row(skillsRow =>
                {
                    // The array has to exist before the loop, because each label is stored
                    // straight into its element.
                    stats = new Label[3];
                    for (var i = 0; i < stats.Length; i++)
                    {
                        skillsRow.Icon(UIEngineerStatBar.SkillNamesAndIcons[i].Sign, 14, TextColour.Faint);
                        skillsRow.Small(out stats[i], "", TextColour.Bone)
                            .Width(i == UIEngineerStatBar.PitStopSkill ? 36 : 20);
                    }
                }, 5).Height(18);
            }, 0).Grow();
            summaryRow.Title(out ovr);
            summaryRow.Name(out var ratingDifferenceLabel).Hidden();
            // With a single label, a comparison shows the difference in rating and no skills. The
            // label stays hidden until ShowSkillDifferencesToOther gives it a text.
            differenceToOtherEngineerLabels = [ratingDifferenceLabel];
        }, 14).Height(62);
        fullName.IsPlainText = true;
        LayoutContract(ui);
    }

    /// <summary>
    /// Lays out a large portrait in front of the team's colours, with the engineer's rating and name.
    /// </summary>
    /// <param name="areaHeight">The height of the area.</param>
    public void LayoutPortrait(UIBuilder head, float areaHeight = 200)
    {
        // Here "head" is the builder passed in and hides the field of the same name, which this
        // layout leaves unset.
        head.Put<PanelGradientBackground>("Sky", out var sky).Fill();
        sky.Kind = PanelGradientKind.TeamColour;
        sky.Head = true;
        sky.Team = Theme.Mix(UICharacterPortraitBody.PlayersStaffColours.Primary, Theme.NeutralBackgroundColour,
            .35f);
        // The portrait is a square 4 units smaller than the area: 196 by 196 at the default height
        // of 200.
        head.Box(frame => frame.Add(out portrait).Right(30, 2, areaHeight - 4, areaHeight - 4)).Clipped();
        portrait.body.picture.Crop = Crop.FullWidthBust;
        head.DarkenPortraitBottom();
        head.LargeText(out ovr).At(24, 10, 140, 84);
        // The role and name keep their distance from the bottom, while the rating stays at the top
        // and ends at 10 + 84 = 94. At the default height the role starts at 100; in an area lower
        // than 194 it would overlap the rating.
        head.TextLine(out role, "", TextColour.Bone).At(24, areaHeight - 100, 280, 23);
        head.Title(out fullName).At(24, areaHeight - 76, 360, 44).ShrinkToFit(20);
        fullName.IsPlainText = true;
    }

    /// <summary>
    /// LayoutTableRow doesn't apply this height itself. Its lowest texts end at 96 (73 + 23 and 78
    /// + 18), so a lower row has to leave room for them.
    /// </summary>
    public const float RowHeight = 116;
    /// <summary>
    /// Headers and rows share these positions, which keeps them lined up. Skill i starts at 532 + i
    /// * 122, so at 532, 654 and 776; the rating column ends at 530, just before the first.
    /// </summary>
    private const float RatingX = 408, FirstSkillX = 532, SkillColumnWidth = 122;

    /// <summary>Lays out the column headers for <see cref="LayoutTableRow"/>.</summary>
    public static void LayoutColumnHeaders(UIBuilder headers)
    {
        headers.Text(out _, Texts.Overall, TextStyles.NameSmall, TextColour.Soft).At(RatingX, 0, SkillColumnWidth, 18)
            .ShrinkToFit(12);
        // Makes a header for each entry of the skill table, while LayoutTableRow has three fixed
        // cells. A new skill needs a change in both.
        for (var i = 0; i < UIEngineerStatBar.SkillNamesAndIcons.Length; i++)
        {
            var (name, iconName) = UIEngineerStatBar.SkillNamesAndIcons[i];
            headers.Row(head =>
            {
                head.Icon(iconName, 16, TextColour.Faint);
                head.Text(out _, name, TextStyles.NameSmall, TextColour.Soft).Grow().ShrinkToFit(12);
            }, 6).At(FirstSkillX + i * SkillColumnWidth, 0, SkillColumnWidth - 8, 18);
        }
    }

    /// <summary>
    /// Lays out a row of a table: the engineer's face, name and bonus, then his rating and skills in columns.
    /// </summary>
    public void LayoutTableRow(UIBuilder row)
    {
        stats = new Label[3];
        // One label for the rating at index 0, then one for each of the three skills.
        differenceToOtherEngineerLabels = new Label[4];
        // Never seen, but needed: SetupCommon sets the engineer's face on this portrait and then
        // hands its look to the head. Without it, the head would not be updated.
        row.Add(out portrait).Hidden();
        row.Put("Head", out head).AlongLeft(124);
        head.Corner = Theme.PanelCornerRadius;
        row.TextLine(out firstName).At(144, 17, 250, 23);
        row.Heading(out lastName).At(144, 39, 250, 26).ShrinkToFit(16);
        firstName.IsPlainText = lastName.IsPlainText = true;
        row.Row(bonus =>
        {
            bonus.Icon(out bonusIcon, "upgrade", 16, TextColour.Good);
            bonus.TextLine(out bonusName, "", TextColour.Bone).Grow();
        }, 6).At(144, 73, 250, 23);
        row.Row(rating =>
        {
            rating.Tag(out ovr).Pad(10, 0, 10, 0).Size(62, 36).GetComponent(out ovrBackground);
            ovr.Style = TextStyles.Title;
            rating.Name(out differenceToOtherEngineerLabels[0]);
        }).At(RatingX, 38, SkillColumnWidth, 40);
        row.Text(out rarityText, "", TextStyles.NameSmall).At(RatingX, 78, SkillColumnWidth - 8, 18).ShrinkToFit(11);
        for (var i = 0; i < stats.Length; i++)
        {
            // A copy for each pass, because the callback would otherwise share the loop's variable
            // and depend on when it runs.
            var skill = i;
            row.Row(skillCell =>
            {
                skillCell.Heading(out stats[skill]);
                skillCell.Name(out differenceToOtherEngineerLabels[skill + 1]);
            }).At(FirstSkillX + i * SkillColumnWidth, 45, SkillColumnWidth, 26);
        }
    }

    /// <summary>Lays out the engineer's bonus, and how long his contract lasts.</summary>
    public void LayoutContract(UIBuilder ui)
    {
        ui.Row(bonus =>
        {
            // The icon given here is replaced in SetupCommon by that of the engineer's bonus.
            bonus.Icon(out bonusIcon, "upgrade", 18, TextColour.Good);
            bonus.TextLine(out bonusName, "", TextColour.Bone).Grow().ShrinkToFit(12);
            bonus.TextLine(out racesRemainingText);
        }, 8).Height(32);
    }

    public void SetupLeadEngineer()
    {
        // Without a lead engineer this changes nothing on the page; the button below then gets a
        // price of 0 and can't be pressed.
        SetupCommon(PlayersHeadquarters.engineerManager.engineer);
        if (renewButton == null) return;
        renewButton.Setup(
            new() { title = Texts.RenewContract, money = PlayersHeadquarters.engineerManager.engineer?.signOnFee ?? 0 },
            () => HeadquartersUpgrade.RenewEngineer(), true);
        // True with one race or none left, false with two or more and also when there is no
        // engineer.
        var isLastContractRace = PlayersHeadquarters.engineerManager.engineer is { contractRaces: < 2 };
        renewButton.button.Interactable = isLastContractRace;
        // Has to follow Setup, which is given the usual title.
        if (!isLastContractRace) renewButton.title.SetLocalisedText(Texts.RenewsInLastRace);
    }

    public void SetupApplicant(int inSlot) => Show(PlayersHeadquarters.engineerManager.GetApplicant(inSlot));

    /// <summary>
    /// Given null, it leaves the page as it was, so the previous engineer stays visible unless the
    /// caller hides him. The lead engineer is recognised here too and gets his role label and his
    /// own remaining races.
    /// </summary>
    public void Show(Engineer? engineer) => SetupCommon(engineer);

    /// <summary>
    /// Differences are seen from the first engineer: a rating of 80 against 75 is passed on as a
    /// gain of 5. Without another engineer, the labels are emptied and hidden.
    /// </summary>
    public void ShowSkillDifferencesToOther(Engineer engineer, Engineer? other)
    {
        for (var i = 0; i < differenceToOtherEngineerLabels.Length; i++)
        {
            if (other == null)
                differenceToOtherEngineerLabels[i].Text = "";
            else if (i == 0)
                differenceToOtherEngineerLabels[i].ShowGain(engineer.ovr - other.ovr);
            else
                UIEngineerStatBar.Compare(differenceToOtherEngineerLabels[i], engineer, other, i - 1);
            // Goes by the text, so a comparison that writes nothing hides its label as well.
            differenceToOtherEngineerLabels[i].SetActive(differenceToOtherEngineerLabels[i].Text.Length > 0);
        }
    }

    private void SetupCommon(Engineer? engineer)
    {
        if (engineer == null) return;
        var person = engineer.profileData;
        var isLeadEngineer = engineer == PlayersHeadquarters.engineerManager.engineer;
        var maxContractRaces = PlayersHeadquarters.bonuses.GetEngineerContractRaceCount();
        // For an applicant, shows the length of the contract that the factory would offer him now.
        var races = isLeadEngineer ? engineer.contractRaces : maxContractRaces;
        role?.SetActive(isLeadEngineer);
        role?.SetLocalisedText(Texts.LeadEngineer, new TeamEngineer(engineer));
        GameUtility.SetOptionalText(fullName, person.FullName());
        GameUtility.SetOptionalText(firstName, person.FirstName);
        GameUtility.SetOptionalText(lastName, person.LastName);
        GameUtility.SetOptionalTextIntValue(ovr, engineer.ovr);
        // Whoever sets the background must also set the rating label, which is used here without a
        // check. The text colour is derived from the background, so it comes second.
        if (ovrBackground != null)
        {
            ovrBackground.Color = RatingColours.GetSkillColour(engineer.ovr);
            ovr.Color = Theme.GetTextColourOn(ovrBackground.Color);
        }
        // If the nationality isn't found, the flag keeps what it showed before.
        if (Services.Current.PeopleGenerationData.nationalitiesDatabase.GetNationalityByID(person.Nationality) is
            { } country)
            flag?.SetNationality(country.GetName());
        portrait?.SetEngineerPortrait(person.PortraitData);
        if (head != null && portrait != null)
        {
            // Relies on the portrait having been given this engineer's face just above; done
            // earlier, it would copy the previous one.
            head.Look = portrait.body.picture.Look;
            head.Quality = (int)engineer.GetRarity();
        }
        if (rarityText != null)
        {
            rarityText.Text = RarityNames.GetName((int)engineer.GetRarity());
            rarityText.Color = Theme.Mix(Theme.GetRarityColours((int)engineer.GetRarity()).Light, Theme.Bone, .35f);
        }
        racesRemainingText?.SetLocalisedText(Texts.ContractRacesLeft, races);
        if (racesRemainingText != null) racesRemainingText.Color = races < 1 ? Theme.Bad : Theme.SoftTextColour;
        // In the first tier, the engineer's contract doesn't run out.
        var canContractRunOut = Game.instance.player.playerChampionshipData.currentSeriesID > 0;
        GameUtility.SetActive(racesRemainingText, canContractRunOut);
        GameUtility.SetActive(racesRemaningSlider, canContractRunOut);
        GameUtility.SetActive(contractExpired, races < 1);
        for (var i = 0; i < stats.Length; i++)
        {
            stats[i].Text = UIEngineerStatBar.FormatValue(engineer, i);
            stats[i].Color = UIEngineerStatBar.GetColour(engineer, i);
        }
        if (racesRemaningSlider != null)
        {
            // The lead engineer may have more races left than a new contract would give. With a
            // maximum of 5, 3 races fill 3 of 5 segments, and 7 races give 7 segments, all filled.
            // A negative count fills none.
            racesRemaningSlider.Count = Math.Max(maxContractRaces, races);
            racesRemaningSlider.FilledCount = Math.Max(0, races);
        }

        var bonus = Game.instance.titleDataManager.careerBalancingTables.Engineers.GetBonus(engineer.bonusID);
        // The icon is hidden both when no bonus is found and when its value is 0. The name and
        // description below don't depend on the value.
        GameUtility.SetActive(bonusIcon?.Node, bonus is { value: not 0 });
        if (bonusIcon != null)
        {
            bonusIcon.Name = ProjectIcons.Icon(bonus?.icon ?? "");
            bonusIcon.Color = bonus?.isNegTrait == true ? Theme.Bad : Theme.Good;
        }
        GameUtility.SetOptionalTextLocalise(bonusName, bonus?.nameID);
        GameUtility.SetOptionalTextLocalise(bonusDescription, bonus?.description);
    }
}
