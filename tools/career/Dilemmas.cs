using Career;

namespace CareerTool;

/// <summary>
/// Questions of staff, press and fans. Money is in hundredths of a win; moods are numbers of drivers' traits. The first
/// answer of each costs nothing, because the dialog has no other way out.
/// </summary>
public static class Dilemmas
{
    public static List<Dilemma> Build(TextSheet texts)
    {
        var dilemmas = new List<Dilemma>();
        Ask(Dilemma.Sender.Engineer, "The old brake jigs are still good. Sell them, or cut them up?|Les vieux gabarits de frein servent encore. Vendre ou découper ?|Le vecchie dime dei freni sono buone. Venderle o farle a pezzi?|Die alten Bremslehren taugen noch. Verkaufen oder zerlegen?|Los viejos moldes de frenos aún sirven. ¿Venderlos o desguazarlos?|Os velhos gabaritos de freio ainda servem. Vender ou desmontar?|Старые лекала тормозов ещё годны. Продать или разобрать?",
            ("Sell them|Vendre|Vendere|Verkaufen|Venderlos|Vender|Продать", new() { MN = 30 }),
            ("Cut them up|Découper|Farle a pezzi|Zerlegen|Desguazarlos|Desmontar|Разобрать", new() { Materials = [8, 4, 4, 0, 0, 0, 0, 0, 0] }));
        Ask(Dilemma.Sender.BestDriver, "A circuit invites me to a test day. May I go?|Un circuit m'invite à une journée d'essais. J'y vais ?|Un circuito m'invita a una giornata di test. Posso andare?|Eine Strecke lädt mich zum Testtag ein. Darf ich?|Un circuito me invita a un día de pruebas. ¿Puedo ir?|Um circuito me convida para um dia de testes. Posso ir?|Трасса зовёт меня на тестовый день. Можно?",
            ("Go and enjoy it|Vas-y, profite|Vai e divertiti|Geh und genieß es|Ve y disfrútalo|Vá e aproveite|Езжай, наслаждайся", new() { TempTrait = 19 }),
            ("Take your team-mate along|Emmène ton équipier|Porta il compagno|Nimm den Kollegen mit|Lleva a tu compañero|Leve o colega|Возьми напарника", new() { MN = -20, XPBoth = 120 }));
        Ask(Dilemma.Sender.Fan, "My class wants to see your workshop. Could we come?|Ma classe voudrait voir votre atelier. Pouvons-nous venir ?|La mia classe vorrebbe vedere l'officina. Possiamo venire?|Meine Klasse möchte eure Werkstatt sehen. Dürfen wir?|Mi clase quiere ver el taller. ¿Podemos ir?|Minha turma quer ver a oficina. Podemos ir?|Мой класс хочет увидеть мастерскую. Можно к вам?",
            ("Doors are open|Les portes sont ouvertes|Le porte sono aperte|Die Türen stehen offen|Las puertas están abiertas|As portas estão abertas|Двери открыты", new() { BothTempTrait = 19 }),
            ("Sell shirts on the day|Vendre des maillots ce jour-là|Vendere magliette quel giorno|An dem Tag Hemden verkaufen|Vender camisetas ese día|Vender camisetas no dia|Продавать майки", new() { MN = 35 }));
        Ask(Dilemma.Sender.Media, "Your last stop was slow. Who is to blame?|Votre dernier arrêt fut lent. À qui la faute ?|L'ultima sosta è stata lenta. Di chi è la colpa?|Ihr letzter Stopp war langsam. Wer ist schuld?|Su última parada fue lenta. ¿De quién es la culpa?|Sua última parada foi lenta. De quem é a culpa?|Последний пит-стоп был медленным. Кто виноват?",
            ("We win and lose together|On gagne et on perd ensemble|Si vince e si perde insieme|Wir siegen und verlieren zusammen|Ganamos y perdemos juntos|Vencemos e perdemos juntos|Побеждаем и проигрываем вместе", new() { BothTempTrait = 21 }),
            ("Train all week|S'entraîner toute la semaine|Allenarsi tutta la settimana|Die ganze Woche üben|Entrenar toda la semana|Treinar a semana toda|Тренироваться всю неделю", new() { MN = -20, EngineerPit = 1 }));
        Ask(Dilemma.Sender.Engineer, "A supplier offers a crate without papers. Shall I look inside?|Un fournisseur propose une caisse sans papiers. Je regarde ?|Un fornitore offre una cassa senza documenti. Guardo dentro?|Ein Lieferant bietet eine Kiste ohne Papiere. Soll ich nachsehen?|Un proveedor ofrece una caja sin papeles. ¿Miro dentro?|Um fornecedor oferece uma caixa sem papéis. Olho dentro?|Поставщик предлагает ящик без бумаг. Заглянуть?",
            ("Send it back|La renvoyer|Rimandarla|Zurückschicken|Devolverla|Devolver|Отослать назад", new() { PT = 1 }),
            ("Buy it unseen|L'acheter sans voir|Comprarla a scatola chiusa|Ungesehen kaufen|Comprarla a ciegas|Comprar às cegas|Купить не глядя", new() { MN = -20, Materials = [12, 12, 12, 0, 0, 0, 0, 0, 0] }));
        Ask(Dilemma.Sender.WorstDriver, "I keep losing time in the slow corners. Help me?|Je perds du temps dans les virages lents. Vous m'aidez ?|Perdo tempo nelle curve lente. Mi aiuti?|In langsamen Kurven verliere ich Zeit. Hilfst du mir?|Pierdo tiempo en las curvas lentas. ¿Me ayudas?|Perco tempo nas curvas lentas. Me ajuda?|Теряю время в медленных поворотах. Поможете?",
            ("Look at the data together|Étudier les données ensemble|Guardare i dati insieme|Gemeinsam die Daten ansehen|Mirar los datos juntos|Olhar os dados juntos|Разобрать данные вместе", new() { TempTrait = 21 }),
            ("Book the simulator|Réserver le simulateur|Prenotare il simulatore|Simulator buchen|Reservar el simulador|Reservar o simulador|Заказать симулятор", new() { MN = -25, XPBoth = 150 }));
        Ask(Dilemma.Sender.Media, "A magazine wants your car on its cover.|Un magazine veut votre voiture en couverture.|Una rivista vuole l'auto in copertina.|Ein Magazin will euer Auto auf dem Titel.|Una revista quiere su coche en portada.|Uma revista quer seu carro na capa.|Журнал хочет вашу машину на обложку.",
            ("For a fee, gladly|Contre rémunération|A pagamento, volentieri|Gegen Honorar gern|Por dinero, encantados|Por um cachê, claro|За гонорар — с радостью", new() { MN = 40 }),
            ("For free, with our sponsors|Gratis, avec nos sponsors|Gratis, con gli sponsor|Umsonst, mit Sponsoren|Gratis, con patrocinadores|De graça, com patrocinadores|Бесплатно, со спонсорами", new() { PT = 2 }));
        Ask(Dilemma.Sender.Engineer, "The night shift found half a tenth. They ask for pizza.|L'équipe de nuit a trouvé un demi-dixième. Elle veut des pizzas.|Il turno di notte ha trovato mezzo decimo. Vuole la pizza.|Die Nachtschicht fand ein halbes Zehntel. Sie will Pizza.|El turno de noche halló media décima. Piden pizza.|O turno da noite achou meio décimo. Querem pizza.|Ночная смена нашла полдесятой. Просит пиццу.",
            ("Pizza for everybody|Pizza pour tous|Pizza per tutti|Pizza für alle|Pizza para todos|Pizza para todos|Пиццу всем", new() { EngineerPerf = 1 }),
            ("Ask for another half|Demander l'autre moitié|Chiedere l'altra metà|Die andere Hälfte verlangen|Pedir la otra mitad|Pedir a outra metade|Попросить ещё половину", new() { Materials = [5, 5, 5, 0, 0, 0, 0, 0, 0] }));
        Ask(Dilemma.Sender.Fan, "I drew your car for my wall. Will both drivers sign it?|J'ai dessiné votre voiture. Les pilotes la signent ?|Ho disegnato la vostra auto. I piloti la firmano?|Ich habe euer Auto gezeichnet. Unterschreiben beide Fahrer?|Dibujé su coche. ¿Lo firman los pilotos?|Desenhei seu carro. Os pilotos assinam?|Я нарисовал вашу машину. Пилоты распишутся?",
            ("Both sign|Les deux signent|Firmano tutti e due|Beide unterschreiben|Firman los dos|Os dois assinam|Оба распишутся", new() { BothTempTrait = 25 }),
            ("And auction a copy|Et mettre une copie aux enchères|E una copia all'asta|Und eine Kopie versteigern|Y subastar una copia|E leiloar uma cópia|И копию на аукцион", new() { MN = 30 }));

        Interview("A new series, new rivals. What do you bring?|Nouvelle série, nouveaux rivaux. Qu'apportez-vous ?|Nuova serie, nuovi rivali. Che cosa portate?|Neue Serie, neue Gegner. Was bringt ihr mit?|Nueva serie, nuevos rivales. ¿Qué traen?|Nova série, novos rivais. O que trazem?|Новая серия, новые соперники. С чем вы пришли?");
        Interview("Did you expect to be here this soon?|Pensiez-vous arriver ici si vite ?|Vi aspettavate di essere qui così presto?|Habt ihr so früh damit gerechnet?|¿Esperaban llegar aquí tan pronto?|Esperavam chegar aqui tão cedo?|Ожидали оказаться здесь так скоро?");
        return dilemmas;

        void Ask(Dilemma.Sender sender, string question, params (string Text, DilemmaOutcome Outcome)[] options) =>
            dilemmas.Add(Make(dilemmas.Count + 1, sender, question, options));

        void Interview(string question) => dilemmas.Add(Make(1000 + dilemmas.Count, Dilemma.Sender.Media, question,
            ("Partners who believe in us|Des partenaires qui croient en nous|Partner che credono in noi|Partner, die an uns glauben|Socios que creen en nosotros|Parceiros que acreditam em nós|Партнёров, которые в нас верят", new() { MN = 50 }),
            ("Drivers who learn fast|Des pilotes qui apprennent vite|Piloti che imparano in fretta|Fahrer, die schnell lernen|Pilotos que aprenden rápido|Pilotos que aprendem rápido|Пилотов, которые быстро учатся", new() { XPBoth = 100 })));

        Dilemma Make(int id, Dilemma.Sender sender, string question, params (string Text, DilemmaOutcome Outcome)[] options) => new()
        {
            ID = id, sender = sender, text = texts.Add(question),
            // -1: nobody posts about it.
            options = [.. options.Select(option => new DilemmaOption { ID = texts.Add(option.Text), tweet = -1, outcome = option.Outcome })],
        };
    }
}
