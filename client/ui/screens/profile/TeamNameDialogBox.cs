using Career;

/// <summary>Lets the player rename his team. He only pays once the backend has accepted the name.</summary>
public class TeamNameDialogBox : UIElement
{
    public TextInput nameInputField;
    public Label invalidNameReason;
    public UIPurchaseButton purchaseButton;

    /// <summary>Called when the team has its new name.</summary>
    public Action Renamed { get; set; } = () => { };

    private static string Current => Game.instance.player.teamName;

    protected override void Layout(Ui ui)
    {
        ui.Node.Add<SurfaceGraphic>().Kind = Surface.Panel;
        ui.Column(column =>
        {
            column.Heading(Texts.TeamNameHead);
            column.Input(out nameInputField, "", ProfaneUtility.MAX_NAME_LENGTH + 1);
            column.TextLine(out invalidNameReason, "", TextColour.Bad).Tall(24);
            column.Add(out purchaseButton);
        }, 12).Fill(24, 24, 24, 24);
        nameInputField.Label!.Plain = true;
        // These characters aren't allowed, because they would be read as formatting wherever the name is shown.
        nameInputField.Accept = (_, _, letter) => letter is '<' or '>' || char.IsControl(letter) ? '\0' : letter;
    }

    protected override void OnCreate() => nameInputField.Changed.AddPermanent(OnNameChanged);

    public void Show()
    {
        nameInputField.Text = Current;
        // An older name may be too long for the field. The part that fits can be taken as the new name.
        OnNameChanged(nameInputField.Text);
    }

    public void OnNameChanged(string name)
    {
        var (check, same) = (ProfaneUtility.IsAllowableUserName(name), string.Equals(name.Trim(), Current, StringComparison.OrdinalIgnoreCase));
        var price = BoardTeams.IsFounded(Current, MultiplayerClient.instance.data.mPlayfabPlayerID) ? 0 : Game.instance.titleDataManager.balanceDataTable.nameChangeCost;
        purchaseButton.Setup(new Transaction { title = Texts.ChangeName, tokens = price }, OnConfirm, true);
        purchaseButton.SetInteractable(check == ProfaneUtility.Result.Okay && !same);
        invalidNameReason.Text = same ? "" : ProfaneUtility.Refusal(check);
    }

    public void OnConfirm()
    {
        var before = Current;
        PlayFabUtils.SendRequest(new UpdateDisplayNameRequest(nameInputField.Text), accepted => Pay(accepted.DisplayName, before), error =>
        {
            if (ProfaneUtility.Refusal(error) is { } reason) invalidNameReason.Text = reason;
            else PlayFabUtils.OnErrorCallback(error);
        }, blocksInput: true);
    }

    private void Pay(string name, string before) => BackendCalls.Send(server => server.Player_CompleteNameChangePurchase(), balances =>
    {
        if (Game.instance.financeManager.tokens - balances.PT is > 0 and var price)
            TallyhornManager.OnVirtualCurrencyPurchaseEvent(TallyhornManager.VCPurchaseEvent.TeamChangeName, Career.CurrencyType.Tokens, price);
        Payout.Apply(balances);
        MultiplayerClient.instance.data.SetPlayerName(name);
        Show();
        Renamed();
    }, () => RestoreName(before), blocksInput: true);

    /// <summary>Restores the old name of the team, because the payment for the new one has failed.</summary>
    private void RestoreName(string before) => PlayFabUtils.SendRequest(new UpdateDisplayNameRequest(before), _ => Show(), _ => Show(), blocksInput: true);
}
