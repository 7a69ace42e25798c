using Career;
using static CareerTool.PriceAndPrizeFormulas;
using Source = Career.SourceEnum.Source;
using Type = Career.FrontendBonuses.Type;

namespace CareerTool;

/// <summary>
/// Generates the tables for parts, materials, ratings, headquarters, engineers, projects and sponsors.
/// </summary>
public static class Development
{
    public static PartsBalanceData Parts() => new()
    {
        Brakes = CreatePartLevels(0, 0), Gearbox = CreatePartLevels(1, 4), Suspension = CreatePartLevels(2, 8),
    };

    private const int MaxPartLevelBeforeTopTier = 24, MaxPartLevelAtUsualCost = MaxPartLevelBeforeTopTier + 10;

    /// <summary>
    /// The highest level of parts. Nobody reaches it, because that would take a hundred thousand races:
    /// above <see cref="MaxPartLevelAtUsualCost"/>, each level costs a fifth more materials than the one before.
    /// </summary>
    private const int MaxPartLevel = MaxPartLevelAtUsualCost + 30;

    private static List<PartBalanceData> CreatePartLevels(int material, int firstUnlockCareerStep) =>
    [
        .. Enumerable.Range(0, 1 + MaxPartLevel).Select(step =>
        {
            var level = Math.Min(step, MaxPartLevelAtUsualCost);
            var levelsAtRaisedCost = Math.Max(0, step - MaxPartLevelAtUsualCost);
            var place = level < 2
                ? StarterItemUnlockRequirement
                : GetSeriesAndClassOfChampionship(Math.Clamp(level - 2, firstUnlockCareerStep,
                    ChampionshipsBeforeEndGame - 1));
            // In the top tier, each level improves a part by only a third of the usual amount. Players
            // can still buy these levels, because otherwise they would have no use for their materials.
            var effectiveLevel = SlowDownGrowthAbove(level, MaxPartLevelBeforeTopTier, 3);
            var whole = (int)effectiveLevel;
            // Above MaxPartLevelAtUsualCost, each level adds one point, alternately to reliability and to
            // performance. Once the reliability is at its maximum, all points go to performance.
            var extraReliability = Math.Min((levelsAtRaisedCost + 1) / 2, Part.MAX_RELIABILITY - 94);
            var row = new PartBalanceData
            {
                Perf = (int)Math.Round(3 * effectiveLevel + 2) + levelsAtRaisedCost - extraReliability,
                Rel = Math.Min(70 + whole, 94) + extraReliability,
                BuildCost = RoundToTwoSignificantDigits(80 * Math.Pow(1.182, effectiveLevel)
                    * Math.Pow(1.15, levelsAtRaisedCost)),
                Staff = 3 + whole / 2,
                BuildTime = 3 + whole / 2,
                RushCost = 2 + whole / 4,
                Icon = $"Parts-{(PartType)material}",
                UnlockSeries = place.Series,
                UnlockClass = (ChampionshipData.ChampionshipClass)place.Class,
            };
            if (level > 0)
            {
                // From level 11 on, the cost rises faster, because teams then have more
                // materials: recycled parts and dilemmas bring them more than races do.
                row.DevItemCost[material] = RaiseCost(8 + 3 * level + 3 * Math.Max(0, level - 10));
                row.DevItemCost[material + 3] =
                    RaiseCost(2 * Math.Max(0, level - 5) + 3 * Math.Max(0, level - MaxPartLevelBeforeTopTier));
                row.DevItemCost[material + 6] = RaiseCost(Math.Max(0, level - 12));
            }
            row.RecycledMin[material] = 2;
            row.RecycledMax[material] = 4 + level / 2;
            if (level >= 7)
            {
                row.RecycledMin[material + 3] = 1;
                row.RecycledMax[material + 3] = 1 + level / 8;
            }
            return row;

            int RaiseCost(int amount) => (int)(amount * Math.Pow(1.2, levelsAtRaisedCost));
        })
    ];

    public static TitleBalanceDataAsset BuildGeneralCareerBalancing(TranslationSheetBuilder texts) => new()
    {
        // Includes rows above the highest rating, because a driver's unused level-ups
        // are added to his rating when his row is looked up.
        DriverLevelCostAndXP = [.. Enumerable.Range(40, 76).Select(CreateDriverLevelCosts)],
        ContractBalanceData = [.. Enumerable.Range(40, 61).Select(CreateContractCosts)],
        DevelopmentItemBalance = Materials(texts),
        ValidationDefaultCards = new()
            { Car1_Engine = "EC0", Car1_Strategy = "MC4", Car2_Engine = "EC0", Car2_Strategy = "MC20" },
        Rulesets = Ladder.Rulesets(), RankData = Ladder.CreateRanks(texts),
    };

    private static DriverLevelCostAndXP CreateDriverLevelCosts(int rating) => new()
    {
        XP = [.. Enumerable.Range(0, 10).Select(level => 200 + 80 * level + 4 * (rating - 40))],
        Price =
        [
            .. Enumerable.Range(0, 10).Select(level =>
                RoundToTwoSignificantDigits(0.35 * GetWinPrizeAtDriverRating(rating) * (1 + level / 10.0)))
        ],
        XPBoost = 400 + 4 * (rating - 40),
        Respec = 5 + (rating - 40) / 4,
        SkipWontSign = 4 + (rating - 40) / 6,
    };

    private static ContractBalanceData CreateContractCosts(int rating) => new()
    {
        Costs =
        [
            .. new[] { 0.6, 0.8, 1, 1.25, 1.6 }.Select(share =>
                RoundToTwoSignificantDigits(GetBaseSigningCost(rating) * share))
        ],
        Staff = [.. Enumerable.Range(0, 4).Select(option => option * (1 + (rating - 40) / 12))],
        DealPoint = 40 + (rating - 40) / 4,
        BasePatience = 5 - (rating - 40) / 25,
    };

    private static DevelopmentItem[] Materials(TranslationSheetBuilder texts)
    {
        string[] materialNames =
        [
            "Titanium|Titane|Titanio|Titan|Titanio|Titânio|Титан",
            "Sheet metal|Tôle|Lamiera|Blech|Chapa|Chapa|Листовой металл",
            "Cogs|Engrenages|Ingranaggi|Zahnräder|Engranajes|Engrenagens|Шестерни",
            "Aluminium|Aluminium|Alluminio|Aluminium|Aluminio|Alumínio|Алюминий",
            "Circuit boards|Circuits imprimés|Circuiti stampati|Platinen|Placas|Placas|Платы",
            "Carbon fibre|Fibre de carbone|Fibra di carbonio|Kohlefaser|Fibra de carbono|Fibra de carbono|Углеволокно",
            "Silicon|Silicium|Silicio|Silizium|Silicio|Silício|Кремний",
            "Microchips|Puces|Microchip|Mikrochips|Microchips|Microchips|Микрочипы",
            "Gold foil|Feuille d'or|Foglia d'oro|Goldfolie|Lámina de oro|Folha de ouro|Золотая фольга",
        ];
        return
        [
            .. materialNames.Select((name, i) =>
            {
                var place = GetUnlockRequirementForSeries(i / 3 * 2);
                return new DevelopmentItem
                {
                    type = (DevelopmentItem.Type)i, name = texts.Add(name), tokenCost = new[] { 0.5f, 1.5f, 4 }[i / 3],
                    forcedWeight = new[] { 20, 14, 8 }[i / 3], unlocksAtSeries = place.Series,
                    unlocksAtClass = (ChampionshipData.ChampionshipClass)place.Class,
                };
            })
        ];
    }

    public static HeadquartersBalanceData Headquarters()
    {
        int[] unlockTierOfEachLevel = [0, 1, 1, 2, 2, 3, 3, 4, 5, 5];
        return new()
        {
            // Each level's row has the cost of the upgrade to the next level.
            levelData =
            [
                .. Enumerable.Range(1, 10).Select(level => new HQLevelsData
                {
                    UpgradeCost = level == 10
                        ? 0
                        : RoundToTwoSignificantDigits(500 * Math.Pow(PrizeGrowthPerChampionship, 2.2 * level + 1)
                            * GetLateCareerCostFactor(GetFirstChampionshipOfSeries(unlockTierOfEachLevel[level]), 0.1)),
                    UpgradeTime = 10 * level,
                    MaxStaffLevel = 2 * level, UnlocksAtTier = unlockTierOfEachLevel[level - 1],
                })
            ],
            staffData =
            [
                .. Enumerable.Range(1, 20).Select(step => new HQStaffCostsData
                {
                    StaffAmount = 10 * step,
                    UpgradeCost = step == 20
                        ? 0
                        : RoundToTwoSignificantDigits(80 * Math.Pow(PrizeGrowthPerChampionship, 1.3 * step)),
                })
            ],
            costToRushHQPerHourLeft = 12, minCostToRushHQ = 3, costToRushProjectPerHourLeft = 10,
            minCostToRushProject = 2,
        };
    }

    private static readonly (Type Bonus, int Value)[][] ProjectsByHeadquartersLevel =
    [
        [
            (Type.Faster_Pitstop, 2), (Type.Driver_XP_Per_Race, 10), (Type.Staff_Cost_Pct, 10),
            (Type.Brakes_Cost_Pct, 10)
        ],
        [
            (Type.Engineer_Slot, 1), (Type.Driver_Upgrade_Cost, 10), (Type.Extra_Patience, 1),
            (Type.Brakes_Durability, 1), (Type.Motivated_Trait, 25)
        ],
        [(Type.Sponsor_Income, 60), (Type.Engineer_Length, 2), (Type.Part_Staff_Cost, 1), (Type.Fuel_Efficiency, 3)],
        [
            (Type.Sponsor_Slot_5, 1), (Type.Gearbox_Cost_Pct, 10), (Type.Driver_Trait_Chance, 5),
            (Type.Negotiate_Car_Quality, 1), (Type.Marketing_Tour, 23)
        ],
        [
            (Type.Engine_Modes, 1), (Type.Driver_XP_Per_Race_2, 15), (Type.Gearbox_Durability, 1),
            (Type.Sponsor_Income_Paddock, 1)
        ],
        [
            (Type.Engine_Traits, 1), (Type.Suspension_Cost_Pct, 10), (Type.Worn_Damage, 1),
            (Type.Sponsor_Income_2, 200), (Type.Intense_Training, 22)
        ],
        [
            (Type.Engineer_Slot_2, 1), (Type.Projects_Staff_Pct, 3), (Type.Driver_Upgrade_Cost_2, 10),
            (Type.Engineer_Hire_Level, 3)
        ],
        [
            (Type.Sponsor_Slot_6, 1), (Type.Suspension_Durability, 1), (Type.Brakes_Performance, 2),
            (Type.Driver_XP_Part_Built, 40), (Type.Engineer_Feedback, 24)
        ],
        [
            (Type.Gearbox_Performance, 2), (Type.Engineer_Length_2, 3), (Type.Sponsor_Income_3, 600),
            (Type.Driver_XP_Per_Race_3, 25)
        ],
        [
            (Type.Custom_Engine_Staff, 5), (Type.Suspension_Performance, 2), (Type.All_Parts_Durability, 1),
            (Type.Fuel_Efficiency_2, 4)
        ],
    ];

    /// <summary>The name of the project that gives each bonus.</summary>
    private static readonly Dictionary<Type, string> HeadquartersProjectNamesByBonus = new()
    {
        [Type.Faster_Pitstop] =
            "Pit stop drill|Répétition d'arrêts|Prove di pit stop|Boxentraining|Ensayo de paradas|Treino de pit stop|Тренировка пит-стопов",
        [Type.Driver_XP_Per_Race] =
            "Driver school|École de pilotage|Scuola piloti|Rennfahrerschule|Escuela de pilotos|Escola de pilotos|Школа пилотов",
        [Type.Staff_Cost_Pct] = "Staff canteen|Cantine|Mensa|Kantine|Comedor|Refeitório|Столовая",
        [Type.Brakes_Cost_Pct] =
            "Brake foundry|Fonderie de freins|Fonderia freni|Bremsengießerei|Fundición de frenos|Fundição de freios|Литейный цех",
        [Type.Engineer_Slot] = "Talent scouts|Recruteurs|Talent scout|Talentscouts|Ojeadores|Olheiros|Скауты",
        [Type.Driver_Upgrade_Cost] = "Simulator|Simulateur|Simulatore|Simulator|Simulador|Simulador|Симулятор",
        [Type.Extra_Patience] =
            "Meeting lounge|Salon d'accueil|Salotto|Lounge|Sala de reuniones|Sala de reuniões|Переговорная",
        [Type.Brakes_Durability] =
            "Brake test bench|Banc de freinage|Banco freni|Bremsenprüfstand|Banco de frenos|Bancada de freios|Тормозной стенд",
        [Type.Motivated_Trait] =
            "Team weekend|Week-end d'équipe|Weekend di squadra|Teamwochenende|Fin de semana en equipo|Fim de semana da equipe|Выходные с командой",
        [Type.Sponsor_Income] =
            "Press office|Service de presse|Ufficio stampa|Pressestelle|Oficina de prensa|Assessoria|Пресс-служба",
        [Type.Engineer_Length] =
            "Engineers' house|Maison des ingénieurs|Casa degli ingegneri|Ingenieurshaus|Casa de ingenieros|Casa dos engenheiros|Дом инженеров",
        [Type.Part_Staff_Cost] =
            "Tool store|Réserve d'outils|Magazzino attrezzi|Werkzeuglager|Herramientas|Almoxarifado|Инструментальная",
        [Type.Fuel_Efficiency] =
            "Wind tunnel|Soufflerie|Galleria del vento|Windkanal|Túnel de viento|Túnel de vento|Аэротруба",
        [Type.Sponsor_Slot_5] =
            "Sponsors' terrace|Terrasse des sponsors|Terrazza sponsor|Sponsorenterrasse|Terraza de patrocinadores|Terraço dos patrocinadores|Терраса спонсоров",
        [Type.Gearbox_Cost_Pct] =
            "Gear mill|Engrenages|Officina ingranaggi|Zahnradfräse|Taller de engranajes|Engrenagens|Цех шестерён",
        [Type.Driver_Trait_Chance] =
            "Mind coach|Coach mental|Mental coach|Mentaltrainer|Entrenador mental|Treinador mental|Психолог",
        [Type.Negotiate_Car_Quality] =
            "Second chassis|Second châssis|Secondo telaio|Zweites Chassis|Segundo chasis|Segundo chassi|Второе шасси",
        [Type.Marketing_Tour] =
            "Marketing tour|Tournée promo|Tour promozionale|Werbetour|Gira promocional|Turnê de marketing|Рекламный тур",
        [Type.Engine_Modes] =
            "Engine mapping|Cartographie moteur|Mappature motore|Motorkennfelder|Mapas de motor|Mapas do motor|Прошивка мотора",
        [Type.Gearbox_Durability] =
            "Gearbox bench|Banc de boîte|Banco cambio|Getriebeprüfstand|Banco de transmisión|Bancada de câmbio|Стенд трансмиссии",
        [Type.Sponsor_Income_Paddock] =
            "Paddock club|Club du paddock|Paddock club|Paddock-Club|Club del paddock|Clube do paddock|Паддок-клуб",
        [Type.Engine_Traits] =
            "Engine laboratory|Laboratoire moteur|Laboratorio motori|Motorenlabor|Laboratorio de motores|Laboratório de motores|Лаборатория моторов",
        [Type.Suspension_Cost_Pct] =
            "Spring works|Atelier de ressorts|Officina delle molle|Federnschmiede|Taller de muelles|Oficina de molas|Цех пружин",
        [Type.Worn_Damage] =
            "Parts maintenance|Entretien des pièces|Manutenzione pezzi|Teilepflege|Mantenimiento|Manutenção das peças|Уход за деталями",
        [Type.Intense_Training] =
            "Training camp|Stage d'entraînement|Ritiro collegiale|Trainingslager|Concentración|Semana de treinos|Сборы",
        [Type.Projects_Staff_Pct] =
            "Planning office|Bureau du planning|Ufficio progetti|Planungsbüro|Planificación|Planejamento|Плановый отдел",
        [Type.Engineer_Hire_Level] =
            "Good reputation|Bonne réputation|Buona reputazione|Guter Ruf|Buena reputación|Boa reputação|Доброе имя",
        [Type.Suspension_Durability] =
            "Suspension rig|Banc de suspension|Banco sospensioni|Fahrwerksprüfstand|Banco de suspensión|Bancada de suspensão|Стенд подвески",
        [Type.Brakes_Performance] =
            "Carbon discs|Disques carbone|Dischi in carbonio|Carbonscheiben|Discos de carbono|Discos de carbono|Карбоновые диски",
        [Type.Driver_XP_Part_Built] =
            "Test days|Journées d'essais|Giornate di test|Testtage|Días de pruebas|Dias de teste|Тестовые дни",
        [Type.Engineer_Feedback] =
            "Debrief room|Salle de débriefing|Sala debriefing|Besprechungsraum|Sala de análisis|Sala de análise|Зал брифингов",
        [Type.Gearbox_Performance] =
            "Seamless shift|Boîte seamless|Cambiata fluida|Nahtloses Schalten|Cambio sin pausas|Troca contínua|Плавное переключение",
        [Type.Custom_Engine_Staff] =
            "Engine hall|Halle moteurs|Reparto motori|Motorenhalle|Nave de motores|Galpão de motores|Моторный цех",
        [Type.Suspension_Performance] =
            "Active dampers|Amortisseurs actifs|Ammortizzatori attivi|Aktive Dämpfer|Amortiguadores activos|Amortecedores ativos|Активные амортизаторы",
        [Type.All_Parts_Durability] =
            "Clean room|Salle blanche|Camera bianca|Reinraum|Sala blanca|Sala limpa|Чистая комната",
    };

    /// <summary>The first version of a bonus, whose texts the later versions share.</summary>
    private static Type GetFirstLevelOfBonus(Type bonus) => bonus switch
    {
        Type.Driver_XP_Per_Race_2 or Type.Driver_XP_Per_Race_3 => Type.Driver_XP_Per_Race,
        Type.Sponsor_Income_2 or Type.Sponsor_Income_3 => Type.Sponsor_Income,
        Type.Engineer_Slot_2 => Type.Engineer_Slot,
        Type.Driver_Upgrade_Cost_2 => Type.Driver_Upgrade_Cost,
        Type.Sponsor_Slot_6 => Type.Sponsor_Slot_5,
        Type.Engineer_Length_2 => Type.Engineer_Length,
        Type.Fuel_Efficiency_2 => Type.Fuel_Efficiency,
        _ => bonus,
    };

    private static readonly Dictionary<Type, string> BonusDescriptions = new()
    {
        [Type.Faster_Pitstop] =
            "Pit stops {1:0.0} s faster|Arrêts plus courts de {1:0.0} s|Soste più rapide di {1:0.0} s|Boxenstopps {1:0.0} s schneller|Paradas {1:0.0} s más rápidas|Paradas {1:0.0} s mais rápidas|Пит-стопы быстрее на {1:0.0} с",
        [Type.Driver_XP_Per_Race] =
            "Both drivers gain {0} experience a race|Les deux pilotes gagnent {0} xp par course|I piloti guadagnano {0} di esperienza a gara|Beide Fahrer: {0} Erfahrung je Rennen|Ambos pilotos ganan {0} de experiencia por carrera|Os dois pilotos ganham {0} de experiência por corrida|Оба пилота получают {0} опыта за гонку",
        [Type.Staff_Cost_Pct] =
            "New staff costs {0}% less|Personnel : coût −{0} %|Personale: costo −{0}%|Neues Personal {0} % billiger|Personal nuevo {0} % más barato|Pessoal novo {0}% mais barato|Персонал дешевле на {0} %",
        [Type.Brakes_Cost_Pct] =
            "Brakes cost {0}% less|Freins : coût −{0} %|Freni: costo −{0}%|Bremsen {0} % billiger|Frenos {0} % más baratos|Freios {0}% mais baratos|Тормоза дешевле на {0} %",
        [Type.Engineer_Slot] =
            "{0} more applicant|{0} candidature de plus|{0} candidatura in più|{0} Bewerbung mehr|{0} candidatura más|{0} candidatura a mais|Ещё {0} кандидат",
        [Type.Driver_Upgrade_Cost] =
            "Driver levels cost {0}% less|Niveaux des pilotes : coût −{0} %|Livelli piloti: costo −{0}%|Fahrerstufen {0} % billiger|Niveles de piloto {0} % más baratos|Níveis de piloto {0}% mais baratos|Уровни пилотов дешевле на {0} %",
        [Type.Extra_Patience] =
            "Drivers hear {0} more offer|Les pilotes écoutent {0} offre de plus|I piloti ascoltano {0} offerta in più|Fahrer hören sich {0} Angebot mehr an|Los pilotos escuchan {0} oferta más|Pilotos ouvem {0} proposta a mais|Пилоты выслушают ещё {0} предложение",
        [Type.Brakes_Durability] =
            "Brakes wear {0}% less|Freins : usure −{0} %|Freni: usura −{0}%|Bremsen verschleißen {0} % weniger|Frenos: desgaste −{0} %|Freios: desgaste −{0}%|Износ тормозов −{0} %",
        [Type.Motivated_Trait] =
            "Both drivers are motivated for a while|Pilotes motivés pour un temps|Piloti motivati per un po'|Beide Fahrer eine Weile motiviert|Pilotos motivados por un tiempo|Pilotos motivados por um tempo|Оба пилота временно мотивированы",
        [Type.Sponsor_Income] =
            "Sponsors pay {0}K more|Sponsors : +{0}K|Sponsor: +{0}K|Sponsoren zahlen {0}K mehr|Patrocinadores: +{0}K|Patrocinadores: +{0}K|Спонсоры платят на {0}K больше",
        [Type.Engineer_Length] =
            "Engineers sign for {0} more races|Contrats d'ingénieur : +{0} courses|Contratti ingegnere: +{0} gare|Ingenieure bleiben {0} Rennen länger|Contrato de ingeniero: +{0} carreras|Contrato de engenheiro: +{0} corridas|Контракт инженера на {0} гонки дольше",
        [Type.Part_Staff_Cost] =
            "Parts need {0} person fewer|Pièces : −{0} personne|Pezzi: −{0} persona|Teile brauchen {0} Person weniger|Piezas: −{0} persona|Peças: −{0} pessoa|Деталям нужно на {0} чел. меньше",
        [Type.Fuel_Efficiency] =
            "Fuel efficiency +{0}|Sobriété +{0}|Efficienza +{0}|Sparsamkeit +{0}|Eficiencia +{0}|Eficiência +{0}|Экономичность +{0}",
        [Type.Sponsor_Slot_5] =
            "One more sponsor tier|Un palier de sponsor de plus|Un livello sponsor in più|Eine Sponsorenstufe mehr|Un nivel de patrocinio más|Mais um nível de patrocínio|Ещё одна ступень спонсоров",
        [Type.Gearbox_Cost_Pct] =
            "Gearboxes cost {0}% less|Boîtes : coût −{0} %|Cambi: costo −{0}%|Getriebe {0} % billiger|Cajas de cambios {0} % más baratas|Câmbios {0}% mais baratos|Коробки передач дешевле на {0} %",
        [Type.Driver_Trait_Chance] =
            "Traits grow {0}% more often|Progrès des traits : +{0} %|Tratti: +{0}% di probabilità|Eigenschaften wachsen {0} % öfter|Rasgos: +{0} % de probabilidad|Traços: +{0}% de chance|Черты растут на {0} % чаще",
        [Type.Negotiate_Car_Quality] =
            "Promise drivers a better car|Promettre une meilleure voiture|Prometti un'auto migliore|Fahrern das bessere Auto versprechen|Promete un coche mejor|Prometa um carro melhor|Можно обещать пилотам лучшую машину",
        [Type.Marketing_Tour] =
            "Both drivers earn more for a while|Primes accrues pour un temps|Premi più alti per un po'|Beide Fahrer bringen eine Weile mehr Geld ein|Más premios por un tiempo|Mais prêmios por um tempo|Оба пилота временно зарабатывают больше",
        [Type.Engine_Modes] =
            "Opens more engine modes|Ouvre d'autres modes moteur|Apre altre modalità motore|Schaltet weitere Motormodi frei|Abre más modos de motor|Abre mais modos do motor|Открывает новые режимы мотора",
        [Type.Gearbox_Durability] =
            "Gearboxes wear {0}% less|Boîtes : usure −{0} %|Cambi: usura −{0}%|Getriebe verschleißen {0} % weniger|Cajas: desgaste −{0} %|Câmbios: desgaste −{0}%|Износ коробок передач −{0} %",
        [Type.Sponsor_Income_Paddock] =
            "Sponsors pay {0} more token|Sponsors : +{0} jeton|Sponsor: +{0} gettone|Sponsoren zahlen {0} Token mehr|Patrocinadores: +{0} ficha|Patrocinadores: +{0} ficha|Спонсоры дают ещё {0} жетон",
        [Type.Engine_Traits] =
            "Opens engine traits|Ouvre les traits moteur|Apre i tratti motore|Schaltet Motoreigenschaften frei|Abre rasgos de motor|Abre traços do motor|Открывает черты мотора",
        [Type.Suspension_Cost_Pct] =
            "Suspension costs {0}% less|Suspensions : coût −{0} %|Sospensioni: costo −{0}%|Aufhängung {0} % billiger|Suspensión {0} % más barata|Suspensão {0}% mais barata|Подвеска дешевле на {0} %",
        [Type.Worn_Damage] =
            "All parts wear {0}% less|Usure des pièces −{0} %|Usura dei pezzi −{0}%|Alle Teile verschleißen {0} % weniger|Desgaste de piezas −{0} %|Desgaste das peças −{0}%|Износ деталей −{0} %",
        [Type.Intense_Training] =
            "Both drivers learn faster for a while|Apprentissage accéléré pour un temps|I piloti imparano più in fretta per un po'|Beide Fahrer lernen eine Weile schneller|Aprenden más rápido por un tiempo|Aprendem mais rápido por um tempo|Оба пилота временно учатся быстрее",
        [Type.Projects_Staff_Pct] =
            "Projects need {0} fewer people|Projets : −{0} personnes|Progetti: −{0} persone|Projekte brauchen {0} Leute weniger|Proyectos: −{0} personas|Projetos: −{0} pessoas|Проектам нужно на {0} чел. меньше",
        [Type.Engineer_Hire_Level] =
            "Applicants are rated {0} higher|Candidats : note +{0}|Candidati: valore +{0}|Können der Bewerber +{0}|Candidatos: valoración +{0}|Candidatos: geral +{0}|Рейтинг кандидатов +{0}",
        [Type.Suspension_Durability] =
            "Suspension wears {0}% less|Suspensions : usure −{0} %|Sospensioni: usura −{0}%|Aufhängung verschleißt {0} % weniger|Suspensión: desgaste −{0} %|Suspensão: desgaste −{0}%|Износ подвески −{0} %",
        [Type.Brakes_Performance] =
            "New brakes: performance +{0}|Nouveaux freins : performance +{0}|Nuovi freni: prestazioni +{0}|Neue Bremsen: Leistung +{0}|Frenos nuevos: rendimiento +{0}|Freios novos: desempenho +{0}|Новые тормоза: скорость +{0}",
        [Type.Driver_XP_Part_Built] =
            "Fitting a part gives {0} experience|Monter une pièce donne {0} xp|Montare un pezzo dà {0} di esperienza|Einbau bringt {0} Erfahrung|Montar una pieza da {0} de experiencia|Montar uma peça dá {0} de experiência|Установка детали даёт {0} опыта",
        [Type.Engineer_Feedback] =
            "More materials for a while|Davantage de matériaux pour un temps|Più materiali per un po'|Eine Weile mehr Material|Más materiales por un tiempo|Mais materiais por um tempo|Временно больше материалов",
        [Type.Gearbox_Performance] =
            "New gearboxes: performance +{0}|Nouvelles boîtes : performance +{0}|Nuovi cambi: prestazioni +{0}|Neue Getriebe: Leistung +{0}|Cajas nuevas: rendimiento +{0}|Câmbios novos: desempenho +{0}|Новые коробки передач: скорость +{0}",
        [Type.Custom_Engine_Staff] =
            "Custom engine needs {0} fewer people|Votre moteur : −{0} personnes|Il tuo motore: −{0} persone|Eigener Motor braucht {0} Leute weniger|Tu motor: −{0} personas|Seu motor: −{0} pessoas|Своему мотору нужно на {0} чел. меньше",
        [Type.Suspension_Performance] =
            "New suspension: performance +{0}|Nouvelles suspensions : performance +{0}|Nuove sospensioni: prestazioni +{0}|Neue Aufhängung: Leistung +{0}|Suspensión nueva: rendimiento +{0}|Suspensão nova: desempenho +{0}|Новая подвеска: скорость +{0}",
        [Type.All_Parts_Durability] =
            "All parts wear {0}% less|Usure des pièces −{0} %|Usura dei pezzi −{0}%|Alle Teile verschleißen {0} % weniger|Desgaste de piezas −{0} %|Desgaste das peças −{0}%|Износ деталей −{0} %",
    };

    /// <summary>The social media posts that appear when the first project with a bonus is started.</summary>
    private static readonly Dictionary<Type, Source> TweetForFirstProjectWithBonus = new()
    {
        [Type.Faster_Pitstop] = Source.ProjectStartedPitCrew,
        [Type.Driver_XP_Per_Race] = Source.ProjectStartedPersonalTrainers,
        [Type.Staff_Cost_Pct] = Source.ProjectStartedStaffCatering,
        [Type.Brakes_Cost_Pct] = Source.ProjectStartedBrakesSpecialist,
        [Type.Engineer_Slot] = Source.ProjectStartedTechnicalTalentScout,
        [Type.Driver_Upgrade_Cost] = Source.ProjectStartedFitnessCentre,
        [Type.Extra_Patience] = Source.ProjectStartedWelcomeBriefings,
        [Type.Brakes_Durability] = Source.ProjectStartedMechanicalSpecialist,
        [Type.Motivated_Trait] = Source.ProjectStartedSportsPsychologist,
        [Type.Sponsor_Income] = Source.ProjectStartedMarketingDepartment,
        [Type.Engineer_Length] = Source.ProjectStartedStaffHousing,
        [Type.Part_Staff_Cost] = Source.ProjectStartedHRDepartment,
        [Type.Fuel_Efficiency] = Source.ProjectStartedAerodynamicist,
        [Type.Sponsor_Slot_5] = Source.ProjectStartedSponsorLiaison,
        [Type.Gearbox_Cost_Pct] = Source.ProjectStartedGearboxSpecialists,
        [Type.Driver_Trait_Chance] = Source.ProjectStartedPostRaceEntertainment,
        [Type.Negotiate_Car_Quality] = Source.ProjectStartedCustomisableChassis,
        [Type.Marketing_Tour] = Source.ProjectStartedMarketingTour,
        [Type.Engine_Modes] = Source.ProjectStartedEngineModes,
        [Type.Gearbox_Durability] = Source.ProjectStartedMechanicalTeams,
        [Type.Sponsor_Income_Paddock] = Source.ProjectStartedHospitalityTeam,
        [Type.Engine_Traits] = Source.ProjectStartedEngineTraits,
        [Type.Suspension_Cost_Pct] = Source.ProjectStartedSuspensionSpecialists,
        [Type.Worn_Damage] = Source.ProjectStartedRepairingBays,
        [Type.Intense_Training] = Source.ProjectStartedIntenseTraining,
        [Type.Projects_Staff_Pct] = Source.ProjectStartedTechicalRecruiters,
        [Type.Engineer_Hire_Level] = Source.ProjectStartedUniversityTalentScouts,
        [Type.Suspension_Durability] = Source.ProjectStartedTechnicalRecruiters,
        [Type.Brakes_Performance] = Source.ProjectStartedGreatEngineers,
        [Type.Driver_XP_Part_Built] = Source.ProjectStartedPostRaceDebriefs,
        [Type.Engineer_Feedback] = Source.ProjectStartedEngineerFeedback,
        [Type.Gearbox_Performance] = Source.ProjectStartedExcellentEngineers,
        [Type.Custom_Engine_Staff] = Source.ProjectStartedLabRecruiters,
        [Type.Suspension_Performance] = Source.ProjectStartedEpicEngineers,
        [Type.All_Parts_Durability] = Source.ProjectStartedLegendaryEngineers,
    };

    /// <summary>
    /// The social media posts that appear when a second or third project with the same bonus is started.
    /// </summary>
    private static readonly Dictionary<Type, Source[]> TweetsForLaterProjectsWithBonus = new()
    {
        [Type.Driver_XP_Per_Race] = [Source.ProjectStartedDriverBonusScheme, Source.ProjectStartedRegulatedDiets],
        [Type.Engineer_Slot] = [Source.ProjectStartedAdvancedJobListings],
        [Type.Driver_Upgrade_Cost] = [Source.ProjectStartedPreliminaryNegotiations],
        [Type.Sponsor_Income] = [Source.ProjectStartedHQTours, Source.ProjectStartedLegalTeam],
        [Type.Engineer_Length] = [Source.ProjectStartedNegotiationTraining],
        [Type.Fuel_Efficiency] = [Source.ProjectStartedCorporateAttorneys],
        [Type.Sponsor_Slot_5] = [Source.ProjectStartedSponsorReps],
    };

    public static ProjectDataAsset Projects(TranslationSheetBuilder texts)
    {
        var asset = new ProjectDataAsset();
        var projectCounts = new Dictionary<Type, int>();
        Project[] previousProjects = [];
        for (var level = 1; level <= ProjectsByHeadquartersLevel.Length; level++)
        {
            var row = ProjectsByHeadquartersLevel[level - 1].Select((entry, column) =>
            {
                var family = GetFirstLevelOfBonus(entry.Bonus);
                var effect = BonusDescriptions[family];
                var earlierProjectCount = projectCounts.GetValueOrDefault(family);
                projectCounts[family] = earlierProjectCount + 1;
                return new Project
                {
                    id = 10 * level + column, name = texts.Add(HeadquartersProjectNamesByBonus[family]),
                    desc = texts.Add(effect, entry.Value, entry.Value / 10.0),
                    icon = HeadquartersBonusIcons.Name($"{family}"), hqLvl = level, buildTimeMins = 5 + 5 * level,
                    staff = 5 + 3 * level,
                    cost = RoundToTwoSignificantDigits(200 * Math.Pow(PrizeGrowthPerChampionship, 2 * level)
                        * GetLateCareerCostFactor(Math.Min(3 * level + 1, ChampionshipsBeforeEndGame), 0.5)),
                    bonus = (int)entry.Bonus, bonusVal = entry.Value,
                    tweet = (int)(earlierProjectCount == 0
                        ? TweetForFirstProjectWithBonus[family]
                        : TweetsForLaterProjectsWithBonus[family][earlierProjectCount - 1]),
                    parent = previousProjects.Length == 0
                        ? -1
                        : previousProjects[Math.Min(column, previousProjects.Length - 1)].id,
                };
            }).ToArray();
            asset.Projects.AddRange(row);
            previousProjects = row;
        }
        return asset;
    }

    public static EngineerBalanceData BuildEngineers(TranslationSheetBuilder texts)
    {
        return new()
        {
            bonuses =
            [
                CreateBonus(0, Type.Engineer_No_Bonus, 0,
                    "No speciality|Aucune spécialité|Nessuna specialità|Keine Besonderheit|Sin especialidad|Sem especialidade|Без специализации"),
                CreateBonus(1, Type.Driver_Qualifying_Positive, 2,
                    "Qualifying +{0}|Qualification +{0}|Qualifica +{0}|Qualifying +{0}|Clasificación +{0}|Classificação +{0}|Квалификация +{0}"),
                CreateBonus(2, Type.Driver_Smoothness_Positive, 2,
                    "Smoothness +{0}|Souplesse +{0}|Fluidità +{0}|Feingefühl +{0}|Suavidad +{0}|Suavidade +{0}|Плавность +{0}"),
                CreateBonus(3, Type.Driver_Overtaking_Positive, 2,
                    "Overtaking +{0}|Dépassement +{0}|Sorpasso +{0}|Überholen +{0}|Adelantar +{0}|Ultrapassagem +{0}|Обгоны +{0}"),
                CreateBonus(4, Type.Driver_Race_Positive, 2,
                    "Race pace +{0}|Rythme +{0}|Passo gara +{0}|Renntempo +{0}|Ritmo +{0}|Ritmo +{0}|Темп +{0}"),
                CreateBonus(5, Type.Driver_RaceStarts_Positive, 3,
                    "Starts +{0}|Départs +{0}|Partenze +{0}|Starts +{0}|Salidas +{0}|Largadas +{0}|Старты +{0}"),
                CreateBonus(6, Type.Parts_Cost_Increase, 10,
                    "Parts cost {0}% more|Pièces : coût +{0} %|Pezzi: costo +{0}%|Teile {0} % teurer|Piezas {0} % más caras|Peças {0}% mais caras|Детали дороже на {0} %",
                    -30),
                CreateBonus(7, Type.Parts_Extra_Staff, 1,
                    "Parts need {0} more person|Pièces : +{0} personne|Pezzi: +{0} persona|Teile brauchen {0} Person mehr|Piezas: +{0} persona|Peças: +{0} pessoa|Деталям нужно на {0} чел. больше",
                    -30),
                CreateBonus(8, Type.Driver_Overtaking_Negative, 2,
                    "Overtaking −{0}|Dépassement −{0}|Sorpasso −{0}|Überholen −{0}|Adelantar −{0}|Ultrapassagem −{0}|Обгоны −{0}",
                    -30),
            ],
        };

        // An engineer with a weakness is cheaper. His extraCost is negative: −10 means that he costs 10% less.
        EngineerBonus CreateBonus(int id, Type bonus, int value, string text, int extraCost = 0)
        {
            var key = texts.Add(text, value);
            return new()
            {
                id = id, nameID = key, description = key, icon = HeadquartersBonusIcons.Name($"{bonus}"),
                bonus = (int)bonus, value = value, extraCost = extraCost, isNegTrait = extraCost < 0,
                weight = id != 0 && extraCost < 0 ? 4 : 8,
            };
        }
    }

    public static SponsorsDataAsset BuildSponsors()
    {
        var asset = new SponsorsDataAsset();
        int[] minutes = [10, 15, 20, 30, 40, 60];
        for (var tier = 0; tier < minutes.Length; tier++)
        {
            asset.Timings.Add(new() { tier = tier, seriesTimes = [.. Enumerable.Repeat(60 * minutes[tier], 7)] });
            // Creates each offer for three sponsors, so that a tier's offers don't always come from the same ones.
            for (var logo = 0; logo < 3; logo++)
                foreach (var tokens in new[] { false, true })
                    asset.Objectives.Add(new()
                    {
                        ID = 100 * tier + 10 * logo + (tokens ? 1 : 0),
                        logoID = (tier * 6 + logo * 2 + (tokens ? 1 : 0)) % 12, tier = tier,
                        seriesData =
                        [
                            .. Enumerable.Range(0, 7).Select(series => new SponsorSeriesData
                            {
                                money = RoundToTwoSignificantDigits((tokens ? 0.3 : 0.9 + 0.4 * tier)
                                    * GetTypicalWinPrize(series)),
                                tokens = tokens ? 2 + tier : 1,
                            })
                        ],
                    });
        }
        return asset;
    }
}
