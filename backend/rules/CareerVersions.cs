using Career;

namespace Backend;

/// <summary>The versions of the game with which a career has been played.</summary>
public static class CareerVersions
{
    public static string GetServerGameVersion(ServerFunctionCall call) =>
        TitleData.GetShortVersion(call.Server.DisplayedGameVersion);

    public static bool IsCareerFromNewerVersion(ServerFunctionCall call) =>
        IsNewer(call.Player.Get(PrivateDataKeys.LastPlayedGameVersion, () => GetServerGameVersion(call)),
            GetServerGameVersion(call));

    public static bool IsCareerFromNewerVersion(IDatabaseSession session, string player, string serverVersion) =>
        session.Query("SELECT value FROM data WHERE player = $1 AND key = $2", row => row.GetString(0), player,
                PrivateDataKeys.LastPlayedGameVersion.Name)
            is [var playedVersion] && IsNewer(playedVersion.Trim('"'), serverVersion);

    /// <summary>Stores the current version for a new player, so that he isn't rewarded for an update.</summary>
    public static void InitializeNewestPlayedVersion(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.NewestPlayedGameVersion))
            call.Player.Set(PrivateDataKeys.NewestPlayedGameVersion, call.Server.DisplayedGameVersion);
    }

    internal static bool IsNewer(string version, string otherVersion) =>
        Version.TryParse(version, out var one) && Version.TryParse(otherVersion, out var other) && one > other;
}
