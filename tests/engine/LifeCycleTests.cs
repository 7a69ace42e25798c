/*
 * Tests the order in which the engine calls components, and what depends on its frames: routines,
 * scene loading, game time, work from other threads and saved preferences. The recording
 * components write each callback to the static Calls list, after the name of their node. A test
 * acts on nodes or runs frames and then takes the list with TakeCalls, which empties it, so the
 * next check sees what came since. The list outlives a test's instance, so the constructor clears
 * it.
 */
using Engine;

namespace Tests;

public class LifeCycleTests : IDisposable
{
    private static readonly List<string> Calls = [];
    private readonly World _world = new();

    public LifeCycleTests() => Calls.Clear();

    public void Dispose() => _world.Dispose();

    private class RecordingComponent : Component
    {
        protected internal override void OnCreate() => Record("create");
        protected internal override void OnActivate() => Record("activate");
        protected internal override void OnBegin() => Record("begin");
        protected internal override void OnFrame() => Record("frame");
        protected internal override void OnLateFrame() => Record("late");
        protected internal override void OnDeactivate() => Record("deactivate");
        protected internal override void OnRemove() => Record("remove");
        private void Record(string what) => Calls.Add($"{Node.Name} {what}");
    }

    private sealed class First : RecordingComponent
    {
        /// <summary>
        /// Lower than the order of a plain RecordingComponent, so it runs before one that was made
        /// earlier.
        /// </summary>
        public override int FrameOrder => -1;
    }

    /// <summary>
    /// Hides its node while that node is being activated, after which OnActivate must not follow.
    /// </summary>
    private sealed class Shy : Component
    {
        protected internal override void OnCreate() => Node.SetActive(false);
        protected internal override void OnActivate() => Calls.Add("must not run");
    }

    /// <summary>
    /// Activates another node in the middle of a frame, to test nodes that join late.
    /// </summary>
    private sealed class Door : Component
    {
        public Node Behind = null!;
        protected internal override void OnFrame() => Behind.SetActive(true);
    }

    private sealed class Broken : Component
    {
        protected internal override void OnFrame() => throw new InvalidOperationException("broken");
    }

    private static string TakeCalls()
    {
        var taken = string.Join(", ", Calls);
        Calls.Clear();
        return taken;
    }

    [Fact]
    public void Callbacks_come_once_and_in_order_when_a_tree_is_shown_hidden_and_shown()
    {
        var parent = new Node("a", null, active: false);
        parent.Add<RecordingComponent>();
        new Node("b", parent).Add<RecordingComponent>();
        _world.Frame();
        // The tree was not activated, so not even create may have run.
        Assert.Equal("", TakeCalls());

        parent.SetActive(true);
        // SetActive calls back before it returns, and finishes the parent before it goes to the
        // child.
        Assert.Equal("a create, a activate, b create, b activate", TakeCalls());
        _world.Frame();
        // Each phase goes through both nodes before the next one starts; begin belongs to the
        // first frame alone.
        Assert.Equal("a begin, b begin, a frame, b frame, a late, b late", TakeCalls());
        _world.Frame();
        Assert.Equal("a frame, b frame, a late, b late", TakeCalls());

        parent.SetActive(false);
        Assert.Equal("a deactivate, b deactivate", TakeCalls());
        parent.SetActive(true);
        Assert.Equal("a activate, b activate", TakeCalls());
        parent.Destroy();
        // Destroy deactivates at once and the node no longer counts as alive, but remove waits for
        // the next frame.
        Assert.Equal("a deactivate, b deactivate", TakeCalls());
        Assert.False(parent.IsAlive());
        _world.Frame();
        Assert.Equal("a remove, b remove", TakeCalls());
    }

    [Fact]
    public void What_comes_in_a_frame_has_its_own_before_anybody_sees_it()
    {
        var page = new Node("page", null, active: false);
        page.Add<RecordingComponent>();
        new Node("door", null).Add<Door>().Behind = page;
        _world.Frame();
        // The page joins during the frame phase, yet still gets its begin, frame and late in that
        // frame.
        Assert.Equal("page create, page activate, page begin, page frame, page late", TakeCalls());
    }

    [Fact]
    public void Lower_frame_orders_go_first_whoever_was_made_first()
    {
        new Node("late", null).Add<RecordingComponent>();
        new Node("early", null).Add<First>();
        _world.Frame();
        // Drops create, activate and begin, so that the check sees an ordinary frame.
        Calls.Clear();
        _world.Frame();
        Assert.Equal("early frame, late frame, early late, late late", TakeCalls());
    }

    [Fact]
    public void A_component_that_hides_its_node_while_created_stops_that_activation()
    {
        var node = new Node("a", null, active: false);
        // Shy is added first, so it hides the node before the recorder beside it is created. The
        // child is not reached either.
        node.Add<Shy>();
        node.Add<RecordingComponent>();
        new Node("b", node).Add<RecordingComponent>();
        node.SetActive(true);
        Assert.Equal("", TakeCalls());
        Assert.False(node.Active);
    }

    [Fact]
    public void One_broken_component_is_logged_and_the_others_still_run()
    {
        var logged = new List<LogLine>();
        Log.Received += logged.Add;
        new Node("broken", null).Add<Broken>();
        new Node("fine", null).Add<RecordingComponent>();
        _world.Frame();
        Assert.Contains("fine frame", Calls);
        Assert.Equal(LogLevel.Exception, Assert.Single(logged).Level);
    }

    [Fact]
    public void A_routine_runs_at_once_then_once_a_frame_and_ends_with_its_node()
    {
        var owner = new Node("a", null).Add<RecordingComponent>();
        var steps = 0;
        // Run goes to the first yield at once, so steps is 1. The first frame makes it 2 and
        // starts the wait of half a second, which ends in the 15th frame after that, as a frame
        // lasts 1/30 second. Deactivating the node ends the routine at its third yield, and
        // activating it again does not resume it.
        var routine = owner.Run(Steps());
        Assert.Equal(1, steps);
        _world.Frame();
        Assert.Equal(2, steps);
        _world.RunFrames(14);
        Assert.Equal(2, steps);
        _world.Frame();
        Assert.Equal(3, steps);
        owner.Node.SetActive(false);
        Assert.True(routine.Done);
        owner.Node.SetActive(true);
        _world.RunFrames(5);
        Assert.Equal(3, steps);

        IEnumerator<Wait> Steps()
        {
            steps++;
            yield return Wait.Frame;
            steps++;
            yield return Wait.Seconds(0.5f);
            steps++;
            yield return Wait.Frame;
            steps++;
        }
    }

    [Fact]
    public void A_scene_loads_over_frames_and_never_inside_the_call()
    {
        Scenes.Register("Stage", _ => new Node("Root", null).Add<RecordingComponent>());
        var load = Scenes.Load("Stage");
        // Load starts the work and returns an operation to watch; the scene's node is made in
        // later frames.
        Assert.Empty(Calls);
        Assert.False(load.Done);
        Assert.True(_world.RunUntil(() => load.Done, 5));
        Assert.Equal("Root", Assert.Single(Scenes.Find("Stage")!.Roots).Name);
        Assert.Null(Scenes.Unload("Nowhere"));
        var unload = Scenes.Unload("Stage")!;
        Assert.True(_world.RunUntil(() => unload.Done, 5));
        Assert.False(Scenes.IsLoaded("Stage"));
    }

    [Theory]
    [InlineData(28)]
    [InlineData(45)]
    [InlineData(60.9)]
    [InlineData(144)]
    public void The_game_keeps_time_however_often_a_display_shows_it(double pictures)
    {
        var (pace, time) = (new PicturePace(), 0.0);
        // Passes 100 seconds in steps of one picture, 2800 of them at 28 a second. Pass returns
        // null when no game frame is due, which adds nothing.
        for (var i = 0; i < 100 * pictures; i++) time += pace.Pass((float)(1 / pictures)) ?? 0;
        Assert.InRange(time, 99.9, 100.1);
    }

    [Fact]
    public void Work_of_other_threads_arrives_on_the_game_s_thread()
    {
        var arrived = new List<string>();
        Log.Received += line => arrived.Add(line.Text);
        // Uses a thread instead of a task, because a task could run on the current thread.
        var other = new Thread(() =>
        {
            // The outer post comes before the log line, but it merely posts the inner one, which
            // therefore arrives later. One frame has to deliver both.
            MainThread.Post(() => MainThread.Post(() => arrived.Add("posted")));
            Log.Info("logged");
        });
        other.Start();
        other.Join();
        Assert.Empty(arrived);
        _world.Frame();
        Assert.Equal(["logged", "posted"], arrived);
    }

    [Fact]
    public void Settings_survive_a_kill_and_a_broken_file()
    {
        var folder = Directory.CreateTempSubdirectory("prefs").FullName;
        try
        {
            // Not disposed, like a game that is killed, so what Save wrote is all that remains. A
            // new World becomes the current one, which Preferences works on.
            _ = new World(new() { DataFolder = folder });
            Preferences.SetInt("Music", 1);
            Preferences.SetText("Name", "Zoë");
            Preferences.Save();
            Preferences.SetInt("Music", 0);
            Preferences.Save();
            using (var next = new World(new() { DataFolder = folder }))
            {
                Assert.Equal(0, Preferences.GetInt("Music", 7));
                Assert.Equal("Zoë", Preferences.GetText("Name"));
            }
            File.WriteAllText(Path.Combine(folder, "preferences.json"), "{\"Music\":null}");
            using (var next = new World(new() { DataFolder = folder })) Assert.Equal("", Preferences.GetText("Music"));

            File.WriteAllText(Path.Combine(folder, "preferences.json"), "{\"Mus");
            // The file breaks off in the middle, so the value comes from the first save, which had
            // 1, and not from the default of 7.
            using (var next = new World(new() { DataFolder = folder })) Assert.Equal(1, Preferences.GetInt("Music", 7));

            // A folder in place of the new file keeps it from being written, like a full disk, or like another program that has it open on Windows.
            using (var next = new World(new() { DataFolder = folder }))
            {
                var obstacle = Directory.CreateDirectory(Path.Combine(folder, "preferences.json.new"));
                Preferences.SetInt("Music", 2);
                Preferences.Save();
                obstacle.Delete();
                // Frames alone have to repeat the failed save. This world is still open when the
                // next one reads the file, so it cannot have been written on closing.
                next.RunFrames(60);
                using var after = new World(new() { DataFolder = folder });
                Assert.Equal(2, Preferences.GetInt("Music"));
            }
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
            // The worlds made above have replaced the test's own as the current one.
            World.Current = _world;
        }
    }
}
