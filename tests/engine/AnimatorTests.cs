/*
 * Checks how an Animator plays states, raises timed events and reacts to its node being switched
 * off and on, and how CanvasParticles reports arrivals. xUnit builds a new instance for each test
 * case, so every case has its own world, animator and event list. The tests register callbacks or
 * triggers first, step frames through the world, and then compare what was collected.
 */
using Engine;

namespace Tests;

public class AnimatorTests : IDisposable
{
    private readonly World _world = new();
    /// <summary>
    /// Field initializers run in textual order, so the world exists before this node is created.
    /// </summary>
    private readonly Animator _animator = new Node("a", null).Add<Animator>();
    private readonly List<string> _raisedEventNames = [];

    public void Dispose() => _world.Dispose();

    [Theory]
    [InlineData("Close")]
    [InlineData("No such animation")]
    [InlineData("Idle")]
    public void An_animation_does_not_repeat_its_events_after_it_has_ended(string state)
    {
        _animator.At(state, 1, () => _raisedEventNames.Add("ended"));
        _animator.Play(state);
        _world.RunFrames(10);
        // Time is already past the event at 1, so the next ten frames would show a second "ended"
        // if the state looped. The unknown state name has to behave the same way.
        Assert.True(_animator.Time > 1);
        Assert.Equal(["ended"], _raisedEventNames);
        _world.RunFrames(10);
        Assert.Single(_raisedEventNames);
    }

    [Fact]
    public void Activating_a_node_restarts_its_default_animation_unless_it_keeps_its_state()
    {
        _animator.DefaultState = "Show";
        _animator.Play("Close");
        _world.RunFrames(10);
        _animator.Node.SetActive(false);
        _animator.Node.SetActive(true);
        // No frame runs after SetActive, so the restart at time 0 must happen during activation
        // itself.
        Assert.Equal(("Show", 0), (_animator.State, _animator.Time));
        _animator.ShouldKeepStateWhileOff = true;
        _animator.Play("Close");
        _world.RunFrames(2);
        _animator.Node.SetActive(false);
        _animator.Node.SetActive(true);
        Assert.Equal("Close", _animator.State);
        Assert.Equal(0, _animator.Node.Rect.Opacity);
    }

    [Fact]
    public void An_interrupted_animation_still_raises_the_events_that_must_always_happen()
    {
        _animator.At("Show", 0.9f, () => _raisedEventNames.Add("change"), isCalledWhenInterrupted: true);
        _animator.At("Show", 0.9f, () => _raisedEventNames.Add("sparkle"));
        _animator.Play("Show");
        // One frame leaves "Show" short of 0.9, so neither event is due when "Close" interrupts
        // it.
        _world.RunFrame();
        _animator.Play("Close");
        _world.RunFrames(10);
        Assert.Equal(["change"], _raisedEventNames);
    }

    [Fact]
    public void An_animation_trigger_takes_effect_in_the_next_frame_and_can_be_reset_until_then()
    {
        _animator.SetTrigger("Close");
        _animator.ResetTrigger("Close");
        _world.RunFrame();
        Assert.Equal("", _animator.State);
        _animator.SetTrigger("Close");
        _world.RunFrame();
        Assert.Equal("Close", _animator.State);
    }

    [Theory]
    [InlineData(60, true)]
    [InlineData(3, false)]
    public void Flying_icons_report_their_arrival_once_even_if_they_are_interrupted(int frameCount, bool hasArrived)
    {
        var arrivedIconTags = new List<int>();
        CanvasParticles.FlyingIconArrived.Add(arrivedIconTags.Add);
        var particles = new Node("Flight", null, active: false).Add<CanvasParticles>();
        particles.Tag = 3;
        // The node starts inactive so that Tag is set before the flight begins.
        particles.Node.SetActive(true);
        _world.RunFrames(frameCount);
        Assert.Equal(hasArrived, arrivedIconTags.Count == 1);
        particles.Node.SetActive(false);
        // After 60 frames the icon has already arrived and switching off adds nothing; after 3
        // frames switching off itself raises the report.
        Assert.Equal([3], arrivedIconTags);
        particles.Node.SetActive(true);
        _world.RunFrames(60);
        Assert.Equal([3, 3], arrivedIconTags);
        Assert.False(particles.Node.IsSelfActive);
    }
}
