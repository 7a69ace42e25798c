using System.Data.Common;
using Career;
using Npgsql;

namespace Backend;

/// <summary>
/// A storage that keeps all accounts in a PostgreSQL database, which several
/// processes and machines may share. Transactions of the same player wait for each
/// other; all others run in parallel. Backups are up to the database's operator.
/// </summary>
public sealed class PostgresStorage : IStorage
{
    private const string Schema = """
        CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS players (id TEXT PRIMARY KEY, created BIGINT NOT NULL, last_login BIGINT, name TEXT NOT NULL DEFAULT '',
            avatar TEXT NOT NULL DEFAULT '', email TEXT NOT NULL DEFAULT '', tags TEXT NOT NULL DEFAULT '[]', data_version INTEGER NOT NULL DEFAULT 0,
            mn INTEGER NOT NULL DEFAULT 0, pt INTEGER NOT NULL DEFAULT 0, ec INTEGER NOT NULL DEFAULT 0, tt INTEGER NOT NULL DEFAULT 0,
            ir INTEGER NOT NULL DEFAULT 0, name_key TEXT);
        CREATE TABLE IF NOT EXISTS devices (hash TEXT PRIMARY KEY, player TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS sessions (hash TEXT PRIMARY KEY, player TEXT NOT NULL, used BIGINT NOT NULL);
        CREATE TABLE IF NOT EXISTS pictures (player TEXT PRIMARY KEY, png TEXT NOT NULL);
        CREATE TABLE IF NOT EXISTS data (player TEXT, key TEXT, value TEXT NOT NULL, PRIMARY KEY (player, key));
        CREATE INDEX IF NOT EXISTS data_deletion ON data (player) WHERE key = '$deletion';
        CREATE TABLE IF NOT EXISTS items (id BIGINT GENERATED ALWAYS AS IDENTITY PRIMARY KEY, player TEXT NOT NULL, instance TEXT NOT NULL UNIQUE,
            item TEXT NOT NULL, class TEXT NOT NULL, bought BIGINT, expires BIGINT, custom TEXT);
        CREATE TABLE IF NOT EXISTS statistics (player TEXT, name TEXT, version INTEGER, value INTEGER NOT NULL, PRIMARY KEY (player, name, version));
        CREATE TABLE IF NOT EXISTS tallies (name TEXT, version INTEGER, value INTEGER NOT NULL, PRIMARY KEY (name, version));
        CREATE TABLE IF NOT EXISTS replies (player TEXT, call TEXT, reply TEXT NOT NULL, at BIGINT NOT NULL, PRIMARY KEY (player, call));
        CREATE TABLE IF NOT EXISTS event_sources (player TEXT, source TEXT, key TEXT NOT NULL, PRIMARY KEY (player, source));
        CREATE TABLE IF NOT EXISTS events (player TEXT, source TEXT, at BIGINT, type TEXT, session TEXT NOT NULL, body TEXT NOT NULL,
            PRIMARY KEY (player, source, at, type));
        """;

    private const int MaxTransactionAttempts = 20;

    /// <summary>
    /// The default connection options. A database usually accepts a hundred
    /// connections, which several services and their operators have to share.
    /// </summary>
    private const string DefaultConnectionOptions = "Maximum Pool Size=30;";

    private readonly NpgsqlDataSource _dataSource;
    private readonly TimeProvider? _clock;

    public StorageNotice? StorageProblemNotice => null;

    /// <param name="address">A connection string without a password: that comes from PGPASSWORD or ~/.pgpass.</param>
    /// <param name="clock">A clock that replaces the database's own, for tests; null to use the database's.</param>
    /// <param name="prepare">
    /// Runs in the transaction that creates the tables. Other services that start meanwhile wait until it has ended.
    /// </param>
    /// <exception cref="StorageException">There is no such database, or it doesn't answer.</exception>
    public PostgresStorage(string address, TimeProvider? clock = null, Action<IDatabaseSession>? prepare = null)
    {
        _clock = clock;
        NpgsqlConnectionStringBuilder settings;
        try
        {
            settings = new(DefaultConnectionOptions + address);
        }
        catch (Exception error) when (error is ArgumentException or FormatException)
        {
            throw new StorageException(
                "--database needs a PostgreSQL connection string like \"Host=db;Database=undercut\".",
                BackendErrorCode.ServiceUnavailable, error);
        }
        if (settings.Password != null)
            throw new StorageException(
                "Don't put the password into --database, where other users of this machine can read it. Use PGPASSWORD or ~/.pgpass.",
                BackendErrorCode.ServiceUnavailable);
        settings.MaxAutoPrepare = 100;
        settings.AutoPrepareMinUsages = 2;
        settings.NoResetOnClose = true;
        settings.ApplicationName = "Undercut";
        _dataSource = NpgsqlDataSource.Create(settings);

        // Start with enough threads for all connections, because each call blocks a thread while it waits
        // for the database. Otherwise, calls would also wait for free threads, which the thread pool adds only slowly.
        ThreadPool.GetMinThreads(out var minThreads, out var minCompletionPortThreads);
        ThreadPool.SetMinThreads(Math.Max(minThreads, settings.MaxPoolSize + Environment.ProcessorCount),
            minCompletionPortThreads);
        try
        {
            Transaction(session =>
            {
                // If several services start at once, one of them creates the tables, and the others wait. Don't take
                // this lock with a query: a session begins its transaction only with its first change, so that the
                // lock would end at once.
                session.Execute("DO 'BEGIN PERFORM pg_advisory_xact_lock(7300); END'");
                foreach (var statement in Schema.Split(';',
                    StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries))
                    session.Execute(statement);
                foreach (var index in SqliteStorage.IndexStatements) session.Execute(index);
                PlayerRecord.AddMissingCurrencyColumns(session,
                    "SELECT attname::text FROM pg_attribute WHERE attrelid = 'players'::regclass");
                prepare?.Invoke(session);
                return true;
            });
        }
        catch
        {
            _dataSource.Dispose();
            throw;
        }
    }

    public T Transaction<T>(Func<IDatabaseSession, T> work)
    {
        SortedSet<string> players = new(StringComparer.Ordinal);
        for (var attempt = 1;; attempt++)
        {
            try
            {
                using var connection = _dataSource.OpenConnection();
                var session = new Session(connection, _clock);
                try
                {
                    foreach (var player in players) session.LockPlayerRecord(player);
                    var result = work(session);
                    session.Commit();
                    return result;
                }
                catch
                {
                    session.RollBack();
                    throw;
                }
            }
            catch (LockOrderException other)
            {
                players = other.Players;
            }
            catch (PostgresException error) when (attempt < MaxTransactionAttempts
                && error.SqlState is PostgresErrorCodes.SerializationFailure
                    or PostgresErrorCodes.DeadlockDetected or PostgresErrorCodes.UniqueViolation)
            {
                // Run the transaction again, because another one has changed the same data meanwhile.
            }
            catch (NpgsqlException error)
            {
                throw CreateException(error);
            }
        }
    }

    private static Exception CreateException(NpgsqlException error) => error.SqlState switch
    {
        PostgresErrorCodes.DiskFull => new StorageException("The database's disk is full, so nothing can be saved.",
            BackendErrorCode.StorageFull, error),
        PostgresErrorCodes.CharacterNotInRepertoire or PostgresErrorCodes.UntranslatableCharacter =>
            new BackendException(BackendErrorCode.InvalidRequest, "This text contains characters that can't be saved."),
        PostgresErrorCodes.InvalidPassword or PostgresErrorCodes.InvalidAuthorizationSpecification
            or PostgresErrorCodes.InvalidCatalogName
            or PostgresErrorCodes.InsufficientPrivilege =>
            new StorageException($"The database refuses the connection: {((PostgresException)error).MessageText}.",
                BackendErrorCode.ServiceUnavailable, error),
        PostgresErrorCodes.DataCorrupted or PostgresErrorCodes.IndexCorrupted =>
            new StorageException("The database is damaged. Restore it from a backup.", BackendErrorCode.StorageDamaged,
                error),
        _ => new StorageException("The database doesn't respond. Trying again.", BackendErrorCode.ServiceUnavailable,
            error),
    };

    public bool IsAvailable()
    {
        try
        {
            return Transaction(session => session.Query("SELECT 1 FROM meta", row => 0)) != null;
        }
        catch (Exception error) when (error is StorageException or ObjectDisposedException)
        {
            return false;
        }
    }

    public TimeSpan? RestorePlayerAndGetBackupAge(IDatabaseSession session, string player) =>
        throw new StorageException(
            "Part of this career is damaged. The server's owner has to restore it from a backup of the database.",
            BackendErrorCode.StorageDamaged);

    public void Dispose() => _dataSource.Dispose();

    /// <summary>
    /// Thrown to restart a transaction. Players are always locked in the order of
    /// their IDs, and this transaction needs one who comes before those that it has
    /// already locked. Otherwise two transactions could wait for each other forever.
    /// </summary>
    private sealed class LockOrderException(SortedSet<string> players) : Exception
    {
        public SortedSet<string> Players => players;
    }

    /// <summary>
    /// A transaction's session. To save round trips to the database,
    /// changes are collected and sent with the next query or at the end.
    /// </summary>
    private sealed class Session(NpgsqlConnection connection, TimeProvider? clock) : IDatabaseSession
    {
        private const string LockPlayerSql = "SELECT 1 FROM players WHERE id = $1 FOR UPDATE";

        private readonly List<(string Sql, object?[] Values)> _pendingChanges = [];
        private readonly List<(string Sql, object?[] Values, Action<DbDataReader> Take)> _deferredQueries = [];
        private readonly SortedSet<string> _lockedPlayers = new(StringComparer.Ordinal);
        private bool _hasBegunTransaction;

        public int WriteStatementCount { get; private set; }

        public void Execute(string sql, params ReadOnlySpan<object?> values)
        {
            WriteStatementCount++;
            _pendingChanges.Add((sql, values.ToArray()));
        }

        public Func<DateTime> Time()
        {
            if (clock != null) return () => clock.GetUtcNow().UtcDateTime;
            var timeQuery = QueryDeferred("SELECT (extract(epoch FROM clock_timestamp()) * 1000)::bigint",
                row => row.GetTime(0));
            return () => timeQuery()[0];
        }

        public void LockPlayerRecord(string player)
        {
            if (_lockedPlayers.Max is { } last && string.CompareOrdinal(player, last) < 0
                && !_lockedPlayers.Contains(player))
                throw new LockOrderException(new(_lockedPlayers, StringComparer.Ordinal) { player });
            if (_lockedPlayers.Add(player)) _pendingChanges.Add((LockPlayerSql, [player]));
        }

        public List<T> Query<T>(string sql, Func<DbDataReader, T> read, params ReadOnlySpan<object?> values) =>
            QueryDeferred(sql, read, values)();

        public Func<List<T>> QueryDeferred<T>(string sql, Func<DbDataReader, T> read,
            params ReadOnlySpan<object?> values)
        {
            List<T>? rows = null;
            _deferredQueries.Add((sql, values.ToArray(), ReadRows));
            return () =>
            {
                if (rows == null) RunDeferredQueries();
                return rows!;
            };

            void ReadRows(DbDataReader reader)
            {
                rows = [];
                while (reader.Read()) rows.Add(read(reader));
            }
        }

        private void RunDeferredQueries()
        {
            using var batch = CreateBatch(out var expectedResultSetCount);
            var queries = _deferredQueries.ToArray();
            _deferredQueries.Clear();
            foreach (var (sql, values, _) in queries) Add(batch, sql, values);
            using var reader = batch.ExecuteReader();
            for (; expectedResultSetCount > 0; expectedResultSetCount--) reader.NextResult();
            foreach (var (_, _, readRowsFrom) in queries)
            {
                readRowsFrom(reader);
                reader.NextResult();
            }
        }

        /// <summary>
        /// Creates a batch of all changes that haven't been sent yet, and counts how many of them return a result.
        /// </summary>
        private NpgsqlBatch CreateBatch(out int expectedResultSetCount)
        {
            var batch = new NpgsqlBatch(connection);
            expectedResultSetCount = 0;
            if (_pendingChanges.Count == 0) return batch;
            if (!_hasBegunTransaction) Add(batch, "BEGIN", []);
            _hasBegunTransaction = true;
            foreach (var (sql, values) in _pendingChanges)
            {
                Add(batch, sql, values);
                if (sql == LockPlayerSql) expectedResultSetCount++;
            }
            _pendingChanges.Clear();
            return batch;
        }

        private static void Add(NpgsqlBatch batch, string sql, ReadOnlySpan<object?> values)
        {
            var command = new NpgsqlBatchCommand(sql);
            foreach (var value in values) command.Parameters.Add(new() { Value = StoredTime.ToStoredValue(value) });
            batch.BatchCommands.Add(command);
        }

        public void Commit()
        {
            if (!_hasBegunTransaction && _pendingChanges.Count == 0) return;
            using var batch = CreateBatch(out _);
            // If nothing was changed, roll back instead of committing. That
            // unlocks the players, too, but doesn't wait for the database's disk.
            Add(batch, WriteStatementCount > 0 ? "COMMIT" : "ROLLBACK", []);
            batch.ExecuteNonQuery();
        }

        public void RollBack()
        {
            if (!_hasBegunTransaction) return;
            try
            {
                using var command = new NpgsqlCommand("ROLLBACK", connection);
                command.ExecuteNonQuery();
            }
            catch (Exception error) when (error is NpgsqlException or InvalidOperationException)
            {
                // Ignore the error: the connection is lost, so the database has already undone the transaction.
            }
        }
    }
}
