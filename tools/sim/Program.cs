using System.Globalization;
using SimTool;

// Numbers are written in the same format on every machine.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
return SimCommands.Run(args);
