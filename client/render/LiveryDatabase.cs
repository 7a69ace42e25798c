/*
 * Holds the livery designs read from the content files and attaches client-only state to the
 * catalogue's cars, liveries and ownership records. CarRenderManager merges the databases into one
 * LiveryDatabase, then calls BuildTables, which indexes designs and their variations by name;
 * until then, lookups by name find nothing. It then calls BuildTable on each vehicle to fill the
 * list that the sort methods reorder in place. Textures, team colours and these lists live in
 * static weak tables beside the catalogue objects.
 */
using System.Runtime.CompilerServices;
using Career;
using SkiaSharp;

/// <summary>A colour as the content files store it, with each channel from 0 to 1.</summary>
public struct FloatColour
{
    public float r, g, b, a;

    /// <summary>
    /// The alpha channel is dropped: the result is fully opaque whatever a holds.
    /// </summary>
    public readonly SKColor ToColour() => new(ToByte(r), ToByte(g), ToByte(b));
    /// <summary>
    /// Adding 0.5 makes the truncating cast round to nearest: 0.5 gives 127.5 + 0.5 = 128, and 1
    /// gives 255.5, cut to 255. The clamp keeps values such as 1.2 from exceeding the range of a
    /// byte.
    /// </summary>
    private static byte ToByte(float value) => (byte)(Math.Clamp(value, 0, 1) * 255 + 0.5f);
}

public sealed class LiveryVariation
{
    public string name = "";
    public FloatColour primary, secondary, tertiary;

    /// <summary>All from 0 to 1. Despite their names, the two roughness values are smoothness: 1 is glossy.</summary>
    public float roughness, secondRoughness, metallicness;
    public bool overrideMetallic, useMaskAlphaMetallic;
}

/// <summary>The design of a livery, and the colours in which it comes.</summary>
public sealed class LiveryMetaEntry
{
    public string name = "",
        filePath = "",
        maskFilePath = "",
        wheelTrimFilePath = "",
        simFilePath = "",
        simMaskFilePath = "";
    public bool thumbnailIsMask, useSimMask = true;
    public FloatColour simBase = new() { a = 1 };
    public LiveryVariation[] variations = [];
    public string simTextureFile = "Livery1", simAssetBundle = "liveriesdata";

    /// <summary>
    /// Filled by BuildVariations, so GetVariation returns null for every name before that.
    /// </summary>
    private readonly Dictionary<string, LiveryVariation> _variationsByName = [];

    public bool hasMask => maskFilePath != "";
    public bool hasWheelTrim => wheelTrimFilePath != "";

    /// <summary>
    /// Run once per entry, by BuildTables: Add throws on a name that is already present, so a
    /// second run would fail at the first variation.
    /// </summary>
    public void BuildVariations()
    {
        for (var i = 0; i < variations.Length; i++)
        {
            // An unnamed variation is only logged and still gets the empty name as its key, so two
            // of them in one livery make Add throw.
            if (variations[i].name == "") Debug.Log($"Variation is missing name {i} of {name}");
            _variationsByName.Add(variations[i].name, variations[i]);
        }
    }

    public LiveryVariation? GetVariation(string inName) => _variationsByName.GetValueOrDefault(inName);
}

public enum LiveryValidity { LiveryIDInvalid, VariantIDInvalid, Valid }

public sealed class LiveryDatabase
{
    public List<LiveryMetaEntry> liveries = [];

    /// <summary>
    /// Null until BuildTables runs, which also uses it to tell that the work is done.
    /// </summary>
    private Dictionary<string, LiveryMetaEntry>? _liveriesByName;

    /// <summary>
    /// Appends the other database's entries themselves, not copies. All merging must come before
    /// BuildTables, which does nothing on later calls and so wouldn't index entries added
    /// afterwards. Null adds nothing.
    /// </summary>
    public void Merge(LiveryDatabase? inOtherDatabase)
    {
        if (inOtherDatabase != null) liveries.AddRange(inOtherDatabase.liveries);
    }

    /// <exception cref="ArgumentException">
    /// Two liveries, or two variations of the same livery, share a name.
    /// </exception>
    public void BuildTables()
    {
        if (_liveriesByName != null) return;
        _liveriesByName = [];
        foreach (var entry in liveries)
        {
            entry.BuildVariations();
            _liveriesByName.Add(entry.name, entry);
        }
    }

    public LiveryMetaEntry? GetLiveryFileData(LiveryPropertiesEntry inLivery) => GetLiveryFileData(inLivery.LiveryID);

    public LiveryMetaEntry? GetLiveryFileData(string inLiveryID) =>
        inLiveryID == "" ? null : _liveriesByName?.GetValueOrDefault(inLiveryID);

    public LiveryValidity ValidateLivery(LiveryPropertiesEntry inLivery)
    {
        if (GetLiveryFileData(inLivery) is not { } entry) return LiveryValidity.LiveryIDInvalid;
        // A livery that names no variation, or whose design has none, counts as valid. With
        // variations "Red" and "Blue", "Red" is valid and "Green" gives VariantIDInvalid.
        return inLivery.VariationID == "" || entry.variations.Length == 0
            || entry.GetVariation(inLivery.VariationID) != null
                ? LiveryValidity.Valid
                : LiveryValidity.VariantIDInvalid;
    }
}

public sealed record LiveryDatabaseFile(string Name, string AssetBundle);

/// <summary>
/// Extends the cars and liveries of the catalogue with what only the client needs, such as textures and sorted lists.
/// </summary>
public static class CarAndLiveryExtensions
{
    private sealed class LiveryTextures
    {
        public Texture? Livery, Mask, WheelTrim;
        public TeamColor? Colours;
    }

    /// <summary>
    /// Keys are compared by reference, so two livery objects with the same ID have separate
    /// textures and colours. An entry doesn't keep its livery alive. GetOrCreateValue adds an empty
    /// record on first access, so reading a livery that was never set gives null.
    /// </summary>
    private static readonly ConditionalWeakTable<LiveryPropertiesEntry, LiveryTextures> TexturesByLivery = [];
    private static readonly ConditionalWeakTable<VehicleData, List<LiveryPropertiesEntry>> Liveries = [];

    extension(LiveryPropertiesEntry livery)
    {
        public Texture? Texture
        {
            get => TexturesByLivery.GetOrCreateValue(livery).Livery;
            set => TexturesByLivery.GetOrCreateValue(livery).Livery = value;
        }
        public Texture? Mask
        {
            get => TexturesByLivery.GetOrCreateValue(livery).Mask;
            set => TexturesByLivery.GetOrCreateValue(livery).Mask = value;
        }
        public Texture? WheelTrimTex
        {
            get => TexturesByLivery.GetOrCreateValue(livery).WheelTrim;
            set => TexturesByLivery.GetOrCreateValue(livery).WheelTrim = value;
        }
        // Looks at the main texture only; Mask and WheelTrimTex may still be null.
        public bool isTexturesLoaded => livery.Texture != null;

        /// <summary>The team colours that replace the livery's own colours; null if they aren't replaced.</summary>
        public TeamColor? Colours
        {
            get => TexturesByLivery.GetOrCreateValue(livery).Colours;
            // Set only by CopyForVehicle. The copy is a new key here, so it starts without
            // textures and leaves the source's colours alone. It keeps the source's ID, so a
            // catalogue lookup by that ID finds the catalogue's livery, not the copy.
            private set => TexturesByLivery.GetOrCreateValue(livery).Colours = value;
        }

        /// <summary>Creates a livery with the same design for another car, in a team's colours.</summary>
        public LiveryPropertiesEntry CopyForVehicle(int vehicleID, TeamColor colours) =>
            new()
            {
                Name = livery.Name, ID = livery.ID, VehicleID = vehicleID, LiveryID = livery.LiveryID,
                VariationID = livery.VariationID, Colours = colours
            };
    }

    extension(VehicleData vehicle)
    {
        // Returns the stored list itself, so sorting or changing it affects every caller. It is
        // empty until BuildTable has run.
        public List<LiveryPropertiesEntry> allVehicleLiveries => Liveries.GetOrCreateValue(vehicle);

        public void BuildTable(List<LiveryPropertiesEntry> inLiveries)
        {
            // Clearing first keeps a repeated call from listing liveries twice. It also discards
            // any earlier sorting in favour of catalogue order.
            vehicle.allVehicleLiveries.Clear();
            vehicle.allVehicleLiveries.AddRange(inLiveries.Where(livery => livery.VehicleID == vehicle.id));
        }

        /// <summary>
        /// Sorts the car's default livery first, then those that the player owns, then the rest by price.
        /// </summary>
        public void SortLiveriesByOwnership()
        {
            var list = vehicle.allVehicleLiveries;
            // The ID keeps liveries of the same price in the same order, however often they are sorted.
            list.Sort((a, b) => (a.PaddockTokens, a.ID).CompareTo((b.PaddockTokens, b.ID)));
            // Moving an item from i to the front shifts only items already visited, so none is
            // skipped. It also reverses the owned ones: from A, B, C, D by rising price with B and
            // D owned, the result is D, B, A, C.
            for (var i = 0; i < list.Count; i++)
            {
                if (!InventoryManager.IsLiveryOwned(list[i].ID)) continue;
                var owned = list[i];
                list.RemoveAt(i);
                list.Insert(0, owned);
            }
            vehicle.PutDefaultLiveryFirst();
        }

        public void SortLiveriesByAlwaysShow()
        {
            // AlwaysShow is compared with a and b swapped, which sorts it in descending order,
            // while IDs ascend within equal values.
            vehicle.allVehicleLiveries.Sort((a, b) => (b.AlwaysShow, a.ID).CompareTo((a.AlwaysShow, b.ID)));
            vehicle.PutDefaultLiveryFirst();
        }

        private void PutDefaultLiveryFirst()
        {
            var list = vehicle.allVehicleLiveries;
            // FindIndex gives -1 if the default livery isn't in the list, and the order then stays
            // as it is. Otherwise the others keep their relative order.
            if (list.FindIndex(livery => livery.ID == vehicle.defaultLiveryID) is not (>= 0 and var defaultIndex))
                return;
            var first = list[defaultIndex];
            list.RemoveAt(defaultIndex);
            list.Insert(0, first);
        }
    }

    extension(VehicleOwnership ownership)
    {
        // IDs that the catalogue doesn't know are left out, so the count is 0 while the catalogue
        // isn't loaded.
        public int CountVehicleLiveries(int vehicleID) =>
            ownership.liveries.Count(id =>
                CarRenderManager.instance.GetLivery(id) is { } livery && livery.VehicleID == vehicleID);

        // True means that the reward was a livery, even if it was already owned and nothing was
        // added.
        public bool TryAddRewardResult_Liveries(GlobalPlayerResult inResult, object? inEventType = null)
        {
            const int livery = 200;
            if ((int)inResult.rewardType != livery) return false;
            if (!ownership.liveries.Contains((int)inResult.rewardValue))
                ownership.liveries.Add((int)inResult.rewardValue);
            return true;
        }
    }

    extension(LiverySelections selected)
    {
        // Gives -1 if nothing is selected for the vehicle.
        public int GetLiveryIDForVehicle(int vehicleID) =>
            selected.selections.Find(entry => entry.vehicleID == vehicleID)?.liveryID ?? -1;

        // Checks the selections of all vehicles, not just the one that the livery belongs to.
        public bool IsDefaultSelection(int liveryID) => selected.selections.Exists(entry => entry.liveryID == liveryID);

        public void SetLiverySelection(LiveryPropertiesEntry inLivery)
        {
            // Updates every entry for the vehicle, so that duplicates agree, and adds one only if
            // there was none.
            var existingEntries = selected.selections.FindAll(entry => entry.vehicleID == inLivery.VehicleID);
            foreach (var entry in existingEntries) entry.liveryID = inLivery.ID;
            if (existingEntries.Count == 0)
                selected.selections.Add(new() { vehicleID = inLivery.VehicleID, liveryID = inLivery.ID });
        }
    }
}
