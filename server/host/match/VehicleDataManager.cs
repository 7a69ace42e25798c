using VLTShared;
using StateType = VLTShared.NetworkState.NetworkStateType;

namespace SimulationLibrary;

/// <summary>
/// Sends the state of the race to all players of a match: the cars' positions
/// several times a second, their tyres, fuel and laps once a second.
/// </summary>
/// <param name="sendToAllPlayers">Sends a serialised message to all players.</param>
public sealed class VehicleDataManager(RaceManager race, Action<StateType, byte[]> sendToAllPlayers)
{
    private const float frequentUpdateTimerInterval = 0.15f, regularUpdateTimerInterval = 1;

    private readonly MSG_Update_FrequentState mFrequentMessageCache = new();
    private readonly MSG_Update_RegularState mRegularMessageCache = new();
    private float mFrequentUpdateTimer, mRegularUpdateTimer;

    /// <summary>The cars that were being serviced in the last frame, with one bit for each car.</summary>
    private int mCarInPitStopBits;

    /// <summary>Sends the updates that are due. Call once per frame.</summary>
    public void CheckSendNetworkStates()
    {
        mFrequentUpdateTimer += SimTime.deltaTime;
        mRegularUpdateTimer += SimTime.deltaTime;
        if (mFrequentUpdateTimer >= frequentUpdateTimerInterval)
        {
            mFrequentUpdateTimer = 0;
            SendUpdateMessageType(StateType.FrequentData);
        }
        if (HasPitStopEnded() || mRegularUpdateTimer >= regularUpdateTimerInterval)
        {
            mRegularUpdateTimer = 0;
            SendUpdateMessageType(StateType.RegularData);
        }
    }

    /// <summary>
    /// Whether a car has just finished its stop. Players then get an update at
    /// once, because by the next regular one the car would be far down the road.
    /// </summary>
    private bool HasPitStopEnded()
    {
        var previousCarInPitStopBits = mCarInPitStopBits;
        mCarInPitStopBits = 0;
        foreach (var car in race.vehicleManager.vehicles)
            if (car.setup.state == SessionSetup.State.ChangingSetup)
                mCarInPitStopBits |= 1 << car.id;
        return (previousCarInPitStopBits & ~mCarInPitStopBits) != 0;
    }

    public void SendUpdateMessageType(StateType type) => sendToAllPlayers(type, GetUpdateMessage(type));

    public byte[] GetUpdateMessage(StateType type)
    {
        if (type != StateType.FrequentData)
        {
            UpdateVehicleData(mRegularMessageCache.carStates);
            return BitSerializer.Serialize(mRegularMessageCache);
        }

        var message = mFrequentMessageCache;
        var session = race.sessionManager;
        message.lap = session.lap;
        message.lapCount = session.lapCount;
        message.normalizedSessionTime = session.GetNormalizedSessionTime();
        message.sessionFlag = (int)session.flag;
        message.sessionFlagDuration01 = session.raceDirector.safetyCarDirector.stateDuration01;
        UpdateVehicleData(message.carStates);
        if (race.vehicleManager.safetyVehicle is { } safetyCar) message.safetyCarState.UpdateState(safetyCar);
        return BitSerializer.Serialize(message);
    }

    private void UpdateVehicleData<T>(T?[] states) where T : NetworkState, new()
    {
        for (var i = 0; i < Math.Min(race.vehicleManager.vehicleCount, states.Length); i++)
            (states[i] ??= new()).UpdateState(race.vehicleManager.GetVehicle(i)!);
    }
}
