namespace VLTShared;

/// <summary>
/// The number of bits in which a number is stored. Each member's name contains the largest value that fits.
/// </summary>
public enum BPBitCount
{
    BC0 = 0,
    BC1 = 1,
    BC3 = 2,
    BC7 = 3,
    BC15 = 4,
    BC31 = 5,
    BC63 = 6,
    BC127 = 7,
    BC255 = 8,
    BC511 = 9,
    BC1023 = 10,
    BC2047 = 11,
    BC4095 = 12,
    BC8191 = 13,
    BC16383 = 14,
    BC32767 = 15,
    BC65536 = 16,
    BC4294967296 = 32,
}

public enum BPMode
{
    Signed,
    Unsigned,
}

public enum BPDecimalPlaces
{
    DP0,
    DP1,
    DP2,
    DP3,
    DP4,
}

public enum BPMultiplier
{
    M0 = 0,
    M1 = 10,
    M2 = 100,
    M3 = 1000,
    M4 = 10000,
}

public enum BitSize
{
    UDP_Packet = 508,
    TCP_Packet = 1024,
}

/// <summary>
/// Marks a field of a message that is serialised bit by bit. The
/// index is only a label: fields are written in order of declaration.
/// </summary>
[AttributeUsage(AttributeTargets.Field)]
public class SerializerBitAttribute(int index) : Attribute
{
    public readonly int index = index;
}

/// <summary>Sets the number of bits of a number or enumeration.</summary>
[AttributeUsage(AttributeTargets.Field)]
public class SerializerBitSize(
    int index,
    BPBitCount bitCount,
    BPDecimalPlaces decimalPlaces,
    BPMode mode = BPMode.Unsigned)
    : SerializerBitAttribute(index)
{
    public SerializerBitSize(int index, BPBitCount bitCount, BPMode mode = BPMode.Unsigned)
        : this(index, bitCount, BPDecimalPlaces.DP0, mode)
    {
    }

    public bool IsSigned() => mode == BPMode.Signed;

    public BPBitCount GetBitCount() => bitCount;

    public BPDecimalPlaces GetDecimalPlaces() => decimalPlaces;

    public BPMultiplier GetDecimalMultiplier() => BitUtility.GetMultiplier(decimalPlaces);

    public BPBitCount GetDecimalBitCount() => BitUtility.GetDecimalBitCount(GetDecimalMultiplier());
}

/// <summary>Marks an array or list with a fixed number of elements.</summary>
[AttributeUsage(AttributeTargets.Field)]
public class SerializerBitArraySize(int index, int arraySize) : SerializerBitAttribute(index)
{
    public int GetArraySize() => arraySize;
}

/// <summary>Marks an array or list without a fixed size. The number of its elements is written before them.</summary>
[AttributeUsage(AttributeTargets.Field)]
public class SerializerBitArrayNoSize(int index) : SerializerBitAttribute(index);

[AttributeUsage(AttributeTargets.Field)]
public class SerializerBitClass(int index) : SerializerBitAttribute(index);
