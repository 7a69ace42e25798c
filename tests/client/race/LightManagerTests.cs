/*
 * Checks that EncodedColour writes red, green and blue, scaled to 128, as digits in base 129,
 * where 16641 is 129 squared.
 */
using System.Numerics;

namespace Tests;

public class LightManagerTests
{
    [Theory]
    [InlineData(0, 0, 0, 0)]
    [InlineData(0, 0, 1, 128 * 16641)]
    [InlineData(1, 1, 1, 128 + 128 * 129 + 128 * 16641)]
    public void A_lamps_colour_is_encoded_as_one_number(float red, float green, float blue, float encodedColour) =>
        Assert.Equal(encodedColour, CVNLightmanager.EncodedColour(new Vector3(red, green, blue)));
}
