/// <summary>
/// Shows facts about a circuit in a page's labels and icons. The page sets only those for which it has room.
/// </summary>
public class UIHomeScreenCircuitDetails : Component
{
    public Label trackName, trackLayout, chanceOfRain, climate, trackTip;
    public Label[] trackBio = [], tyres = [];
    public Flag flag;
    public CircuitOutlineGraphic trackOutline;
    public TyreIcon[] tyreIcons = [];
    public UITrackTrait trackTrait;
    public Button infoButton;
    public Node wetRaceContainer, chanceOfRainContainer;
    private Circuit? mCircuit;
    private Career.EventChampionshipData? mEvent;
    private int? mRainChance;

    public Circuit? circuit => mCircuit;

    protected override void OnDeactivate() => mCircuit = null;

    /// <summary>Lays out the weather on the circuit and the tyres that it offers.</summary>
    public void LayoutWeatherAndTyres(UIBuilder factsArea) => LayoutWeatherAndTyres(factsArea, true);

    /// <param name="shouldShowTyreNames">
    /// Whether the tyres' names are shown. Without them, the tyres also fit beside the weather in a narrow column.
    /// </param>
    public void LayoutWeatherAndTyres(UIBuilder factsArea, bool shouldShowTyreNames)
    {
        tyreIcons = new TyreIcon[3];
        tyres = new Label[shouldShowTyreNames ? 3 : 0];
        factsArea.Column(weather =>
        {
            weather.Small(Texts.Weather);
            weather.Row(LayoutWeather).Height(36);
        }, 4).Grow();
        factsArea.Column(set =>
        {
            set.Small(Texts.Tyres);
            set.Row(row =>
            {
                for (var i = 0; i < 3; i++)
                {
                    row.Put("Tyre", out tyreIcons[i]).Size(32, 32);
                    if (shouldShowTyreNames) row.Text(out tyres[i], "", TextStyles.NameSmall, TextColour.Soft);
                }
            }, 6).Height(36);
        }, 4);
        factsArea.IconButton(out infoButton, "info", 48);
        infoButton.Clicked.AddPermanent(OnInfoButton);
    }

    /// <summary>Lays out the circuit's climate and its chance of rain.</summary>
    public void LayoutWeather(UIBuilder row)
    {
        row.Name(out climate);
        LayoutRainChance(row);
        row.Name(Texts.RainForSure).GetNode(out wetRaceContainer);
    }

    public void LayoutRainChance(UIBuilder row) => row.Row(chanceRow =>
    {
        chanceRow.Icon("rain", 20, TextColour.Soft);
        chanceRow.Text(out chanceOfRain, "", TextStyles.NameMedium, TextColour.Soft);
    }, 4).FitToContent(true, false).Pad(8, 0, 0, 0).Height(24).GetNode(out chanceOfRainContainer);

    /// <param name="eventData">
    /// The event to which the race belongs, with its own weather and rules; null for other races.
    /// </param>
    /// <param name="rain">
    /// The chance of rain in per cent if a player has chosen it; null to use the circuit's own.
    /// </param>
    public void Setup(Circuit? inCircuit, Career.EventChampionshipData? eventData = null, int? rain = null)
    {
        if (inCircuit == null) return;
        mCircuit = inCircuit;
        mEvent = eventData;
        mRainChance = rain;
        // The tutorial's races are always dry, whatever the circuit's climate.
        var championship = Game.instance.player.playerChampionshipData?.currentChampionship;
        var usualRainChance = championship?.IsTutorialChampionship() == true ? 0
            : eventData is { isWet: true } ? 100
            : inCircuit.RainChance;
        rain ??= usualRainChance;
        GameUtility.SetActive(wetRaceContainer, rain > 99);
        GameUtility.SetActive(chanceOfRainContainer, rain < 100);
        trackName?.SetLocalisedText(inCircuit.Name);
        GameUtility.SetOptionalText(trackLayout, inCircuit.GetTrackVariation());
        flag?.SetNationality(inCircuit.Country);
        GameUtility.SetOptionalText(chanceOfRain, $"{rain}%");
        climate?.SetLocalisedText(CircuitDetailsLookup.Climate(inCircuit.Climate));

        var rules = championship == null
            ? null
            : Game.instance.titleDataManager.GetRules(eventData?.ruleset ?? championship.Ruleset);
        // Events without pit stops are driven on all-weather tyres.
        int[] compounds = eventData != null && rules is { pitting: false } ? [(int)Compound.AllWeather]
            : rules?.GetDryCompoundCount() == 2 ? [inCircuit.T1, inCircuit.T3]
            : [inCircuit.T1, inCircuit.T2, inCircuit.T3];
        for (var i = 0; i < tyreIcons.Length; i++)
        {
            tyreIcons[i].SetActive(i < compounds.Length);
            if (i < compounds.Length) tyreIcons[i].Compound = compounds[i];
        }
        for (var i = 0; i < tyres.Length; i++)
        {
            tyres[i].SetActive(i < compounds.Length);
            if (i < compounds.Length) tyres[i].SetLocalisedText(TyreSet.GetNameKey((Compound)compounds[i]));
        }
        if (trackOutline != null) trackOutline.Outline = CircuitDetailsLookup.GetOutline(inCircuit);
        var trait = Game.instance.traitManager.GetTrackTrait(inCircuit.Trait);
        GameUtility.SetActive(trackTrait, trait != null);
        if (trait != null)
            trackTrait?.Setup(trait.name, trait.description, trait.icon[(trait.icon.IndexOf('_') + 1)..]);
        foreach (var text in trackBio) text.SetLocalisedText(inCircuit.Bio);
        trackTip?.SetLocalisedText(inCircuit.Tip);
    }

    public void OnInfoButton()
    {
        if (mCircuit != null)
            UIManager.instance.dialogBoxManager.GetDialog<TrackInfoDialogBox>()?.Show(mCircuit, mRainChance, mEvent);
    }
}

/// <summary>Everything about a circuit: its outline, its weather and tyres, its special trait, and a tip.</summary>
public class TrackInfoDialogBox : UIDialogBox
{
    public UIHomeScreenCircuitDetails trackInfo;

    protected override void Layout(UIBuilder ui) => ui.LayoutListDialog(dialog =>
    {
        closesWithPage = true;
        var track = trackInfo = dialog.Panel.Node.Add<UIHomeScreenCircuitDetails>();
        dialog.Picture(picture =>
        {
            picture.Put("Circuit", out track.trackOutline).Fill(96, 26, 96, 30);
            track.trackOutline.Next = true;
            picture.Flag(out track.flag, 40).At(24, 24, 40, 28);
        }, 270);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];

        var content = dialog.Content;
        content.Space(206);
        content.Row(row =>
        {
            row.Title(out track.trackName).Grow();
            row.Tag(out track.trackLayout, "", Theme.NeutralBackgroundColour).FitToContent(true, false);
        }).Height(40);
        content.Body(out var circuitDescription, "", TextColour.Bone);
        track.trackBio = [circuitDescription];
        content.Row(track.LayoutWeatherAndTyres, 24).Pad(16, 12, 16, 12).On(Surface.SunkenArea).Height(84);
        // Hides the button for more information about the circuit, because it would only open this dialog again.
        track.infoButton.SetActive(false);
        content.Add(out track.trackTrait).Height(44);
        content.Row(tip =>
        {
            tip.Icon("info", 20, TextColour.Faint);
            tip.Body(out track.trackTip).Grow();
        }, 12).Height(48);
    });

    /// <param name="rain">
    /// The chance of rain in per cent if a player has chosen it; null to use the circuit's own.
    /// </param>
    /// <param name="eventData">The event to which the race on this circuit belongs; null for other races.</param>
    public void Show(Circuit circuit, int? rain = null, Career.EventChampionshipData? eventData = null)
    {
        Open();
        trackInfo.Setup(circuit, eventData, rain);
    }
}

/// <summary>A race in a list of races. The race that is driven next is larger than the others.</summary>
public class UIRaceScreenRosterEntry : Component
{
    public Node activeObject, inactiveObject, noResultObject;
    public UIHomeScreenCircuitDetails activeCircuitDetails, inactiveCircuitDetails;
    public Label[] rosterNumber = [];
    public Label position;

    public void Setup(Circuit circuit, bool isNextRace, int index)
    {
        GameUtility.SetActive(activeObject, isNextRace);
        GameUtility.SetActive(inactiveObject, !isNextRace);
        (isNextRace ? activeCircuitDetails : inactiveCircuitDetails)?.Setup(circuit);
        GameUtility.SetActive(noResultObject, true);
        foreach (var label in rosterNumber) label.SetLocalisedText(Texts.RaceNumber, index + 1);
    }
}
