using Career;

namespace CareerTool;

/// <summary>Races that are held for some days only. When one is held, the configuration says that is published then.</summary>
public static class EventTables
{
    private const int RainTrophy = 1;

    public static EventDataAsset Build(TextSheet texts) => new()
    {
        EventsData = [new() { id = RainTrophy, name = "Rain Trophy", durationDays = 3 }],
        EventsChampionshipData =
        [
            new()
            {
                id = RainTrophy, name = "Rain Trophy", carType = "Mixed", pointDist = GameEnums.PointsDistribution.All, feeTokens = 2,
                rewardStructure = EventRewardStructureType.Ladder, rewardID = RainTrophy, races = [new() { circuit = 2 }, new() { circuit = 13 }, new() { circuit = 8 }],
                raceRotation = EventRaceRotationType.Daily, ruleset = Ladder.ThreeCompounds, waitTime = 120,
            },
        ],
        LadderRewards =
        [
            new()
            {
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
                eventID = RainTrophy, logo = "rain", featureBoxIDs = [0, 1, 2],
                eventName = texts.Add("Rain Trophy|Trophée de la pluie|Trofeo della pioggia|Regentrophäe|Trofeo de la lluvia|Troféu da chuva|Кубок дождя"),
                description_LocID = texts.Add("Three days on circuits where the weather has the last word.|Trois jours sur des circuits où la météo a le dernier mot.|Tre giorni su circuiti dove decide il tempo.|Drei Tage auf Strecken, auf denen das Wetter entscheidet.|Tres días en circuitos donde manda el tiempo.|Três dias em circuitos onde o tempo decide.|Три дня на трассах, где всё решает погода."),
                features_LocID =
                [
                    texts.Add("Another circuit each day|Un autre circuit chaque jour|Ogni giorno un altro circuito|Jeden Tag eine andere Strecke|Otro circuito cada día|Outro circuito a cada dia|Каждый день новая трасса"),
                    texts.Add("Race as often as you like|Courez autant que vous voulez|Corri quanto vuoi|Fahr, so oft du willst|Corre cuanto quieras|Corra quanto quiser|Гоняйтесь сколько хотите"),
                    texts.Add("Points bring extra pay|Les points rapportent en plus|I punti portano premi extra|Punkte bringen Zulagen|Los puntos dan premios extra|Os pontos dão prêmios extras|Очки приносят доплату"),
                ],
            },
        ],
    };
}
