using System.Numerics;
using System.Reflection;
using System.Text;
using Raylib_cs;

namespace Engine;

/// <summary>
/// A program for the graphics card. Each set of keywords is compiled into a variant of its
/// own, because an "if" in a shader costs time for both branches. The source has a part after
/// "#vertex" and one after "#fragment"; "#include common" adds light, haze and tone mapping.
/// </summary>
public sealed class Shader
{
    private static readonly Dictionary<string, Shader> Known = [];

    private static readonly string Common = Read("common")!;

    private readonly string _source;
    private readonly Dictionary<string, Program> _programs = [];

    public Shader(string name, string source)
    {
        Name = name;
        _source = source;
    }

    public string Name { get; }

    /// <summary>
    /// Finds a shader by the name of its file in <c>engine/gfx/shaders</c>.
    /// The values that it reads are listed at the top of that file.
    /// </summary>
    public static Shader Named(string name)
    {
        lock (Known)
        {
            if (Known.TryGetValue(name, out var shader)) return shader;
            return Known[name] = new Shader(name, Read(name)
                ?? throw new ArgumentException($"There is no shader {name}.", nameof(name)));
        }
    }

    internal static string? Read(string name)
    {
        using var stream = Assembly.GetExecutingAssembly().GetManifestResourceStream($"shaders/{name}.glsl");
        if (stream == null) return null;
        using var reader = new StreamReader(stream);
        return reader.ReadToEnd();
    }

    internal Program Variant(string keywords)
    {
        if (_programs.TryGetValue(keywords, out var program) && program.Owner == World.Current.Renderer) return program;
        // Ignore keywords that the source doesn't use, so that no variant is compiled twice.
        var known = string.Join(' ', keywords.Split(' ').Where(word => _source.Contains(word) || Common.Contains(word)));
        return _programs[keywords] = known == keywords ? Compile(keywords) : Variant(known);
    }

    /// <summary>Removes the compiled programs of a closed window. Otherwise they would keep its world in memory.</summary>
    internal static void Forget(ISceneRenderer owner)
    {
        lock (Known)
            foreach (var shader in Known.Values)
                foreach (var (keywords, program) in shader._programs)
                    if (program.Owner == owner) shader._programs.Remove(keywords);
    }

    private Program Compile(string keywords)
    {
        var head = new StringBuilder("#version 330\n#extension GL_ARB_gpu_shader5 : enable\n");
        foreach (var keyword in keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries)) head.Append($"#define {keyword}\n");
        var source = _source.Replace("#include common", Common);
        var vertexAt = source.IndexOf("#vertex", StringComparison.Ordinal);
        var fragmentAt = source.IndexOf("#fragment", StringComparison.Ordinal);
        var shared = source[..vertexAt];
        var vertex = $"{head}#define VERTEX\n{shared}{source[(vertexAt + 7)..fragmentAt]}";
        var fragment = $"{head}#define FRAGMENT\n{shared}{source[(fragmentAt + 9)..]}";
        var id = Load(vertex, fragment);
        if (id == Rlgl.GetShaderIdDefault() || id == 0)
        {
            Log.Warning($"The shader {Name} ({keywords}) doesn't compile, so everything that uses it is missing from the picture.");
            id = 0;
        }
        return new Program(id, World.Current.Renderer!);
    }

    private static unsafe uint Load(string vertex, string fragment)
    {
        fixed (byte* v = Encoding.UTF8.GetBytes(vertex + "\0"))
        fixed (byte* f = Encoding.UTF8.GetBytes(fragment + "\0"))
            return Rlgl.LoadShaderCode((sbyte*)v, (sbyte*)f);
    }
}

internal sealed unsafe class Program(uint id, ISceneRenderer owner)
{
    private readonly Dictionary<string, int> _locations = [];

    public readonly uint Id = id;
    public readonly ISceneRenderer Owner = owner;

    /// <summary>The number of the pass whose camera and light were last sent to this program.</summary>
    public long Pass;
    public Material? Material;
    public long MaterialVersion;

    /// <summary>The transform of the last single object that was drawn with this program.</summary>
    public (Vector4, Vector4, Vector4) Standing;

    public int Place(string name)
    {
        if (_locations.TryGetValue(name, out var place)) return place;
        fixed (byte* text = Encoding.UTF8.GetBytes(name + "\0")) place = Rlgl.GetLocationUniform(Id, (sbyte*)text);
        return _locations[name] = place;
    }

    public void Set(string name, float value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 0, 1);
    }

    public void Set(string name, Vector2 value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 1, 1);
    }

    public void Set(string name, Vector3 value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 2, 1);
    }

    public void Set(string name, Vector4 value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 3, 1);
    }

    public void Set(string name, ReadOnlySpan<Vector4> values)
    {
        if (Place(name) is not (>= 0 and var place)) return;
        fixed (Vector4* data = values) Rlgl.SetUniform(place, data, 3, values.Length);
    }

    public void Set(string name, int value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 4, 1);
    }

    /// <summary>Sets a matrix. It is transposed, as the library expects it.</summary>
    public void Set(string name, in Matrix4x4 value)
    {
        if (Place(name) is >= 0 and var place) Rlgl.SetUniformMatrix(place, Matrix4x4.Transpose(value));
    }
}
