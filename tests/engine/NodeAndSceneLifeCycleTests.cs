/*
 * Checks when components get their callbacks as nodes are activated, updated, deactivated and
 * destroyed, and how coroutines, scenes, game time, threads and preferences behave over frames.
 * Recording components add their node's name and the callback to one static list, which the
 * constructor clears. A test changes nodes or runs frames of its own World, then compares the list
 * with the expected order; taking the list also empties it. The tests of preferences open further
 * worlds on a temporary folder and make the test's world current again at the end.
 */
using Engine;

namespace Tests;

public class NodeAndSceneLifeCycleTests : IDisposable
{
    /// <summary>
    /// Static, so that the nested components reach it without a reference to the test. xUnit runs
    /// the tests of one class one after another, so their entries do not mix.
    /// </summary>
    private static readonly List<string> RecordedCallbacks = [];
    private readonly World _world = new();

    public NodeAndSceneLifeCycleTests() => RecordedCallbacks.Clear();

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
        private void Record(string callback) => RecordedCallbacks.Add($"{Node.Name} {callback}");
    }

    private sealed class First : RecordingComponent
    {
        public override int FrameCallbackOrder => -1;
    }

    /// <summary>
    /// Deactivates its node from within that node's activation. The entry in OnActivate would show
    /// up in the list if the engine went on regardless.
    /// </summary>
    private sealed class SelfHidingComponent : Component
    {
        protected internal override void OnCreate() => Node.SetActive(false);
        protected internal override void OnActivate() => RecordedCallbacks.Add("must not run");
    }

    /// <summary>
    /// Calls SetActive in each of its frames; the first call brings the other node into a frame
    /// that is already running.
    /// </summary>
    private sealed class NodeActivatingComponent : Component
    {
        public Node Behind = null!;
        protected internal override void OnFrame() => Behind.SetActive(true);
    }

    /// <summary>
    /// Throws in each frame, to show that the engine contains the failure.
    /// </summary>
    private sealed class FailingComponent : Component
    {
        protected internal override void OnFrame() => throw new InvalidOperationException("broken");
    }

    private static string TakeRecordedCallbacks()
    {
        var callbackText = string.Join(", ", RecordedCallbacks);
        RecordedCallbacks.Clear();
        return callbackText;
    }

    [Fact]
    public void Callbacks_run_once_and_in_order_when_nodes_are_activated_deactivated_and_destroyed()
    {
        var parent = new Node("a", null, active: false);
        parent.Add<RecordingComponent>();
        new Node("b", parent).Add<RecordingComponent>();
        _world.RunFrame();
        // Creation waits for the first activation, so a frame over an inactive tree calls nothing.
        Assert.Equal("", TakeRecordedCallbacks());

        parent.SetActive(true);
        // No frame has run yet: create and activate happen inside SetActive, parent before child.
        Assert.Equal("a create, a activate, b create, b activate", TakeRecordedCallbacks());
        _world.RunFrame();
        // The frame goes phase by phase over both nodes, not node by node, and begin precedes the
        // first frame callback.
        Assert.Equal("a begin, b begin, a frame, b frame, a late, b late", TakeRecordedCallbacks());
        _world.RunFrame();
        Assert.Equal("a frame, b frame, a late, b late", TakeRecordedCallbacks());

        parent.SetActive(false);
        Assert.Equal("a deactivate, b deactivate", TakeRecordedCallbacks());
        parent.SetActive(true);
        // Create is missing here, because it happens once in a component's life and not at each
        // activation.
        Assert.Equal("a activate, b activate", TakeRecordedCallbacks());
        parent.Destroy();
        // The deactivate callbacks come from Destroy itself. Remove follows in the next frame,
        // when the node already counts as dead.
        Assert.Equal("a deactivate, b deactivate", TakeRecordedCallbacks());
        Assert.False(parent.IsAlive());
        _world.RunFrame();
        Assert.Equal("a remove, b remove", TakeRecordedCallbacks());
    }

    [Fact]
    public void A_node_that_is_activated_during_a_frame_is_still_updated_in_that_frame()
    {
        var page = new Node("page", null, active: false);
        page.Add<RecordingComponent>();
        // The page's activation comes from a frame callback, so it misses the start of the frame,
        // but none of its own callbacks.
        new Node("door", null).Add<NodeActivatingComponent>().Behind = page;
        _world.RunFrame();
        Assert.Equal("page create, page activate, page begin, page frame, page late", TakeRecordedCallbacks());
    }

    [Fact]
    public void Components_with_a_lower_frame_order_run_first()
    {
        // Made first on purpose: without the frame order, this component would run before the
        // other.
        new Node("late", null).Add<RecordingComponent>();
        new Node("early", null).Add<First>();
        _world.RunFrame();
        // The first frame also holds begin callbacks, so the second one is checked.
        RecordedCallbacks.Clear();
        _world.RunFrame();
        Assert.Equal("early frame, late frame, early late, late late", TakeRecordedCallbacks());
    }

    [Fact]
    public void A_component_that_deactivates_its_node_when_created_stops_the_activation()
    {
        var node = new Node("a", null, active: false);
        // Has to be added before the recorder, which would otherwise be created before the node is
        // hidden.
        node.Add<SelfHidingComponent>();
        node.Add<RecordingComponent>();
        new Node("b", node).Add<RecordingComponent>();
        node.SetActive(true);
        Assert.Equal("", TakeRecordedCallbacks());
        Assert.False(node.Active);
    }

    [Fact]
    public void A_component_that_fails_is_logged_and_the_others_still_run()
    {
        var logLines = new List<LogLine>();
        Log.Received += logLines.Add;
        new Node("broken", null).Add<FailingComponent>();
        // Added after the failing component, so that its frame callback shows that the exception
        // did not end the frame.
        new Node("fine", null).Add<RecordingComponent>();
        _world.RunFrame();
        Assert.Contains("fine frame", RecordedCallbacks);
        // Exactly one line is expected, as the component fails once in the single frame that runs.
        Assert.Equal(LogLevel.Exception, Assert.Single(logLines).Level);
    }

    [Fact]
    public void A_coroutine_runs_at_once_then_in_each_frame_and_ends_with_its_node()
    {
        var owner = new Node("a", null).Add<RecordingComponent>();
        var steps = 0;
        var routine = owner.Run(Steps());
        Assert.Equal(1, steps);
        // This frame ends the first wait and starts the one of half a second. At 1/30 second a
        // frame that takes 15 frames: 14 change nothing, and the next raises steps to 3.
        _world.RunFrame();
        Assert.Equal(2, steps);
        _world.RunFrames(14);
        Assert.Equal(2, steps);
        _world.RunFrame();
        Assert.Equal(3, steps);
        owner.Node.SetActive(false);
        // The coroutine was waiting at its last yield, so the fourth increment must not happen,
        // even after the node is active again.
        Assert.True(routine.Done);
        owner.Node.SetActive(true);
        _world.RunFrames(5);
        Assert.Equal(3, steps);

        IEnumerator<Wait> Steps()
        {
            steps++;
            yield return Wait.NextFrame;
            steps++;
            yield return Wait.Seconds(0.5f);
            steps++;
            yield return Wait.NextFrame;
            steps++;
        }
    }

    [Fact]
    public void A_scene_is_loaded_in_the_frames_after_the_call_that_requests_it()
    {
        // The node is made without a parent and becomes a root of the scene that is being loaded.
        SceneLoader.Register("Stage", _ => new Node("Root", null).Add<RecordingComponent>());
        var load = SceneLoader.Load("Stage");
        // Without a frame the scene's content must not exist yet, so no callback can have come.
        Assert.Empty(RecordedCallbacks);
        Assert.False(load.Done);
        Assert.True(_world.RunUntil(() => load.Done, 5));
        Assert.Equal("Root", Assert.Single(SceneLoader.Find("Stage")!.Roots).Name);
        // A scene that is not loaded gives null instead of an operation.
        Assert.Null(SceneLoader.Unload("Nowhere"));
        var unloadOperation = SceneLoader.Unload("Stage")!;
        Assert.True(_world.RunUntil(() => unloadOperation.Done, 5));
        Assert.False(SceneLoader.IsLoaded("Stage"));
    }

    [Theory]
    [InlineData(28)]
    [InlineData(45)]
    [InlineData(60.9)]
    [InlineData(144)]
    public void The_games_time_is_right_at_any_frame_rate(double framesPerSecond)
    {
        var (pace, time) = (new LogicFrameScheduler(), 0.0);
        // Feeds in 100 seconds of real time, one displayed frame at a time: 14400 steps at 144 a
        // second. Pass gives null when no logic frame is due, and the time it does return may
        // differ from 100 by no more than 0.1.
        for (var i = 0; i < 100 * framesPerSecond; i++) time += pace.Pass((float)(1 / framesPerSecond)) ?? 0;
        Assert.InRange(time, 99.9, 100.1);
    }

    [Fact]
    public void Work_from_other_threads_runs_on_the_games_thread()
    {
        var messages = new List<string>();
        Log.Received += line => messages.Add(line.Text);
        // Uses a thread instead of a task, because a task could run on the current thread.
        var other = new Thread(() =>
        {
            // A post made while posted work runs has to be carried out in the same frame. It lands
            // behind the log line, which was written before that frame.
            MainThread.Post(() => MainThread.Post(() => messages.Add("posted")));
            Log.Info("logged");
        });
        other.Start();
        other.Join();
        // The other thread has finished, so an empty list proves that it did not run the work
        // itself.
        Assert.Empty(messages);
        _world.RunFrame();
        Assert.Equal(["logged", "posted"], messages);
    }

    [Fact]
    public void Preferences_survive_a_crash_and_a_damaged_file()
    {
        var folder = Directory.CreateTempSubdirectory("prefs").FullName;
        try
        {
            // Left open without Dispose, as in a crash, so the values below can come from nothing
            // but the calls of Save.
            _ = new World(new() { SaveDataFolder = folder });
            Preferences.SetInt("Music", 1);
            Preferences.SetText("Name", "Zoë");
            Preferences.Save();
            // The second save leaves 0 in the file, while the first, with 1, is what the damaged
            // file falls back on further down.
            Preferences.SetInt("Music", 0);
            Preferences.Save();
            using (var next = new World(new() { SaveDataFolder = folder }))
            {
                Assert.Equal(0, Preferences.GetInt("Music", 7));
                Assert.Equal("Zoë", Preferences.GetText("Name"));
            }
            File.WriteAllText(Path.Combine(folder, "preferences.json"), "{\"Music\":null}");
            using (var next = new World(new() { SaveDataFolder = folder }))
                Assert.Equal("", Preferences.GetText("Music"));

            File.WriteAllText(Path.Combine(folder, "preferences.json"), "{\"Mus");
            using (var next = new World(new() { SaveDataFolder = folder }))
                Assert.Equal(1, Preferences.GetInt("Music", 7));

            // Makes the game fail to save its preferences: a folder already has the name of the file that the game
            // wants to write. A full disk has the same effect, or another program that has the file open on Windows.
            using (var next = new World(new() { SaveDataFolder = folder }))
            {
                // The folder blocks the name under which the new file is written, so this save
                // fails while the old file stays.
                var obstacle = Directory.CreateDirectory(Path.Combine(folder, "preferences.json.new"));
                Preferences.SetInt("Music", 2);
                Preferences.Save();
                obstacle.Delete();
                // The save has to be tried again by the frames, as no further call of Save is
                // made.
                next.RunFrames(60);
                using var reloadedWorld = new World(new() { SaveDataFolder = folder });
                Assert.Equal(2, Preferences.GetInt("Music"));
            }
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
            // Each World made above took over as the current one, so the test's own is put back
            // for what follows.
            World.Current = _world;
        }
    }

    [Fact]
    public void Two_games_with_the_same_preferences_keep_each_others_changes()
    {
        var folder = Directory.CreateTempSubdirectory("prefs").FullName;
        try
        {
            // This world keeps Account in memory throughout, although the second one deletes it
            // from the file.
            using var first = new World(new() { SaveDataFolder = folder });
            Preferences.SetText("Account", "private");
            Preferences.Save();
            using (var second = new World(new() { SaveDataFolder = folder }))
            {
                Preferences.SetText("Server", "example");
                Preferences.Delete("Account");
                Preferences.Save();
            }
            // Preferences works on the current world, so this goes back to the first one, which
            // has not seen the second one's changes.
            World.Current = first;
            Preferences.SetInt("Music", 1);
            Preferences.Save();

            using var next = new World(new() { SaveDataFolder = folder });
            // The first world's save may write just what it changed itself, Music. Writing its
            // whole memory would lose Server and bring Account back; a deleted text reads as
            // empty.
            Assert.Equal(("example", "", 1),
                (Preferences.GetText("Server"), Preferences.GetText("Account"), Preferences.GetInt("Music")));
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
            World.Current = _world;
        }
    }
}
