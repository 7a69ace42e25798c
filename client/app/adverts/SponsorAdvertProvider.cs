namespace Hb.Ads;

/// <summary>
/// The only provider of adverts: it shows cards of the sponsors whose boards stand along
/// the circuits. The backend chooses each card; if it has none, no advert is shown.
/// </summary>
public sealed class SponsorAdvertProvider
{
    public enum AdvertEvent { Loaded, Opened, Clicked, Rewarded, Closed, Failed }

    /// <summary>
    /// Raised when something happens to an advert. Passes the object that requested the advert, the event, and a
    /// text: the sponsor's name when the advert opens, the reason when the advert fails, otherwise an empty text.
    /// </summary>
    public event Action<object, AdvertEvent, string> AdvertEventOccurred = (_, _, _) => { };

    public (string Name, List<KeyValuePair<string, string>> Values) Segment { get; set; }

    /// <summary>
    /// Whether the player has agreed that his personal data may be used for
    /// adverts. This provider uses no such data anyway.
    /// </summary>
    public bool IsPersonalDataAllowed { get; set; }

    public bool IsAvailable { get; private set; }
    public bool IsShowing { get; private set; }

    /// <summary>
    /// Call when the game restarts. An advert that was requested before the restart won't open
    /// any more, and would otherwise count as shown for ever, which blocks all later adverts.
    /// </summary>
    public void CancelOpenAdvert() => IsShowing = false;

    /// <param name="applicationKey">Not used: there is no outside service that would ask for it.</param>
    public void Initialise(string applicationKey, Action onCompleted) => App.instance.Run(CompleteSetup(onCompleted));

    private IEnumerator<Wait> CompleteSetup(Action onCompleted)
    {
        yield return Wait.NextFrame;
        IsAvailable = true;
        onCompleted();
    }

    public void Load(object owner) => App.instance.Run(RaiseAdvertEvent(owner, AdvertEvent.Loaded));

    private IEnumerator<Wait> RaiseAdvertEvent(object owner, AdvertEvent advertEvent)
    {
        yield return Wait.NextFrame;
        AdvertEventOccurred(owner, advertEvent, "");
    }

    public void Show(object owner, string placement, IReadOnlyDictionary<string, string> parameters)
    {
        IsShowing = true;
        BackendClient.Send(server => server.Advert_NextCard(), card =>
        {
            if (card.sponsor < 0 || UIManager.instance.dialogBoxManager.GetDialog<AdvertDialogBox>() is not { } dialog)
            {
                Fail();
                return;
            }
            AdvertEventOccurred(owner, AdvertEvent.Opened, CircuitTexturePainter.Sponsor(card.sponsor));
            dialog.Show(card, () => AdvertEventOccurred(owner, AdvertEvent.Clicked, ""), wasWatched =>
            {
                IsShowing = false;
                if (wasWatched) AdvertEventOccurred(owner, AdvertEvent.Rewarded, "");
                AdvertEventOccurred(owner, AdvertEvent.Closed, "");
            });
        }, Fail);

        void Fail()
        {
            IsShowing = false;
            AdvertEventOccurred(owner, AdvertEvent.Failed, "There is no card.");
        }
    }
}
