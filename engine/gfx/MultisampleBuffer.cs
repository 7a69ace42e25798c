using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The framebuffer for pictures with smooth edges. It has four samples per pixel, which are averaged at the end.
/// </summary>
internal sealed class MultisampleBuffer : IDisposable
{
    private uint _framebuffer, _colorBuffer, _depthBuffer;
    private int _width, _height;

    /// <returns>The ID of the framebuffer to draw into; 0 if the driver doesn't support multisampling.</returns>
    public uint GetFramebuffer(int width, int height)
    {
        if (!Gl.IsMultisamplingSupported) return 0;
        // Keep the larger framebuffer while the picture is smaller: creating another one takes longer than a frame.
        if (_width >= width && _height >= height) return _framebuffer;
        Dispose();
        _width = width;
        _height = height;
        _framebuffer = Rlgl.LoadFramebuffer();
        Rlgl.EnableFramebuffer(_framebuffer);
        _colorBuffer = Gl.AttachNewRenderbuffer(depth: false, samplesPerPixel: 4, width, height);
        _depthBuffer = Gl.AttachNewRenderbuffer(depth: true, samplesPerPixel: 4, width, height);
        if (Gl.IsFramebufferComplete) return _framebuffer;
        Dispose();
        return 0;
    }

    public void CopyTo(RenderTexture picture, SKRectI part) =>
        Gl.Copy(_framebuffer, picture.Framebuffer, part, Gl.ColorBit);

    /// <summary>Copies the colours and depths of a part of a texture into this framebuffer.</summary>
    public void CopyFrom(RenderTexture picture, SKRectI part) =>
        Gl.Copy(picture.Framebuffer, _framebuffer, part, Gl.ColorBit | Gl.DepthBit);

    /// <summary>
    /// Frees the framebuffer until it is needed again. Not called when only the
    /// page changes, because creating it again takes longer than drawing a page.
    /// </summary>
    public void Release()
    {
        Dispose();
        _width = 0;
    }

    public void Dispose()
    {
        if (_framebuffer == 0) return;
        Rlgl.UnloadFramebuffer(_framebuffer);
        if (_colorBuffer != 0) Gl.DeleteRenderbuffer(_colorBuffer);
        if (_depthBuffer != 0) Gl.DeleteRenderbuffer(_depthBuffer);
        _framebuffer = _colorBuffer = _depthBuffer = 0;
    }
}
