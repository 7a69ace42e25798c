using System.Text;
using Career;

/// <summary>
/// Hands a friend's link to the game that is already open. If the player follows a link meanwhile, the game
/// is started a second time, and leaves the link in a file in the profile's folder for the open one.
/// </summary>
public static class LinkHandover
{
    private const string FileName = "link";
    private const int MaxWaitMilliseconds = 5000;

    /// <returns>
    /// False if no open game has taken the link, for example because a service is using the profile.
    /// </returns>
    public static bool TryHandOver(string link, string profile)
    {
        var file = Path.Combine(profile, FileName);
        try
        {
            OwnerOnlyFile.Write(file, Encoding.UTF8.GetBytes(link));
            if (SpinWait.SpinUntil(() => !File.Exists(file), MaxWaitMilliseconds)) return true;
            File.Delete(file);
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            // The player then reads that the game is already open.
        }
        return false;
    }

    public static bool IsLinkWaiting(string profile) => File.Exists(Path.Combine(profile, FileName));

    /// <summary>Takes the link that a second start of the game has left; null if there is none.</summary>
    public static string? Take(string profile)
    {
        if (!IsLinkWaiting(profile)) return null;
        var file = Path.Combine(profile, FileName);
        try
        {
            var link = File.ReadAllText(file);
            File.Delete(file);
            return link;
        }
        catch (Exception error) when (error is IOException or UnauthorizedAccessException)
        {
            return null;
        }
    }
}
