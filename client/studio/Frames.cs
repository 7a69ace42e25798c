/*
 * Fills nine page layouts with fixed texts, figures and pictures, so that a layout can be seen
 * without a game behind it. Open builds a root node with its own canvas, gives the element its
 * page number and lays it out; Layout then puts in a sky and passes one of the static methods
 * below to the matching layout method of Ui. That method receives a page object and fills its
 * areas through nested callbacks. The page number is the only state of an instance. The pages
 * share the team's look and the drivers that Driver makes, while related texts, bars and totals
 * are written separately and have to be kept in step by hand.
 */
using SkiaSharp;

/// <summary>Each page frame with something on it, as <c>--shot hub</c>, <c>--shot subject</c> and so on: a start for new screens.</summary>
public sealed class Frames : UIElement
{
    /// <summary>
    /// The position of a name is the page number that Open takes and both switches in Layout use:
    /// "hub" is 0 and "offer" is 8. Whoever inserts or moves a name has to renumber the cases there
    /// too, or a name leads to another page.
    /// </summary>
    public static readonly string[] Names = ["hub", "subject", "cars", "shop", "result", "loading", "race", "reward", "offer"];

    /// <summary>
    /// Has to be set before LayOut is called, because Layout chooses the sky and the page by it.
    /// Open does so in the initialiser.
    /// </summary>
    private int _page;

    /// <summary>
    /// The number isn't checked: what is not from 0 to 7 ends in the default case of Layout and
    /// shows the offer, so -1 for an unknown name would do so as well.
    /// </summary>
    public static void Open(int page)
    {
        // The root starts inactive and is switched on only in the last step, when the canvas and
        // the whole page are in place, so that no half-built page is active.
        var root = new Node("Frames", null, active: false);
        root.Add<Canvas>().SortingOrder = 100;
        root.Add(new Frames { _page = page }).LayOut(new Ui(root));
        root.SetActive(true);
    }

    protected override void Layout(Ui ui)
    {
        // The sky fills the whole area, so it goes in before the page that stands on it.
        ui.Put<SkyLook>("Sky", out var sky).Fill();
        // Hub (0) and result (4) share the bright evening, subject (1) and loading (5) the one for
        // a person, and the shop (3) has its own. Cars, race, reward and offer take the usual one,
        // as would a new page without an entry here.
        sky.Evening = _page switch { 0 or 4 => SkyArt.Evening.Bright, 1 or 5 => SkyArt.Evening.Person, 3 => SkyArt.Evening.Shop, _ => SkyArt.Evening.Usual };
        switch (_page)
        {
            case 0: ui.Hub(Hub); break;
            case 1: ui.OneSubject(Subject); break;
            case 2: ui.TwoCars(Cars); break;
            case 3: ui.Shop(Shop); break;
            case 4: ui.SteppedResult(Result); break;
            case 5: ui.Loading(Loading); break;
            case 6: ui.RaceOverlay(Race); break;
            case 7: ui.RewardCard(Reward); break;
            // Page 8 has no case of its own. A tenth page therefore needs a case above this line,
            // or it would show the offer.
            default: ui.Offer(Offer); break;
        }
    }

    /// <summary>
    /// Dresses a driver from the samples in the colours of Team. The index goes straight into
    /// Samples.Drivers, so it has to exist there. The pages use 7 and 8 for the team's two drivers
    /// and 0 for the newly signed one; a page that shows the same driver twice has to pass the same
    /// index and level both times.
    /// </summary>
    private static DriverFace Driver(int index, int level)
    {
        var driver = DriverFace.Of(Samples.Drivers[index], level);
        // The inner "with" copies the portrait with three new colours, the outer one copies the
        // face with that portrait. What DriverFace.Of returned stays unchanged, whoever else may
        // hold it.
        return driver with { Portrait = driver.Portrait with { Primary = Team.Primary, Secondary = Team.Secondary, Tertiary = Team.Tertiary } };
    }

    /// <summary>
    /// Gives logos and portraits their look on all pages that show the team. The name is written
    /// out again as a text on the hub, result and race pages, so another team here also needs those
    /// texts changed. Static fields are initialised from top to bottom: a new one that calls Driver
    /// has to stand below this one.
    /// </summary>
    private static readonly LogoLook Team = TeamLooks.Of("Corvane");

    private static void Hub(HubPage page)
    {
        page.Ui.Put<CarPicture>("Car", out _).Foot(140, 220, 660, 200);
        page.Head(head =>
        {
            head.Put<LogoSign>("Logo", out var logo).Size(56, 56);
            logo.Look = Team;
            head.Column(names =>
            {
                names.Title("Corvane");
                names.Row(place =>
                {
                    // The label is created without a text, because Say then fills it from
                    // Texts.Tier and the number 3.
                    place.Words(out var tier);
                    tier.Say(Texts.Tier, 3);
                    place.Put<ClassBadge>("Class", out var badge).Size(28, 18);
                    badge.Class = 2;
                    place.Bar(out var bar).Wide(96);
                    // Belongs to the text "312 / 500" below: 312 / 500 = 0.624. Nothing links the
                    // two, so change them together.
                    bar.Value = .62f;
                    place.Text(out _, "312 / 500", Cut.NameS, Ink.Soft);
                });
            }, 0);
        });
        page.Shortcuts(row =>
        {
            row.Button(out _, "Day 4 reward", "gift");
            row.Button(out _, "Season pass 14", "star");
            row.Button(out _, Texts.RulesVote, "news");
        });
        page.Entry(entry =>
        {
            entry.Row(place =>
            {
                place.Flag(out var flag, 24);
                flag.SetNationality("Portugal");
                place.Words("Next race, 25 laps");
            }).Along(23, 15, 24, 24);
            entry.Title("Porto Vale").Along(40, 42, 24, 24);
            entry.Put<CircuitSign>("Circuit", out var circuit).Fill(80, 88, 80, 140).Drops();
            (circuit.Outline, circuit.Next) = (OutlineArt.Named("porto"), true);
            entry.Small(Texts.StartsIn).Foot(24, 127, 140, 18);
            entry.Clock(out _, "04:12").Foot(24, 88, 140, 40);
            entry.Small(out var first, Texts.FirstPlace).FootRight(24, 127, 140, 18);
            first.Horizontal = Align.End;
            entry.Value($"{UIConstants.CASH_ICON} +680,000").FootRight(24, 97, 180, 22);
            entry.Main(out _, Texts.Race).AlongFoot(56, 16, 16, 7);
        });
        page.Entries(rows =>
        {
            rows.Add<InfoRow>(out var tournament).Tall(72);
            // The action does nothing but is passed all the same, so that the row is set up as one
            // that opens something. The traits on the subject page pass none.
            tournament.Setup("tournament", Theme.Hex("B48CFF"), Texts.Tournament, "Day 2 of 5, 9th so far", opens: () => { });
            tournament.ShowClock("01:46:08");
            rows.Line();
            rows.Add<InfoRow>(out var events).Tall(72);
            events.Setup("flag", Theme.Hex("6CB6FF"), Texts.AllEvents, "2 open, new: Night sprint", opens: () => { });
            rows.Line();
            rows.Add<InfoRow>(out var friends).Tall(72);
            friends.Setup("friends", Theme.Hex("8FD66B"), Texts.RaceWithFriends, "5 friends online", opens: () => { });
        });
        page.Tiles(tiles =>
        {
            // This tile and the one for the car get no icon and no colour. Their picture area is
            // filled by hand instead, through a Ui made for that node.
            tiles.Add<Tile>(out var drivers).Wide(244).Grow(1.7f);
            drivers.Setup("", default, Texts.Drivers, "Contracts: 6 and 2 races");
            var picture = new Ui(drivers.picture);
            for (var i = 0; i < 2; i++)
            {
                // The portraits start at 5 and 105 but are 146 wide, so the second overlaps the
                // first by 46.
                picture.Put<Portrait>("Driver", out var portrait).Foot(5 + i * 100, 14, 146, 146);
                (portrait.Look, portrait.Crop) = (Driver(7 + i, 5).Portrait, Crop.Bust);
            }
            tiles.Add<Tile>(out var car).Grow();
            car.Setup("", default, Texts.Car, "1 part ready", 1);
            new Ui(car.picture).Put<CarPicture>("Car", out _).Fill(8, 14, 8, 58);
            Entry("building", "8A9CF0", Texts.Factory, "Ready in 3h 20m", 0);
            Entry("search", "D9B98A", Texts.Scouting, "12 open to talks", 0);
            Entry("contract", "8FD66B", Texts.Sponsors, Texts.CollectNow, 2);

            // Adds a tile that shows an icon instead of a picture. The tiles are added in the
            // order of the calls above, after those for the drivers and the car.
            void Entry(string icon, string colour, string name, string text, int count)
            {
                tiles.Add<Tile>(out var tile).Grow();
                tile.Setup(icon, Theme.Hex(colour), name, text, count);
            }
        });
    }

    private static void Subject(SubjectPage page)
    {
        page.Ui.Title(Texts.Driver).At(88, 20, 400, 40);
        page.Subject(subject =>
        {
            subject.Add<PersonOnStage>(out var person).Fill();
            // The same driver and level as in the skills below, so that the person and the figures
            // belong together. Change both calls at once.
            person.Setup(Driver(7, 6), 2400, 2400);
        });
        page.Stats(stats =>
        {
            stats.Row(head =>
            {
                head.Heading(Texts.Skills).Grow();
                head.Plate(out _, Texts.Car1, Theme.Ink4);
            }).Tall(30);
            // One change for each of the six skills, in the order of the bars: the first gains 3,
            // the fourth gains 5, the fifth loses 2 and the others stay. The loop runs to a fixed
            // 6, so a shorter array would make it throw.
            int[] change = [3, 0, 0, 5, -2, 0];
            for (var i = 0; i < 6; i++)
            {
                // Draws a line before all bars but the first, which makes five lines between six
                // bars and none at the edges.
                if (i > 0) stats.Line();
                stats.Add<UIEditDeckDriverStatBar>(out var bar).Grow();
                // Set before SetupDriverStat, so that it already applies when the bar gets its
                // value.
                bar.instantSet = true;
                // The loop counter serves as index into Stats and, by the cast, as the skill that
                // the bar names. This only fits while Stats has the order of the enum.
                bar.SetupDriverStat(Driver(7, 6).Stats[i], (Career.DriverBalanceData.DriverStats)i);
                bar.ShowChange(change[i]);
            }
        });
        page.Upper(contract =>
        {
            contract.Row(head =>
            {
                head.Heading(Texts.Contract).Grow();
                head.Words("<color=#F6EFE3><b>6</b></color> of 8 races left");
            }).Tall(26);
            contract.Space(14);
            contract.Segments(out var races, 8);
            // Has to agree with "6 of 8 races left" above: six of the eight segments are filled.
            races.Filled = 6;
            contract.Space(8);
            contract.Fact(out var pay, Texts.PayEachRace).Grow();
            pay.Text = $"{UIConstants.CASH_ICON} 52,000";
            contract.Line();
            contract.Fact(out var staff, Texts.StaffSupport).Grow();
            staff.Text = $"{UIConstants.STAFF_ICON} 3";
            contract.Line();
            contract.Fact(out var promise, Texts.PromisedBestCar).Grow();
            promise.Say(Texts.Kept);
            promise.Color = Theme.Good;
        });
        page.Lower(traits =>
        {
            traits.Heading(Texts.Traits);
            traits.Space(4);
            traits.Add<InfoRow>(out var late).Grow();
            late.Setup("attack", Theme.Hex("FF8F6B"), "Late braker", "3 overtaking, wears tyres 2% faster");
            traits.Line();
            traits.Add<InfoRow>(out var form).Grow();
            // This trait and the next one also pass a remaining time, the one above doesn't, so
            // the list shows rows of both kinds.
            form.Setup("star", Theme.Good, "In form", "5 race pace", "4h 20m");
            traits.Line();
            traits.Add<InfoRow>(out var sleep).Grow();
            sleep.Setup("warning", Theme.Bad, "Short of sleep", "2 less in qualifying", "1h 05m");
        });
        page.Second(out _, Texts.NewTerms);
        page.Main(out _, Texts.LevelUp, "upgrade");
    }

    private static void Cars(TwoCarsPage page)
    {
        page.Ui.Title(Texts.StartingTyres).At(24, 24, 400, 40);
        page.First(panel => Car(panel, 0));
        page.Second(panel => Car(panel, 1));
        // The driver's name is part of the text here, whereas Car takes it from the sample driver.
        // Another index there needs another title here.
        page.StripTitle(out _, "Halloran starts on");
        page.Strip(strip =>
        {
            (int Compound, string Name, string Text, int Speed)[] tyres =
                [(1, "Super soft", "6 to 8 laps", 5), (2, "Soft", "9 to 11 laps", 4), (3, "Medium", "14 to 17 laps", 3), (5, "Intermediate", "Damp track", 2), (6, "Wet", "Heavy rain", 1)];
            // The cards are told apart by the compound, not by their position; the numbers skip 4.
            // Compound 2 is the chosen one, which agrees with the tyre that Car shows for car 0.
            foreach (var tyre in tyres)
            {
                strip.Add<TyreCard>(out var card);
                card.Setup(tyre.Compound, tyre.Name, tyre.Text, tyre.Speed, tyre.Compound == 2);
                // The choice is given twice, to the card in Setup and to its toggle here, so that
                // the two don't contradict each other.
                if (tyre.Compound == 2) card.toggle.SetQuietly(true);
            }
        });
        page.Main(out _, Texts.ToQualifying);

        // Fills the panel of one car, where car is 0 or 1. The texts choose between car 0 and
        // anything else, while the driver, the compound and the speed are calculated from the
        // number, so a third car would need new texts.
        static void Car(Ui panel, int car)
        {
            // Car 0 gets driver 7 at level 6 on compound 2, car 1 gets driver 8 at level 5 on
            // compound 3.
            var (driver, compound) = (Driver(7 + car, 6 - car), 2 + car);
            panel.Put<TyreSign>("Wheel", out var wheel).AlongLeft(264, 20, 20, 20);
            (wheel.Wheel, wheel.Compound) = (true, compound);
            panel.Column(column =>
            {
                column.Row(head =>
                {
                    head.Put<HeadPicture>("Head", out var face).Size(52, 52);
                    (face.Look, face.Team) = (driver.Portrait, Team.Primary);
                    head.Column(names =>
                    {
                        names.Heading(driver.Last);
                        names.Small(car == 0 ? "Strategy: Early undercut" : "Strategy: Long first stint");
                    }, -2).Grow();
                    head.Plate(out _, $"0{car + 1}", Theme.Ink4);
                }, 16).Tall(52);
                // The name has to fit the compound calculated above: 2 is "Soft" and 3 is
                // "Medium", as on the cards of the strip. The colour follows the compound by
                // itself.
                column.Text(out var name, car == 0 ? "Soft" : "Medium", Cut.Title);
                name.Color = Theme.Tyres[compound];
                column.Row(facts =>
                {
                    Fact(facts, Texts.Lasts, car == 0 ? "9 to 11 laps" : "14 to 17 laps");
                    Fact(facts, Texts.QualifyingPower, car == 0 ? "124" : "117");
                }).Tall(46);
                column.Row(fast =>
                {
                    fast.Small(Texts.Speed).Grow();
                    // Gives "4 of 7" for car 0 and "3 of 7" for car 1. The segments below repeat
                    // the calculation, and the strip has the same speeds for compounds 2 and 3.
                    fast.Small($"{4 - car} of 7");
                }).Tall(18);
                column.Segments(out var speed, 7);
                (speed.Filled, speed.Color) = (4 - car, Theme.Tyres[compound]);
                column.Space();
                column.Button(out _, Texts.ChangeTyres, "swap").Tall(48);
            }, 14).Fill(312, 20, 20, 20);
        }

        // Stacks the name above its value. Both facts of a row grow, so they share its width.
        static void Fact(Ui row, string name, string value) => row.Column(fact =>
        {
            fact.Small(name);
            fact.Heading(value);
        }, 0).Grow();
    }

    private static void Shop(ShopPage page)
    {
        page.Ui.Title(Texts.Store).At(88, 20, 400, 40);
        page.Tab(out _, Texts.Offers);
        page.Tab(out _, Texts.Cars);
        page.Tab(out _, Texts.Development);
        page.Tab(out _, Texts.Money);
        page.Lead(lead =>
        {
            lead.Put<FieldLook>("Sky", out var sky).Fill(0, 0, 0, 280);
            (sky.Kind, sky.Head) = (Field.Dusk, true);
            lead.Title("Night tide kit").Along(40, 20, 24, 24);
            lead.Words("A livery you cannot get in the garage", Ink.Bone).Along(23, 60, 24, 24);
            lead.Row(time =>
            {
                time.Icon("clock", 18);
                time.Text(out _, "11:42:08", Cut.LiveM);
            }).At(24, 96, 200, 22);
            lead.Put<CarPicture>("Car", out var car).Along(130, 170, 30, 16);
            car.Livery = Samples.Liveries[1];
            lead.Grid(things =>
            {
                foreach (var (icon, colour, text) in new[] { ("paint", "7FE0D2", "Night tide livery"), ("cash", "8FD66B", "900,000"), ("carbon", "B9C6FF", "12 carbon fibre"), ("star", "FFC65E", "3,000 driver xp") })
                    things.Row(row =>
                    {
                        row.Icon(out var sign, icon, 24);
                        sign.Color = Theme.Hex(colour);
                        row.Name(text).Grow();
                    }, 16);
            }, 226, 30, 2, 8).AlongFoot(70, 120, 24, 24);
            lead.Words("One per team. The price drops by 20 tomorrow.").AlongFoot(23, 88, 24, 24);
            // Part fetches the label called "Price" inside the button, and the declared type Label
            // tells it what to look for. The price is set on that label because it contains an
            // icon besides the number.
            lead.Pay(out _, "Buy kit", main: true).AlongFoot(56, 16, 16, 6).Part(out Label price, "Price");
            price.Text = $"{UIConstants.TOKEN_ICON} 180";
            price.TintSprites = true;
        });
        page.Cards(out _, cards =>
        {
            Card("Free tokens", "Watch a 15-second clip", "Get 10", "token", "FF8F6B", 1, false);
            Card("500,000", "Pays for 11 races", "40", "cash", "83D457", 1, false);
            // Four times the money of the card above for 140 instead of 4 × 40 = 160, which is
            // 12.5 % less. The note and the number of races (4 × 11 = 44) are plain texts, so they
            // have to follow when an amount or a price changes.
            Card("2,000,000", "Pays for 44 races", "140", "cash", "83D457", 3, false, "12% less");
            Card("Parts crate", "9 rare materials", "65", "chip", "5B7FE8", 1, true);
            Card("Coaching week", "3,000 xp for one driver", "55", "helmet", "D08A4A", 1, true);
            Card("Night shift", "5 instant research steps", "80", "research", "9A6BF0", 1, true);

            // Adds one card, in the order of the calls above. Without a value for less, null goes
            // on to Setup, as for all cards but one.
            void Card(string name, string text, string cost, string icon, string colour, int amount, bool crate, string? less = null)
            {
                cards.Add<ShopCard>(out var card);
                (card.picture.Icon, card.picture.Colour, card.picture.Amount, card.picture.Crate) = (icon, Theme.Hex(colour), amount, crate);
                // A cost that starts with G, such as "Get 10", is a text and stays as it is;
                // others are numbers and get the token icon in front, so "40" becomes the icon and
                // 40. Any other wording would get the icon too, and an empty cost would throw.
                card.Setup(name, text, cost[0] == 'G' ? cost : $"{UIConstants.TOKEN_ICON} {cost}", less);
            }
        });
    }

    private static void Result(ResultPage page)
    {
        page.Numeral(out var numeral);
        numeral.Text = "2nd";
        page.Head(head =>
        {
            head.Flag(out var flag, 26);
            flag.SetNationality("Portugal");
            head.Words("Porto Vale", Ink.Bone);
            head.Words("25 laps");
        });
        page.Team(Team, "Corvane", "Team result, 18 points");
        page.Drivers(drivers =>
        {
            for (var i = 0; i < 2; i++)
            {
                drivers.Add<DriverResultRow>(out var row);
                // The figures step down or up with i: the first row gets level 6, 4, 240 and .72,
                // the second level 5, 7, 180 and .44. The last value, .11, is the same in both.
                row.Setup(Driver(7 + i, 6 - i), Team.Primary, 4 + i * 3, 240 - i * 60, .72f - i * .28f, .11f);
            }
        });
        page.Ledger(ledger =>
        {
            ledger.Row(total =>
            {
                total.Heading(Texts.PrizeMoney).Grow();
                total.Icon("cash", 40, Ink.Good);
                // The sum of the three entries below: 320,000 + 120,000 + 18,000 = 458,000. It
                // isn't calculated, so a changed entry needs a new total.
                total.Clock(out _, "+458,000");
            }, 16).Tall(56);
            foreach (var (what, how, money) in new[] { ("Finished", "2nd as a team", "320,000"), (Texts.SponsorTarget, "4th or above", "+120,000"), ("Driver traits", "Crowd favourite", "+18,000") })
            {
                // Stands before the first entry too, because the total is above it.
                ledger.Line();
                ledger.Row(line =>
                {
                    line.Words(what);
                    line.Name(how).Grow();
                    line.Value(money);
                }).Grow();
            }
        });
        page.Progress(progress =>
        {
            progress.Heading("Harbour Trophy").At(24, 24, 300, 26);
            progress.Put<ClassBadge>("Now", out var now).At(24, 86, 74, 52);
            // The next class has the lower number: the team is in 2 and moves towards 1.
            progress.Put<ClassBadge>("Next", out var next).Right(24, 86, 74, 52);
            (now.Class, next.Class) = (2, 1);
            // The value of .66 set below is the 330 of 500 points in the text, and the change of
            // .04 amounts to 20 of these points.
            progress.Bar(out var bar).Along(16, 104, 112, 112);
            (bar.Value, bar.Change, bar.JustGained) = (.66f, .04f, true);
            progress.Words("<color=#F6EFE3><b>330</b></color> of 500 points").At(24, 166, 300, 23);
        });
        page.Main(out _, Texts.Continue);
    }

    private static void Loading(LoadingPage page)
    {
        page.Place(place =>
        {
            place.Title("Porto Vale").At(0, 0, 400, 40);
            place.Words("25 laps, dry, rain from lap 22").At(0, 42, 400, 23);
            place.Put<CircuitSign>("Circuit", out var circuit).Fill(80, 90, 80, 30);
            (circuit.Outline, circuit.Next) = (OutlineArt.Named("porto"), true);
        });
        page.Tip(tip =>
        {
            tip.Heading("Save tyres early");
            tip.Body(Texts.TyresTip);
        });
        // The layout creates the text and the bar itself and hands both out to be filled. Nothing
        // here moves the bar on, so it stays at .62.
        page.Progress(out var step, out var bar);
        step.Say(Texts.Loading1);
        bar.Value = .62f;
    }

    private static void Reward(DialogFrame dialog)
    {
        dialog.Title(Texts.NewDriverSigned, centred: true);
        // The row is as tall as the card in it, 312, and centres it. A card of another size needs
        // the height of the row changed as well.
        dialog.Content.Row(row =>
        {
            row.Add<DriverCard>(out var card).Size(224, 312);
            card.Setup(Driver(0, 9));
        }, along: Align.Centre).Tall(312);
        dialog.Content.Text(out _, "Yara Sabandi", Cut.NameL, align: Align.Centre);
        dialog.Content.Text(out _, "Ready for the next 8 races", Cut.Text, Ink.Soft, Align.Centre);
        dialog.Action(out _, "Put her in car 02");
    }

    private static void Offer(DialogFrame dialog)
    {
        dialog.Picture(picture => picture.Put<CarPicture>("Car", out _).Fill(80, 84, 8, 20));
        dialog.Title("Night tide kit");
        dialog.Close(out _);
        // Leaves the top of the content empty for the picture, which was added separately and
        // takes up no room among the rows.
        dialog.Content.Space(130);
        dialog.Rows(rows =>
        {
            foreach (var (icon, colour, text, note) in new[] { ("paint", "7FE0D2", "Night tide livery", Texts.New), ("cash", "8FD66B", "900,000 money", ""), ("carbon", "B9C6FF", "12 carbon fibre", "You have 7") })
            {
                // The loop has no counter, so the first row is recognised by its icon. If another
                // row comes first, this condition has to name that one's icon, or a line appears
                // above the list.
                if (icon != "paint") rows.Line();
                rows.Row(row =>
                {
                    row.Icon(out var sign, icon, 24);
                    sign.Color = Theme.Hex(colour);
                    row.Name(text).Grow();
                    // The row for money has an empty note, for which a label is added all the
                    // same.
                    row.Words(note);
                }, 16).Tall(47);
            }
        });
        dialog.Pay(out _, "Buy kit").Part(out Label price, "Price");
        price.Text = $"{UIConstants.TOKEN_ICON} 180";
        price.TintSprites = true;
    }

    private static void Race(RacePage page)
    {
        page.Board(board =>
        {
            board.Row(team =>
            {
                team.Put<LogoSign>("Logo", out var logo).Size(34, 34);
                logo.Look = Team;
                team.Column(names =>
                {
                    names.Name("Corvane");
                    names.Small("18 of 43 pts");
                }, -2).Grow();
                team.Clock(out _, "2nd");
            }, 12).Along(60, 0, 12, 6);
            board.Column(rows =>
            {
                // The 20 rows grow equally to fill the column. Samples.Drivers needs at least 20
                // entries, since a row takes its name from there by position.
                for (var i = 0; i < 20; i++)
                {
                    // All passes of a for loop share one i, so the callback gets a copy of its
                    // own. It then shows the right place even if it runs after the loop has moved
                    // on.
                    var place = i;
                    rows.Row(row =>
                    {
                        row.Text(out _, $"{place + 1}", Cut.LiveS, align: Align.End).Wide(20);
                        row.Text(out _, Samples.Drivers[place].LastName, Cut.NameS).Grow();
                        // The gap is made up from the place: the second car is 1.7 behind, the
                        // last, at index 19, 32.3. The leader has a word instead of +0.0.
                        row.Text(out _, place == 0 ? Texts.Leader : $"+{place * 1.7f:0.0}", Cut.LiveS, Ink.Soft);
                        // The tyres vary with the place: the compounds 2, 3 and 4 take turns, and
                        // what is left drops by .12 per row from 1 to .28, then starts again at 1
                        // in the eighth row. So it can't reach zero, however many rows there are.
                        row.Put<TyreSign>("Tyre", out var tyre).Size(18, 18);
                        (tyre.OnlyRing, tyre.Compound, tyre.Left) = (true, 2 + place % 3, 1 - place % 7 * .12f);
                    }).Grow();
                }
            }, 0).Fill(8, 100, 4, 8);
        });
        page.Head(head =>
        {
            head.Words(Texts.Lap);
            head.Clock(out _, "18 <size=60%>/ 25</size>");
        });
        page.Buttons(buttons =>
        {
            buttons.IconButton(out _, "swap");
            buttons.IconButton(out _, "camera");
            buttons.IconButton(out _, "menu");
        });
        page.Control(control =>
        {
            control.Add<RaceControlBox>(out var box).Fill();
            box.Setup(Theme.Caution, "safetycar", Texts.VirtualSafetyCar, "Incident in turn 7. Pit stops cost less time now.", striped: true);
        });
        page.Radio(radio =>
        {
            // The face is a copy of a sample made by "with", so the sample itself gets no headset.
            radio.Put<HeadPicture>("Engineer", out var head).AlongLeft(60);
            (head.Look, head.Quality) = (Samples.Faces[10] with { Staff = true, Headset = true }, 2);
            radio.Body(out var words, "These tyres have three laps left. Box now and we keep fourth.", Ink.Bone).Fill(76, 7, 16, 6);
        });
        page.Consoles(consoles =>
        {
            for (var i = 0; i < 2; i++)
            {
                // A copy for the callback, for the same reason as in the rows of the board.
                var car = i;
                consoles.Box(console =>
                {
                    console.Put<HeadPicture>("Head", out var head).At(10, 10, 88, 96);
                    (head.Look, head.Team) = (Driver(7 + car, 5).Portrait, Team.Primary);
                    console.Heading(Driver(7 + car, 5).Last).At(108, 10, 160, 26);
                    // Car 0 has compound 2 with .22 left, which suits the engineer's call to box;
                    // car 1 has compound 3 with .72 left.
                    console.Put<TyreSign>("Tyre", out var tyre).At(108, 46, 48, 48);
                    (tyre.Compound, tyre.Left) = (2 + car, .22f + car * .5f);
                    console.Row(orders =>
                    {
                        orders.Order(out _, car == 0 ? Texts.EngineOvertake : Texts.EngineEco, "engine");
                        orders.Order(out _, car == 0 ? Texts.StyleAttack : Texts.StyleNeutral, car == 0 ? "attack" : "neutral");
                        // Only car 0, with its worn tyres, gets the pit order as the main button.
                        // The two consoles thus show different orders and both kinds of button
                        // side by side.
                        orders.Order(out _, "Pit", "pit", car == 0 ? ButtonKind.Main : ButtonKind.Normal);
                    }).Right(10, 10, 212, 96);
                }).On(Surface.Panel).Grow();
            }
        });
    }
}
