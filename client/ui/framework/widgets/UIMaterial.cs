/// <summary>The shader and the values with which an effect is drawn on a picture.</summary>
public sealed class UIMaterial(string shader) : MaterialValues
{
    public string Shader { get; } = shader;
    public string Name { get; init; } = "";
}
