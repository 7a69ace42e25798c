/// <summary>
/// The rival standings: which of the two teams, the player's or its rival, would score more points, and by how much.
/// </summary>
public class UIRivalStandings : UIElement
{
    /// <summary>
    /// Includes the close button: option 0 closes the choice, and options 1 to 3 are smileys.
    /// </summary>
    private const int SmileyButtonCount = 4;

    /// <summary>
    /// In all arrays with two elements, index 0 is the player's team and index 1 is its rival.
    /// </summary>
    public UITeamLogo[] teamLogo = new UITeamLogo[2];
    public Label[] teamNameLabel = new Label[2], pointsLabel = new Label[2], pointsDifferenceLabel = new Label[2];
    public Node[] leading = new Node[2];
    public Toggle chatButton;
    public Button[] playerChatButtons = new Button[SmileyButtonCount];
    public SmileyGraphic playerChatEntry, rivalChatEntry;
    public Animator swapAnimator, playerChatAnimator, rivalChatAnimator;
    private Node mContent = null!, mSmileyChoice = null!;
    private float mTimeUntilNextUpdate, mTimeUntilNextEmojiUpdate;
    /// <summary>
    /// The rival's smiley that is shown now, or 0 for none. It is compared with incoming chat data,
    /// so that an unchanged smiley doesn't pop again.
    /// </summary>
    private int mRivalChatEntry;
    private bool mIsPlayerAhead, mIsFirstUpdate = true, mFakeEmoji;

    protected override void Layout(UIBuilder ui) => ui.Box(panel =>
    {
        panel.Put("Rival", out Graphic rivalBackground).AlongBottom(32, 6);
        rivalBackground.Painter = StandingsRowBackground.PaintRivalBackground;
        panel.Column(rows =>
        {
            for (var side = 0; side < 2; side++) LayoutTeamRow(rows, side);
        }, 0).Fill(10, 6, 44, 6).GetNode(out var teamRows);
        swapAnimator = teamRows.Add<Animator>();
        panel.SelectableItem(out chatButton, SelectableItemGraphic.ControlKind.Row,
            content => content.Icon("chat", 18).Centre(18, 18)).Right(6, 8, 32, 32);
        panel.Row(row =>
            {
                for (var i = 0; i < SmileyButtonCount; i++)
                {
                    row.ClickableBox(out playerChatButtons[i], content =>
                    {
                        if (i == 0)
                            content.Icon("close", 16).Centre(16, 16);
                        else
                        {
                            content.Put("Smiley", out SmileyGraphic smiley).Centre(26, 26);
                            // The index is also the option that OnChatOptionSelected sends, so the
                            // button and the smiley shown later match.
                            smiley.SmileyIndex = i;
                        }
                    }, ButtonKind.Borderless).Size(36, 36);
                }
            }, 4).Pad(6, 2, 6, 2).FitToContent(true, true).On(Surface.Panel).Right(0, 74, 168, 40).Hidden()
            .GetNode(out mSmileyChoice);
    }).On(Surface.Panel).GetNode(out mContent);

    private void LayoutTeamRow(UIBuilder rows, int side) => rows.Row(row =>
    {
        row.Add(out teamLogo[side]).Size(22, 22);
        row.Text(out teamNameLabel[side], "", TextStyles.NameSmall).Grow().ShrinkToFit(11);
        row.Put(side == 0 ? "Own" : "Rival", out SmileyGraphic smiley).Size(20, 20).GetNode(out var smileyNode);
        var animator = smileyNode.Add<Animator>();
        animator.Add("Pop", CommonNodeAnimations.Pop);
        if (side == 0)
        {
            playerChatEntry = smiley;
            playerChatAnimator = animator;
        }
        else
        {
            rivalChatEntry = smiley;
            rivalChatAnimator = animator;
        }
        row.Icon("up", 12, TextColour.Good).GetNode(out leading[side]);
        row.Text(out pointsLabel[side], "", TextStyles.SlantedNameMedium);
        row.Text(out pointsDifferenceLabel[side], "", TextStyles.Small, TextColour.Faint);
        teamNameLabel[side].IsPlainText = teamNameLabel[side].ShouldAvoidAbbreviations = true;
    }, 6).Height(32);

    /// <summary>Shows a smiley. 0 hides it, which leaves more room for the team's name.</summary>
    private static void ShowSmiley(SmileyGraphic smileyGraphic, int entry)
    {
        smileyGraphic.SmileyIndex = entry;
        smileyGraphic.SetActive(entry != 0);
    }

    protected override void OnCreate()
    {
        for (var i = 0; i < SmileyButtonCount; i++)
        {
            // Each handler needs its own copy. If the handlers captured i itself, they would all
            // see 4, its value after the loop.
            var option = i;
            playerChatButtons[i].Clicked.Add(() => OnChatOptionSelected(option));
        }
        chatButton.Changed.Add(mSmileyChoice.SetActive);
    }

    protected override void OnActivate()
    {
        // From 0, the first frame that takes any time makes the timer negative, so the standings
        // are updated without waiting a second.
        mTimeUntilNextUpdate = 0;
        // Makes the next update fill in names and logos again, and decide anew about the
        // computer's smileys.
        mIsFirstUpdate = true;
        mFakeEmoji = false;
        mRivalChatEntry = 0;
        ShowSmiley(playerChatEntry, 0);
        ShowSmiley(rivalChatEntry, 0);
        // Has to be paired with the removal in OnDeactivate. Otherwise a second activation would
        // add the handler twice.
        MultiplayerClient.instance.managers.chatManager.OnChatDataUpdated += OnChatDataUpdate;
    }

    protected override void OnDeactivate() =>
        MultiplayerClient.instance.managers.chatManager.OnChatDataUpdated -= OnChatDataUpdate;

    protected override void OnFrame()
    {
        if ((mTimeUntilNextUpdate -= Clock.RealDelta) < 0) UpdateUI();
        // The timer only runs while mFakeEmoji is set, because the right side of the condition
        // isn't evaluated otherwise.
        if (mFakeEmoji && (mTimeUntilNextEmojiUpdate -= Clock.RealDelta) < 0) ReleaseEmoji();
    }

    /// <summary>
    /// UpdateUI hides only the content, not the widget itself, so this can be false while the
    /// widget is active.
    /// </summary>
    public bool isShown => mContent.IsSelfActive;

    /// <summary>Whether the smileys to choose from are open below the standings.</summary>
    public bool isChoosingSmiley => isShown && mSmileyChoice.IsSelfActive;

    /// <summary>Updates the standings, or hides them in races without a rival or without points.</summary>
    public void UpdateUI()
    {
        // Set before the early return, so that hidden standings also wait a second until the next
        // check.
        mTimeUntilNextUpdate = 1;
        var race = RaceHudUtility.Race;
        mContent.SetActive(race is { RivalTeamIndex: >= 0 } && race.GetPoints(1) > 0);
        // Leaves mIsFirstUpdate as it is, so names and logos are still filled in when the
        // standings first appear.
        if (!mContent.IsSelfActive) return;

        // Each best place starts at the largest integer, so that the first car found for a team
        // replaces it.
        Span<int> points = [0, 0], best = [int.MaxValue, int.MaxValue];
        foreach (var car in race!.Standings)
        {
            // Cars of all other teams get -1 and are skipped.
            var side = car.IsPlayerCar ? 0 : car.Team == race.RivalTeamIndex ? 1 : -1;
            if (side < 0) continue;
            if (mIsFirstUpdate)
            {
                if (side == 0 && RaceHudUtility.IsScriptedRace)
                    teamNameLabel[side].SetLocalisedText(Texts.YourTeam);
                else
                    teamNameLabel[side].Text = car.TeamName;
                teamLogo[side].Setup(car);
            }
            // Counts what each car would score in its current place, so the totals can fall as
            // well as rise.
            points[side] += race.GetPoints(car.Position);
            best[side] = Math.Min(best[side], car.Position);
        }
        // Equal points are decided by the better car: with 18 points each and best places 3 and 4,
        // the player is ahead.
        var ahead = points[0] > points[1] || (points[0] == points[1] && best[0] < best[1]);
        var pointsDifference = points[0] - points[1];
        for (var side = 0; side < 2; side++)
        {
            pointsLabel[side].Text = points[side].ToString(Localisation.numberFormatter);
            var lead = side == 0 ? pointsDifference : -pointsDifference;
            // A lead of 7 gives "(+7)" in one row and "(-7)" in the other. Equal points leave both
            // empty.
            pointsDifferenceLabel[side].Text = lead == 0 ? "" : $"({lead:+0;-0})";
            // Exactly one row has the arrow, even if the points are equal.
            leading[side].SetActive(ahead == (side == 0));
        }
        // The first update always goes on to the animation, because mIsPlayerAhead may still hold
        // the result of an earlier activation. Later ones do so only if the lead changes.
        if (mIsFirstUpdate)
            EnableBotSmileysAtRandom();
        else if (ahead == mIsPlayerAhead) return;
        mIsPlayerAhead = ahead;
        mIsFirstUpdate = false;
        swapAnimator.Play(ahead ? "ToAhead" : "ToBehind");
    }

    /// <summary>
    /// Decides at random if a rival that is played by the computer sends smileys now and then, or never.
    /// </summary>
    private void EnableBotSmileysAtRandom()
    {
        mFakeEmoji = !RaceHudUtility.IsSampleRace
            && Game.instance.teamManager.GetRivalTeam() is OpponentTeam { isBot: true }
            && RandomUtility.GetRandom01() < .5f;
        // For example, a random number of .25 gives 60 + 30 = 90 seconds.
        mTimeUntilNextEmojiUpdate = 60 + 120 * RandomUtility.GetRandom01();
    }

    public void OnChatOptionSelected(int option)
    {
        chatButton.On = false;
        ShowSmiley(playerChatEntry, option);
        // Closing only hides the player's smiley: nothing is passed to the chat manager, and
        // nothing pops.
        if (option == 0) return;
        MultiplayerClient.instance.managers.chatManager.SetChatEntry(option);
        playerChatAnimator.Play("Pop");
    }

    private void OnChatDataUpdate(IReadOnlyList<ChatMessage> messages)
    {
        // Each shown entry is stored at once, so a later message in the same list is compared with
        // the newest smiley.
        foreach (var message in messages)
            if (message.teamID == RaceHudUtility.Race?.RivalTeamIndex && message.chatEntry != mRivalChatEntry)
                OnRivalChatOptionSelected(message.chatEntry);
    }

    public void OnRivalChatOptionSelected(int entry)
    {
        ShowSmiley(rivalChatEntry, mRivalChatEntry = entry);
        if (entry != 0) rivalChatAnimator.Play("Pop");
    }

    public void ReleaseEmoji()
    {
        mTimeUntilNextEmojiUpdate = 60 + 120 * RandomUtility.GetRandom01();
        // Takes the same path as a real rival's smiley, but without the check for a change, so the
        // same smiley can pop twice in a row.
        OnRivalChatOptionSelected(RandomUtility.GetRandom(1, 4));
    }
}
