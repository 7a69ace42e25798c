/*
 * Renders still pictures of races, cars, liveries and circuits in a hidden window and writes them
 * as PNG files; it also measures how much memory circuits leave behind. Save picks the path by the
 * picture's name: a whole game played into a race, a single livery, one of two contact sheets, or
 * a race stage that Open runs to the wanted moment and Look frames. Each path sets up its world
 * first, opens the window on it and steps that window before reading pixels, as the scene is drawn
 * in those steps. Services and the active scene's atmosphere are global, so pictures have to be
 * taken one after the other.
 */
using System.Numerics;
using SkiaSharp;
using VLTShared;

/// <summary>Pictures and measurements of races and cars, without a game round them. They need a display, a virtual one will do.</summary>
public static class RacePictures
{
    public const string Help = """
        ./play --shot race:4 FILE.png       a race at circuit 4; race:4:rain, dusk, grid, start, pits, above, tour, near
        ./play --shot cars FILE.png         the classes of cars
        ./play --shot livery:41 FILE.png    a car in that livery on nothing, and its shadow as FILE_shadow.png
        ./play --shot circuits FILE.png     all circuits
        ./play --bench-race [4 7 ...]       how long frames take with twenty cars, in all kinds of moments of whole races
        """;

    /// <summary>
    /// Checks only the beginning of the name. What follows the colon is parsed in Save, so
    /// "livery:x" passes here and fails there in int.Parse.
    /// </summary>
    public static bool IsPicture(string name) => name is "cars" or "circuits" || name.StartsWith("livery:", StringComparison.Ordinal) || name.StartsWith("game:", StringComparison.Ordinal) || name.StartsWith("race:", StringComparison.Ordinal);

    /// <summary>A world without the interface, which would lie over the picture.</summary>
    private static World Start(int width = 1280, int height = 720)
    {
        var clock = new GameClock();
        // Held at one fixed moment, so that whatever asks this clock for the time does not vary
        // with the day the picture is taken.
        clock.Hold(new DateTimeOffset(2031, 6, 14, 18, 0, 0, TimeSpan.Zero));
        var world = new World(new WorldOptions { Width = width, Height = height, ContentFolder = ContentFolder.Root });
        Services.Current = new Services(clock, 1);
        Localisation.Start();
        return world;
    }

    /// <summary>Starts the whole game, goes into a race and takes a picture of each page on the way, then of the race.</summary>
    private static void PlayInto(string circuit, string file)
    {
        var profile = Directory.CreateTempSubdirectory("undercut");
        using (var run = new GameRun(new() { Profile = profile.FullName, Seed = 1 }))
        using (var window = GameWindow.Open(run.World, "Undercut", hidden: true))
        {
            run.RaceAtOnce(QuickRace.At(circuit, 3, QuickRaceWeather.Dry));
            var (state, since, taken, raced) = ("", 0, 0, 0);
            // At 30 frames a second this gives up after 180 seconds of game time, or ends earlier
            // once a session has been active for 900 frames, which is 30 seconds.
            for (var frame = 0; frame < 5400 && raced < 900; frame++)
            {
                window.Step(1 / 30f);
                if (!Game.IsActive()) continue;
                // Screen and state name together identify a page. The counter beside it starts
                // again at 0 when either changes, so it tells for how many frames the page has
                // stood still.
                var now = $"{UIManager.instance.currentScreenName} {Game.instance.stateManager.currentState?.GetType().Name}";
                (state, since) = now == state ? (state, since + 1) : (now, 0);
                if (Game.instance.sessionManager.isSessionActive) raced++;
                // On the first frame of the session the screen's canvases are switched off, as
                // they would lie over the race in the pictures that follow.
                if (raced == 1)
                {
                    foreach (var canvas in UIManager.instance.currentScreen!.Node.Below<Canvas>()) canvas.Enabled = false;
                    UIManager.instance.background.SetBackground(UIBackground.Type.Race);
                }
                // A page is taken when it has stood for 45 frames, or 1.5 seconds, so shorter ones
                // leave no picture. During the session one more follows at every 200th active
                // frame: 200, 400, 600 and 800.
                if (since == 45 || raced is > 0 && raced % 200 == 0)
                {
                    Console.WriteLine($"{++taken}: {now}, frame {frame}, camera {App.instance.sessionCameraManager.cameraController.type}, scene {window.SceneTime:0.0} ms, logic {window.LogicTime:0.0} ms");
                    // The running number goes before the extension: for out.png the first picture
                    // is out.1.png.
                    window.SavePng(Path.ChangeExtension(file, $"{taken}.png"));
                }
                // Presses on through the pages before the session, every 70 frames on the same
                // page. That has to stay above the 45 of the picture, or pages would be left
                // before they are taken.
                if (since > 0 && since % 70 == 0 && raced == 0 && Game.instance.stateManager.currentState?.group == EGameStateGroup.Simulation) Game.instance.stateManager.OnContinueButton();
            }
        }
        // Only after the block above, which has closed the window and the game that use this
        // folder.
        profile.Delete(recursive: true);
    }

    /// <summary>
    /// Expects a name that IsPicture accepts. Whatever is not matched earlier ends in the race
    /// branch, where a name without a colon has no second part to read.
    /// </summary>
    public static void Save(string name, string file, int width, int height)
    {
        if (name.Split(':') is ["game", var at])
        {
            PlayInto(at, file);
            return;
        }
        if (name.Split(':') is ["livery", var livery])
        {
            // The catalogue comes with the interface.
            using var run = new InterfaceRun(width, height);
            using var studio = GameWindow.Open(run.World, "Undercut", hidden: true);
            Livery(studio, int.Parse(livery), file);
            return;
        }
        using var world = Start(width, height);
        using var window = GameWindow.Open(world, "Undercut", hidden: true);
        if (name == "cars") Cars(window, file);
        else if (name == "circuits") Circuits(window, file);
        else
        {
            // The parts are race, circuit, moment and body. "race:4" gets an empty moment and the
            // body GrandPrix; to choose a body without a moment, leave the third part empty, as in
            // "race:4::" and then the body.
            var parts = name.Split(':');
            var stage = Open(Enum.Parse<ECircuit>(parts[1]), 0, parts.Length > 3 ? parts[3] : "GrandPrix", parts.ElementAtOrDefault(2) ?? "");
            for (var i = 0; i < 3; i++) window.Step(1 / 30f);
            window.SavePng(file);
            stage.Node.Destroy();
        }
    }

    private static RaceStage Open(ECircuit venue, int layout, string body, string moment)
    {
        var race = new HeadlessRace(new RaceSetup(venue, layout) { Laps = 3 }, new FieldOfTeams(), seed: 4);
        // Seconds of race to run before the stage is opened. Zero for the grid means that the loop
        // below does not run a single frame.
        var wait = moment switch { "grid" => 0f, "start" => 5, "pits" => 150, _ => 12 };
        var view = new SimulatedRaceView(race);
        // ToArray copies the places now, while the cars still stand on the grid. Left lazy, the
        // query would read them only at MarkGrid, after the race has moved on.
        var grid = view.Cars.Select(car => new Vector3(car.Place.x, 0, car.Place.z)).ToArray();
        while (race.Seconds < wait) race.RunFrame();
        // The leaders have just come through the first real corner.
        var track = new TrackProfile(CircuitBuilder.Venue(venue), layout);
        // Starts at sample 50 to pass over bends right after the line. If the first bend is at
        // sample 180, corner is 186 and the race runs on until the third car is past 188. Without
        // any such bend FirstOrDefault gives 0, and corner is 6.
        var corner = Enumerable.Range(50, track.Count - 50).FirstOrDefault(i => MathF.Abs(track.Curve[i]) > 0.009f) + 6;
        if (moment is "" or "rain" or "dusk" or "near")
            while (race.Seconds < 90 && view.Standings[2].LapProgress * track.Count < corner + 2) race.RunFrame();
        // For the grid the stage gets no function to run the race with, so the frames stepped
        // before the picture do not drive the cars off their places.
        var stage = RaceStage.Open(view, venue, layout, body, moment == "grid" ? null : race.RunFrame);
        stage.Circuit.MarkGrid(grid);
        if (moment == "rain") stage.Weather = 1;
        Look(stage, moment);
        return stage;
    }

    /// <summary>Puts the camera where a moment looks best.</summary>
    private static void Look(RaceStage stage, string moment)
    {
        var camera = stage.Camera;
        var track = stage.Circuit.Track;
        var place = camera.Node.Transform;
        var leader = stage.Race.Standings[0].Number;
        // Sets the venue's own light for every moment; dusk then replaces it, so the next line has
        // to come second.
        Scenes.Active.Atmosphere = CircuitModel.LightOf(stage.Circuit.Venue, moment == "rain" ? 1 : 0, moment == "rain" ? 1 : 0);
        if (moment == "dusk") Scenes.Active.Atmosphere = Atmosphere.Dusk;
        Vector3 from, to;
        switch (moment)
        {
            case "above":
                // Height and distance grow with the larger need of the two sides. A track 1500
                // wide and 600 deep puts the camera 1000 up and 750 back.
                var size = track.High - track.Low;
                to = new((track.Low.X + track.High.X) / 2, 0, (track.Low.Y + track.High.Y) / 2);
                from = to + new Vector3(0, Math.Max(size.X / 1.5f, size.Y * 1.1f), -Math.Max(size.X / 2, size.Y * 0.75f));
                break;
            case "grid" or "start":
                (from, to) = (track.Along(22, 5.5f, 5), track.Along(-45, 0, 0.5f));
                break;
            case "pits":
                // Sign turns the sideways offsets to the side the pits are on, so the same numbers
                // serve venues with pits left or right.
                var pits = track.Venue.Pits;
                (from, to) = (track.Along(pits.FirstGarage + 92, pits.Sign * 14, 2.6f), track.Along(pits.FirstGarage + 60, pits.Sign * 25, 2.2f));
                break;
            case "tour":
                (from, to) = (track.Along(300, 40, 45), track.Along(520, 0));
                break;
            default:
                // From the inside of the corner, back along the row of cars.
                track.Distance(new(stage.PlaceOf(leader).X, stage.PlaceOf(leader).Z), out var at);
                // The sign of the bend just behind the leader tells which side is the inside. Wrap
                // is needed because a leader at sample 3 would otherwise ask for index -3.
                var inside = MathF.Sign(track.Curve[track.Wrap(at - 6)]);
                var near = moment == "near";
                from = track.At(at + (near ? 2 : 4), inside * (near ? 4 : 6.2f), near ? 1.9f : 3.4f);
                to = track.At(at - 9, inside * -1.5f, 0.6f);
                break;
        }
        (place.Position, camera.Focus) = (from, moment is "above" ? to : Vector3.Lerp(from, to, 0.6f));
        // The position must be set before this, as the direction is worked out from it.
        place.LookAt(to);
        // The near plane moves out with the distance, which keeps depth precise in wide views:
        // 1250 away gives 25, while 10 away would give 0.2 and is raised to 0.3.
        camera.Near = Math.Max(0.3f, Vector3.Distance(from, to) * 0.02f);
    }

    /// <summary>All venues from the same height, each with its own light.</summary>
    private static void Circuits(GameWindow window, string file)
    {
        const int columns = 6, width = 426, height = 240;
        // Venues without a circuit file are left out, and the rest move up, so a cell's place on
        // the sheet is not the circuit's number. The label shows that.
        var venues = Enum.GetValues<ECircuit>().Where(circuit => File.Exists(ContentFolder.Path("circuits", $"{circuit}.json"))).ToArray();
        // Rounds the rows up: 20 venues in 6 columns need (20 + 5) / 6 = 4 rows.
        using var sheet = new SKBitmap(columns * width, (venues.Length + columns - 1) / columns * height);
        using var canvas = new SKCanvas(sheet);
        for (var i = 0; i < venues.Length; i++)
        {
            var root = new Node("Venue", null);
            var model = CircuitModel.Build(root, CircuitBuilder.Venue(venues[i]), 0, $"{venues[i]}", []);
            var camera = new Node("Camera", root).Add<Camera>();
            camera.Target = new RenderTexture(width, height, 2);
            Scenes.Active.Atmosphere = CircuitModel.LightOf(model.Venue, 0, 0);
            var track = model.Track;
            // Where the road leads towards what the place is known by.
            var known = model.Landmark ?? track.At(0, 0);
            // Scores each point of the road: up to 1 for heading straight at the landmark, less 1
            // for every 700 off the ideal distance of 130 plus twice its height. For one 50 high
            // that ideal is 230, so a point 580 away heading straight at it scores 0.5 and beats
            // one at 230 that passes it sideways, with 0.
            var from = Enumerable.Range(0, track.Count).MaxBy(at =>
            {
                var way = new Vector2(known.X, known.Z) - track.Middle[at];
                return Vector2.Dot(Vector2.Normalize(way), track.Forward[at]) - MathF.Abs(way.Length() - 130 - known.Y * 2) / 700;
            });
            camera.Node.Transform.Position = track.At(from, 0, 17);
            // Aims about a third of the way from the landmark to the road ahead. The height is
            // capped at 60, so that a tall landmark does not tilt the road out of the picture.
            camera.Node.Transform.LookAt(Vector3.Lerp(known with { Y = Math.Min(known.Y, 60) }, track.At(from + 30, 0), 0.35f));
            camera.Focus = track.At(from + 8, 0);
            window.Step(1 / 30f);
            window.Step(1 / 30f);
            using var picture = camera.Target.Read();
            // Cells fill row by row: index 7 is column 1 of row 1, at 426, 240. If nothing could
            // be read, the cell stays empty but still gets its label.
            if (picture != null) canvas.DrawBitmap(picture, new SKRect(i % columns * width, i / columns * height, (i % columns + 1) * width, (i / columns + 1) * height), new SKSamplingOptions(SKFilterMode.Linear));
            TrackSigns.Write(canvas, $"{(int)venues[i]} {venues[i]}", SKColors.White, new(i % columns * width + 8, i / columns * height + 8, i % columns * width + 130, i / columns * height + 26));
            camera.Target.Dispose();
            // The venue has to go before the next is built, or both would stand in the same scene.
            root.Destroy();
        }
        InterfaceRun.Save(SKImage.FromBitmap(sheet), file);
    }

    private static void Cars(GameWindow window, string file)
    {
        const int width = 426, height = 300;
        using var sheet = new SKBitmap(width * 3, height * 3);
        using var canvas = new SKCanvas(sheet);
        var pictures = new LiveryPictures();
        // Two cells more than there are classes, and the modulo below starts again with the first
        // ones. The sheet has nine cells, so at most seven classes fit.
        for (var i = 0; i < CarShapes.Classes.Length + 2; i++)
        {
            var root = new Node("Studio", null);
            var rival = Career.Rivals.All[(i + 1) % 10];
            var figure = new CarFigure(root, CarShapes.Classes[i % CarShapes.Classes.Length]);
            figure.Wear(pictures.Get(new(LiverySheet.Designs[(i + 5) % LiverySheet.Designs.Length], SKColor.Parse(rival.Primary), SKColor.Parse(rival.Secondary), SKColor.Parse(rival.Tertiary), 7 + i, TrackSigns.Sponsor(i)), figure.Body, 2048), PaintFinish.Gloss);
            figure.SetTyres(SKColors.White);
            figure.Roll(0, 0);
            var camera = new Node("Camera", root).Add<Camera>();
            camera.Target = new RenderTexture(width, height, 2);
            camera.FieldOfView = 31;
            camera.Atmosphere = Atmosphere.Room;
            // Cells from index 7 on look from the car's other end. 38 degrees puts the camera at
            // about (-5.3, 2.1, 6.8), 200 degrees at (2.9, 2.1, -8.1), both 8.6 from the middle of
            // the car.
            var turn = (i >= 7 ? 200 : 38) * MathF.PI / 180;
            camera.Node.Transform.Position = new(-MathF.Sin(turn) * 8.6f, 2.1f, MathF.Cos(turn) * 8.6f);
            camera.Node.Transform.LookAt(new(0, 0.5f, 0));
            camera.Focus = default(Vector3);
            window.Step(1 / 30f);
            window.Step(1 / 30f);
            using var picture = camera.Target.Read();
            if (picture != null) canvas.DrawBitmap(picture, new SKRect(i % 3 * width, i / 3 * height, (i % 3 + 1) * width, (i / 3 + 1) * height), new SKSamplingOptions(SKFilterMode.Linear));
            camera.Target.Dispose();
            root.Destroy();
        }
        InterfaceRun.Save(SKImage.FromBitmap(sheet), file);
    }

    /// <summary>Car and shadow apart, so that the car can be set on any ground.</summary>
    private static void Livery(GameWindow window, int id, string file)
    {
        const int width = 1280, height = 640;
        var cars = CarRenderManager.instance;
        var livery = cars.GetLivery(id) ?? throw new InvalidDataException($"There is no livery {id}.");
        var (root, paint) = (new Node("Studio", null), cars.GetPaint(livery));
        var figure = new CarFigure(root, cars.GetBody(livery));
        // The figure comes first, since the picture is made for its body.
        figure.Wear(cars.GetPicture(paint, figure.Body, FrontendCustomizedCar.LargeSheet), paint.Finish);
        figure.SetTrim(paint.Tertiary);
        figure.Roll(0, 0);
        var camera = new Node("Camera", root).Add<Camera>();
        (camera.Target, camera.FieldOfView, camera.Atmosphere, camera.Clear, camera.ClearColor, camera.MirrorHeight) =
            (new RenderTexture(width, height, 2), 26, Atmosphere.Room, CameraClear.Color, SKColors.Transparent, null);
        camera.Node.Transform.Position = new(-5.6f, 2.1f, 7.2f);
        camera.Node.Transform.LookAt(new(0, 0.45f, 0));
        // Both pictures share figure, camera and size, so that the shadow fits exactly under the
        // car when one is laid over the other.
        foreach (var onlyShadow in new[] { false, true })
        {
            figure.EnableBakeShadowMode(onlyShadow);
            figure.Node.Find("ShadowPlane")!.SetActive(onlyShadow);
            window.Step(1 / 30f);
            window.Step(1 / 30f);
            using var picture = camera.Target.Read();
            // For car.png the shadow goes to car_shadow.png; the null takes the extension off
            // first.
            if (picture != null) InterfaceRun.Save(SKImage.FromBitmap(picture), onlyShadow ? Path.ChangeExtension(file, null) + "_shadow.png" : file);
        }
        camera.Target.Dispose();
        root.Destroy();
    }

    /// <summary>What circuits leave behind, in MB: one after the other, they should find the room of those before.</summary>
    public static long WhatCircuitsLeave()
    {
        using var world = Start();
        using var window = GameWindow.Open(world, "Undercut", hidden: true);
        var before = 0L;
        // Two circuits take turns. The first three races only fill what is loaded once and kept;
        // the measure starts after the third, so the result covers the last four.
        for (var race = 0; race < 7; race++)
        {
            var stage = Open(race % 2 == 0 ? ECircuit.Tondela : ECircuit.Monaco, 0, "GrandPrix", "grid");
            for (var frame = 0; frame < 4; frame++, window.Step(1 / 30f)) Follow(stage, frame);
            stage.Node.Destroy();
            window.Step(1 / 30f);
            // Collected before each reading, so that managed objects merely waiting for collection
            // do not count as growth.
            GC.Collect();
            if (race == 2) before = Environment.WorkingSet;
        }
        // The working set covers the whole process, native memory included. The shift turns bytes
        // into whole MB, so 50,000,000 gives 47; the result is negative when the process has
        // shrunk.
        var grown = (Environment.WorkingSet - before) >> 20;
        Console.WriteLine($"four more circuits took {grown} MB");
        return grown;
    }

    /// <summary>
    /// Circles the car at a radius of 20, one round in about 1047 frames. Every 120 frames it goes
    /// on to the next place in the standings and stays with the tenth, so the race needs ten cars
    /// once it runs that long. The standings are read anew each time, so an overtaking also changes
    /// the car.
    /// </summary>
    private static void Follow(RaceStage stage, int frame)
    {
        var car = stage.Race.Standings[Math.Min(frame / 120, 9)].Number;
        var at = stage.PlaceOf(car);
        var (x, z) = MathF.SinCos(frame * 0.006f);
        stage.Camera.Node.Transform.Position = at + new Vector3(x * 20, 5.5f, z * 20);
        stage.Camera.Node.Transform.LookAt(at);
        stage.Camera.Focus = at;
    }
}
