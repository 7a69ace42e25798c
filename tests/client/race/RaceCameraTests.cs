/*
 * Drives seeded dry races through RaceTestFixture and checks where the session camera stands, how
 * it moves and what it shows. A test typically starts a race, runs until the race or camera
 * reaches a wanted state, then changes the behaviour, the target or the angle and measures the
 * frames that follow. Checks of the followed car project its model position through the current
 * camera, so they hold for any behaviour. Many tests wait for isTransitioning to end first,
 * because a moving camera is held to looser limits than a settled one.
 */
using System.Numerics;
using Behaviour = SessionCameraController.Behaviour;

namespace Tests;

public class RaceCameraTests
{
    /// <summary>
    /// Looked up at every use instead of being stored, so a test gets the controller that is
    /// current at that moment. A race must be running by then.
    /// </summary>
    private static SessionCameraController Camera => SessionCameraController.instance;

    /// <summary>
    /// The position of the followed car on screen (X and Y from 0 to 1), and its distance from the camera (Z).
    /// </summary>
    private static Vector3 FollowedCarScreenPosition =>
        Camera.GetCamera().ToViewport(Camera.vehicle!.visualVehicle!.modelPosition);

    private static void AssertCarIsOnScreen()
    {
        var carPosition = FollowedCarScreenPosition;
        // The allowed window reaches further to the right than to the left of the screen's middle.
        // The distance is checked too: a car at (0.5, 0.5) but only 4 away fails.
        Assert.True(carPosition.Z > 5 && carPosition.X is > 0.4f and < 0.75f && carPosition.Y is > 0.35f and < 0.7f,
            $"{Camera.type}: {carPosition}");
    }

    [Fact]
    public void The_followed_car_stays_on_screen_however_fast_the_race_runs()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        foreach (var speed in new[] { GameTimer.Speed.Slow, GameTimer.Speed.Fast })
        {
            Game.instance.time.SetSpeed(speed);
            run.RunUntil(() => !Camera.isTransitioning);
            // The frame runs in the loop's iterator, after the check, so the first check sees the
            // very frame in which the transition ended.
            for (var frame = 0; frame < 200; frame++, run.RunFrame()) AssertCarIsOnScreen();
        }

        Camera.SetBehaviour(Behaviour.Helicopter, true, 1);
        run.RunUntil(() => !Camera.isTransitioning);
        for (var frame = 0; frame < 100; frame++, run.RunFrame())
            Assert.True(FollowedCarScreenPosition is { Z: > 0, X: > 0.3f and < 0.7f, Y: > 0.3f and < 0.7f },
                $"{FollowedCarScreenPosition}");
    }

    [Theory]
    [InlineData("7", 3)]
    [InlineData("4", 3)]
    [InlineData("12", 5)]
    public void No_other_car_hides_the_followed_one_for_long(string circuit, int seed)
    {
        using var run = new RaceTestFixture(seed: seed);
        run.Race(QuickRace.At(circuit, 5, QuickRaceWeather.Dry));
        // The first number is the current streak and the second the longest one. Five hidden
        // frames, a clear one and eight more hidden ones give 8, which passes; twelve in a row
        // fail.
        var (hidden, maxHiddenFrames) = (0, 0);
        for (var frame = 0; frame < 1200; frame++, run.RunFrame())
        {
            hidden = IsHidden() ? hidden + 1 : 0;
            maxHiddenFrames = Math.Max(maxHiddenFrames, hidden);
        }
        Assert.True(maxHiddenFrames < 12, $"{maxHiddenFrames} frames");

        static bool IsHidden()
        {
            // Without a followed car that has a model there is nothing to hide, so the frame ends
            // a streak.
            if (Camera.vehicle?.visualVehicle is not { } car) return false;
            var from = car.modelPosition with { Y = .8f };
            var to = Camera.Node.Transform.Position;
            // Walks along the line of sight from the car to the camera in steps of 2% of its
            // length and looks for a point inside another car.
            for (var t = .02f; t < 1; t += .02f)
                foreach (var other in RaceTestFixture.Session.standings)
                {
                    if (other.visualVehicle is not { Node.Active: true } otherCar || otherCar == car) continue;
                    var point = Vector3.Lerp(from, to, t);
                    var place = otherCar.Node.Transform;
                    var offset = point - otherCar.modelPosition;
                    // Treats the other car as a box 1.8 wide, 4 long and 1 high, turned with the
                    // car. The line starts at height 0.8, so with the camera at 4.8 only the
                    // samples at 0.02 and 0.04 are low enough (0.88 and 0.96).
                    if (point.Y < 1 && MathF.Abs(Vector3.Dot(offset, place.Right)) < .9f
                        && MathF.Abs(Vector3.Dot(offset, place.Forward)) < 2)
                        return true;
                }
            return false;
        }
    }

    [Fact]
    public void The_camera_moves_to_another_car_from_above_and_without_a_jump()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1);
        var cars = RaceTestFixture.Session.standings;
        // The camera must first stand at the last car, and a frame must pass, so that the move to
        // the leader starts from there and covers the whole field.
        App.instance.sessionCameraManager.SetTarget(cars[^1], false);
        run.RunFrame();
        App.instance.sessionCameraManager.SetTarget(cars[0], true);

        var distance = Vector3.Distance(cars[0].visualTransform.Position, cars[^1].visualTransform.Position);
        var previousPosition = Camera.Node.Transform.Position;
        var maxHeight = 0f;
        // Guards the test's premise: with the two cars close together, the move would prove
        // little.
        Assert.True(distance > 150);
        while (Camera.isTransitioning)
        {
            run.RunFrame();
            var position = Camera.Node.Transform.Position;
            // The limit grows with the distance to cover: for 200 it is 110 per frame.
            Assert.True(Vector3.Distance(previousPosition, position) < distance * 0.4f + 30);
            maxHeight = Math.Max(maxHeight, position.Y);
            previousPosition = position;
        }
        // This also fails if no transition has begun, because maxHeight is then still 0.
        Assert.True(maxHeight > 20);
        AssertCarIsOnScreen();
    }

    /// <summary>The camera must turn smoothly. A cut to another position doesn't count as a turn.</summary>
    [Fact]
    public void The_camera_never_turns_abruptly_when_cars_are_passed_or_the_followed_car_changes()
    {
        using var run = new RaceTestFixture(seed: 4);
        run.Race(QuickRace.At("4", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.LeaderLap == 1);
        var (view, max) = (Camera.Node.Transform, 0f);
        for (var frame = 1; frame < 1500; frame++)
        {
            // Counting starts at 1, so the followed car first changes at frame 150 and then every
            // 150 frames, nine times in all.
            if (frame % 150 == 0)
                RaceTestFixture.View.GetPlayersCars().First(car => !car.IsFollowedByCamera).FollowWithCamera();
            var previousPosition = view.Position;
            var ahead = view.Forward;
            run.RunFrame();
            // A move of 15 or more in one frame is taken for a cut and left out. The clamp matters
            // because rounding can push the dot product of two equal directions just above 1,
            // where Acos returns NaN and would spoil the maximum.
            if (Vector3.Distance(previousPosition, view.Position) < 15)
                max = Math.Max(max, MathF.Acos(Math.Clamp(Vector3.Dot(ahead, view.Forward), -1, 1)));
        }
        Assert.True(max < .13f, $"{max} in a frame");
    }

    [Fact]
    public void Zooming_out_and_back_returns_to_the_same_low_view_of_the_car()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1);
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        // The pinches cancel out: 150 frames of 8 and then 150 of -8.
        for (var frame = 0; frame < 300; frame++, run.RunFrame()) car.OnPinch(frame < 150 ? 8 : -8);
        run.RunUntil(() => Camera.Node.Transform.Position.Y < 3);
        AssertCarIsOnScreen();
    }

    [Fact]
    public void The_car_is_on_screen_while_the_camera_returns_to_it_from_the_whole_track()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("3", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1);
        // The race goes on between attempts, so each return begins with the car at another place
        // on the track.
        for (var attempt = 0; attempt < 8; attempt++)
        {
            Camera.SetBehaviour(Behaviour.Static, false, 0);
            for (var frame = 0; frame < 30; frame++) run.RunFrame();
            Camera.SetBehaviour(Behaviour.CarLock, true, 2);
            // One frame runs before the first check, so the view is judged only after the camera
            // has begun its return. The car may be anywhere on screen here.
            for (run.RunFrame(); Camera.isTransitioning; run.RunFrame())
                Assert.True(FollowedCarScreenPosition is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 },
                    $"{FollowedCarScreenPosition}");
        }
    }

    [Fact]
    public void The_camera_button_is_disabled_until_the_view_has_changed()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1);
        var button = UIManager.instance.GetScreen<SessionHUD>()!.CameraOptionsButton;
        foreach (var next in new[] { Behaviour.Static, Behaviour.CarLock })
        {
            button.Click();
            // The second click must do nothing. If it counted, the camera would already have moved
            // on from the expected behaviour.
            button.Click();
            Assert.Equal(next, Camera.type);
            Assert.False(button.Interactable);
            run.RunUntil(() => button.Interactable);
        }
    }

    [Fact]
    public void After_a_look_at_the_whole_track_the_camera_returns_to_the_angle_that_the_player_chose()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1);
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        car.OnDragging(new(400, 0));
        // The view keeps turning after a drag, so the chosen angle is read only once that has
        // almost stopped.
        run.RunUntil(() => MathF.Abs(car.orbitSpeed) < 1e-3f);
        var chosenAngle = car.theta;
        Camera.SetBehaviour(Behaviour.Static, false, 0);
        run.RunFrame();
        Camera.SetBehaviour(Behaviour.CarLock, false, 0);
        // Compares the angles as directions, whatever the number of full turns between them: 6.25
        // and 0.02 differ by about 0.05, not 6.23.
        Assert.InRange(MathF.IEEERemainder(car.theta - chosenAngle, MathF.Tau), -.1f, .1f);
    }

    [Fact]
    public void Closing_a_panel_in_the_track_view_does_not_shift_the_car_view()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 5, QuickRaceWeather.Dry));
        run.RunUntil(() => RaceTestFixture.View.Standings[0].CompletedLaps == 1 && Camera.type == Behaviour.CarLock);
        var car = Camera.GetBehaviour(Behaviour.CarLock);
        var panels = ((SessionHUD)UIManager.instance.currentScreen!).driverPanelManager;
        var free = car.lensShift;
        panels.ShowPanel(UIDriverPanelManager.PanelType.EngineMode, 0);
        // Proves that the open panel does shift the car view; otherwise the last assertion would
        // hold even if nothing had happened.
        Assert.NotEqual(free, car.lensShift);
        Camera.SetBehaviour(Behaviour.Static, false, 0);
        // The panels close while the other behaviour is active, so the car view has to pick up the
        // change when it returns.
        panels.CloseAll();
        Camera.SetBehaviour(Behaviour.CarLock, false, 0);
        Assert.Equal(free, car.lensShift);
    }

    [Fact]
    public void The_player_can_turn_the_camera_even_at_the_finish()
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("7", 2, QuickRaceWeather.Dry));
        var car = (CarLockCameraBehaviour)Camera.GetBehaviour(Behaviour.CarLock);
        // The look-at point must be set before the drag, so that finding it null afterwards shows
        // that the drag released it.
        run.RunUntil(() => car.lookAtPoint != null && RaceTestFixture.View.LeaderLap == 2);
        var previousCameraAngle = car.theta;
        car.OnDragging(new(200, 0));
        run.RunFrame();
        Assert.Null(car.lookAtPoint);
        Assert.NotEqual(previousCameraAngle, car.theta);
        run.RunUntil(() => !Camera.isTransitioning);
        AssertCarIsOnScreen();
    }

    [Fact]
    public void The_camera_stays_above_the_road_while_it_follows_the_last_car_to_the_finish()
    {
        using var run = new RaceTestFixture(seed: 4);
        run.Race(QuickRace.At("21", 2, QuickRaceWeather.Dry));
        run.RunToPodium(() =>
        {
            // The pattern always matches and only names the last car. As the order changes, the
            // target is set again, but not while that car is already followed.
            if (RaceTestFixture.Session.standings[^1] is var last && Camera.vehicle != last)
                App.instance.sessionCameraManager.SetTarget(last, true);
            Assert.True(Camera.Node.Transform.Position.Y > 1,
                $"{Camera.Node.Transform.Position} on lap {RaceTestFixture.View.LeaderLap}");
        });
    }

    [Fact]
    public void The_camera_stays_at_the_finish_line_whichever_car_is_followed_next()
    {
        using var run = new RaceTestFixture(seed: 5);
        run.Race(QuickRace.At("12", 3, QuickRaceWeather.Dry));
        var car = Camera.GetBehaviour(Behaviour.CarLock);
        var framesWithCameraElsewhere = 0;
        // Frames without a look-at point add nothing. Up to two frames with the camera more than
        // 60 away from the point are tolerated.
        run.RunToPodium(() => framesWithCameraElsewhere += car.lookAtPoint is { } finishLine
            && Vector3.Distance(finishLine, Camera.Node.Transform.Position) > 60
                ? 1
                : 0);
        Assert.True(framesWithCameraElsewhere < 3, $"{framesWithCameraElsewhere} frames");
    }

    /// <summary>
    /// The camera fits the whole track into the area that the race display leaves free: beside the
    /// standings and above the car panels, or on the qualifying page to the left of the teams.
    /// </summary>
    [Theory]
    [InlineData(Behaviour.Static, .2f, .98f, .6f)]
    [InlineData(Behaviour.Qualify, .02f, .79f, .4f)]
    public void The_whole_track_fits_into_the_part_of_the_screen_that_the_HUD_leaves_free(Behaviour view, float from,
        float to, float expectedTrackMiddleX)
    {
        using var run = new RaceTestFixture(seed: 3);
        run.Race(QuickRace.At("0", 3, QuickRaceWeather.Dry) with { Layout = 1 });
        Camera.SetBehaviour(view, false, 0);
        run.RunFrame();
        // The road's middle line is two-dimensional, so its Y becomes the depth of a point at
        // height 0.
        var track = RaceTestFixture.Session.circuit!.road!.RoadMiddle
            .Select(point => Camera.GetCamera().ToViewport(new(point.X, 0, point.Y))).ToArray();
        var left = track.Min(trackPoint => trackPoint.X);
        var right = track.Max(trackPoint => trackPoint.X);
        var low = track.Min(trackPoint => trackPoint.Y);
        var high = track.Max(trackPoint => trackPoint.Y);
        Assert.True(left > from && right < to && low > .18f && high < .9f, $"{left} to {right}, {low} to {high}");
        // Fitting isn't enough, as a tiny track in a corner would fit too. A track from 0.25 to
        // 0.95 has its middle at 0.6, as the first row expects.
        Assert.InRange((left + right) / 2, expectedTrackMiddleX - .05f, expectedTrackMiddleX + .05f);
    }
}
