/*
 * Checks that Json reads numbers given as strings, skips unknown keys even when they hold arrays,
 * and writes enum values as numbers.
 */
using VLTShared;

namespace Tests;

public class JsonTests
{
    private record struct SampleRecord(int Number, DayOfWeek Day);

    [Fact]
    public void Unknown_JSON_keys_are_ignored_and_enum_values_are_written_as_numbers()
    {
        Assert.Equal(new SampleRecord(3, DayOfWeek.Friday),
            Json.Read<SampleRecord>("""{"Number":"3","Day":5,"Other":[1]}"""));
        Assert.Equal("""{"Number":3,"Day":5}""", Json.Write(new SampleRecord(3, DayOfWeek.Friday)));
    }
}
