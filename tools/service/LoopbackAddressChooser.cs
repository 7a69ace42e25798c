using System.Net;
using System.Security.Cryptography;

namespace ServiceTool;

/// <summary>
/// Chooses an address on this machine for a match server, because all match servers use the same
/// port. It is random, so that tests that run at the same time don't choose the same address.
/// </summary>
public static class LoopbackAddressChooser
{
    public static IPAddress ChooseRandom() =>
        new([
            127, (byte)RandomNumberGenerator.GetInt32(1, 255), (byte)RandomNumberGenerator.GetInt32(255),
            (byte)RandomNumberGenerator.GetInt32(1, 255)
        ]);
}
