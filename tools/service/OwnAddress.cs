using System.Net;
using System.Security.Cryptography;

namespace ServiceTool;

/// <summary>Match servers share one port, so each has an address of its own on this machine. Runs beside each other must not meet.</summary>
public static class OwnAddress
{
    public static IPAddress Choose() => new([127, (byte)RandomNumberGenerator.GetInt32(1, 255), (byte)RandomNumberGenerator.GetInt32(255), (byte)RandomNumberGenerator.GetInt32(1, 255)]);
}
