namespace VLTShared;

/// <summary>
/// Serialises small messages bit by bit. The order of values is that of
/// <see cref="Serializer"/>, and an attribute on each field sets the number of bits.
/// </summary>
public static class BitSerializer
{
    [ThreadStatic] private static BitSerialization? _writer;
    [ThreadStatic] private static BitDeserialization? _reader;

    public static byte[] Serialize(object value) =>
        (_writer ??= new()).Parse(value, SerializerHeaderGenerator.GetHeader(value));

    public static byte[] Serialize(object value, SerializerType type) =>
        (_writer ??= new()).Parse(value, SerializerHeaderGenerator.GetHeader(type));

    /// <summary>
    /// Fills the target with a message and returns it. If the whole
    /// message is a single value, array or list, a new one is returned.
    /// </summary>
    /// <inheritdoc cref="Serializer.Deserialize{T}(T, byte[])"/>
    public static T? Deserialize<T>(T target, byte[]? bytes) => bytes == null
        ? default
        : (T?)(_reader ??= new()).Read(target, bytes, SerializerHeaderGenerator.GetHeader(target));

    /// <summary>
    /// Fills the target with a message of this type and returns it. If
    /// the type is a single value, array or list, a new one is returned.
    /// </summary>
    /// <inheritdoc cref="Serializer.Deserialize{T}(T, byte[])"/>
    public static T? Deserialize<T>(T? target, byte[]? bytes, SerializerType type) => bytes == null
        ? default
        : (T?)(_reader ??= new()).Read(target, bytes, SerializerHeaderGenerator.GetHeader(type));

    internal static SerializerBitSize GetBitSize(SerializerInstruction instruction) =>
        instruction.attribute as SerializerBitSize
        ?? throw new NotSupportedException($"{instruction} does not say how many bits it takes.");
}

internal sealed class BitSerialization : SerializerParser
{
    private readonly BitWriter _body = new(), _wholeMessage = new();

    protected override void Start() => _body.Reset();

    protected override void WriteScalarValue(object value, SerializerInstruction instruction)
    {
        switch (instruction.type)
        {
            case SerializerInstructionType.ParseBoolean:
                _body.WriteBool((bool)value);
                return;
            case SerializerInstructionType.ParseChar:
                _body.WriteChar((char)value);
                return;
            case SerializerInstructionType.ParseByte:
                _body.WriteBytes([(byte)value]);
                return;
            case SerializerInstructionType.ParseString:
                _body.WriteBytes(instruction.charset.GetBytes((string)value));
                return;
        }

        var size = BitSerializer.GetBitSize(instruction);
        var bits = (int)size.GetBitCount();
        var fractionBitCount = (int)size.GetDecimalBitCount();
        var multiplier = (int)size.GetDecimalMultiplier();
        switch (value)
        {
            case float number:
                _body.WriteFloat(bits, fractionBitCount, multiplier, number, size.IsSigned());
                break;
            case double number:
                _body.WriteDouble(bits, fractionBitCount, multiplier, number, size.IsSigned());
                break;
            case Enum:
                _body.WriteLong(bits, Convert.ToInt16(value), size.IsSigned());
                break;
            default:
                _body.WriteLong(bits, Convert.ToInt64(value), size.IsSigned());
                break;
        }
    }

    protected override int WriteElementCount(int count, SerializerInstruction instruction)
    {
        if (instruction.attribute is SerializerBitArraySize size) return size.GetArraySize();
        _body.WriteShort(checked((short)count));
        return count;
    }

    protected override void WriteBytes(ReadOnlySpan<byte> bytes) => _body.WriteBytes(bytes);

    protected override byte[] FinishMessage(List<short> nullValueIndices)
    {
        _wholeMessage.Reset();
        _wholeMessage.WriteBits((ulong)nullValueIndices.Count, 32);
        foreach (var position in nullValueIndices) _wholeMessage.WriteShort(position);
        _wholeMessage.Append(_body);
        return _wholeMessage.ToArray();
    }
}

internal sealed class BitDeserialization : SerializerReader
{
    private readonly BitReader _reader = new();

    protected override string ErrorText =>
        "[BitSerializerReader] ExecuteFieldInstruction -> Error Details -> Instruction Index";

    /// <summary>Reuses existing objects, because these messages arrive several times a second.</summary>
    protected override bool ShouldReuseObjects => true;

    /// <summary>The most elements that a list in this message can have, because each takes at least one bit.</summary>
    protected override int MaxElementCount => _reader.BitCount;

    protected override void Start(byte[] bytes)
    {
        _reader.Setup(bytes);
        var nullValueCount = _reader.ReadBits(32);
        if (nullValueCount > (ulong)_reader.BitCount)
            throw new InvalidDataException($"The message is too short for {nullValueCount} missing values.");
        for (var i = 0ul; i < nullValueCount; i++) NullValueIndices.Add(_reader.ReadShort());
    }

    protected override object Read(SerializerInstruction instruction)
    {
        switch (instruction.type)
        {
            case SerializerInstructionType.ParseBoolean:
                return _reader.ReadBool();
            case SerializerInstructionType.ParseChar:
                return _reader.ReadChar();
            case SerializerInstructionType.ParseByte:
                return _reader.ReadBytes()[0];
            case SerializerInstructionType.ParseString:
                return instruction.charset.GetString(_reader.ReadBytes());
        }

        var size = BitSerializer.GetBitSize(instruction);
        var bits = (int)size.GetBitCount();
        var fractionBitCount = (int)size.GetDecimalBitCount();
        var multiplier = (int)size.GetDecimalMultiplier();
        return instruction.type switch
        {
            SerializerInstructionType.ParseFloat => _reader.ReadFloat(bits, fractionBitCount, multiplier,
                size.IsSigned()),
            SerializerInstructionType.ParseDouble => _reader.ReadDouble(bits, fractionBitCount, multiplier,
                size.IsSigned()),
            SerializerInstructionType.ParseShort => _reader.ReadShort(bits, size.IsSigned()),
            SerializerInstructionType.ParseInt => _reader.ReadInt(bits, size.IsSigned()),
            SerializerInstructionType.ParseEnum =>
                Enum.ToObject(instruction.targetClass!, _reader.ReadShort(bits, size.IsSigned())),
            _ => _reader.ReadLong(bits, size.IsSigned()),
        };
    }

    protected override int ReadElementCount(SerializerInstruction instruction) =>
        instruction.attribute is SerializerBitArraySize size ? size.GetArraySize() : _reader.ReadShort();

    /// <summary>The length is part of the data, so <paramref name="count"/> isn't needed.</summary>
    protected override byte[] ReadBytes(int count) => _reader.ReadBytes();
}
