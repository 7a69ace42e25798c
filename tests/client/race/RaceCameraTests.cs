using System.Numerics;
using Behaviour = SessionCameraController.Behaviour;

namespace Tests;

public class RaceCameraTests
{
    private static SessionCameraController Camera => SessionCameraController.instance;

    /// <summary>
    /// The position of the followed car on screen (X and Y from 0 to 1), and its distance from the camera (Z).
    /// </summary>
    private static Vector3 CarInPicture => Camera.GetCamera().ToViewport(Camera.vehicle!.visualVehicle!.shownAt);

    private static void AssertFramed()
    {
        var at = CarInPicture;
        Assert.True(at.Z > 5 && at.X is > 0.4f and < 0.75f && at.Y is > 0.35f and < 0.7f, $"{Camera.type}: {at}");
    }

    [Fact]
    public void The_followed_car_stays_in_the_picture_however_fast_the_race_runs()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        foreach (var speed in new[] { GameTimer.Speed.Slow, GameTimer.Speed.Fast })
        {
            Game.instance.time.SetSpeed(speed);
            run.RunUntil(() => !Camera.isTransitioning);
            for (var frame = 0; frame < 200; frame++, run.Frame()) AssertFramed();
        }

        Camera.SetBehaviour(Behaviour.Helicopter, true, 1);
        run.RunUntil(() => !Camera.isTransitioning);
        for (var frame = 0; frame < 100; frame++, run.Frame()) Assert.True(CarInPicture is { Z: > 0, X: > 0.3f and < 0.7f, Y: > 0.3f and < 0.7f }, $"{CarInPicture}");
    }

    [Theory]
    [InlineData("7", 3)]
    [InlineData("4", 3)]
    [InlineData("12", 5)]
    public void No_other_car_hides_the_followed_one_for_long(string circuit, int seed)
    {
        using var run = new RaceRun(seed: seed);
        run.Race(QuickRace.At(circuit, 5, QuickRaceWeather.Dry));
        var (hidden, longest) = (0, 0);
        for (var frame = 0; frame < 1200; frame++, run.Frame())
        {
            hidden = IsHidden() ? hidden + 1 : 0;
            longest = Math.Max(longest, hidden);
        }
        Assert.True(longest < 12, $"{longest} frames");

        static bool IsHidden()
        {
            if (Camera.vehicle?.visualVehicle is not { } car) return false;
            var (from, to) = (car.shownAt with { Y = .8f }, Camera.Node.Transform.Position);
            for (var t = .02f; t < 1; t += .02f)
                foreach (var other in RaceRun.Session.standings)
                {
                    if (other.visualVehicle is not { Node.Active: true } between || between == car) continue;
                    var (at, place) = (Vector3.Lerp(from, to, t), between.Node.Transform);
                    var off = at - between.shownAt;
                    if (at.Y < 1 && MathF.Abs(Vector3.Dot(off, place.Right)) < .9f && MathF.Abs(Vector3.Dot(off, place.Forward)) < 2) return true;
                }
            return false;
        }
    }

    [Fact]
    public void Another_car_is_reached_from_above_and_without_a_jump()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1);
        var cars = RaceRun.Session.standings;
        App.instance.sessionCameraManager.SetTarget(cars[^1], false);
        run.Frame();
        App.instance.sessionCameraManager.SetTarget(cars[0], true);

        var (distance, before, highest) = (Vector3.Distance(cars[0].visualTransform.Position, cars[^1].visualTransform.Position), Camera.Node.Transform.Position, 0f);
        Assert.True(distance > 150);
        while (Camera.isTransitioning)
        {
            run.Frame();
            var position = Camera.Node.Transform.Position;
            Assert.True(Vector3.Distance(before, position) < distance * 0.4f + 30);
            highest = Math.Max(highest, position.Y);
            before = position;
        }
        Assert.True(highest > 20);
        AssertFramed();
    }

    /// <summary>The camera must turn smoothly. A cut to another position doesn't count as a turn.</summary>
    [Fact]
    public void The_camera_never_whirls_round_whoever_is_passed_or_followed_next()
    {
        using var run = new RaceRun(seed: 4);
        run.Race(QuickRace.At("4", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Lap == 1);
        var (view, max) = (Camera.Node.Transform, 0f);
        for (var frame = 1; frame < 1500; frame++)
        {
            if (frame % 150 == 0) RaceRun.View.PlayersCars().First(car => !car.IsFollowed).Follow();
            var (at, ahead) = (view.Position, view.Forward);
            run.Frame();
            if (Vector3.Distance(at, view.Position) < 15) max = Math.Max(max, MathF.Acos(Math.Clamp(Vector3.Dot(ahead, view.Forward), -1, 1)));
        }
        Assert.True(max < .13f, $"{max} in a frame");
    }

    [Fact]
    public void Whoever_zooms_out_and_back_sees_the_car_from_as_low_as_before()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1);
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        for (var frame = 0; frame < 300; frame++, run.Frame()) car.OnPinch(frame < 150 ? 8 : -8);
        run.RunUntil(() => Camera.Node.Transform.Position.Y < 3);
        AssertFramed();
    }

    [Fact]
    public void Whoever_comes_back_from_the_whole_track_sees_his_car_on_the_way()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("3", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1);
        for (var flight = 0; flight < 8; flight++)
        {
            Camera.SetBehaviour(Behaviour.Static, false, 0);
            for (var frame = 0; frame < 30; frame++) run.Frame();
            Camera.SetBehaviour(Behaviour.CarLock, true, 2);
            for (run.Frame(); Camera.isTransitioning; run.Frame()) Assert.True(CarInPicture is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }, $"{CarInPicture}");
        }
    }

    [Fact]
    public void The_camera_button_waits_until_the_view_has_changed()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1);
        var button = UIManager.instance.GetScreen<SessionHUD>()!.CameraOptionsButton;
        foreach (var next in new[] { Behaviour.Static, Behaviour.CarLock })
        {
            button.Click();
            button.Click();
            Assert.Equal(next, Camera.type);
            Assert.False(button.Interactable);
            run.RunUntil(() => button.Interactable);
        }
    }

    [Fact]
    public void Whoever_has_looked_at_the_whole_track_is_back_at_the_angle_that_he_chose()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1);
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        car.OnDragging(new(400, 0));
        run.RunUntil(() => MathF.Abs(car.orbitSpeed) < 1e-3f);
        var chosen = car.theta;
        Camera.SetBehaviour(Behaviour.Static, false, 0);
        run.Frame();
        Camera.SetBehaviour(Behaviour.CarLock, false, 0);
        Assert.InRange(MathF.IEEERemainder(car.theta - chosen, MathF.Tau), -.1f, .1f);
    }

    [Fact]
    public void A_panel_that_closes_over_the_whole_track_leaves_the_view_of_the_car_free()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceRun.View.Standings[0].Lap == 1 && Camera.type == Behaviour.CarLock);
        var (car, panels) = (Camera.GetBehaviour(Behaviour.CarLock), ((SessionHUD)UIManager.instance.currentScreen!).driverPanelManager);
        var free = car.shift;
        panels.ShowPanel(UIDriverPanelManager.PanelType.EngineMode, 0);
        Assert.NotEqual(free, car.shift);
        Camera.SetBehaviour(Behaviour.Static, false, 0);
        panels.CloseAll();
        Camera.SetBehaviour(Behaviour.CarLock, false, 0);
        Assert.Equal(free, car.shift);
    }

    [Fact]
    public void Whoever_wants_to_look_around_can_do_so_at_the_finish_too()
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("7", 2, QuickRaceWeather.Dry));
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        run.RunUntil(() => car.lookAt != null && RaceRun.View.Lap == 2);
        var before = car.theta;
        car.OnDragging(new(200, 0));
        run.Frame();
        Assert.Null(car.lookAt);
        Assert.NotEqual(before, car.theta);
        run.RunUntil(() => !Camera.isTransitioning);
        AssertFramed();
    }

    [Fact]
    public void Whoever_follows_the_last_car_home_never_looks_from_under_the_road()
    {
        using var run = new RaceRun(seed: 4);
        run.Race(QuickRace.At("21", 2, QuickRaceWeather.Dry));
        run.ToPodium(() =>
        {
            if (RaceRun.Session.standings[^1] is var last && Camera.vehicle != last) App.instance.sessionCameraManager.SetTarget(last, true);
            Assert.True(Camera.Node.Transform.Position.Y > 1, $"{Camera.Node.Transform.Position} on lap {RaceRun.View.Lap}");
        });
    }

    [Fact]
    public void Whoever_is_followed_next_the_camera_stays_at_the_line()
    {
        using var run = new RaceRun(seed: 5);
        run.Race(QuickRace.At("12", 3, QuickRaceWeather.Dry));
        var (car, away) = (Camera.GetBehaviour(Behaviour.CarLock), 0);
        run.ToPodium(() => away += car.lookAt is { } line && Vector3.Distance(line, Camera.Node.Transform.Position) > 60 ? 1 : 0);
        Assert.True(away < 3, $"{away} frames");
    }

    /// <summary>
    /// The camera fits the whole track into the area that the race display leaves free: beside the
    /// standings and above the car panels, or on the qualifying page to the left of the teams.
    /// </summary>
    [Theory]
    [InlineData(Behaviour.Static, .2f, .98f, .6f)]
    [InlineData(Behaviour.Qualify, .02f, .79f, .4f)]
    public void The_whole_track_fills_what_the_display_leaves_free_on_a_second_layout_too(Behaviour view, float from, float to, float middle)
    {
        using var run = new RaceRun(seed: 3);
        run.Race(QuickRace.At("0", 3, QuickRaceWeather.Dry) with { Layout = 1 });
        Camera.SetBehaviour(view, false, 0);
        run.Frame();
        var track = RaceRun.Session.circuit!.road!.Middle.Select(point => Camera.GetCamera().ToViewport(new(point.X, 0, point.Y))).ToArray();
        var (left, right, low, high) = (track.Min(at => at.X), track.Max(at => at.X), track.Min(at => at.Y), track.Max(at => at.Y));
        Assert.True(left > from && right < to && low > .18f && high < .9f, $"{left} to {right}, {low} to {high}");
        Assert.InRange((left + right) / 2, middle - .05f, middle + .05f);
    }
}
