using Career;
using SkiaSharp;

/// <summary>Somebody of the team asks, and each answer says at once what it brings and what it costs.</summary>
public class DilemmaDialogBox : UIDialogBox
{
    public Label dilemmaText, senderName, senderType;
    public UIDilemmaOption[] options;
    public Toggle[] toggles;
    public UICharacterPortrait driverPortrait, engineerPortrait;

    protected override void Layout(Ui ui)
    {
        showFinanceTopBar = true;
        ui.Speech(1160, 432, out var speaker, dialog =>
        {
            dialog.Content.Row(who =>
            {
                who.Text(out senderName, "", Cut.NameL);
                who.Words(out senderType).Grow();
            }, 12).Tall(26);
            dialog.Title(out dilemmaText).Shrinks(24);
            dialog.Content.Space(4);
            dialog.Content.Row(row =>
            {
                options = row.Many<UIDilemmaOption>(2);
                foreach (var option in options) new Placed(option.Node).Grow();
                row.Node.Add<ToggleGroup>().AllowOff = true;
            }, 16, stretch: true).Grow();
            dialog.Content.Space(4);
            dialog.Content.Row(foot => foot.Main(out continueButton, "Answer", "").Wide(260), along: Align.End).Tall(56);
        });
        (driverPortrait, engineerPortrait) = (speaker.driverPortrait, speaker.engineerPortrait);
        speaker.Show(driverPortrait);
        toggles = [.. options.Select(option => option.toggle)];
        foreach (var toggle in toggles)
        {
            toggle.Group = toggle.Node.Parent!.Parent!.Get<ToggleGroup>();
            toggle.Changed.Add(_ => continueButtonInteractable = toggles.Any(each => each.On));
        }
    }

    public void Show(DilemmaToRun run, DriverInventoryItem asks)
    {
        dilemmaText.Say(run.Dilemma.text);
        (senderName.Text, senderName.Plain) = ($"{asks.data.FirstName} {asks.data.LastName}", true);
        senderType.Say(Texts.Driver);
        driverPortrait.body.SetDriverPortrait(PortraitData.Generate(asks.data.Portrait), isPlayers: true);
        for (var i = 0; i < options.Length; i++)
        {
            options[i].SetActive(i < run.Dilemma.options.Count);
            if (i < run.Dilemma.options.Count) options[i].Setup(run.Dilemma.options[i], asks);
            toggles[i].SetQuietly(false);
        }
        continueButtonInteractable = false;
        Open();
    }
}

/// <summary>An answer, and below it in rows what follows from it.</summary>
public class UIDilemmaOption : UIElement
{
    private const int Most = 3;

    public Toggle toggle;
    public Label optionText;
    public Node noOutcome;
    private DilemmaOutcomeRow[] _rows = null!;

    protected override void Layout(Ui ui)
    {
        ui.Choice(out toggle, ChoiceFace.Form.Option, card => card.Column(column =>
        {
            column.Text(out optionText, "", Cut.NameL).Grow();
            (optionText.Wrap, optionText.MaxLines, optionText.Vertical) = (true, 2, Align.Start);
            _rows = column.Many<DilemmaOutcomeRow>(Most);
            column.Words("Nothing changes").Tall(40).As(out noOutcome);
        }, 0).Pad(20, 16, 20, 8).Fill()).Fill();
    }

    public void Setup(DilemmaOption option, DriverInventoryItem? about)
    {
        optionText.Say(option.ID);
        var outcome = option.outcome;
        var shown = 0;
        if (outcome.XPBoth is { } xp) Next().Show("upgrade", Localisation.WordsOf(Texts.BothDrivers), $"+{xp} xp", true);
        if (outcome.PT is { } tokens) Next().Show("token", "", $"{tokens:+0;-0}", tokens >= 0);
        if (outcome.MN is { } money) Next().Show("cash", Localisation.WordsOf(Texts.Money), $"{money * (long)UIConstants.MONEY_MULTIPLIER:+#,0;-#,0}", money >= 0);
        if ((outcome.TempTrait ?? outcome.BothTempTrait) is { } id && Game.instance.traitManager.GetTrait(TraitManager.GetTraitIDFromDesignString($"DS{id % 1000}")) is { } trait)
            Next().Show(trait.iconName, outcome.TempTrait == null ? Localisation.WordsOf(Texts.BothDrivers) : about?.data.LastName ?? "", Localisation.WordsOf(trait.name), trait.isPositiveTrait);
        for (var i = shown; i < Most; i++) _rows[i].SetActive(false);
        noOutcome.SetActive(shown == 0);

        DilemmaOutcomeRow Next()
        {
            _rows[shown].SetActive(true);
            return _rows[shown++];
        }
    }
}

/// <summary>One thing that follows from an answer: its sign, what it is, and how much.</summary>
public sealed class DilemmaOutcomeRow : UIElement
{
    public Icon icon;
    public Label what, value;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 50;
        ui.Line().Along(1);
        ui.Row(row =>
        {
            row.Icon(out icon, "", 26);
            row.Words(out what, "", Ink.Soft).Grow();
            row.Text(out value, "", Cut.NameL, align: Align.End);
        }, 12).Fill(0, 1);
    }

    public void Show(string sign, string name, string amount, bool good)
    {
        icon.Name = sign;
        (what.Text, value.Text) = (name, amount);
        var colour = good ? Theme.Good : Theme.Bad;
        var face = Node.GetAbove<ChoiceFace>()!;
        face.Writes(icon, colour, Ui.OnBone(colour));
        face.Writes(value, colour, Ui.OnBone(colour));
    }
}
