using Career;
using Engine;
using Tests.Interface;

namespace Tests.CareerPages;

/// <summary>What ends while somebody looks at it.</summary>
public class PassingTimeTests : InterfaceTest
{
    private static VLTShared.GameClock Time => Services.Current.Clock;

    [Fact]
    public void A_level_of_a_season_pass_that_ends_pays_nothing_from_the_next_one()
    {
        var pass = Game.instance.seasonPassManager;
        pass.playerData!.freeClaims.Clear();
        Go(UIScreenType.SeasonPassScreen);
        ((SeasonPassScreen)Manager.currentScreen!).rewards[0].freeReward.button.Click();
        var (dialog, shown) = (Dialogs.GetDialog<SeasonPassClaimDialogBox>()!, pass.mSeasonPassData!.data.id);
        Assert.True(dialog.IsActive());

        Time.Move(pass.GetSeasonPassEndTimeSpan() + TimeSpan.FromSeconds(5));
        Assert.True(Until(() => pass.mSeasonPassData.data.id == shown + 1));
        dialog.OnContinueButton();
        Assert.True(Until(() => dialog.errorLabel.Text == Localisation.Localise(Texts.PassHasEnded)));
        Assert.Empty(pass.playerData.freeClaims);
    }

    [Fact]
    public void A_membership_that_ends_closes_its_side_of_the_season_pass()
    {
        Go(UIScreenType.StoreScreen);
        StoreScreenBundleItem.Buy(Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID)!);
        Assert.True(Until(Game.instance.vipManager.HasVIPToken));
        Go(UIScreenType.SeasonPassScreen);
        var page = (SeasonPassScreen)Manager.currentScreen!;
        Assert.False(page.vip.ActiveSelf);

        Time.Move(Game.instance.vipManager.GetVIPExpirationTime() - Time.UtcNow + TimeSpan.FromSeconds(1));
        Seconds(2);
        Assert.True(page.vip.ActiveSelf);
    }
}
