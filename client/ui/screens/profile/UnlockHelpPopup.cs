using Career;

/// <summary>Says how the player can get a cosmetic item that he doesn't have yet.</summary>
public class UnlockHelpPopup : TextHelpInfo
{
    public Label unlockText = null!;
    private CosmeticType mType;
    private string mItemId = "";

    public void Setup(CosmeticType type, string id)
    {
        mType = type;
        mItemId = id;
        Setup();
    }

    public override void SetActive(bool open)
    {
        if (open)
            unlockText.Text = CareerStatistics.GetUnlockCondition(mType, mItemId) is { Length: > 0 } unlockCondition
                ? unlockCondition
                : Localisation.Localise(Texts.LookFromPassOrShop);
        base.SetActive(open);
    }
}
