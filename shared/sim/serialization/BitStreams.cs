namespace VLTShared;

/// <summary>
/// Packs values into bytes, bit by bit, and fills each byte from its highest bit to
/// its lowest. A whole number is written from its lowest bit to its highest. Text and
/// lists of bytes are written byte by byte, each from its highest bit to its lowest.
/// </summary>
public sealed class BitWriter
{
    private byte[] _bytes = new byte[(int)BitSize.TCP_Packet];

    public int BitCount { get; private set; }

    public void Reset()
    {
        Array.Clear(_bytes, 0, (BitCount + 7) / 8);
        BitCount = 0;
    }

    public byte[] ToArray() => _bytes[..((BitCount + 7) / 8)];

    public void WriteBits(ulong value, int count)
    {
        if ((BitCount + count + 7) / 8 > _bytes.Length) Array.Resize(ref _bytes, _bytes.Length * 2);
        for (; count > 0; count--, value >>= 1) WriteBool((value & 1) != 0);
    }

    public void WriteBool(bool value)
    {
        if (BitCount == _bytes.Length * 8) Array.Resize(ref _bytes, _bytes.Length * 2);
        if (value) _bytes[BitCount >> 3] |= (byte)(0x80 >> (BitCount & 7));
        BitCount++;
    }

    public void WriteLong(int bits, long value, bool signed)
    {
        if (signed) WriteBool(value > 0);
        WriteBits((ulong)(value < 0 ? -value : value), bits);
    }

    public void WriteInt(int bits, int value, bool signed) => WriteLong(bits, value, signed);
    public void WriteShort(int bits, short value, bool signed) => WriteLong(bits, value, signed);

    /// <summary>
    /// Writes a whole number in 17 bits: a sign and 16 bits. Used for counts and for the indices of null values.
    /// </summary>
    public void WriteShort(short value) => WriteLong(16, value, true);

    public void WriteInt(int value) => WriteLong(32, value, true);
    public void WriteLong(long value) => WriteLong(64, value, true);

    /// <summary>
    /// Writes a number with full precision. The overload with a multiplier only keeps a few decimals.
    /// </summary>
    public void WriteFloat(float value)
    {
        WriteBool(value > 0);
        foreach (var part in BitConverter.GetBytes(MathF.Abs(value))) WriteByte(part);
    }

    /// <summary>
    /// Writes a number with full precision. The overload with a multiplier only keeps a few decimals.
    /// </summary>
    public void WriteDouble(double value)
    {
        WriteBool(value > 0);
        foreach (var part in BitConverter.GetBytes(Math.Abs(value))) WriteByte(part);
    }

    public void WriteFloat(int bits, int fractionBitCount, int multiplier, float value, bool signed)
    {
        if (signed) WriteBool(value > 0);
        var size = MathF.Abs(value);
        var whole = MathF.Truncate(size);
        WriteBits((ulong)whole, bits);
        WriteBits((ulong)((size - whole) * multiplier), fractionBitCount);
    }

    public void WriteDouble(int bits, int fractionBitCount, int multiplier, double value, bool signed)
    {
        if (signed) WriteBool(value > 0);
        var size = Math.Abs(value);
        var whole = Math.Truncate(size);
        WriteBits((ulong)whole, bits);
        WriteBits((ulong)((size - whole) * multiplier), fractionBitCount);
    }

    public void WriteChar(char value)
    {
        WriteByte((byte)value);
        WriteByte((byte)(value >> 8));
    }

    public void WriteBytes(ReadOnlySpan<byte> bytes)
    {
        if (bytes.Length > ushort.MaxValue)
            throw new ArgumentException($"{bytes.Length} bytes are too many for one message.");
        WriteBits((ulong)bytes.Length, 16);
        foreach (var value in bytes) WriteByte(value);
    }

    /// <summary>Appends the bits of another stream.</summary>
    public void Append(BitWriter other)
    {
        for (var i = 0; i < other.BitCount; i++) WriteBool((other._bytes[i >> 3] & (0x80 >> (i & 7))) != 0);
    }

    private void WriteByte(byte value)
    {
        for (var mask = 0x80; mask > 0; mask >>= 1) WriteBool((value & mask) != 0);
    }
}

/// <summary>Reads values that were written bit by bit with <see cref="BitWriter"/>.</summary>
public sealed class BitReader
{
    private byte[] _bytes = [];
    private int _bitPosition;

    public int BitCount => _bytes.Length * 8;

    public void Setup(byte[] bytes)
    {
        _bytes = bytes;
        _bitPosition = 0;
    }

    public ulong ReadBits(int count)
    {
        var value = 0ul;
        for (var i = 0; i < count; i++)
        {
            if (ReadBool()) value |= 1ul << i;
        }
        return value;
    }

    public bool ReadBool()
    {
        if (_bitPosition >= BitCount) throw new EndOfStreamException("The message ends too early.");
        var value = (_bytes[_bitPosition >> 3] & (0x80 >> (_bitPosition & 7))) != 0;
        _bitPosition++;
        return value;
    }

    public long ReadLong(int bits, bool signed)
    {
        var negative = signed && !ReadBool();
        var value = (long)ReadBits(bits);
        return negative ? -value : value;
    }

    public int ReadInt(int bits, bool signed) => (int)ReadLong(bits, signed);
    public short ReadShort(int bits, bool signed) => (short)ReadLong(bits, signed);
    public short ReadShort() => (short)ReadLong(16, true);
    public int ReadInt() => (int)ReadLong(32, true);
    public long ReadLong() => ReadLong(64, true);

    public float ReadFloat()
    {
        var positive = ReadBool();
        var size = BitConverter.ToSingle(ReadBytes(4));
        return positive ? size : -size;
    }

    public double ReadDouble()
    {
        var positive = ReadBool();
        var size = BitConverter.ToDouble(ReadBytes(8));
        return positive ? size : -size;
    }

    public float ReadFloat(int bits, int fractionBitCount, int multiplier, bool signed)
    {
        var negative = signed && !ReadBool();
        float value = ReadBits(bits);
        if (fractionBitCount > 0) value += ReadBits(fractionBitCount) / (float)multiplier;
        return negative ? -value : value;
    }

    public double ReadDouble(int bits, int fractionBitCount, int multiplier, bool signed)
    {
        var negative = signed && !ReadBool();
        double value = ReadBits(bits);
        if (fractionBitCount > 0) value += ReadBits(fractionBitCount) / (double)multiplier;
        return negative ? -value : value;
    }

    public char ReadChar()
    {
        var low = ReadByte();
        return (char)(low | ReadByte() << 8);
    }

    public byte[] ReadBytes()
    {
        var count = (int)ReadBits(16);
        if (count > (BitCount - _bitPosition) / 8)
            throw new EndOfStreamException($"The message ends within {count} bytes.");
        return ReadBytes(count);
    }

    private byte[] ReadBytes(int count)
    {
        var bytes = new byte[count];
        for (var i = 0; i < count; i++) bytes[i] = ReadByte();
        return bytes;
    }

    /// <summary>Skips the remaining bits of the current byte.</summary>
    public void SkipToEndOfByte() => _bitPosition = (_bitPosition + 7) / 8 * 8;

    private byte ReadByte()
    {
        var value = 0;
        for (var i = 0; i < 8; i++) value = value << 1 | (ReadBool() ? 1 : 0);
        return (byte)value;
    }
}

/// <summary>Helpers for the bit-by-bit serialisation.</summary>
public static class BitUtility
{
    public static BPMultiplier GetMultiplier(BPDecimalPlaces places) => places switch
    {
        BPDecimalPlaces.DP1 => BPMultiplier.M1,
        BPDecimalPlaces.DP2 => BPMultiplier.M2,
        BPDecimalPlaces.DP3 => BPMultiplier.M3,
        BPDecimalPlaces.DP4 => BPMultiplier.M4,
        _ => BPMultiplier.M0,
    };

    /// <summary>The number of bits in which the decimal places of a number are stored.</summary>
    public static BPBitCount GetDecimalBitCount(BPMultiplier multiplier) => multiplier switch
    {
        BPMultiplier.M1 => BPBitCount.BC15,
        BPMultiplier.M2 => BPBitCount.BC127,
        BPMultiplier.M3 => BPBitCount.BC1023,
        BPMultiplier.M4 => BPBitCount.BC16383,
        _ => BPBitCount.BC0,
    };

    /// <summary>The bits of a message as text, for logs. Despite its name, the result is binary.</summary>
    public static string ByteArrayToHex(byte[] bytes) => string.Concat(bytes.Select(ByteToHex));

    public static string ByteToHex(byte value) => value.ToString("b8");
}
