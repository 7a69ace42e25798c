using System.Text;

namespace VLTShared;

/// <summary>
/// Serialises messages and data files. The format contains no field names: it begins with a list
/// of the values that are null, followed by all other values in order, little-endian.
/// </summary>
public static class Serializer
{
    [ThreadStatic] private static Serialization? _writer;
    [ThreadStatic] private static Deserialization? _reader;

    public static byte[] Serialize(object value) =>
        (_writer ??= new()).Parse(value, SerializerHeaderGenerator.GetHeader(value));

    public static byte[] Serialize(object value, SerializerType type) =>
        (_writer ??= new()).Parse(value, SerializerHeaderGenerator.GetHeader(type));

    /// <summary>
    /// Fills the target and returns it. If the whole message is a single value, array or list, a new one is returned.
    /// </summary>
    /// <exception cref="InvalidDataException">The data doesn't contain such an object.</exception>
    /// <exception cref="EndOfStreamException">The data is incomplete.</exception>
    public static T? Deserialize<T>(T target, byte[]? bytes) => bytes == null
        ? default
        : (T?)(_reader ??= new()).Read(target, bytes, SerializerHeaderGenerator.GetHeader(target));

    /// <summary>
    /// Fills the target with a message of this type and returns it. If
    /// the type is a single value, array or list, a new one is returned.
    /// </summary>
    /// <inheritdoc cref="Deserialize{T}(T, byte[])"/>
    public static T? Deserialize<T>(T? target, byte[]? bytes, SerializerType type) => bytes == null
        ? default
        : (T?)(_reader ??= new()).Read(target, bytes, SerializerHeaderGenerator.GetHeader(type));
}

internal sealed class Serialization : SerializerParser
{
    private readonly MemoryStream _body = new(512);
    private readonly BinaryWriter _writer;

    public Serialization() => _writer = new BinaryWriter(_body, Encoding.UTF8);

    protected override void Start() => _body.SetLength(0);

    protected override void WriteScalarValue(object value, SerializerInstruction instruction)
    {
        switch (instruction.type)
        {
            case SerializerInstructionType.ParseShort:
                _writer.Write((short)value);
                break;
            case SerializerInstructionType.ParseInt:
                _writer.Write((int)value);
                break;
            case SerializerInstructionType.ParseLong:
                _writer.Write((long)value);
                break;
            case SerializerInstructionType.ParseFloat:
                _writer.Write((float)value);
                break;
            case SerializerInstructionType.ParseDouble:
                _writer.Write((double)value);
                break;
            case SerializerInstructionType.ParseByte:
                _writer.Write((byte)value);
                break;
            case SerializerInstructionType.ParseBoolean:
                _writer.Write((bool)value);
                break;
            case SerializerInstructionType.ParseChar:
                _writer.Write((char)value);
                break;
            case SerializerInstructionType.ParseEnum:
                _writer.Write(Convert.ToInt16(value));
                break;
            case SerializerInstructionType.ParseString:
                var text = instruction.charset.GetBytes((string)value);
                _writer.Write(text.Length);
                _writer.Write(text);
                break;
        }
    }

    protected override int WriteElementCount(int count, SerializerInstruction instruction)
    {
        _writer.Write(count);
        return count;
    }

    protected override void WriteBytes(ReadOnlySpan<byte> bytes) => _writer.Write(bytes);

    protected override byte[] FinishMessage(List<short> nullValueIndices)
    {
        var bytes = new byte[4 + nullValueIndices.Count * 2 + _body.Length];
        using var output = new BinaryWriter(new MemoryStream(bytes));
        output.Write(nullValueIndices.Count);
        foreach (var position in nullValueIndices) output.Write(position);
        output.Write(_body.GetBuffer(), 0, (int)_body.Length);
        return bytes;
    }
}

internal sealed class Deserialization : SerializerReader
{
    private BinaryReader _reader = null!;
    private int _messageLength;

    /// <summary>
    /// The most elements that a list in this message can have: each takes at least one byte, or two if it is null.
    /// </summary>
    protected override int MaxElementCount => _messageLength;

    protected override void Start(byte[] bytes)
    {
        _messageLength = bytes.Length;
        _reader = new BinaryReader(new MemoryStream(bytes), Encoding.UTF8);
        var nullValueCount = _reader.ReadInt32();
        if (nullValueCount > _messageLength / 2)
            throw new InvalidDataException($"The message is too short for {nullValueCount} missing values.");
        for (var i = 0; i < nullValueCount; i++) NullValueIndices.Add(_reader.ReadInt16());
    }

    protected override object Read(SerializerInstruction instruction) => instruction.type switch
    {
        SerializerInstructionType.ParseShort => _reader.ReadInt16(),
        SerializerInstructionType.ParseInt => _reader.ReadInt32(),
        SerializerInstructionType.ParseLong => _reader.ReadInt64(),
        SerializerInstructionType.ParseFloat => _reader.ReadSingle(),
        SerializerInstructionType.ParseDouble => _reader.ReadDouble(),
        SerializerInstructionType.ParseByte => _reader.ReadByte(),
        SerializerInstructionType.ParseBoolean => _reader.ReadBoolean(),
        SerializerInstructionType.ParseChar => _reader.ReadChar(),
        SerializerInstructionType.ParseEnum => Enum.ToObject(instruction.targetClass!, _reader.ReadInt16()),
        SerializerInstructionType.ParseString => instruction.charset.GetString(ReadBytes(_reader.ReadInt32())),
        _ => throw new NotSupportedException($"{instruction} is no single value."),
    };

    protected override int ReadElementCount(SerializerInstruction instruction) => _reader.ReadInt32();

    protected override byte[] ReadBytes(int count)
    {
        if (count < 1) return [];
        if (count > _messageLength - _reader.BaseStream.Position)
        {
            throw new EndOfStreamException($"The message ends within {count} bytes.");
        }
        return _reader.ReadBytes(count);
    }
}
