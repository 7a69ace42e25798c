using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>The way of what was won from its place on the page into the wallet.</summary>
public static class PayoutFlight
{
    /// <summary>As long as the wallet needs to count up once the first sign has arrived.</summary>
    private const float Landing = 1.1f, Counting = WalletCount.CURRENCY_LERP_TIME + .2f;

    /// <param name="from">The card, or a row of them.</param>
    /// <param name="then">Called once, when the wallet has counted; at once when nothing flies.</param>
    /// <param name="amounts">What runs out while the wallet fills up, beside the amounts of reward cells in that row.</param>
    public static void Fly(this Payout payout, Node from, Action? then = null, params Label[] amounts)
    {
        if (!UIManager.InstanceExists || UIManager.instance.navigationBars is not { isReady: true } bars
            || (payout.Currencies.All(amount => amount <= 0) && payout.Materials.All(amount => amount <= 0)))
        {
            then?.Invoke();
            return;
        }
        var cells = from.Below<RewardCell>(alsoInactive: false).ToList();
        void Send(Particle kind, string amount)
        {
            // In a row each thing has a place of its own.
            var cell = cells.Find(cell => IsAmount(cell.value.Text, amount));
            if (cell != null) cells.Remove(cell);
            bars.particleEffects.EmitParticles(kind, cell?.Node ?? from);
        }

        for (var type = CurrencyType.Money; type < CurrencyType.Count; type++)
        {
            if (payout.Currencies[(int)type] is not (> 0 and var amount)) continue;
            Send(UINavigationParticleEffects.IconOf(type), Write((int)type, amount));
            WalletFigure.Of(type).Gain(amount);
        }
        for (var kind = 0; kind < payout.Materials.Count; kind++)
            if (payout.Materials[kind] is > 0 and var amount) Send(Particle.MaterialCommon1 + kind, Write((int)CurrencyType.Count, amount));

        UIGame.Current.PlaySound("rewardingJingle");
        foreach (var label in from.Below<RewardCell>(alsoInactive: false).Select(static cell => cell.value).Concat(amounts))
        {
            if (payout.Currencies.Index().Concat(payout.Materials.Select(static amount => ((int)CurrencyType.Count, amount)))
                .FirstOrDefault(paid => paid.Item2 > 0 && IsAmount(label.Text, Write(paid.Item1, paid.Item2))) is (var type, > 0 and var amount)) bars.Run(RunOut(label, type, amount));
        }
        bars.Run(Land(then));
    }

    private static string Write(int type, int amount) => type == (int)CurrencyType.Money ? GameUtility.Money(amount) : $"{amount:N0}";

    /// <summary>Nothing but a sign stands before it.</summary>
    private static bool IsAmount(string text, string amount) => text.EndsWith(amount) && text[..^amount.Length].TrimEnd(' ', '+') is "" or [.., '>'];

    /// <summary>In the end it stands there in full again, though paler.</summary>
    private static IEnumerator<Wait> RunOut(Label label, int type, int amount)
    {
        var (whole, colour, shown, left) = (label.Text, label.Color, label.Text, new AnimatedFloat());
        yield return Wait.Seconds(Landing - .3f);
        left.SetValue(amount, 0, AnimatedFloat.Animation.Animate, 0, WalletCount.CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
        while (left.state == AnimatedFloat.State.Animating && label.Text == shown)
        {
            left.Update();
            label.Text = shown = whole[..^Write(type, amount).Length] + Write(type, (int)MathF.Round(left.value));
            yield return Wait.Frame;
        }
        // Something else may stand there by now.
        if (label.Text != shown) yield break;
        (label.Text, label.Color) = (whole, colour.Alpha(.5f));
        yield return Wait.Seconds(1);
        if (label.Color == colour.Alpha(.5f)) label.Color = colour;
    }

    private static IEnumerator<Wait> Land(Action? then)
    {
        yield return Wait.Seconds(Landing + Counting);
        // The game may have started again meanwhile.
        if (UIManager.instance.dialogBoxManager is { isReady: true }) then?.Invoke();
    }
}
