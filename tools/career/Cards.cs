using Career;
using static CareerTool.PriceAndPrizeFormulas;

namespace CareerTool;

/// <summary>Generates the cards of drivers, strategies and engines.</summary>
public static class Cards
{
    /// <summary>The four drivers that a new player has, with their ratings.</summary>
    private static readonly (int Number, int Rating)[] StarterDrivers = [(18, 48), (40, 46), (25, 45), (41, 51)];

    private static readonly int[] OffsetsFromUsualDriverRating =
            [-3, -1, 0, 1, 2, 4],
        EndGameDriverRatings = [88, 89, 90, 91, 91, 92, 93, 94];

    /// <summary>
    /// How many points each of a driver's six skills is above or below his rating. The list is rotated by
    /// one position from driver to driver, so that they aren't all strongest in the same skill.
    /// </summary>
    private static readonly int[] Profile = [6, 3, 0, -1, -3, -5];

    public static BalanceDataAsset Build(string driversCsvFolder, TranslationSheetBuilder texts) => new()
    {
        Drivers = Drivers(driversCsvFolder), Strategies = Strategies(), Engines = Engines(texts),
    };

    private static List<DriverBalanceData> Drivers(string driversCsvFolder)
    {
        var people = ReadPeople(Path.Combine(driversCsvFolder, "drivers.csv"));
        var drivers = new List<DriverBalanceData>();
        foreach (var (number, rating) in StarterDrivers) Add(number, rating, StarterItemUnlockRequirement);

        var next = 1;
        for (var step = 0; step < ChampionshipsBeforeEndGame - 1; step++)
            foreach (var offset in OffsetsFromUsualDriverRating)
                Add(Free(), GetTypicalDriverRatingInChampionship(step + 1) + offset,
                    GetSeriesAndClassOfChampionship(step));
        foreach (var rating in EndGameDriverRatings)
            Add(Free(), rating, GetSeriesAndClassOfChampionship(ChampionshipsBeforeEndGame - 1));

        return drivers;

        int Free()
        {
            while (StarterDrivers.Any(starter => starter.Number == next)) next++;
            return next++;
        }

        void Add(int number, int rating, (int Series, int Class) place)
        {
            var index = drivers.Count;
            var person = people[index];
            var id =
                $"D{ItemTypeAndRarityCodes.GetRarityLetter(DriverBalanceData.GetRarityForOverallRating(rating))}{number}";
            drivers.Add(new()
            {
                ID = id,
                Img = $"Driver_{number}",
                UnlockSeries = place.Series,
                UnlockClass = place.Class,
                FirstName = person[0],
                LastName = person[1],
                ThreeLetterName = person[1].Replace(" ", "")[..3].ToUpperInvariant(),
                mNationality = Countries.Number(person[2]),
                Gender = person[3] == "M" ? 0 : 1,
                TraitIds = TraitGenerator.GetPermanentTraits(index, place.Series),
                SigningCost = GetBaseSigningCost(rating),
                Version = 1,
                Stats = [.. Profile.Select((_, stat) => rating + Profile[(stat + index) % Profile.Length])],
                Series = place.Series,
                AvailableScout = true,
                InventoryDriver = true,
                Portrait = Portrait(person[1], person[2], person[3] != "M"),
            });
        }
    }

    /// <summary>The first name, last name, country and gender of each driver, in the order of the cards.</summary>
    private static List<List<string>> ReadPeople(string path)
    {
        var people = new List<List<string>>();
        AuthoredFile.ReadTable(Path.GetFileName(path), AuthoredFile.ReadText(path),
            ["First", "Last", "Country", "Gender"], row =>
            {
                if (people.Exists(person => person[0] == row[0] && person[1] == row[1]))
                    throw new InvalidDataException($"{row[0]} {row[1]} is already the name of another driver.");
                if (row[1].Replace(" ", "").Length < 3)
                    throw new InvalidDataException($"The last name {row[1]} must have at least three letters.");
                Countries.Number(row[2]);
                AuthoredFile.FindName(row[3], "M", "F");
                people.Add(row);
            });
        var driverCount = StarterDrivers.Length + (ChampionshipsBeforeEndGame - 1) * OffsetsFromUsualDriverRating.Length
            + EndGameDriverRatings.Length;
        if (people.Count != driverCount)
            throw new InvalidDataException(
                $"{Path.GetFileName(path)} must have {driverCount} drivers, not {people.Count}.");
        return people;
    }

    /// <summary>The numbers of the hairstyles for men. All of them are short.</summary>
    private static readonly int[] Short = [11, 12, 13, 14, 15, 16];

    private const int BlackHair = 1, DarkBrownHair = 2, BrownHair = 3, FairHair = 4, Red = 5;

    /// <summary>
    /// The numbers that describe a driver's portrait, in this order: sex, head, hair, beard, glasses, hair
    /// colour, suit, team, age. They are random, but always the same for the same name.
    /// </summary>
    private static byte[] Portrait(string name, string country, bool isFemale)
    {
        var random = new Dice("portrait", name);
        var (heads, hair) = GetCommonHeadsAndHair(country);
        var head = random.Pick(heads);
        var colour = random.Pick(hair);
        if (head != 1) colour = Math.Min(colour, DarkBrownHair); // only people with fair skin have fair or red hair
        var beard = isFemale || random.Chance(60) ? 21 : 22 + random.Next(8);
        return
        [
            (byte)(isFemale ? 1 : 0), (byte)head, (byte)(isFemale ? 10 + random.Next(11) : random.Pick(Short)),
            (byte)beard, (byte)(random.Chance(8) ? 31 + random.Next(6) : 30),
            (byte)colour, (byte)random.Next(2), (byte)(1 + random.Next(9)),
            (byte)(!isFemale && random.Chance(15) ? 1 : 0)
        ];
    }

    /// <summary>The head shapes and hair colours that are common in a country.</summary>
    private static (int[] Heads, int[] Hair) GetCommonHeadsAndHair(string country) => country switch
    {
        "Japan" or "China" or "SouthKorea" or "HongKong" or "Kazakhstan" => ([7], [BlackHair]),
        "Singapore" or "Thailand" => ([7, 8], [BlackHair]),
        "Nigeria" or "Kenya" or "Ghana" => ([5, 6, 6], [BlackHair]),
        "India" or "Pakistan" => ([47, 48, 48, 49], [BlackHair]),
        "Morocco" or "Algeria" or "Qatar" or "Bahrain" or "UnitedArabEmirates" => ([2, 47, 48], [BlackHair]),
        "Turkey" or "Azerbaijan" => ([1, 2, 47], [BlackHair, DarkBrownHair]),
        "Mexico" or "Colombia" or "Peru" or "Venezuela" => ([2], [BlackHair, DarkBrownHair]),
        "Brazil" => ([1, 2, 3, 5], [BlackHair, DarkBrownHair]),
        "Italy" or "Spain" or "Portugal" or "Greece" or "Argentina" or "Chile" or "Uruguay" or "Bulgaria" or "Romania"
            or "Serbia" or "Croatia" => ([1, 1, 2], [BlackHair, DarkBrownHair, DarkBrownHair, BrownHair]),
        "Sweden" or "Norway" or "Denmark" or "Finland" or "Iceland" or "Estonia" or "Lithuania" => ([1],
            [BrownHair, FairHair, FairHair, Red]),
        "SouthAfrica" => ([1, 5], [BlackHair, DarkBrownHair]),
        "UK" or "UnitedStates" or "France" or "Canada" => ([1, 1, 1, 4, 5],
            [BlackHair, DarkBrownHair, BrownHair, BrownHair, FairHair]),
        _ => ([1, 1, 4], [DarkBrownHair, BrownHair, FairHair]),
    };

    private static List<StrategyBalanceData> Strategies()
    {
        // Every player has the first two strategies from the start. Three more are unlocked with step 1
        // of the career ladder, two with each later step, and all others with the last step.
        var cards = new List<StrategyBalanceData>();
        var order = new List<(int Family, int Strength)>();
        for (var rarityIndex = 0; rarityIndex < 3; rarityIndex++)
            order.AddRange(TraitGenerator.StrategyNumbersInUnlockOrder.Select(family => (family, rarityIndex)));

        for (var i = 0; i < order.Count; i++)
        {
            var (family, rarityIndex) = order[i];
            var place = i < 2 ? StarterItemUnlockRequirement
                : i < 5 ? GetSeriesAndClassOfChampionship(1)
                : GetSeriesAndClassOfChampionship(Math.Min(2 + (i - 5) / 2, ChampionshipsBeforeEndGame - 1));
            cards.Add(new()
            {
                ID = $"M{"CRL"[rarityIndex]}{family}",
                Img = $"Strategy_{family}",
                UnlockSeries = place.Series,
                UnlockClass = place.Class,
                TraitID = TraitIds.GetTraitIDFromDesignString(TraitGenerator.GetStrategyTraitId(family, rarityIndex)),
            });
        }
        return cards;
    }

    /// <summary>
    /// The price of an engine upgrade in each of the nine materials.
    /// The amount is the same for all materials of one rarity.
    /// </summary>
    public static int[] GetEngineUpgradeMaterialAmounts(int level, int family)
    {
        var commonMaterialAmount = 4 + 2 * level + 2 * family;
        var rareMaterialAmount = 1 + level + 2 * family;
        var legendaryMaterialAmount = family == 0 ? 0 : Math.Max(0, 2 * family - 2 + level);
        return
        [
            commonMaterialAmount, commonMaterialAmount, commonMaterialAmount,
            rareMaterialAmount, rareMaterialAmount, rareMaterialAmount,
            legendaryMaterialAmount, legendaryMaterialAmount, legendaryMaterialAmount
        ];
    }

    private static List<EngineBalanceData> Engines(TranslationSheetBuilder texts)
    {
        return
        [
            Engine(0, "Tindrel", "UK", 0, 0, 190, 1, false, [6, 9, 1], ["ES1", "ER2"]),
            Engine(1, "Okarro S", "Japan", 3, 0, 196, 2, false, [6, 4, 1], ["ES1", "ER1", "ES3"]),
            Engine(2, "Okarro L", "Japan", 3, 0, 193, 2, true, [7, 9, 12], ["ES2", "ER2"]),
            Engine(3, "Velmar R", "Italy", 4, 1, 206, 2, false, [8, 4, 1], ["ES11", "ER11", "ER13"]),
            Engine(4, "Velmar E", "Italy", 4, 1, 203, 2, true, [10, 9, 12], ["ES12", "ER12", "ER14"]),
            Engine(5, "Strathe X", "Germany", 5, 2, 217, 4, false, [8, 4, 0], ["ES21", "ER26", "ER23"]),
            Engine(6, "Strathe M", "Germany", 5, 2, 213, 4, true, [7, 11, 1], ["ES22", "ER22", "ER24"]),
            // This card stands for the engine that the player develops himself, and gets its values from that engine.
            new()
            {
                ID = "EL7", Img = "Engine_7", UnlockSeries = EndGameSeriesId, UnlockClass = 9,
                Name = texts.Name("Own Make"), Logo = 7, Sprite = 7, NC = Countries.Number("UK"), IsCustom = true
            },
        ];

        EngineBalanceData Engine(int id, string name, string country, int series, int family,
            int baseTopSpeed, int speedPerLevel, bool isDurable, int[] alternativeModes, string[] traits)
        {
            var full = Costs(level => GetEngineUpgradeMaterialAmounts(level, family));
            var halfCosts = Costs(level =>
                [.. GetEngineUpgradeMaterialAmounts(level, family).Select(amount => (amount + 1) / 2)]);
            return new()
            {
                ID = $"EC{id}", Img = $"Engine_{id}", UnlockSeries = series, UnlockClass = 9, Name = texts.Name(name),
                Logo = id, Sprite = id, NC = Countries.Number(country),
                TopSpeedBase = baseTopSpeed, TopSpeedPerLevel = speedPerLevel, MaxTSLevel = 5, TSCost = full,
                // The trait ES3 is a weak spot that costs an engine 5 points of
                // reliability until the player repairs it. Such an engine gets 5 extra
                // points here, so that it is more reliable than others after the repair.
                ReliabilityBase = 66 + 2 * series + (isDurable ? 8 : 0) + (traits.Contains("ES3") ? 5 : 0),
                ReliabilityPerLevel = 3, MaxRelLevel = 5, RelCost = halfCosts,
                FuelEfficiencyBase = 50 + 3 * series + (isDurable ? 8 : 0), FuelEfficiencyPerLevel = 3,
                MaxFuelEfficiencyLevel = 5, FECost = halfCosts,
                Traits = [.. traits.Select(TraitIds.GetTraitIDFromDesignString)],
                // Every engine has the modes Medium, Low and High. Players can unlock three more: one for
                // racing, one for saving fuel and one for attacking. These differ from engine to engine.
                EngineModes =
                [
                    new() { Ids = [2, alternativeModes[0]] }, new() { Ids = [3, alternativeModes[1]] },
                    new() { Ids = [5, alternativeModes[2]] }
                ],
                EMCost =
                [
                    .. Enumerable.Repeat(
                        new EngineBalanceData.DevItemCost { DI = GetEngineUpgradeMaterialAmounts(2, family) }, 3)
                ],
            };
        }

        static List<EngineBalanceData.DevItemCost> Costs(Func<int, int[]> cost) =>
            [.. Enumerable.Range(0, 5).Select(level => new EngineBalanceData.DevItemCost { DI = cost(level) })];
    }
}
