/// <summary>
/// Walks through rooms of friends and the races that begin there, with two or three
/// games. They press in turn, sometimes before one has heard what the other did.
/// </summary>
public sealed class RoomWalk : Walk
{
    private const int Tiers = 7, MaxGames = 3;

    /// <summary>The buttons that lead into a room of friends, through its race and back.</summary>
    private static readonly string[] Way =
    [
        Texts.RaceWithFriends, Texts.OpenRoom, Texts.PasteCode, Texts.JoinRoom, Texts.IAmReady, Texts.StartTheRace, Texts.TakeThisRace, Texts.ToQualifying, Texts.BackToRoom,
        Texts.Continue, Texts.Confirm, Texts.Ok, Texts.RemoveMember, Texts.ExhibitionRace, Texts.EnterRace,
    ];

    /// <summary>For how many more steps the games are cut off from the match server.</summary>
    private int _cutOff;

    public override IEnumerable<string> Begin(Random dice)
    {
        _cutOff = 0;
        var games = dice.Next(2, MaxGames + 1);
        return
        [
            "home", $"tier {dice.Next(2, Tiers + 1)}", "alone", $"laps {dice.Next(1, 3)}", .. Enumerable.Range(2, games - 1).SelectMany(game => new[] { "join", $"{game}: alone" }),
            "watch", .. Enumerable.Range(2, games - 1).Select(game => $"{game}: watch"),
        ];
    }

    public override string? Next(World world, Walker walker)
    {
        var dice = walker.Dice;
        if (_cutOff > 0 && --_cutOff == 0) return dice.Next(3) == 0 ? "network .15 .05" : "network good";
        if (!Game.IsActiveAndComplete() || App.instance.stateManager.currentState is not PlayingAppState) return "wait 1";
        var page = UIManager.instance.currentScreen;
        if (page is SessionHUD) return dice.Next(12) switch { 0 => "key Escape", 1 => Press(Texts.Leave, Texts.Retire) ?? walker.Press(world), _ => $"wait {dice.Next(5, 20)}" };
        if (page is LobbyScreen room && !Clipboard.Text.Contains(room.lobbyCode.Text) && dice.Next(3) == 0) return Press(Texts.CopyLink) ?? "key Escape";
        if (page is CreateLobbyScreen door && Clipboard.Text.Length > 0 && world.CanClick(door.lobbyCode.Node) && dice.Next(3) == 0)
            return Engine.Input.Focus == door.lobbyCode ? "type code" : "click lobbyCode";
        switch (dice.Next(100))
        {
            case < 1: return "restart";
            case < 3: return "link";
            case < 5: return "key Escape";
            case < 8: return $"wait {dice.Next(2, 20)}";
            case < 13 when _cutOff == 0:
                _cutOff = dice.Next(3, 7);
                return dice.Next(3) == 0 ? "network 0 1" : "network held";
            case < 18 when page is HomeScreen: return Press(Texts.AllEvents) ?? "wait 1";
            case < 70: return Press(Way) ?? (page is LobbyScreen ? walker.Press(world) : null) ?? (dice.Next(2) == 0 ? "key Escape" : "wait 3");
            default: return walker.Press(world) ?? "wait 1";
        }

        string? Press(params string[] words) => walker.Press(world, way: [.. words.Select(word => Localisation.Localise(word))]);
    }
}
