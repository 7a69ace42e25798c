namespace Hb.Ads;

/// <summary>
/// The only provider of adverts: it shows cards of the sponsors whose boards stand along
/// the circuits. The backend chooses each card; if it has none, no advert is shown.
/// </summary>
public sealed class SponsorCards
{
    public enum Moment { Loaded, Opened, Clicked, Rewarded, Closed, Failed }

    /// <summary>
    /// Raised with the request concerned, what has happened, and details:
    /// the sponsor's name when a card opens, the reason when it fails.
    /// </summary>
    public event Action<object, Moment, string> Told = (_, _, _) => { };

    public (string Name, List<KeyValuePair<string, string>> Values) Segment { get; set; }

    /// <summary>Whether the player allows data about the adverts that he sees to be used. This provider uses none anyway.</summary>
    public bool MayRemember { get; set; }

    public bool IsAvailable { get; private set; }
    public bool IsShowing { get; private set; }

    /// <summary>Call when the game restarts: a card that was requested before won't open any more.</summary>
    public void Forget() => IsShowing = false;

    /// <param name="applicationKey">Not used: there is no outside service that would ask for it.</param>
    public void Initialise(string applicationKey, Action onCompleted) => App.instance.Run(Begin(onCompleted));

    private IEnumerator<Wait> Begin(Action onCompleted)
    {
        yield return Wait.Frame;
        IsAvailable = true;
        onCompleted();
    }

    public void Load(object owner) => App.instance.Run(Tell(owner, Moment.Loaded));

    private IEnumerator<Wait> Tell(object owner, Moment moment)
    {
        yield return Wait.Frame;
        Told(owner, moment, "");
    }

    public void Show(object owner, string placement, IReadOnlyDictionary<string, string> parameters)
    {
        IsShowing = true;
        BackendCalls.Send(server => server.Advert_NextCard(), card =>
        {
            if (card.sponsor < 0 || UIManager.instance.dialogBoxManager.GetDialog<SponsorCardDialogBox>() is not { } dialog)
            {
                Fail();
                return;
            }
            Told(owner, Moment.Opened, TrackSigns.Sponsor(card.sponsor));
            dialog.Show(card, () => Told(owner, Moment.Clicked, ""), watched =>
            {
                IsShowing = false;
                if (watched) Told(owner, Moment.Rewarded, "");
                Told(owner, Moment.Closed, "");
            });
        }, Fail);

        void Fail()
        {
            IsShowing = false;
            Told(owner, Moment.Failed, "There is no card.");
        }
    }
}
