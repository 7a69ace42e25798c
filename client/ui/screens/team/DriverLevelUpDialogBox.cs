using DriverStats = Career.DriverBalanceData.DriverStats;

/// <summary>Shares out the skill points of a new level, or all of them anew. Nothing happens until every point is placed.</summary>
public class DriverLevelUpDialogBox : UIDialogBox
{
    public enum Mode { Upgrade, Respec }

    private const int Skills = 6, MostPerSkill = 100;

    public Label title, pointsToSpend;
    public UIDriver driver;
    public UICardInfoDriverStat[] driverStats;
    public UIPurchaseButton upgradeButton;
    public Button resetButton;

    private DriverInventoryItem? mDriver;
    private readonly int[] mUpgradeDeltas = new int[Skills];
    private int mPointsToSpend, mSpentPoints;
    private Mode mMode;
    private Action? mUpgradeAction;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Content.Row(head =>
        {
            driver = head.Node.Add<UIDriver>();
            head.Put("Head", out driver.head).Size(72, 72);
            head.Column(names =>
            {
                names.Title(out title).Shrinks(24);
                names.Words(out driver.fullName, "", Ink.Bone);
                driver.fullName.Plain = true;
            }, 0).Grow();
            head.Title(out driver.overall);
            head.Space(40);
        }, 16).Tall(72);
        dialog.Rows(rows =>
        {
            driverStats = new UICardInfoDriverStat[Skills];
            for (var i = 0; i < Skills; i++)
            {
                if (i > 0) rows.Line();
                rows.Add(out driverStats[i]);
            }
        });
        dialog.Content.Row(foot =>
        {
            foot.Name(out pointsToSpend).Grow();
            foot.Quiet(out resetButton, Texts.TakeBack).Tall(40);
        }).Tall(40);
        dialog.Content.Add(out upgradeButton).Tall(56);
        dialog.Close(out var close);
        backButtons = [close];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        resetButton.Clicked.Wire(OnResetButton);
        for (var i = 0; i < Skills; i++)
        {
            var stat = i;
            driverStats[i].upgradeButton.Clicked.Wire(() => UpgradeStat(stat));
        }
    }

    public void Show(DriverInventoryItem inDriver, Action? upgrade_action, Mode mode)
    {
        (mDriver, mUpgradeAction, mMode) = (inDriver, upgrade_action, mode);
        title.Say(mode == Mode.Respec ? Texts.Retrain : Texts.DriverLevelUp);
        Open();
        backButtonInteractable = true;
        upgradeButton.SetActive(true);
        driver.Setup(inDriver);

        var points = Game.instance.titleDataManager.balanceDataTable.upgradePointsPerLevel;
        mPointsToSpend = mode == Mode.Respec ? points * inDriver.level : points;
        upgradeButton.Setup(mode == Mode.Respec
            ? new Transaction { title = Texts.RetrainAction, tokens = inDriver.IsFreeRespec() ? 0 : inDriver.RespecCost, transactionType = Transaction.Type.Debit }
            : new Transaction { title = Texts.LevelUp, money = inDriver.LevelUpCost, transactionType = Transaction.Type.Debit },
            mode == Mode.Respec ? OnRespecButton : OnUpgradeButton, true);
        OnResetButton();
    }

    /// <summary>What a skill starts from: its own worth when all points are placed anew.</summary>
    private int StartOf(int stat) => mMode == Mode.Respec ? mDriver!.GetBaseStat((DriverStats)stat) : mDriver!.GetUnmodifiedStat((DriverStats)stat);

    public void OnResetButton()
    {
        Array.Clear(mUpgradeDeltas);
        mSpentPoints = 0;
        Refresh();
    }

    public void UpgradeStat(int stat)
    {
        if (mDriver == null || mSpentPoints >= mPointsToSpend || StartOf(stat) + mUpgradeDeltas[stat] >= MostPerSkill) return;
        mSpentPoints++;
        mUpgradeDeltas[stat]++;
        Refresh();
    }

    private void Refresh()
    {
        if (mDriver == null) return;
        pointsToSpend.Say(Texts.SkillPointsLeft, mPointsToSpend - mSpentPoints);
        var open = mSpentPoints < mPointsToSpend;
        var room = false;
        for (var i = 0; i < Skills; i++)
        {
            driverStats[i].Setup((DriverStats)i, StartOf(i), mUpgradeDeltas[i]);
            var takes = StartOf(i) + mUpgradeDeltas[i] < MostPerSkill;
            room |= takes;
            driverStats[i].upgradeButton.Interactable = open && takes;
        }
        resetButton.Interactable = mSpentPoints > 0;

        // Somebody who is perfect already can still take his level.
        upgradeButton.SetInteractable(!open || !room);
    }

    private void OnUpgradeButton()
    {
        if (mDriver is not { } card) return;
        var (deltas, done) = ((int[])mUpgradeDeltas.Clone(), mUpgradeAction);
        Hide();
        UIManager.instance.dialogBoxManager.GetDialog<CardUpgradeDialogBox>()?.Show(card, deltas, done);
        UpgradeCard.Upgrade(card, deltas);
    }

    private void OnRespecButton()
    {
        if (mDriver is not { } card) return;
        UIManager.instance.dialogBoxManager.GetDialog<TalkingToPlayfabDialogBox>()?.Show();
        backButtonInteractable = false;
        upgradeButton.SetActive(false);
        UpgradeCard.RespecDriver(card, mUpgradeDeltas, () =>
        {
            UIManager.instance.dialogBoxManager.TryGetCachedDialog<TalkingToPlayfabDialogBox>()?.Hide();
            var done = mUpgradeAction;
            Hide();
            done?.Invoke();
        });
    }

    public override void OnBackButton()
    {
        base.OnBackButton();
        Hide();
    }

    protected override void OnDeactivate() => (mDriver, mUpgradeAction) = (null, null);
}

/// <summary>One skill with what is being added to it.</summary>
public class UICardInfoDriverStat : UIElement
{
    public Label title, stat, deltaText;
    public Icon icon;
    public Bar upgradeFill;
    public Button upgradeButton;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 52;
        ui.Row(row =>
        {
            row.Icon(out icon, "overtake", 20, Ink.Faint);
            row.Column(middle =>
            {
                middle.Row(line =>
                {
                    line.Words(out title, "", Ink.Bone).Grow();
                    line.Text(out deltaText, "", Cut.NameS, Ink.Good);
                    line.Value(out stat);
                }).Tall(24);
                middle.Bar(out upgradeFill);
            }, 4).Grow();
            row.IconButton(out upgradeButton, "plus", 40);
        }, 16).Fill();
    }

    public void Setup(DriverStats skill, int start, int delta)
    {
        icon.Name = UIEditDeckDriverStatBar.Icons[(int)skill];
        title.Say(CardLooks.GetLocalisationString(skill));
        GameUtility.SetOptionalTextIntValue(stat, start + delta);
        deltaText.Text = delta > 0 ? $"+{delta}" : "";
        (upgradeFill.Value, upgradeFill.Change) = ((start + delta) / 100f, delta / 100f);
    }
}

/// <summary>Waits for the word that a driver has got better, and shows how.</summary>
public class CardUpgradeDialogBox : UIDialogBox
{
    private const int RisingFrames = 36, MostWaiting = 180;

    public Node networkHoldStage, Stage2Object, driverTraitObject;
    public DriverHead driverWidget;
    public Label cardLevelText, ratingText;
    public UICardInfoDriverStat[] driverStats;

    private DriverInventoryItem? mDriver;
    private int[] mUpgradeDeltas = [];
    private int mOverallRatingStart, mStartingTraitLevel, _frames;
    private bool mWaiting;
    private Action? mUpgradeAction;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Content.Add(out driverWidget).Tall(224);
        dialog.Content.Row(wait => wait.Words(Texts.Waiting)).Tall(26).As(out networkHoldStage);
        dialog.Content.Column(result =>
        {
            result.Row(line =>
            {
                line.Heading(out cardLevelText).Grow();
                line.Name(out ratingText, "", Ink.Good);
            }).Tall(30);
            driverStats = result.Many<UICardInfoDriverStat>(6);
            result.Row(trait =>
            {
                trait.Icon("star", 20, Ink.Good);
                trait.Name(Texts.TraitImproved, Ink.Good).Grow();
            }).Tall(30).As(out driverTraitObject);
        }, 4).Fit().As(out Stage2Object);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
    });

    public void Show(DriverInventoryItem driver, int[] upgrade_deltas, Action? upgrade_action)
    {
        (mDriver, mUpgradeDeltas, mUpgradeAction) = (driver, upgrade_deltas, upgrade_action);
        (mOverallRatingStart, mStartingTraitLevel) = (driver.GetOverallStat(false), driver.TraitLevel);
        (mWaiting, _frames) = (true, 0);
        Open();
        continueButtonInteractable = false;
        driverWidget.Setup(DriverFaces.Of(driver));
        networkHoldStage.SetActive(true);
        Stage2Object.SetActive(false);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (mDriver is not { } driver) return;
        _frames++;
        if (mWaiting)
        {
            if (UpgradeCard.IsReady()) ShowResult(driver);
            else if (_frames == MostWaiting) continueButtonInteractable = true;    // it failed, and that has been told
        }
        else if (_frames == RisingFrames) continueButtonInteractable = true;
    }

    private void ShowResult(DriverInventoryItem driver)
    {
        (mWaiting, _frames) = (false, 0);
        continueButtonInteractable = false;
        networkHoldStage.SetActive(false);
        Stage2Object.SetActive(true);
        driverWidget.Setup(DriverFaces.Of(driver));
        cardLevelText.Say(Texts.Level, driver.level + 1);
        var overall = driver.GetOverallStat(false);
        ratingText.Text = overall == mOverallRatingStart ? "" : $"{Localisation.Localise(Texts.Overall)} +{overall - mOverallRatingStart}";
        driverTraitObject.SetActive(driver.TraitLevel != mStartingTraitLevel);
        for (var i = 0; i < driverStats.Length; i++)
        {
            driverStats[i].SetActive(mUpgradeDeltas[i] > 0);
            driverStats[i].upgradeButton.SetActive(false);
            if (mUpgradeDeltas[i] > 0) driverStats[i].Setup((DriverStats)i, driver.GetUnmodifiedStat((DriverStats)i) - mUpgradeDeltas[i], mUpgradeDeltas[i]);
        }
    }

    public override void OnContinueButton()
    {
        var done = mUpgradeAction;
        (mDriver, mUpgradeAction) = (null, null);
        Hide();
        done?.Invoke();
    }
}
