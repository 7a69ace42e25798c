using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>
/// A circuit's venue, as described in content/circuits. Lengths are in metres. The cars cross the start line
/// at (0, 0) and drive along +x, with +y on their left; <see cref="Heading"/> turns the drawing on the map.
/// </summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class Venue
{
    [JsonIgnore] public Circuit.ECircuit Circuit;

    /// <summary>
    /// What makes this venue different from the others, for people
    /// who edit the file. Also printed on the circuit tool's images.
    /// </summary>
    public string Character = "";

    public VenueLocation Place = new();

    /// <summary>Compass direction of the main straight in degrees.</summary>
    public float Heading;

    public TrackSide PoleSide;
    public PitLane Pits = new();
    public Scenery Scenery = new();
    public LightingConditions Light = new();
    public VenueTrackLayout[] Layouts = [];

    /// <summary>
    /// The balancing values of a layout, such as rain chance and tyre
    /// life. A layout without its own values has those of the first one.
    /// </summary>
    public TrackLayoutBalancingValues GetBalancingValues(int layout) =>
        Layouts[layout].Balance ?? Layouts[0].Balance ?? new();
}

/// <summary>Where the venue lies on the map.</summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class VenueLocation
{
    /// <summary>The country, by the name of its flag image.</summary>
    public string Country = "";

    [JsonConverter(typeof(JsonStringEnumConverter<Circuit.ClimateType>))]
    public Circuit.ClimateType Climate;

    public float Longitude, Latitude;
}

[JsonConverter(typeof(JsonStringEnumConverter<TrackSide>))]
public enum TrackSide { Left, Right }

/// <summary>
/// The pit lane runs beside the main straight, with a garage for each team and one for the safety car. Its
/// dimensions are the same at all venues: distances from the centre line of the track, and lengths along it.
/// </summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class PitLane
{
    public const int GarageCount = 11;
    public const float GarageSpacing = 26,
        RoadMiddleToLaneMetres = 14.75f,
        RoadMiddleToPitBoxMetres = 21.1f,
        RoadMiddleToGarageDoorMetres = 25.5f;

    /// <summary>
    /// <c>EntryOrExitLength</c> is the length of the road from the track into the
    /// pit lane, and of the one back to the track. <c>LaneLengthBeyondGarages</c> is
    /// the length of the pit lane before the first garage, and after the last one.
    /// </summary>
    public const float EntryOrExitLength = 160, LaneLengthBeyondGarages = 50;

    public TrackSide Side;

    /// <summary>The distance from the start line to the middle of the first garage; negative before the line.</summary>
    public float FirstGarage = -260;

    [JsonIgnore] public float LastGarageDistance => FirstGarage + (GarageCount - 1) * GarageSpacing;
    [JsonIgnore] public float LaneStart => FirstGarage - LaneLengthBeyondGarages;
    [JsonIgnore] public float LaneEnd => LastGarageDistance + LaneLengthBeyondGarages;
    [JsonIgnore] public float EntryStart => LaneStart - EntryOrExitLength;
    [JsonIgnore] public float ExitEnd => LaneEnd + EntryOrExitLength;

    /// <summary>
    /// 1 if the pit lane is to the right of the track, -1 if it is to
    /// the left. Offsets from the track are positive to the right.
    /// </summary>
    [JsonIgnore] public float Sign => Side == TrackSide.Right ? 1 : -1;
}

[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class VenueTrackLayout
{
    /// <summary>
    /// The corners in driving order: x, y and radius. The road runs straight between them. A radius
    /// that doesn't fit is reduced to the largest that does, so that neighbouring bends meet.
    /// </summary>
    public float[][] Corners = [];

    /// <summary>The lap time of an average car in a race, in seconds.</summary>
    public float LapTimeSeconds;

    /// <summary>
    /// The number of the corner, from 1, that has the attack-mode zone on its outside; 0 for the tightest corner.
    /// </summary>
    public int AttackCorner;

    public TrackLayoutBalancingValues? Balance;
}

/// <summary>The balancing values of a circuit layout, such as rain chance and tyre life.</summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class TrackLayoutBalancingValues : TrackData
{
    /// <summary>A factor on how long all tyres last.</summary>
    public float tyreLife = 1;

    /// <summary>The softest tyre, offered in addition to medium and hard.</summary>
    [JsonConverter(typeof(JsonStringEnumConverter<TyreSet.Compound>))]
    public TyreSet.Compound softestTyre = TyreSet.Compound.Soft;

    /// <summary>
    /// Copies the inherited values to a new <see cref="TrackData"/>, without tyre life and softest tyre.
    /// </summary>
    public TrackData ToTrackData() => Json.Read<TrackData>(Json.Write<TrackData>(this));
}

/// <summary>The scenery around the track.</summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class Scenery
{
    [JsonConverter(typeof(JsonStringEnumConverter<Setting>))]
    public enum Setting { Countryside, Forest, Park, City, Harbour, Coast, Desert, Mountains, Airfield }

    [JsonConverter(typeof(JsonStringEnumConverter<GroundKind>))]
    public enum GroundKind { Grass, DryGrass, Sand, Rock, Concrete }

    [JsonConverter(typeof(JsonStringEnumConverter<RunOffKind>))]
    public enum RunOffKind { Gravel, Asphalt, Walls }

    [JsonConverter(typeof(JsonStringEnumConverter<TreeKind>))]
    public enum TreeKind { Round, Fir, Column, Palm }

    [JsonConverter(typeof(JsonStringEnumConverter<LandmarkKind>))]
    public enum LandmarkKind
    {
        None, Pagoda, Bridge, Balloons, Chapel, Palace, Castle, TableMountain, TvTower, Buttes, TorchTower, SugarLoaf,
        Dome, DeckTowers, RedRock, FerrisWheel, Spire, Yachts, Windmill, SailTowers, Pyramid, Volcano, Arena, IronTower,
        Airliner,
    }

    public Setting Kind;

    /// <summary>The landmark that the venue is known for.</summary>
    public LandmarkKind Landmark;
    public GroundKind Ground;

    /// <summary>
    /// The kind of run-off area at the corners. With <c>Walls</c>, it is only a strip of asphalt in front of a wall.
    /// </summary>
    public RunOffKind RunOff;

    public string Kerbs = "#c8202e";
    public TreeKind[] Trees = [TreeKind.Round];

    /// <summary>
    /// How many single trees and woods there are, how high the hills are, and how
    /// many houses and grandstands there are. Each value goes from 0 to 1.
    /// </summary>
    public float TreeCover = 0.4f, Woods = 0.2f, Hills = 0.4f, Buildings = 0.1f, Stands = 0.5f;

    /// <summary>The compass direction in which water lies, in degrees; null if there is none.</summary>
    public float? Water;

    public int Seed;
}

[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class LightingConditions
{
    [JsonConverter(typeof(JsonStringEnumConverter<TimeOfDay>))]
    public enum TimeOfDay { Day, Dusk, Night }

    public TimeOfDay Time;

    /// <summary>Compass direction and height of the sun in degrees.</summary>
    public float SunFrom = 140, SunHeight = 43;

    /// <summary>The density of the haze, as a multiple of that in clear air.</summary>
    public float Haze = 1;
}
