/*
 * Tests the engine from the outside: camera and node geometry, rendering, the sky cache, window
 * input and the scaling of the resolution. Each test that needs a World creates it before any node
 * and disposes of it at the end. Tests that open a window are skipped without a display. They
 * drive time themselves, through window.Step or the clock, so their results depend on the number
 * of frames they ask for.
 */
using System.Numerics;
using Engine;

namespace Tests;

public class SceneTests
{
    [Fact]
    public void The_camera_shows_points_at_the_right_position_on_screen()
    {
        using var world = new World();
        var camera = new Node("Camera", null).Add<Camera>();
        camera.Node.Transform.Position = new(10, 5, -20);
        camera.Node.Transform.LookAt(new(10, 5, 100));
        // X and Y run from 0 to 1 across the picture, and Z is the distance ahead: from -20 to 0
        // makes 20. A point behind the camera has a negative Z, as checked below.
        var centre = camera.ToViewport(new(10, 5, 0));
        Assert.Equal(new Vector3(.5f, .5f, 20), centre, (a, b) => Vector3.Distance(a, b) < 1e-3f);
        var corner = camera.ToViewport(new(12, 6, 0));
        Assert.True(corner is { X: > .5f, Y: > .5f });
        Assert.True(camera.ToViewport(new(10, 5, -40)).Z < 0);

        camera.Node.Transform.EulerAngles = new(20, 130, 0);
        camera.Shift = new(.2f, -.1f);
        // Projects a point and casts a ray back through the result. The tilted view and the shift
        // make sure that Ray undoes both, which a straight camera wouldn't show.
        var target = camera.Node.Transform.Position + new Vector3(3, -9, -11);
        var screenPoint = camera.ToViewport(target);
        var (from, direction) = camera.Ray(new(screenPoint.X, screenPoint.Y));
        Assert.Equal(Vector3.Normalize(target - from), direction, (a, b) => Vector3.Distance(a, b) < 1e-3f);
    }

    [Fact]
    public void A_node_turns_together_with_its_parent()
    {
        using var world = new World();
        var car = new Node("Car", null);
        var wheel = new Node("Wheel", car);
        wheel.Transform.LocalPosition = new(1, 0, 2);
        car.Transform.Position = new(100, 0, 0);
        car.Transform.EulerAngles = new(0, 90, 0);
        // A turn by 90 degrees takes the local (1, 0, 2) to (2, 0, -1), and the car's position
        // adds 100. The wheel was placed before the car moved, so its position has to follow.
        Assert.Equal(new Vector3(102, 0, -1), wheel.Transform.Position, (a, b) => Vector3.Distance(a, b) < 1e-3f);
        wheel.Transform.Position = new(0, 0, 5);
        Assert.Equal(new Vector3(0, 0, 5), wheel.Transform.Position, (a, b) => Vector3.Distance(a, b) < 1e-3f);
    }

    /// <summary>This test needs a display, which can be a virtual one.</summary>
    [Fact]
    public void A_race_scene_is_rendered_without_warnings_and_with_the_right_colours()
    {
        Assert.SkipWhen(string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")), "There is no display.");
        using var world = new World(new() { Width = 640, Height = 360 });
        var warnings = new List<string>();
        // Collects each logged line, whatever its kind. It is attached before the window opens, so
        // messages from the start count too.
        Log.Received += line => warnings.Add(line.Text);
        using var window = GameWindow.Open(world, "Test", hidden: true);
        var (camera, _) = RaceTestScene.Build(carCount: 6);
        camera.Target = new RenderTexture(640, 360);
        foreach (var atmosphere in new[]
            { Atmosphere.Day, Atmosphere.Storm, Atmosphere.Dusk, Atmosphere.Night, Atmosphere.Showroom })
        {
            SceneLoader.Active.Atmosphere = atmosphere;
            window.Step(1 / 30f);
        }
        // The loop ends with Showroom, but the colours checked below are those of a day, so one
        // more frame is drawn.
        SceneLoader.Active.Atmosphere = Atmosphere.Day;
        window.Step(1 / 30f);

        // Every shader keyword that a material may set has to compile together with the keywords of every render pass.
        foreach (var (shaderName, keywords) in new[]
            {
                ("Surface", "TEXTURED CUTOUT BLENDED LIT_FROM_INSIDE SWAYS"), ("CarPaint", "BAKED MASKED FAR"),
                ("Road", "FLAT_COLOR"), ("Ground", "BARE"), ("Mark", "SOFT"), ("Water", ""), ("StudioFloor", ""),
                ("Spot", "GLOWS INSTANCED"),
            })
        foreach (var renderPassKeywords in new[] { "", "SHADOWED", "SHADOWED WET POINT_LIGHTS", "MIRROR POINT_LIGHTS" })
        {
            // Tries each keyword alone, none, and all together, except that CarPaint combines only
            // BAKED and FAR. Distinct drops repetitions: Road, with one keyword, gives two sets
            // and not three.
            var keywordSets = keywords.Split(' ').Append("").Append(shaderName == "CarPaint" ? "BAKED FAR" : keywords)
                .Distinct();
            // Spot is only tried with sets that contain INSTANCED themselves. The others are tried
            // with and without it: Surface has 7 sets, 4 passes and 2 variants, hence 56 programs.
            foreach (var set in keywordSets)
            foreach (var instancingKeyword in shaderName == "Spot" ? [""] : new[] { "", "INSTANCED" })
                if (shaderName != "Spot" || set.Contains("INSTANCED"))
                    Shader.FindByName(shaderName).GetProgram($"{renderPassKeywords} {set} {instancingKeyword}");
        }
        Assert.Empty(warnings);

        using var picture = camera.Target.Read()!;
        // Y counts from the top, so this is sky. The checks compare channels with each other and
        // leave room for changes in lighting.
        var skyColour = picture.GetPixel(320, 20);
        var grassColour = picture.GetPixel(20, 250);
        var roadColour = picture.GetPixel(420, 320);
        Assert.True(skyColour.Blue > skyColour.Red, $"sky {skyColour}");
        Assert.True(grassColour.Green > grassColour.Blue * 1.5f, $"grass {grassColour}");
        Assert.True(Math.Abs(roadColour.Red - roadColour.Blue) < 30 && roadColour.Red is > 40 and < 150,
            $"road {roadColour}");
    }

    /// <summary>
    /// Clouds move for 14 seconds before the sky is drawn anew. The new picture must then
    /// be used: otherwise, another one would be drawn in every frame that follows.
    /// </summary>
    [Fact]
    public void A_new_picture_of_the_sky_replaces_the_old_one()
    {
        Assert.SkipWhen(string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")), "There is no display.");
        using var world = new World(new() { Width = 160, Height = 90 });
        using var window = GameWindow.Open(world, "Test", hidden: true);
        var screen = new MeshBuilder();
        // One triangle that reaches to 3 covers the whole square from -1 to 1.
        screen.AddTriangle(screen.Point(new(-1, -1, 0), default, Vector3.UnitZ),
            screen.Point(new(3, -1, 0), default, Vector3.UnitZ), screen.Point(new(-1, 3, 0), default, Vector3.UnitZ));
        using var skies = new SkyTextureCache(screen.Build("screen"));
        var noise = Noise.CreateTexture();
        var cloudShift = 0f;
        for (var frame = 0; frame < 60 * 60; frame++)
        {
            world.Clock.Advance(1 / 60f);
            // Keeps the largest shift within 60 seconds, time for four changes of the sky. The
            // upper limit below fails if clouds move on over an old picture.
            cloudShift = Math.Max(cloudShift, skies.GetSkyMap(Atmosphere.Day, noise).Way);
        }
        Assert.InRange(cloudShift, .29f, .31f);
    }

    /// <summary>
    /// With a touchpad or a remote desktop, a button may be pressed
    /// and released within one frame. The window must still notice it.
    /// </summary>
    [Fact]
    public void A_window_misses_no_click_key_press_or_turn_of_the_wheel_however_short()
    {
        Assert.SkipWhen(
            string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")) || !File.Exists("/usr/bin/xdotool"),
            "There is no display, or no xdotool to click in it.");
        using var world = new World(new() { Width = 960, Height = 540 });
        using var window = GameWindow.Open(world, "Test");
        var button = new Node("Button", new Node("Screen", null).Add<Canvas>().Node).Add<Button>();
        var (clickCount, dragDistance, pinchDistance) = (0, 0f, 0f);
        button.Node.Rect.PlaceTopLeft(0, 0, 300, 200);
        button.Clicked.Add(() => clickCount++);
        for (var i = 0; i < 3; i++) window.Step(1 / 30f);
        var corner = window.Left!;

        // xdotool has ended before the first Step, so its whole input waits for a single frame.
        // Clicks are counted anew in each call, but drag and pinch distances add up over all
        // calls.
        int RunXdotoolAndCountClicks(string arguments)
        {
            clickCount = 0;
            using (var process = System.Diagnostics.Process.Start("xdotool", arguments)) process.WaitForExit();
            for (var i = 0; i < 4; i++)
            {
                window.Step(1 / 30f);
                dragDistance += Input.DragDistance.X;
                pinchDistance += Input.PinchDistance;
            }
            return clickCount;
        }

        string At(int x, int y) => $"{corner.X + x} {corner.Y + y}";

        Assert.Equal(1, RunXdotoolAndCountClicks($"mousemove {At(100, 100)} click 1"));
        Assert.Equal(1, RunXdotoolAndCountClicks("click 1"));
        Assert.Equal(2, RunXdotoolAndCountClicks("click --repeat 2 --delay 1 1"));
        Assert.Equal(0, RunXdotoolAndCountClicks("mousedown 1"));
        Assert.Equal(1, RunXdotoolAndCountClicks("mouseup 1"));
        Assert.Equal(0, RunXdotoolAndCountClicks($"mousemove {At(500, 400)} click 1"));
        Assert.Equal(0, RunXdotoolAndCountClicks($"mousedown 1 mousemove {At(560, 400)} mouseup 1"));
        // From 500 to 560. As the sum covers all calls so far, this also proves that the clicks
        // before it dragged nothing.
        Assert.Equal(60, dragDistance);
        // The pointer has left the button before the frame begins, so the click must count where
        // it happened.
        Assert.Equal(1, RunXdotoolAndCountClicks($"mousemove {At(100, 100)} click 1 mousemove {At(600, 400)}"));

        // Several notches within one frame all count.
        RunXdotoolAndCountClicks("click --repeat 5 --delay 1 4");
        Assert.Equal(5 * Input.PinchPixelsPerWheelNotch, pinchDistance);
        Input.FocusedControl = button;
        Assert.Equal(1, RunXdotoolAndCountClicks("key Return"));

        var field = new Node("Field", button.Node).Add<TextInput>();
        Input.FocusedControl = field;
        Clipboard.Text = "Ana";
        RunXdotoolAndCountClicks("key ctrl+v");
        Assert.Equal("Ana", field.Text);
    }

    /// <summary>
    /// Tested at 60 and at 30 frames per second. At 30, a frame that takes 33 milliseconds isn't late yet.
    /// </summary>
    [Theory]
    [InlineData(1 / 60f, 0.035f)]
    [InlineData(1 / 30f, 1 / 15f)]
    public void The_resolution_of_the_3D_scene_drops_while_frames_are_late_and_recovers_afterwards(float frameInterval,
        float lateFrameDuration)
    {
        var scaler = new ResolutionScaler();
        Assert.True(scaler.HasTimeForSmoothEdges);
        while (scaler.HasTimeForSmoothEdges) Pass(lateFrameDuration, lateFrameDuration);
        Assert.Equal(1, scaler.ResolutionScaleWithAntialiasing);
        Pass(2, lateFrameDuration);
        Assert.Equal(.7f, scaler.Scale);
        Pass(30, frameInterval);
        Assert.Equal(1, scaler.Scale);

        // If frames at full resolution are always late, the scaler returns to the full resolution less and less often.
        Pass(2, lateFrameDuration);
        var changeCount = 0;
        for (var (time, scale) = (0f, scaler.Scale); time < 240; time += frameInterval)
        {
            // Plays a computer that is too slow for any scale above .7 and in time at .7, so each
            // attempt to go higher fails.
            scaler.Count(scaler.Scale > .7f ? lateFrameDuration : frameInterval, frameInterval);
            if (scale != scaler.Scale)
            {
                scale = scaler.Scale;
                changeCount++;
            }
        }
        // An attempt makes two changes, up and down again. At least one has to happen in 240
        // seconds, but no more than eight.
        Assert.InRange(changeCount, 2, 16);

        // Reports frames of equal length until they add up to the given time: 2 seconds of .035
        // are about 57 calls.
        void Pass(float seconds, float frame)
        {
            for (var time = 0f; time < seconds; time += frame) scaler.Count(frame, frameInterval);
        }
    }
}
