using Career;

/// <summary>
/// Finds the server of a room. The last letters of the room's
/// code stand for the server, and the backend knows its address.
/// </summary>
public sealed class PlayWithFriends_CodeResolver
{
    public const int uniqueCodeLength = RoomCodes.RoomLetterCount + RoomCodes.ServerLetterCount, maxResolves = 3;

    private PWFCodeResolverData? mData;
    private int mResolveCounter = maxResolves;
    private string mCheckCode = "";
    private Action<PWFCodeResolverDataEntry?>? mOnServerFound;

    public static bool IsUniqueCodeValid([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] string? code) =>
        RoomCodes.IsValid(code);

    public static void LoadData() => PlayWithFriends.instance.codeResolver.Read(
        Game.instance.titleDataManager.GetDataOrDefault<PWFCodeResolverData?>(TitleDataManager.PLAYWITHFRIENDS_DATA,
            null));

    private void Read(PWFCodeResolverData? data) => mData = data is { data.Length: > 0 } ? data : null;

    public bool IsDataValid() => mData != null;

    public string GetClusterCodeFromUniqueCode(string code) =>
        IsUniqueCodeValid(code) && IsDataValid() ? code[^RoomCodes.ServerLetterCount..] : "";

    public PWFCodeResolverDataEntry? FindServerByRoomCodeEnding(string roomCodeEnding) =>
        mData == null ? null : Array.Find(mData.data, entry => entry.code == roomCodeEnding);

    /// <summary>
    /// Finds the server of a room. Asks the backend for the list of servers each time, because the
    /// list can change. If another search is still running, it ends without calling its callback.
    /// </summary>
    /// <param name="callback">
    /// Receives the server, or null if there is none. For an invalid code it is called before this method returns.
    /// </param>
    /// <returns>False if the code is invalid.</returns>
    public bool GetClusterIPAddressFromUniqueCode(string code, Action<PWFCodeResolverDataEntry?> callback)
    {
        if (!IsUniqueCodeValid(code))
        {
            callback(null);
            return false;
        }
        mResolveCounter = maxResolves;
        mCheckCode = code;
        mOnServerFound = callback;
        FetchServers();
        return true;
    }

    private void FetchServers()
    {
        if (--mResolveCounter <= 0)
        {
            FinishSearch();
            return;
        }
        // Has no error handler, so that a failed request is repeated. Otherwise, the room would seem to be closed.
        PlayFabUtils.SendRequest(new GetTitleDataRequest([TitleDataManager.PLAYWITHFRIENDS_DATA]), reply =>
        {
            if (mOnServerFound == null) return;
            Read(reply.Data.TryGetValue(TitleDataManager.PLAYWITHFRIENDS_DATA, out var text)
                ? Json.Read<PWFCodeResolverData>(text)
                : null);
            if (IsDataValid())
                FinishSearch();
            else
                FetchServers();
        });
    }

    private void FinishSearch()
    {
        var callback = mOnServerFound;
        var server = FindServerByRoomCodeEnding(GetClusterCodeFromUniqueCode(mCheckCode));
        Reset();
        callback?.Invoke(server);
    }

    public void Reset()
    {
        mResolveCounter = maxResolves;
        mCheckCode = "";
        mOnServerFound = null;
    }
}
