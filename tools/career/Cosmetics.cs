using Career;

namespace CareerTool;

/// <summary>The logos, backgrounds, banners and mottos of teams, and which of them players can earn.</summary>
public static class Cosmetics
{
    private static readonly int[] Logos = [.. Enumerable.Range(1, 57)],
        LogoBackgrounds = [.. Enumerable.Range(0, 16)],
        Banners = [.. Enumerable.Range(1, 60), 195];

    private static readonly (int Id, string Text)[] Mottos =
    [
        (47,
            "Faster every lap|Plus vite à chaque tour|Più veloci a ogni giro|Jede Runde schneller|Más rápido cada vuelta|Mais rápido a cada volta|Быстрее с каждым кругом"),
        (74,
            "Born on the grid|Nés sur la grille|Nati in griglia|Am Start geboren|Nacidos en la parrilla|Nascidos no grid|Рождены для старта"),
        (1, "Brake later|Freiner plus tard|Frena più tardi|Später bremsen|Frena más tarde|Freie depois|Тормози позже"),
        (2,
            "Stop early, win late|Arrêt tôt, victoire tard|Sosta presto, vinci tardi|Früh stoppen, spät siegen|Parar pronto, ganar tarde|Pare cedo, vença tarde|Раньше пит-стоп, раньше финиш"),
        (3,
            "Two cars, one will|Deux voitures, une volonté|Due auto, una volontà|Zwei Autos, ein Wille|Dos coches, una voluntad|Dois carros, uma vontade|Две машины, одна воля"),
        (4,
            "Rain suits us|La pluie nous va bien|La pioggia ci dona|Regen steht uns|La lluvia nos va|A chuva combina conosco|Дождь нам к лицу"),
        (5, "No lift|Pied au plancher|Gas a fondo|Nicht lupfen|Sin levantar|Sem aliviar|Газ в пол"),
        (6,
            "The quiet ones win|Les discrets gagnent|Vincono i silenziosi|Die Stillen siegen|Ganan los callados|Os quietos vencem|Побеждают тихие"),
        (7, "Hands steady|Mains sûres|Mani ferme|Ruhige Hand|Manos firmes|Mãos firmes|Твёрдая рука"),
        (8,
            "Numbers never blink|Les chiffres ne cillent pas|I numeri non mentono|Zahlen blinzeln nicht|Los números no mienten|Os números não piscam|Цифры не моргают"),
        (9,
            "Built in a shed|Nés dans un hangar|Nati in un capanno|In der Scheune gebaut|Hecho en un cobertizo|Feito num galpão|Собрано в сарае"),
        (10,
            "Ask the stopwatch|Demandez au chrono|Chiedi al cronometro|Frag die Stoppuhr|Pregunta al cronómetro|Pergunte ao cronômetro|Спроси секундомер"),
        (11,
            "Warm tyres, cool heads|Pneus chauds, têtes froides|Gomme calde, teste fredde|Warme Reifen, kühle Köpfe|Gomas calientes, cabezas frías|Pneus quentes, cabeças frias|Горячие шины, холодные головы"),
        (12,
            "Late light, last lap|Lueur du soir, dernier tour|Ultima luce, ultimo giro|Abendlicht, letzte Runde|Última luz, última vuelta|Última luz, última volta|Вечерний свет, последний круг"),
        (13,
            "Points are patience|Les points, c'est la patience|I punti sono pazienza|Punkte sind Geduld|Los puntos son paciencia|Pontos são paciência|Очки — это терпение"),
        (14,
            "Follow our rain line|Suivez notre trace|Segui la nostra scia|Folgt unserer Spur|Sigue nuestra trazada|Siga nosso traçado na chuva|По нашему следу"),
        (15,
            "One more tenth|Encore un dixième|Ancora un decimo|Noch ein Zehntel|Una décima más|Mais um décimo|Ещё одну десятую"),
        (16,
            "Smaller team, bigger heart|Petite équipe, grand cœur|Piccoli, gran cuore|Klein mit großem Herz|Equipo pequeño, gran corazón|Equipe menor, coração maior|Малая команда, большое сердце"),
        (17,
            "Flat out since day one|À fond depuis le début|A tutta dal primo giorno|Vollgas seit Tag eins|A fondo desde el inicio|No limite desde o início|Полный газ с первого дня"),
        (18,
            "We read the clouds|Nous lisons les nuages|Leggiamo le nuvole|Wir lesen die Wolken|Leemos las nubes|Nós lemos as nuvens|Мы читаем облака"),
        (19,
            "Grip is a promise|L'adhérence est une promesse|L'aderenza è una promessa|Grip ist ein Versprechen|El agarre es una promesa|Aderência é promessa|Сцепление — это обещание"),
        (20,
            "Nobody waves us by|Personne ne nous double|Nessuno ci cede il passo|Uns winkt keiner durch|Nadie nos cede el paso|Ninguém nos dá passagem|Нас не пропускают"),
        (21,
            "Mend it and go|Répare et repars|Ripara e riparti|Flicken und weiter|Repara y sigue|Conserte e siga|Почини и вперёд"),
        (22,
            "Leave room for luck|De la place pour la chance|Lascia spazio alla fortuna|Platz fürs Glück lassen|Deja sitio a la suerte|Deixe espaço à sorte|Оставь место удаче"),
        (23,
            "Salt on the visor|Du sel sur la visière|Sale sulla visiera|Salz auf dem Visier|Sal en la visera|Sal na viseira|Соль на визоре"),
        (24,
            "Shade is for spectators|L’ombre est aux spectateurs|L’ombra è del pubblico|Schatten ist für Zuschauer|La sombra es del público|Sombra é para o público|Тень — для зрителей"),
        (25,
            "We like it hot|Nous aimons la chaleur|A noi piace caldo|Wir mögen es heiß|Nos gusta el calor|Gostamos do calor|Мы любим жару"),
        (26,
            "Last out, first home|Derniers partis, premiers rentrés|Ultimi a partire, primi a tornare|Zuletzt raus, zuerst da|Últimos en salir, primeros en volver|Últimos a sair, primeiros a voltar|Ушли позже, пришли раньше"),
        (27,
            "Wet leaves, dry wit|Feuilles mouillées, humour sec|Foglie bagnate, battute asciutte|Nasses Laub, trockener Witz|Hojas mojadas, humor seco|Folhas molhadas, humor seco|Мокрые листья, сухой юмор"),
        (28,
            "Fog is just a curtain|Le brouillard n’est qu’un rideau|La nebbia è solo un sipario|Nebel ist nur ein Vorhang|La niebla es solo un telón|Neblina é só uma cortina|Туман — лишь занавес"),
        (29,
            "Cold start, warm finish|Départ à froid, arrivée au chaud|Partenza fredda, arrivo caldo|Kaltstart, heißes Finish|Salida fría, meta cálida|Largada fria, chegada quente|Холодный старт, тёплый финиш"),
        (30,
            "Quiet as snow|Discrets comme la neige|Silenziosi come la neve|Leise wie Schnee|Callados como la nieve|Quietos como a neve|Тихие, как снег"),
        (31,
            "Ice has no opinion|La glace n’a pas d’avis|Il ghiaccio non ha opinioni|Eis hat keine Meinung|El hielo no opina|O gelo não opina|У льда нет мнения"),
        (32, "Still here|Toujours là|Ancora qui|Immer noch da|Aquí seguimos|Ainda aqui|Мы ещё здесь"),
        (33,
            "Umbrellas are for others|Les parapluies, pour les autres|Gli ombrelli? Agli altri|Schirme sind für andere|Los paraguas, para otros|Guarda-chuva é para os outros|Зонты — для других"),
        (34,
            "Any car will do|Toute voiture nous va|Ci va bene qualsiasi auto|Uns ist jedes Auto recht|Nos vale cualquier coche|Qualquer carro serve|Подойдёт любая машина"),
        (35,
            "Mind the wall|Attention au mur|Occhio al muro|Achtung, Mauer|Cuidado con el muro|Cuidado com o muro|Берегись стены"),
    ];

    public static readonly CosmeticType[] RewardCosmeticTypes =
        [CosmeticType.logo, CosmeticType.banner, CosmeticType.logobackground, CosmeticType.motto];

    /// <summary>
    /// Cosmetics that only computer teams have. Players can't get
    /// them, so the game doesn't offer them for a team's look.
    /// </summary>
    private static readonly Dictionary<CosmeticType, int[]> ComputerTeamCosmetics = new()
    {
        [CosmeticType.logo] = [36],
        [CosmeticType.logobackground] = [0, 11, 14, 15],
        [CosmeticType.banner] = [34, 35, 36, 37, 38, 39, 195],
        [CosmeticType.motto] = [74],
    };

    public static int[] Ids(CosmeticType kind) => kind switch
    {
        CosmeticType.logo => Logos,
        CosmeticType.logobackground => LogoBackgrounds,
        CosmeticType.banner => Banners,
        CosmeticType.motto => [.. Mottos.Select(m => m.Id)],
        _ => [],
    };

    /// <summary>
    /// The cosmetics that a player can earn in addition to those that he has from the start.
    /// The first part of the list is won in his career, the rest in season passes and shops.
    /// </summary>
    public static int[] GetEarnableIds(CosmeticType kind) =>
    [
        .. Common(kind).Where(id =>
            !ComputerTeamCosmetics[kind].Contains(id) && !StarterCosmetics.All[kind].Contains($"{id}"))
    ];

    private static IEnumerable<int> Common(CosmeticType kind) =>
        Ids(kind).Where(id => !IsOnlyInSeasonPasses(kind, id) && !IsOnlyInEvents(kind, id));

    private static bool IsOnlyInEvents(CosmeticType kind, int id) =>
        kind == CosmeticType.motto && id is >= 32 and <= 35;

    private static bool IsOnlyInSeasonPasses(CosmeticType kind, int id) => kind == CosmeticType.logo
        ? id > 48
        : kind == CosmeticType.motto && id is >= 23 and <= 31;

    /// <summary>
    /// The cosmetics in the four season passes, in the order of the passes. Each
    /// pass has three logos, three mottos and five banners.
    /// </summary>
    public static int[] GetSeasonPassRewards(CosmeticType kind) => kind switch
    {
        CosmeticType.banner => [.. GetEarnableIds(kind)[^20..].Reverse()],
        _ => [.. GetEarnableIds(kind)[^3..].Reverse(), .. Ids(kind).Where(id => IsOnlyInSeasonPasses(kind, id))],
    };

    public static string[] GetSeriesRewards(int series, CosmeticType kind) =>
        [.. Common(kind).Where((_, i) => i % 7 == series || i % 5 == series % 5).Select(id => $"{id}")];

    public static StatAchievementsRewardsAsset BuildAchievementRewards()
    {
        int[] races = [10, 25, 50, 100, 200, 350, 500, 750, 1000, 1500];
        int[] moneySpent = [1000, 3000, 10000, 30000, 100000, 300000, 1000000, 3000000, 10000000, 30000000];
        var amountsPerRace = new Dictionary<CareerStat, double>
        {
            [CareerStat.Races] = 1, [CareerStat.Wins] = 0.2, [CareerStat.PolePositions] = 0.2,
            [CareerStat.Podiums] = 0.4, [CareerStat.PartsBuilt] = 0.4, [CareerStat.Pitstops] = 2,
            [CareerStat.Points] = 30,
        };
        var next = RewardCosmeticTypes.ToDictionary(kind => kind, _ => 0);
        var asset = new StatAchievementsRewardsAsset();
        for (var stat = CareerStat.Wins; stat < CareerStat.Count; stat++)
        {
            var rewards = new StatReward[races.Length];
            for (var level = 0; level < races.Length; level++)
            {
                // Gives logos and banners more often than backgrounds and mottos, because there are more of them.
                var kind = RewardCosmeticTypes[level % 5 == 4 ? (int)stat % 2 + 2 : level % 2];
                var ids = GetEarnableIds(kind);
                rewards[level] = new()
                {
                    rewardType = (int)kind,
                    cosmeticID = ids[next[kind]++ % ids.Length],
                    amount = stat == CareerStat.MoneySpent
                        ? moneySpent[level]
                        : (int)(races[level] * amountsPerRace[stat]),
                };
            }
            asset.StatAchievementsRewards.Add(new() { statType = stat, levelRewards = rewards });
        }
        asset.CosmeticUnlocks =
        [
            .. RewardCosmeticTypes.Select(kind => new CosmeticUnlocks
            {
                cosmeticType = kind,
                unlocks =
                [
                    .. from achievement in asset.StatAchievementsRewards
                    from reward in achievement.levelRewards
                    where reward.rewardType == (int)kind
                    select new CosmeticUnlocks.Unlocks
                        { cosmeticID = reward.cosmeticID, amount = reward.amount, statType = achievement.statType },
                ],
            }),
        ];
        return asset;
    }

    /// <summary>
    /// The lists of cosmetics, by asset name. They only contain
    /// the pictures' names, because the game draws the pictures.
    /// </summary>
    public static Dictionary<string, object>
        BuildCatalogues(TranslationSheetBuilder texts, IEnumerable<int> liveries) => new()
    {
        ["PlayerMottos"] = BuildCatalogue(Mottos.Select(m => (m.Id, texts.Add(m.Text))), CosmeticType.motto),
        ["PlayerLogos"] = BuildCatalogue(Logos.Select(id => (id, $"Logo_{id}")), CosmeticType.logo),
        ["PlayerLogoBackgrounds"] = BuildCatalogue(LogoBackgrounds.Select(id => (id, $"LogoBackground_{id}")),
            CosmeticType.logobackground),
        ["PlayerBanners"] = BuildCatalogue(Banners.Select(id => (id, $"Banner_{id}")), CosmeticType.banner),
        ["Liveries"] = BuildCatalogue(liveries.Select(id => (id, $"{id}"))),
        ["CardThemesImages"] = BuildCatalogue([(0, "CardTheme_0"), (1, "CardTheme_1"), (2, "CardTheme_2")]),
    };

    private static object BuildCatalogue(IEnumerable<(int Id, string Data)> items,
        CosmeticType kind = CosmeticType.Count)
    {
        var itemsByRarity = items.ToLookup(item =>
            item.Id % 13 == 0 ? 5
            : item.Id % 7 == 0 ? 4
            : item.Id % 5 == 0 ? 3
            : item.Id % 3 == 0 ? 2
            : item.Id % 2);

        object[] SelectItemsOfRarity(int rarity) =>
        [
            .. itemsByRarity[rarity].Select(item => new
            {
                ID = $"{item.Id}", IntID = item.Id, rarity, data = item.Data,
                isVisible = ComputerTeamCosmetics.GetValueOrDefault(kind)?.Contains(item.Id) != true
            })
        ];

        return new
        {
            commonDataContainer = SelectItemsOfRarity(0), uncommonDataContainer = SelectItemsOfRarity(1),
            greatDataContainer = SelectItemsOfRarity(2), rareDataContainer = SelectItemsOfRarity(3),
            epicDataContainer = SelectItemsOfRarity(4), legendaryDataContainer = SelectItemsOfRarity(5),
        };
    }
}
