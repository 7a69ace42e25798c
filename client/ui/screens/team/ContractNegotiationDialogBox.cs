/*
 * Plays out a driver's answer to an offer and then starts what follows from it. Show opens the
 * dialog in the Thinking state, and the sender of the offer later reports through AcceptedOffer,
 * RejectedOffer or OnSendingOfferFailed. An answer starts the bar's animation, which OnFrame
 * advances until ShowAnswer reveals the result and enables the continue button. OnContinueButton
 * then renews the contract, lets the player choose whom to replace, or ends the talks, depending
 * on mState. A null mDriver means that no offer is being handled, and the later steps then do
 * nothing. The second class is a row that shows a driver with his staff.
 */
using Career;

/// <summary>
/// Shows a driver's answer to an offer. A bar rises to the value that the offer
/// has for him. If the bar reaches the value that he demands, he accepts.
/// </summary>
public class ContractNegotiationDialogBox : UIDialogBox
{
    /// <summary>
    /// NoDeal is a refusal that has used up the driver's patience, while Rejected leaves room for
    /// another offer.
    /// </summary>
    public enum State { Thinking, Accepted, Rejected, NoDeal }

    public UIDriver driver;
    public OfferGauge offer;
    public SegmentedBar patience;
    public Node finalOfferObject;
    public Label title, termsLabel, answerLabel;
    private DriverInventoryItem? mDriver;
    private readonly AnimatedFloat mLerp = new();
    private State mState;
    /// <summary>
    /// True from the arrival of the answer until it is shown. While the dialog waits for the
    /// backend, OnFrame leaves the bar alone.
    /// </summary>
    private bool mUpdate;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        driver = dialog.Panel.Node.Add<UIDriver>();
        dialog.Content.Row(head =>
        {
            head.Put("Head", out driver.head).Size(92, 84);
            head.Column(texts =>
            {
                texts.Title(out title);
                texts.TextLine(out driver.fullName, "", TextColour.Soft);
                driver.fullName.IsPlainText = true;
            }, 2).Grow();
        }, 20).Height(84);
        dialog.Content.Row(row =>
        {
            row.TextLine(Texts.Contract).Grow();
            row.Name(out termsLabel);
        }, 12).Height(26);
        dialog.Content.Add(out offer).Height(64);
        dialog.Content.Row(row =>
        {
            row.TextLine(Texts.Patience).Grow();
            row.Text(out _, Texts.LastChance, TextStyles.NameSmall, TextColour.Bad).GetNode(out finalOfferObject);
            row.Segments(out patience, 4, true);
        }, 12).Height(26);
        dialog.Content.Box(texts => texts.Heading(out answerLabel).Fill()).Height(56);
        answerLabel.Wrap = true;
        dialog.Buttons(buttons => continueButton = buttons.MainButton(Texts.Continue).GetFirstButton());
    });

    /// <param name="inTermsText">The terms of the offer, as text.</param>
    public void Show(DriverInventoryItem inDriver, string inTermsText)
    {
        mDriver = inDriver;
        mState = State.Thinking;
        mUpdate = false;
        Open();
        // Stays disabled until ShowAnswer, so that the player can't continue while mState is still
        // Thinking.
        continueButtonInteractable = false;
        driver.Setup(inDriver);
        termsLabel.Text = inTermsText;
        title.SetLocalisedText(Texts.Considering);
        title.Color = Theme.Bone;
        answerLabel.Text = "";
        ShowPatience(inDriver);
        // Starts the bar at the value of the previous offer, or at 0 if there was none.
        // AnimateAnswer later moves it on from there to the value of the new offer.
        mLerp.SetValueNoAnimation(inDriver.encodedContractOffer.Count > 0 ? inDriver.dealOfferValue : 0);
        offer.Show(mLerp.value, inDriver.requiredOfferValue);
    }

    private void ShowPatience(DriverInventoryItem inDriver)
    {
        ContractFormatter.ShowPatience(patience, inDriver);
        // With a patience of 1, the next refusal brings it to 0 and ends the talks.
        finalOfferObject.SetActive(inDriver.patience == 1);
    }

    public void AcceptedOffer() => AnimateAnswer(State.Accepted);
    /// <summary>
    /// Reads the patience at the time of the call, so the refusal must already be counted in the
    /// driver's data: 0 left gives NoDeal, 1 left gives Rejected.
    /// </summary>
    public void RejectedOffer() => AnimateAnswer(mDriver is { patience: < 1 } ? State.NoDeal : State.Rejected);

    /// <summary>
    /// Closes the dialog if the offer didn't reach the backend. The player has already seen an error message.
    /// </summary>
    public void OnSendingOfferFailed()
    {
        mDriver = null;
        Hide();
    }

    /// <summary>
    /// Reads the offer's value from the driver again, so his data must hold the new offer before
    /// the answer is reported. Does nothing if the dialog no longer handles a driver.
    /// </summary>
    private void AnimateAnswer(State state)
    {
        if (mDriver is not { } card) return;
        mState = state;
        mUpdate = true;
        mLerp.SetValue(card.encodedContractOffer.Count > 0 ? card.dealOfferValue : 0, AnimatedFloat.Animation.Animate,
            0, 1.5f, EasingUtility.Easing.Linear);
    }

    protected override void OnFrame()
    {
        base.OnFrame();
        if (!mUpdate || mDriver is not { } card) return;
        mLerp.Update();
        var requiredAttractiveness = card.requiredOfferValue;
        // An accepted offer ends the animation as soon as the bar reaches the demand: with a
        // demand of 60 and an offer worth 80, it stops at 60. A refused offer, or a demand of 0,
        // lets the bar run to its end.
        var hasReachedRequiredAttractiveness = mState == State.Accepted && requiredAttractiveness > 0
            && mLerp.value >= requiredAttractiveness;
        offer.Show(hasReachedRequiredAttractiveness ? requiredAttractiveness : mLerp.value, requiredAttractiveness);
        if (!hasReachedRequiredAttractiveness && mLerp.state != AnimatedFloat.State.Idle) return;
        // Cleared first, so that the answer is shown and its sound played once and not on each
        // frame.
        mUpdate = false;
        ShowAnswer(card);
    }

    private void ShowAnswer(DriverInventoryItem card)
    {
        var total = ContractFormatter.GetMaxPatience(card);
        var accepted = mState == State.Accepted;
        // With a maximum patience of 4, acceptance at 4 means that he agreed at once, a refusal at
        // 3 is the first, and one at 1 leaves the last chance. The order matters if the maximum is
        // 2: a refusal that leaves 1 then counts as the first.
        answerLabel.SetLocalisedText(mState switch
        {
            State.NoDeal => Texts.TalksFailed,
            State.Accepted => total == card.patience ? Texts.OfferAcceptedAtOnce : Texts.OfferAccepted,
            _ when total == card.patience + 1 => Texts.OfferRefusedFirst,
            _ when card.patience == 1 => Texts.OfferRefusedLastChance,
            _ => Texts.OfferRefused,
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
        // Cleared before anything is started, so that a second press returns at the check above
        // and can't hire the driver twice. The local variable card keeps him for the callbacks.
        mDriver = null;
        continueButtonInteractable = false;
        // A driver who already has a car keeps it, so nobody has to be replaced. The dialog stays
        // open meanwhile, because Hide is only passed on as a callback.
        if (mState == State.Accepted && Game.instance.player.team.GetCarIndex(card) is { } car)
        {
            DriverContracts.HireDriver(card, car, () =>
            {
                DriverDetailsScreen.OpenWithDriver(card);
                TweetsAboutPlayerTeam.ShowTweet(SourceEnum.Source.DriverRenegotiatedSuccess, card, Hide);
            }, Hide);
            return;
        }
        // A new driver has no car yet, so the player goes on to a screen for choosing whom he
        // replaces.
        if (mState == State.Accepted)
            ReplaceStaffScreen.OpenWithDriver(card);
        else if (mState == State.NoDeal)
        {
            UIManager.instance.OnBackButton();
            // Clears the offers, so that the next talks with this driver start from the beginning.
            card.UpdateContractData(new() { DealPoint = 0, DealOffer = [] });
            TweetsAboutPlayerTeam.ShowTweet(SourceEnum.Source.DriverNegotiationFailed, card, Hide);
            return;
        }
        Hide();
    }
}

/// <summary>
/// Shows one of the team's drivers, how many staff work for him, and
/// whether they would be enough for a new driver who replaces him.
/// </summary>
public class UIDriverWithAssignedStaff : UIElement
{
    public UIDriver driver;
    public Label staff, canBeReplacedLabel;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 72;
        driver = ui.Node.Add<UIDriver>();
        ui.Row(row =>
        {
            row.Put("Head", out driver.head).Size(62, 58);
            row.Column(texts =>
            {
                texts.Name(out driver.lastName);
                texts.Text(out canBeReplacedLabel, "", TextStyles.Small);
            }, 0).Grow();
            row.Name(out staff);
        }, 16).Fill();
        driver.lastName.IsPlainText = true;
    }

    /// <summary>
    /// Only displays the caller's decision whether the driver can be replaced; nothing is
    /// calculated from the staff count here. The text and the colour of both labels follow from
    /// that one flag.
    /// </summary>
    public void Setup(DriverInventoryItem? card, int driverStaffCount, bool canDriverBeReplaced)
    {
        driver.Setup(card);
        GameUtility.SetOptionalTextIntValue(staff, driverStaffCount, UIConstants.STAFF_ICON);
        canBeReplacedLabel.SetLocalisedText(canDriverBeReplaced ? Texts.CanMakeRoom : Texts.MustStay);
        staff.Color = canBeReplacedLabel.Color = canDriverBeReplaced ? Theme.Good : Theme.Bad;
    }
}
