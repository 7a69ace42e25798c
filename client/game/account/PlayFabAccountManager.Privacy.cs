using Career;

/// <summary>
/// The player's request to delete his account. The account can't be used until he withdraws the request.
/// </summary>
public static class DeletionRequest
{
    private const string Mark = "GDPR_DELETE";

    public static bool hasRequestedDelete
    {
        get => Services.Current.HasRequestedAccountDeletion;
        private set => Services.Current.HasRequestedAccountDeletion = value;
    }

    public static void CheckHasRequestedDeletion()
    {
        hasRequestedDelete = false;
        PlayFabUtils.SendRequest(new GetPlayerTagsRequest(),
            reply => hasRequestedDelete = reply.Names.Exists(tag => tag.Contains(Mark)));
    }

    public static void ShowDeletionBlocker() =>
        GenericConfirmationDialogBox.ShowMessage(Texts.DeletionPendingTitle, Texts.DeletionPendingInfo,
            Texts.KeepAccount, RemoveDeletoionRequest);

    public static void RemoveDeletoionRequest() => BackendClient.Send(server => server.GDPR_RemoveDeletionRequest(),
        reply =>
        {
            if (!PlayFabUtils.CheckForError(reply)) hasRequestedDelete = false;
        }, blocksInput: true);
}

public static class ClientReports
{
    public static void ReportPlayerName(string inPlayfabID) => BackendClient.Send(server =>
        server.Player_ReportName(new() { ReportedPlayfabID = inPlayfabID }));
}

public sealed partial class PlayFabAccountManager
{
    /// <param name="file">The file to which all data about the player is written.</param>
    public void RequestExportData(string inEmailAddress, string file, Action? inOnCompleteAction) => SendPrivacyRequest(
        server => server.GDPR_ExportAccount(), inEmailAddress, reply =>
        {
            var text = System.Text.Json.Nodes.JsonNode.Parse(reply.FunctionResult!)!.ToJsonString(new(Json.Options)
                { WriteIndented = true });
            try
            {
                OwnerOnlyFile.Write(file, System.Text.Encoding.UTF8.GetBytes(text));
            }
            catch (Exception error) when (error is IOException or UnauthorizedAccessException)
            {
                Debug.LogWarning($"{file} can't be written: {error.Message}");
                GenericConfirmationDialogBox.ShowMessage(Texts.RequestDataTitle, Texts.StorageFull, Texts.Ok);
                return;
            }
            inOnCompleteAction?.Invoke();
        }, isChange: false);

    public void RequestDeleteAccount(string inEmailAddress, Action? inOnCompleteAction) =>
        SendPrivacyRequest(server => server.GDPR_DeleteAccount(), inEmailAddress, _ => inOnCompleteAction?.Invoke(),
            isChange: true);

    /// <summary>
    /// Sends a privacy request. Calls <paramref name="onDone"/> only
    /// if it was accepted, because callers then tell the player so.
    /// </summary>
    /// <param name="isChange">Whether the player's later changes wait for the reply.</param>
    private static void SendPrivacyRequest(Action<IServerFunctions> function, string email,
        Action<FunctionReply> onDone, bool isChange) =>
        PlayFabUtils.SendRequest(new UpdateContactEmailRequest(email), _ => BackendClient.Send(function, reply =>
        {
            if (!PlayFabUtils.CheckForError(reply)) onDone(reply);
        }, blocksInput: true, skip_queue: !isChange), blocksInput: true);
}

public sealed partial class Services
{
    internal bool HasRequestedAccountDeletion { get; set; }
}
