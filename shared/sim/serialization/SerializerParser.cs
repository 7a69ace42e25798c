using System.Collections;

namespace VLTShared;

/// <summary>
/// Serialises an object, which is called "to parse" here. All values are numbered from 1
/// in the order of writing. Null values aren't written. The message only lists their
/// numbers, so that <see cref="SerializerReader"/> knows which values are missing.
/// </summary>
internal abstract class SerializerParser
{
    private readonly List<short> _nullValueIndices = [];
    private short _valueIndexInMessage;

    public byte[] Parse(object value, SerializerHeader header)
    {
        _nullValueIndices.Clear();
        _valueIndexInMessage = 0;
        Start();
        ParseObject(value, header);
        return FinishMessage(_nullValueIndices);
    }

    protected abstract void Start();

    /// <summary>Writes a single value: anything but an object, array or list.</summary>
    protected abstract void WriteScalarValue(object value, SerializerInstruction instruction);

    /// <summary>Writes the number of elements, unless it is fixed, and returns how many to write.</summary>
    protected abstract int WriteElementCount(int count, SerializerInstruction instruction);

    protected abstract void WriteBytes(ReadOnlySpan<byte> bytes);

    protected abstract byte[] FinishMessage(List<short> nullValueIndices);

    private void ParseObject(object value, SerializerHeader header)
    {
        foreach (var instruction in header.instructions)
        {
            ExecuteInstruction(instruction.field != null ? instruction.field.GetValue(value) : value, instruction);
        }
    }

    private void ExecuteInstruction(object? value, SerializerInstruction instruction)
    {
        _valueIndexInMessage++;
        switch (value)
        {
            case null:
                _nullValueIndices.Add(_valueIndexInMessage);
                break;
            case IList list:
                ParseList(list, instruction);
                break;
            case var _ when instruction.type == SerializerInstructionType.ParseClass:
                if (instruction.NestedObjectHeader.instructions.Length == 0)
                {
                    throw new NotSupportedException($"Nothing of {instruction} can travel.");
                }
                ParseObject(value, instruction.NestedObjectHeader);
                break;
            default:
                WriteScalarValue(value, instruction);
                break;
        }
    }

    private void ParseList(IList list, SerializerInstruction instruction)
    {
        var count = WriteElementCount(list.Count, instruction);
        if (instruction.isByteBased)
        {
            if (count > 0) WriteBytes(list as byte[] ?? [.. (List<byte>)list]);
            return;
        }
        for (var i = 0; i < count; i++) ExecuteInstruction(list[i], instruction.subInstruction!);
    }
}

/// <summary>
/// Reads objects written by <see cref="SerializerParser"/>. The data can come from anywhere, so it isn't trusted.
/// </summary>
internal abstract class SerializerReader
{
    protected readonly List<short> NullValueIndices = [];
    private short _valueIndexInMessage;
    private int _nullValuesRead;
    private SerializerInstruction? _currentInstruction;

    public object? Read(object? target, byte[] bytes, SerializerHeader header)
    {
        NullValueIndices.Clear();
        _valueIndexInMessage = 0;
        _nullValuesRead = 0;
        _currentInstruction = null;
        try
        {
            Start(bytes);
            if (!header.hasFields && header.instructions.Length > 0) return ExecuteInstruction(header.instructions[0]);
            ReadObject(target!, header);
            return target;
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException or ArgumentException)
        {
            Debug.LogError($"{ErrorText}\n{_currentInstruction}\n{header}");
            throw;
        }
    }

    protected virtual string ErrorText => "[SerializerReader] ExecuteFieldInstruction -> Error Details";

    /// <summary>
    /// Starts reading a message, and fills <see cref="NullValueIndices"/> with the indices of its null values.
    /// </summary>
    protected abstract void Start(byte[] bytes);

    /// <summary>Reads a single value: anything but an object, array or list.</summary>
    protected abstract object Read(SerializerInstruction instruction);

    protected abstract int ReadElementCount(SerializerInstruction instruction);

    /// <summary>The largest number of elements that a list in this message can have.</summary>
    protected abstract int MaxElementCount { get; }

    protected abstract byte[] ReadBytes(int count);

    /// <summary>Whether to fill the objects that the target already contains, instead of creating new ones.</summary>
    protected virtual bool ShouldReuseObjects => false;

    private void ReadObject(object target, SerializerHeader header)
    {
        foreach (var instruction in header.instructions)
        {
            instruction.field!.SetValue(target,
                ExecuteInstruction(instruction, ShouldReuseObjects ? instruction.field.GetValue(target) : null));
        }
    }

    /// <param name="existingValue">An existing object or array to fill; null to create a new one.</param>
    private object? ExecuteInstruction(SerializerInstruction instruction, object? existingValue = null)
    {
        _currentInstruction = instruction;
        _valueIndexInMessage++;
        if (_nullValuesRead < NullValueIndices.Count && NullValueIndices[_nullValuesRead] == _valueIndexInMessage)
        {
            _nullValuesRead++;
            return null;
        }
        switch (instruction.type)
        {
            case SerializerInstructionType.ParseArray:
            case SerializerInstructionType.ParseList:
                return ReadList(instruction, existingValue);
            case SerializerInstructionType.ParseClass:
                var value = existingValue ?? Activator.CreateInstance(instruction.targetClass!)!;
                ReadObject(value, instruction.NestedObjectHeader);
                return value;
            default:
                return Read(instruction);
        }
    }

    private IList ReadList(SerializerInstruction instruction, object? existingValue)
    {
        var count = ReadElementCount(instruction);
        if (count < 0 || count > MaxElementCount)
        {
            throw new InvalidDataException($"The message is too short for {count} elements of {instruction}.");
        }

        var isList = instruction.type == SerializerInstructionType.ParseList;
        if (instruction.isByteBased)
        {
            var bytes = count > 0 ? ReadBytes(count) : [];
            return isList ? new List<byte>(bytes) : bytes;
        }

        var array = existingValue is Array existingArray && existingArray.Length == count
            ? existingArray
            : Array.CreateInstance(instruction.targetClass!, count);
        for (var i = 0; i < count; i++)
            array.SetValue(
                ExecuteInstruction(instruction.subInstruction!, ShouldReuseObjects ? array.GetValue(i) : null), i);
        return isList
            ? (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(instruction.targetClass!), array)!
            : array;
    }
}
