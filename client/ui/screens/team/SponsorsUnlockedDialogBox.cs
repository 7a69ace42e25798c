/// <summary>Tells the player that his team can have sponsors now.</summary>
public class SponsorsUnlockedDialogBox : UIDialogBox
{
    private const int AdvertisingBoardCount = 4;

    public AdvertisingBoard[] advertisingBoards;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        advertisingBoards = new AdvertisingBoard[AdvertisingBoardCount];
        for (var i = 0; i < AdvertisingBoardCount; i++)
        {
            // The last two arguments always add up to 130, so the boards keep one width while each
            // stands 14 further along than the one above: board 0 gets 44 and 86, board 3 gets 86
            // and 44.
            dialog.Panel.Put("Board", out advertisingBoards[i]).AlongTop(58, 30 + i * 66, 44 + i * 14,
                44 + (AdvertisingBoardCount - 1 - i) * 14);
            advertisingBoards[i].SponsorIndex = i;
        }
        // Keeps the text clear of the last board, which ends at 30 + 3 * 66 + 58 = 286.
        dialog.Content.Space(290);
        dialog.Title(Texts.SponsorsOpen, isCentred: true);
        dialog.Body(Texts.SponsorsOpenInfo);
        dialog.Action(out continueButton, Texts.Continue);
    });

    public void Show()
    {
        AudioManager.instance.rewardingJingle.Play();
        Open();
    }
}
