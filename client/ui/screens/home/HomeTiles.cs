using Career;

/// <summary>The two drivers on the home screen, and whether one of them needs the player.</summary>
public class UIHomeScreenDrivers : Component
{
    public const int NUM_DRIVERS = 2;

    public Tile tile;
    public UIDriver[] drivers = [];
    private (bool OutOfContract, int CanUpgrade) _shown;

    public void Lay(Tile on)
    {
        tile = on;
        drivers = new UIDriver[NUM_DRIVERS];
        for (var i = 0; i < NUM_DRIVERS; i++)
        {
            new Ui(on.picture).Put("Driver", out Portrait portrait).Foot(3 + i * 94, 14, 146, 146);
            portrait.Crop = Crop.Bust;
            drivers[i] = portrait.Node.Add<UIDriver>();
            drivers[i].portrait = portrait;
        }
    }

    public void Refresh()
    {
        _shown = State();
        var team = Game.instance.player.team;
        for (var i = 0; i < drivers.Length; i++) drivers[i].Setup(team.GetCar(i).driver);
        (StringVariableParser.intValue1, StringVariableParser.intValue2) = (team.driver1?.contractRaceCount ?? 0, team.driver2?.contractRaceCount ?? 0);
        if (_shown is (false, > 0)) StringVariableParser.intValue1 = _shown.CanUpgrade;
        tile.Setup("", default, Texts.Drivers, Localisation.Localise(_shown is (false, > 0) ? Texts.UpgradesAvailable : Texts.HomeContracts),
            _shown.OutOfContract ? 1 : _shown.CanUpgrade);
    }

    /// <summary>Contracts are renewed in dialogs over the home screen, too.</summary>
    protected override void OnFrame()
    {
        if (Game.IsActiveAndComplete() && State() != _shown) Refresh();
    }

    /// <summary>Whether a contract is over, and how many of the two can level up.</summary>
    public static (bool OutOfContract, int CanUpgrade) State()
    {
        var (over, ready) = (false, 0);
        for (var i = 0; i < NUM_DRIVERS; i++)
        {
            if (Game.instance.player.team.GetCar(i).driver is not { } driver) continue;
            over |= driver.contractRunOut;
            if (!driver.isAtMaxLevel && driver.XP >= driver.xpRequiredToLevelUp) ready++;
        }
        return (over, ready);
    }
}

/// <summary>The cars on the home screen: how quick they are, or how long the engine on the bench still takes.</summary>
public class UIHomeScreenCarButton : Component
{
    public Tile tile;
    public CarViewImage picture;
    public Label numberUpgradesAvailable;
    public Bar inProgressSlider;
    private float _next;

    public void Lay(Tile on)
    {
        (tile, numberUpgradesAvailable) = (on, on.text);
        new Ui(on.picture).Add(out picture).Fill(8, 14, 8, 58);
        new Ui(on.Node).Bar(out inProgressSlider).AlongFoot(4, 4, 14, 14);
    }

    private static readonly PartType[] Kinds = [PartType.Brakes, PartType.Gearbox, PartType.Suspension];

    /// <summary>The part that is ready first.</summary>
    private static BuildingPart? NextPart() => Kinds.Select(Game.instance.partsManager.GetBuildingPart).OfType<BuildingPart>().MinBy(static part => part.EndTime);

    private void ShowBuilding(BuildingPart building)
    {
        var (left, row) = (PartsManager.GetBuildTimeRemaining(building), Game.instance.partsManager.balanceData?.GetPartBalanceData(building.Part.partType, building.Level));
        StringVariableParser.partType = (int)building.Part.partType;
        StringVariableParser.stringValue1 = RaceClock.Text(left);
        numberUpgradesAvailable.Text = Localisation.Localise(Texts.PartReadyIn);
        inProgressSlider.SetActive(true);
        inProgressSlider.Value = 1 - Math.Clamp((float)(left.TotalMinutes / Math.Max(.1f, row?.BuildTime ?? 1)), 0, 1);
    }

    /// <summary>Once a second, while something is being built.</summary>
    protected override void OnFrame()
    {
        if ((_next -= Clock.RealDelta) > 0 || !Game.IsActiveAndComplete() || NextPart() == null) return;
        _next = 1;
        Refresh();
    }

    public void Refresh()
    {
        var team = Game.instance.player.team;
        picture.Setup(team.GetLiveryData());
        var finished = Kinds.Where(Workshop.IsFinished).ToArray();
        tile.Setup("", default, Texts.Car, "", finished.Length > 0 ? finished.Length : Game.instance.partsManager.CanPlayerAffordAnyPartUpgrade() ? 1 : 0);
        inProgressSlider.SetActive(false);
        if (finished.Length > 0)
        {
            numberUpgradesAvailable.Text = Localisation.Localise(Texts.NewPartTitle);
            return;
        }
        if (NextPart() is { } building)
        {
            ShowBuilding(building);
            return;
        }
        var bench = UIHomeScreenInventoryButton.Bench();
        inProgressSlider.SetActive(bench != null);
        if (bench is not { } engine)
        {
            numberUpgradesAvailable.Say(Texts.LevelOfCar, (team.GetStat(CarStat.Performance, 0) + team.GetStat(CarStat.Performance, 1)) / 2);
            return;
        }
        numberUpgradesAvailable.Say(Texts.EngineOnBench, 0, engine.Left);
        inProgressSlider.Value = engine.Done;
    }
}

/// <summary>The way to the engines: how many of all are the team's, or how long the one on the bench still takes.</summary>
public sealed class UIHomeScreenInventoryButton : UIElement
{
    public Button button;
    public Label numberOfItems;
    public Bar inProgressSlider;

    protected override void Layout(Ui ui)
    {
        ui.Press(out button, press => Face(press, "engine", Texts.Engines, out numberOfItems), ButtonKind.Normal).Fill();
        ui.Bar(out inProgressSlider).AlongFoot(3, 0, 8, 8);
    }

    /// <summary>A sign, a name, and below it how things stand.</summary>
    public static void Face(Ui press, string sign, string name, out Label state)
    {
        Label small = null!;
        press.Row(row =>
        {
            row.Icon(sign, 20);
            row.Column(words =>
            {
                words.Name(name);
                words.Small(out small).Shrinks(10);
            }, -2).Grow();
        }, 12).Pad(16, 0, 12, 0).Fill();
        state = small;
    }

    public void Refresh()
    {
        var bench = Bench();
        inProgressSlider.SetActive(bench != null);
        if (bench is { } engine) (numberOfItems.Text, inProgressSlider.Value) = engine;
        else numberOfItems.Say(Texts.OwnedOfTotal, Game.instance.inventoryManager.GetNumberOf(InventoryItemType.Engine), Game.instance.balanceDataManager.GetNumberOf(InventoryItemType.Engine));
    }

    /// <summary>The races that the engine on the bench still takes, and how much of the work is done.</summary>
    public static (string Left, float Done)? Bench()
    {
        if (UpgradeEngine.GetEngineUpgradeInProgress() is not { } upgrade) return null;
        var left = Math.Max(1, upgrade.RacesLeft);
        var whole = Game.instance.inventoryManager.GetEngineCardByInstanceId(upgrade.ItemInstanceId) is { } engine
            ? Math.Max(left, UpgradeEngine.GetUpgradeTime((UpgradeEngine.UpgradeType)upgrade.UpgradeType, engine)) : left;
        StringVariableParser.stringValue1 = $"{left}";
        return (Localisation.Localise(left == 1 ? Texts.UpgradeOneRaceLeft : Texts.UpgradeRacesLeft), (whole - left + 1) / (whole + 1f));
    }
}

/// <summary>How many drivers would talk to the team.</summary>
public class UIHomeScreenScouting : Component
{
    public Label interestedDriversCountLabel;

    public void Lay(Tile on) => interestedDriversCountLabel = on.text;

    public void Refresh() =>
        interestedDriversCountLabel.Text = Localisation.With(Texts.HomeOpenToTalks, Game.instance.inventoryManager.GetAllValidUnhiredDriversCount());
}

/// <summary>What the factory is doing: who is free, or how long the work in hand still takes.</summary>
public class UIHomeScreenHQWidget : Component
{
    public Tile tile;
    private int _seconds = -1;

    private static Headquarters Factory => Game.instance.headquarters;
    private static int OpensAt => Game.instance.titleDataManager.balanceDataTable.staffUnlockTier;
    private static bool IsOpen => Game.instance.player.playerChampionshipData.currentSeriesID >= OpensAt;

    public void Lay(Tile on) => tile = on;

    public void Refresh()
    {
        _seconds = -1;
        tile.button.Interactable = IsOpen;
        // Research that could begin, and a lead engineer without whom nothing does.
        var (research, engineer) = (!Factory.projects.IsBuilding() && Factory.projects.CanBuildProject(), Factory.engineerManager.engineer is { contractRaces: < 1 });
        tile.Setup("building", Theme.Hex("8A9CF0"), Texts.Factory, "", !IsOpen ? 0 : (research ? 1 : 0) + (engineer ? 1 : 0));
        ShowState();
    }

    private void ShowState()
    {
        if (!IsOpen) tile.text.Say(Texts.HomeOpensInTier, OpensAt + 1);
        else if (NextDone() is not { } left) tile.text.Say(Texts.HomeStaffFree, Math.Max(0, Factory.GetAvalibleStaff()));
        else
        {
            if (left <= TimeSpan.Zero) HeadquartersUpgrade.OnTimerExpired(OnFinished);
            if ((int)left.TotalSeconds == _seconds) return;
            _seconds = (int)left.TotalSeconds;
            StringVariableParser.stringValue1 = RaceClock.Text(left > TimeSpan.Zero ? left : TimeSpan.Zero);
            tile.text.Text = Localisation.Localise(Texts.FactoryReadyIn);
        }
    }

    private static TimeSpan? NextDone() => (Factory.isUpgrading, Factory.projects.IsBuilding()) switch
    {
        (true, true) => Factory.GetUpgradeTimeLeft() < Factory.GetProjectTimeLeft() ? Factory.GetUpgradeTimeLeft() : Factory.GetProjectTimeLeft(),
        (true, false) => Factory.GetUpgradeTimeLeft(),
        (false, true) => Factory.GetProjectTimeLeft(),
        _ => null,
    };

    private void OnFinished()
    {
        if (!Node.Active) return;
        Refresh();
        Game.instance.popupNotificationQueue.ShowNextNotification();
    }

    protected override void OnFrame()
    {
        if (Game.IsActiveAndComplete() && IsOpen && (Factory.isUpgrading || Factory.projects.IsBuilding())) ShowState();
    }
}
