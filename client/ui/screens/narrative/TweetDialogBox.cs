using Career;

/// <summary>A post from the paddock. What somebody writes is the largest thing on it; who he is stands above.</summary>
public class TweetDialogBox : UIDialogBox
{
    public Label senderName, senderHandle, senderType, tweetText;
    public Speaker speaker;
    public Node[] traitSlots;
    public UITemporaryTrait[] traits;
    private Action? mOnCloseAction;

    protected override void Layout(Ui ui) => ui.Speech(960, 328, out speaker, dialog =>
    {
        dialog.Content.Row(who =>
        {
            who.Column(names =>
            {
                names.Heading(out senderName).Shrinks(16);
                names.Words(out senderHandle);
            }, 0).Grow();
            who.Text(out senderType, "", Cut.NameS, Ink.Soft);
        }, 16).Tall(49);
        dialog.Content.Text(out tweetText, "", Cut.Title).Grow().Shrinks(24);
        (tweetText.Wrap, tweetText.MaxLines) = (true, 4);
        traits = new UITemporaryTrait[2];
        dialog.Content.Row(foot =>
        {
            for (var i = 0; i < traits.Length; i++) foot.Add(out traits[i]).Wide(170);
            foot.Space();
            foot.Button(out continueButton, Texts.Continue).Wide(150);
        }, 16).Tall(60);
        traitSlots = [.. traits.Select(trait => trait.Node)];
        senderName.Plain = senderHandle.Plain = true;
        backButtons = [continueButton!];
    });

    public void ShowDriver(DriverInventoryItem driver, string text, IReadOnlyList<TemporaryTrait> about, Action? onClose = null)
    {
        speaker.driverPortrait.body.SetDriverPortrait(PortraitData.Generate(driver.data.Portrait), isPlayers: true);
        speaker.Show(speaker.driverPortrait);
        Show(driver, "KRD_TweetHandles_10000001", Texts.Driver, text, about, onClose);
    }

    /// <param name="handle">One of the ways in which fans name themselves.</param>
    public void ShowFan(IPerson fan, PortraitData portrait, string handle, string text, Action? onClose = null)
    {
        speaker.engineerPortrait.SetFanPortrait(portrait);
        speaker.Show(speaker.engineerPortrait);
        Show(fan, handle, Texts.Fan, text, [], onClose);
    }

    private void Show(IPerson sender, string handle, string kind, string text, IReadOnlyList<TemporaryTrait> about, Action? onClose)
    {
        senderName.Text = sender.name;
        StringVariableParser.subject = sender;
        senderHandle.Text = Localisation.Localise(handle);
        StringVariableParser.subject = null;
        senderType.Say(kind);
        tweetText.Say(text);
        for (var i = 0; i < traits.Length; i++)
        {
            traitSlots[i].SetActive(i < about.Count);
            if (i < about.Count) traits[i].Setup(about[i], null);
        }
        mOnCloseAction = onClose;
        Open();
    }

    public override void OnBackButton()
    {
        var done = mOnCloseAction;
        Hide();
        done?.Invoke();
    }
}
