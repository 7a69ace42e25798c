using System.Globalization;
using SimTool;

// Writes numbers in the same format on every machine, whatever its language is.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
return SimCommands.Run(args);
