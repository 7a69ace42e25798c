using Career;

/// <summary>What a shop hands out so that its own review dialog can be opened once.</summary>
public sealed record PlayReviewInfo;

/// <summary>The review dialog of the shop that the game came from. On a desktop there is none, so every request comes back empty.</summary>
[NotYet("Reviews in a shop")]
public sealed class ReviewManager
{
    public sealed class Request
    {
        public bool IsDone => true;
        public PlayReviewInfo? Result => null;
    }

    public Request RequestReviewFlow() => new();
    public void LaunchReviewFlow(PlayReviewInfo info) => Debug.Log("A review was asked for.");
}
