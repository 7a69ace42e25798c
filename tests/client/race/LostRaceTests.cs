/*
 * Plays whole races with a scripted pit wall and checks what the race review names as the reason
 * for the lost time. Three of the tests hand the player's cars to Lead, which asks a function for
 * tyres and turns its answer into a pit order; the safety car test gives no orders. ToPodium
 * repeats the given action until the race is over, and only then is the review read from
 * RaceRun.Session.
 */
using Backend;
using Career;
using Compound = VLTShared.TyreSet.Compound;
using Reason = RaceReview.Reason;

namespace Tests;

/// <summary>What the engineer names after a lost race is what the player has done.</summary>
public class LostRaceTests
{
    /// <summary>
    /// "never stops" has no case of its own in the switch and falls through to null, so that car
    /// stays out.
    /// </summary>
    [Theory]
    [InlineData("never stops", Reason.NoStop)]
    [InlineData("stops on finished tyres", Reason.LateStop)]
    [InlineData("stops in the first lap", Reason.EarlyStop)]
    [InlineData("stops in every lap", Reason.NeedlessStop)]
    [InlineData("takes rain tyres", Reason.DryTrack)]
    public void A_race_is_lost_by_what_went_wrong_at_the_pit_wall(string player, Reason reason)
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new(4, Laps: 6, Weather: QuickRaceWeather.Dry));
        // Stops == 0 limits a player to one stop. "stops in every lap" lacks that check, so the
        // car is called in again as soon as Lead accepts it.
        run.ToPodium(() => Lead(car => player switch
        {
            "stops on finished tyres" => car.Stops == 0 && car.TyreCondition <= 0 && car.LapProgress > .5f ? Compound.Hard : null,
            "stops in the first lap" => car.Stops == 0 ? Compound.Soft : null,
            "stops in every lap" => Compound.Medium,
            "takes rain tyres" => car.Stops == 0 ? Compound.Intermediate : null,
            _ => null,
        }));

        Assert.Equal(reason, RaceRun.Session.review.Find()?.Reason);
        var podium = run.At<RacePodiumScreen>();
        run.Until(() => UIManager.instance is { isChangingScreen: false, isScreenFadeActive: false } && podium.hasFocus);
        // The first press shows the podium whole.
        podium.OnContinueButton();
        podium.OnContinueButton();
        Assert.Contains(" s ", UIManager.instance.dialogBoxManager.GetDialog<TweetDialogBox>()!.tweetText.Text);
        run.Continue<PostRaceSessionScreen>();
    }

    [Theory]
    [InlineData(false, null)]
    [InlineData(true, Reason.LateStop)]
    public void Whoever_comes_in_when_called_is_not_blamed_for_the_lap_until_then(bool comesLate, Reason? reason)
    {
        using var run = new RaceRun(seed: 3);
        run.Race(new(4, Laps: 6, Weather: QuickRaceWeather.Dry));
        // called holds, per car of the team, the lap of the first advice. worn makes the tyres
        // fail once per car: Add returns false the second time, so the set fitted at the stop
        // survives.
        var (called, worn) = (new int?[2], new HashSet<int>());
        run.ToPodium(() => Lead(car =>
        {
            // The first set falls apart on the way round.
            if (car.Lap == 1 && worn.Add(car.Number)) RaceRun.Truth.vehicleManager.GetVehicle(car.Number)!.setup.tyreSet.SetCondition(0);
            if (RaceRun.View.PitWall.Advise(car) is not { IsDue: true } advice || car.LapProgress < .5f) return null;
            // The first lap is kept. With comesLate, a car called in lap 1 gets null there (1 > 1
            // is false) and tyres from halfway round lap 2.
            called[car.CarOfTeam] ??= car.Lap;
            return car.Lap > called[car.CarOfTeam] || !comesLate ? advice.Tyres : null;
        }));
        Assert.Equal(reason, RaceRun.Session.review.Find()?.Reason);
    }

    [Fact]
    public void Finished_tyres_cost_nothing_behind_a_safety_car()
    {
        using var run = new RaceRun(seed: 1);
        run.Race(new(4, Laps: 2, Weather: QuickRaceWeather.Dry));
        var director = RaceRun.Truth.sessionManager.raceDirector.safetyCarDirector;
        run.ToPodium(() =>
        {
            // Once those who have stopped are past.
            if (RaceRun.View is { Lap: 2, IsHeldBack: false } race && !race.Standings.Take(5).Any(car => car.IsPlayers)) director.SetState(VLTShared.SafetyCarDirector.State.VirtualSafetyCar_Active);
        });
        var last = RaceRun.View.Standings.Last(car => car.IsPlayers);
        // Confirms the setting first: no stop, worn tyres and a place behind the five cars that
        // the safety car waited for.
        Assert.True(last is { Stops: 0, TyreCondition: 0, Position: > 5 });
        // Nobody has lost more than he is behind, and the stop that he has saved.
        if (RaceRun.Session.review.Find() is { } found) Assert.InRange(found.Seconds, 0, last.GapToLeader + found.Stop);
    }

    [Fact]
    public void A_beginners_team_among_better_ones_is_told_that_it_is_too_slow()
    {
        using var run = new RaceRun(seed: 1);
        ((EmbeddedBackend)Services.Current.Backend!).Server.Change(MultiplayerClient.instance.data.mPlayfabPlayerID, call =>
        {
            NewAccount.Season(call, series: 6);
            call.Player[CurrencyType.Money] = 90_000;
        });
        // The account was changed on the server, so the game has to restart before it shows series
        // 6.
        App.instance.RestartGame(false, true);
        run.Until(() => Game.IsActiveAndComplete() && UIManager.instance is { isChangingScreen: false, currentScreen: HomeScreen } && RaceRun.Game.player.playerChampionshipData.currentSeriesID == 6);
        run.CareerRace();
        run.ToPodium(() => Lead(car => !RaceRun.View.PitWall.Advise(car).IsDue ? null : RadioMessagesManager.GetRecommendedTyreTread(car) switch
        {
            VLTShared.TyreSet.Tread.HeavyTread => Compound.Wet,
            VLTShared.TyreSet.Tread.LightTread => Compound.Intermediate,
            _ => car.Orders!.TyreOffer[1],
        }));
        Assert.True(RaceRun.Session.review.Find()?.Reason is Reason.Car or Reason.Driver, $"{RaceRun.Session.review.Find()}");
        Assert.NotNull(RaceRun.Session.review.Tell());
        // It will not have changed by the next race.
        Assert.Null(RaceRun.Session.review.Tell());
    }

    /// <param name="stopsFor">The tyres for which a car comes in now; none while it stays out.</param>
    private static void Lead(Func<ICarView, Compound?> stopsFor)
    {
        // Cars without orders, past the pit entry or already on their way in are skipped. In a
        // race of 6 laps, calls end once Lap reaches 5.
        foreach (var car in RaceRun.View.Cars.ToList())
            if (car is { Orders: { HasPassedPits: false } orders, IsGoingToPit: false, IsInPitLane: false } && car.Lap < RaceRun.View.LapCount - 1 && stopsFor(car) is { } tyres)
                orders.Pit(tyres, false, null);
    }
}
