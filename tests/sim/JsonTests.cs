using VLTShared;

namespace Tests;

public class JsonTests
{
    private record struct Sample(int Number, DayOfWeek Day);

    [Fact]
    public void Unknown_keys_are_ignored_and_enumerations_travel_as_numbers()
    {
        Assert.Equal(new Sample(3, DayOfWeek.Friday), Json.Read<Sample>("""{"Number":"3","Day":5,"Other":[1]}"""));
        Assert.Equal("""{"Number":3,"Day":5}""", Json.Write(new Sample(3, DayOfWeek.Friday)));
    }
}
