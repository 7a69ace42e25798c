/*
 * Sends the player's privacy requests to the backend: withdrawing an account deletion, reporting
 * another player's name, and exporting or deleting his own account. CheckHasRequestedDeletion
 * reads the pending state from the player's tags into Services, and ShowDeletionBlocker offers the
 * way back through RemoveDeletoionRequest. Export and deletion share FilePrivacyRequest, which
 * stores the contact address before it calls the server function.
 */
using Career;

/// <summary>An account that is about to be deleted stays closed until the player takes the request back.</summary>
public static class DeletionRequest
{
    public const string GDPR_RemoveDeletionRequest = "GDPR_RemoveDeletionRequest_2024.1.0";
    private const string Mark = "GDPR_DELETE";

    /// <summary>
    /// Kept in Services.Current, so it belongs to that object and not to this static class.
    /// </summary>
    public static bool hasRequestedDelete
    {
        get => Services.Current.HasRequestedDelete;
        private set => Services.Current.HasRequestedDelete = value;
    }

    public static void CheckHasRequestedDeletion()
    {
        // Reads false until the tags have arrived, so an answer taken right after this call isn't
        // final.
        hasRequestedDelete = false;
        // Looks for the mark anywhere in a tag, so one with a prefix, such as "abc.GDPR_DELETE",
        // counts too; case matters.
        PlayFabUtils.Ask(new GetPlayerTagsRequest(), reply => hasRequestedDelete = reply.Names.Exists(tag => tag.Contains(Mark)));
    }

    public static void ShowDeletionBlocker() => UIManager.instance.dialogBoxManager.GetDialog<GenericConfirmationDialogBox>()?
        .Show(null, null, RemoveDeletoionRequest, Texts.KeepAccount, Texts.DeletionPendingInfo, Texts.DeletionPendingTitle);

    /// <summary>
    /// Leaves hasRequestedDelete unchanged; the next CheckHasRequestedDeletion renews it.
    /// </summary>
    public static void RemoveDeletoionRequest()
    {
        TalkingToPlayfabDialogBox.ShowModal();
        PlayFabUtils.ExecuteCloudScript(GDPR_RemoveDeletionRequest, _ => TalkingToPlayfabDialogBox.HideModal(), PlayFabUtils.OnErrorCallback);
    }
}

public static class ClientReports
{
    private const string Player_ReportName = "Player_ReportName_2024.1.0";

    public static void ReportPlayerName(string inPlayfabID) =>
        PlayFabUtils.ExecuteCloudScript(Player_ReportName, new RequestReportPlayerName { ReportedPlayfabID = inPlayfabID }, null, PlayFabUtils.OnErrorCallback);
}

public sealed partial class PlayFabAccountManager
{
    public const string GDPR_ExportAccount = "GDPR_ExportAccount_2024.1.0", GDPR_DeleteAccount = "GDPR_DeleteAccount_2024.1.0";

    /// <param name="file">Where all that is kept of the player is written.</param>
    public void RequestExportData(string inEmailAddress, string file, Action? inOnCompleteAction) => FilePrivacyRequest(GDPR_ExportAccount, inEmailAddress, reply =>
    {
        // Parsed and written again only to indent it. A result that isn't JSON throws here, before
        // the file is touched and before the completion action; an existing file is overwritten.
        File.WriteAllText(file, System.Text.Json.Nodes.JsonNode.Parse(reply.FunctionResult!)!.ToJsonString(new(Json.Options) { WriteIndented = true }));
        inOnCompleteAction?.Invoke();
    });

    public void RequestDeleteAccount(string inEmailAddress, Action? inOnCompleteAction) =>
        FilePrivacyRequest(GDPR_DeleteAccount, inEmailAddress, _ => inOnCompleteAction?.Invoke());

    /// <summary>The caller goes on only after the request was taken: he tells the player that it was.</summary>
    private static void FilePrivacyRequest(string function, string email, Action<FunctionReply> done)
    {
        TalkingToPlayfabDialogBox.ShowModal();
        // The function runs inside this reply, so it isn't called before the backend has taken the
        // address.
        PlayFabUtils.Ask(new UpdateContactEmailRequest(email), _ =>
            PlayFabUtils.ExecuteCloudScript(function, reply =>
            {
                // A reply can arrive and still carry an error; done isn't called then, so the
                // player isn't told of a success.
                if (PlayFabUtils.CheckForError(reply)) return;
                // Hidden before done, which may open a dialog of its own.
                TalkingToPlayfabDialogBox.HideModal();
                done(reply);
            }, PlayFabUtils.OnErrorCallback));
    }
}

public sealed partial class Services
{
    internal bool HasRequestedDelete { get; set; }
}
