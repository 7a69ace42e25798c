using Career;
using BanType = GmaManager.BanType;

/// <summary>Shows a strategy: its picture, its name, what it does, and whether it is banned.</summary>
public class UIStrategy : UIElement
{
    public Label title, description, tip;
    public StrategyPicture image;
    public Node[] bannedObjects = [];
    [NotBuilt("Only rows to choose from have one.")] public Label? bannedTimeRemaining;
    private BanType mCurrentlyBannedType = BanType.None;
    private (StrategyBalanceData Item, bool PreventBlocking)? mShown;

    private static PlayerChampionship CareerProgress => Game.instance.player.playerChampionshipData;
    private static GmaManager Bans => Game.instance.gmaManager;

    /// <summary>Whether the player's tier has unlocked strategies. Before that, he races without choosing one.</summary>
    public static bool AreOpen => CareerProgress.currentSeriesID >= Game.instance.titleDataManager.balanceDataTable.strategiesUnlockTier;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 66;
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Well;
        ui.Put("Picture", out image).AlongLeft(92);
        ui.Column(words =>
        {
            words.Name(out title);
            words.Small(out description);
            words.Small(out tip, "", TextColour.Faint).ShrinkToFit(10);
        }, 0, Align.Centre).Fill(108, 0, 16);
        Ban(ui).Right(8, 8, 86, 24);
    }

    /// <summary>Makes the picture narrower, so that there is room for the text beside it.</summary>
    public void Narrow()
    {
        image.Node.Rect.AlongLeft(48);
        title.Node.Parent!.Rect.Fill(58, 0, 6);
    }

    /// <summary>A stamp that shows while the strategy is banned.</summary>
    protected Placed Ban(Ui ui)
    {
        var stamp = ui.Plate(out _, Texts.StrategyBanned, Theme.DangerTop).Hidden();
        bannedObjects = [stamp.Node];
        return stamp;
    }

    public virtual void Setup(StrategyInventoryItem item)
    {
        if (item.data is { } data) Setup(data, false);
    }

    /// <param name="preventBlocking">Whether the strategy is shown without its ban, because the player chooses here what should be banned.</param>
    public virtual void Setup(StrategyBalanceData item, bool preventBlocking)
    {
        if (item.trait is { } trait) Show(trait, item.UnlockSeries);
        mShown = (item, preventBlocking);
        mCurrentlyBannedType = Bans.GetBannedStrategyType(item.ID);
        GameUtility.SetActive(bannedObjects, !preventBlocking && mCurrentlyBannedType != BanType.None);
    }

    /// <summary>Shows a strategy without saying whether it is banned.</summary>
    /// <param name="series">The series that unlocks the strategy.</param>
    public void Show(BaseTrait trait, int series)
    {
        title?.SetLocalisedText(trait.name);
        description.Text = Localisation.Localise(trait.cardDescription, trait.SetupLocalisation());
        tip.SetLocalisedText(trait.tip);
        if (image != null) (image.Sign, image.Quality) = (trait.iconName, Math.Min(series, 5));
    }

    /// <summary>Called when the week's bans have changed while the strategy is on screen.</summary>
    protected virtual void OnBansChanged(StrategyBalanceData item, bool preventBlocking) => Setup(item, preventBlocking);

    protected override void OnFrame()
    {
        if (mShown is var (item, preventBlocking) && Game.IsActive() && Bans.GetBannedStrategyType(item.ID) != mCurrentlyBannedType) OnBansChanged(item, preventBlocking);
        if (mCurrentlyBannedType != BanType.None) GameUtility.FormatTimeSpan(Bans.GetVoteTickCountdown(mCurrentlyBannedType), bannedTimeRemaining);
    }
}

/// <summary>
/// A strategy in the list. The player can put it on the selected car or swap
/// it with the other car's; while it is locked, the row says what unlocks it.
/// </summary>
public class UIStrategyOption : UIStrategy
{
    public Button selectButton, swapButton, banButton;
    public Node[] selectedObjects, otherDriverObjects, banSelectedObjects;
    public Label otherDriverName, lockedTier;
    public ClassBadge classBackground;
    public Node lockedObject, bannedButtonObject;
    private DriverStrategyOptionsScreen? mScreen;
    private StrategyInventoryItem? mItem;
    private Team? mTeam;
    private Node mBeside = null!;
    private bool mBanState;

    /// <summary>Null while the strategy is locked.</summary>
    public string? strategyID => mItem?.itemId;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Well;
        ui.Put("Picture", out image).AlongLeft(92);
        ui.Name(out title).AlongTop(22, 4, 108, 200);
        ui.Small(out description).AlongTop(18, 26, 108, 330).ShrinkToFit(10);
        ui.Small(out tip, "", TextColour.Faint).AlongTop(18, 43, 108, 330).ShrinkToFit(10);
        Ban(ui).At(4, 36, 84, 24);
        ui.Button(out selectButton, Texts.Use).Right(9, 9, 112, 48);
        ui.Button(out swapButton, Texts.Swap, "swap").Right(9, 9, 132, 48);
        ui.Button(out banButton, Texts.BanStrategy).Right(9, 9, 112, 48).Hidden();
        ui.Row(chosen =>
        {
            chosen.Icon("check", 18, TextColour.Good);
            chosen.Text(out _, Texts.OnThisCar, TextStyles.NameS, TextColour.Good);
        }, 6, Align.End).Right(16, 22, 180, 22).As(out var here);
        ui.Column(beside =>
        {
            beside.Text(out otherDriverName, "", TextStyles.NameS, TextColour.Soft, Align.End).Tall(20).ShrinkToFit(12);
            beside.Row(ban =>
            {
                ban.Icon("clock", 14, TextColour.Bad);
                ban.Text(out var left, "", TextStyles.NameS);
                bannedTimeRemaining = left;
            }, 6, Align.End).Tall(20).As(out var time);
            bannedObjects = [.. bannedObjects, time];
        }, 0, Align.Centre).Right(154, 0, 170, 66).As(out mBeside);
        ui.Box(closed => closed.Icon("lock", 18, TextColour.Faint).Centre(18, 18)).Right(9, 9, 112, 48).On(Surface.Well).As(out bannedButtonObject);
        ui.Icon("check", 24, TextColour.Good).Right(136, 21, 24, 24).As(out var picked);
        ui.Row(locked =>
        {
            locked.Icon("lock", 14, TextColour.Faint);
            locked.Text(out lockedTier, "", TextStyles.NameS, TextColour.Faint);
            locked.Put("Class", out classBackground).Size(28, 18);
        }, 6, Align.End).Right(16, 22, 180, 22).As(out lockedObject);
        (selectedObjects, otherDriverObjects, banSelectedObjects) = ([here], [otherDriverName.Node, swapButton.Node], [picked]);
        selectButton.Clicked.AddPermanent(OnSelect);
        swapButton.Clicked.AddPermanent(OnSwap);
        banButton.Clicked.AddPermanent(OnBan);
    }

    public void Setup(StrategyBalanceData item)
    {
        var open = InventoryManager.IsUnlocked(item);
        mItem = open ? Game.instance.inventoryManager.GetStrategyCard(item.ID) : null;
        (selectButton.Interactable, swapButton.Interactable) = (open, open);
        lockedObject.SetActive(!open);
        if (!open)
        {
            var (series, place) = UIDriver.FirstPlaceOpen(item.UnlockSeries, item.UnlockClass);
            lockedTier.SetLocalisedText(Texts.Tier, series + 1);
            classBackground.Show(place);
        }
        mScreen ??= UIManager.instance.GetScreen<DriverStrategyOptionsScreen>();
        mBanState = mScreen?.GetCurrentState() == DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection;

        // The player can put a banned strategy on a car for a race that allows it, but not while he waits for a race that doesn't.
        var waitsForOther = Game.instance.raceQueueManager.queuedMode is { } mode && mode != GameModes.PlayWithFriends;
        bannedButtonObject.SetActive(!mBanState && waitsForOther && open && Game.instance.gmaManager.IsStratagyBanned(item.ID) && !IsOnACar(item.ID));
        Setup(item, mBanState);
        mTeam ??= Game.instance.player.team;
        Refresh();
    }

    protected override void OnBansChanged(StrategyBalanceData item, bool preventBlocking) => Setup(item);

    private static bool IsOnACar(string strategy) =>
        Enumerable.Range(0, 2).Any(car => Game.instance.player.team.GetCar(car).strategy?.itemId == strategy);

    private void Refresh()
    {
        var (car, other) = (mTeam!.GetCar(mScreen!.GetCarIndex()), mTeam.GetOtherCar(mScreen.GetCarIndex()));
        var user = strategyID is { } id ? Array.Find([car, other], used => used?.strategy?.itemId == id) : null;
        var (here, there) = (!mBanState && user == car, !mBanState && user != null && user != car);
        banButton.SetActive(mBanState && strategyID != null);
        GameUtility.SetActive(banSelectedObjects, mBanState && strategyID != null && strategyID == mScreen.GetSelectedStratToBan());
        GameUtility.SetActive(selectedObjects, here);
        GameUtility.SetActive(otherDriverObjects, there);
        selectButton.SetActive(strategyID != null && !mBanState && !here && !there && !bannedButtonObject.ActiveSelf);
        // This text makes room for what is to its right: "On this car" is wider than a button, and a strategy chosen for a ban also has a mark.
        mBeside.Rect.TopRight(here ? 204 : mBanState ? 170 : 154, 0, 170, 66);
        // When the player chooses a ban, the row also says which of his own drivers uses the strategy.
        var named = here ? null : user?.driver;
        otherDriverName.SetActive(named != null);
        if (named != null) otherDriverName.Text = named.lastName;
    }

    private void OnSelect()
    {
        mTeam!.GetCar(mScreen!.GetCarIndex()).SetStrategy(mItem);
        mScreen.SetDirtyFlag();
    }

    private void OnSwap()
    {
        var (first, second) = (mTeam!.GetCar(0), mTeam.GetCar(1));
        var strategy = first.strategy;
        first.SetStrategy(second.strategy);
        second.SetStrategy(strategy);
        mScreen!.SetDirtyFlag();
    }

    private void OnBan()
    {
        mScreen!.SetSelectedStratToBan(strategyID!);
        mScreen.SetDirtyFlag();
    }

    protected override void OnDeactivate() => (mItem, mTeam) = (null, null);
}
