using Career;
using VLTShared;

namespace Backend;

/// <summary>Computes the grid of a race from the qualifying powers of its cars.</summary>
public static class Qualifying
{
    /// <summary>
    /// How much a tyre adds to the qualifying power, as the tyre selection screen promises: in
    /// the dry, softer tyres add more; in the wet, only the tyre that suits the track does.
    /// </summary>
    private static int GetTyreQualifyingPowerBonus(int option, TyreSet.Tread tread, bool isTwoCompoundRace) =>
        (tread, option) switch
        {
            (TyreSet.Tread.LightTread, 10) or (TyreSet.Tread.HeavyTread, 11) or (TyreSet.Tread.Slick, 1) => 12,
            (TyreSet.Tread.Slick, 2) => 6,
            (TyreSet.Tread.Slick, 3) when isTwoCompoundRace => 6,
            _ => 0,
        };

    private const int MaxRandomQualifyingPowerChange = 6;

    /// <param name="seed">The seed of the race. The same seed always gives the same results.</param>
    /// <param name="tread">The tyre tread that suits the first laps.</param>
    public static List<PlayfabQualifyingPlayerResult> Qualify(ulong seed, ChampionshipRulesetData? rules,
        TyreSet.Tread tread, IEnumerable<(PlayfabQualifyingPlayerData Entry, int[] Powers)> teams)
    {
        var carResults = new List<(PlayfabQualifyingPlayerResult Result, double Pace)>();
        foreach (var (entry, qualifyingPowerByCar) in teams)
        {
            var random = new Dice(seed, entry.playfabID);
            for (var car = 0; car < 2; car++)
            {
                var tyre = car == 0 ? entry.tyreA : entry.tyreB;
                // In races without pit stops, all cars have the same tyres.
                if (rules is { pitting: false }) tyre = 1;
                if (tyre == 0)
                    tyre = (short)(tread switch
                    {
                        TyreSet.Tread.HeavyTread => 11, TyreSet.Tread.LightTread => 10,
                        _ => random.Chance(60) ? 1 : random.Chance(50) ? 2 : 3
                    });
                var power = qualifyingPowerByCar[car]
                    + GetTyreQualifyingPowerBonus(tyre, tread, rules?.GetDryCompoundCount() == 2);
                carResults.Add((new() { playfabID = entry.playfabID, carID = (short)(car + 1), QPower = (short)power },
                    power + random.NextDeviation(MaxRandomQualifyingPowerChange)));
            }
        }

        var order = rules?.qualifying ?? 10;
        var grid = order switch
        {
            11 => ReverseGrid(carResults, seed),
            12 => carResults.ToList(),
            _ => [.. carResults.OrderByDescending(car => car.Pace)],
        };
        if (order == 12) new Dice(seed, "grid").Shuffle(grid);
        for (var place = 0; place < grid.Count; place++) grid[place].Result.gridPos = (short)(place + 1);
        return [.. carResults.Select(car => car.Result)];
    }

    /// <summary>
    /// A grid with the fastest computer teams at the back. Players always start in the middle, in random order.
    /// Otherwise, a team that improves its cars would start further back, and score less than before.
    /// </summary>
    private static List<(PlayfabQualifyingPlayerResult Result, double Pace)> ReverseGrid(
        List<(PlayfabQualifyingPlayerResult Result, double Pace)> carResults, ulong seed)
    {
        var grid = carResults.Where(car => IsComputerTeam(car.Result)).OrderBy(car => car.Pace).ToList();
        var playerCars = carResults.Where(car => !IsComputerTeam(car.Result)).ToList();
        new Dice(seed, "grid").Shuffle(playerCars);
        grid.InsertRange(grid.Count / 2, playerCars);
        return grid;

        static bool IsComputerTeam(PlayfabQualifyingPlayerResult car) =>
            ComputerTeams.TryParseTeamID(car.playfabID, out _, out _);
    }
}
