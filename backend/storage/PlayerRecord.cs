using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// Everything that is stored about one player. Data is read when it is first
/// needed. Changes are saved at the end of the call, in one transaction.
/// </summary>
public sealed partial class PlayerRecord
{
    private readonly IDatabaseSession _database;
    private readonly Dictionary<string, (object Value, string Written)> _cachedValues = [];
    private Dictionary<string, string>? _data;
    private bool _isRowChanged;

    /// <summary>The transaction that this record was read in and is saved with.</summary>
    public IDatabaseSession Session => _database;

    public string Id { get; }
    public DateTime CreationTime { get; }
    public DateTime? LastLogin { get; private set; }
    public string Name { get; private set; }

    /// <summary>
    /// The name that other players see. If enough of them have
    /// reported the player's own name, a neutral one replaces it.
    /// </summary>
    public string NameForOthers =>
        Tags.Contains(PlayerProfile.HiddenNameTag) ? FallbackTeamNameGenerator.GetReplacementName(Id) : Name;

    public string AvatarUrl { get; private set; }
    public string Email { get; private set; }
    public List<string> Tags { get; }

    public VIPStatus Membership => VipTagSerializer.Read(Tags, _now);

    public int DataVersion { get; private set; }

    private readonly int[] _balances;

    /// <summary>The columns of the player's balances, one for each currency.</summary>
    public static readonly string[] CurrencyColumns =
        Array.ConvertAll(Currencies.CurrencyID, id => id.ToLowerInvariant());

    private static readonly string
        SelectPlayerSql =
            $"SELECT created, last_login, name, avatar, email, tags, data_version, {string.Join(", ", CurrencyColumns)} FROM players WHERE id = $1",
        UpdatePlayerSql =
            $"UPDATE players SET last_login = $2, avatar = $3, email = $4, tags = $5, data_version = $6, {string.Join(", ", CurrencyColumns.Select((column, i) => $"{column} = ${i + 7}"))} WHERE id = $1";

    /// <summary>
    /// Adds a column for each currency that is new in this version. Existing players start with a balance of 0.
    /// </summary>
    /// <param name="columnQuery">A query for the names of the columns that exist.</param>
    public static bool AddMissingCurrencyColumns(IDatabaseSession database, string columnQuery)
    {
        foreach (var column in CurrencyColumns.Except(database.Query(columnQuery, row => row.GetString(0))))
            database.Execute($"ALTER TABLE players ADD COLUMN {column} INTEGER NOT NULL DEFAULT 0");
        return true;
    }

    private readonly DateTime _now;
    private Func<List<(string Key, string Value)>>? _loadKeyValueData;
    private Func<List<ItemRow>>? _loadItems;

    private PlayerRecord(IDatabaseSession database, DateTime now, string id, DateTime creationTime, DateTime? lastLogin,
        string name, string avatar, string email, List<string> tags, int dataRevision, int[] balances)
    {
        _database = database;
        _now = now;
        Id = id;
        CreationTime = creationTime;
        LastLogin = lastLogin;
        Name = name;
        AvatarUrl = avatar;
        Email = email;
        Tags = tags;
        DataVersion = dataRevision;
        _balances = balances;
    }

    /// <summary>Finds a player together with his data and items, because nearly every call needs all of that.</summary>
    public static PlayerRecord? FindAndPreloadData(IDatabaseSession database, string id, DateTime now)
    {
        var data = PreparePlayerDataQuery(database, id);
        var items = PreparePlayerItemQuery(database, id);
        var player = Find(database, id, now);
        if (player != null)
        {
            player._loadKeyValueData = data;
            player._loadItems = items;
        }
        return player;
    }

    private static Func<List<(string Key, string Value)>>
        PreparePlayerDataQuery(IDatabaseSession database, string id) =>
        database.QueryDeferred("SELECT key, value FROM data WHERE player = $1",
            row => (row.GetString(0), row.GetString(1)), id);

    /// <summary>
    /// Prepares to find a player of whom only the data under these keys is needed. Call the returned function to get
    /// him. To save round trips to the database, prepare to find several players first. Don't change such a record.
    /// </summary>
    public static Func<PlayerRecord?> FindDeferred(IDatabaseSession database, string id, DateTime now,
        params PlayerDataKey[] keys)
    {
        var findPlayer = PreparePlayerQuery(database, id, now);
        var data = database.QueryDeferred(
            $"SELECT key, value FROM data WHERE player = $1 AND key IN ('{string.Join("', '", keys.Select(key => key.Name))}')",
            row => (row.GetString(0), row.GetString(1)), id);
        return () =>
        {
            var player = findPlayer().FirstOrDefault();
            if (player != null) player._loadKeyValueData = data;
            return player;
        };
    }

    public static PlayerRecord? Find(IDatabaseSession database, string id, DateTime now) =>
        PreparePlayerQuery(database, id, now)().FirstOrDefault();

    private static Func<List<PlayerRecord>> PreparePlayerQuery(IDatabaseSession database, string id, DateTime now) =>
        database.QueryDeferred(SelectPlayerSql,
            row => new PlayerRecord(database, now, id, row.GetTime(0), row.FindTime(1), row.GetString(2),
                row.GetString(3), row.GetString(4), Json.Read<List<string>>(row.GetString(5)), row.GetInt32(6),
                [.. Enumerable.Range(7, CurrencyColumns.Length).Select(row.GetInt32)]), id);

    public static PlayerRecord Create(IDatabaseSession database, string id, DateTime now)
    {
        database.Execute("INSERT INTO players (id, created) VALUES ($1, $2)", id, now);
        return new(database, now, id, now, null, "", "", "", [], 0, new int[CurrencyColumns.Length]);
    }

    // ---- data by key ----

    private Dictionary<string, string> Data => _data ??= (_loadKeyValueData ?? PreparePlayerDataQuery(_database, Id))()
        .ToDictionary(row => row.Key, row => row.Value);

    /// <summary>
    /// The first character of the keys of private data. Such data
    /// stays on the server, unless the player exports his account.
    /// </summary>
    public const char PrivateDataPrefix = '$';

    /// <summary>The data that the player's game may read, including changes of this call.</summary>
    public Dictionary<string, string> GetPublicData() => GetData(key => key[0] != PrivateDataPrefix);

    public Dictionary<string, string> GetData(Predicate<string> isWanted)
    {
        WriteChanges();
        return Data.Where(entry => isWanted(entry.Key)).ToDictionary();
    }

    public bool Has(PlayerDataKey key) => _cachedValues.ContainsKey(key.Name) || Data.ContainsKey(key.Name);

    /// <summary>
    /// The value that is stored under a key. If there is none, <paramref name="createDefault"/>
    /// creates it. Changes to the value are saved at the end of the server call.
    /// </summary>
    public T Get<T>(PlayerDataKey<T> key, Func<T> createDefault)
    {
        // Numbers and switches only change with Set, so they aren't compared at the end of the call.
        if (typeof(T).IsValueType)
            return Data.TryGetValue(key.Name, out var number) ? Read<T>(key.Name, number) : createDefault();
        if (_cachedValues.TryGetValue(key.Name, out var cachedValue)) return (T)cachedValue.Value;
        T value;
        string savedText;
        if (Data.TryGetValue(key.Name, out var text))
        {
            value = Read<T>(key.Name, text);
            savedText = text;
        }
        else
        {
            value = createDefault();
            savedText = "";
        }
        // A default value is saved only if it is changed.
        _cachedValues[key.Name] = (value!, savedText == "" ? Json.Write(value) : savedText);
        return value;
    }

    public T Get<T>(PlayerDataKey<T> key) where T : new() => Get(key, () => key.Default ?? new T());

    private T Read<T>(string key, string text)
    {
        try
        {
            return Json.Read<T>(text);
        }
        catch (System.Text.Json.JsonException error)
        {
            throw new UnreadableRecordException(Id, key, error);
        }
    }

    public void Set<T>(PlayerDataKey<T> key, T value)
    {
        _cachedValues.Remove(key.Name);
        Write(key.Name, Json.Write(value));
    }

    public void Remove(PlayerDataKey key) => Remove(key.Name);

    private void Remove(string key)
    {
        _cachedValues.Remove(key);
        if (Data.Remove(key)) _database.Execute("DELETE FROM data WHERE player = $1 AND key = $2", Id, key);
    }

    private void Write(string key, string text)
    {
        if (Data.TryGetValue(key, out var previousText) && previousText == text) return;
        Data[key] = text;
        _database.Execute(
            "INSERT INTO data VALUES ($1, $2, $3) ON CONFLICT (player, key) DO UPDATE SET value = excluded.value", Id,
            key, text);
        DataVersion++;
        _isRowChanged = true;
    }

    // ---- money ----

    public int this[CurrencyType currency]
    {
        get => _balances[(int)currency];
        set
        {
            if (_balances[(int)currency] == value) return;
            _balances[(int)currency] = value;
            _isRowChanged = true;
        }
    }

    public int Money => this[CurrencyType.Money];
    public int Tokens => this[CurrencyType.Tokens];

    public void Earn(CurrencyType currency, int amount) =>
        this[currency] = (int)Math.Clamp((long)this[currency] + amount, 0, int.MaxValue);

    /// <exception cref="RefusedException">The price is negative, or the player can't afford it.</exception>
    public void Pay(CurrencyType currency, int price)
    {
        if (price < 0) throw new RefusedException("A price can't be negative.");
        if (this[currency] < price)
            throw new RefusedException($"That costs {price}, and you only have {this[currency]}.");
        this[currency] -= price;
        if (currency == CurrencyType.Money && price > 0) Statistics.Add(PlayerStatistics.MoneySpent, price);
    }

    public Dictionary<string, int> GetBalances() =>
        Currencies.CurrencyID.Select((id, currency) => (id, currency))
            .ToDictionary(entry => entry.id, entry => _balances[entry.currency]);

    // ---- other columns of the player's row ----

    public void Rename(string name)
    {
        Name = name;
        _database.Execute("UPDATE players SET name = $2, name_key = $3 WHERE id = $1", Id, name,
            PlayerChosenNameRules.GetComparisonKey(name));
    }

    public void SetAvatar(string url)
    {
        AvatarUrl = url;
        _isRowChanged = true;
    }

    public void SetEmail(string email)
    {
        Email = email;
        _isRowChanged = true;
    }

    public void SetLastLogin(DateTime now)
    {
        LastLogin = now;
        _isRowChanged = true;
    }

    public void Tag(string tag, bool set)
    {
        if (set ? Tags.Contains(tag) : !Tags.Remove(tag)) return;
        if (set) Tags.Add(tag);
        _isRowChanged = true;
    }

    private PlayerStatistics? _statistics;
    public PlayerStatistics Statistics =>
        _statistics ??= new(_database, Id, _now);

    /// <summary>Writes what has changed. Call it within the transaction in which the record was read.</summary>
    public void Save()
    {
        WriteChanges();
        if (!_isRowChanged) return;
        _database.Execute(UpdatePlayerSql, [
            Id, LastLogin, AvatarUrl, Email, Json.Write(Tags), DataVersion, .. _balances
        ]);
        _isRowChanged = false;
    }

    private void WriteChanges()
    {
        foreach (var (key, (value, savedText)) in _cachedValues.ToArray())
        {
            var text = Json.Write(value);
            if (text == savedText) continue;
            Write(key, text);
            _cachedValues[key] = (value, text);
        }
        SaveItems();
    }

    /// <summary>Deletes everything that is stored about the player.</summary>
    public void Delete() => Delete(_database, Id);

    public static void Delete(IDatabaseSession session, string player)
    {
        session.LockPlayerRecord(player);
        var damagedRecordIdRange = PlayerRecordRepair.GetDamagedRecordIdRange(player);
        foreach (var table in (string[])
            ["data", "statistics", "items", "replies", "devices", "sessions", "events", "event_sources", "pictures"])
            session.Execute($"DELETE FROM {table} WHERE player = $1 OR player BETWEEN $2 AND $3", player,
                damagedRecordIdRange.From, damagedRecordIdRange.To);
        session.Execute("DELETE FROM players WHERE id = $1", player);
    }

    /// <summary>Empties the account for a new career. Its id, name and devices are kept.</summary>
    /// <param name="shouldKeep">Whether the data under a key is kept.</param>
    public void Clear(Predicate<string> shouldKeep)
    {
        foreach (var key in Data.Keys.Union(_cachedValues.Keys).Where(key => !shouldKeep(key)).ToArray()) Remove(key);
        Statistics.Clear();
        Array.Clear(_balances);
        _isRowChanged = true;
    }
}
