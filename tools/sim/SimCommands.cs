using System.Reflection;
using VLTShared;

namespace SimTool;

/// <summary>
/// A command of <c>./sim</c>. All classes that implement this interface
/// are found automatically, and need a constructor without arguments.
/// </summary>
public interface ISimCommand
{
    /// <summary>The name of the command: one or two words, such as "race" or "circuit draw".</summary>
    string Name { get; }

    /// <summary>What the command does, in one line.</summary>
    string Summary { get; }

    /// <summary>Explains the command's arguments and options, each on its own line.</summary>
    string Usage { get; }

    /// <returns>The exit code.</returns>
    /// <exception cref="CommandException">The user can correct the error; the message says how.</exception>
    int Run(Arguments arguments);
}

/// <summary>An error that the user can correct: a missing file, an unknown circuit, a wrong option.</summary>
public sealed class CommandException(string message) : Exception(message);

public static class SimCommands
{
    private static readonly List<ISimCommand> All =
    [
        .. Assembly.GetExecutingAssembly().GetTypes()
            .Where(type => type.IsAssignableTo(typeof(ISimCommand)) && !type.IsInterface && !type.IsAbstract)
            .Select(type => (ISimCommand)Activator.CreateInstance(type)!)
            .OrderBy(command => command.Name, StringComparer.Ordinal),
    ];

    public static int Run(string[] args)
    {
        if (args.Length == 0 || args is ["help"] or ["--help"] or ["-h"]) return PrintAllCommands();
        if (args[0] == "help") args = [.. args[1..], "--help"];

        // A name of two words, such as "circuit draw", takes precedence over "circuit".
        var command = All.Find(c => args.Length > 1 && c.Name == $"{args[0]} {args[1]}")
            ?? All.Find(c => c.Name == args[0]);
        if (command == null)
        {
            var commandsOfGroup = All.FindAll(c => c.Name.StartsWith(args[0] + " ", StringComparison.Ordinal));
            return Fail(commandsOfGroup.Count > 0
                ? $"'{args[0]}' needs one of: {string.Join(", ", commandsOfGroup.Select(c => c.Name[(args[0].Length + 1)..]))}."
                : $"There is no command '{args[0]}'. './sim help' lists them all.");
        }

        var remainingArguments = args[command.Name.Split(' ').Length..];
        if (remainingArguments.Contains("--help") || remainingArguments.Contains("-h"))
        {
            Console.WriteLine($"{command.Summary}\n\n  ./sim {command.Name} {command.Usage.Replace("\n", "\n      ")}");
            return 0;
        }

        try
        {
            var arguments = new Arguments(remainingArguments);
            var exitCode = command.Run(arguments);
            arguments.RejectUnreadArguments();
            return exitCode;
        }
        catch (Exception error) when (error is CommandException or IOException or InvalidDataException
            or System.Text.Json.JsonException)
        {
            return Fail($"{error.Message}\n'./sim {command.Name} --help' shows how it is used.");
        }
    }

    private static int PrintAllCommands()
    {
        Console.WriteLine("Simulates races and careers, and has tools for circuits and balance.\n");
        foreach (var command in All) Console.WriteLine($"  ./sim {command.Name,-16} {command.Summary}");
        Console.WriteLine("\n'./sim help COMMAND' shows its options.");
        return 0;
    }

    private static int Fail(string message)
    {
        Console.Error.WriteLine(message);
        return 1;
    }
}

/// <summary>
/// The arguments after a command's name: options as "--name value" or "--flag", and all others by their order.
/// </summary>
public sealed class Arguments(string[] args)
{
    private readonly List<string> _unreadArguments = [.. args];

    /// <summary>
    /// Whether the user has given an option. The command must still read the option
    /// itself, otherwise <see cref="RejectUnreadArguments"/> reports it as unknown.
    /// </summary>
    public bool HasOption(string name) => _unreadArguments.Contains("--" + name);

    public bool Flag(string name) => _unreadArguments.Remove("--" + name);

    public string Text(string name, string defaultValue) => Text(name) ?? defaultValue;

    public string? Text(string name)
    {
        var index = _unreadArguments.IndexOf("--" + name);
        if (index < 0) return null;
        if (index + 1 == _unreadArguments.Count) throw new CommandException($"--{name} needs a value.");

        var value = _unreadArguments[index + 1];
        _unreadArguments.RemoveRange(index, 2);
        return value;
    }

    public int Number(string name, int defaultValue) => Number(name) ?? defaultValue;

    public int? Number(string name)
    {
        var text = Text(name);
        if (text == null) return null;
        return int.TryParse(text, out var value)
            ? value
            : throw new CommandException($"--{name} needs a whole number, not '{text}'.");
    }

    public T ReadEnumValue<T>(string name, T defaultValue) where T : struct, Enum =>
        Text(name) is { } text ? ParseEnumValue<T>(name, text) : defaultValue;

    /// <summary>Reads the option for the circuit, which is given by its name or number.</summary>
    public Circuit.ECircuit Circuit(Circuit.ECircuit defaultValue = VLTShared.Circuit.ECircuit.Tondela) =>
        Text("circuit") is { } text ? ParseCircuit(text) : defaultValue;

    public static Circuit.ECircuit ParseCircuit(string text)
    {
        try
        {
            return CircuitNames.FindCircuit(text);
        }
        catch (InvalidDataException unknownCircuitError)
        {
            throw new CommandException(File.Exists(ContentFolder.Path("circuits", $"{text}.json"))
                ? $"{text} has its file, but no name yet: write it at the end of ECircuit in shared/sim/track/Circuit.cs."
                : unknownCircuitError.Message);
        }
    }

    /// <summary>
    /// The next argument that isn't an option; null if there is none. Call after all options have been read.
    /// </summary>
    public string? Next()
    {
        if (_unreadArguments.Count == 0 || _unreadArguments[0].StartsWith("--", StringComparison.Ordinal)) return null;
        var value = _unreadArguments[0];
        _unreadArguments.RemoveAt(0);
        return value;
    }

    public string Next(string name) => Next() ?? throw new CommandException($"Missing argument: {name}.");

    /// <summary>
    /// Throws an error if there are arguments that the command hasn't read. Call before the command does
    /// its work, so that a misspelt option is reported at once.
    /// </summary>
    public void RejectUnreadArguments()
    {
        if (_unreadArguments.Count > 0)
            throw new CommandException($"Unknown arguments: {string.Join(' ', _unreadArguments)}.");
    }

    private static T ParseEnumValue<T>(string name, string text) where T : struct, Enum
    {
        if (Enum.TryParse<T>(text, true, out var value) && Enum.IsDefined(value) && value.ToString() != "Count")
            return value;
        var valueNames = Enum.GetNames<T>().Where(enumName => enumName != "Count");
        throw new CommandException($"Unknown {name} '{text}'. Choose one of: {string.Join(", ", valueNames)}.");
    }
}
