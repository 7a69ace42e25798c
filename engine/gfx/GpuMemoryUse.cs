namespace Engine;

/// <summary>Counts the meshes and textures on the graphics card or, without one, in the machine's own memory.</summary>
public sealed class GpuMemoryUse
{
    /// <param name="Megabytes">The memory used by meshes and textures together.</param>
    public readonly record struct Count(int Shapes, int Pictures, long Megabytes)
    {
        public override string ToString() => $"{Shapes} shapes and {Pictures} pictures, {Megabytes} MB";
    }

    private int _shapes, _pictures;
    private long _bytes;

    public Count Now => new(_shapes, _pictures, _bytes >> 20);

    internal void AddShape(long bytes) => (_shapes, _bytes) = (_shapes + 1, _bytes + bytes);
    internal void RemoveShape(long bytes) => (_shapes, _bytes) = (_shapes - 1, _bytes - bytes);
    internal void AddPicture(long bytes) => (_pictures, _bytes) = (_pictures + 1, _bytes + bytes);
    internal void RemovePicture(long bytes) => (_pictures, _bytes) = (_pictures - 1, _bytes - bytes);
}
