/// <summary>
/// Shows a post on social media by a driver, a fan, the press or others, with its author above the text.
/// </summary>
public class TweetDialogBox : UIDialogBox
{
    // The text keys of the account names for posts by fans. Each fan's post gets a random one of them.
    private const int FirstFanHandleTextId = 10000007, LastFanHandleTextId = 10000156;
    /// <summary>
    /// Compared with the logo index of a unique person to choose the portrait and the kind of
    /// sender, so these numbers have to agree with the database of unique people.
    /// </summary>
    private const int GoverningBodyPresidentLogoIndex = 1, ConstructionManagerLogoIndex = 5;

    private static readonly PortraitLook
        ConstructionManagerPortrait = new()
            { Head = 2, SkinTone = 2, Age = 1, Hair = 1, Beard = 3, HairColour = 1, Staff = true },
        GoverningBodyPresidentPortrait = new()
            { Female = true, Head = 4, SkinTone = 2, Age = 2, Hair = 3, Glasses = 1, HairColour = 5, Staff = true };

    public Label senderName, senderHandle, senderType, tweetText;
    public UICharacterPortrait driverPortrait, engineerPortrait;
    public Node builder, GMAHead, mediaObject;
    public LogoGraphic mediaLogo;
    /// <summary>
    /// The nodes of the traits, in the same order, so one index serves both arrays.
    /// </summary>
    public Node[] traitSlots;
    public UITemporaryTrait[] traits;
    /// <summary>
    /// Belongs to the post on display. ShowCommon replaces it with each new post.
    /// </summary>
    private Action? mOnCloseAction;

    protected override void Layout(UIBuilder ui)
    {
        ui.LayoutSpeechDialog(960, 328, out var speaker, dialog =>
        {
            dialog.Content.Row(who =>
            {
                who.Column(namesColumn =>
                {
                    namesColumn.Heading(out senderName).ShrinkToFit(16);
                    namesColumn.TextLine(out senderHandle);
                }, 0).Grow();
                who.Text(out senderType, "", TextStyles.NameSmall, TextColour.Soft);
            }, 16).Height(49);
            dialog.Content.Text(out tweetText, "", TextStyles.Title).Grow().ShrinkToFit(22);
            tweetText.Wrap = true;
            tweetText.MaxLines = 4;
            traits = new UITemporaryTrait[2];
            dialog.Content.Row(footer =>
            {
                for (var i = 0; i < traits.Length; i++) footer.Add(out traits[i]).Height(48).Grow();
                footer.Button(out var closeButton, Texts.Continue).Width(150);
                closeButton.EnterKeyRole = EnterKeyRole.Main;
                backButtons = [closeButton];
            }, 16, Align.End).Height(60);
            traitSlots = [.. traits.Select(trait => trait.Node)];
            senderName.IsPlainText = senderHandle.IsPlainText = true;
        });
        driverPortrait = speaker.driverPortrait;
        engineerPortrait = speaker.engineerPortrait;
        mediaObject = speaker.mediaObject;
        mediaLogo = speaker.mediaLogo;
        // These two portraits are fixed and get their look here once. The driver's and engineer's
        // portraits are filled again for each post.
        builder = speaker.AddCharacterPortrait(ConstructionManagerPortrait, Theme.FromHex("F0A13C"));
        GMAHead = speaker.AddCharacterPortrait(GoverningBodyPresidentPortrait, Theme.FromHex("5B6BB5"));
    }

    /// <summary>
    /// The type of the entry decides who signs the post. The author is set up first, and ShowCommon
    /// then adds the text and opens the dialog, so it never opens with the previous author.
    /// </summary>
    public void Show(TweetQueueEntry tweet)
    {
        switch (tweet)
        {
            case TweetQueueEntryPerson { person: var person }:
                Debug.Log($"From {person.name}  Msg {tweet.localisedString}");
                SetupPerson(person);
                break;
            case TweetQueueEntryPress { press: var press }:
                Debug.Log($"From {press.GetName()}  Msg {tweet.localisedString}");
                SetupPress(press);
                break;
            case TweetQueueEntryUnique { uniquePerson: var unique }:
                Debug.Log($"From {unique.GetName()}  Msg {tweet.localisedString}");
                SetupUnique(unique);
                break;
        }
        ShowCommon(tweet);
    }

    public void SetupPerson(IPerson person)
    {
        senderName.Text = person.name;
        switch (person)
        {
            case DriverInventoryItem driver:
                ShowSpeaker(driverPortrait.Node);
                driverPortrait.body.SetDriverPortrait(PortraitData.Generate(driver.data.Portrait),
                    isPlayersDriver: true);
                Sign(person, Texts.PersonsHandle, Texts.Driver);
                break;
            case TeamEngineer { profile: var profile }:
                ShowSpeaker(engineerPortrait.Node);
                engineerPortrait.SetEngineerPortrait(profile.PortraitData);
                // An engineer may have an account name of his own. If it is empty, the general one
                // is used, and Sign fills in the person.
                Sign(person, profile.TweetHandle.Length > 0 ? profile.TweetHandle : Texts.PersonsHandle,
                    Texts.LeadEngineer);
                break;
            case Fan fan:
                // Fans share the engineer's portrait element, so a fan's face replaces the
                // engineer's until the next setup.
                ShowSpeaker(engineerPortrait.Node);
                engineerPortrait.SetFanPortrait(fan.GetPortrait());
                Sign(person, $"KRD_TweetHandles_{GameUtility.GetRandomInc(FirstFanHandleTextId, LastFanHandleTextId)}",
                    Texts.Fan);
                break;
        }
    }

    /// <summary>
    /// Both texts are localised with the person as their subject, so they can depend on who is
    /// writing.
    /// </summary>
    private void Sign(IPerson person, string accountName, string kind)
    {
        senderHandle.Text = Localisation.Localise(accountName, person);
        senderType.Text = Localisation.Localise(kind, person);
    }

    public void SetupPress(PressDatabase.PressDBEntry press_entry)
    {
        ShowSpeaker(mediaObject);
        mediaLogo.Look = PressLogos.GetLogo(press_entry.GetLogoIndex());
        senderName.Text = press_entry.GetName();
        senderHandle.Text = press_entry.GetHandle();
        senderType.SetLocalisedText(Texts.Press);
    }

    /// <summary>
    /// The portrait follows from the logo index: 1 shows the president, 5 the construction manager.
    /// Any other index gives null, which hides every portrait.
    /// </summary>
    public void SetupUnique(UniquePeopleDatabase.UniquePeopleDBEntry unique_entry)
    {
        ShowSpeaker(unique_entry.GetLogoIndex() switch
        {
            GoverningBodyPresidentLogoIndex => GMAHead, ConstructionManagerLogoIndex => builder, _ => null
        });
        senderName.Text = unique_entry.GetName();
        senderHandle.Text = unique_entry.GetHandle();
        senderType.SetLocalisedText(unique_entry.GetLogoIndex() == GoverningBodyPresidentLogoIndex
            ? Texts.Federation
            : Texts.Builder);
    }

    /// <summary>
    /// Switches on the given node and switches off the others, so no portrait of an earlier post
    /// remains. Null switches off all five. A new kind of speaker has to be added to this list.
    /// </summary>
    private void ShowSpeaker(Node? speaker)
    {
        foreach (var speakerNode in new[] { driverPortrait.Node, engineerPortrait.Node, mediaObject, builder, GMAHead })
            speakerNode.SetActive(speakerNode == speaker);
    }

    public void ShowCommon(TweetQueueEntry tweet)
    {
        tweet.SetLocalisedText(tweetText);
        SetupExtra(tweet.extraData);
        mOnCloseAction = tweet.onCloseAction;
        // The dialog is already open when the next post of the queue is shown, and then only its
        // content changes.
        if (!IsActive()) Open();
    }

    public void SetupExtra(TweetAccesssoryData? data)
    {
        if (data is { tweetDecoration: not TweetAccesssoryData.TweetDecoration.PersonalityTrait }) return;
        for (var i = 0; i < traits.Length; i++)
        {
            // Comparing with a null count gives false, so without data both slots are hidden. With
            // one trait, 0 < 1 shows the first slot and 1 < 1 hides the second. Traits after the
            // second are not shown.
            traitSlots[i].SetActive(i < data?.traits.Count);
            if (i < data?.traits.Count) traits[i].Setup(data.traits[i], null);
        }
    }

    /// <summary>
    /// Closes the post or shows the next one, and then runs the action that waited for this post to be closed.
    /// </summary>
    public override void OnBackButton()
    {
        // Has to be read first: showing the next post can reach ShowCommon, which overwrites the
        // field with that post's action.
        var onDone = mOnCloseAction;
        // Null when no game is running. The dialog then just closes, without the action that
        // follows the queue.
        var tweetManager = Game.IsActive() ? Game.instance.tweetManager : null;
        if (tweetManager?.HasQueuedTweets() == true)
            tweetManager.ShowNextTweetInQueue();
        else
        {
            Hide();
            // Runs only once the queue is empty, and after hiding, so whatever it opens doesn't
            // meet this dialog still on screen.
            tweetManager?.TriggerPostTweetQueueAction();
        }
        // Comes last and runs in both cases, whether another post has followed or the dialog has
        // closed.
        onDone?.Invoke();
    }
}
