using System.Numerics;
using SkiaSharp;

namespace Engine;

public enum Blending { None, Alpha }

/// <summary>Named values for a shader. Values that the shader doesn't use have no effect.</summary>
public class ShaderParameters
{
    private protected readonly Dictionary<string, object> Values = new(StringComparer.Ordinal);

    internal long Version { get; private protected set; }

    public void Set(string name, float value) => SetValue(name, value);
    public void Set(string name, Vector2 value) => SetValue(name, value);
    public void Set(string name, Vector3 value) => SetValue(name, value);
    public void Set(string name, Vector4 value) => SetValue(name, value);
    public void Set(string name, SKColor value) => SetValue(name, GpuColorConverter.Linear(value));
    public void Set(string name, Matrix4x4 value) => SetValue(name, value);
    public void Set(string name, Texture value) => SetValue(name, value);

    public float GetFloat(string name, float fallback = 0) =>
        Values.GetValueOrDefault(name) is float value ? value : fallback;

    public Vector4 GetVector(string name) => Values.GetValueOrDefault(name) is Vector4 value ? value : default;
    public Texture? GetTexture(string name) => Values.GetValueOrDefault(name) as Texture;

    public void Clear(string name)
    {
        if (Values.Remove(name)) Version++;
    }

    private void SetValue<T>(string name, T value) where T : notnull
    {
        if (Values.TryGetValue(name, out var previousValue) && previousValue is T same
            && EqualityComparer<T>.Default.Equals(same, value))
            return;
        Values[name] = value;
        Version++;
    }

    internal void Apply(ShaderProgram program, ref int textureUnit)
    {
        foreach (var (name, value) in Values)
        {
            switch (value)
            {
                case float number:
                    program.Set(name, number);
                    break;
                case Vector2 vector:
                    program.Set(name, vector);
                    break;
                case Vector3 vector:
                    program.Set(name, vector);
                    break;
                case Vector4 vector:
                    program.Set(name, vector);
                    break;
                case Matrix4x4 matrix:
                    program.Set(name, matrix);
                    break;
                case Texture texture:
                    if (program.GetUniformLocation(name) < 0) break;
                    SceneRenderer.BindTexture(textureUnit, texture.Id);
                    program.Set(name, textureUnit++);
                    break;
            }
        }
    }
}

/// <summary>How a surface looks: a shader, its values and its keywords.</summary>
public sealed class Material(Shader shader) : ShaderParameters
{
    private static int _materialCount;

    private readonly SortedSet<string> _keywords = new(StringComparer.Ordinal);

    /// <summary>
    /// The material's number, used in sorting, so that objects with the same material are drawn one after another.
    /// </summary>
    internal uint Number { get; } = (uint)Interlocked.Increment(ref _materialCount) & 0xFFFF;

    public Material(string shader) : this(Shader.FindByName(shader)) { }

    public Shader Shader { get; set; } = shader;
    public string Name { get; set; } = shader.Name;
    public Blending Blending { get; set; }

    /// <summary>
    /// Whether transparent objects with this material hide what is
    /// behind them. By default they don't. Opaque objects always do.
    /// </summary>
    public bool? WritesDepth { get; set; }

    /// <summary>Whether the back of each triangle is drawn, too.</summary>
    public bool IsTwoSided { get; set; }

    /// <summary>Whether this is a mark on a surface, which is drawn slightly in front of it.</summary>
    public bool IsDecal { get; set; }

    /// <summary>
    /// The drawing order: materials with lower numbers are drawn first. Use low numbers
    /// for objects that cover much of what is behind them, and high numbers for the
    /// ground, because pixels behind something that is already drawn needn't be computed.
    /// </summary>
    public int Order { get; set; }

    /// <summary>
    /// Whether all objects with this material and the same mesh are drawn
    /// in one call. That is faster for many small objects that move.
    /// </summary>
    public bool UsesInstancing { get; set; }

    internal bool HasHoles => _keywords.Contains("CUTOUT");

    public void SetKeyword(string name, bool on)
    {
        if (on ? !_keywords.Add(name) : !_keywords.Remove(name)) return;
        Keywords = string.Join(' ', _keywords);
    }

    internal string Keywords { get; private set; } = "";

    private readonly Dictionary<(string, string, bool, bool), ShaderProgram> _programsByKeywords = [];

    /// <summary>
    /// Finds the shader program for this material. Each rendering pass adds its own keywords to the material's.
    /// </summary>
    internal ShaderProgram FindProgram(string renderPassKeywords, bool isInstanced, bool depth)
    {
        var key = (renderPassKeywords, Keywords, isInstanced, depth);
        if (_programsByKeywords.TryGetValue(key, out var program) && program.Owner == World.Current.Renderer)
            return program;
        var allKeywords =
            new SortedSet<string>($"{renderPassKeywords} {Keywords}".Split(' ', StringSplitOptions.RemoveEmptyEntries),
                StringComparer.Ordinal);
        if (isInstanced) allKeywords.Add("INSTANCED");
        if (depth) allKeywords.IntersectWith(["CUTOUT", "INSTANCED"]);
        return _programsByKeywords[key] =
            (depth ? Shader.FindByName("Depth") : Shader).GetProgram(string.Join(' ', allKeywords));
    }

    /// <summary>Shader values for all materials that don't set their own.</summary>
    public static ShaderParameters GlobalValues => World.Current.GlobalShaderParameters;

    /// <summary>Switches a shader keyword on or off for all materials.</summary>
    public static void SetGlobalKeyword(string name, bool on)
    {
        if (on)
            World.Current.GlobalShaderKeywords.Add(name);
        else
            World.Current.GlobalShaderKeywords.Remove(name);
    }

    public Material Copy()
    {
        var copy = new Material(Shader)
        {
            Name = Name, Blending = Blending, WritesDepth = WritesDepth, IsTwoSided = IsTwoSided, IsDecal = IsDecal,
            Order = Order, UsesInstancing = UsesInstancing, Keywords = Keywords,
        };
        foreach (var (name, value) in Values) copy.Values[name] = value;
        copy._keywords.UnionWith(_keywords);
        return copy;
    }
}
