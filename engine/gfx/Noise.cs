/*
 * Computes a four-channel picture on the CPU, one channel at a time. CreateTexture lets Add sum
 * two or three layers of smoothed grid noise in a float array, then stretches the sum to the byte
 * range. The values come from a hash of cell and seed, so each call yields the same pixels.
 */
namespace Engine;

/// <summary>
/// The noise texture that clouds, grass, asphalt and puddles share. Its four channels have noise of different scales.
/// </summary>
internal static class Noise
{
    public const int TextureSize = 512;

    public static Texture CreateTexture()
    {
        var pixels = new byte[TextureSize * TextureSize * 4];
        ReadOnlySpan<int> cellCounts = [7, 26, 90, 256];
        for (var channel = 0; channel < 4; channel++)
        {
            var values = new float[TextureSize * TextureSize];
            var strength = 1f;
            // Each octave doubles the cells and halves the strength: channel 0 adds 7, 14 and 28
            // cells per side at 1, 0.5 and 0.25. The factor 7 keeps the seeds of all layers
            // distinct.
            for (var octave = 0; octave < (channel == 0 ? 3 : 2); octave++, strength *= 0.5f)
                Add(values, Math.Min(TextureSize, cellCounts[channel] << octave), strength, channel * 7 + octave);
            // The sum's range depends on the hashes, so it is measured per channel.
            var (low, high) = (values.Min(), values.Max());
            for (var i = 0; i < values.Length; i++)
                pixels[i * 4 + channel] = (byte)((values[i] - low) / (high - low) * 255);
        }
        return Texture.FromBytes(TextureSize, TextureSize, pixels, isTiled: true);
    }

    private static void Add(float[] values, int cellsPerSide, float strength, int seed)
    {
        for (var y = 0; y < TextureSize; y++)
        for (var x = 0; x < TextureSize; x++)
        {
            // With 7 cells, x = 511 gives 6.99: cell 6, whose right neighbour 7 wraps to 0.
            var xInCells = x * cellsPerSide / (float)TextureSize;
            var yInCells = y * cellsPerSide / (float)TextureSize;
            var cellIndexX = (int)xInCells;
            var cellIndexY = (int)yInCells;
            var u = Soft(xInCells - cellIndexX);
            var v = Soft(yInCells - cellIndexY);
            var topEdgeValue = Value(cellIndexX, cellIndexY)
                + (Value(cellIndexX + 1, cellIndexY) - Value(cellIndexX, cellIndexY)) * u;
            var bottomEdgeValue = Value(cellIndexX, cellIndexY + 1)
                + (Value(cellIndexX + 1, cellIndexY + 1) - Value(cellIndexX, cellIndexY + 1)) * u;
            values[y * TextureSize + x] += (topEdgeValue + (bottomEdgeValue - topEdgeValue) * v) * strength;
        }

        float Value(int x, int y)
        {
            // Wrap the coordinates, so that the texture can be tiled.
            var hash = (uint)(x % cellsPerSide * 374761393 + y % cellsPerSide * 668265263 + seed * 974634777);
            hash = (hash ^ (hash >> 13)) * 1274126177;
            return ((hash ^ (hash >> 16)) & 0xFFFF) / 65535f;
        }

        // The slope is zero at 0 and 1, so cell borders show no creases.
        static float Soft(float t) => t * t * (3 - 2 * t);
    }
}
