/*
 * Renders still pictures of races, circuits, cars and liveries, and saves them as image files,
 * chosen by a single name. SavePicture splits that name at its colons and passes the work to one
 * of four private methods; a name that matches no other pattern gives the sheet of cars, so
 * callers check with IsPictureName first. Races and circuits are drawn by a RacePhotographer,
 * while cars and liveries are built as nodes in a hidden window that has to be stepped before the
 * camera's target is read. The two sheets collect many small pictures on one bitmap.
 */
using System.Numerics;
using SkiaSharp;

/// <summary>
/// Takes pictures of races and cars without the interface. This needs a display, but a virtual one is enough.
/// </summary>
public static class RacePictureSaver
{
    /// <summary>
    /// Looks only at what comes before the first colon. The rest is parsed later, in SavePicture
    /// and Race, which throw if a livery's number or a layout's number isn't an integer.
    /// </summary>
    public static bool IsPictureName(string name) =>
        name is "cars" or "circuits" || name.StartsWith("livery:", StringComparison.Ordinal)
        || name.StartsWith("race:", StringComparison.Ordinal);

    /// <summary>Starts a game world without the interface, because that would cover the picture.</summary>
    private static World Start(int width = 1280, int height = 720)
    {
        var clock = new GameClock();
        // The clock is held at a fixed moment, so that the date and time are the same in each run.
        clock.Hold(new DateTimeOffset(2031, 6, 14, 18, 0, 0, TimeSpan.Zero));
        var world = new World(new WorldOptions { Width = width, Height = height, ContentFolder = ContentFolder.Root });
        Services.Current = new Services(clock, 1);
        Localisation.Start();
        return world;
    }

    public static void SavePicture(string name, string file, int width, int height)
    {
        // "race:name:rain:layout2" gives the circuit "name" and the options "rain" and "layout2".
        // With "race:name" the options are empty, and Race uses its defaults.
        if (name.Split(':') is ["race", var circuit, .. var options])
        {
            Race(circuit, options, file, width, height);
            return;
        }
        if (name == "circuits")
        {
            // Ignores the requested width and height, because the size of the sheet follows from
            // the number of circuits.
            Circuits(file);
            return;
        }
        if (name.Split(':') is ["livery", var livery])
        {
            // Starts the interface, because the list of liveries is only loaded with it.
            using var run = new StandaloneUserInterface(width, height);
            using var studioWindow = GameWindow.Open(run.World, "Undercut", hidden: true);
            Livery(studioWindow, int.Parse(livery), file);
            return;
        }
        // Disposed in reverse order: first the window, then the world it shows.
        using var world = Start(width, height);
        using var window = GameWindow.Open(world, "Undercut", hidden: true);
        Cars(window, file);
    }

    /// <param name="options">
    /// A moment of the race, a weather, a time of day and a track layout, in any order. Each may be missing.
    /// </param>
    private static void Race(string circuit, string[] options, string file, int width, int height)
    {
        // The moment is whatever option is left after weathers, times of day and layouts, so a
        // misspelt weather is taken as a moment. Enum.TryParse also accepts plain numbers, so a
        // moment can't be just digits.
        var raceMomentName = options.FirstOrDefault(option => !Enum.TryParse<QuickRaceWeather>(option, true, out _)
            && !Enum.TryParse<LightingConditions.TimeOfDay>(option, true, out _)
            && !option.StartsWith("layout"));
        var weather = options.Contains("rain") ? QuickRaceWeather.Rain : QuickRaceWeather.Dry;
        var light = Array.Find(options, option => Enum.TryParse<LightingConditions.TimeOfDay>(option, true, out _));
        // Layouts are counted from 1 in the name but from 0 in the race: "layout2" gives 1, and no
        // such option gives 0, the first layout.
        var layout = Array.Find(options, option => option.StartsWith("layout")) is { } number
            ? int.Parse(number["layout".Length..]) - 1
            : 0;
        using var race = new RacePhotographer(QuickRace.At(circuit, 3, weather) with { Layout = layout },
            width, height, light == null ? null : Enum.Parse<LightingConditions.TimeOfDay>(light, true));
        race.GoToMoment(raceMomentName ?? "");
        race.SaveScreenshot(file);
    }

    /// <summary>Draws each circuit three times: from the stands, close to a car, and from above.</summary>
    private static void Circuits(string file)
    {
        const int width = 426, height = 240, circuitsPerRow = 2;
        string[] cameraViews = ["stands", "car", "above"];
        // Leaves out circuits that have no content file, since a race can't be held there.
        var venues = Enum.GetValues<ECircuit>()
            .Where(circuit => File.Exists(ContentFolder.Path("circuits", $"{circuit}.json"))).ToArray();
        // Rounds the number of rows up, so that an odd last circuit still gets one: 5 circuits
        // need (5 + 1) / 2 = 3 rows, 720 pixels high. The width is 2 * 3 * 426 = 2556.
        using var sheet = new SKBitmap(circuitsPerRow * cameraViews.Length * width,
            (venues.Length + circuitsPerRow - 1) / circuitsPerRow * height);
        using var canvas = new SKCanvas(sheet);
        for (var i = 0; i < venues.Length; i++)
        {
            // One race serves all three views of a circuit and is disposed before the next
            // circuit's race is created.
            using var race = new RacePhotographer(new((int)venues[i], 0, 3, QuickRaceWeather.Dry), 1280, 720);
            for (var k = 0; k < cameraViews.Length; k++)
            {
                race.GoToMoment(cameraViews[k]);
                using var picture = race.TakeScreenshot();
                // The views of a circuit are side by side, and two circuits share a row. For i = 3
                // and k = 2, x is (1 * 3 + 2) * 426 = 2130 and y is 1 * 240.
                var x = (i % circuitsPerRow * cameraViews.Length + k) * width;
                var y = i / circuitsPerRow * height;
                // The picture shrinks to about a third. Without mipmaps, linear filtering would
                // skip pixels, and thin lines would look broken.
                canvas.DrawBitmap(picture, new SKRect(x, y, x + width, y + height),
                    new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
                if (k == 0)
                    CircuitTexturePainter.DrawFittedText(canvas, $"{(int)venues[i]} {venues[i]}", SKColors.White,
                        new(x + 8, y + 8, x + 130, y + 26));
            }
            // Saves the picture after each circuit, because all circuits together
            // take minutes, and a developer can look at the first ones earlier.
            StandaloneUserInterface.SaveImage(SKImage.FromBitmap(sheet), file);
        }
    }

    /// <summary>
    /// Draws each class of car four times: from the front in a showroom, from behind
    /// by day and by night, as in a race, and as the flat drawing from the side.
    /// </summary>
    private static void Cars(GameWindow window, string file)
    {
        const int width = 426, height = 300;
        (Atmosphere Light, float Turn, float Away, float Height, float View)[] views =
        [
            (Atmosphere.Showroom, 38, 8.6f, 2.1f, 31), (Atmosphere.Day, 192, 10.3f, 2.6f, 20),
            (Atmosphere.Night, 170, 10.3f, 2.6f, 20)
        ];
        // The extra column is for the flat side drawing, which isn't one of the camera's views: 4
        // * 426 = 1704 pixels wide, with a row for each body type.
        using var sheet = new SKBitmap(width * (views.Length + 1), height * CarMeshes.CarBodyTypes.Length);
        using var canvas = new SKCanvas(sheet);
        canvas.Clear(Theme.DarkControlTopColour);
        var liveryTextures = new LiveryTextureCache();
        for (var i = 0; i < CarMeshes.CarBodyTypes.Length; i++)
        {
            // Car and camera hang below this node, so that destroying it clears the scene.
            // Otherwise the next car would stand inside this one.
            var root = new Node("Studio", null);
            // Shifted and wrapped indexes give neighbouring rows different looks: row 0 takes team
            // 1, and row 9 takes team 0.
            var rivalTeam = Career.BuiltInTeams.All[(i + 1) % 10];
            var carModel = new CarModel(root, CarMeshes.CarBodyTypes[i]);
            var paint = new CarPaint(LiveryTexturePainter.Designs[(i + 5) % LiveryTexturePainter.Designs.Length],
                SKColor.Parse(rivalTeam.PrimaryColour), SKColor.Parse(rivalTeam.SecondaryColour),
                SKColor.Parse(rivalTeam.TertiaryColour), 7 + i, CircuitTexturePainter.Sponsor(i));
            carModel.SetLivery(liveryTextures.Get(paint, carModel.Body, 2048), PaintFinish.Gloss);
            carModel.RollWheels(0, 0);
            var camera = new Node("Camera", root).Add<Camera>();
            // As large as one cell of the sheet, so the picture is copied without scaling.
            camera.Target = new RenderTexture(width, height, 2);
            camera.FocusPoint = default(Vector3);
            for (var k = 0; k < views.Length; k++)
            {
                var (light, angle, distance, cameraHeight, view) = views[k];
                camera.FieldOfView = view;
                camera.Atmosphere = light;
                // The angle goes around the car in degrees, with 0 on the positive Z side, in
                // front of it. For 192 and a distance of 10.3, the camera is at about x = 2.1, z =
                // -10.1, which is behind the car.
                var (sin, cos) = MathF.SinCos(angle * MathF.PI / 180);
                camera.Node.Transform.Position = new(-sin * distance, cameraHeight, cos * distance);
                camera.Node.Transform.LookAt(new(0, 0.5f, 0));
                // The changed camera is only drawn when the window runs frames. Reading the target
                // before that would give the previous view.
                window.Step(1 / 30f);
                window.Step(1 / 30f);
                // If there is no picture, the cell just keeps the background colour.
                using var picture = camera.Target.Read();
                if (picture != null)
                    canvas.DrawBitmap(picture, new SKRect(k * width, i * height, (k + 1) * width, (i + 1) * height),
                        new SKSamplingOptions(SKFilterMode.Linear));
            }
            camera.Target.Dispose();
            root.Destroy();

            canvas.Save();
            // Centres a drawing of 400 by 120 in the last cell: 13 pixels from its left and 90
            // from its top. Save and Restore around it keep this shift from adding up from row to
            // row.
            canvas.Translate(views.Length * width + (width - 400) / 2, i * height + (height - 120) / 2);
            CarArt.Draw(canvas,
                new(paint.Primary, paint.Secondary, paint.Tertiary, Theme.DarkerNavy) { Body = carModel.Body },
                paint.Number);
            canvas.Restore();
        }
        // Saved only once, after the last car, so a failure on the way leaves no new file.
        StandaloneUserInterface.SaveImage(SKImage.FromBitmap(sheet), file);
    }

    /// <summary>
    /// Draws a car in this livery and its shadow as separate pictures, so that the car can be placed on any background.
    /// </summary>
    private static void Livery(GameWindow window, int id, string file)
    {
        const int width = 1280, height = 640;
        // Only available because SavePicture has started the interface before calling this.
        var carRenderManager = CarRenderManager.instance;
        var livery = carRenderManager.GetLivery(id) ?? throw new InvalidDataException($"There is no livery {id}.");
        var root = new Node("Studio", null);
        var paint = carRenderManager.GetPaint(livery);
        var carModel = new CarModel(root, carRenderManager.GetCarBodyType(livery));
        carModel.SetLivery(
            carRenderManager.GetLiveryTexture(paint, carModel.Body, FrontendCustomizedCar.LargeTextureSize),
            paint.SurfaceFinish);
        carModel.SetRimColour(paint.Tertiary);
        carModel.RollWheels(0, 0);
        var camera = new Node("Camera", root).Add<Camera>();
        camera.Target = new RenderTexture(width, height, 2);
        camera.FieldOfView = 26;
        camera.Atmosphere = Atmosphere.Showroom;
        // The transparent background leaves only the car, or only its shadow, in the saved
        // picture.
        camera.Clear = CameraBackground.Color;
        camera.ClearColor = SKColors.Transparent;
        camera.ReflectingFloorHeight = null;
        // Set once for both pictures, so that the shadow lies exactly under the car when they are
        // placed on top of each other.
        camera.Node.Transform.Position = new(-5.6f, 2.1f, 7.2f);
        camera.Node.Transform.LookAt(new(0, 0.45f, 0));
        foreach (var isPictureOfCarShadow in new[] { false, true })
        {
            // The first round draws the car with its shadow plane hidden, the second the shadow
            // with the plane shown. The model has to contain a node called ShadowPlane, or this
            // fails.
            carModel.EnableBakeShadowMode(isPictureOfCarShadow);
            carModel.Node.Find("ShadowPlane")!.SetActive(isPictureOfCarShadow);
            window.Step(1 / 30f);
            window.Step(1 / 30f);
            using var picture = camera.Target.Read();
            // "car.png" gets its shadow in "car_shadow.png", which ends in .png whatever the
            // extension of the given file. A picture that can't be read is left out without an
            // error.
            if (picture != null)
                StandaloneUserInterface.SaveImage(SKImage.FromBitmap(picture),
                    isPictureOfCarShadow ? Path.ChangeExtension(file, null) + "_shadow.png" : file);
        }
        camera.Target.Dispose();
        root.Destroy();
    }
}
