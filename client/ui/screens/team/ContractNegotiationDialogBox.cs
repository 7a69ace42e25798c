using Career;

/// <summary>
/// Shows how a driver answers an offer: he considers it, a bar rises to the
/// offer's value, and he accepts if it reaches the mark from which he signs.
/// </summary>
public class ContractNegotiationDialogBox : UIDialogBox
{
    public enum State { Thinking, Accepted, Rejected, NoDeal }

    public UIDriver driver;
    public OfferGauge offer;
    public Segments patience;
    public Node finalOfferObject;
    public Label title, terms, answer;
    private DriverInventoryItem? mDriver;
    private readonly AnimatedFloat mLerp = new();
    private State mState;
    private bool mUpdate;

    protected override void Layout(Ui ui) => ui.FormDialog(dialog =>
    {
        driver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out driver.head).Size(92, 84);
            head.Column(words =>
            {
                words.Title(out title);
                words.TextLine(out driver.fullName, "", TextColour.Soft);
                driver.fullName.Plain = true;
            }, 2).Grow();
        }, 20).Tall(84);
        dialog.Content.Row(row =>
        {
            row.TextLine(Texts.Contract).Grow();
            row.Name(out terms);
        }, 12).Tall(26);
        dialog.Content.Add(out offer).Tall(64);
        dialog.Content.Row(row =>
        {
            row.TextLine(Texts.Patience).Grow();
            row.Text(out _, Texts.LastChance, TextStyles.NameS, TextColour.Bad).As(out finalOfferObject);
            row.Segments(out patience, 4, true);
        }, 12).Tall(26);
        dialog.Content.Box(words => words.Heading(out answer).Fill()).Tall(56);
        answer.Wrap = true;
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
    });

    /// <param name="inTerms">The terms of the offer, as text.</param>
    public void Show(DriverInventoryItem inDriver, string inTerms)
    {
        (mDriver, mState, mUpdate) = (inDriver, State.Thinking, false);
        Open();
        continueButtonInteractable = false;
        driver.Setup(inDriver);
        terms.Text = inTerms;
        title.SetLocalisedText(Texts.Considering);
        title.Color = Theme.Bone;
        answer.Text = "";
        ShowPatience(inDriver);
        mLerp.SetValueNoAnimation(inDriver.dealOffer.Count > 0 ? inDriver.dealOfferValue : 0);
        offer.Show(mLerp.value, inDriver.signsFrom);
    }

    private void ShowPatience(DriverInventoryItem inDriver)
    {
        ContractLooks.ShowPatience(patience, inDriver);
        finalOfferObject.SetActive(inDriver.patience == 1);
    }

    public void AcceptedOffer() => Answered(State.Accepted);
    public void RejectedOffer() => Answered(mDriver is { patience: < 1 } ? State.NoDeal : State.Rejected);

    /// <summary>Closes the dialog if the offer didn't reach the backend. The player has already been told.</summary>
    public void FailedOffer()
    {
        mDriver = null;
        Hide();
    }

    private void Answered(State state)
    {
        if (mDriver is not { } card) return;
        (mState, mUpdate) = (state, true);
        mLerp.SetValue(card.dealOffer.Count > 0 ? card.dealOfferValue : 0, AnimatedFloat.Animation.Animate, 0, 1.5f, EasingUtility.Easing.Linear);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (!mUpdate || mDriver is not { } card) return;
        mLerp.Update();
        var mark = card.signsFrom;
        var reached = mState == State.Accepted && mark > 0 && mLerp.value >= mark;
        offer.Show(reached ? mark : mLerp.value, mark);
        if (!reached && mLerp.state != AnimatedFloat.State.Idle) return;
        mUpdate = false;
        ShowAnswer(card);
    }

    private void ShowAnswer(DriverInventoryItem card)
    {
        var total = ContractLooks.TotalPatience(card);
        var accepted = mState == State.Accepted;
        answer.SetLocalisedText(mState switch
        {
            State.NoDeal => Texts.TalksFailed,
            State.Accepted => total == card.patience ? Texts.OfferAcceptedAtOnce : Texts.OfferAccepted,
            _ => total == card.patience + 1 ? Texts.OfferRefusedFirst : card.patience == 1 ? Texts.OfferRefusedLastChance : Texts.OfferRefused,
        });
        title.SetLocalisedText(accepted ? Texts.OfferTaken : Texts.OfferTurnedDown);
        title.Color = accepted ? Theme.Good : Theme.Bad;
        ShowPatience(card);
        (accepted ? AudioManager.instance.rewardingJingle : AudioManager.instance.fanfare).Play();
        continueButtonInteractable = true;
    }

    public override void OnContinueButton()
    {
        if (mDriver is not { } card) return;
        (mDriver, continueButtonInteractable) = (null, false);
        if (mState == State.Accepted && Game.instance.player.team.GetCarIndex(card) is { } car)
        {
            DriverContracts.HireDriver(card, car, () =>
            {
                DriverDetailsScreen.OpenWithDriver(card);
                TeamNews.About(SourceEnum.Source.DriverRenegotiatedSuccess, card, Hide);
            }, Hide);
            return;
        }
        if (mState == State.Accepted) ReplaceStaffScreen.OpenWithDriver(card);
        else if (mState == State.NoDeal)
        {
            UIManager.instance.OnBackButton();
            // Clears the offers, so that the next talks with this driver start from the beginning.
            card.UpdateContractData(new() { DealPoint = 0, DealOffer = [] });
            TeamNews.About(SourceEnum.Source.DriverNegotiationFailed, card, Hide);
            return;
        }
        Hide();
    }
}

/// <summary>One of the team's drivers, how many staff work for him, and whether they would be enough for a new driver in his place.</summary>
public class UIStaffWarningDriver : UIElement
{
    public UIDriver driver;
    public Label staff, verdict;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Height = 72;
        driver = ui.Node.Add<UIDriver>();
        ui.Row(row =>
        {
            row.Put("Head", out driver.head).Size(62, 58);
            row.Column(words =>
            {
                words.Name(out driver.lastName);
                words.Text(out verdict, "", TextStyles.Small);
            }, 0).Grow();
            row.Name(out staff);
        }, 16).Fill();
        driver.lastName.Plain = true;
    }

    public void Setup(DriverInventoryItem? card, int people, bool enough)
    {
        driver.Setup(card);
        GameUtility.SetOptionalTextIntValue(staff, people, UIConstants.STAFF_ICON);
        verdict.SetLocalisedText(enough ? Texts.CanMakeRoom : Texts.MustStay);
        staff.Color = verdict.Color = enough ? Theme.Good : Theme.Bad;
    }
}
