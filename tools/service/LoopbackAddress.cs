using System.Net;
using System.Security.Cryptography;

namespace ServiceTool;

/// <summary>
/// Match servers all use the same port, so each gets its own address on
/// this machine. It is random, so that runs at the same time don't meet.
/// </summary>
public static class LoopbackAddress
{
    public static IPAddress Choose() => new([127, (byte)RandomNumberGenerator.GetInt32(1, 255), (byte)RandomNumberGenerator.GetInt32(255), (byte)RandomNumberGenerator.GetInt32(1, 255)]);
}
