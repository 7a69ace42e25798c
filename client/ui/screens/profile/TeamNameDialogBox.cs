using Career;

/// <summary>Lets the player rename his team. He only pays once the backend has accepted the name.</summary>
public class TeamNameDialogBox : UIElement
{
    public TextInput nameInputField;
    public Label invalidNameReason;
    public UIPurchaseButton purchaseButton;

    /// <summary>Called when the team has its new name.</summary>
    public Action OnRenamed { get; set; } = () => { };

    private static string CurrentName => Game.instance.player.teamName;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Panel;
        ui.Column(column =>
        {
            column.Heading(Texts.TeamNameHead);
            column.Input(out nameInputField, "", ProfaneUtility.MAX_NAME_LENGTH + 1);
            column.TextLine(out invalidNameReason, "", TextColour.Bad).Height(24);
            column.Add(out purchaseButton);
        }, 12).Fill(24, 24, 24, 24);
        nameInputField.TypedTextLabel!.IsPlainText = true;
        // These characters aren't allowed, because they would be read as formatting wherever the name is shown.
        nameInputField.FilterCharacter =
            (_, _, letter) => letter is '<' or '>' || char.IsControl(letter) ? '\0' : letter;
    }

    protected override void OnCreate()
    {
        nameInputField.Changed.AddPermanent(OnNameChanged);
        nameInputField.Submitted.AddPermanent(_ => purchaseButton.button.Click());
    }

    public void Show()
    {
        nameInputField.Text = CurrentName;
        // Checks the text in the field before the player types anything. If the current name is too long for
        // the field, only its beginning is there, and the player can choose this beginning as the new name.
        OnNameChanged(nameInputField.Text);
    }

    public void OnNameChanged(string name)
    {
        var nameCheckResult = ProfaneUtility.IsAllowableUserName(name);
        var same = string.Equals(name.Trim(), CurrentName, StringComparison.OrdinalIgnoreCase);
        var price = TeamNameGenerator.IsDefaultTeamName(CurrentName, MultiplayerClient.instance.data.mPlayfabPlayerID)
            ? 0
            : Game.instance.titleDataManager.balanceDataTable.nameChangeCost;
        purchaseButton.Setup(new Transaction { title = Texts.ChangeName, tokens = price }, OnConfirm, true);
        purchaseButton.SetInteractable(nameCheckResult == ProfaneUtility.Result.Okay && !same);
        invalidNameReason.Text = same ? "" : ProfaneUtility.GetRefusalText(nameCheckResult);
    }

    public void OnConfirm()
    {
        var previousName = CurrentName;
        PlayFabUtils.SendRequest(new UpdateDisplayNameRequest(nameInputField.Text),
            accepted => Pay(accepted.DisplayName, previousName), error =>
            {
                if (ProfaneUtility.GetRefusalText(error) is { } reason)
                    invalidNameReason.Text = reason;
                else
                    PlayFabUtils.OnErrorCallback(error);
            }, blocksInput: true);
    }

    private void Pay(string name, string previousName) => BackendClient.Send(
        server => server.Player_CompleteNameChangePurchase(), balances =>
        {
            if (Game.instance.financeManager.tokens - balances.PT is > 0 and var price)
                TallyhornManager.OnVirtualCurrencyPurchaseEvent(TallyhornManager.VCPurchaseEvent.TeamChangeName,
                    Career.CurrencyType.Tokens, price);
            Payout.Apply(balances);
            MultiplayerClient.instance.data.SetPlayerName(name);
            Show();
            OnRenamed();
        }, () => RestoreName(previousName), blocksInput: true);

    /// <summary>Restores the old name of the team, because the payment for the new one has failed.</summary>
    private void RestoreName(string previousName) =>
        PlayFabUtils.SendRequest(new UpdateDisplayNameRequest(previousName), _ => Show(), _ => Show(),
            blocksInput: true);
}
