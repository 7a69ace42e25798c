namespace Hb.Ads;

/// <summary>
/// The one provider of adverts: cards of the sponsors whose boards stand along the circuits. The backend hands out each card;
/// where it has none, nothing is ever shown.
/// </summary>
public sealed class SponsorCards
{
    public enum Moment { Loaded, Opened, Clicked, Rewarded, Closed, Failed }

    /// <summary>For whom, what, and in which words.</summary>
    public event Action<object, Moment, string> Told = (_, _, _) => { };

    public (string Name, List<KeyValuePair<string, string>> Values) Segment { get; set; }

    /// <summary>Whether the player lets somebody learn from what he looks at. Nobody does.</summary>
    public bool MayRemember { get; set; }

    public bool IsAvailable { get; private set; }
    public bool IsShowing { get; private set; }

    /// <summary>A card that was asked for doesn't come any more.</summary>
    public void Forget() => IsShowing = false;

    /// <param name="applicationKey">There is nobody to whom it would have to be shown.</param>
    public void Initialise(string applicationKey, Action completed) => App.instance.Run(Begin(completed));

    private IEnumerator<Wait> Begin(Action completed)
    {
        yield return Wait.Frame;
        IsAvailable = true;
        completed();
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
