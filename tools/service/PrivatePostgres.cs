using System.Diagnostics;

namespace ServiceTool;

/// <summary>
/// A separate PostgreSQL server for tests and measurements, in a
/// temporary folder. The machine's own server stays untouched.
/// </summary>
public sealed class PrivatePostgres : IDisposable
{
    private const string UserName = "postgres";

    private readonly string _programFolder, _temporaryServerFolder;
    private readonly bool _shouldWaitForDiskWrites;

    private string DataFolder => Path.Combine(_temporaryServerFolder, "data");

    /// <summary>
    /// The connection string. It has no password, because only users of this machine can reach the socket.
    /// </summary>
    public string ConnectionString =>
        $"Host={_temporaryServerFolder};Username={UserName};Database=postgres;Maximum Pool Size=40;Include Error Detail=true";

    private PrivatePostgres(string programFolder, bool shouldWaitForDiskWrites)
    {
        _programFolder = programFolder;
        _shouldWaitForDiskWrites = shouldWaitForDiskWrites;
        _temporaryServerFolder = Directory.CreateTempSubdirectory("undercut-pg-").FullName;
        // Runs the server as another user if this program runs as root, because PostgreSQL refuses to run as root.
        if (IsRoot) Run("chown", UserName, _temporaryServerFolder);
        RunAsPostgresUser("initdb", "-D", DataFolder, "-U", UserName, "-A", "trust", "-E", "UTF8", "--locale=C",
            "--no-sync");
        Start();
    }

    /// <summary>
    /// Starts a server. Returns null if PostgreSQL isn't installed or
    /// doesn't start; <paramref name="reportProblem"/> gets the reason.
    /// </summary>
    /// <param name="shouldWaitForDiskWrites">
    /// Whether the server waits for the disk at every change, as in real use.
    /// </param>
    public static PrivatePostgres? TryStart(Action<string> reportProblem, bool shouldWaitForDiskWrites = false)
    {
        // Looks for the newest version, because Debian installs the programs
        // of each version in a separate folder that isn't on the path.
        var programFolder = Directory.Exists("/usr/lib/postgresql")
            ? Directory.GetDirectories("/usr/lib/postgresql").Select(folder => Path.Combine(folder, "bin"))
                .Where(folder => File.Exists(Path.Combine(folder, "initdb")))
                .OrderBy(GetVersion).LastOrDefault()
            : null;
        if (programFolder == null)
        {
            reportProblem("PostgreSQL isn't installed (apt-get install postgresql), so nothing is tried on it.");
            return null;
        }
        try
        {
            return new(programFolder, shouldWaitForDiskWrites);
        }
        catch (Exception error) when (error is InvalidOperationException or System.ComponentModel.Win32Exception)
        {
            reportProblem($"PostgreSQL didn't start: {error.Message}");
            return null;
        }

        static double GetVersion(string programFolder) =>
            double.TryParse(Path.GetFileName(Path.GetDirectoryName(programFolder)), out var version) ? version : 0;
    }

    public void Start() => RunAsPostgresUser("pg_ctl", "-D", DataFolder, "-w", "-t", "600", "-l",
        Path.Combine(_temporaryServerFolder, "log"), "-o",
        $"-k {_temporaryServerFolder} -c listen_addresses='' -c max_connections=200 -c fsync={(_shouldWaitForDiskWrites ? "on" : "off")}",
        "start");

    /// <summary>Stops the server at once, as if the machine had lost its power.</summary>
    public void Kill() => RunAsPostgresUser("pg_ctl", "-D", DataFolder, "-m", "immediate", "-w", "-t", "600", "stop");

    private static bool IsRoot => Environment.UserName == "root";

    private void RunAsPostgresUser(string program, params string[] arguments)
    {
        var path = Path.Combine(_programFolder, program);
        if (IsRoot)
            Run("runuser", ["-u", UserName, "--", path, .. arguments]);
        else
            Run(path, arguments);
    }

    private static void Run(string program, params string[] arguments)
    {
        using var process = Process.Start(new ProcessStartInfo(program, arguments)
            { RedirectStandardOutput = true, WorkingDirectory = "/" })!;
        var output = process.StandardOutput.ReadToEnd();
        process.WaitForExit();
        if (process.ExitCode != 0) throw new InvalidOperationException($"{program}: {output}");
    }

    public void Dispose()
    {
        try
        {
            Kill();
        }
        catch (InvalidOperationException)
        {
            // The server has already stopped.
        }
        Directory.Delete(_temporaryServerFolder, recursive: true);
    }
}
