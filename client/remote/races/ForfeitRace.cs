/// <summary>Both cars are withdrawn. What every race costs it costs all the same.</summary>
public static class ForfeitRace
{
    public static void OnForfeitRace() => BackendCalls.Send(server => server.PostRace_ForfeitRace(), PostRaceRewards.ApplyTicks);
}
