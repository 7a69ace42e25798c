/*
 * Works out which materials the player lacks for a purchase and offers them for tokens. Show
 * splits the required amounts into what he owns and what is missing, converts the missing part
 * into a token price, and gives the purchase button one transaction that contains both. The
 * caller's action waits in mAction until OnPurchase runs it; closing the dialog any other way
 * drops it.
 */
using Career;

/// <summary>Lets the player buy missing materials with tokens.</summary>
public class DevItemsShortfallDialogBox : UIDialogBox
{
    public Label descriptionText, tokens;
    public Node[] devItemObjects;
    public Label[] devItems;
    public UIPrimaryPurchaseButton purchaseButton;
    private Action? mAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        showFinanceTopBar = true;
        dialog.Sign("cog", TextColour.Bad);
        dialog.Title(Texts.NotEnoughTitle);
        dialog.Content.Row(row =>
        {
            devItems = new Label[TransactionColumns.MaterialTypeCount];
            devItemObjects = new Node[TransactionColumns.MaterialTypeCount];
            for (var i = 0; i < devItems.Length; i++)
                row.Text(out devItems[i], "", TextStyles.NameMedium with { LineHeight = 20 }, alignment: Align.Centre)
                    .GetNode(out devItemObjects[i]);
            row.Space();
            row.Heading(out tokens);
        }, 12).Pad(16, 0, 16, 0).Height(56).On(Surface.SunkenArea);
        dialog.Body(out descriptionText);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Content.Add(out purchaseButton);
    });

    /// <param name="cost">
    /// The whole price. The player pays with the materials that he has, and buys the missing ones.
    /// </param>
    public void Show(int[] totalRequiredMaterials, Transaction cost, Action? action)
    {
        Open();
        mAction = action;
        // A copy, because the loop reduces it to what the player can pay himself: with 10 required
        // and 4 in stock, 6 are missing and 4 remain here. The caller's array stays as it was.
        var owned = (int[])totalRequiredMaterials.Clone();
        var price = 0f;
        var next = 0;
        for (var kind = 0; kind < totalRequiredMaterials.Length; kind++)
        {
            var missingAmount = totalRequiredMaterials[kind]
                - Game.instance.userDataManager.GetAmountOfDevelopmentItem(kind);
            if (missingAmount <= 0) continue;
            owned[kind] -= missingAmount;
            price += Game.instance.titleDataManager.GetDevelopmentItemTokenCost(kind) * missingAmount;
            // Missing kinds fill the labels from the left without gaps, and the loop below hides
            // the labels that are left over.
            devItems[next++].Text = $"{DevelopmentItem.DevIcon[kind]}\n{UIPurchaseButton.Short(missingAmount)}";
        }
        for (var i = 0; i < devItemObjects.Length; i++) devItemObjects[i].SetActive(i < next);
        // The sum is rounded once at the end, not per kind, and halves go to the even number: 2.5
        // becomes 2 and 3.5 becomes 4.
        var priceInTokens = (int)MathF.Round(price, MidpointRounding.ToEven);
        tokens.Text = $"{UIConstants.TOKEN_ICON} {priceInTokens:N0}";
        descriptionText.SetLocalisedText(Texts.BuyMissingMaterials, priceInTokens);
        var whole = new Transaction(cost, false)
        {
            developmentItems = owned, title = Texts.Buy,
            itemName = cost.itemName.Length > 0 ? cost.itemName : cost.title
        };
        // Added rather than assigned, so that tokens already in the transaction still count.
        whole.tokens += priceInTokens;
        purchaseButton.showDevItemsOutOf = false;
        purchaseButton.Setup(whole, OnPurchase, true);
        Input.FocusedControl = purchaseButton.button;
    }

    private void OnPurchase()
    {
        // Hiding the dialog can trigger OnDeactivate, which clears mAction, so the action is
        // copied first.
        var action = mAction;
        Hide();
        action?.Invoke();
    }

    protected override void OnDeactivate() => mAction = null;
}
