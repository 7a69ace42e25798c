/// <summary>Tells the player that his team can have sponsors now.</summary>
public class SponsorsUnlockedDialogBox : UIDialogBox
{
    private const int SponsorBoardCount = 4;

    public SponsorBoard[] sponsorBoards;

    protected override void Layout(UIBuilder ui) => ui.LayoutRewardDialog(dialog =>
    {
        sponsorBoards = new SponsorBoard[SponsorBoardCount];
        for (var i = 0; i < SponsorBoardCount; i++)
        {
            dialog.Panel.Put("Board", out sponsorBoards[i]).AlongTop(58, 30 + i * 66, 44 + i * 14, 44 + (SponsorBoardCount - 1 - i) * 14);
            sponsorBoards[i].SponsorIndex = i;
        }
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

    public override void OnContinueButton() => Hide();
}
