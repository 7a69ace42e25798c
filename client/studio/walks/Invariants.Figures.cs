using System.Text.RegularExpressions;
using Career;

/// <summary>Checks that the names, numbers and times on a page are right.</summary>
public static partial class Invariants
{
    private const int MaxSkill = 100;

    /// <summary>How much the player has of each currency and material, by its icon.</summary>
    public static Dictionary<string, int> Purse() => FromBackend(call => Enumerable.Range(0, (int)CurrencyType.Count).Select(type => (Sign: UIConstants.CURRENCY_ICON_ARRAY[type], Has: call.Player[(CurrencyType)type]))
        .Concat(DevelopmentItem.DevIcon.Select((sign, kind) => (sign, call.Materials.DevItems.ElementAtOrDefault(kind)))).ToDictionary(one => one.Item1, one => one.Item2)) ?? [];

    private static string? Unpriced(InvariantChecker checker) =>
        checker.Paid.Where(paid => !checker.HasSeen(Amount(paid.Sign, paid.Amount))).Select(paid => $"{paid.Amount} {paid.Sign} for {paid.Call}").FirstOrDefault();

    /// <summary>
    /// Finds something that the player has received without being told. He may still be told on the
    /// way home, in a dialog there, or on the page for materials, which comes after that for rewards.
    /// </summary>
    private static string? Untold(InvariantChecker checker)
    {
        checker.Won.RemoveAll(won => Amount(won.Sign, won.Amount, isWon: true) is var text && (checker.HasSeen(text) || ScreenInspector.Labels.Any(label => text.IsMatch(label.Text))));
        return IsBetweenRaces && Dialogs.Count == 0 && UIManager.instance.currentScreen is not PostRaceRewardsScreen && checker.Won is [var (call, sign, amount), ..] ? $"{amount} {sign} on {UIManager.instance.currentScreenName} for {call}" : null;
    }

    /// <summary>Matches an amount behind its icon or, if the player has won it, behind a plus. "5" doesn't match a part of "50".</summary>
    private static Regex Amount(string sign, int amount, bool isWon = false)
    {
        string[] written = sign == UIConstants.CASH_ICON ? [GameUtility.Money(amount)] : [$"{amount}", $"{amount:N0}", UIPurchaseButton.Short(amount)];
        return new($@"({Regex.Escape(sign)}((?!<sprite).)*(?<![\d,.]){(isWon ? @"|\+" : "")})({string.Join('|', written.Select(Regex.Escape))})(?![\d,.]*\d|[KMB])", RegexOptions.Singleline);
    }

    /// <returns>Faces, flags and numbers that are shown beside a name, but belong to another one.</returns>
    public static IEnumerable<string> Misnamed()
    {
        // Doesn't check pages during a race, because a race has drivers of its own.
        if (!Game.IsActive() || UIManager.instance.currentScreen is SessionHUD) yield break;
        foreach (var (place, circuits) in Named(Game.instance.circuitManager.circuits, circuit => Localisation.Localise(circuit.Name)))
        {
            foreach (var sign in In<CircuitSign>(place))
                if (sign.Outline != null && !circuits.Any(circuit => CircuitLooks.OutlineOf(circuit) == sign.Outline)) yield return Tell(sign.Node, "its line");
            foreach (var flag in In<FlagSign>(place))
                if (flag.Country.Length > 0 && !circuits.Any(circuit => Countries.ByIndex(circuit.Country) == flag.Country)) yield return Tell(flag.Node, flag.Country);

            string Tell(Node node, string what) => $"{ScreenInspector.PathOf(node)} belongs to another circuit{Walks.Example}{what} beside {Localisation.Localise(circuits.First().Name)}";
        }
        foreach (var fault in Misquoted().Concat(Doubled())) yield return fault;
        // Skips this dialog, because it shows new drivers with the skills that they had at first.
        if (Open<UnlocksDialogBox>() != null) yield break;
        // Includes the drivers of all teams, because a rival may have the same driver with other skills.
        var cards = Game.instance.teamManager.teams.OfType<Team>().SelectMany(team => new[] { team.driver1, team.driver2 }).OfType<DriverInventoryItem>()
            .Concat(Game.instance.inventoryManager.Drivers).ToLookup(driver => driver.data.LastName);
        foreach (var (place, people) in Named(Game.instance.titleDataManager.career.Cards.Drivers, driver => driver.LastName))
        {
            var (faces, drivers) = (people.Select(driver => DriverCardData.Of(driver)).ToList(), cards[people.First().LastName]);
            foreach (var (node, look) in Faces(place))
                if (look.Head > 0 && !faces.Exists(data => Bare(data.Portrait) == Bare(look))) yield return Tell(node, "a face");
            foreach (var flag in In<FlagSign>(place))
                if (flag.Country.Length > 0 && !faces.Exists(data => data.Country == flag.Country)) yield return Tell(flag.Node, flag.Country);
            if (!drivers.Any()) continue;
            // A card's large number is its rating.
            foreach (var label in In<Label>(place))
                if (label.Style.Size >= TextStyles.NameL.Size && label.Text.All(char.IsAsciiDigit) && int.TryParse(label.Text, out var shown) && shown is > 9 and <= MaxSkill && !drivers.Any(driver => shown == driver.GetOverallStat() || shown == driver.GetOwnOverall()))
                    yield return Tell(label.Node, label.Text);
            foreach (var label in In<UILocaliseLabel>(place))
                if (Said(label) is { } count && !drivers.Any(driver => count == (label.id == Texts.Level ? driver.level + 1 : Math.Max(0, driver.contractRaceCount)))) yield return Tell(label.Node, label.text);

            string Tell(Node node, string what) => $"{ScreenInspector.PathOf(node)} belongs to another driver{Walks.Example}{what} beside {faces[0].Last}";
        }

        foreach (var fault in Misquoted(cards.Select(drivers => drivers.First()), driver => driver.data.LastName,
            [.. UIEditDeckDriverStatBar.Names.Select((skill, i) => Fact(skill, driver => Skills(driver, (DriverBalanceData.DriverStats)i))), Fact(Texts.TopSpeed, Speeds)])) yield return fault;

        static (string, Func<DriverInventoryItem, IEnumerable<string>>) Fact(string caption, Func<DriverInventoryItem, IEnumerable<int>> worth) => (caption, driver => worth(driver).Select(value => $"{value}"));
        IEnumerable<int> Skills(DriverInventoryItem driver, DriverBalanceData.DriverStats skill) =>
            cards[driver.data.LastName].SelectMany(one => new[] { one.GetStat(skill), one.GetOwnStat(skill), one.GetUnmodifiedStat(skill), one.data.GetStat(skill) });
        IEnumerable<int> Speeds(DriverInventoryItem driver) =>
            cards[driver.data.LastName].Where(one => one.parentTeam != null).Select(one => one.parentTeam!.GetStat(CarStat.Performance, one.parentTeam.GetCar(one)!.carIndex));
        // Leaves out the levels of parts and traits, because they aren't the driver's.
        static int? Said(UILocaliseLabel label) => label.id == Texts.ContractRacesLeft || label.id == Texts.Level && label.Node.GetAbove<UITrait>() == null && label.Node.GetAbove<UIPartLevelColour>() == null
            ? int.Parse(string.Concat(label.text.Where(char.IsAsciiDigit))) : null;
        static IEnumerable<(Node, PortraitLook)> Faces(Node place) => In<Portrait>(place).Select(one => (one.Node, one.Look))
            .Concat(In<HeadPicture>(place).Select(one => (one.Node, one.Look))).Concat(In<PersonLook>(place).Select(one => (one.Node, one.Look)));
        // Leaves out everything in a portrait that depends on the driver's team.
        static PortraitLook Bare(PortraitLook look) => look with { Primary = default, Secondary = default, Tertiary = default, Sponsors = false, Staff = false, Headset = false, BodyDetail = 0 };
    }

    /// <summary>Choices with the same text, which a player can't tell apart.</summary>
    private static IEnumerable<string> Doubled() =>
        from choices in ScreenInspector.Roots.SelectMany(root => root.Below<ToggleGroup>(alsoInactive: false))
        from said in choices.Toggles.Where(choice => choice.Node.Active).CountBy(choice => string.Join(' ', choice.Node.Below<Label>(alsoInactive: false).Select(label => label.VisibleText)))
        where said is { Key.Length: > 0, Value: > 1 }
        select $"{ScreenInspector.PathOf(choices.Node)} offers the same twice{Walks.Example}{said.Key}";

    private static IEnumerable<string> Misquoted()
    {
        var (series, projects) = (Game.instance.seriesManager, Game.instance.titleDataManager.career.Projects.Projects);
        return
        [
            .. Misquoted(projects, project => Localisation.Localise(project.name),
                (Texts.ProjectTakes, project => [GameUtility.FormatTimeSpan(TimeSpan.FromMinutes(project.buildTimeMins))]), (Texts.Money, project => [GameUtility.Money(project.cost)])),
            .. Misquoted(series.series.SelectMany(tier => tier.Championships).Select(id => series.GetChampionship(id)!), championship => Localisation.Localise(championship.Name),
                (Texts.FirstPlace, championship => [GameUtility.Cash(ChampionshipLooks.FirstPrize(championship), true)]), (Texts.Calendar, championship => [Localisation.Format(Texts.Races, championship.Races.Count)]),
                (Texts.EntryFee, championship => [ChampionshipLooks.Amount(championship.RaceEntryFee, championship.RaceEntryFeeTokens)])),
        ];
    }

    /// <summary>Finds values, such as "12K" behind "Entry fee", that are wrong for the item whose name is shown beside them.</summary>
    private static IEnumerable<string> Misquoted<T>(IEnumerable<T> all, Func<T, string> name, params (string Caption, Func<T, IEnumerable<string>> Is)[] facts)
    {
        var captions = facts.ToDictionary(fact => Localisation.Localise(fact.Caption), fact => fact.Is);
        foreach (var (place, meant) in Named(all, name))
            foreach (var label in In<Label>(place))
                if (captions.TryGetValue(label.VisibleText, out var worth) && label.Node.Parent!.Below<Label>(alsoInactive: false)[^1] is { Text.Length: > 0 } said && said != label && !meant.SelectMany(worth).Contains(said.Text))
                    yield return $"{ScreenInspector.PathOf(said.Node)} isn't what it is{Walks.Example}{label.VisibleText} {said.VisibleText} beside {name(meant.First())}";
    }

    /// <summary>Each item whose name is on screen, with the largest part of the page that names no other item.</summary>
    private static IEnumerable<(Node Place, IEnumerable<T> Meant)> Named<T>(IEnumerable<T> all, Func<T, string> name)
    {
        var known = all.ToLookup(name, StringComparer.OrdinalIgnoreCase);
        var (labels, names) = (ScreenInspector.Labels.Where(label => known.Contains(label.VisibleText)).ToList(), new Dictionary<Node, string?>());
        foreach (var label in labels)
            for (var node = label.Node; node != null; node = node.Parent)
                names[node] = !names.TryGetValue(node, out var other) || string.Equals(other, label.VisibleText, StringComparison.OrdinalIgnoreCase) ? label.VisibleText : null;
        return labels.Select(label =>
        {
            var place = label.Node;
            while (place.Get<Control>() == null && place.Parent is { Name: not ("Page" or "DialogBoxes") } parent && names[parent] != null) place = parent;
            return (place, known[label.VisibleText]);
        }).DistinctBy(found => found.place);
    }

    /// <summary>The components in a part of the page, without those on cards that can be pressed: these are checked by themselves.</summary>
    private static IEnumerable<T> In<T>(Node place) where T : Component =>
        place.Below<T>(alsoInactive: false).Where(one => one.Node.GetAbove<Control>() is not { } card || card.Node == place || !card.Node.IsBelow(place));

    /// <summary>Matches a countdown such as "1d 4h", "12m 30s" or "9s", in any language.</summary>
    [GeneratedRegex(@"(?<![\d.,:+-])(?:(?<d>\d+)[^\s\d] (?<h>\d+)[hч]|(?<h>\d+)[hч] (?<m>\d+)[mм]|(?<m>\d+)[mм] (?<s>\d+)[sс]|(?<s>\d+)[sс])$")]
    private static partial Regex Countdown();

    [GeneratedRegex(@"\b1[7-9]\d{11}\b")]
    private static partial Regex Moment();

    private static string? Mistimed(InvariantChecker checker)
    {
        if (!IsBetweenRaces) return null;
        var clocks = ScreenInspector.Labels.Select(label => (label, Read: Countdown().Match(label.VisibleText))).Where(clock => clock.Read.Success).ToList();
        if (clocks.Count == 0) return null;
        var (now, ends) = (Services.Current.Clock.UtcNow, Ends().ToList());
        return clocks.Where(clock => !ends.Exists(end => IsLeft(clock.Read, end - now))).Select(clock => (clock.label, Says: $"{ScreenInspector.PathOf(clock.label.Node)}{Walks.Example}{clock.label.VisibleText} at {now:ddd HH:mm:ss}"))
            .FirstOrDefault(clock => Runs(checker, clock.label)).Says;
    }

    /// <summary>Whether a time is running. One that only says how long some work would take stands still.</summary>
    private static bool Runs(InvariantChecker checker, Label label)
    {
        if (checker.Clocks.TryGetValue(label, out var runs)) return runs;
        var (before, unit) = (label.Text, UnitOf(Countdown().Match(label.VisibleText)));
        Services.Current.Clock.Move(unit);
        World.Current.RunFrames(35);
        return checker.Clocks[label] = label.Text != before;
    }

    /// <summary>The smallest unit that a countdown shows.</summary>
    private static TimeSpan UnitOf(Match clock) => clock.Groups["s"].Success ? TimeSpan.FromSeconds(1) : clock.Groups["m"].Success ? TimeSpan.FromMinutes(1) : TimeSpan.FromHours(1);

    /// <summary>Whether a countdown shows the time that is left. It may be off by two seconds, because it may be about to be updated.</summary>
    private static bool IsLeft(Match clock, TimeSpan left)
    {
        var (shown, late) = (new TimeSpan(Number("d"), Number("h"), Number("m"), Number("s")), TimeSpan.FromSeconds(2));
        return left >= shown - late && left <= shown + UnitOf(clock) + late;

        int Number(string unit) => clock.Groups[unit] is { Success: true, ValueSpan: var digits } ? int.Parse(digits) : 0;
    }

    /// <summary>All times to which a countdown may run: those in the player's record, and those that are the same for all players.</summary>
    private static IEnumerable<DateTime> Ends()
    {
        var (now, game, server) = (Services.Current.Clock.UtcNow, Game.instance, FaultyBackend.Server);
        var record = FromBackend(call => string.Join(' ', call.Player.PublicData().Values.Concat(call.Player.Items.Select(item => item.Expiration is { } end ? $"{Calendar.Milliseconds(end)}" : ""))
            // Converts the end of a driver's temporary traits, because it is stored in seconds, and all other times in milliseconds.
            .Concat(call.Player.Items.SelectMany(item => call.Player.Driver(item.ItemId)?.State.TemporaryTraits ?? []).Select(mood => $"{mood.ET}000")))) ?? "";
        foreach (Match moment in Moment().Matches(record)) yield return Calendar.FromMilliseconds(long.Parse(moment.ValueSpan));
        var (day, week, boards, tournament) = (Calendar.DayIndex(now), Calendar.WeekIndex(now), Calendar.BoardWeek(now), TournamentClock.At(now).ID);
        yield return Calendar.DayStart(day + 1);
        yield return Calendar.WeekStart(week + 1);
        yield return Calendar.BoardStart(boards + 1);
        yield return Calendar.BoardCounted(boards - 1);
        for (var race = 0; race < TournamentClock.RaceDays; race++) yield return TournamentClock.RaceDay(tournament, race);
        yield return TournamentClock.Start(tournament + 1);
        var shop = Backend.TitleData.TournamentStores(now);
        yield return Calendar.DayStart(day + shop.longStoreLength - shop.longStoreDayIndex);
        var eventData = server.TitleData.Event(now).data;
        yield return Calendar.FromMilliseconds(eventData.startDateUTCMS);
        yield return Calendar.FromMilliseconds(eventData.startDateUTCMS).AddDays(eventData.durationDays);
        yield return game.seasonPassManager.GetSeasonPassEndTime();
        var pay = now;
        game.vipManager.HasVIPToCollect(ref pay);
        yield return pay;
        foreach (var ban in new[] { GmaManager.BanType.Public, GmaManager.BanType.T7 })
        {
            yield return now + game.gmaManager.GetVoteOpenCountdown(ban);
            yield return now + game.gmaManager.GetVoteCloseCountdown(ban);
            yield return now + game.gmaManager.GetVoteTickCountdown(ban);
        }
        foreach (var mode in Enum.GetValues<GameModes>()) yield return now + game.raceQueueManager.GetTimeTo(mode);
        yield return now + game.raceQueueManager.GetTimeToOpenRace();
    }
}
