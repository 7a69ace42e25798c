using System.Diagnostics;

namespace ServiceTool;

/// <summary>
/// A separate PostgreSQL server for tests and measurements, in a
/// temporary folder. The machine's own server stays untouched.
/// </summary>
public sealed class PrivatePostgres : IDisposable
{
    private const string UserName = "postgres";

    /// <summary>
    /// Creates a folder for the server and prints its path. Then carries out the commands that it reads, and answers
    /// each with an exit code. When its input ends, stops the server and removes the folder. This also happens when
    /// this program is killed, because the system then closes the pipe between the two.
    /// </summary>
    private const string ServerScript = """
        programs="$1" settings="$2"
        folder="$(mktemp -d -t undercut-pg-XXXXXX 2>/dev/null || mktemp -d /tmp/undercut-pg-XXXXXX)" || exit
        control() { "$programs/pg_ctl" -D "$folder/data" -w -t 600 "$@"; }
        # Otherwise, the shell would end at the first answer that nobody reads any more.
        trap '' PIPE
        echo "$folder"
        while read -r command; do
          case "$command" in
            create) "$programs/initdb" -D "$folder/data" -U postgres -A trust -E UTF8 --locale=C --no-sync ;;
            start) control -l "$folder/log" -o "-k '$folder' $settings" start ;;
            kill) control -m immediate stop ;;
          esac </dev/null >"$folder/output" 2>&1
          echo $?
        done 2>/dev/null
        control -m immediate stop >/dev/null 2>&1
        rm -rf "$folder"
        """;

    private readonly Process _serverScript;
    private readonly string _temporaryServerFolder;

    /// <summary>
    /// The connection string. It has no password, because only users of this machine can reach the socket.
    /// </summary>
    public string ConnectionString =>
        $"Host={_temporaryServerFolder};Username={UserName};Database=postgres;Maximum Pool Size=40;Include Error Detail=true";

    private PrivatePostgres(string programFolder, bool shouldWaitForDiskWrites)
    {
        var settings =
            $"-c listen_addresses='' -c max_connections=200 -c fsync={(shouldWaitForDiskWrites ? "on" : "off")}";
        // Runs the server as another user if this program runs as root, because PostgreSQL refuses to run as root.
        string[] user = Environment.UserName == "root" ? ["runuser", "-u", UserName, "--"] : [];
        // Ctrl-C ends all programs of the terminal's session. The script has another one, because it has to clean up.
        _serverScript = Process.Start(new ProcessStartInfo("setsid",
            [.. user, "sh", "-c", ServerScript, "sh", programFolder, settings])
        {
            RedirectStandardInput = true, RedirectStandardOutput = true, WorkingDirectory = "/"
        })!;
        _temporaryServerFolder = _serverScript.StandardOutput.ReadLine()
            ?? throw new InvalidOperationException("There is no folder for its data.");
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
        PrivatePostgres? postgres = null;
        try
        {
            postgres = new(programFolder, shouldWaitForDiskWrites);
            postgres.Run("create");
            postgres.Start();
            return postgres;
        }
        catch (Exception error) when (error is InvalidOperationException or System.ComponentModel.Win32Exception)
        {
            postgres?.Dispose();
            reportProblem($"PostgreSQL didn't start: {error.Message}");
            return null;
        }

        static double GetVersion(string programFolder) =>
            double.TryParse(Path.GetFileName(Path.GetDirectoryName(programFolder)), out var version) ? version : 0;
    }

    public void Start() => Run("start");

    /// <summary>Stops the server at once, as if the machine had lost its power.</summary>
    public void Kill() => Run("kill");

    private void Run(string command)
    {
        _serverScript.StandardInput.WriteLine(command);
        if (_serverScript.StandardOutput.ReadLine() != "0")
            throw new InvalidOperationException(
                $"{command}: {File.ReadAllText(Path.Combine(_temporaryServerFolder, "output"))}");
    }

    public void Dispose()
    {
        _serverScript.StandardInput.Close();
        _serverScript.WaitForExit();
        _serverScript.Dispose();
    }
}
