/*
 * Holds the dialogs with which the player changes the team's own engine: its colours, its name,
 * and the traits and modes in its slots, and also those that announce finished research and sell
 * research tokens. Each Show method fills the widgets from the current game state and opens the
 * dialog. The editing dialogs keep a choice in their own fields or input until OnContinueButton
 * passes it to the CustomEngineManager, with Hide as the callback. The swatch and row widgets
 * store an id and a callback, through which they report a click to their dialog.
 */
using Career;
using SkiaSharp;
using VLTShared;

/// <summary>The two colours of the team's own engine, out of those that it owns.</summary>
public class CustomEngineColourDialogBox : UIDialogBox
{
    public MachineStage preview;
    public Toggle casingToggle, detailsToggle;
    public CustomEngineColourWidget[] colours;
    public Button storeButton;
    /// <summary>
    /// The draft colours: the casing tab edits mColour1, the details tab mColour2. Show reloads
    /// both from the engine.
    /// </summary>
    private int mColour1, mColour2;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.EngineColours);
        dialog.Content.Add(out preview).Tall(210);
        (preview.Yaw, preview.Swing) = (46, 10);
        dialog.Content.Tabs(tabs =>
        {
            tabs.Tab(out casingToggle, Texts.EngineCovers);
            tabs.Tab(out detailsToggle, Texts.EngineDetails);
        }).Tall(40);
        // There is a swatch for each colour that exists; Show hides those beyond the number that
        // the engine owns.
        dialog.Content.Grid(grid => colours = grid.Many<CustomEngineColourWidget>(EngineLooks.Colours.Length), 76, 48, 6, 10).Tall(106);
        dialog.Buttons(buttons =>
        {
            storeButton = buttons.Second(Texts.MoreColours).Button();
            continueButton = buttons.Main(Texts.Okay).Button();
        });
        dialog.Close(out var close);
        backButtons = [close];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        // Switching tabs turns one toggle off and another on. Reacting to the one that goes on is
        // enough to move the mark to the other draft colour.
        casingToggle.Changed.Wire(on => { if (on) Mark(); });
        detailsToggle.Changed.Wire(on => { if (on) Mark(); });
        storeButton.Clicked.Wire(() =>
        {
            Hide();
            UIManager.instance.ChangeScreen(UIScreenType.MastersStoreScreen);
        });
    }

    public void Show()
    {
        if (Engines.customEngine is not { } engine) return;
        (mColour1, mColour2) = (engine.Colour1, engine.Colour2);
        for (var i = 0; i < colours.Length; i++)
        {
            // With 12 swatches and 5 owned colours, swatches 0 to 4 are set up and 5 to 11 are
            // hidden. The count is tested again before the list is indexed.
            colours[i].SetActive(i < engine.Colours.Count);
            if (i < engine.Colours.Count) colours[i].Setup(engine.Colours[i], Choose);
        }
        Open();
        casingToggle.On = true;
        // Needed even after the toggle is set: if it was on already, Changed may not be raised,
        // and the swatches would keep the marks of the last visit.
        Mark();
    }

    private void Choose(int colour)
    {
        // Whatever isn't the details tab counts as the casing, the same rule by which Mark picks
        // the colour to highlight.
        if (detailsToggle.On) mColour2 = colour;
        else mColour1 = colour;
        Mark();
    }

    private void Mark()
    {
        foreach (var swatch in colours) swatch.SetChosen(swatch.Colour == (detailsToggle.On ? mColour2 : mColour1));
        // Builds a throwaway engine from the draft, so that the preview can show colours that
        // haven't been saved.
        var look = EngineLooks.Of(new CustomEngine { Colour1 = mColour1, Colour2 = mColour2 });
        preview.Show(Machine.Engine, look.First, look.Second, look.Look);
    }

    public override void OnContinueButton()
    {
        // Compares both colours at once, so swapping 3 and 5 for 5 and 3 counts as a change. An
        // unchanged draft closes without a request.
        if (Engines.customEngine is { } engine && (engine.Colour1, engine.Colour2) != (mColour1, mColour2)) Engines.SetEngineColour(mColour1, mColour2, Hide);
        else Hide();
    }

    public override void OnBackButton() => Hide();
}

/// <summary>A colour to choose.</summary>
public sealed class CustomEngineColourWidget : UIElement
{
    public Button selectButton;
    private Graphic _swatch = null!;
    private bool _chosen;
    /// <summary>
    /// Does nothing until Setup supplies the real callback, so that a click before then has
    /// something to call.
    /// </summary>
    private Action<int> _select = _ => { };

    public int Colour { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Press(out selectButton, press => press.Put("Swatch", out _swatch).Fill()).Fill();
        // The swatch covers the whole button, so it has to let touches through to it.
        _swatch.CatchesTouches = false;
        // Reads Colour and _chosen when it paints, not when it is assigned. A change to either
        // therefore shows at the next repaint.
        _swatch.Painter = (canvas, rect) =>
        {
            canvas.Fill(rect.Inset(4, 4), CustomEngineManager.GetColour(Colour), Theme.Corner);
            if (_chosen) canvas.Outline(rect.Inset(1, 1), Theme.Bone, 2, Theme.Corner + 2);
        };
    }

    /// <summary>
    /// Wired once, but looks up _select and Colour at the click, so Setup can be called repeatedly
    /// without adding handlers.
    /// </summary>
    protected override void OnCreate() => selectButton.Clicked.Wire(() => _select(Colour));

    /// <summary>
    /// Doesn't repaint. The dialog calls Mark after setting up its swatches, and SetChosen then
    /// repaints them with the new colour.
    /// </summary>
    public void Setup(int colour, Action<int> select) => (Colour, _select) = (colour, select);

    public void SetChosen(bool on)
    {
        _chosen = on;
        _swatch.Repaint();
    }
}

/// <summary>What the team's own engine is called.</summary>
public class CustomEngineNameDialogBox : UIDialogBox
{
    private const int MostLetters = 16;

    public TextInput nameInputField;
    public Label invalidNameReason;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        dialog.Title(Texts.Name);
        // Passes 17, one more than MostLetters. Whether a name is acceptable is decided in Check,
        // not here.
        dialog.Content.Input(out nameInputField, "", MostLetters + 1);
        nameInputField.Label!.Plain = true;
        dialog.Content.Words(out invalidNameReason, "", Ink.Bad).Tall(24);
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.Okay).Button();
        });
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        nameInputField.Changed.Wire(Check);
    }

    public void Show()
    {
        Open();
        nameInputField.Text = Engines.customEngine?.Name ?? "";
        // Sets the button and the message for the name just filled in, whether or not assigning
        // the text raised Changed.
        Check(nameInputField.Text);
    }

    private void Check(string name)
    {
        // Ignores case: if the engine is called "Falcon", typing "falcon" counts as the same name,
        // which disables the button without showing a reason.
        var same = string.Equals(name, Engines.customEngine?.Name, StringComparison.OrdinalIgnoreCase);
        var result = ProfaneUtility.IsAllowableUserName(name);
        continueButtonInteractable = result == ProfaneUtility.Result.Okay && !same;
        // An empty field or the current name gets no message, although the button is off. Of the
        // remaining refusals, a profane name gets its own text and the others get the one on
        // length.
        invalidNameReason.Text = result == ProfaneUtility.Result.Okay || same || name.Length == 0 ? ""
            : $"{Localisation.Localise(Texts.InvalidName)} - {Localisation.Localise(result == ProfaneUtility.Result.Profane ? Texts.NameOffensive : Texts.NameLength)}";
    }

    /// <summary>
    /// Doesn't test the name again; it relies on Check having enabled the button for the text now
    /// in the field.
    /// </summary>
    public override void OnContinueButton() => Engines.SetEngineName(nameInputField.Text, Hide);
    public override void OnBackButton() => Hide();
}

/// <summary>What has been researched and could take a place in the engine.</summary>
public class CustomEngineSwapDialogBox : UIDialogBox
{
    /// <summary>
    /// Modes_Low works like Modes, except that Show also displays lowModeText. The other tests ask
    /// whether the mode is Traits.
    /// </summary>
    public enum Mode { Traits, Modes, Modes_Low }

    /// <summary>
    /// The number of rows made in advance, and so the most choices that Show can display.
    /// </summary>
    private const int Most = 8;

    public Label title, lowModeText, nothingText;
    public UICustomEngineSwapChoice[] choices;
    private Mode mMode;
    /// <summary>
    /// mSelectedId holds a trait or a mode, depending on mMode; -1 means that nothing is chosen
    /// yet.
    /// </summary>
    private int mIndex, mCarIndex, mSelectedId = -1;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui) => ui.ListDialog(dialog =>
    {
        dialog.Title(out title);
        dialog.Body(out lowModeText, Texts.FirstModeSaves);
        dialog.Body(out nothingText, Texts.NothingToSwap);
        dialog.Content.Scroll(out _, rows => choices = rows.Many<UICustomEngineSwapChoice>(Most), 8).Grow();
        dialog.Buttons(buttons =>
        {
            backButtons = [buttons.Second(Texts.Cancel).Button()];
            continueButton = buttons.Main(Texts.Choose).Button();
        });
    });

    /// <param name="slot">The place to fill.</param>
    public void Show(int slot, int car, Mode mode)
    {
        (mIndex, mCarIndex, mMode, mSelectedId) = (slot, car, mode, -1);
        // Traits are offered for the engine as a whole, modes for one slot of one car. Both arrive
        // as plain numbers, so that the loop below can treat them alike; modes are cast back for
        // display.
        int[] open = [.. mode == Mode.Traits ? Engines.GetTraitsToInstall() : Engines.GetModesToSwap(car, slot)];
        title.Say(mode == Mode.Traits ? Texts.ChooseTraits : Texts.ChooseModes);
        lowModeText.SetActive(mode == Mode.Modes_Low);
        nothingText.SetActive(open.Length == 0);
        for (var i = 0; i < choices.Length; i++)
        {
            choices[i].SetActive(i < open.Length);
            // With 3 choices, rows 0 to 2 are filled and rows 3 to 7 stay hidden. Leaving here
            // keeps the index within the list.
            if (i >= open.Length) continue;
            if (mode == Mode.Traits) choices[i].ShowTrait(open[i], Select);
            else choices[i].ShowMode((EngineMode)open[i], Select);
        }
        // Stays off until Select runs, because the rows start without a choice each time.
        continueButtonInteractable = false;
        Open();
    }

    private void Select(int id)
    {
        mSelectedId = id;
        // Makes the rows exclusive, and turns a row on again if the player clicks the chosen one.
        // It has to be quiet, since an ordinary change would raise Changed and call Select again.
        foreach (var choice in choices) choice.toggle.SetQuietly(choice.Id == id);
        continueButtonInteractable = true;
    }

    public override void OnContinueButton()
    {
        if (mSelectedId < 0) return;
        // mIndex is the slot in both cases; a mode also needs the car, since modes are set per
        // car.
        if (mMode == Mode.Traits) Engines.SetEngineTrait(mIndex, mSelectedId, Hide);
        else Engines.SetEngineMode(mCarIndex, mIndex, mSelectedId, Hide);
    }

    public override void OnBackButton() => Hide();
}

/// <summary>A mode or a trait to choose.</summary>
public sealed class UICustomEngineSwapChoice : UIElement
{
    public Toggle toggle;
    public Icon icon;
    public Label title, description;
    private Action<int> _select = _ => { };

    public int Id { get; private set; }

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 64;
        ui.Choice(out toggle, ChoiceFace.Form.Row, row => row.Row(line =>
        {
            line.Icon(out icon, "", 28, Ink.Soft);
            line.Column(words =>
            {
                words.Name(out title);
                words.Small(out description);
            }, 0).Grow();
        }, 14).Fill(16, 0, 12)).Fill();
    }

    /// <summary>
    /// Ignores the new state, so switching a row off also reports it; the dialog then switches it
    /// on again.
    /// </summary>
    protected override void OnCreate() => toggle.Changed.Wire(_ => _select(Id));

    public void ShowTrait(int trait, Action<int> select)
    {
        var data = Game.instance.traitManager.GetTrait(trait);
        // If the trait has no data, the row shows a star and empty texts, but still carries the
        // id.
        Fill(trait, data?.iconName ?? "star", data?.name ?? "", data?.description ?? "", select);
    }

    public void ShowMode(EngineMode mode, Action<int> select) =>
        Fill((int)mode, "engine", SimLocalisation.GetEningeModeID(mode), SimLocalisation.GetEningeModeDescriptionID(mode), select);

    private void Fill(int id, string sign, string name, string about, Action<int> select)
    {
        (Id, _select, icon.Name) = (id, select, sign);
        // Clears the mark left from the last opening. By now _select is already the dialog's
        // callback, so a change that raised Changed would choose this row unasked.
        toggle.SetQuietly(false);
        title.Say(name);
        description.Say(about);
    }
}

/// <summary>A step of the own engine is finished. Its gain comes with the answer of the backend.</summary>
public class CustomEngineUpgradeFinishedDialogBox : UIDialogBox
{
    public Label engineName, engineMark, upgradeName;
    public MachineStage picture;
    public Icon icon;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(Ui ui) => ui.RewardCard(dialog =>
    {
        dialog.Panel.Add(out picture).Along(260, 16, 16, 16);
        (picture.Yaw, picture.Swing) = (46, 12);
        dialog.Content.Space(256);
        dialog.Content.Text(out engineName, "", Cut.NameL, Ink.Soft, Align.Centre);
        dialog.Content.Text(out engineMark, "", Cut.Small, Ink.Soft, Align.Centre);
        engineName.Plain = true;
        dialog.Title(Texts.ResearchFinished, centred: true);
        dialog.Content.Row(what =>
        {
            what.Icon(out icon, "", 26, Ink.Good);
            what.Heading(out upgradeName);
            upgradeName.Color = Theme.Good;
        }, 10, Align.Centre).Tall(36);
        dialog.Action(out continueButton, Texts.Continue);
    });

    /// <returns>Whether there is one.</returns>
    public bool Show()
    {
        // Needs an engine with a build in progress and a bonus known for that build's column and
        // index. If one is missing, it returns false before touching a widget, and the caller
        // knows that no dialog opened.
        if (Engines.customEngine is not { Data.Building: { } building } engine || Engines.GetBonus(building.Col, building.Idx) is not { } bonus) return false;
        var look = EngineLooks.Of(engine);
        picture.Show(Machine.Engine, look.First, look.Second, look.Look);
        engineName.Text = engine.Name;
        engineMark.Say(Texts.EngineMark, engine.Mark);
        var words = CustomEngineBonuses.Of(bonus);
        (icon.Name, upgradeName.Text) = (words.Icon, words.Name);
        AudioManager.instance.rewardingJingle.Play();
        Open();
        return true;
    }

    public override void OnContinueButton()
    {
        base.OnContinueButton();
        Hide();
        // The dialog is hidden first, so the player may have gone elsewhere by the time the
        // callback runs. It therefore checks the screen at that moment and continues with the next
        // notification on the home screen alone.
        Engines.TryAndFinishBuild(() =>
        {
            if (UIManager.instance.currentScreen is HomeScreen) Game.instance.popupNotificationQueue.ShowNextNotification();
        });
    }
}

/// <summary>Research tokens to buy: each finishes a research at once, and only so many can be held.</summary>
public class InstantResearchDialogBox : UIDialogBox
{
    /// <summary>
    /// Both the number of widgets and the number of store packs considered.
    /// </summary>
    private const int Packs = 3;

    public Label instantResearchTokensText, purchaseUnavailable;
    public StoreScreenCurrencyItem[] instantResearch;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        showFinanceTopBar = true;
        sortOrder = 40;
        dialog.Content.Row(head =>
        {
            head.Icon("instant", 40);
            head.Title(Texts.InstantResearch).Shrinks(22).Grow();
            head.Title(out instantResearchTokensText);
            head.Space(40);
        }, 16).Tall(44);
        dialog.Body(Texts.ResearchTokensInfo);
        dialog.Content.Row(row => instantResearch = row.Many<StoreScreenCurrencyItem>(Packs), Theme.Space).Tall(208);
        dialog.Body(out purchaseUnavailable);
        dialog.Close(out var close);
        backButtons = [close];
    });

    public void Show()
    {
        Fill();
        Open();
        if (Game.instance.raceQueueManager.isInQueue) UIManager.instance.dialogBoxManager.GetDialog<PurchasesDisabledDialogBox>()?.Show();
    }

    private void Fill()
    {
        var (held, most) = (Game.instance.financeManager.instantResearchTokens, Game.instance.titleDataManager.balanceDataTable.maxInstantResearchTokens);
        // Takes the first three packs before testing whether they fit, so a later pack doesn't
        // move up to replace one that is hidden.
        var packs = Game.instance.storeManager.GetPacks(Career.GameEnums.StoreSections.InstantResearch).Take(Packs).ToList();
        var any = false;
        for (var i = 0; i < instantResearch.Length; i++)
        {
            // Offers a pack if it wouldn't exceed the limit. With 8 tokens held and a limit of 10,
            // a pack of 2 fits exactly, while a pack of 5 would make 13 and is hidden. A pack
            // without a bundle counts as 0. The index test must come first, because there may be
            // fewer packs than widgets.
            var fits = i < packs.Count && held + (packs[i].bundle?.IR ?? 0) <= most;
            any |= fits;
            instantResearch[i].SetActive(fits);
            if (!fits) continue;
            // The click handler needs its own variable: a for loop shares one i among its lambdas,
            // and by the time of a click it would be past the end.
            var pack = packs[i];
            instantResearch[i].Setup(pack, i, () => Buy(pack));
        }
        instantResearchTokensText.Text = $"{held}/{most}";
        purchaseUnavailable.SetActive(!any);
        purchaseUnavailable.Say(Texts.ResearchTokensFull, most);
    }

    private void Buy(StoreItem pack)
    {
        // Covers the game while the store answers. Both callbacks must remove it, or the player
        // would be stuck behind it.
        TalkingToPlayfabDialogBox.ShowModal();
        Game.instance.storeManager.PurchaseItem(pack, _ =>
        {
            TalkingToPlayfabDialogBox.HideModal();
            AudioManager.instance.rewardingJingle.Play();
            // Reads the balance again while the dialog stays open. After going from 8 to 10 of 10
            // tokens, packs that contain tokens disappear and the notice that no more fit is
            // shown.
            Fill();
        }, TalkingToPlayfabDialogBox.HideModal);
    }

    public override void OnBackButton() => Hide();
}
