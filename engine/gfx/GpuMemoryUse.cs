namespace Engine;

/// <summary>Counts the meshes and textures on the graphics card or, without one, in the machine's own memory.</summary>
public sealed class GpuMemoryUse
{
    /// <param name="Megabytes">The memory used by meshes and textures together.</param>
    public readonly record struct Count(int Meshes, int Textures, long Megabytes)
    {
        public override string ToString() => $"{Meshes} shapes and {Textures} pictures, {Megabytes} MB";
    }

    private int _meshCount, _textureCount;
    private long _bytes;

    public Count CurrentUse => new(_meshCount, _textureCount, _bytes >> 20);

    internal void AddMesh(long bytes) => (_meshCount, _bytes) = (_meshCount + 1, _bytes + bytes);
    internal void RemoveMesh(long bytes) => (_meshCount, _bytes) = (_meshCount - 1, _bytes - bytes);
    internal void AddTexture(long bytes) => (_textureCount, _bytes) = (_textureCount + 1, _bytes + bytes);
    internal void RemoveTexture(long bytes) => (_textureCount, _bytes) = (_textureCount - 1, _bytes - bytes);
}
