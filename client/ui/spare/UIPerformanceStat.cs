/// <summary>A skill to which points can be added, one by one.</summary>
public class UIPerformanceStat : UIElement
{
    /// <summary>
    /// The key under which Layout registers the animation and AddStat plays it.
    /// </summary>
    public static readonly string ON_POINT_GAINED = "onPointGained";

    public Label title, currentStatAmount, addedToStatDeltaText, statIncreaseLabel;
    public Image backingColor;
    /// <summary>
    /// A share from 0 to 1, which is scaled to a byte when the colour is set: 0.5 gives 127.
    /// </summary>
    public float backingColourAlpha = 1;
    public Button addToStat, minusStat;
    public Node buttonContainer, statIncreasedAnimation;
    public Animator addToStatAnimator;

    private int mEditMode;

    /// <summary>Called after a point has been added or taken back.</summary>
    public Action? OnStatChanged { get; set; }
    public bool isImprovingStats { get; private set; }
    /// <summary>
    /// The points added so far, not the skill's total. It starts at 0 and never goes below it.
    /// </summary>
    public int addedToStatDelta { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        // Together with the gap of 2 between rows this makes the 38 per row that the widgets below
        // reckon with.
        ui.Node.Rect.Height = 36;
        ui.Row(row =>
        {
            row.TextLine(out title).Grow();
            row.Text(out statIncreaseLabel, "", TextStyles.NameMedium, TextColour.Good)
                .GetNode(out statIncreasedAnimation);
            row.Text(out addedToStatDeltaText, "", TextStyles.NameMedium, TextColour.Good).With(out addToStatAnimator);
            row.Box(value =>
            {
                value.Put("Backing", out backingColor).Fill();
                value.Text(out currentStatAmount, "", TextStyles.NameMedium, TextColour.Bone, Align.Centre).Fill();
            }).Size(44, 26);
            row.Row(buttons =>
            {
                buttons.IconButton(out minusStat, "minus", 32);
                buttons.IconButton(out addToStat, "plus", 32);
            }, 4).GetNode(out buttonContainer);
        }, 8).Fill();
        addToStatAnimator.Add(ON_POINT_GAINED, CommonNodeAnimations.Pop);
    }

    protected override void OnCreate()
    {
        addToStat.Clicked.AddPermanent(AddStat);
        minusStat.Clicked.AddPermanent(MinusStat);
        // Stays hidden until PlayStatIncreasedAnimation has an increase to show.
        statIncreasedAnimation.SetActive(false);
        RefreshButtonsAndStat();
    }

    /// <summary>
    /// Sets the base value only. Added points are shown separately and aren't summed into this
    /// number.
    /// </summary>
    public void Setup(string name, int value)
    {
        title.SetLocalisedText(name);
        currentStatAmount.Text = $"{value}";
    }

    public void SetImproveStats(bool inActivate)
    {
        if (isImprovingStats == inActivate) return;
        isImprovingStats = inActivate;
        RefreshButtonsAndStat();
    }

    public void SetupEditMode(int inEditMode)
    {
        if (mEditMode == inEditMode) return;
        mEditMode = inEditMode;
        RefreshButtonsAndStat();
    }

    public void AddStat()
    {
        addedToStatDelta++;
        // Updates the text before the animation starts, so that the new number is what pops.
        OnPointsChanged();
        addToStatAnimator.Play(ON_POINT_GAINED);
    }

    /// <summary>Takes back one of the added points. The skill can't fall below its original value.</summary>
    public void MinusStat()
    {
        addedToStatDelta = Math.Max(0, addedToStatDelta - 1);
        // Runs even when the count was already 0, so OnStatChanged can be called without a change
        // in the count.
        OnPointsChanged();
    }

    /// <summary>
    /// The listener runs first and can already read the new addedToStatDelta, but the text and
    /// buttons still show the old state at that point. At 0 the text is empty, at 2 it is "+2".
    /// </summary>
    private void OnPointsChanged()
    {
        OnStatChanged?.Invoke();
        addedToStatDeltaText.Text = addedToStatDelta > 0 ? $"+{addedToStatDelta}" : "";
        RefreshButtonsAndStat();
    }

    public void PlayStatIncreasedAnimation(int inAmount)
    {
        // A skill that stayed the same or fell shows no label, and an earlier label isn't cleared.
        if (inAmount < 1) return;
        statIncreaseLabel.Text = $"+{inAmount}";
        statIncreasedAnimation.SetActive(true);
    }

    private void RefreshButtonsAndStat()
    {
        // The plus and minus buttons are shown and hidden together, by isImprovingStats alone.
        buttonContainer.SetActive(isImprovingStats);
        backingColor.Color = GameUtility.GetFrontEndStatColor(50, 100).WithAlpha((byte)(255 * backingColourAlpha));
        currentStatAmount.Color = Theme.TextOnLight;
    }
}

/// <summary>A driver's skills, to which points can be added.</summary>
public class UIDriverStatsWidget : UIElement
{
    /// <summary>
    /// Filled by Layout, so the methods below need the layout to have run.
    /// </summary>
    public UIPerformanceStat[] driverStats;

    protected override void Layout(UIBuilder ui) =>
        ui.Column(rows => driverStats = rows.AddMany<UIPerformanceStat>(6), 2).AlongTop(6 * 38);

    public void SetImproveStats(bool inEnableStatImprovement)
    {
        foreach (var stat in driverStats) stat.SetImproveStats(inEnableStatImprovement);
    }

    /// <summary>
    /// Takes one increase per row, in the order of the rows. Zip stops at the shorter list, so with
    /// four values the last two rows are left alone.
    /// </summary>
    public void SetStatEditorModificationsDelta(int[] inStatEditorModificationDelta)
    {
        foreach (var (stat, increase) in driverStats.Zip(inStatEditorModificationDelta))
            stat.PlayStatIncreasedAnimation(increase);
    }
}

/// <summary>The skills of a driver, those of the engineer below them, and a switch for descriptions.</summary>
public class UIStatsWidget : UIDriverStatsWidget
{
    public Toggle showDescriptionsToggle;
    /// <summary>
    /// Kept apart from driverStats, so the inherited methods, which go through that array, don't
    /// reach these rows.
    /// </summary>
    public UIPerformanceStat[] engineerStats;

    protected override void Layout(UIBuilder ui)
    {
        base.Layout(ui);
        // The driver's rows end at 228, so these start at 240 and end at 354. The switch follows
        // at 362. A change in the number of rows or their height must be carried through all these
        // sums.
        ui.Column(rows => engineerStats = rows.AddMany<UIPerformanceStat>(3), 2).AlongTop(3 * 38, 6 * 38 + 12);
        ui.Switch(out showDescriptionsToggle).At(0, 9 * 38 + 20, 56, 32);
    }

    /// <summary>
    /// The switch goes back to off each time the widget is shown.
    /// </summary>
    protected override void OnActivate() => showDescriptionsToggle.On = false;
}
