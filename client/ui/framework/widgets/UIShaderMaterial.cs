/// <summary>The shader and the values with which an effect is drawn on a picture.</summary>
public sealed class UIShaderMaterial(string shaderName) : ShaderParameters
{
    public string ShaderName { get; } = shaderName;
    public string Name { get; init; } = "";
}
