using Career;

/// <summary>
/// After a new part was fitted, shows what it has improved, and the materials that the player gets for
/// the old part. If he has recycled the new part instead, shows only the materials that he gets for it.
/// </summary>
public class RecyclePartsDialogBox : UIDialogBox
{
    public CarPartView picture;
    public Label titleText, performance, reliability, rivalsOutpacedByNewPart, headerText, descriptionText;
    public UIDevItem devItemWidget;
    public UICurrencyPopWidget currencyPop;
    public Node carImprovementNode;
    private bool _isClosing;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        dialog.Panel.Add(out picture).AlongTop(210, 12, 24, 24);
        picture.ShouldDrawOnlyOnce = true;
        picture.Yaw = 34;
        dialog.Content.Space(182);
        dialog.Title(out titleText, "", isCentred: true);
        dialog.Content.Column(gainColumn =>
        {
            gainColumn.Row(statsRow =>
            {
                statsRow.Icon("speed", 26, TextColour.Soft);
                statsRow.Title(out performance);
                statsRow.Space(16);
                statsRow.Icon("spanner", 26, TextColour.Soft);
                statsRow.Title(out reliability);
            }, 8, Align.Centre).Height(36);
            gainColumn.Text(out rivalsOutpacedByNewPart, "", TextStyles.NameMedium, TextColour.Good, Align.Centre)
                .Height(24).ShrinkToFit(14);
        }, 4).FitToContent().GetNode(out carImprovementNode);
        dialog.Content.Line();
        dialog.Content.Column(back =>
        {
            back.Name(out headerText);
            back.Small(out descriptionText);
            descriptionText.Wrap = true;
            descriptionText.MaxLines = 2;
            back.Space(4);
            back.Add(out devItemWidget).Height(68);
        }, 0);
        // Icons of the new materials fly from this dialog to the top bar. Let
        // them start at the label with the amount, which counts down meanwhile.
        dialog.Panel.Add(out currencyPop);
        var amount = devItemWidget.devItemAmout;
        currencyPop.currencyAmount = amount;
        currencyPop.particleSpawnPoint = amount.Node;
        currencyPop.currencyAmountCanvasGroup = amount.Node.Add<CanvasGroup>();
        dialog.Action(out continueButton, Texts.Continue);
    });

    /// <param name="fitted_part">
    /// Whether the old part was recycled after the new one was fitted; false if the new one was recycled.
    /// </param>
    public void Show(RecycledDevItem recycled_item, bool fitted_part)
    {
        _isClosing = false;
        var fitPartsScreen = UIManager.instance.currentScreen as FitPartsScreen;
        var statGain = fitted_part ? fitPartsScreen?.StatGainFromFittedPart : null;

        // If the part isn't known, find its department by the
        // material, because each department has materials of its own.
        var part = statGain?.Part ?? fitPartsScreen?.NewPart
            ?? new() { partType = (PartType)(recycled_item.DevItem % (int)PartType.Count) };
        picture.ShowPartInPlayersColours(CarPartInfo.ToPartOrTrophy(part.partType), part.level);
        carImprovementNode.SetActive(statGain != null);
        if (statGain is { } fittedPartStatGain)
        {
            titleText.SetLocalisedText(Texts.PartFittedNews, fittedPartStatGain.Car + 1);
            ShowGain(performance, fittedPartStatGain.Performance, "");
            ShowGain(reliability, fittedPartStatGain.Reliability, "%");
            rivalsOutpacedByNewPart.Text = fittedPartStatGain.OutpacedTeamsText;
            AudioManager.instance.rewardingJingle.Play();
        }
        else
            titleText.SetLocalisedText(fitted_part ? Texts.OldPartRecycled : Texts.NewPartRecycled);
        headerText.SetLocalisedText(fitted_part ? Texts.RecycledOldPart : Texts.RecycledNewPart);
        descriptionText.SetLocalisedText(fitted_part ? Texts.RecycledOldPartInfo : Texts.RecycledNewPartInfo);
        devItemWidget.SetupUsingValue(recycled_item.DevItem, recycled_item.Amount);
        currencyPop.SetupMaterial(recycled_item.DevItem, recycled_item.Amount);
        Open();

        static void ShowGain(Label label, int statGain, string unit)
        {
            label.Text = $"{statGain:+0;-0;0}{unit}";
            label.Color = statGain < 0 ? Theme.Bad : statGain > 0 ? Theme.Good : Theme.SoftTextColour;
        }
    }

    public override void OnContinueButton()
    {
        if (_isClosing) return;
        _isClosing = true;
        currencyPop.PopParticles(() =>
        {
            Hide();
            if (UIManager.instance.currentScreen is FitPartsScreen screen) screen.OnContinuePostRecycle();
        });
    }
}
