/// <summary>
/// The places on the grid, which fill up one after another. This is only an animation: it doesn't show which players
/// the match server has found. Everybody who looks for the same race at the same time sees the same animation.
/// </summary>
public class MatchmakingSearchingList : UIElement
{
    private const int MaxPlayerSlots = 10;

    private SearchingForPlayerWidget[] _playerSlots = [];

    public int FoundTeamCount => _playerSlots.Count(slot => slot.isReady);
    public static int Count => MaxPlayerSlots;

    protected override void Layout(UIBuilder ui) =>
        ui.Row(row => _playerSlots = row.AddMany<SearchingForPlayerWidget>(MaxPlayerSlots), 8).Fill();

    /// <param name="secondsLeft">Seconds within which the grid fills up; null if that isn't known yet.</param>
    public void Setup(float? secondsLeft = null)
    {
        for (var i = 0; i < _playerSlots.Length; i++) _playerSlots[i].Setup(i + 1);
        StopCoroutines();
        Run(secondsLeft is { } seconds ? FillPlayerSlots(seconds) : AnimateSearch());
    }

    public void Complete(float secondsLeft)
    {
        StopCoroutines();
        Run(FillPlayerSlots(secondsLeft));
    }

    private IEnumerator<Wait> FillPlayerSlots(float seconds)
    {
        var secondsPerSlot = seconds * .8f / Math.Max(1, _playerSlots.Length - FoundTeamCount);
        for (var i = FoundTeamCount; i < _playerSlots.Length; i++)
        {
            SetReady(i);
            yield return Wait.Seconds(secondsPerSlot);
        }
    }

    private static int GetAnimationSeed()
    {
        var now = Services.Current.Clock.UtcNow;
        var progress = Game.instance.player.playerChampionshipData;
        return now.Day + MultiplayerClient.instance.data.mGameMode switch
        {
            GameModes.Exhibition => now.Hour + progress.currentSeriesID,
            GameModes.Championship => progress.raceIndex + progress.currentChampionshipID + progress.currentSeriesID,
            _ => now.Hour,
        };
    }

    private IEnumerator<Wait> AnimateSearch()
    {
        SetReady(0);
        var random = new Random(GetAnimationSeed());
        var initial = RandomUtility.GetRandomInc(0, 3, random);
        for (var i = 1; i < initial; i++) SetReady(i);

        // Pretends that players join in groups at first, and then one by one until the grid is full.
        var playerCount = initial + RandomUtility.GetRandom(2, _playerSlots.Length - initial, random);
        for (int index = initial, group; index < playerCount; index += group)
        {
            yield return Pause(RandomUtility.GetRandom01(random) < .2f ? (1.5f, 3) : (0, 2));
            group = RandomUtility.GetRandomInc(1, 3, random);
            for (var target = index; target < Math.Min(index + group, _playerSlots.Length); target++)
            {
                yield return Pause(RandomUtility.GetRandom01(random) < .75f ? (0, .4f) : (.5f, 1.5f));
                SetReady(target);
            }
            yield return Pause((0, 4));
        }
        yield return Wait.NextFrame;
        for (var target = playerCount - 1; target < _playerSlots.Length; target++)
        {
            yield return Pause((2, 4));
            SetReady(target);
        }

        Wait Pause((float Min, float Max) seconds) =>
            Wait.Seconds(RandomUtility.GetRandom(seconds.Min, seconds.Max, random));
    }

    private void SetReady(int slotIndex) => _playerSlots[slotIndex].SetReady();
}

/// <summary>One place on the grid: its number, and whether a player has taken it.</summary>
public class SearchingForPlayerWidget : UIElement
{
    public Label[] playerSlotNumberLabels;
    public Node takenSlotNode;

    public bool isReady => takenSlotNode.IsSelfActive;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Size = new(44, 44);
        ui.Node.Add<UIElementBackground>().Kind = Surface.SunkenArea;
        ui.Text(out var freeSlotLabel, "", TextStyles.SlantedNameMedium, TextColour.Soft, Align.Centre).Fill();
        ui.Box(ready =>
        {
            ready.Put<SlantedBackground>("Plate", out _).Fill();
            ready.Text(out var takenSlotLabel, "", TextStyles.SlantedNameMedium, TextColour.OnLightBackground,
                Align.Centre).Fill();
            playerSlotNumberLabels = [freeSlotLabel, takenSlotLabel];
        }).Fill().GetNode(out takenSlotNode).Hidden();
    }

    public void Setup(int number)
    {
        foreach (var label in playerSlotNumberLabels) label.Text = $"{number:00}";
        takenSlotNode.SetActive(false);
    }

    public void SetReady()
    {
        takenSlotNode.SetActive(true);
        if (!AudioManager.instance.screenTransition.isPlaying) AudioManager.instance.screenTransition.Play();
    }
}
