using System.Runtime.InteropServices;
using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// An image for materials or for the interface. It is copied to the graphics
/// card when a material first uses it, so it can be created without a window.
/// </summary>
public class Texture : Sprite, IDisposable
{
    private SKBitmap? _bitmap;
    private ImageSprite? _spriteForInterface;
    private protected uint GlId;

    private protected Texture(int width, int height)
    {
        PixelWidth = width;
        PixelHeight = height;
    }

    public Texture(SKBitmap pixels) : this(pixels.Width, pixels.Height) =>
        _bitmap = pixels.ColorType == SKColorType.Rgba8888 ? pixels : pixels.Copy(SKColorType.Rgba8888);

    public Texture(SKImage image) : this(SKBitmap.FromImage(image)) { }

    /// <summary>Creates a texture by drawing on a canvas, for example lettering, liveries or crowds.</summary>
    public static Texture CreateByDrawing(int width, int height, Action<SKCanvas> draw, bool isTransparent = false,
        bool isTiled = false)
    {
        var pixels = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888,
            isTransparent ? SKAlphaType.Unpremul : SKAlphaType.Premul));
        if (!isTransparent)
        {
            using var canvas = new SKCanvas(pixels);
            draw(canvas);
            return new Texture(pixels) { IsTiled = isTiled };
        }

        // Skia draws colours premultiplied by their opacity. Shaders need them unmultiplied, otherwise edges turn dark.
        using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        draw(surface.Canvas);
        using var snapshot = surface.Snapshot();
        snapshot.ReadPixels(pixels.Info, pixels.GetPixels(), pixels.RowBytes, 0, 0);
        return new Texture(pixels) { IsTiled = isTiled };
    }

    /// <summary>
    /// Creates a texture from its pixels: four bytes each (red, green, blue, alpha), row by row from the top.
    /// </summary>
    public static unsafe Texture FromBytes(int width, int height, ReadOnlySpan<byte> rgba, bool isTiled = false)
    {
        var pixels = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        rgba[..(width * height * 4)].CopyTo(new Span<byte>((void*)pixels.GetPixels(), width * height * 4));
        return new Texture(pixels) { IsTiled = isTiled };
    }

    public int PixelWidth { get; private protected set; }
    public int PixelHeight { get; private protected set; }
    public override float Width => PixelWidth;
    public override float Height => PixelHeight;

    /// <summary>Whether the texture is tiled beyond its edges. Otherwise its edge pixels are repeated.</summary>
    public bool IsTiled { get; init; }

    /// <summary>
    /// Whether the texture has mipmaps, smaller copies for distant objects. Without them, distant textures flicker.
    /// </summary>
    public bool HasMipmaps { get; init; } = true;

    /// <summary>The texture's ID on the graphics card; 0 while no window draws 3D scenes.</summary>
    internal virtual uint Id
    {
        get
        {
            if (GlId == 0 && _bitmap != null && World.Current.Renderer != null) Upload(_bitmap);
            return GlId;
        }
    }

    /// <summary>The number of mipmap levels that the pixel data holds, one after another.</summary>
    private int _mipmapCount = 1;

    /// <summary>
    /// Creates the mipmaps now, on the thread that has drawn the texture. Otherwise the
    /// graphics card would create them when the texture is first shown, and delay that frame.
    /// </summary>
    public unsafe Texture GenerateMipmaps()
    {
        if (!HasMipmaps || _bitmap == null) return this;
        var width = PixelWidth;
        var height = PixelHeight;
        var size = 0;
        var count = 0;
        for (var (w, h) = (width, height);; (w, h) = (Math.Max(1, w / 2), Math.Max(1, h / 2)))
        {
            size += w * h * 4;
            count++;
            if (w == 1 && h == 1) break;
        }
        // Allocate the mipmaps outside the .NET heap, which would
        // keep their memory long after they are on the graphics card.
        var data = (byte*)NativeMemory.Alloc((nuint)size);
        for (var y = 0; y < height; y++)
            new ReadOnlySpan<byte>((byte*)_bitmap.GetPixels() + y * _bitmap.RowBytes, width * 4).CopyTo(
                new(data + y * width * 4, width * 4));
        var from = 0;
        while (width > 1 || height > 1)
        {
            var to = from + width * height * 4;
            var rightPixelOffset = width > 1 ? 4 : 0;
            var lowerPixelOffset = height > 1 ? width * 4 : 0;
            var halfWidth = Math.Max(1, width / 2);
            var halfHeight = Math.Max(1, height / 2);
            for (var y = 0; y < halfHeight; y++)
            for (var x = 0; x < halfWidth; x++)
            {
                var pixelIndex = from + (y * 2 * width + x * 2) * 4;
                for (var channel = 0; channel < 4; channel++, pixelIndex++)
                    data[to + (y * halfWidth + x) * 4 + channel] = (byte)((data[pixelIndex]
                        + data[pixelIndex + rightPixelOffset]
                        + data[pixelIndex + lowerPixelOffset] + data[pixelIndex + rightPixelOffset + lowerPixelOffset]
                        + 2) / 4);
            }
            from = to;
            width = halfWidth;
            height = halfHeight;
        }
        var mipmappedPixels = new SKBitmap();
        mipmappedPixels.InstallPixels(_bitmap.Info, (nint)data, PixelWidth * 4,
            static (pixels, _) => NativeMemory.Free((void*)pixels));
        _bitmap.Dispose();
        _bitmap = mipmappedPixels;
        _mipmapCount = count;
        return this;
    }

    private unsafe void Upload(SKBitmap pixels)
    {
        var count = _mipmapCount;
        GlId = Rlgl.LoadTexture((void*)pixels.GetPixels(), PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8,
            count);
        if (HasMipmaps && count == 1)
            Rlgl.GenTextureMipmaps(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, &count);
        Filter(HasMipmaps, IsTiled);
        World.Current.GpuMemory.AddTexture(SizeInBytes);
        pixels.Dispose();
        _bitmap = null;
    }

    /// <summary>The texture's size on the graphics card, in bytes.</summary>
    private protected virtual long SizeInBytes => PixelWidth * PixelHeight * (HasMipmaps ? 16L : 12) / 3;

    private protected void Filter(bool hasMipmaps, bool isTiled)
    {
        const uint linearFilter = 0x2601, trilinearFilter = 0x2703, repeatWrapping = 0x2901, clampWrapping = 0x812F;
        Gl.BindTexture(GlId);
        Gl.TexParameter(0x2801, hasMipmaps ? trilinearFilter : linearFilter);
        Gl.TexParameter(0x2800, linearFilter);
        Gl.TexParameter(0x2802, isTiled ? repeatWrapping : clampWrapping);
        Gl.TexParameter(0x2803, isTiled ? repeatWrapping : clampWrapping);
        Gl.BindTexture(0);
    }

    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint)
    {
        if (_bitmap != null)
            (_spriteForInterface ??= new ImageSprite(SKImage.FromBitmap(_bitmap))).Draw(canvas, rect, tint);
    }

    public bool IsDisposed => GlId == 0 && _bitmap == null;

    public virtual void Dispose()
    {
        _bitmap?.Dispose();
        _bitmap = null;
        if (GlId != 0 && World.Exists && World.Current.Renderer != null)
        {
            Rlgl.UnloadTexture(GlId);
            World.Current.GpuMemory.RemoveTexture(SizeInBytes);
        }
        GlId = 0;
        GC.SuppressFinalize(this);
    }
}

/// <summary>A texture that cameras draw into.</summary>
public sealed class RenderTexture : Texture
{
    private readonly bool _isDepthMap;
    private uint _framebuffer;
    private int _computerSleepCountWhenDrawn;
    private SKImage? _imageForInterface;
    private GRBackendTexture? _skiaTexture;

    /// <param name="supersamplingFactor">
    /// How many times wider and higher than requested the texture is, so that edges look smooth when
    /// it is shown smaller. Use values above 1 only for images that don't move, because drawing takes longer.
    /// </param>
    public RenderTexture(int width, int height, int supersamplingFactor = 1) : base(width * supersamplingFactor,
        height * supersamplingFactor)
    {
        SupersamplingFactor = supersamplingFactor;
        HasMipmaps = supersamplingFactor > 1;
    }

    private RenderTexture(int size) : base(size, size)
    {
        _isDepthMap = true;
        SupersamplingFactor = 1;
        HasMipmaps = false;
    }

    internal static RenderTexture CreateDepthMap(int size) => new(size);

    /// <summary>
    /// Creates a texture with mipmaps and without a depth buffer, for pictures that shaders read blurred, like the sky.
    /// </summary>
    internal static RenderTexture CreateWithMipmaps(int width, int height) =>
        new(width, height) { HasMipmaps = true, HasDepth = false };

    /// <summary>Whether the texture has a depth buffer, so that objects drawn into it can hide each other.</summary>
    private bool HasDepth { get; init; } = true;

    public int SupersamplingFactor { get; }
    public override float Width => PixelWidth / SupersamplingFactor;
    public override float Height => PixelHeight / SupersamplingFactor;

    /// <summary>Whether a camera has drawn into this texture yet.</summary>
    public bool HasContent { get; internal set; }

    /// <summary>
    /// Whether the machine has slept since a camera last drew into this texture. Some graphics drivers
    /// lose the picture then, so textures that aren't drawn in every frame have to be drawn again.
    /// </summary>
    public bool MayHaveLostContent => HasContent && _computerSleepCountWhenDrawn != World.Current.SystemSuspendCount;

    /// <summary>The size of the texture and its depth buffer on the graphics card, in bytes.</summary>
    private protected override long SizeInBytes => _isDepthMap || !HasDepth
        ? base.SizeInBytes
        : base.SizeInBytes + PixelWidth * PixelHeight * 4L;

    internal override uint Id
    {
        get
        {
            CreateOnGpu();
            return GlId;
        }
    }

    internal uint Framebuffer
    {
        get
        {
            CreateOnGpu();
            return _framebuffer;
        }
    }

    private unsafe void CreateOnGpu()
    {
        if (_framebuffer != 0 || World.Current.Renderer == null) return;
        _framebuffer = Rlgl.LoadFramebuffer();
        Rlgl.EnableFramebuffer(_framebuffer);
        if (_isDepthMap)
        {
            GlId = Rlgl.LoadTextureDepth(PixelWidth, PixelHeight, false);
            Rlgl.FramebufferAttach(_framebuffer, GlId, FramebufferAttachType.Depth,
                FramebufferAttachTextureType.Texture2D, 0);

            // Select the framebuffer again, because attaching a buffer has selected the window's.
            Rlgl.EnableFramebuffer(_framebuffer);
            Gl.DisableColorBuffer();

            // Let the graphics card compare depths when a shader reads
            // the shadow map, and blend the results of four pixels.
            Filter(hasMipmaps: false, isTiled: false);
            Gl.BindTexture(GlId);
            Gl.TexParameter(0x884C, 0x884E);
            Gl.TexParameter(0x884D, 0x0203);
            Gl.BindTexture(0);
        }
        else
        {
            GlId = Rlgl.LoadTexture(null, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, 1);
            // Create the mipmaps before attaching the texture to the framebuffer. Otherwise, a
            // second copy of the texture, without mipmaps, would stay in the graphics card's memory.
            if (HasMipmaps) MakeMipmaps();
            Rlgl.FramebufferAttach(_framebuffer, GlId, FramebufferAttachType.ColorChannel0,
                FramebufferAttachTextureType.Texture2D, 0);
            if (HasDepth && Gl.IsMultisamplingSupported)
            {
                // Select this texture's framebuffer again, because attaching
                // the colours has selected the framebuffer of the window.
                Rlgl.EnableFramebuffer(_framebuffer);
                Gl.AttachNewRenderbuffer(depth: true, samplesPerPixel: 0, PixelWidth, PixelHeight);
            }
            else if (HasDepth)
            {
                var depth = Rlgl.LoadTextureDepth(PixelWidth, PixelHeight, true);
                Rlgl.FramebufferAttach(_framebuffer, depth, FramebufferAttachType.Depth,
                    FramebufferAttachTextureType.Renderbuffer, 0);
            }
            Filter(HasMipmaps, IsTiled);
        }
        World.Current.GpuMemory.AddTexture(SizeInBytes);
        Rlgl.DisableFramebuffer();
    }

    internal void Finished()
    {
        HasContent = true;
        _computerSleepCountWhenDrawn = World.Current.SystemSuspendCount;
        Image.RepaintImagesOf(this);
        if (!HasMipmaps) return;
        MakeMipmaps();
        Filter(hasMipmaps: true, IsTiled);
    }

    private unsafe void MakeMipmaps()
    {
        var levels = 1;
        Rlgl.GenTextureMipmaps(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, &levels);
    }

    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint)
    {
        if (!HasContent || GlId == 0 || World.Current.SkiaContext is not { } context || canvas.Context != context)
            return;
        if (_imageForInterface == null)
        {
            _skiaTexture = new GRBackendTexture(PixelWidth, PixelHeight, HasMipmaps,
                new GRGlTextureInfo(Gl.Texture2D, GlId, 0x8058));
            _imageForInterface = SKImage.FromTexture(context, _skiaTexture, GRSurfaceOrigin.BottomLeft,
                SKColorType.Rgba8888, SKAlphaType.Premul);
        }
        using var paint = CreateTintedPaint(tint);
        canvas.DrawImage(_imageForInterface, rect,
            new SKSamplingOptions(SKFilterMode.Linear, HasMipmaps ? SKMipmapMode.Linear : SKMipmapMode.None), paint);
    }

    /// <summary>
    /// Copies the texture's content from the graphics card into a bitmap, the
    /// right way up. Null if nothing has been drawn into the texture yet.
    /// </summary>
    public unsafe SKBitmap? Read()
    {
        if (!HasContent || GlId == 0) return null;
        var textureData =
            (byte*)Rlgl.ReadTexturePixels(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8);
        if (textureData == null) return null;
        var pixels = new SKBitmap(new SKImageInfo(PixelWidth, PixelHeight, SKColorType.Rgba8888, SKAlphaType.Premul));
        var target = (byte*)pixels.GetPixels();
        var row = PixelWidth * 4;
        for (var y = 0; y < PixelHeight; y++)
            Buffer.MemoryCopy(textureData + (PixelHeight - 1 - y) * row, target + y * row, row, row);
        Raylib.MemFree(textureData);
        return pixels;
    }

    public override void Dispose()
    {
        _imageForInterface?.Dispose();
        _skiaTexture?.Dispose();
        _imageForInterface = null;
        if (_framebuffer != 0 && World.Exists && World.Current.Renderer != null) Rlgl.UnloadFramebuffer(_framebuffer);
        _framebuffer = 0;
        HasContent = false;
        base.Dispose();
    }
}
