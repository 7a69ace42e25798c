using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>The way of what was won from its place on the page into the wallet.</summary>
public static class PayoutFlight
{
    /// <summary>As long as the wallet needs to count up once the first sign has arrived.</summary>
    private const float Landing = 1.1f, Counting = UINavBarFinanceWidget.CURRENCY_LERP_TIME + .2f;

    /// <param name="then">Called once, when the wallet has counted; at once when nothing flies.</param>
    public static void Fly(this Payout payout, Node from, Action? then = null)
    {
        if (!UIManager.InstanceExists || UIManager.instance.navigationBars is not { isReady: true } bars
            || (payout.Currencies.All(amount => amount <= 0) && payout.Materials.All(amount => amount <= 0)))
        {
            // What it cost has gone all the same.
            PlayFabUtils.ShowWallet();
            then?.Invoke();
            return;
        }
        var dialogs = UIManager.instance.dialogBoxManager.topBar;
        var overDialog = dialogs.Node.Active;
        void Send(Particle kind, Node? overDialogs)
        {
            if (overDialog && overDialogs is { Active: true }) bars.particleEffects.EmitParticles(kind, from, overDialogs);
            else bars.particleEffects.EmitParticles(kind, from);
        }

        foreach (var (type, kind, place) in new[]
        {
            (CurrencyType.Money, Particle.Money, dialogs.moneyObject), (CurrencyType.Tokens, Particle.Tokens, dialogs.tokensObject),
            (CurrencyType.TournamentTokens, Particle.TournamentTokens, dialogs.tournamentTokensObject),
            (CurrencyType.InstantResearchTokens, Particle.InstantResearchTokens, dialogs.instantResearchTokensObject),
        })
            if (payout.Currencies[(int)type] > 0) Send(kind, place);
        for (var kind = 0; kind < payout.Materials.Count; kind++)
            if (payout.Materials[kind] > 0) Send(Particle.MaterialCommon1 + kind, dialogs.materialsObject);

        var (money, tokens, tournament, research) = (Gain(CurrencyType.Money), Gain(CurrencyType.Tokens), Gain(CurrencyType.TournamentTokens), Gain(CurrencyType.InstantResearchTokens));
        if (overDialog) dialogs.AnimateFinanceWidgets(money, tokens, tournament, research, 0, null, false);
        else bars.AnimateFinanceWidgets(money, tokens, tournament, research, 0, 0, null, false);
        UIGame.Current.PlaySound("rewardingJingle");
        bars.Run(Land(then));

        int Gain(CurrencyType type) => Math.Max(0, payout.Currencies[(int)type]);
    }

    /// <summary>Whatever came in between, the bars end with what the wallet holds.</summary>
    private static IEnumerator<Wait> Land(Action? then)
    {
        yield return Wait.Seconds(Landing + Counting);
        // The game may have started again meanwhile.
        if (UIManager.instance.dialogBoxManager is not { isReady: true }) yield break;
        PlayFabUtils.ShowWallet();
        then?.Invoke();
    }
}
