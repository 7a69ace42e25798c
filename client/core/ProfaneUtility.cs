using System.Text;
using Career;

/// <summary>
/// Checks whether a name that the player chooses contains
/// offensive words, and masks such words in other players' names.
/// </summary>
public static class ProfaneUtility
{
    public enum Result { Okay, Profane, IncorrectLength }

    public const int MIN_NAME_LENGTH = 3, MAX_NAME_LENGTH = 16;
    public const string sanitizedCharacters = "%$@#!?&";

    private static string[]? profaneWords => Services.Current.ProfaneWords;

    /// <summary>Loads the list of offensive words. Before that, every name is allowed.</summary>
    public static void Load()
    {
        if (GameUtility.LoadTextAsset("ProfanityList.json", "localisation") is not { } text) return;
        // Leave out empty entries, which would match every name.
        Services.Current.ProfaneWords = [.. JsonHelper.FromJson<string[]>(text).Where(word => word.Length > 0)];
    }

    public static bool IsProfaneName(string name) =>
        profaneWords?.Any(word => name.Contains(word, StringComparison.OrdinalIgnoreCase)) == true;

    /// <param name="sanitisedName">The name, with the first occurrence of each offensive word masked.</param>
    public static bool IsProfaneName(string name, out string sanitisedName)
    {
        var maskedName = new StringBuilder(name);
        var isProfane = false;
        foreach (var word in profaneWords ?? [])
        {
            var startIndex = name.IndexOf(word, StringComparison.OrdinalIgnoreCase);
            if (startIndex < 0) continue;
            isProfane = true;
            for (var i = startIndex; i < startIndex + word.Length; i++)
                maskedName[i] = sanitizedCharacters[GameUtility.GetRandom(0, sanitizedCharacters.Length)];
        }
        sanitisedName = maskedName.ToString();
        return isProfane;
    }

    /// <summary>Checks the length and the words of a name. Spaces round it are ignored.</summary>
    public static Result IsAllowableUserName(string? name) =>
        name?.Trim() is not { Length: >= MIN_NAME_LENGTH and <= MAX_NAME_LENGTH } ? Result.IncorrectLength
        : IsProfaneName(name) ? Result.Profane
        : Result.Okay;

    /// <summary>Why a name isn't allowed, for the field in which it is entered; empty if it is allowed.</summary>
    public static string GetRefusalText(Result result) => result switch
    {
        Result.Okay => "",
        Result.Profane => GetRefusalText(Texts.NameOffensive),
        _ => GetRefusalText(Texts.NameLength),
    };

    private static string GetRefusalText(string reason) =>
        $"{Localisation.Localise(Texts.InvalidName)} - {Localisation.Localise(reason)}";

    /// <summary>Why the backend has refused a name; null if the error has another reason.</summary>
    public static string? GetRefusalText(BackendError error) => error.Code switch
    {
        BackendErrorCode.NameTaken => GetRefusalText(Texts.NameTaken),
        BackendErrorCode.NameMixesAlphabets => GetRefusalText(Texts.NameMixesAlphabets),
        BackendErrorCode.InvalidName => GetRefusalText(Texts.NameOffensive),
        _ => null,
    };
}

public sealed partial class Services
{
    public string[]? ProfaneWords { get; set; }
}
