/// <summary>
/// Tells the backend that the player gives his race up. If it has lasted long enough, it still counts for contracts and cool-downs.
/// </summary>
public static class ForfeitRace
{
    public static void OnForfeitRace() => BackendCalls.Send(server => server.PostRace_ForfeitRace(), PostRaceRewards.ApplyTicks);
}
