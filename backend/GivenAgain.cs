using System.Collections;
using System.Reflection;
using Career;
using VLTShared;

namespace Backend;

/// <summary>
/// An answer that got lost on the way is given again as it was, but for the records and balances in it: the player may have gone on
/// since, and his game takes what it is told for how things stand.
/// </summary>
internal static class GivenAgain
{
    public static string Renew(string answer, Type type, ServerCall call) => IsOurs(type) ? Json.Write(Now(Json.Read(answer, type), call)) : answer;

    private static bool IsOurs(Type type) => type is { IsClass: true, Namespace: nameof(Career) } || type.IsGenericType && type.GetGenericArguments() is [var one] && IsOurs(one);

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
            case ProjectBuiltData: return new ProjectBuiltData { driver1_traits = Moods(0), driver2_traits = Moods(1) };
            // What he says to an offer stays: after the last one nothing else tells how near it came, and whoever waits for that does nothing meanwhile.
            case PlayfabContractResult { driverContract.Success: null } talks when call.Player.Driver(talks.DriverID) is { } driver:
                var now = new DriverFunctions(call).Reply(driver);
                (now.MN, now.replaced_driver_traits) = (Left(talks.MN, CurrencyType.Money), talks.replaced_driver_traits);
                return now;
            case GlobalPlayerResult { rewardTotalValue: > 0 } reward: reward.rewardTotalValue = call.Total(reward.rewardType); return reward;
            case IList many:
                foreach (var one in many) Now(one, call);
                return many;
        }
        foreach (var field in told.GetType().GetFields(BindingFlags.Public | BindingFlags.Instance))
            if (field.Name != nameof(EndSeasonCosmeticRewards.CurrenciesDelta) && IsOurs(field.FieldType) && field.GetValue(told) is { } value) field.SetValue(told, Now(value, call));
        if (told is PlayerRewardResult purse)
            (purse.MN, purse.PT, purse.EC, purse.TT, purse.IR) = (Left(purse.MN, CurrencyType.Money), Left(purse.PT, CurrencyType.Tokens),
                Left(purse.EC, CurrencyType.EventCurrency), Left(purse.TT, CurrencyType.TournamentTokens), Left(purse.IR, CurrencyType.InstantResearchTokens));
        return told;

        int? Left(int? before, CurrencyType currency) => before == null ? null : call.Player[currency];
        List<TemporaryTrait>? Moods(int car) => call.Player.Driver(call.Deck.Drivers[car].ItemId)?.State.TemporaryTraits;
    }
}
