/*
 * Shows a question with up to three answers and passes the chosen one on. Show fills the answers
 * and the sender and opens the dialog; the toggles then decide whether the continue button can be
 * pressed. That button calls SelectOption on the chosen answer, which sends it and reports back
 * through ShowTweetAboutAnswer. There the dialog closes and hands the completion callback to the
 * tweet manager. The sender, press outlet, driver and callback are kept in fields from Show until
 * then, so that the post comes from whoever asked.
 */
using Career;

/// <summary>
/// Asks the player a question from the team, the press or a fan. Each answer shows what it brings and costs.
/// </summary>
public class DilemmaDialogBox : UIDialogBox
{
    private const int MaxAnswers = 3;

    public Label dilemmaText, senderName, senderType;
    public UIDilemmaOption[] options;
    public Toggle[] toggles;
    public UICharacterPortrait driverPortrait, engineerPortrait;
    public Node mediaObject;
    public LogoGraphic mediaLogo;

    private SpeakerPortrait mSpeaker = null!;
    /// <summary>
    /// The person who will write the post about the answer. It is null for the press, which uses
    /// mPress instead, and for the lead engineer.
    /// </summary>
    private IPerson? mSender;
    private PressDatabase.PressDBEntry? mPress;
    private DriverInventoryItem? mDriverSubject;
    private Action? mDilemmaCompleteCallback;
    /// <summary>
    /// Set when a toggle changes and handled in OnLateFrame, so several changes in one frame lead
    /// to a single check.
    /// </summary>
    private bool mUpdate;

    protected override void Layout(UIBuilder ui)
    {
        showFinanceTopBar = true;
        ui.LayoutSpeechDialog(1160, 432, out mSpeaker, dialog =>
        {
            dialog.Content.Row(who =>
            {
                who.Text(out senderName, "", TextStyles.NameLarge);
                who.TextLine(out senderType).Grow();
            }, 12).Height(26);
            dialog.Title(out dilemmaText).ShrinkToFit(24);
            dialog.Content.Space(4);
            dialog.Content.Row(row =>
            {
                options = row.AddMany<UIDilemmaOption>(MaxAnswers);
                foreach (var option in options) new PlacedElement(option.Node).Grow();
                // All toggles may be off, because no answer is chosen when the dialog opens.
                row.Node.Add<ToggleGroup>().CanAllBeOff = true;
            }, 16, hasFullHeightChildren: true).Grow();
            dialog.Content.Space(4);
            dialog.Content.Row(footer => footer.MainButton(out continueButton, Texts.GiveAnswer, "").Width(260),
                alignment: Align.End).Height(56);
        });
        driverPortrait = mSpeaker.driverPortrait;
        engineerPortrait = mSpeaker.engineerPortrait;
        mediaObject = mSpeaker.mediaObject;
        mediaLogo = mSpeaker.mediaLogo;
        senderName.IsPlainText = true;
        toggles = [.. options.Select(option => option.toggle)];
        foreach (var toggle in toggles)
        {
            // Goes from the toggle to its answer and from there to the row, which holds the group.
            // Another node between them would break this lookup.
            toggle.Group = toggle.Node.Parent!.Parent!.Get<ToggleGroup>();
            toggle.Changed.Add(_ => mUpdate = true);
        }
    }

    /// <param name="complete_callback">Runs when the question has been answered.</param>
    public void Show(DilemmaToRun dilemma_to_run, Action? complete_callback, bool is_interview)
    {
        var dilemma = dilemma_to_run.Dilemma;
        mDilemmaCompleteCallback = complete_callback;
        // Null if the player has no card with this id. The texts and the answers are then set up
        // without a driver.
        mDriverSubject = Game.instance.inventoryManager.Drivers.Find(card => card.itemId == dilemma_to_run.Subject);
        ResetToggles();
        dilemmaText.SetLocalisedText(dilemma.text, mDriverSubject);
        for (var i = 0; i < options.Length; i++)
        {
            // Answers beyond those of the dilemma are hidden: with two answers, the third element
            // is switched off and keeps its old content. Answers after the third would not be
            // shown.
            options[i].SetActive(i < dilemma.options.Count);
            if (i < dilemma.options.Count)
                options[i].Setup(i, dilemma.options[i], mDriverSubject, is_interview, ShowTweetAboutAnswer,
                    isWaitingForBackend => continueButtonInteractable = !isWaitingForBackend);
        }
        SetupSender(dilemma.sender);
        Open();
    }

    /// <summary>
    /// Switches the toggles off without events and also drops a change still waiting from the
    /// previous question. Otherwise OnLateFrame would check the button again for no reason.
    /// </summary>
    private void ResetToggles()
    {
        foreach (var toggle in toggles) toggle.SetWithoutEvent(false);
        mUpdate = false;
        continueButtonInteractable = false;
    }

    /// <summary>
    /// Waits until the end of the frame because choosing another answer changes two toggles, one
    /// off and one on. By now the group has settled, and the button is enabled only if one of them
    /// is on.
    /// </summary>
    protected override void OnLateFrame()
    {
        if (!mUpdate) return;
        mUpdate = false;
        continueButtonInteractable = Array.Exists(toggles, toggle => toggle.On);
    }

    private void SetupSender(Dilemma.Sender sender)
    {
        // Cleared for every sender, because ShowTweetAboutAnswer takes any outlet left here as the
        // author of the post.
        mPress = null;
        switch (sender)
        {
            case Dilemma.Sender.Media:
                // The outlet is drawn at random, so it is kept in the field: a second draw could
                // give the post to a different one.
                mPress = Services.Current.PeopleGenerationData.pressDatabase.GetRandomPressOutlet();
                ShowSender(mPress.GetName(), Texts.Press);
                mediaLogo.Look = PressLogos.GetLogo(mPress.GetLogoIndex());
                mSpeaker.Show(null);
                mSender = null;
                break;
            case Dilemma.Sender.Fan:
                var fan = Services.Current.GameValuesForTexts.CreateFan();
                ShowSender(fan?.name ?? "", Texts.Fan);
                // The fan's face is kept, because he may write a post about the answer afterwards.
                if (fan is Fan fanPerson)
                    engineerPortrait.SetFanPortrait(fanPerson.GetPortrait());
                else
                    engineerPortrait.SetRandomFanPortrait(fan?.gender ?? Person.Gender.Female);
                mSpeaker.Show(engineerPortrait);
                mSender = fan;
                break;
            // If no asking driver can be found, the condition fails and the question falls through
            // to the lead engineer below.
            case Dilemma.Sender.BestDriver or Dilemma.Sender.WorstDriver when FindAskingDriver(sender) is { } driver:
                ShowSender($"{driver.data.FirstName} {driver.data.LastName}", Texts.Driver, driver);
                driverPortrait.body.SetDriverPortrait(PortraitData.Generate(driver.data.Portrait),
                    isPlayersDriver: true);
                mSpeaker.Show(driverPortrait);
                mSender = driver;
                break;
            default:
                // Handles every other sender, too. Without a lead engineer the name stays blank
                // and the portrait gets empty data.
                var person = TeamEngineer.CurrentLeadEngineer;
                ShowSender(person?.name ?? "", Texts.LeadEngineer, person);
                engineerPortrait.SetEngineerPortrait(person?.profile.PortraitData ?? []);
                mSpeaker.Show(engineerPortrait);
                mSender = null;
                break;
        }

        void ShowSender(string name, string kind, IPerson? person = null)
        {
            senderName.Text = name;
            senderType.Text = Localisation.Localise(kind, person);
        }
    }

    /// <summary>
    /// Finds the driver who asks the question. Depending on the question, this is the better or the worse of the team's
    /// two drivers. If both are equally good, it is the driver whom the question is about.
    /// </summary>
    private DriverInventoryItem? FindAskingDriver(Dilemma.Sender sender)
    {
        // With fewer than two drivers there is nothing to compare, so the subject of the question
        // is used, which may be null.
        if (Game.instance.player.team is not { driver1: { } first, driver2: { } second }) return mDriverSubject;
        var one = first.GetOverallStat(false);
        var other = second.GetOverallStat(false);
        if (one == other) return mDriverSubject ?? first;
        // The comparison is made first and then matched with the wanted side. With 80 and 75, the
        // best driver gives true == true, so the first; the worst gives true == false, so the
        // second. With 75 and 80 it is the other way round.
        return one > other == (sender == Dilemma.Sender.BestDriver) ? first : second;
    }

    public override void OnContinueButton()
    {
        // FindIndex gives -1 when no toggle is on, and then nothing happens. A hidden answer is
        // ignored as well, even if its toggle is on.
        if (Array.FindIndex(toggles, toggle => toggle.On) is >= 0 and var selectedIndex
            && options[selectedIndex].Node.IsSelfActive)
            options[selectedIndex].SelectOption();
    }

    /// <summary>
    /// Called when the answer has taken effect. A post about it may follow before the player continues.
    /// </summary>
    private void ShowTweetAboutAnswer(int tweet)
    {
        // Copied before the fields are cleared. The clearing comes before the post is sent, so a
        // question opened from the callback can fill the fields again without losing its values.
        var sender = mSender;
        var press = mPress;
        var onDilemmaCompleted = mDilemmaCompleteCallback;
        var textVariables = new StringVariableParser { subject = mDriverSubject };
        Hide();
        mSender = null;
        mPress = null;
        mDriverSubject = null;
        mDilemmaCompleteCallback = null;
        // An outlet and a person need different calls. Both receive the completion callback, so it
        // is up to the tweet manager to run it.
        if (press != null)
            Game.instance.tweetManager.SendMediaTweet((SourceEnum.Source)tweet, press, onDilemmaCompleted,
                values: textVariables);
        else
            Game.instance.tweetManager.SendTweet((SourceEnum.Source)tweet, sender, onDilemmaCompleted,
                values: textVariables);
    }
}

/// <summary>The logos of newspapers and channels, in combinations of colours that no team has.</summary>
public static class PressLogos
{
    /// <summary>
    /// The last part holds three hex colours separated by spaces, in the order in which GetLogo
    /// passes them on. Each entry needs all three.
    /// </summary>
    private static readonly (string Field, string Charge, string Division, string Colours)[] Logos =
    [
        ("round", "bolt", "plain", "F6EFE3 D7263D 16181F"),
        ("square", "wave", "plain", "2C56B4 F6EFE3 F6EFE3"),
        ("shield", "peak", "half", "16181F F2C14E F6EFE3"),
        ("round", "sun", "half", "F2B32A 16181F D7263D"),
        ("square", "drop", "band", "138A84 F6EFE3 16181F"),
        ("lozenge", "chev", "plain", "D7263D F6EFE3 16181F"),
        ("hex", "chev", "lean", "5A39B8 F6EFE3 F2C14E"),
        ("round", "peak", "band", "6CB6FF 16181F F6EFE3"),
        ("hex", "wave", "half", "83D457 16181F F6EFE3"),
    ];

    public static LogoLook GetLogo(int index)
    {
        // Indices start at 1 and are limited to the table: 1 gives the first logo, 0 also gives
        // the first, and 12 gives the ninth and last.
        var (field, charge, patternName, colours) = Logos[Math.Clamp(index - 1, 0, Logos.Length - 1)];
        var hexColours = colours.Split(' ');
        return new(field, charge, patternName, Theme.FromHex(hexColours[0]), Theme.FromHex(hexColours[1]),
            Theme.FromHex(hexColours[2]));
    }
}
