namespace SimTool;

public sealed class SimulateCareerCommand : ISimCommand
{
    public string Name => "career";
    public string Summary => "Plays a career with the real server functions and races, and prints how it develops.";
    public string Usage => """
        --races N                  races to drive (200)
        --player good|average|weak|buyer|purist  how well the player decides at the pit wall, and how often he looks after the team. A buyer
                                   is average and buys what the shop offers, a purist is average and only takes what races pay (average)
        --evening N                races a day (20)
        --seed N                   random seed (1)
        --keep DIR                 saves the career in DIR; continue it with ./play --profile DIR
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 200);
        var player = arguments.ReadEnumValue("player", PlayerType.Average);
        var seed = arguments.Number("seed", 1);
        var racesPerDay = arguments.Number("evening", CareerRun.UsualRacesPerDay);
        var profile = arguments.Text("keep");
        arguments.RejectUnreadArguments();

        using var career = new CareerRun((ulong)seed, PlayerHabits.ForPlayerType(player), Console.Out, racesPerDay,
            profile);
        career.Play(races);
        return 0;
    }
}

public sealed class MeasureCareerProgressCommand : ISimCommand
{
    public string Name => "career pace";
    public string Summary => "Plays several careers with each kind of player, and prints how fast they are promoted.";
    public string Usage => """
        --races N                  races in each career (200)
        --careers N                careers of each kind (3)
        --player TYPE              only this kind of player
        --evening N                races a day (20)
        --cores N                  careers at the same time (2)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 200);
        var careersPerPlayerType = arguments.Number("careers", 3);
        var types = arguments.HasOption("player")
            ? [arguments.ReadEnumValue("player", PlayerType.Average)]
            : Enum.GetValues<PlayerType>();
        var racesPerDay = arguments.Number("evening", CareerRun.UsualRacesPerDay);
        var maxParallelCareers = arguments.Number("cores", 2);
        arguments.RejectUnreadArguments();

        Console.WriteLine(
            "player   promoted after  series reached after races           first 20 races: best, middle, worst place  wins  least money  free staff  broke  sponsor content  too rich  aimless  wins held, middle of each 50 races                  tournaments: best % of the board");
        var careersToRun = types
            .SelectMany(type => Enumerable.Range(1, careersPerPlayerType), (type, seed) => (type, seed)).ToArray();
        Parallel.ForEach(careersToRun, new() { MaxDegreeOfParallelism = maxParallelCareers }, run =>
        {
            using var career = new CareerRun((ulong)run.seed, PlayerHabits.ForPlayerType(run.type), TextWriter.Null,
                racesPerDay);
            career.Play(races);
            var pace = career.Statistics;
            var places = pace.PlacesInFirstRaces.Order().ToArray();
            var racesBeforeSeriesText = string.Join(' ',
                pace.RacesBeforeReachingSeries.Skip(1).Select(race => $"{(race == 0 ? "-" : race),4}"));
            Console.WriteLine(
                $"{run.type,-8} {pace.RacesUntilFirstPromotion,14}  {racesBeforeSeriesText,35}  {places[0],30} {places[places.Length / 2],5} {places[^1],4}  "
                + $"{places.Count(place => place == 1),4}  {pace.LowestMoney,11}  {pace.FewestIdleStaff,10}  {pace.OutOfMoneyCount,5}  {100 * pace.MetSponsorTargetCount / races,14} %  {pace.LongestRaceStreakWithTooMuchMoney,8}  {pace.LongestRaceStreakWithoutAffordablePurchase,7}  {string.Join(' ', pace.UnspentWinPrizesAfterEachRace.Chunk(50).Select(wins => $"{wins.Order().ElementAt(wins.Length / 2),4:0.0}")),-53}  {string.Join(' ', pace.TournamentPlacePercentiles)}");
        });
        return 0;
    }
}

public sealed class MeasureOpponentStrengthCommand : ISimCommand
{
    public string Name => "career field";
    public string Summary => "Races a team of average strength in every championship, and prints its places.";
    public string Usage => """
        --races N                  races in each championship (24)
        --ahead N                  points of performance that your cars have more than the average of the field (0)
        """;

    public int Run(Arguments arguments)
    {
        var races = arguments.Number("races", 24);
        var ahead = arguments.Number("ahead", 0);
        arguments.RejectUnreadArguments();
        OpponentStrengthTest.Run(races, ahead);
        return 0;
    }
}
