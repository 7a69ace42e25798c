using System.Reflection;
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// An answer that got lost on the way is given again as it was, but for the records in it: the player may have gone on since, and
/// his game takes what it is told for how things stand.
/// </summary>
internal static class GivenAgain
{
    public static string Renew(string answer, Type type, ServerCall call) => IsOurs(type) ? Json.Write(Now(Json.Read(answer, type), call)) : answer;

    private static bool IsOurs(Type type) => type is { IsClass: true, Namespace: nameof(Career) } || type == typeof(List<DriverCooldownData>);

    private static object Now(object told, ServerCall call)
    {
        switch (told)
        {
            case PartsData: return call.Parts;
            case HeadquartersData: return call.Headquarters;
            case DevelopmentCurency: return call.Materials;
            case SponsorPlayerData: return call.Sponsor;
            case PlayerChampionshipData: return call.Place;
            case List<DriverCooldownData>: return call.Cooldowns;
            case PlayerSeasonPassData: return SeasonPassFunctions.Current(call);
            case CustomEngine: return CustomEngineFunctions.Current(call);
        }
        foreach (var field in told.GetType().GetFields(BindingFlags.Public | BindingFlags.Instance))
            if (IsOurs(field.FieldType) && field.GetValue(told) is { } value) field.SetValue(told, Now(value, call));
        return told;
    }
}
