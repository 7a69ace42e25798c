public static class GraphicsUtility
{
    public const int depthBitsNoStencil = 16, depthBitsWithStencil = 24;
    private static readonly int[] textureSizes = [128, 256, 512, 1024, 2048, 4096];

    /// <summary>
    /// Rounds the width and height of a texture up to powers of two, as graphics
    /// cards prefer them. Sizes up to 128 aren't changed; 4096 is the maximum.
    /// </summary>
    public static void CalculateSensibleTextureSize(ref int width, ref int height)
    {
        width = RoundUpToTextureSize(width);
        height = RoundUpToTextureSize(height);

        static int RoundUpToTextureSize(int size)
        {
            if (size <= textureSizes[0]) return size;
            var nextSize = Array.Find(textureSizes, textureSize => textureSize >= size);
            return nextSize > 0 ? nextSize : textureSizes[^1];
        }
    }
}
