/*
 * Reveals the materials won in a race as a row of cards and then leads on to the results or the
 * home screen. OnStart creates a fixed pool of cards, and OnEnter resets it and starts the
 * coroutine Reveal, which calls Collect and fills card i from item i of the list. The continue
 * button talks to the coroutine through two flags: during the reveal a press only skips the waits,
 * afterwards it leaves the screen. Each card also compares the player's stock with the cost of a
 * department's next level, while the season pass uses a one-line variant of the card.
 */
using Career;

/// <summary>Shows the materials that the team has won in a race, one after another.</summary>
public class PostRaceMaterialsScreen : UIScreen
{
    /// <summary>
    /// The size of the pool that OnStart creates. Reveal shows at most this many items, even if the
    /// list is longer.
    /// </summary>
    public const int SLOT_COUNT = 18;

    private const float SecondsBeforeFirstCard = 1, ScrollSeconds = .5f;
    private const int MaxVisibleCards = 3;
    /// <summary>
    /// The card's size is repeated in UIMaterialReward.Layout, and OnLateFrame calculates with
    /// CardWidth, so these have to change together.
    /// </summary>
    private const float CardWidth = 192, CardHeight = 292, Margin = 24, Top = 80, TopOfCentredCards = 180;
    /// <summary>
    /// Indexed by the rarity value of the material, which must therefore be 0 to 2. The card of the
    /// highest rarity stands alone a little longer.
    /// </summary>
    private static readonly float[] SecondsBetweenCardsByRarity = [.35f, .35f, .5f];

    public static readonly string[] ENGINEER_STRINGS =
    [
        Texts.EngineerFoundMaterials1, Texts.EngineerFoundMaterials2, Texts.EngineerFoundMaterials3,
        Texts.EngineerFoundMaterials4, Texts.EngineerFoundMaterials5
    ];

    /// <param name="type">The material's index.</param>
    /// <param name="trait">The driver's trait that has added the material; 0 if none has.</param>
    private readonly record struct MaterialItem(int type, int value, int trait);

    /// <summary>
    /// The two vip objects are children of the same season pass panel, which the code reaches
    /// through vipInactiveObject.Parent.
    /// </summary>
    public Node devItemTemplate, materialContainer, vipInactiveObject, vipActiveObject;
    public ScrollView materialsScrollRect;
    public CanvasGroup materialsCanvasGroup;
    public UIMaterialReward vipItem;
    public UIEngineer engineer;
    public Label engineerText;
    private Node mEngineer = null!;
    private UIMaterialReward[] mDevItems = [];
    private readonly List<MaterialItem> mGainedMaterials = new(SLOT_COUNT);
    /// <summary>
    /// OnEnter clears both. The continue button sets the first, and Reveal sets the second when it
    /// has finished.
    /// </summary>
    private bool mSkipAnimations, mIsAnimationComplete;

    protected override void Layout(UIBuilder ui) => ui.LayoutRaceResultPage(page =>
    {
        screenName = Texts.Materials;
        navBarSettings = PostRace.GetNavigationBarSettings(title: true);
        page.Ui.Box(
                materialsPanel => materialsPanel.ScrollableRow(out materialsScrollRect,
                    row => row.Add(out UIMaterialReward template).Hidden().GetNode(out devItemTemplate), 16).Fill(),
                "Materials")
            .AlongTop(CardHeight, Top, 24).With(out materialsCanvasGroup).GetNode(out materialContainer);
        page.Ui.Row(footer => footer.Box(engineerPanel =>
            {
                engineer = engineerPanel.Node.Add<UIEngineer>();
                engineerPanel.Add(out engineer.portrait).BottomLeft(4, 0, 206, 206);
                engineer.portrait.body.picture.Crop = Crop.FullWidthBust;
                engineerPanel.Heading(out engineer.lastName).At(214, 26, 400, 26);
                engineerPanel.Small(out engineer.role).At(214, 52, 400, 18);
                engineerPanel.Body(out engineerText, "", TextColour.Bone).At(214, 80, 420, 50);
            }, "Engineer").Size(656, 148).On(Surface.Panel).GetNode(out mEngineer), 16, Align.Centre, name: "Foot")
            .AlongBottom(148, 96, 24, 24);
        page.Ui.Box(seasonPassPanel =>
        {
            // The variable's type decides which element is created. It has to be
            // UIMaterialRewardRow to get the one-line layout, because vipItem is declared as the
            // card.
            seasonPassPanel.Add(out UIMaterialRewardRow extra).Fill().GetNode(out vipActiveObject);
            vipItem = extra;
            seasonPassPanel.Row(without =>
            {
                without.Icon("crown", 20, TextColour.Soft);
                without.TextLine(Texts.PassBringsMaterials).Grow().ShrinkToFit(13);
            }, 12).Fill().GetNode(out vipInactiveObject);
        }, "Pass").AlongBottom(24, 32, 24, 268);
        engineer.lastName.IsPlainText = true;
    });

    public override void OnStart()
    {
        base.OnStart();
        devItemTemplate.SetActive(false);
        var row = devItemTemplate.Parent!;
        // Each card gets a slot of its own. The slot keeps the place in the row while its card is
        // still hidden, so the row doesn't move when a card appears.
        mDevItems =
        [
            .. Enumerable.Range(0, SLOT_COUNT).Select(_ =>
            {
                new UIBuilder(row).Box(name: "Slot").Size(CardWidth, CardHeight).GetNode(out var slot);
                var card = UIBuilder.Make<UIMaterialReward>(slot);
                card.Node.Rect.Fill();
                card.SetActive(false);
                return card;
            })
        ];
    }

    public override void OnEnter()
    {
        base.OnEnter();
        dontAddToBackStack = true;
        mSkipAnimations = false;
        mIsAnimationComplete = false;
        foreach (var card in mDevItems) card.SetActive(false);
        // Locked during the reveal, so that the player's dragging doesn't compete with ScrollTo.
        // Reveal unlocks the row at its end.
        materialsCanvasGroup.Interactable = false;
        materialsCanvasGroup.CatchesTouches = false;
        if (PostRaceRewards.GetPostRaceRewards()?.DC is { } materialRewards)
        {
            // The season pass is only mentioned if there is one.
            vipInactiveObject.Parent!.SetActive(materialRewards.DevItem != -1
                || Game.instance.seasonPassManager.mSeasonPassData != null);
            // A DevItem of -1 means that the pass has added no material. The line that advertises
            // the pass then replaces the line with the material.
            vipInactiveObject.SetActive(materialRewards.DevItem == -1);
            vipActiveObject.SetActive(materialRewards.DevItem != -1);
            if (materialRewards.DevItem != -1) vipItem.Setup(materialRewards.DevItem, materialRewards.Amount, false, 0);
        }
        mEngineer.SetActive(Headquarters.IsOpen && Game.instance.headquarters.engineerManager.engineer != null);
        // Reveal hides the container when nothing was won, so an earlier visit may have left it
        // hidden.
        materialContainer.SetActive(true);
        // Has to follow the lines that show or hide the engineer and the pass. If either is
        // visible, the cards move up to 80 to leave room below; otherwise they start at 180.
        materialContainer.Rect.PlaceAlongTop(CardHeight,
            mEngineer.IsSelfActive || vipInactiveObject.Parent!.IsSelfActive ? Top : TopOfCentredCards, Margin);
        // Started before the check of the headquarters, because the cards are shown without an
        // engineer too.
        Run(Reveal());

        if (!Headquarters.IsOpen) return;
        engineer.SetupLeadEngineer();
        engineerText.SetLocalisedText(ENGINEER_STRINGS[GameUtility.GetRandom(0, ENGINEER_STRINGS.Length)]);
    }

    /// <summary>
    /// Passing null to ShowNextPage says that no page with rewards follows, so it chooses between
    /// the table of results and the home screen. While a screen change is running, a press has no
    /// effect.
    /// </summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (!PostRace.CanContinue) return NavigationButtonEvent.HandledByScreen;
        if (!mIsAnimationComplete)
            mSkipAnimations = true;
        else
            PostRace.ShowNextPage(null);
        return NavigationButtonEvent.HandledByScreen;
    }

    // ---- Showing the cards one after another ----

    private IEnumerator<Wait> Reveal()
    {
        materialsScrollRect.NormalizedX = 0;
        yield return Pause(SecondsBeforeFirstCard);
        // Read only after the first pause, so until then the list doesn't yet hold the items of
        // this visit.
        Collect();
        materialContainer.SetActive(mGainedMaterials.Count > 0);
        // Opens the slots for all items at once. The row thus has its final width before the first
        // card appears, and ScrollTo can measure the slots.
        for (var i = 0; i < SLOT_COUNT; i++) mDevItems[i].Node.Parent!.SetActive(i < mGainedMaterials.Count);
        var shownCardCount = 0;
        while (shownCardCount < Math.Min(SLOT_COUNT, mGainedMaterials.Count))
        {
            var item = mGainedMaterials[shownCardCount];
            var card = mDevItems[shownCardCount];
            card.Node.Parent!.SetActive(true);
            // The count is raised before the comparison, so cards one to three appear without
            // scrolling and the fourth is the first to scroll. The card stays hidden until its
            // slot is in view.
            if (++shownCardCount > MaxVisibleCards) yield return Wait.Until(Run(ScrollTo(card.Node.Parent!)));
            card.SetActive(true);
            AudioManager.instance.screenTransition.Play();
            card.Setup(item.type, item.value, item.trait != 0, item.trait);
            if (!mSkipAnimations)
                yield return Pause(SecondsBetweenCardsByRarity[DevelopmentItem.GetDevItemRarityValue(item.type)]);
        }
        for (var i = shownCardCount; i < SLOT_COUNT; i++) mDevItems[i].Node.Parent!.SetActive(false);
        // Also reached when nothing was won, so the player can always continue.
        mIsAnimationComplete = true;
        materialsCanvasGroup.Interactable = true;
        materialsCanvasGroup.CatchesTouches = true;
    }

    /// <summary>Waits for a number of seconds, or until the player skips the animation.</summary>
    private Wait Pause(float seconds)
    {
        // The end is fixed when the wait begins. Pause(1) at 20 s ends at 21 s, or at the first
        // check after a skip.
        var end = Clock.Time + seconds;
        return Wait.Until(() => mSkipAnimations || Clock.Time >= end);
    }

    /// <summary>Centres the cards if there are too few to fill the row.</summary>
    protected override void OnLateFrame()
    {
        base.OnLateFrame();
        var row = materialsScrollRect.Content.Get<HorizontalGroup>()!;
        // There is one gap fewer than there are cards. With a spacing of 16, three cards need 3 *
        // 208 - 16 = 608; in a view of 1000 the padding is (1000 - 24 - 608) / 2 = 184. Five cards
        // need 1024, the result is negative and the padding becomes 0.
        var width = mGainedMaterials.Count * (CardWidth + row.Spacing) - row.Spacing;
        row.PaddingLeft = Math.Max(0, (materialsScrollRect.Node.Rect.Width - Margin - width) / 2);
    }

    /// <summary>
    /// Lists the materials that the team has won, sorted by material. Within
    /// a material, the amount from the race comes before those from traits.
    /// </summary>
    private void Collect()
    {
        mGainedMaterials.Clear();
        // Without rewards the list stays empty, and Reveal hides the whole container.
        if (PostRaceRewards.GetPostRaceRewards()?.DC is not { } materialRewards) return;
        // The index in Delta is the material. A material can appear again below, once for each
        // trait item that adds it, and each entry gets its own card.
        for (var type = 0; type < materialRewards.Delta.Length; type++)
            if (materialRewards.Delta[type] > 0 && mGainedMaterials.Count < SLOT_COUNT)
                mGainedMaterials.Add(new(type, materialRewards.Delta[type], 0));
        foreach (var trait in materialRewards.TraitDeltas)
        foreach (var item in trait.Items)
            mGainedMaterials.Add(new(item.DevItem, item.Amount, trait.TraitId));
        // If the race gives 5 of material 1 and 2 of material 3, and trait 7 adds 3 of material 1,
        // the order is 5 from the race, 3 from the trait, then material 3. The race's entries come
        // first because their trait is 0.
        mGainedMaterials.Sort((a, b) => a.type != b.type ? a.type.CompareTo(b.type) : a.trait.CompareTo(b.trait));
    }

    /// <summary>Scrolls until the card is visible.</summary>
    private IEnumerator<Wait> ScrollTo(Node slot)
    {
        var bounds = slot.Rect.AreaInParent;
        var start = materialsScrollRect.Offset.X;
        // Puts the right edge of the slot 24 units inside the view. If the slot ends at 816 and
        // the view is 700 wide, the offset is 816 + 24 - 700 = 140. The clamp keeps it within the
        // scrollable range.
        var target = Math.Clamp(bounds.Right + 24 - materialsScrollRect.Node.Rect.Width, 0,
            materialsScrollRect.Range.X);
        // If the row is already at the target, the loop doesn't run and the card appears without
        // delay.
        for (var time = 0f; start != target && time < ScrollSeconds;)
        {
            // A skip jumps straight to the last step, which leaves only one frame of waiting per
            // card.
            time = mSkipAnimations ? ScrollSeconds : time + Clock.Delta;
            materialsScrollRect.Offset = materialsScrollRect.Offset with
            {
                X = EasingUtility.InOutQuart(start, target, Math.Clamp(time / ScrollSeconds, 0, 1))
            };
            yield return Wait.NextFrame;
        }
    }
}

/// <summary>
/// A card for a material that was won. If a driver's trait has added it, the card shows the trait's icon.
/// </summary>
public class UIMaterialReward : UIDevItem
{
    public Icon traitImage;
    [IntentionallyNull("A line has no room for it.")]
    public UIDepartmentUpgradeMaterial departmentUpgradeMaterial;

    /// <summary>The index of the material that was won.</summary>
    public int Material { get; private set; }

    /// <summary>
    /// What this single entry has added, not the player's whole stock.
    /// </summary>
    public int Amount { get; private set; }

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(192, 292);
        ui.Node.Add<UIElementBackground>();
        ui.Put("Picture", out icon).Fill(0, 0, 0, 148);
        ui.Put("Edge", out SlantedStripe edge).AlongBottom(4, 144, 4, 4);
        rarityColour = [edge];
        LayoutUnlockTier(ui).At(14, 12, 130, 18);
        ui.Icon(out traitImage, "star", 26).Right(12, 12, 26, 26);
        ui.Name(out devItemName).AlongBottom(22, 112, 14, 62).ShrinkToFit(13);
        ui.Small(out rarityText).AlongBottom(18, 93, 14, 62);
        ui.Heading(out devItemAmout).BottomRight(14, 100, 50, 26);
        devItemAmout.Horizontal = Align.End;
        ui.Add(out departmentUpgradeMaterial).AlongBottom(72, 10, 14, 14);
        Glow(ui);
        // The default state refers by name to the animation added below, so the two names must
        // match.
        ui.Node.Add<Animator>().DefaultState = "Pop";
        ui.Node.Get<Animator>()!.Add("Pop", CommonNodeAnimations.Pop);
    }

    public void Setup(int inDevItem, int inValue, bool tagAsFromTrait, int traitId)
    {
        Material = inDevItem;
        Amount = inValue;
        if (tagAsFromTrait && Game.instance.traitManager.GetTrait(traitId) is { } trait)
            traitImage.Name = trait.iconName;
        traitImage.SetActive(tagAsFromTrait);
        SetupUsingValue(inDevItem, inValue);
        // The one-line variant has no department part. It stops here and keeps the text from
        // SetupUsingValue, while the card goes on to show the amount with a plus sign.
        if (departmentUpgradeMaterial == null) return;
        devItemAmout.Text = $"+{inValue}";
        departmentUpgradeMaterial.Setup(inDevItem, inValue);
    }
}

/// <summary>
/// How much of a material the player has after the race, and how
/// much of it a department of the factory needs for its next level.
/// </summary>
public sealed class UIDepartmentUpgradeMaterial : UIElement
{
    public Icon departmentIcon, sufficientAmountIcon;
    public Label departmentName, level, ownedAmount, neededAmount;
    public ValueBar progress;
    private Node mDepartmentRow = null!;

    protected override void Layout(UIBuilder ui) => ui.Column(materialColumn =>
    {
        materialColumn.Line();
        materialColumn.Row(departmentRow =>
        {
            departmentRow.Icon(out departmentIcon, "brakes", 16, TextColour.Soft);
            departmentRow.Small(out departmentName).Grow().ShrinkToFit(11);
        }, 6).Height(22).GetNode(out mDepartmentRow);
        materialColumn.Bar(out progress, 6);
        progress.ShowsGainInAmber = true;
        materialColumn.Row(amount =>
        {
            amount.Text(out ownedAmount, "", TextStyles.NameSmall);
            amount.Small(out neededAmount).Grow();
            amount.Small(out level);
            amount.Icon(out sufficientAmountIcon, "check", 16, TextColour.Good);
        }, 6).Height(22);
    }, 4).Fill();

    public void Setup(int material, int gainedAmount)
    {
        var game = Game.instance;
        // The material's index runs through the part types again and again. If there were 6 types,
        // material 8 would belong to type 2.
        var type = (PartType)(material % (int)PartType.Count);
        // Counts as level 0 if there is no builder data. The label adds 1 again, so a stored level
        // of 2 gives next = 3 and is shown as level 4.
        var next = (game.partsManager.GetBuilderData(type)?.Level ?? 0) + 1;
        // The cost is 0 if the part isn't open, if the next level has no data or is still locked,
        // or if that level doesn't need this material. The rest of the method treats these cases
        // alike.
        var cost = CarPartInfo.IsOpen(type)
            && game.partsManager.balanceData?.GetPartBalanceData(type, next) is { } nextLevelData
            && CarPartInfo.IsUnlocked(nextLevelData)
                ? nextLevelData.DevItemCost.ElementAtOrDefault(material)
                : 0;
        // The stock comes from the rewards of the race. It counts as at least the gained amount,
        // which also covers missing rewards.
        var amount = Math.Max(gainedAmount,
            PostRaceRewards.GetPostRaceRewards()?.DC?.DevCurrency.DevItems.ElementAtOrDefault(material) ?? 0);
        mDepartmentRow.SetActive(cost > 0);
        progress.SetActive(cost > 0);
        neededAmount.SetActive(cost > 0);
        level.SetActive(cost > 0);
        sufficientAmountIcon.SetActive(cost > 0 && amount >= cost);
        ownedAmount.Text = $"{amount:N0}";
        if (cost == 0)
        {
            // The formatted number set above is read here as the value for the sentence that then
            // replaces it. The return also keeps a cost of 0 away from the divisions below.
            ownedAmount.SetLocalisedText(Texts.YouHaveTokens,
                new StringVariableParser { stringValue1 = ownedAmount.Text });
            return;
        }
        departmentIcon.Name = CarPartInfo.IconOf(type);
        departmentName.SetLocalisedText(CarPartInfo.NameOf(type));
        level.SetLocalisedText(Texts.Level, next + 1);
        // With 12 of 20 the label names the cost. Once the stock suffices, the label is emptied
        // and only the check mark remains.
        if (amount < cost)
            neededAmount.SetLocalisedText(Texts.OfMaximum, cost);
        else
            neededAmount.Text = "";
        // The cast avoids an integer division, which would give 0 until the cost is reached. A
        // stock of 12, 5 of them new, and a cost of 20 give .6 here and .25 for the recent change.
        progress.Value = Math.Min(1, amount / (float)cost);
        progress.RecentChange = Math.Min(1, gainedAmount / (float)cost);
    }
}

/// <summary>The material that the season pass has added, as a line instead of a card.</summary>
public sealed class UIMaterialRewardRow : UIMaterialReward
{
    /// <summary>
    /// Doesn't call the card's layout, so departmentUpgradeMaterial stays null, which Setup checks
    /// for. The fields assigned here are the ones that the line can show.
    /// </summary>
    protected override void Layout(UIBuilder ui) => ui.Row(seasonPassRow =>
    {
        seasonPassRow.Icon("crown", 20, TextColour.Soft);
        seasonPassRow.TextLine(Texts.FromYourPass);
        seasonPassRow.Name(out devItemName);
        seasonPassRow.Heading(out devItemAmout);
        seasonPassRow.Small(out rarityText);
        seasonPassRow.Icon(out traitImage, "star", 20);
    }, 12).Fill();
}
