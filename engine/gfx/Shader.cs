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
    private static readonly Dictionary<string, Shader> ShadersByName = [];

    private static readonly string Common = Read("common")!;

    private readonly string _source;
    private readonly Dictionary<string, ShaderProgram> _programsByKeywords = [];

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
    public static Shader FindByName(string name)
    {
        lock (ShadersByName)
        {
            if (ShadersByName.TryGetValue(name, out var shader)) return shader;
            return ShadersByName[name] = new Shader(name, Read(name)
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

    internal ShaderProgram GetProgram(string keywords)
    {
        if (_programsByKeywords.TryGetValue(keywords, out var program) && program.Owner == World.Current.Renderer)
            return program;
        // Ignore keywords that the source doesn't use, so that no variant is compiled twice.
        var usedKeywords = string.Join(' ',
            keywords.Split(' ').Where(word => _source.Contains(word) || Common.Contains(word)));
        return _programsByKeywords[keywords] = usedKeywords == keywords ? Compile(keywords) : GetProgram(usedKeywords);
    }

    /// <summary>
    /// Removes the compiled programs of a closed window. Otherwise they would keep its world in memory.
    /// </summary>
    internal static void RemovePrograms(ISceneRenderer owner)
    {
        lock (ShadersByName)
            foreach (var shader in ShadersByName.Values)
            foreach (var (keywords, program) in shader._programsByKeywords)
                if (program.Owner == owner)
                    shader._programsByKeywords.Remove(keywords);
    }

    private ShaderProgram Compile(string keywords)
    {
        var head = new StringBuilder("#version 330\n#extension GL_ARB_gpu_shader5 : enable\n");
        foreach (var keyword in keywords.Split(' ', StringSplitOptions.RemoveEmptyEntries))
            head.Append($"#define {keyword}\n");
        var source = _source.Replace("#include common", Common);
        var vertexStart = source.IndexOf("#vertex", StringComparison.Ordinal);
        var fragmentStart = source.IndexOf("#fragment", StringComparison.Ordinal);
        var shared = source[..vertexStart];
        var vertexSource = $"{head}#define VERTEX\n{shared}{source[(vertexStart + 7)..fragmentStart]}";
        var fragmentSource = $"{head}#define FRAGMENT\n{shared}{source[(fragmentStart + 9)..]}";
        var id = Load(vertexSource, fragmentSource);
        if (id == Rlgl.GetShaderIdDefault() || id == 0)
        {
            Log.Warning(
                $"The shader {Name} ({keywords}) doesn't compile, so everything that uses it is missing from the picture.");
            id = 0;
        }
        return new ShaderProgram(id, World.Current.Renderer!);
    }

    private static unsafe uint Load(string vertexSource, string fragmentSource)
    {
        fixed (byte* v = Encoding.UTF8.GetBytes(vertexSource + "\0"))
        fixed (byte* f = Encoding.UTF8.GetBytes(fragmentSource + "\0"))
            return Rlgl.LoadShaderCode((sbyte*)v, (sbyte*)f);
    }
}

internal sealed unsafe class ShaderProgram(uint id, ISceneRenderer owner)
{
    private readonly Dictionary<string, int> _uniformLocations = [];

    public readonly uint Id = id;
    public readonly ISceneRenderer Owner = owner;

    /// <summary>
    /// The rendering pass for which this program last received camera and light. They are sent only once per pass.
    /// </summary>
    public long Pass;
    public Material? LastAppliedMaterial;
    public long LastAppliedMaterialVersion;

    /// <summary>
    /// The transform that was last sent to this program. It isn't sent again if the next object has the same one.
    /// </summary>
    public (Vector4, Vector4, Vector4) LastTransform;

    public int GetUniformLocation(string name)
    {
        if (_uniformLocations.TryGetValue(name, out var place)) return place;
        fixed (byte* text = Encoding.UTF8.GetBytes(name + "\0")) place = Rlgl.GetLocationUniform(Id, (sbyte*)text);
        return _uniformLocations[name] = place;
    }

    public void Set(string name, float value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 0, 1);
    }

    public void Set(string name, Vector2 value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 1, 1);
    }

    public void Set(string name, Vector3 value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 2, 1);
    }

    public void Set(string name, Vector4 value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 3, 1);
    }

    public void Set(string name, ReadOnlySpan<Vector4> values)
    {
        if (GetUniformLocation(name) is not (>= 0 and var place)) return;
        fixed (Vector4* data = values) Rlgl.SetUniform(place, data, 3, values.Length);
    }

    public void Set(string name, int value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniform(place, &value, 4, 1);
    }

    /// <summary>Sets a matrix. The matrix is transposed, because the graphics library expects it that way.</summary>
    public void Set(string name, in Matrix4x4 value)
    {
        if (GetUniformLocation(name) is >= 0 and var place) Rlgl.SetUniformMatrix(place, Matrix4x4.Transpose(value));
    }
}
