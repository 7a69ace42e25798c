using Career;
using Particle = UINavigationParticleEffects.ParticleType;

/// <summary>
/// A figure of the wallet, the same on every bar: what the player has, but for what is still on its way. A price is counted off before the
/// backend hears of it, and what was won is counted up once its first icon has arrived.
/// </summary>
public sealed class WalletFigure(Func<int> has, Particle icon = Particle.Count)
{
    public enum State { None, Waiting, Animating }

    public const float CURRENCY_LERP_TIME = 1.2f;
    private const float Delay = .55f;

    private readonly AnimatedFloat mLerp = new();
    private State mState;

    public int Shown { get; private set; }
    public bool IsCounting => mState == State.Animating;

    public static WalletFigure Of(CurrencyType currency) => Services.Current.Wallet[(int)currency];

    /// <summary>People at work.</summary>
    public static WalletFigure Busy => Services.Current.Wallet[^1];

    public static bool IsAnyCounting => Array.Exists(Services.Current.Wallet, static figure => figure.IsCounting);

    /// <summary>It lies in the wallet until the backend takes it.</summary>
    public void Pay(int price)
    {
        if (price != 0) Count(Shown, has() - price, State.Animating);
    }

    /// <summary>It lies in the wallet already, and may have been seen there.</summary>
    public void Gain(int amount)
    {
        if (amount > 0) Count(Math.Min(Shown, has() - amount), has(), State.Waiting);
    }

    private void Count(int from, int to, State state)
    {
        (Shown, mState) = (from, state);
        mLerp.SetValue(from, to, AnimatedFloat.Animation.Animate, Delay, CURRENCY_LERP_TIME, EasingUtility.Easing.InOutQuad);
    }

    public static void OnFirstParticleDeath(int tag)
    {
        foreach (var figure in Services.Current.Wallet) figure.OnArrival(tag);
    }

    private void OnArrival(int tag)
    {
        if (mState == State.Waiting && tag == (int)icon) mState = State.Animating;
    }

    /// <param name="isSettled">No price waits for its answer, and nothing to be collected.</param>
    public static void UpdateAll(bool isSettled)
    {
        foreach (var figure in Services.Current.Wallet) figure.Update(isSettled);
    }

    private void Update(bool isSettled)
    {
        if (IsCounting)
        {
            mLerp.Update();
            Shown = (int)MathF.Round(mLerp.value);
            if (mLerp.state == AnimatedFloat.State.Idle) End();
            else if (icon != Particle.Staff && !UIGame.Current.IsPlayingSound("moneyGain")) UIGame.Current.PlaySound("moneyGain");
        }
        else if (isSettled && mState == State.None) Shown = has();
    }

    private void End()
    {
        // Idle ones leave it alone.
        if (IsCounting) UIGame.Current.StopSound("moneyGain");
        mState = State.None;
    }

    /// <summary>Nothing is on its way any more.</summary>
    public void Settle()
    {
        End();
        Shown = has();
    }

    public static void SettleAll()
    {
        foreach (var figure in Services.Current.Wallet) figure.Settle();
    }
}

public sealed partial class Services
{
    /// <summary>By currency; people at work come last.</summary>
    internal readonly WalletFigure[] Wallet =
    [
        .. Enum.GetValues<CurrencyType>().Select(static currency => new WalletFigure(
            () => currency == CurrencyType.Staff ? UIGame.Current.AvailableStaff : UIGame.Current.Balance(currency), UINavigationParticleEffects.IconOf(currency))),
        new(static () => UIGame.Current.BusyStaff, Particle.Staff),
    ];
}
