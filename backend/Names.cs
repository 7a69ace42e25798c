using Career;

namespace Backend;

/// <summary>What players may call their teams and engines. Others read these names.</summary>
public static class Names
{
    private static readonly string[] Unwelcome = ["fuck", "shit", "cunt", "nigg", "faggot", "hitler", "nazi", "whore", "rape"];

    /// <exception cref="BackendFailure">The name is too short, too long or not for others to read.</exception>
    public static string Check(string? name)
    {
        name = string.Join(' ', (name ?? "").Split(' ', StringSplitOptions.RemoveEmptyEntries));
        if (name.Length is < 3 or > 16) throw Bad("A name has 3 to 16 letters.");
        if (name.Any(letter => char.IsControl(letter) || letter is '<' or '>'))
            throw Bad("That name holds signs that can't be shown.");
        var plain = new string([.. name.ToLowerInvariant().Where(char.IsLetter)]);
        if (Unwelcome.Any(plain.Contains)) throw Bad("Please choose another name.");
        return name;
    }

    private static BackendFailure Bad(string reason) => new(BackendErrorCode.InvalidName, reason);
}
