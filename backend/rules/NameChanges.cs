using Career;

namespace Backend;

/// <summary>What follows when a player changes his team's name.</summary>
public static class NameChanges
{
    /// <summary>
    /// Deletes other players' reports of the player's old name
    /// after he has changed it. They can report the new name, too.
    /// </summary>
    public static void DeleteReportsAboutName(PlayerRecord player)
    {
        player.Get(PrivateDataKeys.NameChangeRecord).Changes++;
        player.Statistics.Set(PlayerStatistics.ReportsAboutPlayerName, 0);
        player.Tag(PlayerProfile.HiddenNameTag, false);
    }

    /// <summary>
    /// Gives a player his old name back if he closed the game before he had paid for the new name. If somebody
    /// else has taken the old name meanwhile, he keeps the new one for free.
    /// </summary>
    public static void RevertUnpaidNameChange(ServerFunctionCall call)
    {
        if (!call.Player.Has(PrivateDataKeys.NameChangeRecord)) return;
        var paid = call.Player.Get(PrivateDataKeys.NameChangeRecord);
        if (paid.Name == "" || paid.Name == call.Player.Name) return;
        if (PlayerChosenNameRules.IsNameAvailable(call.Session, paid.Name, call.Player.Id))
            call.Player.Rename(paid.Name);
        else
            paid.Name = call.Player.Name;
    }

    public sealed class NameChangeRecord
    {
        public string Name = "";
        public int Changes;
    }
}
