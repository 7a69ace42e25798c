/*
 * Counts the usage events in a career's database and prints them by type, by hour and by the
 * tutorial steps that players finished. Run checks that the database exists, copies it to a
 * temporary folder, opens a SqliteStorage on the copy and passes it to Print. Print writes the two
 * counts and gives the tutorial steps of each installation to PrintTutorialProgress. The temporary
 * folder is deleted at the end, even if an error ends the command.
 */
using System.Text.Json.Nodes;
using Backend;
using Microsoft.Data.Sqlite;
using VLTShared;

namespace SimTool;

/// <summary>Prints statistics of the usage events that players have agreed to send.</summary>
public sealed class CountAnalyticsEventsCommand : ISimCommand
{
    public string Name => "events";
    public string Summary =>
        "Counts the usage events in a backend, by type and by hour, and shows where players leave the tutorial.";
    public string Usage => """
        --profile DIR              the folder of the game or server
        """;

    /// <summary>
    /// For each step of the tutorial, prints how many players have finished
    /// it, and how many of them haven't finished any later step.
    /// </summary>
    private static void PrintTutorialProgress(List<int[]> players)
    {
        // Without players there is no table, so neither the content file is read nor a heading
        // printed.
        if (players.Count == 0) return;
        // A step that is missing here or has no label is shown by its number. Two steps with the
        // same Id would make ToDictionary throw.
        var stepNames =
            JsonNode.Parse(File.ReadAllText(Path.Combine(ContentFolder.Root, "tutorial", "Steps.json")))!["Data"]!
                .AsArray()
                .ToDictionary(step => (int)step!["Id"]!, step => (string?)step!["Label"]);
        Console.WriteLine("   done  stopped after it");
        // Steps are sorted by the latest place that they have in any player's list, where IndexOf
        // gives -1 for a player without the step. With the lists 1, 2, 3 and 1, 3, step 3 has the
        // places 2 and 1, so it comes after step 2 with its place 1. The row of step 3 then shows
        // 2 done and 2 stopped. Each list needs at least one step, because steps[^1] reads its
        // last.
        foreach (var step in players.SelectMany(steps => steps).Distinct()
            .OrderBy(step => players.Max(steps => Array.IndexOf(steps, step))))
            Console.WriteLine(
                $"{players.Count(steps => steps.Contains(step)),7}  {players.Count(steps => steps[^1] == step),7}  {stepNames.GetValueOrDefault(step) ?? $"{step}"}");
    }

    public int Run(Arguments arguments)
    {
        var profile = arguments.Text("profile")
            ?? throw new CommandException("Name the folder of the game or server: --profile DIR.");
        arguments.RejectUnreadArguments();
        var folder = Path.Combine(profile, "career");
        if (!File.Exists(Path.Combine(folder, SqliteStorage.FileName)))
            throw new CommandException($"There is no career in {profile}.");

        // Reads a copy of the database, because the game or service may be using it.
        var copy = Directory.CreateTempSubdirectory("undercut-events-").FullName;
        try
        {
            Copy(folder, copy);
            // Disposed when the try block ends, so the storage is closed before the finally block
            // deletes its folder.
            using var storage = new SqliteStorage(copy, new GameClock(), Console.Error.WriteLine);
            Print(storage);
        }
        finally
        {
            Directory.Delete(copy, recursive: true);
        }
        return 0;
    }

    private static void Copy(string from, string to)
    {
        // ReadOnly keeps this connection from changing or creating the player's database. Without
        // pooling, disposing a connection really closes its file, which matters for the copy that
        // is deleted later.
        using var source = new SqliteConnection(new SqliteConnectionStringBuilder
        {
            DataSource = Path.Combine(from, SqliteStorage.FileName), Mode = SqliteOpenMode.ReadOnly, Pooling = false,
        }.ConnectionString);
        using var target =
            new SqliteConnection($"Data Source={Path.Combine(to, SqliteStorage.FileName)};Pooling=False");
        source.Open();
        target.Open();
        // SQLite's own backup gives a consistent copy even while another process writes, which
        // copying the file alone would not.
        source.BackupDatabase(target);
    }

    private static void Print(SqliteStorage storage)
    {
        var events = storage.Transaction(UsageEventCollector.GetEvents);
        foreach (var kind in events.GroupBy(entry => entry.Type).OrderByDescending(kind => kind.Count()))
            Console.WriteLine($"{kind.Count(),7}  {kind.Key}");
        // Groups come in the order of their first event, so the hours are as ordered as the list
        // is. An hour without events has no line.
        foreach (var hour in events.GroupBy(entry => entry.At.ToString("yyyy-MM-dd HH:00")))
            Console.WriteLine($"{hour.Key}  {hour.Count(),7}");
        PrintTutorialProgress(storage.Transaction(UsageEventCollector.GetFinishedTutorialStepsByInstallation));
    }
}
