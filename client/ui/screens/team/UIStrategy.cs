using Career;
using BanType = GmaManager.BanType;

/// <summary>Shows a strategy: its picture, its name, what it does, and whether it is banned.</summary>
public class UIStrategy : UIElement
{
    public Label title, description, tip;
    public StrategyPicture image;
    public Node[] bannedObjects = [];
    [IntentionallyNull("Only rows to choose from have one.")]
    public Label? bannedTimeRemaining;
    private BanType mCurrentlyBannedType = BanType.None;
    private (StrategyBalanceData Item, bool PreventBlocking)? mShownStrategy;

    private static PlayerChampionship ChampionshipProgress => Game.instance.player.playerChampionshipData;
    private static GmaManager StrategyBanManager => Game.instance.gmaManager;

    /// <summary>
    /// Whether the player can choose strategies. Below the tier that unlocks them, his cars race without one.
    /// </summary>
    public static bool AreStrategiesUnlocked => ChampionshipProgress.currentSeriesID
        >= Game.instance.titleDataManager.balanceDataTable.strategiesUnlockTier;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 66;
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Picture", out image).AlongLeft(92);
        ui.Column(texts =>
        {
            texts.Name(out title);
            texts.Small(out description);
            texts.Small(out tip, "", TextColour.Faint).ShrinkToFit(10);
        }, 0, Align.Centre).Fill(108, 0, 16);
        LayoutStrategyBannedLabel(ui).Right(8, 8, 86, 24);
    }

    /// <summary>Makes the picture narrower, so that there is room for the text beside it.</summary>
    public void MakePictureNarrower()
    {
        image.Node.Rect.PlaceAlongLeft(48);
        title.Node.Parent!.Rect.Fill(58, 0, 6);
    }

    /// <summary>Adds a stamp that is visible while the strategy is banned.</summary>
    protected PlacedElement LayoutStrategyBannedLabel(UIBuilder ui)
    {
        var stamp = ui.Tag(out _, Texts.StrategyBanned, Theme.DangerTopColour).Hidden();
        bannedObjects = [stamp.Node];
        return stamp;
    }

    public virtual void Setup(StrategyInventoryItem item)
    {
        if (item.data is { } data) Setup(data, false);
    }

    /// <param name="preventBlocking">
    /// Whether to hide that the strategy is banned, because the
    /// player is choosing which strategy should be banned next.
    /// </param>
    public virtual void Setup(StrategyBalanceData item, bool preventBlocking)
    {
        if (item.trait is { } trait) Show(trait, item.UnlockSeries);
        mShownStrategy = (item, preventBlocking);
        mCurrentlyBannedType = StrategyBanManager.GetBannedStrategyType(item.ID);
        GameUtility.SetActive(bannedObjects, !preventBlocking && mCurrentlyBannedType != BanType.None);
    }

    /// <summary>Shows a strategy without saying whether it is banned.</summary>
    /// <param name="series">The series that unlocks the strategy.</param>
    public void Show(BaseTrait trait, int series)
    {
        title?.SetLocalisedText(trait.name);
        description.Text = Localisation.Localise(trait.cardDescription, trait.SetupLocalisation());
        tip.SetLocalisedText(trait.tip);
        if (image != null)
        {
            image.Sign = trait.iconName;
            image.Quality = Math.Min(series, 5);
        }
    }

    /// <summary>Called when the week's bans have changed while the strategy is on screen.</summary>
    protected virtual void OnBannedStateChanged(StrategyBalanceData item, bool preventBlocking) =>
        Setup(item, preventBlocking);

    protected override void OnFrame()
    {
        if (mShownStrategy is var (item, preventBlocking) && Game.IsActive()
            && StrategyBanManager.GetBannedStrategyType(item.ID) != mCurrentlyBannedType)
            OnBannedStateChanged(item, preventBlocking);
        if (mCurrentlyBannedType != BanType.None)
            GameUtility.FormatTimeSpan(StrategyBanManager.GetVoteTickCountdown(mCurrentlyBannedType),
                bannedTimeRemaining);
    }
}

/// <summary>
/// A strategy in a list. The player can give it to the selected car or swap it with
/// the other car's strategy. While it is locked, the row says what unlocks it.
/// </summary>
public class UIStrategyOption : UIStrategy
{
    public Button selectButton, swapButton, banButton;
    public Node[] selectedObjects, otherDriverObjects, banSelectedObjects;
    public Label otherDriverName, lockedTier;
    public ChampionshipClassBadge classBackground;
    public Node lockedObject, bannedButtonObject;
    private DriverStrategyOptionsScreen? mScreen;
    private StrategyInventoryItem? mItem;
    private Team? mTeam;
    private Node mStrategyStatusArea = null!;
    private bool mBanState;

    /// <summary>The strategy's ID; null while the strategy is locked.</summary>
    public string? strategyID => mItem?.itemId;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Put("Picture", out image).AlongLeft(92);
        ui.Name(out title).AlongTop(22, 4, 108, 200);
        ui.Small(out description).AlongTop(18, 26, 108, 330).ShrinkToFit(10);
        ui.Small(out tip, "", TextColour.Faint).AlongTop(18, 43, 108, 330).ShrinkToFit(10);
        LayoutStrategyBannedLabel(ui).At(4, 36, 84, 24);
        ui.Button(out selectButton, Texts.Use).Right(9, 9, 112, 48);
        ui.Button(out swapButton, Texts.Swap, "swap").Right(9, 9, 132, 48);
        ui.Button(out banButton, Texts.BanStrategy).Right(9, 9, 112, 48).Hidden();
        ui.Row(inUseNotice =>
        {
            inUseNotice.Icon("check", 18, TextColour.Good);
            inUseNotice.Text(out _, Texts.OnThisCar, TextStyles.NameSmall, TextColour.Good);
        }, 6, Align.End).Right(16, 22, 180, 22).GetNode(out var onThisCarNode);
        ui.Column(column =>
        {
            column.Text(out otherDriverName, "", TextStyles.NameSmall, TextColour.Soft, Align.End).Height(20)
                .ShrinkToFit(12);
            column.Row(banTimeRow =>
            {
                banTimeRow.Icon("clock", 14, TextColour.Bad);
                banTimeRow.Text(out var left, "", TextStyles.NameSmall);
                bannedTimeRemaining = left;
            }, 6, Align.End).Height(20).GetNode(out var time);
            bannedObjects = [.. bannedObjects, time];
        }, 0, Align.Centre).Right(154, 0, 170, 66).GetNode(out mStrategyStatusArea);
        ui.Box(lockedBox => lockedBox.Icon("lock", 18, TextColour.Faint).Centre(18, 18)).Right(9, 9, 112, 48)
            .On(Surface.SunkenArea).GetNode(out bannedButtonObject);
        ui.Icon("check", 24, TextColour.Good).Right(136, 21, 24, 24).GetNode(out var strategyToBanCheckMark);
        ui.Row(locked =>
        {
            locked.Icon("lock", 14, TextColour.Faint);
            locked.Text(out lockedTier, "", TextStyles.NameSmall, TextColour.Faint);
            locked.Put("Class", out classBackground).Size(28, 18);
        }, 6, Align.End).Right(16, 22, 180, 22).GetNode(out lockedObject);
        selectedObjects = [onThisCarNode];
        otherDriverObjects = [otherDriverName.Node, swapButton.Node];
        banSelectedObjects = [strategyToBanCheckMark];
        selectButton.Clicked.AddPermanent(OnSelect);
        swapButton.Clicked.AddPermanent(OnSwapClicked);
        banButton.Clicked.AddPermanent(OnVoteForBanClicked);
    }

    public void Setup(StrategyBalanceData item)
    {
        var isUnlocked = InventoryManager.IsUnlocked(item);
        mItem = isUnlocked ? Game.instance.inventoryManager.GetStrategyCard(item.ID) : null;
        (selectButton.Interactable, swapButton.Interactable) = (isUnlocked, isUnlocked);
        lockedObject.SetActive(!isUnlocked);
        if (!isUnlocked)
        {
            var (series, place) = UIDriver.GetNextCareerClass(item.UnlockSeries, item.UnlockClass);
            lockedTier.SetLocalisedText(Texts.Tier, series + 1);
            classBackground.Show(place);
        }
        mScreen ??= UIManager.instance.GetScreen<DriverStrategyOptionsScreen>();
        mBanState = mScreen?.GetCurrentState() == DriverStrategyOptionsScreen.StrategyScreenOpeningState.BanSelection;

        // Lets the player choose a banned strategy, because some races
        // allow it. Prevents it only while he waits for a race with bans.
        var isWaitingForRaceWithBans =
            Game.instance.raceQueueManager.queuedMode is { } mode && mode != GameModes.PlayWithFriends;
        bannedButtonObject.SetActive(!mBanState && isWaitingForRaceWithBans && isUnlocked
            && Game.instance.gmaManager.IsStratagyBanned(item.ID) && !IsUsedByTeam(item.ID));
        Setup(item, mBanState);
        mTeam ??= Game.instance.player.team;
        Refresh();
    }

    protected override void OnBannedStateChanged(StrategyBalanceData item, bool preventBlocking) => Setup(item);

    private static bool IsUsedByTeam(string strategy) =>
        Enumerable.Range(0, 2).Any(car => Game.instance.player.team.GetCar(car).strategy?.itemId == strategy);

    private void Refresh()
    {
        var car = mTeam!.GetCar(mScreen!.GetCarIndex());
        var other = mTeam.GetOtherCar(mScreen.GetCarIndex());
        var carWithStrategy = strategyID is { } id
            ? Array.Find([car, other], teamCar => teamCar?.strategy?.itemId == id)
            : null;
        var isOnThisCar = !mBanState && carWithStrategy == car;
        var isOnOtherCar = !mBanState && carWithStrategy != null && carWithStrategy != car;
        banButton.SetActive(mBanState && strategyID != null);
        GameUtility.SetActive(banSelectedObjects,
            mBanState && strategyID != null && strategyID == mScreen.GetSelectedStratToBan());
        GameUtility.SetActive(selectedObjects, isOnThisCar);
        GameUtility.SetActive(otherDriverObjects, isOnOtherCar);
        selectButton.SetActive(strategyID != null && !mBanState && !isOnThisCar && !isOnOtherCar
            && !bannedButtonObject.IsSelfActive);
        // Moves the driver's name and the remaining time of a ban to the left, to make room for what is beside
        // them: a button, the wider text "On this car", or the button for a ban together with a tick.
        mStrategyStatusArea.Rect.PlaceTopRight(isOnThisCar ? 204 : mBanState ? 170 : 154, 0, 170, 66);
        // While the player chooses a strategy to ban, the row also names his own driver who uses it.
        var driverWithStrategy = isOnThisCar ? null : carWithStrategy?.driver;
        otherDriverName.SetActive(driverWithStrategy != null);
        if (driverWithStrategy != null) otherDriverName.Text = driverWithStrategy.lastName;
    }

    private void OnSelect()
    {
        mTeam!.GetCar(mScreen!.GetCarIndex()).SetStrategy(mItem);
        mScreen.SetDirtyFlag();
    }

    private void OnSwapClicked()
    {
        var (first, second) = (mTeam!.GetCar(0), mTeam.GetCar(1));
        var strategy = first.strategy;
        first.SetStrategy(second.strategy);
        second.SetStrategy(strategy);
        mScreen!.SetDirtyFlag();
    }

    private void OnVoteForBanClicked()
    {
        mScreen!.SetSelectedStratToBan(strategyID!);
        mScreen.SetDirtyFlag();
    }

    protected override void OnDeactivate()
    {
        mItem = null;
        mTeam = null;
    }
}
