using System.Collections;

namespace VLTShared;

/// <summary>
/// Serialises an object, which is called "to parse" here. All values are numbered, and a null
/// value is only stored by its number; <see cref="SerializerReader"/> numbers them in the same way.
/// </summary>
internal abstract class SerializerParser
{
    private readonly List<short> _missing = [];
    private short _visited;

    public byte[] Parse(object value, SerializerHeader header)
    {
        _missing.Clear();
        _visited = 0;
        Start();
        ParseObject(value, header);
        return Finish(_missing);
    }

    protected abstract void Start();

    /// <summary>Writes a single value: anything but an object, array or list.</summary>
    protected abstract void Write(object value, SerializerInstruction instruction);

    /// <summary>Writes the number of elements, unless it is fixed, and returns how many to write.</summary>
    protected abstract int WriteCount(int count, SerializerInstruction instruction);

    protected abstract void WriteBytes(ReadOnlySpan<byte> bytes);

    protected abstract byte[] Finish(List<short> missing);

    private void ParseObject(object value, SerializerHeader header)
    {
        foreach (var instruction in header.instructions)
        {
            ExecuteInstruction(instruction.field != null ? instruction.field.GetValue(value) : value, instruction);
        }
    }

    private void ExecuteInstruction(object? value, SerializerInstruction instruction)
    {
        _visited++;
        switch (value)
        {
            case null:
                _missing.Add(_visited);
                break;
            case IList list:
                ParseList(list, instruction);
                break;
            case var _ when instruction.type == SerializerInstructionType.ParseClass:
                if (instruction.TargetHeader.instructions.Length == 0)
                {
                    throw new NotSupportedException($"Nothing of {instruction} can travel.");
                }
                ParseObject(value, instruction.TargetHeader);
                break;
            default:
                Write(value, instruction);
                break;
        }
    }

    private void ParseList(IList list, SerializerInstruction instruction)
    {
        var count = WriteCount(list.Count, instruction);
        if (instruction.isByteBased)
        {
            if (count > 0) WriteBytes(list as byte[] ?? [.. (List<byte>)list]);
            return;
        }
        for (var i = 0; i < count; i++) ExecuteInstruction(list[i], instruction.subInstruction!);
    }
}

/// <summary>Reads objects written by <see cref="SerializerParser"/>. The data can come from anywhere, so it isn't trusted.</summary>
internal abstract class SerializerReader
{
    protected readonly List<short> Missing = [];
    private short _visited;
    private int _nextMissing;
    private SerializerInstruction? _current;

    public object? Read(object? target, byte[] bytes, SerializerHeader header)
    {
        Missing.Clear();
        _visited = 0;
        _nextMissing = 0;
        _current = null;
        try
        {
            Start(bytes);
            if (!header.hasFields && header.instructions.Length > 0) return ExecuteInstruction(header.instructions[0]);
            ReadObject(target!, header);
            return target;
        }
        catch (Exception error) when (error is InvalidDataException or EndOfStreamException or ArgumentException)
        {
            Debug.LogError($"{Fault}\n{_current}\n{header}");
            throw;
        }
    }

    protected virtual string Fault => "[SerializerReader] ExecuteFieldInstruction -> Error Details";

    /// <summary>Starts reading a message, and fills <see cref="Missing"/> with the numbers of its null values.</summary>
    protected abstract void Start(byte[] bytes);

    /// <summary>Reads a single value: anything but an object, array or list.</summary>
    protected abstract object Read(SerializerInstruction instruction);

    protected abstract int ReadCount(SerializerInstruction instruction);

    /// <summary>The largest number of elements that a list in this message can have.</summary>
    protected abstract int MaxCount { get; }

    protected abstract byte[] ReadBytes(int count);

    /// <summary>Whether existing objects of the target are filled instead of replaced.</summary>
    protected virtual bool RefillsObjects => false;

    private void ReadObject(object target, SerializerHeader header)
    {
        foreach (var instruction in header.instructions)
        {
            instruction.field!.SetValue(target, ExecuteInstruction(instruction, RefillsObjects ? instruction.field.GetValue(target) : null));
        }
    }

    /// <param name="held">An existing object or array to fill; null to create a new one.</param>
    private object? ExecuteInstruction(SerializerInstruction instruction, object? held = null)
    {
        _current = instruction;
        _visited++;
        if (_nextMissing < Missing.Count && Missing[_nextMissing] == _visited)
        {
            _nextMissing++;
            return null;
        }
        switch (instruction.type)
        {
            case SerializerInstructionType.ParseArray:
            case SerializerInstructionType.ParseList:
                return ReadList(instruction, held);
            case SerializerInstructionType.ParseClass:
                var value = held ?? Activator.CreateInstance(instruction.targetClass!)!;
                ReadObject(value, instruction.TargetHeader);
                return value;
            default:
                return Read(instruction);
        }
    }

    private IList ReadList(SerializerInstruction instruction, object? held)
    {
        var count = ReadCount(instruction);
        if (count < 0 || count > MaxCount)
        {
            throw new InvalidDataException($"The message is too short for {count} elements of {instruction}.");
        }

        var isList = instruction.type == SerializerInstructionType.ParseList;
        if (instruction.isByteBased)
        {
            var bytes = count > 0 ? ReadBytes(count) : [];
            return isList ? new List<byte>(bytes) : bytes;
        }

        var array = held is Array known && known.Length == count ? known : Array.CreateInstance(instruction.targetClass!, count);
        for (var i = 0; i < count; i++) array.SetValue(ExecuteInstruction(instruction.subInstruction!, RefillsObjects ? array.GetValue(i) : null), i);
        return isList
            ? (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(instruction.targetClass!), array)!
            : array;
    }
}
