using System.Globalization;

// Numbers and dates have the same format on every machine.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
try
{
    return StudioCommands.Run(args);
}
catch (Exception problem) when (problem is InvalidDataException or NoDisplayException or Backend.StorageException
    or IOException or UnauthorizedAccessException)
{
    Console.Error.WriteLine(problem.Message);
    return 2;
}
