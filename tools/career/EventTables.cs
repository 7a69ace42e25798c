/*
 * Builds the configuration of two three-day events, one paid by points collected and one paid by
 * final place with a choice of lent teams. Build is the entry point and returns the whole asset,
 * whose tables refer to each other by the event IDs. Every translated text goes through the given
 * TextSheet, and the asset keeps what Add returns. The lent teams live in one shared static array,
 * which starts without names and descriptions. Introduce writes these into it during Build, so the
 * names must not be read before that.
 */
using Career;

namespace CareerTool;

/// <summary>Races that are held for some days only. When one is held, the configuration says that is published then.</summary>
public static class EventTables
{
    /// <summary>
    /// Each ID links an event's rows across the tables: the event, its championship, its rewards
    /// and its texts. The championship's rewardID repeats the same number, so a new event needs its
    /// own number in all of these places.
    /// </summary>
    private const int RainTrophy = 1, GuestSeats = 2;

    /// <summary>A lent team is known by its livery.</summary>
    private static readonly EventSelectTeamData[] Guests =
    [
        Team(223, ["DL124"], ["DL130"], "ML1", "MR1"), Team(225, ["DL127"], ["DL123"], "MR2", "ML2"), Team(226, ["DL128"], ["DL126"], "ML4", "MR4"),
    ];

    /// <summary>
    /// One number serves as both team ID and livery ID, so two guests cannot share a livery without
    /// also sharing a team ID. The name and description stay unset here, because the description
    /// needs a TextSheet.
    /// </summary>
    private static EventSelectTeamData Team(int livery, string[] first, string[] second, string firstStrategy, string secondStrategy) => new()
    {
        teamID = livery, liveryID = livery, carType = "Mixed", driversCar1 = first, driversCar2 = second, strategyCar1 = firstStrategy, strategyCar2 = secondStrategy,
    };

    /// <summary>
    /// The order of the assignments matters, because initializers run from top to bottom.
    /// EventsTeamsData calls Introduce, and EventsLocalTeamData then copies the team names that it
    /// wrote; the other way round, the first build would copy unset names. The teamIds can be read
    /// earlier, since Team sets them. Logos go by position, so a fourth guest needs a fourth logo,
    /// or the index fails. The payment "Exhibition0" is the table that Ladder.Build creates for
    /// series 0.
    /// </summary>
    public static EventDataAsset Build(TextSheet texts) => new()
    {
        EventsData = [new() { id = RainTrophy, name = "Rain Trophy", durationDays = 3 }, new() { id = GuestSeats, name = "Guest Seats", durationDays = 3 }],
        EventsChampionshipData =
        [
            new()
            {
                // Three circuits stand against a duration of three days, and the players' text
                // promises another circuit each day. Change the duration, the list and the texts
                // together.
                id = RainTrophy, name = "Rain Trophy", carType = "Mixed", pointDist = GameEnums.PointsDistribution.All, feeTokens = 2,
                rewardStructure = EventRewardStructureType.Ladder, rewardID = RainTrophy, races = [new() { circuit = 2 }, new() { circuit = 13 }, new() { circuit = 8 }],
                raceRotation = EventRaceRotationType.Daily, ruleset = Ladder.ThreeCompounds, waitTime = 120,
            },
            new()
            {
                // Stars win nearly every race, so a place pays little and only the board pays much.
                id = GuestSeats, name = "Guest Seats", carType = "Mixed", pointDist = GameEnums.PointsDistribution.All, feeTokens = 2, perRacePayment = "Exhibition0",
                rewardStructure = EventRewardStructureType.Leaderboard, rewardID = GuestSeats, races = [new() { circuit = 5 }, new() { circuit = 16 }, new() { circuit = 20 }],
                raceRotation = EventRaceRotationType.Daily, ruleset = Ladder.ThreeCompounds, waitTime = 120, hasTeamSelect = true, teamIds = [.. Guests.Select(team => team.teamID)],
            },
        ],
        EventsTeamsData = Introduce(texts),
        EventsLocalTeamData = [.. Guests.Select((team, i) => new EventLocalTeamDataEntry { teamID = team.teamID, teamName = team.teamName, logo = new[] { "crown", "flag", "star" }[i] })],
        LeaderboardRewards =
        [
            new()
            {
                // The brackets run from best to worst, and Bottom25 begins where Top75 ends, so no
                // part of the board is left without a reward.
                id = GuestSeats, brackets =
                [
                    new() { bracketType = EventBracketPercentage.Top1, money = 1500, tokens = 20 }, new() { bracketType = EventBracketPercentage.Top10, money = 900, tokens = 12 },
                    new() { bracketType = EventBracketPercentage.Top50, money = 500, tokens = 6 }, new() { bracketType = EventBracketPercentage.Top75, money = 300, tokens = 3 },
                    new() { bracketType = EventBracketPercentage.Bottom25, money = 200, tokens = 2 },
                ],
            },
        ],
        LadderRewards =
        [
            new()
            {
                // The thresholds rise, and each value is a string whose unit depends on
                // rewardType: "500" is cash, "5" is tokens. In the points table All, a win gives
                // 25 points and the last of 20 places gives 2. Two wins therefore make 50 and pass
                // the first level, while the last level takes ten wins.
                id = RainTrophy, levels =
                [
                    new() { pointsRequired = 40, rewardType = EventRewardType.Cash, value = "500" }, new() { pointsRequired = 90, rewardType = EventRewardType.PaddockTokens, value = "5" },
                    new() { pointsRequired = 160, rewardType = EventRewardType.Cash, value = "1500" }, new() { pointsRequired = 250, rewardType = EventRewardType.PaddockTokens, value = "15" },
                ],
            },
        ],
        EventsLocalData =
        [
            new()
            {
                // Each text holds seven languages separated by "|", in the order English, French,
                // Italian, German, Spanish, Portuguese, Russian. A new text must keep this order.
                // Both events have three feature boxes and three feature texts.
                eventID = RainTrophy, logo = "rain", featureBoxIDs = [0, 1, 2],
                eventName = texts.Add("Rain Trophy|Trophée de la pluie|Trofeo della pioggia|Regenpokal|Trofeo de la lluvia|Troféu da chuva|Кубок дождя"),
                description_LocID = texts.Add("Three days on circuits where the weather has the last word.|Trois jours sur des circuits où la météo a le dernier mot.|Tre giorni su circuiti dove decide il tempo.|Drei Tage auf Strecken, auf denen das Wetter entscheidet.|Tres días en circuitos donde manda el tiempo.|Três dias em circuitos onde o tempo decide.|Три дня на трассах, где всё решает погода."),
                features_LocID =
                [
                    texts.Add("Another circuit each day|Un autre circuit chaque jour|Ogni giorno un altro circuito|Jeden Tag eine andere Strecke|Otro circuito cada día|Outro circuito a cada dia|Каждый день новая трасса"),
                    texts.Add("Race as often as you like|Courez autant que vous voulez|Corri quanto vuoi|Fahr, so oft du willst|Corre cuanto quieras|Corra quanto quiser|Гоняйтесь сколько хотите"),
                    texts.Add("Points bring extra pay|Les points rapportent en plus|I punti portano premi extra|Punkte bringen Extrageld|Los puntos dan premios extra|Os pontos dão prêmios extras|Очки приносят доплату"),
                ],
            },
            new()
            {
                eventID = GuestSeats, logo = "crown", featureBoxIDs = [0, 1, 2],
                eventName = texts.Add("Guest Seats|Volants d’invités|Piloti ospiti|Gaststart|Pilotos invitados|Volantes convidados|Гостевые места"),
                description_LocID = texts.Add("Three famous crews lend you their drivers and their colours for three days.|Trois écuries célèbres vous prêtent leurs pilotes et leurs couleurs pendant trois jours.|Tre team famosi ti prestano piloti e colori per tre giorni.|Drei berühmte Teams leihen dir drei Tage lang ihre Fahrer und Farben.|Tres equipos famosos te prestan sus pilotos y colores durante tres días.|Três equipes famosas emprestam seus pilotos e cores por três dias.|Три знаменитые команды на три дня одолжат вам пилотов и цвета."),
                features_LocID =
                [
                    texts.Add("Choose one of three teams|Choisissez une écurie sur trois|Scegli uno di tre team|Wähle eines von drei Teams|Elige uno de tres equipos|Escolha uma de três equipes|Выберите одну из трёх команд"),
                    texts.Add("Race as often as you like|Courez autant que vous voulez|Corri quanto vuoi|Fahr, so oft du willst|Corre cuanto quieras|Corra quanto quiser|Гоняйтесь сколько хотите"),
                    texts.Add("Your place pays at the end|Votre place rapporte à la fin|Alla fine paga il piazzamento|Am Ende zahlt sich dein Platz aus|Al final se premia tu puesto|Sua posição paga no fim|Место оплатят в конце"),
                ],
            },
        ],
    };

    private static EventSelectTeamData[] Introduce(TextSheet texts)
    {
        // Names and descriptions belong to the guests by position, so the first of each goes to
        // livery 223. Reordering Guests means reordering both lists. The names are the same in all
        // languages and bypass the TextSheet.
        string[] names = ["Evergold Squadra", "Harbour Lights", "Nordlicht Works"], words =
        [
            "Fast on one lap. The tyres pay for it.|Rapides sur un tour. Les pneus paient.|Veloci sul giro secco. Pagano le gomme.|Schnell auf einer Runde. Dafür zahlen die Reifen.|Rápidos a una vuelta. Lo pagan los neumáticos.|Rápidos em uma volta. Os pneus pagam.|Быстры на одном круге. Платят шины.",
            "Patient, and hard to pass.|Patients et difficiles à dépasser.|Pazienti e difficili da superare.|Geduldig und schwer zu überholen.|Pacientes y difíciles de adelantar.|Pacientes e difíceis de ultrapassar.|Терпеливы, и обойти их трудно.",
            "They attack from the first corner.|Ils attaquent dès le premier virage.|Attaccano dalla prima curva.|Sie greifen ab der ersten Kurve an.|Atacan desde la primera curva.|Atacam desde a primeira curva.|Атакуют с первого поворота.",
        ];
        // The loop follows the length of Guests, so a guest without a name or description here
        // ends in an index error. Each build registers the descriptions again and overwrites the
        // previous IDs, which come from the sheet passed in.
        for (var i = 0; i < Guests.Length; i++)
            (Guests[i].teamName, Guests[i].descriptionID) = (names[i], texts.Add(words[i]));
        // This is the static array itself, not a copy, which is why Build finds the names in
        // Guests afterwards.
        return Guests;
    }
}
