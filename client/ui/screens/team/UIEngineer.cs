using Career;

/// <summary>
/// Shows facts about an engineer in a page's labels and pictures. As
/// with <see cref="UIDriver"/>, the page sets only those that it wants.
/// </summary>
public class UIEngineer : Component
{
    public Label role, fullName, firstName, lastName, ovr, rarityText, bonusName, bonusDescription, racesRemainingText;
    public UICharacterPortrait portrait;
    public Flag flag;
    public Node contractExpired;
    public Label[] stats = [];
    /// <summary>The differences from another engineer: in the rating, then in each skill.</summary>
    public Label[] gains = [];
    public HeadPicture head;
    public PlateGraphic ovrBackground;
    public Icon bonusIcon;
    public Segments racesRemaningSlider;
    public UIPurchaseButton renewButton;

    private static Headquarters Factory => Game.instance.headquarters;

    /// <summary>Lays out the engineer's face, name, skills and rating in one line, and his bonus and contract in the next.</summary>
    public void Lay(Ui ui)
    {
        ui.Row(who =>
        {
            who.Add(out portrait).Size(72, 62);
            who.Column(names =>
            {
                names.Small(out role);
                names.Name(out fullName).Tall(22).ShrinkToFit(14);
                names.Row(skills =>
                {
                    stats = new Label[3];
                    for (var i = 0; i < stats.Length; i++)
                    {
                        skills.Icon(UIEngineerStatBar.Skills[i].Sign, 14, TextColour.Faint);
                        skills.Small(out stats[i], "", TextColour.Bone).Wide(i == UIEngineerStatBar.PitStop ? 36 : 20);
                    }
                }, 5).Tall(18);
            }, 0).Grow();
            who.Title(out ovr);
            who.Name(out var gain).Hidden();
            gains = [gain];
        }, 14).Tall(62);
        fullName.Plain = true;
        LayContract(ui);
    }

    /// <summary>Lays out a large portrait in front of the team's colours, with the engineer's rating and name.</summary>
    /// <param name="tall">The height of the area.</param>
    public void LayHead(Ui head, float tall = 200)
    {
        head.Put<FieldGraphic>("Sky", out var sky).Fill();
        (sky.Kind, sky.Head, sky.Team) = (Field.Team, true, Theme.Mix(UICharacterPortraitBody.PlayersColours()?.Primary ?? Theme.Dark4, Theme.Dark4, .35f));
        head.Box(frame => frame.Add(out portrait).Right(30, 2, tall - 4, tall - 4)).Clipped();
        portrait.body.picture.Crop = Crop.Bust;
        head.NameShade();
        head.Numeral(out ovr).At(24, 10, 140, 84);
        head.TextLine(out role, "", TextColour.Bone).At(24, tall - 100, 280, 23);
        head.Title(out fullName).At(24, tall - 76, 360, 44).ShrinkToFit(20);
        fullName.Plain = true;
    }

    public const float RowHeight = 116;
    private const float Rating = 408, FirstSkill = 532, SkillWide = 122;

    /// <summary>Lays out the column headers for <see cref="LayRow"/>.</summary>
    public static void LayHeads(Ui heads)
    {
        heads.Text(out _, Texts.Overall, TextStyles.NameS, TextColour.Soft).At(Rating, 0, SkillWide, 18).ShrinkToFit(12);
        for (var i = 0; i < UIEngineerStatBar.Skills.Length; i++)
        {
            var (name, iconName) = UIEngineerStatBar.Skills[i];
            heads.Row(head =>
            {
                head.Icon(iconName, 16, TextColour.Faint);
                head.Text(out _, name, TextStyles.NameS, TextColour.Soft).Grow().ShrinkToFit(12);
            }, 6).At(FirstSkill + i * SkillWide, 0, SkillWide - 8, 18);
        }
    }

    /// <summary>Lays out a row of a table: the engineer's face, name and bonus, then his rating and skills in columns.</summary>
    public void LayRow(Ui row)
    {
        (stats, gains) = (new Label[3], new Label[4]);
        row.Add(out portrait).Hidden();
        row.Put("Head", out head).AlongLeft(124);
        head.Corner = Theme.PanelCorner;
        row.TextLine(out firstName).At(144, 17, 250, 23);
        row.Heading(out lastName).At(144, 39, 250, 26).ShrinkToFit(16);
        firstName.Plain = lastName.Plain = true;
        row.Row(bonus =>
        {
            bonus.Icon(out bonusIcon, "upgrade", 16, TextColour.Good);
            bonus.TextLine(out bonusName, "", TextColour.Bone).Grow();
        }, 6).At(144, 73, 250, 23);
        row.Row(rating =>
        {
            rating.Plate(out ovr).Pad(10, 0, 10, 0).Size(62, 36).Part(out ovrBackground);
            ovr.Style = TextStyles.Title;
            rating.Name(out gains[0]);
        }).At(Rating, 38, SkillWide, 40);
        row.Text(out rarityText, "", TextStyles.NameS).At(Rating, 78, SkillWide - 8, 18).ShrinkToFit(11);
        for (var i = 0; i < stats.Length; i++)
        {
            var skill = i;
            row.Row(figure =>
            {
                figure.Heading(out stats[skill]);
                figure.Name(out gains[skill + 1]);
            }).At(FirstSkill + i * SkillWide, 45, SkillWide, 26);
        }
    }

    /// <summary>Lays out the engineer's bonus, and how long his contract lasts.</summary>
    public void LayContract(Ui ui)
    {
        ui.Row(bonus =>
        {
            bonus.Icon(out bonusIcon, "upgrade", 18, TextColour.Good);
            bonus.TextLine(out bonusName, "", TextColour.Bone).Grow().ShrinkToFit(12);
            bonus.TextLine(out racesRemainingText);
        }, 8).Tall(32);
    }

    public void SetupLeadEngineer()
    {
        SetupCommon(Factory.engineerManager.engineer);
        if (renewButton == null) return;
        renewButton.Setup(new() { title = Texts.RenewContract, money = Factory.engineerManager.engineer?.signOnFee ?? 0 }, () => HeadquartersUpgrade.RenewEngineer(), true);
        var ends = Factory.engineerManager.engineer is { contractRaces: < 2 };
        renewButton.button.Interactable = ends;
        if (!ends) renewButton.title.SetLocalisedText(Texts.RenewsInLastRace);
    }

    public void SetupApplicant(int inSlot) => Show(Factory.engineerManager.GetApplicant(inSlot));

    public void Show(Engineer? engineer) => SetupCommon(engineer);

    public void CompareWith(Engineer engineer, Engineer? other)
    {
        for (var i = 0; i < gains.Length; i++)
        {
            if (other == null) gains[i].Text = "";
            else if (i == 0) gains[i].ShowGain(engineer.ovr - other.ovr);
            else UIEngineerStatBar.Compare(gains[i], engineer, other, i - 1);
            gains[i].SetActive(gains[i].Text.Length > 0);
        }
    }

    private void SetupCommon(Engineer? engineer)
    {
        if (engineer == null) return;
        var (person, isLead, longest) = (engineer.profileData, engineer == Factory.engineerManager.engineer, Factory.bonuses.GetEngineerContractRaces());
        // An applicant has no contract yet, so this shows the length that the factory would offer him now.
        var races = isLead ? engineer.contractRaces : longest;
        role?.SetActive(isLead);
        role?.SetLocalisedText(Texts.LeadEngineer, new TeamEngineer(engineer));
        GameUtility.SetOptionalText(fullName, person.FullName());
        GameUtility.SetOptionalText(firstName, person.FirstName);
        GameUtility.SetOptionalText(lastName, person.LastName);
        GameUtility.SetOptionalTextIntValue(ovr, engineer.ovr);
        if (ovrBackground != null)
        {
            ovrBackground.Color = LevelColours.OfSkill(engineer.ovr);
            ovr.Color = Theme.TextOn(ovrBackground.Color);
        }
        if (Services.Current.Database.nationalitiesDatabase.GetNationalityByID(person.Nationality) is { } country) flag?.SetNationality(country.GetName());
        portrait?.SetEngineerPortrait(person.PortraitData);
        if (head != null && portrait != null) (head.Look, head.Quality) = (portrait.body.picture.Look, (int)engineer.GetRarity());
        if (rarityText != null)
        {
            rarityText.Text = QualityNames.Of((int)engineer.GetRarity());
            rarityText.Color = Theme.Mix(Theme.Quality((int)engineer.GetRarity()).Light, Theme.Bone, .35f);
        }
        racesRemainingText?.SetLocalisedText(Texts.ContractRacesLeft, races);
        if (racesRemainingText != null) racesRemainingText.Color = races < 1 ? Theme.Bad : Theme.Bone2;
        // In the first tier, the engineer's contract doesn't run out.
        var runs = Game.instance.player.playerChampionshipData.currentSeriesID > 0;
        GameUtility.SetActive(racesRemainingText, runs);
        GameUtility.SetActive(racesRemaningSlider, runs);
        GameUtility.SetActive(contractExpired, races < 1);
        for (var i = 0; i < stats.Length; i++) (stats[i].Text, stats[i].Color) = (UIEngineerStatBar.WorthOf(engineer, i), UIEngineerStatBar.ColourOf(engineer, i));
        if (racesRemaningSlider != null)
            (racesRemaningSlider.Count, racesRemaningSlider.Filled) = (Math.Max(longest, races), Math.Max(0, races));

        var bonus = Game.instance.titleDataManager.career.Engineers.GetBonus(engineer.bonusID);
        GameUtility.SetActive(bonusIcon?.Node, bonus is { value: not 0 });
        if (bonusIcon != null) (bonusIcon.Name, bonusIcon.Color) = (ProjectLooks.Icon(bonus?.icon ?? ""), bonus?.isNegTrait == true ? Theme.Bad : Theme.Good);
        GameUtility.SetOptionalTextLocalise(bonusName, bonus?.nameID);
        GameUtility.SetOptionalTextLocalise(bonusDescription, bonus?.description);
    }
}
