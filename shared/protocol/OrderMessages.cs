namespace VLTShared;

public static class NetworkPacketMessage
{
    /// <summary>What a packet is about.</summary>
    public enum MessageType : short
    {
        MATCH_order_PitVehicle = 400,
        MATCH_order_CancelPit,
        MATCH_order_SetStrategy,
        MATCH_order_SetERSMode,
        MATCH_order_SetAttackMode,
        MATCH_order_SetFanBoost,
    }
}

/// <summary>The match has carried out an order.</summary>
public class MSG_ORDER_Acknowledgement
{
    public short orderID = -1;
}
