using Career;

/// <summary>The parts in a team's two cars.</summary>
public abstract class CarParts
{
    public abstract int GetCarStat(CarStat stat, int car_index);
}

/// <summary>
/// The parts in an opponent's cars. The game doesn't know them, because they are secret, so all their values are 0.
/// </summary>
public sealed class CarPartsOpponent : CarParts
{
    public override int GetCarStat(CarStat stat, int car_index) => 0;
}

/// <summary>The parts in the player's two cars. Each car can also have a part that the player only previews.</summary>
public sealed class CarPartsPlayer(CarPartsData data) : CarParts
{
    private readonly Part?[] _previewParts = new Part?[Team.CAR_COUNT];

    public List<Part> Car1 => data.Car1;
    public List<Part> Car2 => data.Car2;

    private static int ClampCarIndex(int car) => car == 0 ? 0 : 1;

    public override int GetCarStat(CarStat stat, int car_index)
    {
        var sum = 0;
        var preview = _previewParts[ClampCarIndex(car_index)];
        foreach (var fittedPart in data.GetParts(car_index))
        {
            var part = preview?.partType == fittedPart.partType ? preview : fittedPart;
            sum += stat switch
            {
                CarStat.Performance => part.performance, CarStat.Reliability => part.reliability, _ => 0
            };
        }
        return sum;
    }

    public Part? GetPart(int car_index, int part_type) =>
        car_index is 0 or 1 ? data.GetParts(car_index).ElementAtOrDefault(part_type) : null;

    public Part? GetPart(int car_index, PartType part_type) => GetPart(car_index, (int)part_type);

    public void SwapParts(int part_type)
    {
        if (part_type is >= 0 and < (int)PartType.Count)
            (Car1[part_type], Car2[part_type]) = (Car2[part_type], Car1[part_type]);
        OnPartFitted();
    }

    public void FitPart(int car_index)
    {
        if (car_index is 0 or 1 && _previewParts[car_index] is { } part)
            data.GetParts(car_index)[(int)part.partType] = part;
        OnPartFitted();
    }

    private static void OnPartFitted() => Game.instance.player.team.RefreshTraits();

    public void PreviewNewPart(Part part, int car_index) => _previewParts[ClampCarIndex(car_index)] = part;
    public void ClearPreviewParts() => Array.Clear(_previewParts);

    /// <summary>Sets the part that the race engineer improves. He works on one part at a time.</summary>
    public void SetEngineerImprovedPart(Part part, CarStat stat)
    {
        ClearEngineerImprovedPart();
        part.engineerImprovedStat = stat;
    }

    public void ClearEngineerImprovedPart()
    {
        foreach (var part in data.GetAllParts()) part.engineerImprovedStat = CarStat.Count;
    }

    public (Part Part, int Car)? FindPartImprovedByEngineer()
    {
        for (var car = 0; car < Team.CAR_COUNT; car++)
            if (data.GetParts(car).Find(part => part.engineerImprovedStat != CarStat.Count) is { } part)
                return (part, car);
        return null;
    }

    public bool HasPartChosenForRepair() => FindPartImprovedByEngineer() != null;

    public bool HasPartsToImpove() =>
        data.GetAllParts().Any(part => part.performanceDamage != 0 || part.reliabilityDamage != 0);
}
