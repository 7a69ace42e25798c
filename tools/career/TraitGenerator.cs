using Career;

namespace CareerTool;

/// <summary>
/// All traits with their effects and texts. The data for cards,
/// remote configuration and simulation is generated from them.
/// </summary>
public sealed class TraitGenerator
{
    public readonly List<TraitText> TextsOfStatsTraits = [], TextsOfRaceTraits = [];
    public readonly List<StatsTraitBalanceData> StatsTraits = [];
    public readonly List<RaceTraitSharedLocal> TraitsWithRaceEffects = [];

    /// <summary>
    /// The permanent traits that any driver can have. Each exists in three strengths with
    /// successive numbers, which form a family. This is the first number of each family.
    /// </summary>
    private static readonly int[] WeakestVersionOfEachTrait = [1, 4, 7, 10, 13, 16, 37, 49, 43, 52, 40, 55, 46, 58, 61];

    private static readonly int[] WeakestVersionOfEachPrizeMoneyTrait = [28, 31, 34];

    // The texts of effects that both permanent and temporary traits have. Money is counted in thousands.
    private const string
        PrizeMoney =
            "Prize money +{0}K a race|Primes +{0}K par course|Premio +{0}K a gara|Preisgeld +{0}K je Rennen|Premio +{0}K por carrera|Prêmio +{0}K por corrida|Призовые +{0}K за гонку",
        ExperienceText =
            "Experience +{0}%|Expérience +{0} %|Esperienza +{0}%|Erfahrung +{0} %|Experiencia +{0} %|Experiência +{0}%|Опыт +{0} %",
        ContractRenewalText =
            "Renewal costs {0}% less|Prolongation : coût −{0} %|Rinnovo: costo −{0}%|Verlängerung {0} % billiger|Renovación {0} % más barata|Renovação {0}% mais barata|Продление дешевле на {0} %",
        ExtraMaterial =
            "Materials +{0} a race|Matériaux : +{0} par course|Materiali +{0} a gara|{0} × Zusatzmaterial je Rennen|Materiales +{0} por carrera|Materiais +{0} por corrida|Материалы +{0} за гонку";

    public static int[] GetPermanentTraits(int driver, int series)
    {
        var familyCount = WeakestVersionOfEachTrait.Length + 1;
        var family = driver % familyCount;
        var prizeMoneyTrait = series < 3 ? 0 : series < 5 ? 1 : 2;
        var first = family < WeakestVersionOfEachTrait.Length
            ? WeakestVersionOfEachTrait[family]
            : WeakestVersionOfEachPrizeMoneyTrait[prizeMoneyTrait];
        return [.. Enumerable.Range(first, 3).Select(number => TraitIds.GetTraitIDFromDesignString($"DS{number}"))];
    }

    public TraitGenerator(TranslationSheetBuilder texts)
    {
        Drivers(texts);
        Temporary(texts);
        Strategies(texts);
        Engines(texts);
    }

    private void Drivers(TranslationSheetBuilder texts)
    {
        int[] points = [3, 5, 8];
        AddTraitFamily(1, "OV", points,
            "Late braker|Freine tard|Frena tardi|Bremst spät|Frena tarde|Freia tarde|Поздно тормозит",
            "Overtaking +{0}|Dépassement +{0}|Sorpasso +{0}|Überholen +{0}|Adelantar +{0}|Ultrapassagem +{0}|Обгоны +{0}",
            "overtake");
        AddTraitFamily(4, "DF", points,
            "Wide shoulders|Larges épaules|Gomiti larghi|Macht sich breit|Saca los codos|Ombros largos|Широкие плечи",
            "Defending +{0}|Défense +{0}|Difesa +{0}|Verteidigen +{0}|Defensa +{0}|Defesa +{0}|Оборона +{0}", "defend");
        AddTraitFamily(7, "SM", points,
            "Soft hands|Main légère|Mano leggera|Leichte Hand|Guante de seda|Mãos leves|Мягкие руки",
            "Smoothness +{0}|Souplesse +{0}|Fluidità +{0}|Feingefühl +{0}|Suavidad +{0}|Suavidade +{0}|Плавность +{0}",
            "smooth");
        AddTraitFamily(10, "SP", points, "Metronome|Métronome|Metronomo|Metronom|Metrónomo|Metrônomo|Метроном",
            "Race pace +{0}|Rythme +{0}|Passo gara +{0}|Renntempo +{0}|Ritmo +{0}|Ritmo +{0}|Темп +{0}", "speed");
        AddTraitFamily(13, "QLY", points,
            "One-lap wonder|Un tour parfait|Giro perfetto|Eine perfekte Runde|Vuelta perfecta|Volta perfeita|Ас квалификаций",
            "Qualifying +{0}|Qualification +{0}|Qualifica +{0}|Qualifying +{0}|Clasificación +{0}|Classificação +{0}|Квалификация +{0}",
            "lap");
        AddTraitFamily(16, "RS", points,
            "Quick off the line|Départ éclair|Scatto al via|Blitzstart|Salida relámpago|Largada relâmpago|Мгновенный старт",
            "Starts +{0}|Départs +{0}|Partenze +{0}|Starts +{0}|Salidas +{0}|Largadas +{0}|Старты +{0}", "starts");

        const string crowdPullerText =
            "Crowd puller|Attire les foules|Piace al pubblico|Publikumsmagnet|Llena las gradas|Atrai público|Любовь публики";
        AddTraitFamily(28, "PRZMNY", [8, 12, 16], crowdPullerText, PrizeMoney, "cash");
        AddTraitFamily(31, "PRZMNY", [30, 45, 60], crowdPullerText, PrizeMoney, "cash");
        AddTraitFamily(34, "PRZMNY", [120, 180, 240], crowdPullerText, PrizeMoney, "cash");
        AddTraitFamily(37, "XPRATE", [10, 18, 30],
            "Quick learner|Apprend vite|Impara in fretta|Lernt schnell|Aprende rápido|Aprende rápido|Быстро учится",
            ExperienceText, "upgrade");
        AddTraitFamily(40, "TMXPRATE", [10, 18, 30],
            "Mentor|Mentor|Fa scuola|Vorbild|Hace escuela|Ensina bem|Учит других",
            "Team-mate's experience +{0}%|Expérience de l'autre pilote +{0} %|Altro pilota: esperienza +{0}%|Erfahrung im Schwesterauto +{0} %|Experiencia en el otro coche +{0} %|Experiência do outro piloto +{0}%|Опыт партнёра +{0} %",
            "upgrade");
        AddTraitFamily(43, "CONTRACTCOST", [10, 20, 30], "Loyal|Fidèle|Fedele|Treu|Leal|Leal|Верность",
            ContractRenewalText, "contract");
        AddTraitFamily(46, "CONTRACT_COST_PCT", [8, 15, 25],
            "Modest|Modeste|Umile|Bescheiden|Humilde|Humilde|Скромность",
            "Signing costs {0}% less|Prime de signature −{0} %|Ingaggio: costo −{0}%|Verpflichtung {0} % billiger|Fichaje {0} % más barato|Contratação {0}% mais barata|Подписание дешевле на {0} %",
            "contract");
        AddTraitFamily(49, "EXTRA_MAT", [1, 2, 3],
            "Bargain hunter|Chasse les bonnes affaires|Fiuto per gli affari|Schnäppchenjagd|Cazagangas|Caça-pechinchas|Чутьё на выгоду",
            ExtraMaterial, "pack");
        AddTraitFamily(52, "PIT_TIME_TENTHS", [2, 3, 5],
            "Stops on the mark|Arrêt au millimètre|Sosta al millimetro|Punktgenauer Halt|Clava la parada|Crava a parada|Точная остановка",
            "Pit stops {1:0.0} s faster|Arrêts {1:0.0} s plus courts|Soste {1:0.0} s più rapide|Boxenstopps {1:0.0} s kürzer|Paradas {1:0.0} s más rápidas|Paradas {1:0.0} s mais rápidas|Пит-стоп быстрее на {1:0.0} с",
            "pit");
        AddTraitFamily(55, "RATING", [2, 3, 4],
            "Compatriots|Compatriotes|Connazionali|Landsleute|Compatriotas|Compatriotas|Земляки",
            "Rating +{0} beside a compatriot|Note +{0} entre compatriotes|Valore +{0} tra connazionali|Können +{0} neben Landsleuten|Valoración +{0} entre compatriotas|Geral +{0} entre compatriotas|Рейтинг +{0} рядом с земляками",
            "star", data => data.SN = true);
        AddTraitFamily(58, "SP", [4, 7, 10],
            "Number one|Numéro un|Prima guida|Nummer eins|Número uno|Número um|Первый номер",
            "Race pace +{0} in the better car|Rythme +{0} dans la meilleure voiture|Passo gara +{0} nell'auto migliore|Renntempo +{0} im besseren Auto|Ritmo +{0} en el mejor coche|Ritmo +{0} no melhor carro|Темп +{0} в лучшей машине",
            "speed", data => data.BC = true);
        AddTraitFamily(61, "TMRATING", [1, 2, 3],
            "Team player|Esprit d'équipe|Gioca di squadra|Denkt ans Team|Juega en equipo|Joga para a equipe|Командный игрок",
            "Team-mate's rating +{0}|Note de l'autre pilote +{0}|Altro pilota: valore +{0}|Können im Schwesterauto +{0}|Valoración en el otro coche +{0}|Geral do outro piloto +{0}|Рейтинг партнёра +{0}",
            "star");

        void AddTraitFamily(int first, string bonus, int[] bonusByLevel, string name, string effect, string icon,
            Action<StatsTraitBalanceData>? addDetails = null)
        {
            for (var level = 0; level < 3; level++)
                StatsTrait(texts, $"DS{first + level}", new() { [bonus] = bonusByLevel[level] }, name, effect, icon,
                    addDetails);
        }
    }

    private void Temporary(TranslationSheetBuilder texts)
    {
        const string rating =
            "Rating {0:+0;−0}|Note {0:+0;−0}|Valore {0:+0;−0}|Können {0:+0;−0}|Valoración {0:+0;−0}|Geral {0:+0;−0}|Рейтинг {0:+0;−0}";
        Trait(19, 45, new() { ["RATING"] = 2 }, "Happy|Bonne humeur|Felice|Glücklich|Feliz|Feliz|В настроении", rating);
        Trait(20, 60, new() { ["RATING"] = -3 },
            "Wants a better car|Veut une meilleure voiture|Vuole un'auto migliore|Will ein besseres Auto|Quiere un coche mejor|Quer um carro melhor|Хочет машину лучше",
            rating, true);
        Trait(21, 45, new() { ["SM"] = 3, ["SP"] = 3 },
            "Focused|Bien dans sa tête|Mente lucida|Konzentriert|Mente clara|Mente focada|Концентрация",
            "Smoothness and race pace +{0}|Souplesse et rythme +{0}|Fluidità e passo gara +{0}|Feingefühl und Renntempo +{0}|Suavidad y ritmo +{0}|Suavidade e ritmo +{0}|Плавность и темп +{0}");
        Trait(22, 60, new() { ["XPRATE"] = 50 },
            "Intensive training|Entraînement intensif|Allenamento intensivo|Intensives Training|Entrenamiento intensivo|Treino intensivo|Усиленные тренировки",
            ExperienceText);
        Trait(23, 60, new() { ["PRZMNY"] = 60 },
            "Marketing tour|Tournée promo|Tour promozionale|Werbetour|Gira promocional|Turnê de marketing|Рекламный тур",
            PrizeMoney);
        Trait(24, 60, new() { ["EXTRA_MAT"] = 1 },
            "Engineer's feedback|Conseils techniques|Consigli dell'ingegnere|Technisches Feedback|Consejos técnicos|Dicas técnicas|Советы инженера",
            ExtraMaterial);
        Trait(25, 60, new() { ["OV"] = 2, ["DF"] = 2, ["SM"] = 2, ["SP"] = 2, ["QLY"] = 2, ["RS"] = 2 },
            "Motivated|Motivation à bloc|Piena motivazione|Motiviert|Con motivación|Com motivação|Мотивация",
            "All skills +{0}|Toutes les qualités +{0}|Tutte le doti +{0}|Alle Fähigkeiten +{0}|Todas las aptitudes +{0}|Todas as habilidades +{0}|Все навыки +{0}");
        Trait(26, 45, new() { ["SP"] = 5, ["QLY"] = 5 },
            "In form|En forme|In forma|In Form|En forma|Em boa fase|В форме",
            "Race pace and qualifying +{0}|Rythme et qualification +{0}|Passo gara e qualifica +{0}|Renntempo und Qualifying +{0}|Ritmo y clasificación +{0}|Ritmo e classificação +{0}|Темп и квалификация +{0}");
        Trait(27, 60, new() { ["CONTRACTCOST"] = 20 },
            "Open to offers|À l’écoute des offres|Valuta offerte|Offen für Angebote|Escucha ofertas|Ouve propostas|Ждёт предложений",
            ContractRenewalText);

        void Trait(int number, int minutes, Dictionary<string, int> bonuses, string name, string effect,
            bool negative = false) =>
            StatsTrait(texts, $"DS{number}", bonuses, name, effect, "clock", data => data.DUR = minutes,
                negative ? true : null);
    }

    /// <summary>
    /// The numbers of the strategies. Each exists in three strengths, which form a
    /// family. Every new team has a card from each of the first two families.
    /// </summary>
    public static readonly int[] StrategyNumbersInUnlockOrder = [4, 20, 1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14];

    public static string GetStrategyTraitId(int family, int rarityIndex) => $"MR{family + 100 * rarityIndex}";

    private void Strategies(TranslationSheetBuilder texts)
    {
        var first = new Dictionary<string, bool> { ["RACE_FIRST_HALF"] = true };
        AddStrategyFamily(4, "TYRE_WEAR", [10, 15, 20],
            "Tyre whisperer|Parle aux pneus|Sussurra alle gomme|Reifenflüstern|Susurra a las gomas|Carinho nos pneus|Шепчется с шинами",
            "Tyres wear {0}% slower|Usure des pneus −{0} %|Usura gomme −{0}%|Reifen halten {0} % länger|Desgaste de neumáticos −{0} %|Desgaste dos pneus −{0}%|Износ шин −{0} %",
            "Pays off in long stints|Payant sur les longs relais|Rende negli stint lunghi|Lohnt sich bei langen Stints|Rinde en tandas largas|Rende em stints longos|Выгодно на длинных отрезках",
            "tyre");
        AddStrategyFamily(20, "FUEL_BURN_RATE", [5, 8, 11],
            "Lift and coast|Lever le pied|Lift and coast|Segeln lassen|Levantar el pie|Tirar o pé|Накат",
            "Burns {0}% less fuel|Consomme {0} % de moins|Consumi −{0}%|{0} % weniger Verbrauch|Consume {0} % menos|Consome {0}% menos|Расход топлива −{0} %",
            "Leaves fuel for stronger engine modes|Laisse du carburant pour pousser le moteur|Lascia carburante per spingere il motore|Lässt Sprit für stärkere Motormodi|Deja combustible para exigir al motor|Sobra combustível para exigir do motor|Оставляет топливо на сильные режимы",
            "fuel");
        AddStrategyFamily(1, "PIT_PCT", [8, 12, 16],
            "Drilled crew|Équipe rodée|Squadra rodata|Eingespielte Crew|Equipo entrenado|Equipe treinada|Слаженные механики",
            "Pit stops {0}% faster|Arrêts {0} % plus courts|Soste {0}% più rapide|Boxenstopps {0} % schneller|Paradas {0} % más rápidas|Paradas {0}% mais rápidas|Пит-стопы быстрее на {0} %",
            "The more stops, the better|Plus il y a d'arrêts, mieux c'est|Più soste ci sono, meglio è|Je mehr Stopps, desto besser|Cuantas más paradas, mejor|Quanto mais paradas, melhor|Чем больше пит-стопов, тем лучше",
            "pit");
        AddStrategyFamily(2, "PIT_REPAIR_PCT", [25, 40, 60],
            "Spanner ready|Clé en main|Chiave in mano|Schlüssel parat|Llave en mano|Chave na mão|Ключ наготове",
            "Repairs take {0}% less time|Réparations −{0} % de temps|Tempo di riparazione −{0}%|Reparaturen {0} % kürzer|Reparaciones −{0} % de tiempo|Reparos −{0}% de tempo|Ремонт короче на {0} %",
            "For cars that take a beating|Pour les voitures malmenées|Per auto che soffrono molto|Für Autos, die viel einstecken|Para coches muy castigados|Para carros muito castigados|Для машин, которым достаётся",
            "spanner");
        AddStrategyFamily(3, "PASSIVE_PIT_REPAIR", [10, 15, 20],
            "Quick patch|Rustine rapide|Toppa veloce|Schnell geflickt|Parche rápido|Remendo rápido|Быстрая заплатка",
            "Each stop repairs {0}% of the car|Chaque arrêt répare {0} %|Ogni sosta ripara il {0}%|Jeder Stopp repariert {0} %|Cada parada repara un {0} %|Cada parada repara {0}%|Каждый пит-стоп чинит {0} %",
            "Often saves a repair|Évite souvent une réparation|Spesso evita una riparazione|Spart oft eine Reparatur|A menudo ahorra una reparación|Muitas vezes evita um reparo|Часто избавляет от ремонта",
            "spanner");
        AddStrategyFamily(5, "RS", [8, 12, 16],
            "Clutch drill|Départ travaillé|Prove di partenza|Startübung|Práctica de salida|Treino de largada|Отработка старта",
            "Starts +{0}|Départs +{0}|Partenze +{0}|Starts +{0}|Salidas +{0}|Largadas +{0}|Старты +{0}",
            "Gains places before the first corner|Gagne des places avant le premier virage|Guadagna posizioni prima della prima curva|Bringt Plätze bis zur ersten Kurve|Gana puestos antes de la primera curva|Ganha posições antes da primeira curva|Отыгрывает места до первого поворота",
            "starts");
        AddStrategyFamily(6, "OV", [8, 12, 16], "Dive bomb|Plongeon|Staccatona|Sturzflug|En picado|Mergulho|Бросок",
            "Overtaking +{0}|Dépassement +{0}|Sorpasso +{0}|Überholen +{0}|Adelantar +{0}|Ultrapassagem +{0}|Обгоны +{0}",
            "For a start from further back|Pour un départ en fond de grille|Per chi parte dietro|Für Startplätze weiter hinten|Para salir desde atrás|Para largar lá de trás|Для старта из глубины решётки",
            "overtake");
        AddStrategyFamily(7, "DF", [8, 12, 16],
            "Shut the door|Porte fermée|Porta chiusa|Tür zu|Cierra la puerta|Porta fechada|Калитка закрыта",
            "Defending +{0}|Défense +{0}|Difesa +{0}|Verteidigen +{0}|Defensa +{0}|Defesa +{0}|Оборона +{0}",
            "For a start near the front|Pour un départ aux avant-postes|Per chi parte davanti|Für Startplätze weit vorn|Para salir delante|Para largar na frente|Для старта из первых рядов",
            "defend");
        AddStrategyFamily(8, "LAP_TIME", [0.15f, 0.25f, 0.35f],
            "Early push|Attaque d'entrée|Attacco iniziale|Früher Angriff|Ataque temprano|Ataque cedo|Ранний натиск",
            "{1:0.00} s a lap faster in the first half|−{1:0.00} s par tour jusqu'à mi-course|−{1:0.00} s a giro nella prima metà|−{1:0.00} s je Runde in der ersten Hälfte|−{1:0.00} s por vuelta en la primera mitad|{1:0.00} s mais rápido por volta na primeira metade|Первая половина: круг быстрее на {1:0.00} с",
            "Build a gap, then defend it|Creusez l'écart, puis défendez-le|Crea un distacco, poi difendilo|Fahr einen Vorsprung heraus und halte ihn|Abre hueco y luego defiéndelo|Abra vantagem e depois defenda|Создайте отрыв, затем удержите его",
            "stopwatch", first);
        AddStrategyFamily(9, "SP", [15, 22, 30],
            "Last-lap heroics|Exploit du dernier tour|Impresa all'ultimo giro|Heldentat am Schluss|Hazaña de la última vuelta|Show na última volta|Подвиг последнего круга",
            "Race pace +{0} on the last lap|Rythme +{0} au dernier tour|Passo gara +{0} all'ultimo giro|Renntempo +{0} in der letzten Runde|Ritmo +{0} en la última vuelta|Ritmo +{0} na última volta|Темп +{0} на последнем круге",
            "For fights that go to the line|Pour les duels jusqu'à la ligne|Per i duelli fino al traguardo|Für Kämpfe bis zur Ziellinie|Para duelos hasta la meta|Para duelos até a chegada|Для борьбы до самого финиша",
            "speed", new() { ["LAST_LAP"] = true });
        AddStrategyFamily(10, "SM", [12, 18, 24],
            "Rain dancer|Danse de la pluie|Danza della pioggia|Regentanz|Danza de la lluvia|Dança da chuva|Танцы под дождём",
            "Smoothness +{0} on a wet track|Souplesse +{0} sur piste humide|Fluidità +{0} sul bagnato|Feingefühl +{0} bei Nässe|Suavidad +{0} en mojado|Suavidade +{0} no molhado|Плавность +{0} на мокрой трассе",
            "For races with rain in the forecast|Pour les courses où la pluie est prévue|Per gare con pioggia prevista|Für Rennen mit Regen in der Vorhersage|Para carreras con lluvia prevista|Para corridas com previsão de chuva|Для гонок с дождём в прогнозе",
            "rain", new() { ["WET_TRACK"] = true });
        AddStrategyFamily(11, "SP", [8, 12, 16],
            "Follow the leader|Dans le sillage|Segui la scia|Im Schlepptau|Sigue la estela|Siga o mestre|В кильватере",
            "Race pace +{0} behind a team-mate|Rythme +{0} derrière l'autre pilote|Passo gara +{0} dietro alla tua altra auto|Renntempo +{0} hinter dem Schwesterauto|Ritmo +{0} tras tu otro coche|Ritmo +{0} atrás do seu outro carro|Темп +{0} позади партнёра",
            "Keep both cars close together|Gardez vos deux voitures proches|Tieni vicine le due auto|Halte beide Autos dicht beisammen|Mantén juntos tus dos coches|Mantenha seus dois carros juntos|Держите обе машины рядом",
            "speed", new() { ["BEHIND_TEAMMATE"] = true });
        AddStrategyFamily(12, "TREADED_TYRE_PERF", [15, 25, 35],
            "Grooves that grip|Rainures tenaces|Presa sul bagnato|Profil mit Biss|Dibujo con agarre|Sulcos que agarram|Цепкий протектор",
            "Rain tyres lose {0}% less pace|Pneus pluie : perte de rythme −{0} %|Gomme da pioggia: calo di passo −{0}%|Regenreifen: {0} % weniger Tempoverlust|Neumáticos de lluvia: −{0} % de pérdida|Pneus de chuva: perda de ritmo −{0}%|Потеря темпа на дождевых −{0} %",
            "For a track between wet and dry|Pour une piste entre sec et mouillé|Per piste tra bagnato e asciutto|Für Strecken zwischen nass und trocken|Para pistas a medio secar|Para pistas entre seco e molhado|Когда трасса ни сухая, ни мокрая",
            "rain");
        AddStrategyFamily(13, "FORECASTING", [1, 2, 3],
            "Weather eye|Grenouille météo|Occhio al cielo|Wetterfrosch|Ojo al cielo|De olho no céu|Нюх на погоду",
            "Forecast laps +{0}|Tours de prévisions +{0}|Giri di previsioni +{0}|Vorhergesagte Runden +{0}|Vueltas de previsión +{0}|Voltas de previsão +{0}|Прогноз на {0} кр. дальше",
            "Shows earlier when to change tyres|Dit plus tôt quand changer de pneus|Mostra prima quando cambiare gomme|Zeigt früher, wann Reifen fällig sind|Muestra antes cuándo cambiar neumáticos|Mostra antes quando trocar os pneus|Раньше видно, когда менять шины",
            "cloud");
        AddStrategyFamily(14, "TMOR", [2, 3, 4],
            "Shared set-up|Réglages partagés|Assetto condiviso|Gemeinsames Set-up|Reglajes compartidos|Acerto em comum|Общие настройки",
            "Team-mate's rating +{0}|Note de l'autre pilote +{0}|Altro pilota: valore +{0}|Können im Schwesterauto +{0}|Valoración en el otro coche +{0}|Geral do outro piloto +{0}|Рейтинг партнёра +{0}",
            "Helps the other car, not this one|Aide l'autre voiture, pas celle-ci|Aiuta l'altra auto, non questa|Hilft dem anderen Auto, nicht diesem|Ayuda al otro coche, no a este|Ajuda o outro carro, não este|Помогает другой машине, не этой",
            "star");

        void AddStrategyFamily(int number, string bonus, float[] bonusByRarity, string name, string effect, string tip,
            string icon, Dictionary<string, bool>? requiredStateByCondition = null)
        {
            for (var rarityIndex = 0; rarityIndex < 3; rarityIndex++)
                RaceTrait(texts, GetStrategyTraitId(number, rarityIndex), bonus, bonusByRarity[rarityIndex], name,
                    effect, icon, requiredStateByCondition, null, tip);
        }
    }

    private void Engines(TranslationSheetBuilder texts)
    {
        for (var family = 0; family < 3; family++)
        {
            var cost = Cards.GetEngineUpgradeMaterialAmounts(3, family);
            StatsTrait(texts, $"ES{10 * family + 1}", new() { ["PERF"] = 3 },
                "Light crankshaft|Vilebrequin allégé|Albero alleggerito|Leichte Kurbelwelle|Cigüeñal ligero|Virabrequim leve|Лёгкий коленвал",
                "Top speed +{0}|Vitesse de pointe +{0}|Velocità massima +{0}|Höchsttempo +{0}|Velocidad punta +{0}|Velocidade final +{0}|Макс. скорость +{0}",
                "engine", cost: cost);
            StatsTrait(texts, $"ES{10 * family + 2}", new() { ["REL"] = 5 },
                "Sealed bearings|Roulements étanches|Cuscinetti sigillati|Gekapselte Lager|Cojinetes sellados|Rolamentos selados|Закрытые подшипники",
                "Reliability +{0}|Fiabilité +{0}|Affidabilità +{0}|Zuverlässigkeit +{0}|Fiabilidad +{0}|Confiabilidade +{0}|Надёжность +{0}",
                "cog", cost: cost);
            RaceTrait(texts, $"ER{10 * family + 1}", "OV", 8,
                "Overtake surge|Coup d'accélérateur|Spinta extra|Überholschub|Empuje extra|Empurrão extra|Рывок на обгоне",
                "Overtaking +{0} in Overtake mode|Dépassement +{0} en mode Dépassement|Sorpasso +{0} in modalità Sorpasso|Überholen +{0} im Modus Angriff|Adelantar +{0} en modo Adelantar|Ultrapassagem +{0} no modo Ultrapassagem|Обгоны +{0} в режиме обгона",
                "overtake", new() { ["ENGINEMODE_OVERTAKE"] = true }, cost);
            RaceTrait(texts, $"ER{10 * family + 2}", "FUEL_BURN_RATE", 4,
                "Lean mixture|Mélange pauvre|Miscela magra|Mageres Gemisch|Mezcla pobre|Mistura pobre|Бедная смесь",
                "Burns {0}% less fuel|Consomme {0} % de moins|Consumi −{0}%|{0} % weniger Verbrauch|Consume {0} % menos|Consome {0}% menos|Расход топлива −{0} %",
                "fuel", null, cost);
            RaceTrait(texts, $"ER{10 * family + 3}", "POWER_MODE", 0,
                "Power cell|Cellule d'énergie|Cella energetica|Energiezelle|Celda de energía|Célula de energia|Силовая ячейка",
                "Stored energy gives bursts of power|L'énergie stockée donne des pics de puissance|L'energia accumulata dà scatti di potenza|Gespeicherte Energie gibt Leistungsschübe|La energía acumulada da impulsos de potencia|A energia armazenada dá picos de potência|Запас энергии даёт рывки мощности",
                "battery", null, cost);
            RaceTrait(texts, $"ER{10 * family + 4}", "HYBRID_MODE", 0,
                "Hybrid drive|Propulsion hybride|Propulsione ibrida|Hybridantrieb|Propulsión híbrida|Propulsão híbrida|Гибридный привод",
                "Stored energy saves fuel|L'énergie stockée économise le carburant|L’energia accumulata riduce i consumi|Gespeicherte Energie spart Sprit|La energía acumulada ahorra combustible|A energia armazenada poupa combustível|Запас энергии бережёт топливо",
                "battery", null, cost);
        }
        RaceTrait(texts, "ER25", "FULL_ERS", 0,
            "Full recovery|Récupération totale|Recupero totale|Volle Rückgewinnung|Recuperación total|Recuperação total|Полная рекуперация",
            "Stored energy for power or fuel saving|Énergie pour la puissance ou l'économie|Energia per potenza o risparmio|Energie für Leistung oder zum Sparen|Energía para potencia o ahorro|Energia para potência ou economia|Энергия для мощности или экономии",
            "battery", null, Cards.GetEngineUpgradeMaterialAmounts(4, 2));
        // The first engine that is built for speed has a weak spot until the player repairs it.
        StatsTrait(texts, "ES3", new() { ["REL"] = -5 },
            "Runs hot|Chauffe trop|Si surriscalda|Läuft heiß|Se recalienta|Esquenta demais|Перегревается",
            "Reliability {0:+0;−0}|Fiabilité {0:+0;−0}|Affidabilità {0:+0;−0}|Zuverlässigkeit {0:+0;−0}|Fiabilidad {0:+0;−0}|Confiabilidade {0:+0;−0}|Надёжность {0:+0;−0}",
            "temperature", negative: true, cost: Cards.GetEngineUpgradeMaterialAmounts(3, 0));
        // This trait only works in the mode "Super overtake", which the strongest engines have.
        RaceTrait(texts, "ER26", "OV", 8,
            "Overtake surge|Coup d'accélérateur|Spinta extra|Überholschub|Empuje extra|Empurrão extra|Рывок на обгоне",
            "Overtaking +{0} in Super overtake mode|Dépassement +{0} en mode Super dépassement|Sorpasso +{0} in modalità Super sorpasso|Überholen +{0} im Modus Superangriff|Adelantar +{0} en modo Superadelantar|Ultrapassagem +{0} no modo Superultrapassagem|Обгоны +{0} в режиме суперобгона",
            "overtake", new() { ["ENGINEMODE_SUPEROVERTAKE"] = true }, Cards.GetEngineUpgradeMaterialAmounts(3, 2));
    }

    private void StatsTrait(TranslationSheetBuilder texts, string id, Dictionary<string, int> bonuses, string name,
        string effect, string icon, Action<StatsTraitBalanceData>? addDetails = null, bool? negative = null,
        int[]? cost = null)
    {
        var data = new StatsTraitBalanceData { ID = TraitIds.GetTraitIDFromDesignString(id), B = bonuses };
        addDetails?.Invoke(data);
        StatsTraits.Add(data);
        TextsOfStatsTraits.Add(Text(texts, id, bonuses.Values.First(), name, effect, icon, cost, negative));
    }

    /// <param name="size">The strength of the bonus; 0 if it can only be on or off.</param>
    private void RaceTrait(TranslationSheetBuilder texts, string id, string bonus, float size, string name,
        string effect, string icon, Dictionary<string, bool>? requiredStateByCondition, int[]? cost, string? tip = null)
    {
        TraitsWithRaceEffects.Add(new()
        {
            ID = TraitIds.GetTraitIDFromDesignString(id), BonusesVals = size == 0 ? null : new() { [bonus] = size },
            BonusesBools = size == 0 ? new() { [bonus] = true } : null, ConditionsBools = requiredStateByCondition,
        });
        var text = Text(texts, id, size, name, effect, icon, cost, null);
        if (tip != null) text.T = texts.Add(tip);
        // Sets which tyres the trait makes faster or longer-lasting. The game
        // shows the trait beside these tyres when the player chooses tyres.
        (text.ATS, text.ATW, text.CMPS) = bonus switch
        {
            "TYRE_WEAR" => (false, true, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]),
            "TREADED_TYRE_PERF" => (true, false, [5, 6, 9]),
            _ => (false, false, (int[]?)null),
        };
        TextsOfRaceTraits.Add(text);
    }

    private static TraitText Text(TranslationSheetBuilder texts, string id, float size, string name, string effect,
        string icon, int[]? cost, bool? negative)
    {
        var description = texts.Add(effect, (int)size, effect.Contains("{1:0.0}") ? size / 10 : size);
        return new()
        {
            ID = id, I = $"Cards-Trait_{icon}", N = texts.Add(name), D = description, CD = description, T = description,
            C = cost, UT = cost == null ? null : 1, NEG = negative,
        };
    }

    public static Dictionary<string, TrackTraitText> CreateCircuitTypeTexts(TranslationSheetBuilder texts) => new()
    {
        ["TT1"] = new()
        {
            N = texts.Add(
                "Street circuit|Circuit urbain|Circuito cittadino|Stadtkurs|Circuito urbano|Circuito de rua|Городская трасса"),
            D = texts.Add(
                "Walls close by, hard to pass|Murs proches, dépassements rares|Muri vicini, sorpassi difficili|Mauern nah, Überholen schwer|Muros cerca, difícil adelantar|Muros perto, difícil ultrapassar|Стены рядом, обгонять трудно"),
            I = "Cards-Track_building",
        },
        ["TT2"] = new()
        {
            N = texts.Add(
                "Speed bowl|Anneau de vitesse|Anello veloce|Highspeed-Kurs|Pista rápida|Circuito veloz|Скоростной овал"),
            D = texts.Add(
                "Full throttle, slipstream decides|Plein gaz, l'aspiration décide|Tutto gas, decide la scia|Vollgas, Windschatten entscheidet|A fondo, decide el rebufo|Pé embaixo, o vácuo decide|Полный газ, решает слипстрим"),
            I = "Cards-Track_speed",
        },
    };
}
