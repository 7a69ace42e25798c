using Raylib_cs;
using SkiaSharp;

namespace Engine;

/// <summary>The framebuffer for pictures with smooth edges. It has four samples per pixel, which are averaged at the end.</summary>
internal sealed class MultisampleBuffer : IDisposable
{
    private uint _frame, _color, _depth;
    private int _width, _height;

    /// <returns>The ID of the framebuffer to draw into; 0 if the driver doesn't support multisampling.</returns>
    public uint For(int width, int height)
    {
        if (!Gl.HasSamples) return 0;
        // Keep the larger framebuffer while the picture is smaller: creating another one takes longer than a frame.
        if (_width >= width && _height >= height) return _frame;
        Dispose();
        (_width, _height, _frame) = (width, height, Rlgl.LoadFramebuffer());
        Rlgl.EnableFramebuffer(_frame);
        _color = Gl.AttachBuffer(depth: false, samples: 4, width, height);
        _depth = Gl.AttachBuffer(depth: true, samples: 4, width, height);
        if (Gl.IsFrameComplete) return _frame;
        Dispose();
        return 0;
    }

    public void MixInto(RenderTexture picture, SKRectI part) => Gl.Copy(_frame, picture.Frame, part, Gl.ColorBit);

    /// <summary>Copies the colours and depths of a part of a texture into this framebuffer.</summary>
    public void TakeFrom(RenderTexture picture, SKRectI part) => Gl.Copy(picture.Frame, _frame, part, Gl.ColorBit | Gl.DepthBit);

    /// <summary>
    /// Frees the framebuffer until it is needed again. Not called when only the
    /// page changes, because creating it again takes longer than drawing a page.
    /// </summary>
    public void Forget()
    {
        Dispose();
        _width = 0;
    }

    public void Dispose()
    {
        if (_frame == 0) return;
        Rlgl.UnloadFramebuffer(_frame);
        if (_color != 0) Gl.DeleteBuffer(_color);
        if (_depth != 0) Gl.DeleteBuffer(_depth);
        _frame = _color = _depth = 0;
    }
}
