/*
 * Simulates the news of a career and reports texts that come back too soon. For each race, Read
 * draws events at random, Send turns each into a post, and the open dialogs are printed and closed
 * before anything else happens. A promotion can also lead to an interview, and every fifth race
 * brings a question; both are answered at random through the real dialog. All texts pass through
 * PrintText, which remembers the race in which each last appeared. The command at the end checks
 * its argument, starts a game with a temporary career and passes its world to Read.
 */
using Backend;
using Career;
using Source = Career.SourceEnum.Source;

/// <summary>
/// Plays a career's events without the races, and prints all posts and questions that they cause, so
/// that a developer can read them in one go. Events happen at random, as often as for an average player.
/// </summary>
public static class CareerNewsPrinter
{
    /// <summary>
    /// A text last seen after race 5 counts as repeated after race 24, as 19 is below 20, but not
    /// after race 25.
    /// </summary>
    private const int MinRacesBetweenRepeats = 20, RacesBetweenDilemmas = 5, FactoryProjectNewsChancePercent = 13;

    /// <summary>
    /// How often each group of events happens in a hundred races. <c>From</c>
    /// and <c>To</c> are the first and the last event of the group.
    /// </summary>
    private static readonly (Source From, Source To, int Times)[] News =
    [
        (Source.PartBuilding, Source.PartBuilding, 30),
        (Source.PartFinished, Source.PartFinished, 30),
        (Source.DriverHired, Source.DriverHired, 10),
        (Source.DriverRenegotiatedSuccess, Source.DriverRenegotiatedSuccess, 8),
        (Source.DriverNegotiationFailed, Source.DriverNegotiationFailed, 3),
        (Source.StaffHire, Source.StaffHire, 8),
        (Source.HQUpgradeStarted, Source.HQUpgradeStarted, 4),
        (Source.TraitHappy, Source.TraitOpentoOffers, 12),
        (Source.ChampionshipPromotion, Source.ChampionshipPromotion, 7),
        (Source.TierPromotion, Source.TierPromotion, 3),
    ];

    /// <summary>Plays the events of a career with this number of races, and prints the texts that they cause.</summary>
    /// <returns>How many texts appeared again within twenty races.</returns>
    public static int Read(World world, int races)
    {
        var lastRaceByText = new Dictionary<string, int>();
        // Each project's news comes at most once, in the order of the table. When the queue is
        // empty, no more follows, however long the career.
        var projects =
            new Queue<Source>(
                Game.instance.titleDataManager.careerBalancingTables.Projects.Projects.Select(project =>
                    (Source)project.tweet));
        var championshipIds = new Queue<int>(Game.instance.titleDataManager.careerBalancingTables.Ladder.Championships
            .Where(championship => !championship.IsTutorialChampionship())
            .Select(championship => championship.ID));
        var repeatedTextCount = 0;
        MultiplayerClient.instance.data.SetPlayerName("Corvane");
        for (var race = 1; race <= races; race++)
        {
            // Each group is drawn separately, so a race can bring several events or none. The
            // chances add up to 115, which makes 1.15 events a race on average. For a group with a
            // range, one event is picked between both ends by its number, so the enum's order
            // matters.
            foreach (var (from, to, percentage) in News)
                if (RandomUtility.GetRandom(0, 100) < percentage)
                    SendEvent((Source)RandomUtility.GetRandomInc((int)from, (int)to));
            // The draw comes first, so a project leaves the queue only when its news is sent.
            if (RandomUtility.GetRandom(0, 100) < FactoryProjectNewsChancePercent
                && projects.TryDequeue(out var project))
                SendEvent(project);
            if (race % RacesBetweenDilemmas == 0) AskQuestion();

            void PrintText(string who, string text, string key)
            {
                // The distance is measured from the latest appearance, since the race is stored
                // each time. A text after races 3, 10 and 25 counts as repeated twice: 10 - 3 = 7
                // and 25 - 10 = 15. Twice after the same race counts too.
                var isRepeated = lastRaceByText.TryGetValue(key, out var previousRaceNumber)
                    && race - previousRaceNumber < MinRacesBetweenRepeats;
                if (isRepeated) repeatedTextCount++;
                lastRaceByText[key] = race;
                Console.WriteLine(
                    $"{race,3}  {who}: {text}{(isRepeated ? $"  << as after race {previousRaceNumber}" : "")}");
            }

            void SendEvent(Source source)
            {
                Send(source);
                PrintAndCloseSocialMediaPosts(PrintText);
                // Takes the next championship only for a promotion. Once all are used, a promotion
                // still has its post but no interview.
                if (source is Source.ChampionshipPromotion or Source.TierPromotion
                    && championshipIds.TryDequeue(out var newChampionshipId))
                    AnswerInterview(newChampionshipId);
            }

            void AnswerInterview(int championship)
            {
                // Filled inside the callback and read right after it, so this relies on the
                // backend running the change before the call returns.
                DilemmaToRun? interview = null;
                EditCareerInBackend(account =>
                {
                    account.CareerProgress.Championship = championship;
                    interview = DilemmaBuilder.StartInterview(account);
                });
                if (interview == null
                    || !Game.instance.userDataManager.dilemmaManager.ShowInterview(interview, static () => { }))
                    return;
                AnswerQuestion(UIManager.instance.dialogBoxManager.GetDialog<DilemmaInterviewDialogBox>()!);
            }

            void AskQuestion()
            {
                EditCareerInBackend(account => account.Dilemmas.Races = 0);
                Game.instance.userDataManager.dilemmaManager.ShowDilemma();
                AnswerQuestion(UIManager.instance.dialogBoxManager.GetDialog<DilemmaDialogBox>()!);
            }

            void AnswerQuestion(DilemmaDialogBox dialog)
            {
                // If the dialog doesn't open within the limit, the question is skipped and nothing
                // is printed or counted.
                if (!world.RunUntil(() => dialog.IsActive(), 300)) return;
                world.RunFrames(10);
                var options = Array.FindAll(dialog.toggles, toggle => toggle.Node.Active && toggle.Interactable);
                // The key is the question without its sender, so the same question from somebody
                // else counts as repeated. It is printed before the answer, while the dialog still
                // shows it.
                PrintText($"{dialog.senderName.VisibleText} asks", dialog.dilemmaText.VisibleText,
                    dialog.dilemmaText.VisibleText);
                options[RandomUtility.GetRandom(0, options.Length)].On = true;
                // The button is clicked after the choice has had time to enable it. Then the
                // dialog must close before the posts that the answer caused are read.
                world.RunUntil(() => dialog.continueButton!.Interactable, 60);
                dialog.continueButton!.Clicked.Raise();
                world.RunUntil(() => !dialog.IsActive(), 300);
                world.RunFrames(10);
                PrintAndCloseSocialMediaPosts(PrintText);
            }
        }
        return repeatedTextCount;
    }

    /// <summary>
    /// Works only with the embedded backend, as the cast fails for any other. The change runs on
    /// the server as the player who is logged in.
    /// </summary>
    private static void EditCareerInBackend(Action<ServerFunctionCall> change) =>
        ((EmbeddedBackend)Services.Current.Backend!).Server.RunAs(MultiplayerClient.instance.data.mPlayfabPlayerID,
            change);

    private static void Send(Source source)
    {
        var team = Game.instance.player.team;
        var tweetManager = Game.instance.tweetManager;
        // Either driver is equally likely. Only driver deals and trait events use the result; the
        // other events go out without a driver.
        var driver = RandomUtility.GetRandomInc(0, 1) == 0 ? team.driver1 : team.driver2;
        if (source is Source.PartBuilding or Source.PartFinished)
            TweetsAboutPlayerTeam.ShowPartTweet(source, (PartType)RandomUtility.GetRandom(0, (int)PartType.Count));
        else if (source is Source.DriverHired or Source.DriverRenegotiatedSuccess or Source.DriverNegotiationFailed)
            TweetsAboutPlayerTeam.ShowTweet(source, driver);
        else
            tweetManager.SendTweet(source,
                source is >= Source.TraitHappy and <= Source.TraitOpentoOffers ? driver : null);
    }

    private static void PrintAndCloseSocialMediaPosts(Action<string, string, string> printText)
    {
        var dialog = UIManager.instance.dialogBoxManager.GetDialog<TweetDialogBox>()!;
        // Closing one post may bring up the next in the same dialog, so this goes on until the
        // dialog is inactive. No frames run in between, so OnBackButton must do this by itself.
        while (dialog.IsActive())
        {
            printText($"{dialog.senderName.VisibleText} ({dialog.senderType.VisibleText})",
                dialog.tweetText.VisibleText, dialog.tweetText.VisibleText);
            dialog.OnBackButton();
        }
    }
}

/// <summary>Prints all posts and questions that appear during a career, and counts repetitions.</summary>
public sealed class PrintStoryTextsCommand : IStudioCommand
{
    public string Usage => "paddock RACES";
    public string Summary => "Prints all posts and questions of a career with this many races, and counts repetitions.";

    public int? Run(StudioOptions options)
    {
        // No argument, two arguments, "abc" and "0" all give null here, before a game is started.
        if (options.Arguments is not [var raceCountText]
            || !int.TryParse(raceCountText, out var raceCount) || raceCount < 1)
            return null;
        options.UseTemporaryCareer();
        using var run = options.StartGame();
        // Returns 1 when the home screen isn't reached. Repeated texts are no failure: the command
        // still returns 0.
        if (!run.RunUntil(nameof(UIScreenType.HomeScreen))) return 1;
        var repeatedTextCount = CareerNewsPrinter.Read(run.World, raceCount);
        Console.WriteLine($"{repeatedTextCount} were repeated within twenty races.");
        return 0;
    }
}
