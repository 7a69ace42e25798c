/// <summary>
/// Tells the backend that the player has given up his race. If the race
/// has lasted long enough, it still counts for contracts and cooldowns.
/// </summary>
public static class ForfeitRace
{
    public static void OnForfeitRace() => BackendClient.Send(server => server.PostRace_ForfeitRace(),
        PostRaceRewards.ApplyContractAndWearUpdates);
}
