using System.Globalization;
using System.Runtime.InteropServices;

// Numbers and dates have the same format on every machine.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
// Check that the career's database library can be loaded, which needs a newer system than .NET does.
if (OperatingSystem.IsLinux() && !NativeLibrary.TryLoad("e_sqlite3", typeof(CommandLine).Assembly, null, out _))
{
    Console.Error.WriteLine("On Linux, the game needs at least Debian 12 or Ubuntu 22.04.");
    return 3;
}
try
{
    return CommandLine.Run(args);
}
catch (Exception problem) when (problem is InvalidDataException or NoDisplayException or Backend.StorageException
    or IOException or UnauthorizedAccessException)
{
    Console.Error.WriteLine(problem.Message);
    return 2;
}
