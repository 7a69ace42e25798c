using System.Collections.Concurrent;
using System.Reflection;
using System.Text;

namespace VLTShared;

public enum SerializerInstructionType
{
    ParseShort,
    ParseInt,
    ParseLong,
    ParseFloat,
    ParseDouble,
    ParseByte,
    ParseBoolean,
    ParseChar,
    ParseString,
    ParseEnum,
    ParseArray,
    ParseList,
    ParseClass,
}

/// <summary>Marks a text field that is serialised in ISO-8859-1 instead of UTF-8.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SerializerCharsetISO_8859_1 : Attribute;

/// <summary>Describes how one value is serialised.</summary>
public sealed class SerializerInstruction
{
    public SerializerInstructionType type;
    /// <summary>The value's field; null for the elements of a list, and for a message that is a single value.</summary>
    public FieldInfo? field;
    public Encoding charset = Encoding.UTF8;
    /// <summary>The element type of an array or list, the class of an object, or the type of an enumeration.</summary>
    public Type? targetClass;
    public SerializerInstruction? subInstruction;
    public SerializerBitAttribute? attribute;

    /// <summary>Whether this is an array or list of bytes, which is written as one block.</summary>
    public bool isByteBased => subInstruction?.type == SerializerInstructionType.ParseByte;

    /// <summary>
    /// The fields of the object's class. Looked up on first use, so that a class can contain objects of its own type.
    /// </summary>
    internal SerializerHeader NestedObjectHeader =>
        _nestedObjectHeader ??= SerializerHeaderGenerator.GetHeader(targetClass!);

    private SerializerHeader? _nestedObjectHeader;

    public override string ToString() =>
        $"{type} {field?.DeclaringType?.Name}.{field?.Name ?? "-"} ({targetClass?.Name ?? field?.FieldType.Name ?? "-"})";
}

/// <summary>The fields of a class, in the order in which they are serialised.</summary>
public sealed class SerializerHeader
{
    public SerializerInstruction[] instructions = [];

    /// <summary>
    /// Whether this is a class with fields; false for a message that is a single value, array or list.
    /// </summary>
    public bool hasFields => instructions.Length > 0 && instructions[0].field != null;

    public override string ToString() => string.Join('\n', (object[])instructions);
}

/// <summary>
/// The type to serialise. For a list type without an element type, <paramref name="elementClass"/> names it.
/// </summary>
public sealed record SerializerType(Type? mainClass, Type? elementClass = null);

/// <summary>
/// Lists the fields of a class that are serialised: its public fields in order of declaration, then those
/// of its base class. Sender and receiver get the same list, so messages needn't describe their contents.
/// </summary>
public static class SerializerHeaderGenerator
{
    private static readonly ConcurrentDictionary<Type, SerializerHeader> Headers = [];

    public static SerializerHeader GetHeader(object? value) => GetHeader(value?.GetType()
        ?? throw new ArgumentException("[SerializerHeader] GetHeader -> Object is Invalid "));

    public static SerializerHeader GetHeader(SerializerType type)
    {
        if (type.mainClass == null)
            throw new ArgumentException("[SerializerHeader] GetHeader -> SerializerType is Invalid ");
        return GetHeader(type.mainClass.IsGenericTypeDefinition && type.elementClass != null
            ? type.mainClass.MakeGenericType(type.elementClass)
            : type.mainClass);
    }

    internal static SerializerHeader GetHeader(Type type) => Headers.GetOrAdd(type, GenerateHeader);

    private static SerializerHeader GenerateHeader(Type type)
    {
        var typeInstruction = CreateInstruction(type, null);
        return new SerializerHeader
        {
            instructions = typeInstruction.type == SerializerInstructionType.ParseClass
                ? [.. GetFields(type).Select(field => CreateInstruction(field.FieldType, field))]
                : [typeInstruction],
        };
    }

    private static IEnumerable<FieldInfo> GetFields(Type type)
    {
        for (var owner = type; owner != null && owner != typeof(object); owner = owner.BaseType)
        {
            var fields = owner.GetFields(BindingFlags.Public | BindingFlags.Instance | BindingFlags.DeclaredOnly);
            foreach (var field in fields.Where(field => !field.IsInitOnly).OrderBy(field => field.MetadataToken))
            {
                yield return field;
            }
        }
    }

    private static SerializerInstruction CreateInstruction(Type type, FieldInfo? field)
    {
        var instruction = new SerializerInstruction
        {
            type = GetInstructionType(type),
            field = field,
            targetClass = type,
            attribute = field?.GetCustomAttribute<SerializerBitAttribute>(),
        };
        if (field?.GetCustomAttribute<SerializerCharsetISO_8859_1>() != null) instruction.charset = Encoding.Latin1;

        if (instruction.type is SerializerInstructionType.ParseArray or SerializerInstructionType.ParseList)
        {
            var element = type.GetElementType() ?? type.GetGenericArguments()[0];
            instruction.targetClass = element;
            instruction.subInstruction = CreateInstruction(element, null);
        }
        return instruction;
    }

    private static SerializerInstructionType GetInstructionType(Type type)
    {
        if (type.IsEnum) return SerializerInstructionType.ParseEnum;
        if (type.IsArray) return SerializerInstructionType.ParseArray;
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
            return SerializerInstructionType.ParseList;
        return Type.GetTypeCode(type) switch
        {
            TypeCode.Int16 => SerializerInstructionType.ParseShort,
            TypeCode.Int32 => SerializerInstructionType.ParseInt,
            TypeCode.Int64 => SerializerInstructionType.ParseLong,
            TypeCode.Single => SerializerInstructionType.ParseFloat,
            TypeCode.Double => SerializerInstructionType.ParseDouble,
            TypeCode.Byte => SerializerInstructionType.ParseByte,
            TypeCode.Boolean => SerializerInstructionType.ParseBoolean,
            TypeCode.Char => SerializerInstructionType.ParseChar,
            TypeCode.String => SerializerInstructionType.ParseString,
            TypeCode.Object => SerializerInstructionType.ParseClass,
            _ => throw new NotSupportedException($"Values of type {type.Name} do not travel."),
        };
    }
}
