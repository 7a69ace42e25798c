using Engine;

namespace Tests;

public class AnimatorTests : IDisposable
{
    private readonly World _world = new();
    private readonly Animator _animator = new Node("a", null).Add<Animator>();
    private readonly List<string> _events = [];

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData("Close")]
    [InlineData("No such animation")]
    [InlineData("Idle")]
    public void Every_animation_ends_counts_on_and_raises_its_events(string state)
    {
        _animator.At(state, 1, () => _events.Add("ended"));
        _animator.Play(state);
        _world.RunFrames(10);
        Assert.True(_animator.Time > 1);
        Assert.Equal(["ended"], _events);
        _world.RunFrames(10);
        Assert.Single(_events);
    }

    [Fact]
    public void Switching_the_node_on_restarts_the_default_state_unless_it_keeps_its_state()
    {
        _animator.DefaultState = "Show";
        _animator.Play("Close");
        _world.RunFrames(10);
        _animator.Node.SetActive(false);
        _animator.Node.SetActive(true);
        Assert.Equal(("Show", 0), (_animator.State, _animator.Time));
        _animator.KeepStateWhileOff = true;
        _animator.Play("Close");
        _world.RunFrames(2);
        _animator.Node.SetActive(false);
        _animator.Node.SetActive(true);
        Assert.Equal("Close", _animator.State);
        Assert.Equal(0, _animator.Node.Rect.Fade);
    }

    [Fact]
    public void A_state_that_is_cut_short_still_does_what_must_happen()
    {
        _animator.At("Show", 0.9f, () => _events.Add("change"), always: true);
        _animator.At("Show", 0.9f, () => _events.Add("sparkle"));
        _animator.Play("Show");
        _world.Frame();
        _animator.Play("Close");
        _world.RunFrames(10);
        Assert.Equal(["change"], _events);
    }

    [Fact]
    public void A_trigger_waits_for_the_next_frame_and_can_be_taken_back()
    {
        _animator.SetTrigger("Close");
        _animator.ResetTrigger("Close");
        _world.Frame();
        Assert.Equal("", _animator.State);
        _animator.SetTrigger("Close");
        _world.Frame();
        Assert.Equal("Close", _animator.State);
    }

    [Theory]
    [InlineData(60, true)]
    [InlineData(3, false)]
    public void Flying_icons_report_once_even_when_they_are_cut_short(int frames, bool arrives)
    {
        var told = new List<int>();
        CanvasParticles.FirstArrival.Add(told.Add);
        var flight = new Node("Flight", null, active: false).Add<CanvasParticles>();
        flight.Tag = 3;
        flight.Node.SetActive(true);
        _world.RunFrames(frames);
        Assert.Equal(arrives, told.Count == 1);
        flight.Node.SetActive(false);
        Assert.Equal([3], told);
        flight.Node.SetActive(true);
        _world.RunFrames(60);
        Assert.Equal([3, 3], told);
        Assert.False(flight.Node.ActiveSelf);
    }
}
