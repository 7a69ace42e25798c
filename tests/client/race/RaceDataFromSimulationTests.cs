/*
 * Checks that race data keeps its meaning on the way from the simulation to the game: enum names
 * must pair with the same numbers on both sides, and pit stops must turn into the right tyre
 * stints.
 */
using VLTShared;

namespace Tests;

public class RaceDataFromSimulationTests
{
    /// <summary>
    /// The simulation passes these enum values to the game as numbers, so both must number them alike.
    /// </summary>
    [Theory]
    [InlineData(typeof(global::SessionManager.Flag), typeof(VLTShared.SessionManager.Flag))]
    [InlineData(typeof(global::PathController.PathType), typeof(VLTShared.PathController.PathType))]
    [InlineData(typeof(global::SessionTimer.SectorStatus), typeof(VLTShared.SessionTimer.SectorStatus))]
    public void The_game_and_the_simulation_use_the_same_numbers_for_enum_values(Type gameEnum, Type real) =>
        Assert.Equal(Enum.GetNames(real).Zip(Enum.GetValuesAsUnderlyingType(real).Cast<int>()),
            Enum.GetNames(gameEnum).Zip(Enum.GetValuesAsUnderlyingType(gameEnum).Cast<int>()));

    /// <summary>
    /// A stop on lap 12 ends a stint there, and the next one begins on lap 13; with 30 laps
    /// completed it has 18. In the last row, the Count entry yields no stint, so laps 11 to 20 are
    /// missing from the result.
    /// </summary>
    [Theory]
    [InlineData(30, "0:Soft 12:Medium", "Soft 1+12, Medium 13+18")]
    [InlineData(25, "0:Soft", "Soft 1+25")]
    [InlineData(30, "0:Soft 10:Count 20:Medium", "Soft 1+10, Medium 21+10")]
    public void Tyre_stints_are_computed_from_the_pit_stops(short laps, string stops, string stints)
    {
        var manager = new RaceDataManager();
        var message = new MSG_Update_RaceHistory();
        // The car with id 7 sits in slot 0, so the query below works only if stints are found by
        // id and not by slot.
        message.vehicleRaceHistory[0] = new()
        {
            vehicleID = 7, lapsCompleted = laps,
            tyreHistory =
            [
                .. stops.Split(' ').Select(pitStop => pitStop.Split(':')).Select(pitStop => new TyreHistoryEntry
                {
                    lapNumber = short.Parse(pitStop[0]),
                    newTyreCompound = (short)Enum.Parse<VLTShared.TyreSet.Compound>(pitStop[1]),
                })
            ],
        };
        manager.OnTyreHistory(message);
        Assert.Equal(stints,
            string.Join(", ",
                manager.GetTyreStints(7)
                    .Select(stint => $"{stint.tyreCompound} {stint.startingLap}+{stint.lapCount}")));
    }
}
