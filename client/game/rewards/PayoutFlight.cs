using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>The animation of rewards: icons fly from their place on the page to the balances at its top, which count up.</summary>
public static class PayoutFlight
{
    /// <param name="from">Where the icons start: a reward's card, or a row of them.</param>
    /// <param name="then">Called once, when the balances have been counted up; at once when nothing flies.</param>
    /// <param name="amounts">Labels that count down meanwhile, in addition to those of the reward cells below <paramref name="from"/>.</param>
    public static void Fly(this Payout payout, Node from, Action? then = null, params Label[] amounts)
    {
        List<(CurrencyType Type, Particle Icon, int Amount)> paid =
        [
            .. payout.Currencies.Select(static (amount, type) => ((CurrencyType)type, UINavigationParticleEffects.IconOf((CurrencyType)type), amount)),
            .. payout.Materials.Select(static (amount, kind) => (CurrencyType.CardShards, Particle.MaterialCommon1 + kind, amount)),
        ];
        paid.RemoveAll(static one => one.Amount <= 0);
        if (paid.Count == 0 || !UIManager.InstanceExists || UIManager.instance.navigationBars is not { isReady: true } bars)
        {
            then?.Invoke();
            return;
        }

        // In a row, each icon starts at the label that shows its amount.
        List<(Node Node, Label Label)> places =
            [.. from.Below<RewardCell>(alsoInactive: false).Select(static cell => (cell.Node, cell.value)), .. amounts.Select(static label => (label.Node, label))];
        var counts = paid.ConvertAll(one =>
        {
            var place = places.Find(place => IsAmount(place.Label.Text, Write(one.Type, one.Amount)));
            var count = WalletFigure.Of(one.Type).Gain(one.Amount, one.Icon, place.Node ?? from);
            if (places.Remove(place)) bars.Run(RunOut(place.Label, one.Type, count));
            return count;
        });
        UIGame.Current.PlaySound("rewardingJingle");
        bars.Run(Land(counts, then));
    }

    private static string Write(CurrencyType type, int amount) => type == CurrencyType.Money ? GameUtility.Money(amount) : $"{amount:N0}";

    /// <summary>Whether a text shows just this amount, at most after an icon or a plus sign.</summary>
    private static bool IsAmount(string text, string amount) => text.EndsWith(amount) && text[..^amount.Length].TrimEnd(' ', '+') is "" or [.., '>'];

    /// <summary>Counts a label down while the balance counts up. In the end it shows the full amount again, at first paler.</summary>
    private static IEnumerator<Wait> RunOut(Label label, CurrencyType type, WalletCount count)
    {
        var (whole, colour, shown) = (label.Text, label.Color, label.Text);
        var sign = whole[..^Write(type, count.Left).Length];
        while (!count.IsOver && label.Text == shown)
        {
            label.Text = shown = sign + Write(type, count.Left);
            yield return Wait.Frame;
        }
        // Stop if the label shows another text by now.
        if (label.Text != shown) yield break;
        (label.Text, label.Color) = (whole, colour.Alpha(.5f));
        yield return Wait.Seconds(1);
        if (label.Color == colour.Alpha(.5f)) label.Color = colour;
    }

    private static IEnumerator<Wait> Land(List<WalletCount> counts, Action? then)
    {
        while (!counts.TrueForAll(static count => count.IsOver)) yield return Wait.Frame;
        // Skip the callback if the game has been restarted meanwhile.
        if (UIManager.instance.dialogBoxManager is { isReady: true }) then?.Invoke();
    }
}
