/*
 * Turns request text into an object, then walks the object by reflection, because a value can be
 * read as null although its declared type forbids it. The walk goes down through dictionaries,
 * lists and members, carrying the declared nullability of each value along, and ends at the first
 * forbidden null with a RefusedException. The members to visit are looked up once for a type and
 * then shared by all calls.
 */
using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;
using System.Text.Json;
using VLTShared;

namespace Backend;

/// <summary>Reads requests from JSON, and refuses those in which a required value is missing, at any depth.</summary>
public static class RequestReader
{
    private static readonly ConcurrentDictionary<Type, Field[]> FieldsToCheckForNullByType = [];

    private sealed record Field(string Name, Func<object, object?> Get, NullabilityInfo Nullability);

    /// <exception cref="RefusedException">
    /// The text can't be read as this type, or a required value is missing.
    /// </exception>
    public static T Read<T>(string text) => (T)Read(text, typeof(T));

    public static object Read(string text, Type type)
    {
        object request;
        try
        {
            request = Json.Read(text, type);
        }
        catch (Exception error) when (error is JsonException or NotSupportedException)
        {
            throw new RefusedException("The request can't be read.");
        }
        CheckRequiredValues(request);
        return request;
    }

    /// <exception cref="RefusedException">A required value is missing.</exception>
    public static void CheckRequiredValues(object request) =>
        CheckRequiredValues(request, null, request.GetType().Name);

    /// <summary>
    /// The name is that of the nearest member, or of the request's type at the top, so a null
    /// inside a list is reported under the list's name.
    /// </summary>
    private static void CheckRequiredValues(object? value, NullabilityInfo? nullability, string name)
    {
        if (value == null)
        {
            // A null whose declaration says nothing about nullability is accepted, too.
            if (nullability?.ReadState == NullabilityState.NotNull)
                throw new RefusedException($"The request lacks {name}.");
            return;
        }
        var type = value.GetType();
        if (type.IsPrimitive || type.IsEnum || value is string) return;
        // This must come before the case for lists, because a dictionary is also enumerable, but
        // would yield key-value pairs.
        if (value is IDictionary map)
        {
            foreach (var entry in map.Values)
                CheckRequiredValues(entry, nullability?.GenericTypeArguments.LastOrDefault(), name);
            return;
        }
        if (value is IEnumerable list)
        {
            if (type.GetElementType()?.IsPrimitive == true) return;
            // Arrays have an ElementType, lists a generic argument. For a List<List<string>>, this
            // gives List<string> first, and string one level down, where null is refused.
            var element = nullability?.ElementType ?? nullability?.GenericTypeArguments.FirstOrDefault();
            // If the whole request is a list, its type doesn't say whether entries may be null, so null is refused.
            foreach (var entry in list)
                if (entry == null && element == null)
                    throw new RefusedException($"The request lacks {name}.");
                else
                    CheckRequiredValues(entry, element, name);
            return;
        }
        foreach (var field in FieldsToCheckForNullByType.GetOrAdd(type, FindFieldsToCheckForNull))
            CheckRequiredValues(field.Get(value), field.Nullability, field.Name);
    }

    /// <summary>
    /// Primitive members are left out because they can't be null, and indexers because they can't
    /// be read without an argument. An int? isn't primitive, so it's visited, but may be null.
    /// </summary>
    private static Field[] FindFieldsToCheckForNull(Type type)
    {
        var nullabilityContext = new NullabilityInfoContext();
        return
        [
            .. type.GetFields(BindingFlags.Public | BindingFlags.Instance).Where(field => !field.FieldType.IsPrimitive)
                .Select(field => new Field(field.Name, field.GetValue, nullabilityContext.Create(field))),
            .. type.GetProperties(BindingFlags.Public | BindingFlags.Instance)
                .Where(property => property is { CanRead: true, CanWrite: true } && !property.PropertyType.IsPrimitive
                    && property.GetIndexParameters().Length == 0)
                .Select(property => new Field(property.Name, property.GetValue, nullabilityContext.Create(property))),
        ];
    }
}
