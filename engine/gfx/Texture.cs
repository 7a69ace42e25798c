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
    private SKBitmap? _pixels;
    private PictureSprite? _flat;
    private protected uint GlId;

    private protected Texture(int width, int height)
    {
        PixelWidth = width;
        PixelHeight = height;
    }

    public Texture(SKBitmap pixels) : this(pixels.Width, pixels.Height) =>
        _pixels = pixels.ColorType == SKColorType.Rgba8888 ? pixels : pixels.Copy(SKColorType.Rgba8888);

    public Texture(SKImage image) : this(SKBitmap.FromImage(image)) { }

    /// <summary>Creates a texture by drawing on a canvas, for example lettering, liveries or crowds.</summary>
    public static Texture Paint(int width, int height, Action<SKCanvas> paint, bool transparent = false, bool repeats = false)
    {
        var pixels = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888, transparent ? SKAlphaType.Unpremul : SKAlphaType.Premul));
        if (!transparent)
        {
            using var canvas = new SKCanvas(pixels);
            paint(canvas);
            return new Texture(pixels) { Repeats = repeats };
        }

        // Skia draws colours premultiplied by their opacity. Shaders need them unmultiplied, otherwise edges turn dark.
        using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul));
        paint(surface.Canvas);
        using var drawn = surface.Snapshot();
        drawn.ReadPixels(pixels.Info, pixels.GetPixels(), pixels.RowBytes, 0, 0);
        return new Texture(pixels) { Repeats = repeats };
    }

    /// <summary>Creates a texture from its pixels: four bytes each (red, green, blue, alpha), row by row from the top.</summary>
    public static unsafe Texture FromBytes(int width, int height, ReadOnlySpan<byte> rgba, bool repeats = false)
    {
        var pixels = new SKBitmap(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        rgba[..(width * height * 4)].CopyTo(new Span<byte>((void*)pixels.GetPixels(), width * height * 4));
        return new Texture(pixels) { Repeats = repeats };
    }

    public int PixelWidth { get; private protected set; }
    public int PixelHeight { get; private protected set; }
    public override float Width => PixelWidth;
    public override float Height => PixelHeight;

    /// <summary>Whether the texture is tiled beyond its edges. Otherwise its edge pixels are repeated.</summary>
    public bool Repeats { get; init; }

    /// <summary>Whether the texture has mipmaps, smaller copies for distant objects. Without them, distant textures flicker.</summary>
    public bool Mipmaps { get; init; } = true;

    /// <summary>The texture's ID on the graphics card; 0 while no window draws 3D scenes.</summary>
    internal virtual uint Id
    {
        get
        {
            if (GlId == 0 && _pixels != null && World.Current.Renderer != null) Upload(_pixels);
            return GlId;
        }
    }

    /// <summary>The number of mipmap levels that the pixel data holds, one after another.</summary>
    private int _levels = 1;

    /// <summary>
    /// Creates the mipmaps now, on the thread that has drawn the texture. Otherwise the
    /// graphics card would create them when the texture is first shown, and delay that frame.
    /// </summary>
    public unsafe Texture WithLevels()
    {
        if (!Mipmaps || _pixels == null) return this;
        var (width, height, size, count) = (PixelWidth, PixelHeight, 0, 0);
        for (var (w, h) = (width, height); ; (w, h) = (Math.Max(1, w / 2), Math.Max(1, h / 2)))
        {
            (size, count) = (size + w * h * 4, count + 1);
            if (w == 1 && h == 1) break;
        }
        // Allocated outside the .NET heap, which would keep so much memory long after the texture is on the graphics card.
        var data = (byte*)NativeMemory.Alloc((nuint)size);
        for (var y = 0; y < height; y++) new ReadOnlySpan<byte>((byte*)_pixels.GetPixels() + y * _pixels.RowBytes, width * 4).CopyTo(new(data + y * width * 4, width * 4));
        var from = 0;
        while (width > 1 || height > 1)
        {
            var to = from + width * height * 4;
            var (right, below) = (width > 1 ? 4 : 0, height > 1 ? width * 4 : 0);
            var (wide, high) = (Math.Max(1, width / 2), Math.Max(1, height / 2));
            for (var y = 0; y < high; y++)
                for (var x = 0; x < wide; x++)
                {
                    var at = from + (y * 2 * width + x * 2) * 4;
                    for (var channel = 0; channel < 4; channel++, at++)
                        data[to + (y * wide + x) * 4 + channel] = (byte)((data[at] + data[at + right] + data[at + below] + data[at + right + below] + 2) / 4);
                }
            (from, width, height) = (to, wide, high);
        }
        var all = new SKBitmap();
        all.InstallPixels(_pixels.Info, (nint)data, PixelWidth * 4, static (pixels, _) => NativeMemory.Free((void*)pixels));
        _pixels.Dispose();
        (_pixels, _levels) = (all, count);
        return this;
    }

    private unsafe void Upload(SKBitmap pixels)
    {
        var count = _levels;
        GlId = Rlgl.LoadTexture((void*)pixels.GetPixels(), PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, count);
        if (Mipmaps && count == 1) Rlgl.GenTextureMipmaps(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, &count);
        Filter(Mipmaps, Repeats);
        World.Current.GpuMemory.AddPicture(Size);
        pixels.Dispose();
        _pixels = null;
    }

    /// <summary>The texture's size on the graphics card, in bytes.</summary>
    private protected virtual long Size => PixelWidth * PixelHeight * (Mipmaps ? 16L : 12) / 3;

    private protected void Filter(bool mipmaps, bool repeats)
    {
        const uint linear = 0x2601, trilinear = 0x2703, repeat = 0x2901, clamp = 0x812F;
        Gl.BindTexture(GlId);
        Gl.TexParameter(0x2801, mipmaps ? trilinear : linear);
        Gl.TexParameter(0x2800, linear);
        Gl.TexParameter(0x2802, repeats ? repeat : clamp);
        Gl.TexParameter(0x2803, repeats ? repeat : clamp);
        Gl.BindTexture(0);
    }

    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint)
    {
        if (_pixels != null) (_flat ??= new PictureSprite(SKImage.FromBitmap(_pixels))).Draw(canvas, rect, tint);
    }

    public bool IsDisposed => GlId == 0 && _pixels == null;

    public virtual void Dispose()
    {
        _pixels?.Dispose();
        _pixels = null;
        if (GlId != 0 && World.Exists && World.Current.Renderer != null)
        {
            Rlgl.UnloadTexture(GlId);
            World.Current.GpuMemory.RemovePicture(Size);
        }
        GlId = 0;
        GC.SuppressFinalize(this);
    }
}

/// <summary>A texture that cameras draw into.</summary>
public sealed class RenderTexture : Texture
{
    private readonly bool _depthMap;
    private uint _frame;
    private int _sleepCount;
    private SKImage? _shown;
    private GRBackendTexture? _shared;

    /// <param name="supersample">
    /// How many times wider and higher than requested the texture is, so that
    /// edges look smooth when it is shown smaller. For images that don't move.
    /// </param>
    public RenderTexture(int width, int height, int supersample = 1) : base(width * supersample, height * supersample)
    {
        Supersample = supersample;
        Mipmaps = supersample > 1;
    }

    private RenderTexture(int size) : base(size, size)
    {
        _depthMap = true;
        Supersample = 1;
        Mipmaps = false;
    }

    internal static RenderTexture DepthMap(int size) => new(size);

    /// <summary>Creates a texture with mipmaps and without a depth buffer, for pictures that shaders read blurred, like the sky.</summary>
    internal static RenderTexture WithMipmaps(int width, int height) => new(width, height) { Mipmaps = true, HasDepth = false };

    /// <summary>Whether the texture has a depth buffer, so that objects drawn into it can hide each other.</summary>
    private bool HasDepth { get; init; } = true;

    public int Supersample { get; }
    public override float Width => PixelWidth / Supersample;
    public override float Height => PixelHeight / Supersample;

    /// <summary>Whether a camera has drawn into this texture yet.</summary>
    public bool HasPicture { get; internal set; }

    /// <summary>
    /// Whether the machine has slept since a camera last drew into this texture. Some graphics drivers
    /// lose the picture then, so textures that aren't drawn in every frame have to be drawn again.
    /// </summary>
    public bool MayBeLost => HasPicture && _sleepCount != World.Current.SleepCount;

    /// <summary>The size of the texture and its depth buffer on the graphics card, in bytes.</summary>
    private protected override long Size => _depthMap || !HasDepth ? base.Size : base.Size + PixelWidth * PixelHeight * 4L;

    internal override uint Id
    {
        get
        {
            Make();
            return GlId;
        }
    }

    internal uint Frame
    {
        get
        {
            Make();
            return _frame;
        }
    }

    private unsafe void Make()
    {
        if (_frame != 0 || World.Current.Renderer == null) return;
        _frame = Rlgl.LoadFramebuffer();
        Rlgl.EnableFramebuffer(_frame);
        if (_depthMap)
        {
            GlId = Rlgl.LoadTextureDepth(PixelWidth, PixelHeight, false);
            Rlgl.FramebufferAttach(_frame, GlId, FramebufferAttachType.Depth, FramebufferAttachTextureType.Texture2D, 0);

            // Attaching a buffer has made the window the target again.
            Rlgl.EnableFramebuffer(_frame);
            Gl.NoColorBuffer();

            // The graphics card compares depths when a shader reads the shadow map, and blends the results of four pixels.
            Filter(mipmaps: false, repeats: false);
            Gl.BindTexture(GlId);
            Gl.TexParameter(0x884C, 0x884E);
            Gl.TexParameter(0x884D, 0x0203);
            Gl.BindTexture(0);
        }
        else
        {
            GlId = Rlgl.LoadTexture(null, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, 1);
            // Create the mipmaps before attaching the texture. Afterwards, its first version would stay in memory for as long as the framebuffer.
            if (Mipmaps) MakeMipmaps();
            Rlgl.FramebufferAttach(_frame, GlId, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
            if (HasDepth && Gl.HasSamples)
            {
                // Attaching a buffer has made the window the target again.
                Rlgl.EnableFramebuffer(_frame);
                Gl.AttachBuffer(depth: true, samples: 0, PixelWidth, PixelHeight);
            }
            else if (HasDepth)
            {
                var depth = Rlgl.LoadTextureDepth(PixelWidth, PixelHeight, true);
                Rlgl.FramebufferAttach(_frame, depth, FramebufferAttachType.Depth, FramebufferAttachTextureType.Renderbuffer, 0);
            }
            Filter(Mipmaps, Repeats);
        }
        World.Current.GpuMemory.AddPicture(Size);
        Rlgl.DisableFramebuffer();
    }

    internal void Finished()
    {
        HasPicture = true;
        _sleepCount = World.Current.SleepCount;
        Image.RepaintShowing(this);
        if (!Mipmaps) return;
        MakeMipmaps();
        Filter(mipmaps: true, Repeats);
    }

    private unsafe void MakeMipmaps()
    {
        var levels = 1;
        Rlgl.GenTextureMipmaps(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8, &levels);
    }

    public override void Draw(SKCanvas canvas, SKRect rect, SKColor tint)
    {
        if (!HasPicture || GlId == 0 || World.Current.Graphics is not { } context || canvas.Context != context) return;
        if (_shown == null)
        {
            _shared = new GRBackendTexture(PixelWidth, PixelHeight, Mipmaps, new GRGlTextureInfo(Gl.Texture2D, GlId, 0x8058));
            _shown = SKImage.FromTexture(context, _shared, GRSurfaceOrigin.BottomLeft, SKColorType.Rgba8888, SKAlphaType.Premul);
        }
        using var paint = Tinted(tint);
        canvas.DrawImage(_shown, rect, new SKSamplingOptions(SKFilterMode.Linear, Mipmaps ? SKMipmapMode.Linear : SKMipmapMode.None), paint);
    }

    /// <summary>
    /// Copies the texture's content from the graphics card into a bitmap, the
    /// right way up. Null if nothing has been drawn into the texture yet.
    /// </summary>
    public unsafe SKBitmap? Read()
    {
        if (!HasPicture || GlId == 0) return null;
        var read = (byte*)Rlgl.ReadTexturePixels(GlId, PixelWidth, PixelHeight, PixelFormat.UncompressedR8G8B8A8);
        if (read == null) return null;
        var pixels = new SKBitmap(new SKImageInfo(PixelWidth, PixelHeight, SKColorType.Rgba8888, SKAlphaType.Premul));
        var target = (byte*)pixels.GetPixels();
        var row = PixelWidth * 4;
        for (var y = 0; y < PixelHeight; y++)
            Buffer.MemoryCopy(read + (PixelHeight - 1 - y) * row, target + y * row, row, row);
        Raylib.MemFree(read);
        return pixels;
    }

    public override void Dispose()
    {
        _shown?.Dispose();
        _shared?.Dispose();
        _shown = null;
        if (_frame != 0 && World.Exists && World.Current.Renderer != null) Rlgl.UnloadFramebuffer(_frame);
        _frame = 0;
        HasPicture = false;
        base.Dispose();
    }
}
