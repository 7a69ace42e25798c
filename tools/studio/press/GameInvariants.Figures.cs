using System.Text.RegularExpressions;
using Backend;
using Career;

/// <summary>This part of the invariants checks that the names, numbers and times on a page are right.</summary>
public static partial class GameInvariants
{
    private const int MaxSkill = 100;

    /// <summary>How much the player has of each currency and material, by its icon.</summary>
    public static Dictionary<string, int> GetBalances() => ReadBackend(GetBalances) ?? [];

    public static Dictionary<string, int> GetBalances(ServerFunctionCall account) => Enumerable
        .Range(0, (int)CurrencyType.Count)
        .Select(type => (Sign: UIConstants.CURRENCY_ICON_ARRAY[type], Has: account.Player[(CurrencyType)type]))
        .Concat(DevelopmentItem.DevIcon.Select((icon, kind) =>
            (icon, account.Materials.DevItems.ElementAtOrDefault(kind))))
        .ToDictionary(one => one.Item1, one => one.Item2);

    private static string? FindPaidPriceNotShownOnScreen(InvariantChecker checker) =>
        checker.Payments.Where(paid => !checker.WasOnRecentPage(Amount(paid.Sign, paid.Amount)))
            .Select(paid => $"{paid.Amount} {paid.Sign} for {paid.Call}").FirstOrDefault();

    /// <summary>
    /// Finds something that the player has received, but that no page has shown him. Waits until he has left
    /// the race and its first reward page, and has closed all dialogs, because these may still show it.
    /// </summary>
    private static string? FindMoneyGainNotShownOnScreen(InvariantChecker checker)
    {
        checker.MoneyGainsNotShownOnScreen.RemoveAll(gain => Amount(gain.Sign, gain.Amount, isGain: true) is var text
            && (checker.WasOnRecentPage(text)
                || ScreenContentReader.VisibleLabels.Any(label => text.IsMatch(label.Text))
                || GetWonMaterialOnScreen(gain.Sign) == gain.Amount));
        return IsBetweenRaces && Dialogs.Count == 0 && UIManager.instance.currentScreen is not PostRaceRewardsScreen
            && checker.MoneyGainsNotShownOnScreen is [var (backendCall, icon, amount), ..]
                ? $"{amount} {icon} on {UIManager.instance.currentScreenName} for {backendCall}"
                : null;
    }

    /// <summary>
    /// How much of a material the player has won in a race, as the page with the materials shows it. It can
    /// show the same material several times: as a prize, from a driver's trait, and as an extra for members.
    /// </summary>
    private static int GetWonMaterialOnScreen(string icon) => ScreenContentReader.RootNodes
        .SelectMany(root => root.GetAllBelow<UIMaterialReward>(shouldIncludeInactive: false))
        .Where(reward => DevelopmentItem.DevIcon[reward.Material] == icon).Sum(reward => reward.Amount);

    /// <summary>
    /// Matches an amount that follows its icon or, if the player has won it, a plus. "5" doesn't match a part of "50".
    /// </summary>
    public static Regex Amount(string icon, int amount, bool isGain = false)
    {
        string[] formattedAmounts = icon == UIConstants.CASH_ICON
            ? [GameUtility.Money(amount)]
            : [$"{amount}", $"{amount:N0}", UIPurchaseButton.Short(amount)];
        return new(
            $@"({Regex.Escape(icon)}((?!<sprite).)*(?<![\d,.]){(isGain ? @"|\+" : "")})({string.Join('|', formattedAmounts.Select(Regex.Escape))})(?![\d,.]*\d|[KMB])",
            RegexOptions.Singleline);
    }

    /// <returns>Faces, flags and numbers that are shown beside a name, but belong to another one.</returns>
    public static IEnumerable<string> FindWrongDriverAndCircuitDetails()
    {
        // Skips the page of a race. Its drivers may have the same names as drivers
        // of the career, but other skills, and these would be reported as wrong.
        if (!Game.IsActive() || UIManager.instance.currentScreen is SessionHUD) yield break;
        foreach (var (place, circuits) in FindPageAreasNamingItems(Game.instance.circuitManager.circuits,
            circuit => Localisation.Localise(circuit.Name)))
        {
            foreach (var circuitOutline in In<CircuitOutlineGraphic>(place))
                if (circuitOutline.Outline != null && !circuits.Any(circuit =>
                    CircuitDetailsLookup.GetOutline(circuit) == circuitOutline.Outline))
                    yield return DescribeFault(circuitOutline.Node, "its line");
            foreach (var flag in In<CountryFlagGraphic>(place))
                if (flag.Country.Length > 0
                    && !circuits.Any(circuit => CountryList.GetName(circuit.Country) == flag.Country))
                    yield return DescribeFault(flag.Node, flag.Country);

            string DescribeFault(Node node, string misplacedItem) =>
                $"{ScreenContentReader.GetPath(node)} belongs to another circuit{RandomInputTestRunner.ExampleSeparator}{misplacedItem} beside {Localisation.Localise(circuits.First().Name)}";
        }
        foreach (var fault in FindWrongItemValuesOnScreen().Concat(FindTogglesWithSameText())) yield return fault;
        // Doesn't check drivers while the dialog that presents new
        // drivers is open, because it shows their original skills.
        if (Open<UnlocksDialogBox>() != null) yield break;
        // Compares with the drivers of all teams, because a computer team
        // may have its own copy of the player's driver, with other skills.
        var cards = Game.instance.teamManager.teams.OfType<Team>()
            .SelectMany(team => new[] { team.driver1, team.driver2 }).OfType<DriverInventoryItem>()
            .Concat(Game.instance.inventoryManager.Drivers).ToLookup(driver => driver.data.LastName);
        foreach (var (place, namesakes) in FindPageAreasNamingItems(
            Game.instance.titleDataManager.careerBalancingTables.Cards.Drivers, driver => driver.LastName))
        {
            var expectedCards = namesakes.Select(driver => DriverCardData.FromDriver(driver)).ToList();
            var drivers = cards[namesakes.First().LastName];
            // Leaves out engineers, because one can have the same name as a driver.
            foreach (var (node, look) in FindFaces(place))
                if (look is { Head: > 0, Staff: false }
                    && !expectedCards.Exists(data => RemoveTeamColours(data.Portrait) == RemoveTeamColours(look)))
                    yield return DescribeFault(node, "a face");
            foreach (var flag in In<CountryFlagGraphic>(place))
                if (flag.Country.Length > 0 && !expectedCards.Exists(data => data.Country == flag.Country))
                    yield return DescribeFault(flag.Node, flag.Country);
            if (!drivers.Any()) continue;
            // Checks each large number on a driver's card, because it is his rating.
            foreach (var label in In<Label>(place))
                if (label.Style.Size >= TextStyles.NameLarge.Size && label.Text.All(char.IsAsciiDigit)
                    && int.TryParse(label.Text, out var shownRating) && shownRating is > 9 and <= MaxSkill
                    && !drivers.Any(driver =>
                        shownRating == driver.GetOverallStat()
                        || shownRating == driver.GetOverallRatingWithoutTeamBonuses()))
                    yield return DescribeFault(label.Node, label.Text);
            foreach (var label in In<UILocaliseLabel>(place))
                if (ReadNumber(label) is { } count
                    && !drivers.Any(driver =>
                        count == (label.id == Texts.Level ? driver.level + 1 : Math.Max(0, driver.contractRaceCount))))
                    yield return DescribeFault(label.Node, label.text);

            string DescribeFault(Node node, string misplacedItem) =>
                $"{ScreenContentReader.GetPath(node)} belongs to another driver{RandomInputTestRunner.ExampleSeparator}{misplacedItem} beside {expectedCards[0].Last}";
        }

        foreach (var fault in FindWrongItemValuesOnScreen(cards.Select(drivers => drivers.First()),
            driver => driver.data.LastName,
            [
                .. UIEditDeckDriverStatBar.SkillNames.Select((skill, i) =>
                    PairCaptionWithValues(skill,
                        driver => GetSkillValuesWithAndWithoutBonuses(driver, (DriverBalanceData.DriverStats)i))),
                PairCaptionWithValues(Texts.TopSpeed, GetTopSpeedsOfCarsDrivenBy)
            ]))
            yield return fault;

        static (string, Func<DriverInventoryItem, IEnumerable<string>>) PairCaptionWithValues(string caption,
            Func<DriverInventoryItem, IEnumerable<int>> getValues) =>
            (caption, driver => getValues(driver).Select(value => $"{value}"));

        IEnumerable<int> GetSkillValuesWithAndWithoutBonuses(DriverInventoryItem driver,
            DriverBalanceData.DriverStats skill) =>
            cards[driver.data.LastName].SelectMany(one =>
                new[]
                {
                    one.GetStat(skill), one.GetStatWithoutTeamBonuses(skill), one.GetUnmodifiedStat(skill),
                    one.data.GetStat(skill)
                });

        IEnumerable<int> GetTopSpeedsOfCarsDrivenBy(DriverInventoryItem driver) =>
            cards[driver.data.LastName].Where(one => one.team != null).Select(one =>
                one.team!.GetStat(CarStat.Performance, one.team.GetCar(one)!.carIndex));

        // Leaves out the levels of parts and traits, because they aren't the driver's.
        static int? ReadNumber(UILocaliseLabel label) => label.id == Texts.ContractRacesLeft
            || (label.id == Texts.Level && label.Node.FindInSelfOrAncestors<UITrait>() == null
                && label.Node.FindInSelfOrAncestors<UIPartLevelColour>() == null)
                ? int.Parse(string.Concat(label.text.Where(char.IsAsciiDigit)))
                : null;

        static IEnumerable<(Node, PortraitLook)> FindFaces(Node place) => In<Portrait>(place)
            .Select(one => (one.Node, one.Look))
            .Concat(In<HeadPortrait>(place).Select(one => (one.Node, one.Look)))
            .Concat(In<PersonInFrontOfSun>(place).Select(one => (one.Node, one.Look)));

        // Leaves out everything in a portrait that depends on the driver's team.
        static PortraitLook RemoveTeamColours(PortraitLook look) =>
            look with
            {
                PrimaryClothesColour = default, SecondaryClothesColour = default, TertiaryClothesColour = default,
                HasSponsorsOnShirt = false, Staff = false, HasHeadset = false, BodyDetail = 0
            };
    }

    /// <summary>Choices with the same text, which a player can't tell apart.</summary>
    private static IEnumerable<string> FindTogglesWithSameText() =>
        from toggleGroup in ScreenContentReader.RootNodes.SelectMany(root =>
            root.GetAllBelow<ToggleGroup>(shouldIncludeInactive: false))
        from textWithCount in toggleGroup.Toggles.Where(toggle => toggle.Node.Active)
            .CountBy(toggle => string.Join(' ',
                toggle.Node.GetAllBelow<Label>(shouldIncludeInactive: false).Select(label => label.VisibleText)))
        where textWithCount is { Key.Length: > 0, Value: > 1 }
        select
            $"{ScreenContentReader.GetPath(toggleGroup.Node)} offers the same twice{RandomInputTestRunner.ExampleSeparator}{textWithCount.Key}";

    private static IEnumerable<string> FindWrongItemValuesOnScreen()
    {
        var series = Game.instance.seriesManager;
        var projects = Game.instance.titleDataManager.careerBalancingTables.Projects.Projects;
        return
        [
            .. FindWrongItemValuesOnScreen(projects, project => Localisation.Localise(project.name),
                (Texts.ProjectTakes,
                    project => [GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(project.buildTimeMins))]),
                (Texts.Money, project => [GameUtility.Money(project.cost)])),
            .. FindWrongItemValuesOnScreen(
                series.series.SelectMany(tier => tier.Championships).Select(id => series.GetChampionship(id)!),
                championship => Localisation.Localise(championship.Name),
                (Texts.FirstPlace,
                    championship => [GameUtility.Cash(ChampionshipTexts.GetRaceWinnerPrize(championship), true)]),
                (Texts.Calendar, championship => [Localisation.Format(Texts.Races, championship.Races.Count)]),
                (Texts.EntryFee,
                    championship =>
                    [
                        ChampionshipTexts.Amount(championship.RaceEntryFee, championship.RaceEntryFeeTokens)
                    ])),
        ];
    }

    /// <summary>
    /// Finds wrong values beside the name of an item. For example, if a page shows the name of a
    /// championship, the amount after "Entry fee" beside it must be the fee of this championship.
    /// </summary>
    private static IEnumerable<string> FindWrongItemValuesOnScreen<T>(IEnumerable<T> items, Func<T, string> name,
        params (string Caption, Func<T, IEnumerable<string>> Is)[] expectedValues)
    {
        var expectedValuesByCaption =
            expectedValues.ToDictionary(expectedValue => Localisation.Localise(expectedValue.Caption),
                expectedValue => expectedValue.Is);
        foreach (var (place, namedItems) in FindPageAreasNamingItems(items, name))
        foreach (var label in In<Label>(place))
            if (expectedValuesByCaption.TryGetValue(label.VisibleText, out var getValues)
                && label.Node.Parent!.GetAllBelow<Label>(shouldIncludeInactive: false)[^1] is
                    { Text.Length: > 0 } valueLabel
                && valueLabel != label && !namedItems.SelectMany(getValues).Contains(valueLabel.Text))
                yield return
                    $"{ScreenContentReader.GetPath(valueLabel.Node)} isn't what it is{RandomInputTestRunner.ExampleSeparator}{label.VisibleText} {valueLabel.VisibleText} beside {name(namedItems.First())}";
    }

    /// <summary>
    /// Finds the names of items on screen. <c>Place</c> is the largest part of the page that
    /// contains such a name, but no other item's name. <c>Meant</c> is all items with this name.
    /// </summary>
    private static IEnumerable<(Node Place, IEnumerable<T> Meant)> FindPageAreasNamingItems<T>(IEnumerable<T> items,
        Func<T, string> name)
    {
        var itemsByName = items.ToLookup(name, StringComparer.OrdinalIgnoreCase);
        var labels = ScreenContentReader.VisibleLabels.Where(label => itemsByName.Contains(label.VisibleText)).ToList();
        var itemNameByNode = new Dictionary<Node, string?>();
        foreach (var label in labels)
            for (var node = label.Node; node != null; node = node.Parent)
                itemNameByNode[node] = !itemNameByNode.TryGetValue(node, out var other)
                    || string.Equals(other, label.VisibleText, StringComparison.OrdinalIgnoreCase)
                        ? label.VisibleText
                        : null;
        return labels.Select(label =>
        {
            var place = label.Node;
            while (place.Get<Control>() == null && place.Parent is { Name: not ("Page" or "DialogBoxes") } parent
                && itemNameByNode[parent] != null)
                place = parent;
            return (place, itemsByName[label.VisibleText]);
        }).DistinctBy(pageAreaWithItems => pageAreaWithItems.place);
    }

    /// <summary>
    /// The components in a part of the page. Leaves out those on cards that can
    /// be pressed, because each card is checked separately.
    /// </summary>
    private static IEnumerable<T> In<T>(Node place) where T : Component =>
        place.GetAllBelow<T>(shouldIncludeInactive: false)
            .Where(one => one.Node.FindInSelfOrAncestors<Control>() is not { } card || card.Node == place
                || !card.Node.IsAtOrBelow(place));

    /// <summary>Matches a countdown such as "1d 4h", "12m 30s" or "9s", in any language.</summary>
    [GeneratedRegex(
        @"(?<![\d.,:+-])(?:(?<d>\d+)[^\s\d] (?<h>\d+)[hч]|(?<h>\d+)[hч] (?<m>\d+)[mм]|(?<m>\d+)[mм] (?<s>\d+)[sс]|(?<s>\d+)[sс])$")]
    private static partial Regex CountdownPattern();

    [GeneratedRegex(@"\b1[7-9]\d{11}\b")]
    private static partial Regex TimestampPattern();

    private static string? FindWrongCountdown(InvariantChecker checker)
    {
        if (!IsBetweenRaces) return null;
        var countdowns = ScreenContentReader.VisibleLabels
            .Select(label => (label, Read: CountdownPattern().Match(label.VisibleText)))
            .Where(countdown => countdown.Read.Success).ToList();
        if (countdowns.Count == 0) return null;
        var now = Services.Current.Clock.UtcNow;
        var endTimes = GetPossibleCountdownEnds().ToList();
        return countdowns.Where(countdown => !endTimes.Exists(end => IsCountdownTextCorrect(countdown.Read, end - now)))
            .Select(countdown => (countdown.label,
                Says:
                $"{ScreenContentReader.GetPath(countdown.label.Node)}{RandomInputTestRunner.ExampleSeparator}{countdown.label.VisibleText} at {now:ddd HH:mm:ss}"))
            .FirstOrDefault(countdown => IsRunning(checker, countdown.label)).Says;
    }

    /// <summary>
    /// Whether a displayed time is counting down. A time that only says how long some work would take doesn't change.
    /// </summary>
    private static bool IsRunning(InvariantChecker checker, Label label)
    {
        if (checker.CountdownRunningStates.TryGetValue(label, out var isRunning)) return isRunning;
        var previousText = label.Text;
        var smallestUnit = GetSmallestUnit(CountdownPattern().Match(label.VisibleText));
        checker.ShiftTimeInAllGames(smallestUnit);
        World.Current.RunFrames(35);
        return checker.CountdownRunningStates[label] = label.Text != previousText;
    }

    /// <summary>The smallest unit that a countdown shows.</summary>
    private static TimeSpan GetSmallestUnit(Match countdown) => countdown.Groups["s"].Success ? TimeSpan.FromSeconds(1)
        : countdown.Groups["m"].Success ? TimeSpan.FromMinutes(1)
        : TimeSpan.FromHours(1);

    /// <summary>
    /// Whether a countdown shows the time that is left. It may be
    /// off by two seconds, because it may be about to be updated.
    /// </summary>
    private static bool IsCountdownTextCorrect(Match countdown, TimeSpan left)
    {
        var shownTime = new TimeSpan(Number("d"), Number("h"), Number("m"), Number("s"));
        var tolerance = TimeSpan.FromSeconds(2);
        return left >= shownTime - tolerance && left <= shownTime + GetSmallestUnit(countdown) + tolerance;

        int Number(string unit) =>
            countdown.Groups[unit] is { Success: true, ValueSpan: var digits } ? int.Parse(digits) : 0;
    }

    /// <summary>
    /// All times at which a countdown may end: those in the player's record,
    /// and those that are the same for all players.
    /// </summary>
    private static IEnumerable<DateTime> GetPossibleCountdownEnds()
    {
        var now = Services.Current.Clock.UtcNow;
        var game = Game.instance;
        var server = FaultyBackend.Server;
        var record = ReadBackend(account => string.Join(' ', account.Player.GetPublicData().Values
            .Concat(account.Player.Items.Select(item =>
                item.Expiration is { } end ? $"{DayAndWeekCalculator.ToMilliseconds(end)}" : ""))
            // Converts the end of a driver's temporary traits, because it
            // is stored in seconds, and all other times in milliseconds.
            .Concat(account.Player.Items
                .SelectMany(item => account.Player.Driver(item.ItemId)?.State.TemporaryTraits ?? [])
                .Select(temporaryTrait => $"{temporaryTrait.ET}000")))) ?? "";
        foreach (Match timestamp in TimestampPattern().Matches(record))
            yield return DayAndWeekCalculator.FromMilliseconds(long.Parse(timestamp.ValueSpan));
        var day = DayAndWeekCalculator.DayIndex(now);
        var week = DayAndWeekCalculator.WeekIndex(now);
        var leaderboardWeek = DayAndWeekCalculator.GetLeaderboardWeekIndex(now);
        var tournament = TournamentSchedule.At(now).ID;
        yield return DayAndWeekCalculator.GetDayStart(day + 1);
        yield return DayAndWeekCalculator.GetWeekStart(week + 1);
        yield return DayAndWeekCalculator.GetLeaderboardWeekStart(leaderboardWeek + 1);
        yield return DayAndWeekCalculator.GetLeaderboardPrizeTime(leaderboardWeek - 1);
        for (var race = 0; race < TournamentSchedule.RaceDayCount; race++)
            yield return TournamentSchedule.GetRaceDayStart(tournament, race);
        yield return TournamentSchedule.Start(tournament + 1);
        var tournamentStores = Backend.TitleData.GetTournamentStores(now);
        yield return DayAndWeekCalculator.GetDayStart(day + tournamentStores.longStoreLength
            - tournamentStores.longStoreDayIndex);
        var eventData = server.TitleData.GetEvent(now).data;
        yield return eventData.StartTime;
        yield return eventData.StartTime.AddDays(eventData.durationDays);
        if (game.eventManager.GetTimeToNextRace() is { } timeToEventRace) yield return now + timeToEventRace;
        yield return game.seasonPassManager.GetSeasonPassEndTime();
        var pay = now;
        game.vipManager.HasVIPToCollect(ref pay);
        yield return pay;
        foreach (var banType in new[] { GmaManager.BanType.Public, GmaManager.BanType.T7 })
        {
            yield return now + game.gmaManager.GetVoteOpenCountdown(banType);
            yield return now + game.gmaManager.GetVoteCloseCountdown(banType);
            yield return now + game.gmaManager.GetVoteTickCountdown(banType);
        }
        foreach (var mode in Enum.GetValues<GameModes>())
            yield return now + game.raceQueueManager.GetTimeToNextStart(mode);
        yield return now + game.raceQueueManager.GetTimeToNextEnterableRace();
    }
}
