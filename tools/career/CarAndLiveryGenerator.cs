using Career;
using SpecialLivery = (int Id, int Car, string Name, string Design, string Colours);

namespace CareerTool;

/// <summary>
/// Creates the data of all cars and their liveries. All cars are equally
/// fast and only look different. Each class has its own shape.
/// </summary>
public static class CarAndLiveryGenerator
{
    private sealed record Car(
        int Id,
        string Name,
        string Class,
        string Bundle,
        int[] Liveries,
        int Points = 0,
        int Tokens = 0)
    {
        public bool IsElectric => Class.StartsWith("Electric", StringComparison.Ordinal);
    }

    /// <summary>
    /// All cars in the order of the garage. The last two values are a number of race points and a price in tokens. The
    /// price falls with each race point that the player has. Once he has the given number, the car costs nothing.
    /// </summary>
    private static readonly Car[] Cars =
    [
        new(0, "Tern GP-1", "GrandPrix", "liveriesdata", [41, 39, 14, 86, 42]),
        new(5, "Bulwark 16", "Stock", "stockliverydata", [149, 150, 154, 159, 167], 750, 40),
        new(3, "Ardent GT", "GT", "liveriesdata", [1, 2, 3, 4, 5], 1500, 60),
        new(2, "Vireo E1", "Electric1", "feliverydata", [126, 127, 128, 129, 130], 3000, 90),
        new(7, "Vireo E2", "Electric2", "feliverydata", [131, 132, 133, 134, 135], 4500, 90),
        new(4, "Noctule X", "Concept", "conliverydata", [6, 7, 8, 9, 10], 6000, 120),
        new(10, "Vireo E3", "Electric3", "feliverydata", [136, 137, 138, 139, 140], 7500, 120),
        new(11, "Vireo E4", "Electric4", "feliverydata", [141, 142, 143, 144, 145], 9000, 120),
        new(1, "Longstride LS", "Endurance", "liveriesdata", [17, 23, 49, 53, 89]),
        new(6, "Merrow 83", "Eighties", "retroliverydata", [20, 21, 22, 24, 25]),
        new(8, "Merrow 71", "Seventies", "retroliverydata", [60, 61, 62, 63, 64]),
        new(9, "Merrow 64", "Sixties", "retroliverydata", [65, 66, 67, 68, 69]),
    ];

    /// <summary>
    /// The designs of ordinary liveries with their names, colours and surfaces. Each car has five of them.
    /// </summary>
    private static readonly (string Design, string Name, string Colours, float Smooth, float SecondSmooth, float Metal)
        [] LiveryDesigns =
        [
            ("Sweep", "First Light", "#138A84 #F2EDE2 #FF7A33", 0.86f, 0.86f, 0),
            ("Split", "Harbour Mist", "#2F62EA #F4EFE6 #FFD33D", 0.6f, 0.9f, 0),
            ("Spear", "Ember", "#D0303A #16181F #F2B32A", 0.88f, 0.88f, 0.7f),
            ("Halo", "Orchid Row", "#8A5AC4 #E6DFF2 #38E0C8", 0.92f, 0.92f, 0.35f),
            ("Lattice", "Meadow Line", "#8FC63F #1D2A24 #F2EDE2", 0.36f, 0.9f, 0),
            ("Tide", "Low Water", "#0F4C75 #6FD0E0 #F2EDE2", 0.88f, 0.88f, 0.25f),
            ("Bolt", "Summer Storm", "#22252F #FFD33D #F2EDE2", 0.4f, 0.9f, 0),
            ("Shard", "Hard Frost", "#E9EEF2 #2B5FD9 #10182B", 0.9f, 0.9f, 0.5f),
            ("Heritage", "Old Road", "#14593A #F2EDE2 #E08A2B", 0.84f, 0.84f, 0),
            ("Flurry", "First Snow", "#B3261E #FFFFFF #16181F", 0.8f, 0.6f, 0),
        ];

    /// <summary>
    /// Chooses the designs of a car's five ordinary liveries, as indices in
    /// <see cref="LiveryDesigns"/>. The first car gets the first five designs. Every other car
    /// gets three of these and two of the rest, in a different mix from the cars next to it.
    /// </summary>
    private static int[] GetLiveryDesignIndices(Car car)
    {
        var carIndex = Array.IndexOf(Cars, car);
        var halfDesignCount = LiveryDesigns.Length / 2;
        return [.. Enumerable.Range(0, halfDesignCount).Select(ChooseDesign)];

        int ChooseDesign(int i)
        {
            if (carIndex == 0) return i;
            return i % 2 == 0
                ? (carIndex * 2 + i) % halfDesignCount
                : halfDesignCount + (carIndex + i) % halfDesignCount;
        }
    }

    /// <summary>Liveries that are sold only in bundles of three.</summary>
    public static readonly SpecialLivery[] BundleLiveries =
    [
        (170, 0, "Last Lap Red", "Spear", "#E23B2E #1B1B22 #FFD9A0"),
        (171, 0, "Photo Finish", "Shard", "#F4F1EA #15161C #E23B2E"),
        (172, 0, "Redline", "Flurry", "#7A1420 #F2A03D #F6EFE3"),
        (173, 0, "Gilded Hour", "Heritage", "#D9A441 #2A1F14 #FFF3D6"),
        (174, 0, "Laurel", "Sweep", "#0F5B45 #E8C66A #F4F1EA"),
        (175, 0, "Marble Hall", "Split", "#E9E6E0 #8C8F9C #C9A24B"),
        (176, 5, "Slipstream", "Tide", "#1F8FD6 #F2F6FA #FFC23D"),
        (177, 5, "Thin Air", "Flurry", "#BFE6F2 #2E4D7A #FF6B4A"),
        (178, 5, "Long Straight", "Spear", "#2B2F8F #F4F1EA #3FE0C5"),
        (179, 5, "Green Sector", "Bolt", "#19B36B #0F1A1E #D8FF5A"),
        (180, 5, "Purple Sector", "Shard", "#7B3FE4 #F0E8FF #FF8AD1"),
        (181, 5, "Out Lap", "Split", "#FF8A3D #23304A #F6EFE3"),
        (182, 0, "Raven", "Bolt", "#15161C #3A3D4A #8A7BFF"),
        (183, 0, "Night Heron", "Halo", "#1B2A3A #0E0F14 #6FD3FF"),
        (184, 0, "Soot and Ember", "Sweep", "#1E1B1D #FF5A1F #55565F"),
    ];

    /// <summary>
    /// More liveries for the two cars that every player has, so that the shop always has something for new players.
    /// </summary>
    private static readonly SpecialLivery[] BeginnerLiveries =
    [
        (185, 0, "Copper Kettle", "Heritage", "#C8703A #23262E #F4E3C8"),
        (189, 5, "Brass Band", "Split", "#D9A441 #7A1F2B #F6EFE3"),
        (186, 0, "Paper Lantern", "Sweep", "#F6EFE3 #E2553D #F2B32A"),
        (190, 5, "Saltmarsh", "Heritage", "#6E8F7B #E9E2D0 #D9703A"),
        (187, 0, "Tide Table", "Tide", "#1F4E79 #BFE0E6 #FFC65E"),
        (191, 5, "Northern Line", "Bolt", "#1B2233 #E9EDF5 #58C7F0"),
        (188, 0, "Orchard", "Spear", "#4E8F3A #F4F1EA #D9303A"),
        (192, 5, "Quarry", "Shard", "#8C8F9C #2A2C36 #FF9A3D"),
    ];

    /// <summary>
    /// Liveries that can only be won in season passes, three in each, for the car that every player has.
    /// </summary>
    public static readonly SpecialLivery[] SeasonPassLiveries =
    [
        (193, 0, "Quayside", "Tide", "#12324A #3FC1C9 #FFB347"),
        (194, 0, "Signal Lamp", "Bolt", "#1A1C24 #FF4F5E #FFE08A"),
        (195, 0, "Night Quay", "Halo", "#1B1F4B #FF7FB0 #58E0D0"),
        (196, 0, "Sunroof", "Sweep", "#FFC23D #F6EFE3 #E2553D"),
        (197, 0, "Dry Grass", "Split", "#C9B458 #4A3B1F #F4F1EA"),
        (198, 0, "Heatwave", "Spear", "#FF6B35 #FFF1D0 #1F6FEB"),
        (199, 0, "Windfall", "Flurry", "#A63D2F #F2C14E #2B2A2A"),
        (200, 0, "Chestnut", "Heritage", "#5A2E1C #E8D3B0 #D9863A"),
        (201, 0, "Gold Leaf", "Lattice", "#D9772B #7A1F2B #F6E3B4"),
        (202, 0, "Breath", "Split", "#DDE7F0 #7FA6C9 #1E2A3A"),
        (203, 0, "Black Ice", "Shard", "#10151D #5FB8E8 #E9F4FA"),
        (204, 0, "Glasswork", "Halo", "#BFE9F5 #FFFFFF #3A6EA5"),
    ];

    /// <summary>
    /// Liveries that are sold only for tournament tokens, for a car that every player has.
    /// The first four are on sale for one week each, the last four for two weeks each.
    /// </summary>
    public static readonly SpecialLivery[] TournamentLiveries =
    [
        (221, 0, "Trophy Room", "Heritage", "#7A1F2B #E8C66A #F6EFE3"),
        (222, 0, "Second Wind", "Tide", "#2AA7A0 #F4F1EA #1B2233"),
        (223, 0, "Long Shadow", "Spear", "#2B2440 #FF9A3D #C9B6F2"),
        (224, 0, "Chalk Line", "Sweep", "#F4F1EA #2B5FD9 #FF5A4F"),
        (225, 0, "Five Days", "Lattice", "#1C1E2B #B48CFF #F4F1EA"),
        (226, 0, "Winner Stays", "Shard", "#D9A441 #14161F #F6EFE3"),
        (227, 0, "Violet Hour", "Halo", "#5B3FB8 #FFB36B #1A1530"),
        (228, 0, "Last Round", "Flurry", "#0E3B43 #F2F6FA #FF7A33"),
    ];

    /// <summary>Liveries that can only be won in events, one in each, for the car that every player has.</summary>
    public static readonly SpecialLivery[] EventLiveries =
    [
        (229, 0, "Last One Standing", "Bolt", "#D0303A #F4F1EA #16181F"),
        (230, 0, "Cloudburst", "Tide", "#25384F #7FB7D9 #FFD33D"),
        (231, 0, "Live Wire", "Shard", "#0E1220 #38E0C8 #F4F1EA"),
        (232, 0, "Guest of Honour", "Heritage", "#3B2A6B #E8C66A #F4F1EA"),
        (233, 0, "Upside Down", "Split", "#F4F1EA #FF7A33 #2B2F8F"),
        (234, 0, "Kerbstone", "Lattice", "#C8CCD6 #D0303A #1D1F27"),
    ];

    private static IEnumerable<SpecialLivery> SpecialLiveries =>
    [
        .. BundleLiveries, .. BeginnerLiveries, .. SeasonPassLiveries, .. TournamentLiveries, .. EventLiveries
    ];

    private const int TournamentTokenPriceInOneWeekOffer = 90, TournamentTokenPriceInTwoWeekOffer = 150;

    /// <summary>The prices of each car's last livery, in tokens. The other liveries cost money.</summary>
    private static readonly int[] LiveryPricesInTokens = [20, 25, 30, 35, 40];

    /// <summary>
    /// The colours that replace the first colour of a livery design. Each car gets a different one, so
    /// that cars with the same design look different. Only the first car keeps the design's own colours.
    /// </summary>
    private static readonly string[] AccentColours =
    [
        "#FF7A33", "#FFC94D", "#EF6FA6", "#4CC3E6", "#B9743A", "#38E0C8", "#F45353", "#9BD36A", "#C77BFF", "#5B8FD9",
        "#F2C14E", "#E5E9F2"
    ];

    public static VehicleAndLiveryDataAsset Build(TranslationSheetBuilder texts)
    {
        var asset = new VehicleAndLiveryDataAsset();
        foreach (var car in Cars)
        {
            asset.vehicleData.Add(new()
            {
                id = car.Id, name = car.Name, nameCVNID = texts.Name(car.Name), paddockTokens = car.Tokens,
                // Never 0, because the player's race points are divided by this number.
                racePoints = Math.Max(car.Points, 1),
                template = $"Display_{car.Class}", simTemplate = $"Race_{car.Class}", assetBundle = "vehicledata",
                thumbnail = $"Vehicle_{car.Id}", defaultLiveryID = car.Liveries[0], order = asset.vehicleData.Count,
                inStore = car.Id is 1 or 6 or 8 or 9,
            });
            var designIndices = GetLiveryDesignIndices(car);
            for (var i = 0; i < car.Liveries.Length; i++)
                asset.liveryData.Add(new()
                {
                    Name = $"{car.Name} {LiveryDesigns[designIndices[i]].Name}",
                    ID = car.Liveries[i],
                    VehicleID = car.Id,
                    CostMoney = i < 4
                        ? 3 * PriceAndPrizeFormulas.GetTypicalWinPrize(Math.Min(asset.vehicleData.Count / 2, 6))
                        : 0,
                    PaddockTokens = i < 4 ? 0 : LiveryPricesInTokens[car.Id % LiveryPricesInTokens.Length],
                    TournamentTokens = i < 3 ? 0 : i == 3 ? 90 : 150,
                    InStore = true,
                    AlwaysShow = i == 0,
                    LiveryID = $"{car.Class}_{LiveryDesigns[designIndices[i]].Design}",
                    VariationID = $"{car.Id}",
                    GroupCVNID = texts.Name(car.Name),
                    NameCVNID = texts.Name(LiveryDesigns[designIndices[i]].Name),
                });
        }
        foreach (var (id, vehicle, name, design, _) in SpecialLiveries)
        {
            var car = Cars.First(car => car.Id == vehicle);
            var tournamentLiveryIndex = Array.FindIndex(TournamentLiveries, livery => livery.Id == id);
            var isBeginnerLivery = BeginnerLiveries.Any(livery => livery.Id == id);
            asset.liveryData.Add(new()
            {
                Name = $"{car.Name} {name}", ID = id, VehicleID = vehicle, LiveryID = $"{car.Class}_{design}",
                VariationID = $"{id}",
                GroupCVNID = texts.Name(car.Name), NameCVNID = texts.Name(name),
                TournamentTokens = tournamentLiveryIndex < 0 ? 0
                    : tournamentLiveryIndex < TournamentLiveries.Length / 2 ? TournamentTokenPriceInOneWeekOffer
                    : TournamentTokenPriceInTwoWeekOffer,
                CostMoney = isBeginnerLivery ? 3 * PriceAndPrizeFormulas.GetTypicalWinPrize(1) : 0,
                InStore = isBeginnerLivery,
            });
        }
        asset.championshipFilters =
        [
            Filter("Mixed", _ => true, "AllCars"),
            Filter("OpenWheel", car => car.Class is "GrandPrix" or "Sixties" or "Seventies" or "Eighties", "OpenWheel"),
            Filter("GT", car => car.Class is "GT" or "Stock", "ClosedCars"),
            Filter("Endurance", car => car.Class is "Endurance" or "Concept", "EnduranceCars"),
            Filter("FormulaE", car => car.IsElectric, "ElectricCars"),
        ];
        return asset;

        VehicleFilter Filter(string name, Func<Car, bool> isIncluded, string textName) => new()
        {
            name = name,
            vehiclesIDs = [.. Cars.Where(isIncluded).Select(car => car.Id)],
            spriteName = $"SeriesImages-{name}",
            cvnID = texts.Add(textName),
        };
    }

    /// <summary>
    /// The liveries that the shop sells on each of ten days: two for the cars that every
    /// player has, and four for the others. After the tenth day, the list starts again.
    /// </summary>
    public static LiveryStoreEntry[] Days()
    {
        var beginnerLiveryIds = BeginnerLiveries.Select(livery => livery.Id);
        int[] first = [42, 150, .. beginnerLiveryIds, 42, 154, .. beginnerLiveryIds];
        int[] liveryIdsOfNonBeginnerCars =
        [
            .. Enumerable.Range(1, 4).SelectMany(liveryIndex =>
                Cars.Where(car => car.Id is not (0 or 5)).Select(car => car.Liveries[liveryIndex]))
        ];
        return
        [
            .. Enumerable.Range(0, liveryIdsOfNonBeginnerCars.Length / 4).Select(day => new LiveryStoreEntry
            {
                ID = day,
                Liveries =
                [
                    first[day * 2 % first.Length], first[(day * 2 + 1) % first.Length],
                    .. liveryIdsOfNonBeginnerCars.Skip(day * 4).Take(4)
                ],
            })
        ];
    }

    /// <summary>
    /// The liveries that the teams of a series can have. In the first series, these are the
    /// liveries of three cars. Each later series adds the liveries of one more car.
    /// </summary>
    public static int[] GetTeamLiveriesOfSeries(int series) =>
        [.. Cars.Where(car => !car.IsElectric).Take(3 + series).SelectMany(car => car.Liveries)];

    /// <summary>
    /// Creates a file with livery designs for each bundle. The files store colours as they look
    /// on screen. The game converts them to linear colours when it paints a car.
    /// </summary>
    public static Dictionary<string, object> CreateLiveryDesignFiles()
    {
        string[] databaseNames =
            ["LiveryDatabase", "FELiveryDatabase", "StockLiveryDatabase", "ConLiveryDatabase", "RetroLiveryDatabase"];
        string[] bundleNames = ["liveriesdata", "feliverydata", "stockliverydata", "conliverydata", "retroliverydata"];
        return databaseNames.Zip(bundleNames).ToDictionary(file => $"{file.Second}/{file.First}", file => (object)new
        {
            liveries = Cars.Where(car => car.Bundle == file.Second).GroupBy(car => car.Class).SelectMany(carsOfClass =>
                LiveryDesigns.Select(design => new
                {
                    name = $"{carsOfClass.Key}_{design.Design}", filePath = $"Livery_{design.Design}",
                    maskFilePath = $"LiveryMask_{design.Design}",
                    wheelTrimFilePath = "", thumbnailIsMask = true,
                    variations = carsOfClass.Select(car => CreateVariation(car, design.Colours.Split(' '),
                            design.Smooth, design.SecondSmooth, design.Metal))
                        .Concat(SpecialLiveries
                            .Where(own => own.Design == design.Design && carsOfClass.Any(car => car.Id == own.Car))
                            .Select(own => CreatePaint($"{own.Id}", own.Colours.Split(' '), design.Smooth,
                                design.SecondSmooth, design.Metal))).ToArray(),
                    simTextureFile = $"Livery_{design.Design}", simAssetBundle = file.Second,
                })).ToArray(),
        });

        static object
            CreateVariation(Car car, string[] colours, float smoothness, float secondarySmoothness,
                float metallicness) => CreatePaint($"{car.Id}",
        [
            car.Id == 0 ? colours[0] : AccentColours[(car.Id + colours[0].Sum(c => c)) % AccentColours.Length],
            .. colours[1..]
        ], smoothness, secondarySmoothness, metallicness);

        static object CreatePaint(string name, string[] colours, float smoothness, float secondarySmoothness,
            float metallicness) => new
        {
            name, primary = Colour(colours[0]),
            secondary = Colour(colours[1]), tertiary = Colour(colours[2]), roughness = smoothness,
            secondRoughness = secondarySmoothness,
            overrideMetallic = metallicness > 0, metallicness = metallicness,
        };
    }

    private static object Colour(string hexColour) => new
    {
        r = Part(hexColour, 1), g = Part(hexColour, 3), b = Part(hexColour, 5), a = 1f,
    };

    private static float Part(string hexColour, int startIndex) =>
        MathF.Round(Convert.ToInt32(hexColour.Substring(startIndex, 2), 16) / 255f, 3);
}
