/// <summary>An order that is being sent to the match server. All times are by the server's clock, in seconds.</summary>
public sealed class MultiplayerOrderEntry(MultiplayerOrder order)
{
    private const double WaitingAckTimer = 2;

    private double? mLastTimeOrderSent;

    public MultiplayerOrder order { get; } = order;

    /// <summary>
    /// When the server confirmed the order. In older updates of the race, the order may not have taken effect yet.
    /// </summary>
    public double timeOfConfirmation { get; private set; }

    /// <summary>
    /// Whether the order hasn't been sent yet, or has to be repeated. Also true if the game's clock was set back since.
    /// </summary>
    public bool ShouldBeSent() => mLastTimeOrderSent is not { } lastTime
        || Math.Abs(MultiplayerTime.instance.time - lastTime) >= WaitingAckTimer;

    public void Send() => mLastTimeOrderSent = MultiplayerTime.instance.time;
    public void Confirm(double serverTime) => timeOfConfirmation = serverTime;
}

/// <summary>Sends the player's orders to the match server, again and again until it has confirmed them.</summary>
public sealed class MultiplayerOrdersManager(Action<MessageType, byte[]> send)
{
    /// <summary>The orders that the server hasn't confirmed yet, oldest first.</summary>
    private readonly List<MultiplayerOrderEntry> mEntries = [];
    private readonly Dictionary<(MultiplayerOrder.Group Group, int Vehicle), MultiplayerOrderEntry> mLastAckedEntries =
        [];
    private short mCurrentOrderID;

    public bool HasOrders => mEntries.Count > 0;

    public void AddOrder(MultiplayerOrder orderToSend)
    {
        orderToSend.ID = ++mCurrentOrderID;
        mEntries.Add(new(orderToSend));
    }

    /// <summary>
    /// Sends all orders that are due, newest first. An order that is
    /// sent replaces older ones of the same kind, which are dropped.
    /// </summary>
    public void OnUpdate()
    {
        while (mEntries.FindLast(entry => entry.ShouldBeSent()) is { } dueEntry) SendEntry(dueEntry);
    }

    private void SendEntry(MultiplayerOrderEntry inEntry)
    {
        inEntry.Send();
        send(inEntry.order.messageType, Serializer.Serialize(inEntry.order));
        mEntries.RemoveAll(other =>
            other != inEntry && IsOrderFor(other, inEntry.order.group, inEntry.order.targetVehicleID));
    }

    /// <summary>
    /// Removes the confirmed order. Returns false, and does nothing,
    /// if it was already confirmed or a newer one has replaced it.
    /// </summary>
    /// <param name="inServerTime">When the server sent the confirmation, in seconds by its clock.</param>
    public bool ProcessAcknowledgement(double inServerTime, MSG_ORDER_Acknowledgement inAcknowledgement)
    {
        if (mEntries.Find(entry => entry.order.ID == inAcknowledgement.orderID) is not { } confirmedEntry) return false;
        confirmedEntry.Confirm(inServerTime);
        mLastAckedEntries[(confirmedEntry.order.group, confirmedEntry.order.targetVehicleID)] = confirmedEntry;
        mEntries.Remove(confirmedEntry);
        if (confirmedEntry.order.group == MultiplayerOrder.Group.QuitGame)
            Game.instance.stateManager.SetState(EGameState.MultiplayerQuitGameState);
        return true;
    }

    public MultiplayerOrderEntry? GetMostRecentEntry(MultiplayerOrder.Group inGroup, int inVehicleID) =>
        mEntries.FindLast(entry => IsOrderFor(entry, inGroup, inVehicleID));

    public MultiplayerOrderEntry? GetLastAckedEntry(MultiplayerOrder.Group inGroup, int inVehicleID) =>
        mLastAckedEntries.GetValueOrDefault((inGroup, inVehicleID));

    public void ResetData()
    {
        mCurrentOrderID = 0;
        mEntries.Clear();
        mLastAckedEntries.Clear();
    }

    private static bool IsOrderFor(MultiplayerOrderEntry entry, MultiplayerOrder.Group group, int vehicle) =>
        entry.order.group == group && entry.order.targetVehicleID == vehicle;
}
