using Career;
using static VLTShared.Circuit.ECircuit;
using Circuit = VLTShared.Circuit;

namespace CareerTool;

/// <summary>
/// Generates the events, which last for a few days each. Every week has a different one, in the
/// order in which they are created here, unless the service's operator has published another event.
/// </summary>
public static class WeeklyRacingEventGenerator
{
    private const int RainFestivalEventId = 1,
        GuestSeatsEventId = 2,
        KnockoutCupEventId = 3,
        ElectricSeriesEventId = 4,
        BackToFrontEventId = 5,
        StreetWeekEventId = 6;

    /// <summary>The length of an event in days, from Tuesday to Sunday. On Monday the next one is announced.</summary>
    private const int Days = 6;

    private const string DailyCircuitText =
            "A different circuit each day|Un autre circuit chaque jour|Ogni giorno un altro circuito|Jeden Tag eine andere Strecke|Otro circuito cada día|Outro circuito a cada dia|Каждый день новая трасса",
        PointRewardsText =
            "Points earn tokens, a motto and a livery|Les points rapportent jetons, devise et livrée|I punti danno gettoni, un motto e una livrea|Punkte bringen Token, Motto und Lackierung|Los puntos dan fichas, lema y decoración|Pontos dão fichas, lema e pintura|Очки дают жетоны, девиз и раскраску",
        PointsAsStarsText =
            "Each point is a star for the event shop|Chaque point est une étoile à dépenser|Ogni punto è una stella da spendere|Jeder Punkt ist ein Stern für den Event-Shop|Cada punto es una estrella para la tienda|Cada ponto é uma estrela para a loja|Каждое очко — звезда для магазина событий";

    /// <summary>The teams that an event lends to players. Their IDs are those of their liveries.</summary>
    private static readonly EventSelectTeamData[] SelectableEventTeams =
    [
        Team(223, ["DL124"], ["DL130"], "ML1", "MR1"),
        Team(225, ["DL127"], ["DL123"], "MR2", "ML2"),
        Team(226, ["DL128"], ["DL126"], "ML4", "MR4"),
    ];

    /// <summary>
    /// The opponents in events in which players race with a lent team. Together with
    /// <see cref="SelectableEventTeams"/>, they fill the grid. No driver is in two of these teams.
    /// </summary>
    private static readonly EventSelectTeamData[] EventOpponentTeams =
    [
        Team(221, ["DL132"], ["DE115"], "ML7", "MR7"),
        Team(222, ["DL131"], ["DE111"], "ML4", "MR2"),
        Team(224, ["DL129"], ["DE106"], "ML1", "MR5"),
        Team(227, ["DL118"], ["DL116"], "ML8", "MR1"),
        Team(228, ["DL125"], ["DL120"], "ML6", "MR4"),
        Team(195, ["DL122"], ["DL121"], "ML5", "MR6"),
        Team(196, ["DL112"], ["DL117"], "ML2", "MR8"),
    ];

    private static EventSelectTeamData Team(int livery, string[] driversOfFirstCar, string[] driversOfSecondCar,
        string strategyOfFirstCar, string strategyOfSecondCar) => new()
    {
        teamID = livery, liveryID = livery, carType = "Mixed", driversCar1 = driversOfFirstCar,
        driversCar2 = driversOfSecondCar, strategyCar1 = strategyOfFirstCar, strategyCar2 = strategyOfSecondCar,
    };

    public static EventDataAsset Build(TranslationSheetBuilder texts)
    {
        var asset = new EventDataAsset
        {
            EventsTeamsData = [.. AddTextsToSelectableTeams(texts), .. EventOpponentTeams],
            EventsLocalTeamData =
            [
                .. SelectableEventTeams.Select((team, i) =>
                    new EventLocalTeamDataEntry
                        { teamID = team.teamID, teamName = team.teamName, logo = new[] { "crown", "flag", "star" }[i] })
            ],
            StoreRewards = [new() { id = 1, storeName = ShopRules.EventStoreId }],
            LeaderboardRewards =
            [
                new()
                {
                    id = GuestSeatsEventId, brackets =
                    [
                        new()
                        {
                            bracketType = EventBracketPercentage.Top1, tokens = 30,
                            rewards =
                            [
                                CreateCosmeticReward(EventRewardType.Livery, 232),
                                CreateCosmeticReward(EventRewardType.Motto, 34)
                            ]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top10, tokens = 20,
                            rewards =
                            [
                                CreateCosmeticReward(EventRewardType.Livery, 232),
                                CreateCosmeticReward(EventRewardType.Motto, 34)
                            ]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top25, tokens = 14,
                            rewards = [CreateCosmeticReward(EventRewardType.Livery, 232)]
                        },
                        new()
                        {
                            bracketType = EventBracketPercentage.Top50, tokens = 9,
                            rewards = [CreateCosmeticReward(EventRewardType.Motto, 34)]
                        },
                        new() { bracketType = EventBracketPercentage.Top75, tokens = 5 },
                        new() { bracketType = EventBracketPercentage.Bottom25, tokens = 3 },
                    ],
                },
            ],
            LadderRewards =
            [
                CreateRewardsForEventPoints(RainFestivalEventId, 33, 230),
                CreateRewardsForEventPoints(KnockoutCupEventId, 32, 229),
                CreateRewardsForEventPoints(StreetWeekEventId, 35, 234)
            ],
        };

        Hold(KnockoutCupEventId, "Knockout Cup", "warning",
            [(Guildford, 1), (Milan, 1), (Munich, 0), (Ardennes, 1), (Yokohama, 1), (Phoenix, 1)],
            Ladder.EliminationRulesetId, EventRewardStructureType.Ladder,
            "Knockout Cup|Coupe à élimination|Coppa a eliminazione|K.-o.-Pokal|Copa eliminatoria|Copa eliminatória|Кубок на выбывание",
            "Lap by lap, the cars at the back are knocked out. Nobody waits for the last stint here.|Tour après tour, les dernières voitures sont éliminées. Ici, personne n’attend le dernier relais.|Giro dopo giro le ultime auto vengono eliminate. Qui nessuno aspetta l’ultimo stint.|Runde für Runde scheiden die Letzten aus. Auf den letzten Stint wartet hier keiner.|Vuelta a vuelta, los últimos quedan eliminados. Aquí nadie espera a la última tanda.|Volta a volta, os últimos são eliminados. Aqui ninguém espera o último stint.|Круг за кругом последние машины покидают гонку. Ждать последнего отрезка здесь некогда.",
            "Only five cars start the last lap|Cinq voitures seulement au dernier tour|Solo cinque auto all’ultimo giro|Nur fünf Autos fahren die letzte Runde|Solo cinco coches en la última vuelta|Só cinco carros na última volta|На последний круг выйдут пять машин",
            "A warning sign marks who is in danger|Un signal montre qui est en danger|Un segnale mostra chi rischia|Ein Warnzeichen zeigt, wer in Gefahr ist|Una señal marca quién corre peligro|Um sinal mostra quem corre perigo|Знак покажет, кто под угрозой",
            DailyCircuitText, PointRewardsText);
        Hold(RainFestivalEventId, "Rain Festival", "rain",
            [(Ardennes, 0), (StewartIsland, 0), (Singapore, 0), (Noordwijk, 0), (Yokohama, 0), (Vancouver, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Ladder,
            "Rain Festival|Festival de la pluie|Festival della pioggia|Regenfest|Festival de la lluvia|Festival da chuva|Фестиваль дождя",
            "Six days without a dry race. Whoever changes tyres at the right moment wins.|Six jours sans course au sec. Qui change de pneus au bon moment gagne.|Sei giorni senza una gara asciutta. Vince chi cambia gomme al momento giusto.|Sechs Tage, an denen kein Rennen trocken bleibt. Wer im richtigen Moment die Reifen wechselt, gewinnt.|Seis días sin una carrera en seco. Gana quien cambia de neumáticos a tiempo.|Seis dias sem corrida no seco. Vence quem troca os pneus na hora certa.|Шесть дней без сухих гонок. Выиграет тот, кто вовремя сменит шины.",
            "Rain in every race|De la pluie à chaque course|Pioggia in ogni gara|Regen in jedem Rennen|Lluvia en cada carrera|Chuva em toda corrida|Дождь в каждой гонке",
            "The forecast says when|Les prévisions disent quand|Le previsioni dicono quando|Die Vorhersage sagt, wann er kommt|La previsión dice cuándo llega|A previsão diz quando ela vem|Когда пойдёт дождь, скажет прогноз",
            DailyCircuitText, PointRewardsText).isWet = true;
        var electricSeriesEvent = Hold(ElectricSeriesEventId, "Electric Series", "instant",
            [(Tempelhof, 1), (Paris, 0), (Vancouver, 0), (Sochi, 0), (Munich, 0), (Monaco, 0)],
            Ladder.ElectricRulesetId, EventRewardStructureType.Store,
            "Electric Series|Trophée électrique|Serie elettrica|Elektroserie|Serie eléctrica|Série elétrica|Электросерия",
            "Electric cars and no pit stops. Two boosts decide when you pass.|Des voitures électriques et aucun arrêt au stand. Deux boosts décident des dépassements.|Auto elettriche, senza soste. Con due spinte decidi tu quando sorpassare.|Elektroautos und keine Boxenstopps. Zwei Boosts entscheiden, wann du vorbeikommst.|Coches eléctricos y sin paradas. Dos impulsos deciden cuándo adelantas.|Carros elétricos, sem paradas. Dois impulsos decidem a ultrapassagem.|Электромобили и никаких пит-стопов. Когда обгонять, решают два ускорения.",
            "Attack mode: leave the line once, then go faster|Mode attaque : sortez de la trajectoire, puis accélérez|Modalità attacco: esci di traiettoria, poi vai più forte|Angriffsmodus: einmal von der Ideallinie, dann schneller|Modo ataque: sal de la trazada y luego ve más rápido|Modo ataque: saia do traçado uma vez e ande mais rápido|Режим атаки: сойдите с траектории один раз — и станете быстрее",
            "Fan boost: once, from lap 3 on|Boost des fans : une fois, dès le tour 3|Spinta dei tifosi: una volta, dal giro 3|Fanboost: einmal, ab Runde 3|Impulso de la afición: una vez, desde la vuelta 3|Impulso dos fãs: uma vez, a partir da volta 3|Фанбуст: один раз, с 3-го круга",
            DailyCircuitText, PointsAsStarsText);
        electricSeriesEvent.carType = "FormulaE";
        electricSeriesEvent.rewardID = 1;
        var guestSeatsEvent = Hold(GuestSeatsEventId, "Guest Seats", "crown",
            [(Milan, 0), (Monaco, 0), (StewartIsland, 0), (Tondela, 0), (Sydney, 0), (Bahrain, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Leaderboard,
            "Guest Seats|Invités au volant|Piloti ospiti|Gaststart|Pilotos invitados|Pilotos convidados|Пилоты-гости",
            "Three famous crews lend you their drivers and their colours.|Trois écuries célèbres vous prêtent leurs pilotes et leurs couleurs.|Tre team famosi ti prestano piloti e colori.|Drei berühmte Teams leihen dir ihre Fahrer und Farben.|Tres equipos famosos te prestan sus pilotos y colores.|Três equipes famosas emprestam seus pilotos e cores.|Три знаменитые команды одолжат вам пилотов и цвета.",
            "Choose one of three teams|Choisissez l’une des trois écuries|Scegli uno dei tre team|Wähle eines von drei Teams|Elige entre tres equipos|Escolha uma entre três equipes|Выберите одну из трёх команд",
            "Points from every race add up|Tous les points comptent au classement|Tutti i punti contano in classifica|Alle Rennen zählen zusammen|Los puntos de cada carrera se suman|Todos os pontos contam na tabela|Очки всех гонок складываются",
            DailyCircuitText,
            "Prizes for your final place|Des prix selon votre place finale|Alla fine paga il piazzamento|Am Ende zahlt sich dein Platz aus|Al final se premia tu puesto|Prêmios pela posição final|Призы за итоговое место");
        // Pays little for single races, because the lent drivers win nearly
        // all of them. The final place on the leaderboard pays more.
        guestSeatsEvent.perRacePayment = "Exhibition0";
        guestSeatsEvent.hasTeamSelect = true;
        guestSeatsEvent.teamIds = [.. SelectableEventTeams.Select(team => team.teamID)];
        var backToFrontEvent = Hold(BackToFrontEventId, "Back to Front", "back",
            [(Milan, 0), (Beijing, 0), (Mexico, 0), (Bahrain, 0), (Tondela, 0), (Doha, 0)],
            Ladder.ThreeCompoundsReverseGridRulesetId, EventRewardStructureType.Store,
            "Back to Front|Le monde à l’envers|Tutto al contrario|Verkehrte Welt|El mundo al revés|Mundo invertido|Всё наоборот",
            "The slowest start at the front, the fastest at the back. There’s a lot of passing to do.|Les plus lents partent devant, les plus rapides derrière. Il y a du monde à doubler.|I più lenti partono davanti, i più veloci dietro. C’è molto da sorpassare.|Die Langsamsten starten vorn, die Schnellsten hinten. Es gibt viel zu überholen.|Los más lentos salen delante, los más rápidos detrás. Hay mucho que adelantar.|Os mais lentos largam na frente, os mais rápidos atrás. Vai ter muita ultrapassagem.|Самые медленные стартуют первыми, самые быстрые — последними. Обгонять придётся многих.",
            "The grid is reversed|La grille est inversée|La griglia è invertita|Die Startaufstellung ist umgedreht|La parrilla está invertida|O grid é invertido|Старт в обратном порядке",
            "Each day’s first race is free|Première course du jour gratuite|La prima gara del giorno è gratis|Das erste Rennen am Tag ist gratis|La primera del día es gratis|A primeira do dia é grátis|Первая гонка дня бесплатна",
            DailyCircuitText, PointsAsStarsText);
        backToFrontEvent.isEventCurrencyPayment = true;
        backToFrontEvent.feeTokens = 10;
        backToFrontEvent.rewardID = 1;
        Hold(StreetWeekEventId, "Street Week", "flag",
            [(Monaco, 0), (Singapore, 0), (Paris, 0), (Rome, 0), (Sochi, 0), (Tempelhof, 0)],
            Ladder.ThreeCompoundsRulesetId, EventRewardStructureType.Ladder,
            "Street Week|Semaine en ville|Settimana in città|Stadtwoche|Semana urbana|Semana nas ruas|Городская неделя",
            "Six cities close their streets for you. Between walls, nothing beats a good place on the grid.|Six villes ferment leurs rues pour vous. Entre les murs, la place sur la grille compte avant tout.|Sei città chiudono le strade per te. Tra i muri conta soprattutto il posto in griglia.|Sechs Städte sperren ihre Straßen für dich. Zwischen Mauern zählt vor allem der Startplatz.|Seis ciudades cierran sus calles para ti. Entre muros, nada vale más que salir delante.|Seis cidades fecham as ruas para você. Entre muros, o que mais vale é o lugar no grid.|Шесть городов перекроют для вас улицы. Между стенами важнее всего место на решётке.",
            "Street circuits only|Des circuits urbains seulement|Solo circuiti cittadini|Nur Stadtkurse|Solo circuitos urbanos|Só circuitos de rua|Только городские трассы",
            "Passing is hard between the walls|Doubler est difficile entre les murs|Tra i muri sorpassare è difficile|Überholen ist hier schwer|Entre muros cuesta adelantar|Entre muros é difícil ultrapassar|Между стенами трудно обгонять",
            DailyCircuitText, PointRewardsText);
        return asset;

        EventChampionshipData Hold(int id, string name, string iconName,
            (Circuit.ECircuit Circuit, int Layout)[] circuits, int rulesetId, EventRewardStructureType rewards,
            string title, string description, params string[] eventFeatureDescriptions)
        {
            var championship = new EventChampionshipData
            {
                id = id,
                name = name,
                carType = "Mixed",
                pointDist = GameEnums.PointsDistribution.All,
                feeTokens = 2,
                rewardStructure = rewards,
                rewardID = id,
                races =
                [
                    .. circuits.Select(race => new ChampionshipData.CircuitAndLayout
                        { circuit = (int)race.Circuit, layout = race.Layout })
                ],
                raceRotation = EventRaceRotationType.Daily,
                ruleset = rulesetId,
                waitTime = 120,
            };
            asset.EventsData =
            [
                .. asset.EventsData, new()
                {
                    id = id, name = name, enabled = true, announce = true, durationDays = Days,
                    repeatable = true, repeatOrder = asset.EventsData.Length, repeatDayOfWeek = DayOfWeek.Tuesday,
                }
            ];
            asset.EventsChampionshipData = [.. asset.EventsChampionshipData, championship];
            asset.EventsLocalData =
            [
                .. asset.EventsLocalData, new()
                {
                    eventID = id,
                    logo = iconName,
                    featureBoxIDs = [.. Enumerable.Range(0, eventFeatureDescriptions.Length)],
                    eventName = texts.Add(title),
                    description_LocID = texts.Add(description),
                    features_LocID = [.. eventFeatureDescriptions.Select(feature => texts.Add(feature))],
                }
            ];
            return championship;
        }
    }

    private static EventRewardItem CreateCosmeticReward(EventRewardType type, int id) =>
        new() { type = type, value = $"{id}" };

    /// <summary>
    /// The rewards for an event's points. A player who drives two or three races a day reaches the last reward.
    /// </summary>
    private static EventLadderRewardData CreateRewardsForEventPoints(int id, int motto, int livery) => new()
    {
        id = id, levels =
        [
            new() { pointsRequired = 40, rewardType = EventRewardType.PaddockTokens, value = "4" },
            new() { pointsRequired = 90, rewardType = EventRewardType.Motto, value = $"{motto}" },
            new() { pointsRequired = 150, rewardType = EventRewardType.PaddockTokens, value = "8" },
            new() { pointsRequired = 220, rewardType = EventRewardType.PaddockTokens, value = "12" },
            new() { pointsRequired = 300, rewardType = EventRewardType.Livery, value = $"{livery}" },
        ],
    };

    private static EventSelectTeamData[] AddTextsToSelectableTeams(TranslationSheetBuilder texts)
    {
        string[] teamNames = ["Evergold Squadra", "Harbour Lights", "Nordlicht Works"],
            descriptions =
            [
                "Fast on one lap. The tyres pay for it.|Rapides sur un tour. Les pneus paient.|Veloci sul giro secco. Pagano le gomme.|Schnell auf einer Runde. Dafür büßen die Reifen.|Rápidos a una vuelta. Lo pagan los neumáticos.|Rápidos em uma volta. Os pneus pagam a conta.|Быстры на одном круге. Расплачиваются шины.",
                "Patient, and hard to pass.|Patients et difficiles à dépasser.|Pazienti e difficili da superare.|Geduldig und schwer zu überholen.|Pacientes y difíciles de adelantar.|Pacientes e difíceis de ultrapassar.|Терпеливы, и обойти их трудно.",
                "They attack from the first corner.|Ils attaquent dès le premier virage.|Attaccano dalla prima curva.|Sie greifen ab der ersten Kurve an.|Atacan desde la primera curva.|Atacam desde a primeira curva.|Атакуют с первого поворота.",
            ];
        for (var i = 0; i < SelectableEventTeams.Length; i++)
        {
            SelectableEventTeams[i].teamName = teamNames[i];
            SelectableEventTeams[i].descriptionID = texts.Add(descriptions[i]);
        }
        return SelectableEventTeams;
    }
}
