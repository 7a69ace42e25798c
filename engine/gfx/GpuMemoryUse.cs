namespace Engine;

/// <summary>
/// Counts the meshes and textures, and the memory that they use on the graphics card or, on a machine without one, in
/// the main memory.
/// </summary>
public sealed class GpuMemoryUse
{
    /// <param name="Megabytes">The memory used by meshes and textures together.</param>
    public readonly record struct Count(int MeshCount, int TextureCount, long Megabytes)
    {
        public override string ToString() => $"{MeshCount} shapes and {TextureCount} pictures, {Megabytes} MB";
    }

    private int _meshCount, _textureCount;
    private long _usedBytes;

    public Count CurrentUse => new(_meshCount, _textureCount, _usedBytes >> 20);

    internal void AddMesh(long bytes)
    {
        _meshCount++;
        _usedBytes += bytes;
    }

    internal void RemoveMesh(long bytes)
    {
        _meshCount--;
        _usedBytes -= bytes;
    }

    internal void AddTexture(long bytes)
    {
        _textureCount++;
        _usedBytes += bytes;
    }

    internal void RemoveTexture(long bytes)
    {
        _textureCount--;
        _usedBytes -= bytes;
    }
}
