/// <summary>Resets the player's career, so that he starts from the beginning.</summary>
public static class ResetProgress
{
    public static void ResetAccountProgrss() => BackendClient.Send(server => server.ResetProgress(), reply =>
    {
        if (!PlayFabUtils.CheckForError(reply)) App.instance.RestartGame(false, true);
    }, blocksInput: true);
}
