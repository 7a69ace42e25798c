/// <summary>What an effect on a picture is drawn from: its shader's name and values.</summary>
public sealed class UIMaterial(string shader) : MaterialValues
{
    public string Shader { get; } = shader;
    public string Name { get; init; } = "";
}
