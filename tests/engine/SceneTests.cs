using System.Numerics;
using Engine;

namespace Tests;

public class SceneTests
{
    [Fact]
    public void Points_ahead_right_and_up_of_a_camera_lie_there_in_its_picture()
    {
        using var world = new World();
        var camera = new Node("Camera", null).Add<Camera>();
        camera.Node.Transform.Position = new(10, 5, -20);
        camera.Node.Transform.LookAt(new(10, 5, 100));
        var middle = camera.ToViewport(new(10, 5, 0));
        Assert.Equal(new Vector3(.5f, .5f, 20), middle, (a, b) => Vector3.Distance(a, b) < 1e-3f);
        var corner = camera.ToViewport(new(12, 6, 0));
        Assert.True(corner is { X: > .5f, Y: > .5f });
        Assert.True(camera.ToViewport(new(10, 5, -40)).Z < 0);

        camera.Node.Transform.EulerAngles = new(20, 130, 0);
        camera.Shift = new(.2f, -.1f);
        var target = camera.Node.Transform.Position + new Vector3(3, -9, -11);
        var seen = camera.ToViewport(target);
        var (from, direction) = camera.Ray(new(seen.X, seen.Y));
        Assert.Equal(Vector3.Normalize(target - from), direction, (a, b) => Vector3.Distance(a, b) < 1e-3f);
    }

    [Fact]
    public void Things_below_a_turned_node_turn_with_it()
    {
        using var world = new World();
        var car = new Node("Car", null);
        var wheel = new Node("Wheel", car);
        wheel.Transform.LocalPosition = new(1, 0, 2);
        car.Transform.Position = new(100, 0, 0);
        car.Transform.EulerAngles = new(0, 90, 0);
        Assert.Equal(new Vector3(102, 0, -1), wheel.Transform.Position, (a, b) => Vector3.Distance(a, b) < 1e-3f);
        wheel.Transform.Position = new(0, 0, 5);
        Assert.Equal(new Vector3(0, 0, 5), wheel.Transform.Position, (a, b) => Vector3.Distance(a, b) < 1e-3f);
    }

    /// <summary>This test needs a display, which can be a virtual one.</summary>
    [Fact]
    public void A_race_is_drawn_with_light_shadow_and_sky()
    {
        Assert.SkipWhen(string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")), "There is no display.");
        using var world = new World(new() { Width = 640, Height = 360 });
        var warnings = new List<string>();
        Log.Received += line => warnings.Add(line.Text);
        using var window = GameWindow.Open(world, "Test", hidden: true);
        var (camera, _) = RaceStage.Build(cars: 6);
        camera.Target = new RenderTexture(640, 360);
        foreach (var atmosphere in new[] { Atmosphere.Day, Atmosphere.Storm, Atmosphere.Dusk, Atmosphere.Night, Atmosphere.Room })
        {
            Scenes.Active.Atmosphere = atmosphere;
            window.Step(1 / 30f);
        }
        Scenes.Active.Atmosphere = Atmosphere.Day;
        window.Step(1 / 30f);

        // Every shader keyword that a material may set has to compile together with the keywords of every render pass.
        foreach (var (shader, keywords) in new[]
        {
            ("Surface", "TEXTURED CUTOUT BLENDED LIT_FROM_INSIDE SWAYS"), ("CarPaint", "BAKED MASKED FAR"), ("Road", "FLAT_COLOR"),
            ("Ground", "BARE"), ("Mark", "SOFT"), ("Water", ""), ("StudioFloor", ""), ("Spot", "GLOWS INSTANCED"),
        })
            foreach (var pass in new[] { "", "SHADOWED", "SHADOWED WET POINT_LIGHTS", "MIRROR POINT_LIGHTS" })
            {
                var sets = keywords.Split(' ').Append("").Append(shader == "CarPaint" ? "BAKED FAR" : keywords).Distinct();
                foreach (var set in sets)
                    foreach (var many in shader == "Spot" ? [""] : new[] { "", "INSTANCED" })
                        if (shader != "Spot" || set.Contains("INSTANCED")) Shader.Named(shader).Variant($"{pass} {set} {many}");
            }
        Assert.Empty(warnings);

        using var picture = camera.Target.Read()!;
        var sky = picture.GetPixel(320, 20);
        var grass = picture.GetPixel(20, 250);
        var road = picture.GetPixel(420, 320);
        Assert.True(sky.Blue > sky.Red, $"sky {sky}");
        Assert.True(grass.Green > grass.Blue * 1.5f, $"grass {grass}");
        Assert.True(Math.Abs(road.Red - road.Blue) < 30 && road.Red is > 40 and < 150, $"road {road}");
    }

    /// <summary>Touchpads and remote desktops may press and release within one frame.</summary>
    [Fact]
    public void A_window_misses_no_click_and_no_key_however_short()
    {
        Assert.SkipWhen(string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")) || !File.Exists("/usr/bin/xdotool"), "There is no display, or no xdotool to click in it.");
        using var world = new World(new() { Width = 960, Height = 540 });
        using var window = GameWindow.Open(world, "Test");
        var button = new Node("Button", new Node("Screen", null).Add<Canvas>().Node).Add<Button>();
        var (clicks, dragged) = (0, 0f);
        button.Node.Rect.TopLeft(0, 0, 300, 200);
        button.Clicked.Add(() => clicks++);
        for (var i = 0; i < 3; i++) window.Step(1 / 30f);
        var corner = window.Left!;
        int After(string does)
        {
            clicks = 0;
            using (var hand = System.Diagnostics.Process.Start("xdotool", does)) hand.WaitForExit();
            for (var i = 0; i < 4; i++)
            {
                window.Step(1 / 30f);
                dragged += Input.Drag.X;
            }
            return clicks;
        }
        string At(int x, int y) => $"{corner.X + x} {corner.Y + y}";

        Assert.Equal(1, After($"mousemove {At(100, 100)} click 1"));
        Assert.Equal(1, After("click 1"));
        Assert.Equal(2, After("click --repeat 2 --delay 1 1"));
        Assert.Equal(0, After("mousedown 1"));
        Assert.Equal(1, After("mouseup 1"));
        Assert.Equal(0, After($"mousemove {At(500, 400)} click 1"));
        Assert.Equal(0, After($"mousedown 1 mousemove {At(560, 400)} mouseup 1"));
        Assert.Equal(60, dragged);
        Assert.Equal(1, After($"mousemove {At(100, 100)} click 1 mousemove {At(600, 400)}"));
        Input.Focus = button;
        Assert.Equal(1, After("key Return"));

        var field = new Node("Field", button.Node).Add<TextInput>();
        (Input.Focus, Clipboard.Text) = (field, "Ana");
        After("key ctrl+v");
        Assert.Equal("Ana", field.Text);
    }

    /// <summary>Tested with displays of 60 and of 30 frames per second. With 30, even a frame that is in time takes long.</summary>
    [Theory]
    [InlineData(1 / 60f, 0.035f)]
    [InlineData(1 / 30f, 1 / 15f)]
    public void The_3D_picture_shrinks_while_frames_are_late_and_grows_back(float beat, float late)
    {
        var scaler = new ResolutionScaler();
        Assert.True(scaler.HasEdges);
        while (scaler.HasEdges) Pass(late, late);
        Assert.Equal(1, scaler.ScaleWithoutEdges);
        Pass(2, late);
        Assert.Equal(.7f, scaler.Scale);
        Pass(30, beat);
        Assert.Equal(1, scaler.Scale);

        // If the full resolution is always too slow, the scaler tries it less and less often.
        Pass(2, late);
        var changes = 0;
        for (var (time, scale) = (0f, scaler.Scale); time < 240; time += beat)
        {
            scaler.Count(scaler.Scale > .7f ? late : beat, beat);
            if (scale != scaler.Scale) (scale, changes) = (scaler.Scale, changes + 1);
        }
        Assert.InRange(changes, 2, 16);

        void Pass(float seconds, float frame)
        {
            for (var time = 0f; time < seconds; time += frame) scaler.Count(frame, beat);
        }
    }
}
