/// <summary>The settings of the room's next race, as chosen by the host.</summary>
public sealed class PlayWithFriends_RaceDetails
{
    public enum WeatherSetup { Wet, Dry, Random, Count }

    /// <summary>
    /// The lengths that the host can choose from. The server reads
    /// their numbers as those of <see cref="RaceSessionLength"/>.
    /// </summary>
    public enum RaceLength
    {
        Short = RaceSessionLength.Short, Medium = RaceSessionLength.Medium, Long = RaceSessionLength.Long, Count
    }

    private bool mMysteryTrack;
    private int mCircuitName, mCircuitLayout, mWeatherSetup = (int)WeatherSetup.Random, mRaceLength;

    public bool Equals(PWFRaceDetails other) =>
        (mMysteryTrack, mCircuitName, mCircuitLayout, mWeatherSetup, mRaceLength)
        == (other.mysteryTrack, other.circuitName, other.circuitLayout, other.weatherSetup, other.raceLength);

    public void Update(PWFRaceDetails other)
    {
        mMysteryTrack = other.mysteryTrack;
        mCircuitName = other.circuitName;
        mCircuitLayout = other.circuitLayout;
        mWeatherSetup = other.weatherSetup;
        mRaceLength = other.raceLength;
    }

    public PWFRaceDetails GetRaceDetails_Cloned() =>
        new PWFRaceDetails().Setup(mMysteryTrack, mCircuitName, mCircuitLayout, mWeatherSetup, mRaceLength);

    public bool GetMysteryTrack() => mMysteryTrack;
    public int GetCircuit() => mCircuitName;
    public int GetLayout() => mCircuitLayout;
    public WeatherSetup GetWeatherSetupType() => (WeatherSetup)mWeatherSetup;
    public RaceLength GetRaceSetup() => (RaceLength)mRaceLength;
}
