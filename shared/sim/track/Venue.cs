using System.Text.Json.Serialization;

namespace VLTShared;

/// <summary>
/// A venue as its author drew it, one short file each. Lengths are metres. The drawing lies so that the cars cross the
/// start line at (0, 0) and drive along +x, with +y on their left; <see cref="Heading"/> turns it on the map.
/// </summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class Venue
{
    [JsonIgnore] public Circuit.ECircuit Circuit;

    /// <summary>What makes the place different, for anybody who goes on drawing it.</summary>
    public string Character = "";

    public Place Place = new();

    /// <summary>Compass direction of the main straight in degrees.</summary>
    public float Heading;

    public Side PoleSide;
    public PitLane Pits = new();
    public Scenery Scenery = new();
    public Daylight Light = new();
    public VenueLayout[] Layouts = [];

    /// <summary>A layout without a balance of its own has that of the first one.</summary>
    public LayoutBalance BalanceOf(int layout) => Layouts[layout].Balance ?? Layouts[0].Balance ?? new();
}

/// <summary>Where the venue lies on the map.</summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class Place
{
    /// <summary>The name of its flag.</summary>
    public string Country = "";

    [JsonConverter(typeof(JsonStringEnumConverter<Circuit.ClimateType>))]
    public Circuit.ClimateType Climate;

    public float Longitude, Latitude;
}

[JsonConverter(typeof(JsonStringEnumConverter<Side>))]
public enum Side { Left, Right }

/// <summary>
/// The pit lane runs beside the main straight, with a garage for each team and one for the safety car. Its measures are
/// the same everywhere: distances from the centre line of the track, and lengths along it.
/// </summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class PitLane
{
    public const int Garages = 11;
    public const float GarageSpacing = 26, LaneOffset = 14.75f, BoxOffset = 21.1f, DoorOffset = 25.5f;

    /// <summary>The way from the racing line into the lane, and the lane before the first and behind the last garage.</summary>
    public const float RampLength = 160, LaneMargin = 50;

    public Side Side;

    /// <summary>Middle of the first garage, from the start line.</summary>
    public float FirstGarage = -260;

    [JsonIgnore] public float LastGarage => FirstGarage + (Garages - 1) * GarageSpacing;
    [JsonIgnore] public float LaneStart => FirstGarage - LaneMargin;
    [JsonIgnore] public float LaneEnd => LastGarage + LaneMargin;
    [JsonIgnore] public float EntryStart => LaneStart - RampLength;
    [JsonIgnore] public float ExitEnd => LaneEnd + RampLength;

    /// <summary>Offsets count to the right of the track.</summary>
    [JsonIgnore] public float Sign => Side == Side.Right ? 1 : -1;
}

[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class VenueLayout
{
    /// <summary>
    /// The corners in driving order: x, y and radius. The road runs straight between them; a radius that has no room
    /// becomes the largest that has, so neighbouring bends flow into each other.
    /// </summary>
    public float[][] Corners = [];

    /// <summary>A lap as an average car drives it in a race.</summary>
    public float LapTimeSeconds;

    /// <summary>The corner, counted from 1, on whose outside cars arm their attack mode; 0 takes the tightest.</summary>
    public int AttackCorner;

    public LayoutBalance? Balance;
}

/// <summary>How a race feels on a layout.</summary>
[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class LayoutBalance : TrackData
{
    /// <summary>Stretches every tyre's life.</summary>
    public float tyreLife = 1;

    /// <summary>The softest tyre, offered in addition to medium and hard.</summary>
    [JsonConverter(typeof(JsonStringEnumConverter<TyreSet.Compound>))]
    public TyreSet.Compound softestTyre = TyreSet.Compound.Soft;

    /// <summary>The balance without the values that only the venue's file has.</summary>
    public TrackData ToTrackData() => Json.Read<TrackData>(Json.Write<TrackData>(this));
}

/// <summary>What stands around the track.</summary>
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
        None, Pagoda, Bridge, Balloons, Chapel, Palace, Castle, TableMountain, TvTower, Buttes, TorchTower, SugarLoaf, Dome, DeckTowers,
        RedRock, FerrisWheel, Spire, Yachts, Windmill, SailTowers, Pyramid, Volcano, Arena, IronTower, Airliner,
    }

    public Setting Kind;

    /// <summary>What the place is known for.</summary>
    public LandmarkKind Landmark;
    public GroundKind Ground;

    /// <summary>What lies outside the corners; walls stand right at the road.</summary>
    public RunOffKind RunOff;

    public string Kerbs = "#c8202e";
    public TreeKind[] Trees = [TreeKind.Round];

    /// <summary>From 0 to 1: single trees, closed woods, height of the hills, houses, grandstands.</summary>
    public float TreeCover = 0.4f, Woods = 0.2f, Hills = 0.4f, Buildings = 0.1f, Stands = 0.5f;

    /// <summary>Compass direction in which water lies; null without any.</summary>
    public float? Water;

    public int Seed;
}

[JsonUnmappedMemberHandling(JsonUnmappedMemberHandling.Disallow)]
public sealed class Daylight
{
    [JsonConverter(typeof(JsonStringEnumConverter<TimeOfDay>))]
    public enum TimeOfDay { Day, Dusk, Night }

    public TimeOfDay Time;

    /// <summary>Compass direction and height of the sun in degrees.</summary>
    public float SunFrom = 140, SunHeight = 43;

    /// <summary>1 is clear air.</summary>
    public float Haze = 1;
}
