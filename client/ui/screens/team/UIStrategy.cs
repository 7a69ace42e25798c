using Career;

/// <summary>The face of a strategy: a picture, its name and what it does.</summary>
public class UIStrategy : UIElement
{
    public StrategyPicture image;
    public Label title, description;
    private static PlayerChampionship Place => Game.instance.player.playerChampionshipData;

    /// <summary>Newcomers race without choosing one.</summary>
    public static bool AreOpen => Place.currentSeriesID >= Game.instance.titleDataManager.balanceDataTable.strategiesUnlockTier;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 66;
        ui.Node.Add<SurfaceLook>().Kind = Surface.Well;
        ui.Put("Picture", out image).AlongLeft(92);
        ui.Column(words =>
        {
            words.Name(out title);
            words.Small(out description);
        }, 0, Align.Centre).Fill(108, 0, 16);
    }

    public void Setup(StrategyInventoryItem item)
    {
        if (item.data is { } data) Setup(data);
    }

    public virtual void Setup(StrategyBalanceData item)
    {
        if (item.trait is not { } trait) return;
        title.Say(trait.name);
        description.Text = Localisation.Localise(trait.cardDescription);
        (image.Sign, image.Quality) = (trait.iconName, Math.Min(item.UnlockSeries, 5));
    }
}

/// <summary>A strategy to choose, with the car that it is on or the place that opens it.</summary>
public class UIStrategyOption : UIElement
{
    public Toggle selectToggle;
    public UIStrategy strategy;
    public Label selectedLabel, lockedTier;
    public ClassBadge classBackground;
    public Node lockedObject;
    private ChoiceFace _face = null!;

    public Action<UIStrategyOption> Pressed { get; set; } = _ => { };
    public StrategyBalanceData? data { get; private set; }

    /// <summary>None while it is locked.</summary>
    public string? strategyID => data is { } card && InventoryManager.IsUnlocked(card) ? card.ID : null;

    protected override void Layout(Ui ui)
    {
        ui.Choice(out selectToggle, ChoiceFace.Form.Row, row =>
        {
            row.Put("Picture", out StrategyPicture picture).AlongLeft(92);
            row.Name(out var name).At(108, 12, 420, 22);
            row.Small(out var text).At(108, 35, 440, 18);
            strategy = row.Node.Add<StrategyWords>();
            (strategy.image, strategy.title, strategy.description) = (picture, name, text);
            row.Text(out selectedLabel, "", Cut.NameS, Ink.Good, Align.End).Right(16, 24, 170, 18);
            row.Row(locked =>
            {
                locked.Icon("lock", 14, Ink.Faint);
                locked.Text(out lockedTier, "", Cut.NameS, Ink.Faint);
                locked.Put("Class", out classBackground).Size(28, 18);
            }, 6, Align.End).Right(16, 22, 190, 22).As(out lockedObject);
        }).Fill().Part(out _face);
        selectToggle.Changed.Wire(_ => Pressed(this));
    }

    public void Setup(StrategyBalanceData item, int carIndex)
    {
        data = item;
        strategy.Setup(item);
        var open = InventoryManager.IsUnlocked(item);
        lockedObject.SetActive(!open);
        if (!open)
        {
            var (series, place) = UIDriver.FirstPlaceOpen(item.UnlockSeries, item.UnlockClass);
            lockedTier.Say(Texts.Tier, series + 1);
            classBackground.SetActive(place < (int)ChampionshipData.ChampionshipClass.Count);
            classBackground.Class = place;
        }

        var team = Game.instance.player.team;
        selectedLabel.SetActive(open && (team.GetCar(0).strategy?.itemId == item.ID || team.GetCar(1).strategy?.itemId == item.ID));
        selectedLabel.Text = Place(item, carIndex);
    }

    /// <summary>Where a strategy is: on one of the cars, free, or behind a place on the ladder.</summary>
    public static string Place(StrategyBalanceData item, int carIndex)
    {
        var team = Game.instance.player.team;
        if (!InventoryManager.IsUnlocked(item))
        {
            var (series, place) = UIDriver.FirstPlaceOpen(item.UnlockSeries, item.UnlockClass);
            StringVariableParser.intValue1 = series + 1;
            StringVariableParser.stringValue1 = ((ChampionshipData.ChampionshipClass)place).ToString();
            return Localisation.Localise(Texts.TierAndClass);
        }
        if (team.GetCar(carIndex).strategy?.itemId == item.ID) return Localisation.Localise(Texts.OnThisCar);
        if (team.GetOtherCar(carIndex) is not { strategy: { } strategy, driver: { } driver } || strategy.itemId != item.ID) return Localisation.Localise(Texts.OwnedAlready);
        StringVariableParser.stringValue1 = driver.lastName;
        return Localisation.Localise(Texts.OnCarOf);
    }

    /// <summary>The same face inside a row that brings its own places.</summary>
    private sealed class StrategyWords : UIStrategy;
}
