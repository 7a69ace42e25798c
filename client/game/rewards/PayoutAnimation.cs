using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// Animates rewards: icons fly from the rewards on a page to the player's balances
/// at the top of the screen, and the balances count up.
/// </summary>
public static class PayoutAnimation
{
    /// <param name="from">The element from which the icons fly: a reward's card, or a row of such cards.</param>
    /// <param name="then">
    /// Called once the balances have been counted up, or immediately if there is nothing to animate.
    /// </param>
    /// <param name="amountLabels">
    /// Further labels that count down while the balances count up. The
    /// labels in the reward cells below <paramref name="from"/> always do.
    /// </param>
    public static void FlyToWallet(this Payout payout, Node from, Action? then = null, params Label[] amountLabels)
    {
        List<(CurrencyType Type, Particle Icon, int Amount)> paid =
        [
            .. payout.Currencies.Select(static (amount, type) => ((CurrencyType)type,
                UINavigationParticleEffects.GetParticleType((CurrencyType)type), amount)),
            .. payout.Materials.Select(static (amount, kind) =>
                (CurrencyType.CardShards, Particle.MaterialCommon1 + kind, amount)),
        ];
        paid.RemoveAll(static one => one.Amount <= 0);
        if (paid.Count == 0 || !UIManager.InstanceExists || UIManager.instance.navigationBars is not
            { isReady: true } readyNavigationBars)
        {
            then?.Invoke();
            return;
        }

        // If several rewards are shown, let each icon start at the label that shows its amount.
        List<(Node Node, Label Label)> places =
        [
            .. from.GetAllBelow<RewardCell>(shouldIncludeInactive: false)
                .Select(static cell => (cell.Node, cell.value)),
            .. amountLabels.Select(static label => (label.Node, label))
        ];
        var balanceAnimations = paid.ConvertAll(one =>
        {
            var place = places.Find(place => IsOnlyAmount(place.Label.Text, FormatAmount(one.Type, one.Amount)));
            var count = DisplayedBalance.OfCurrency(one.Type).AnimateGain(one.Amount, one.Icon, place.Node ?? from);
            if (places.Remove(place)) readyNavigationBars.Run(AnimateRewardLabel(place.Label, one.Type, count));
            return count;
        });
        AudioManager.instance.rewardingJingle.Play();
        readyNavigationBars.Run(WaitForBalanceChanges(balanceAnimations, then));
    }

    private static string FormatAmount(CurrencyType type, int amount) =>
        type == CurrencyType.Money ? GameUtility.Money(amount) : $"{amount:N0}";

    /// <summary>Whether the text is just this amount, optionally preceded by an icon or a plus sign.</summary>
    private static bool IsOnlyAmount(string text, string amount) =>
        text.EndsWith(amount) && text[..^amount.Length].TrimEnd(' ', '+') is "" or [.., '>'];

    /// <summary>
    /// Counts a reward's label down while the balance counts up. Then shows the
    /// reward's full amount again, half transparent for a second.
    /// </summary>
    private static IEnumerator<Wait> AnimateRewardLabel(Label label, CurrencyType type, WalletAmountAnimation count)
    {
        var whole = label.Text;
        var colour = label.Color;
        var shownText = label.Text;
        var prefix = whole[..^FormatAmount(type, count.AmountLeftToCount).Length];
        while (!count.IsFinished && label.Text == shownText)
        {
            label.Text = shownText = prefix + FormatAmount(type, count.AmountLeftToCount);
            yield return Wait.NextFrame;
        }
        // Don't show the full amount again if the label has been given another text in the meantime.
        if (label.Text != shownText) yield break;
        label.Text = whole;
        label.Color = colour.Alpha(.5f);
        yield return Wait.Seconds(1);
        if (label.Color == colour.Alpha(.5f)) label.Color = colour;
    }

    private static IEnumerator<Wait> WaitForBalanceChanges(List<WalletAmountAnimation> balanceAnimations, Action? then)
    {
        while (!balanceAnimations.TrueForAll(static count => count.IsFinished)) yield return Wait.NextFrame;
        // Skip the callback if the game has been restarted meanwhile.
        if (UIManager.instance.dialogBoxManager is { isReady: true }) then?.Invoke();
    }
}
