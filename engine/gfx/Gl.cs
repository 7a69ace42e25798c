/*
 * Gives the engine direct access to the system's OpenGL library through function pointers. The
 * library is loaded and the functions are looked up once, while the class is initialised, and the
 * short methods below pass their arguments on to the stored addresses. The newer functions may
 * only be found while a window is open, so the class should first be used after that. Nearly
 * everything acts on OpenGL's current state, such as the bound framebuffer or texture, so the
 * order of calls matters and settings last until they are changed again.
 */
using System.Runtime.InteropServices;
using SkiaSharp;

namespace Engine;

/// <summary>
/// The few OpenGL calls that raylib doesn't offer. Most belong to version 1.1, which every system's library has.
/// </summary>
internal static unsafe class Gl
{
    /// <summary>
    /// Has to stay above the function pointers: static fields are initialised from top to bottom,
    /// and each lookup reads this handle. If the library can't be loaded, the class fails to
    /// initialise and can't be used at all.
    /// </summary>
    private static readonly nint OpenGlLibrary = NativeLibrary.Load(
        OperatingSystem.IsWindows() ? "opengl32.dll"
        : OperatingSystem.IsMacOS() ? "/System/Library/Frameworks/OpenGL.framework/OpenGL"
        : "libGL.so.1");

    /// <summary>
    /// Nothing checks these signatures against the library, so each must match the C function
    /// exactly: a wrong type or count corrupts the call. A name missing in this first group throws
    /// while the class is initialised.
    /// </summary>
    private static readonly delegate* unmanaged<uint, void> EnableCall =
        (delegate* unmanaged<uint, void>)FindFunction("glEnable");
    private static readonly delegate* unmanaged<uint, void> DisableCall =
        (delegate* unmanaged<uint, void>)FindFunction("glDisable");
    private static readonly delegate* unmanaged<uint, void> FrontFaceCall =
        (delegate* unmanaged<uint, void>)FindFunction("glFrontFace");
    private static readonly delegate* unmanaged<uint, void> CullFaceCall =
        (delegate* unmanaged<uint, void>)FindFunction("glCullFace");
    private static readonly delegate* unmanaged<uint, void> DepthFuncCall =
        (delegate* unmanaged<uint, void>)FindFunction("glDepthFunc");
    private static readonly delegate* unmanaged<byte, void> DepthMaskCall =
        (delegate* unmanaged<byte, void>)FindFunction("glDepthMask");
    private static readonly delegate* unmanaged<uint, void> DrawBufferCall =
        (delegate* unmanaged<uint, void>)FindFunction("glDrawBuffer");
    private static readonly delegate* unmanaged<uint, void> ReadBufferCall =
        (delegate* unmanaged<uint, void>)FindFunction("glReadBuffer");
    private static readonly delegate* unmanaged<uint, void> ClearCall =
        (delegate* unmanaged<uint, void>)FindFunction("glClear");
    private static readonly delegate* unmanaged<uint, uint, void> BlendFuncCall =
        (delegate* unmanaged<uint, uint, void>)FindFunction("glBlendFunc");
    private static readonly delegate* unmanaged<uint, uint, void> BindTextureCall =
        (delegate* unmanaged<uint, uint, void>)FindFunction("glBindTexture");
    private static readonly delegate* unmanaged<float, float, void> PolygonOffsetCall =
        (delegate* unmanaged<float, float, void>)FindFunction("glPolygonOffset");
    private static readonly delegate* unmanaged<uint, uint, int, void> TexParameterCall =
        (delegate* unmanaged<uint, uint, int, void>)FindFunction("glTexParameteri");
    private static readonly delegate* unmanaged<int, int, int, int, void> ViewportCall =
        (delegate* unmanaged<int, int, int, int, void>)FindFunction("glViewport");
    private static readonly delegate* unmanaged<int, int, int, int, void> ScissorCall =
        (delegate* unmanaged<int, int, int, int, void>)FindFunction("glScissor");
    private static readonly delegate* unmanaged<float, float, float, float, void> ClearColorCall =
        (delegate* unmanaged<float, float, float, float, void>)FindFunction("glClearColor");
    private static readonly delegate* unmanaged<double, void> ClearDepthCall =
        (delegate* unmanaged<double, void>)FindFunction("glClearDepth");
    private static readonly delegate* unmanaged<byte, byte, byte, byte, void> ColorMaskCall =
        (delegate* unmanaged<byte, byte, byte, byte, void>)FindFunction("glColorMask");
    private static readonly delegate* unmanaged<uint, int, uint, nint, void> DrawElementsCall =
        (delegate* unmanaged<uint, int, uint, nint, void>)FindFunction("glDrawElements");

    /// <summary>
    /// Pointers from here on can be null if the driver lacks the function, so test them before a
    /// call or rely on IsMultisamplingSupported. The result of the single lookup is kept, so a
    /// pointer that starts as null stays null.
    /// </summary>
    private static readonly delegate* unmanaged<uint, uint, void> BindSamplerCall =
        (delegate* unmanaged<uint, uint, void>)FindExtensionFunction("glBindSampler");
    private static readonly delegate* unmanaged<uint, uint, uint, uint, void> BlendFuncSeparateCall =
        (delegate* unmanaged<uint, uint, uint, uint, void>)FindExtensionFunction("glBlendFuncSeparate");
    private static readonly delegate* unmanaged<int, uint*, void> GenRenderbuffersCall =
        (delegate* unmanaged<int, uint*, void>)FindExtensionFunction("glGenRenderbuffers");
    private static readonly delegate* unmanaged<int, uint*, void> DeleteRenderbuffersCall =
        (delegate* unmanaged<int, uint*, void>)FindExtensionFunction("glDeleteRenderbuffers");
    private static readonly delegate* unmanaged<uint, uint, void> BindRenderbufferCall =
        (delegate* unmanaged<uint, uint, void>)FindExtensionFunction("glBindRenderbuffer");
    private static readonly delegate* unmanaged<uint, int, uint, int, int, void> RenderbufferSamplesCall =
        (delegate* unmanaged<uint, int, uint, int, int, void>)FindExtensionFunction("glRenderbufferStorageMultisample");
    private static readonly delegate* unmanaged<uint, uint, uint, uint, void> AttachRenderbufferCall =
        (delegate* unmanaged<uint, uint, uint, uint, void>)FindExtensionFunction("glFramebufferRenderbuffer");
    private static readonly delegate* unmanaged<uint, uint, void> BindFramebufferCall =
        (delegate* unmanaged<uint, uint, void>)FindExtensionFunction("glBindFramebuffer");
    private static readonly delegate* unmanaged<uint, uint> CheckFramebufferCall =
        (delegate* unmanaged<uint, uint>)FindExtensionFunction("glCheckFramebufferStatus");
    /// <summary>
    /// The first four numbers are two opposite corners of the source rectangle, the next four those
    /// of the target.
    /// </summary>
    private static readonly delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void>
        BlitFramebufferCall =
            (delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void>)FindExtensionFunction(
                "glBlitFramebuffer");

    public const uint DepthTest = 0x0B71,
        Blend = 0x0BE2,
        CullFace = 0x0B44,
        ScissorTest = 0x0C11,
        StencilTest = 0x0B90,
        PolygonOffsetFill = 0x8037;
    public const uint Clockwise = 0x0900, CounterClockwise = 0x0901;
    /// <summary>
    /// These can be joined for Clear and Copy: ColorBit | DepthBit is 0x4100 and handles both
    /// buffers in one call.
    /// </summary>
    public const uint ColorBit = 0x4000, DepthBit = 0x0100;
    public const uint One = 1, SourceAlpha = 0x0302, OneMinusSourceAlpha = 0x0303;
    public const uint Texture2D = 0x0DE1;

    private static nint FindFunction(string name) => NativeLibrary.GetExport(OpenGlLibrary, name);

    /// <summary>
    /// The address of a newer OpenGL function; 0 if it is missing. Some systems only provide it while a window is open.
    /// </summary>
    private static nint FindExtensionFunction(string name)
    {
        // On Windows, the library itself exports only the old functions, so newer ones are
        // requested from the driver below. Elsewhere, a missing export is final.
        if (NativeLibrary.TryGetExport(OpenGlLibrary, name, out var functionAddress)) return functionAddress;
        if (!OperatingSystem.IsWindows()) return 0;
        var getAddress = (delegate* unmanaged<byte*, nint>)FindFunction("wglGetProcAddress");
        // The C function reads up to a zero byte, which .NET strings don't pass on by themselves.
        // The array is pinned so that the garbage collector can't move it during the call.
        fixed (byte* text = System.Text.Encoding.ASCII.GetBytes(name + '\0')) return getAddress(text);
    }

    /// <summary>Whether the driver supports multisampling: drawing several samples per pixel.</summary>
    public static bool IsMultisamplingSupported => GenRenderbuffersCall != null && RenderbufferSamplesCall != null
        && BlitFramebufferCall != null;

    /// <summary>
    /// Creates a colour or depth buffer and attaches it to the current framebuffer. All
    /// depth buffers have the same format, so that they can be copied to each other.
    /// </summary>
    /// <param name="samplesPerPixel">The number of samples per pixel; 0 for a buffer without multisampling.</param>
    public static uint AttachNewRenderbuffer(bool depth, int samplesPerPixel, int width, int height)
    {
        // Needs a bound framebuffer and multisampling support, even for 0 samples, because the
        // same function reserves the memory. The caller owns the returned id and must pass it to
        // DeleteRenderbuffer.
        const uint buffer = 0x8D41, frame = 0x8D40;
        uint id;
        GenRenderbuffersCall(1, &id);
        BindRenderbufferCall(buffer, id);
        // All buffers of one framebuffer need the same number of samples, otherwise it is
        // incomplete.
        RenderbufferSamplesCall(buffer, samplesPerPixel, depth ? 0x81A6u : 0x8058u, width, height);
        AttachRenderbufferCall(frame, depth ? 0x8D00u : 0x8CE0u, buffer, id);
        return id;
    }

    public static void DeleteRenderbuffer(uint id) => DeleteRenderbuffersCall(1, &id);
    /// <summary>
    /// Checks the framebuffer that is bound now, so ask after all its buffers are attached.
    /// </summary>
    public static bool IsFramebufferComplete => CheckFramebufferCall(0x8D40) == 0x8CD5;

    /// <summary>
    /// Copies a part of one framebuffer to another. If only the source has several samples per pixel, they
    /// are averaged. If only the target has several, all samples of a pixel get the same value.
    /// </summary>
    public static void Copy(uint from, uint to, SKRectI part, uint mask)
    {
        // The scissor rectangle would also cut off copied pixels. The test stays off afterwards,
        // so a caller that needs it must enable it again.
        DisableCall(ScissorTest);
        BindFramebufferCall(0x8CA8, from);
        BindFramebufferCall(0x8CA9, to);
        // Both rectangles are equal, so nothing is scaled. OpenGL counts y from the lower edge: a
        // part with left 10, top 20, right 110 and bottom 70 copies 100 x 50 pixels, starting 20
        // rows above that edge. Depth can only be copied without interpolation, which limits the
        // choice of filter.
        BlitFramebufferCall(part.Left, part.Top, part.Right, part.Bottom, part.Left, part.Top, part.Right, part.Bottom,
            mask, 0x2600);
        // Leaves the target bound for both reading and drawing, whatever was bound before.
        BindFramebufferCall(0x8D40, to);
    }

    public static void Enable(uint capability) => EnableCall(capability);
    public static void Disable(uint capability) => DisableCall(capability);

    public static void Set(uint capability, bool on)
    {
        if (on)
            EnableCall(capability);
        else
            DisableCall(capability);
    }

    /// <summary>
    /// Decides which side of a triangle counts as its front, and so what CullBackFaces removes
    /// while CullFace is enabled.
    /// </summary>
    public static void FrontFace(uint winding) => FrontFaceCall(winding);
    public static void CullBackFaces() => CullFaceCall(0x0405);
    /// <summary>
    /// Lets a surface be drawn again at exactly the depth it already has, which a plain "less" test
    /// would reject.
    /// </summary>
    public static void SetDepthTestToLessOrEqual() => DepthFuncCall(0x0203);
    /// <summary>
    /// Also affects Clear: while this is off, clearing DepthBit changes nothing.
    /// </summary>
    public static void DepthMask(bool on) => DepthMaskCall(on ? (byte)1 : (byte)0);

    /// <summary>
    /// Tells OpenGL that the current framebuffer has only a depth buffer and no
    /// colour buffer. Otherwise, OpenGL 3.3 rejects the framebuffer as incomplete.
    /// </summary>
    public static void DisableColorBuffer()
    {
        // Both settings belong to the bound framebuffer, so bind the right one first.
        DrawBufferCall(0);
        ReadBufferCall(0);
    }

    public static void Clear(uint mask) => ClearCall(mask);

    /// <summary>
    /// Sets how colours are blended. Opacity is always added up,
    /// so that pictures with a transparent background are correct.
    /// </summary>
    public static void BlendFunc(uint source, uint target)
    {
        // With SourceAlpha and OneMinusSourceAlpha, opacity 0.5 drawn over 0.5 gives 0.5 * 1 + 0.5
        // * 0.5 = 0.75. The fallback also multiplies the new opacity by the source factor, giving
        // only 0.5.
        if (BlendFuncSeparateCall != null)
            BlendFuncSeparateCall(source, target, One, target);
        else
            BlendFuncCall(source, target);
    }

    public static void BindTexture(uint id) => BindTextureCall(Texture2D, id);
    /// <summary>
    /// Only has an effect while PolygonOffsetFill is enabled. The factor grows with the slope of
    /// the surface; the units are a constant shift.
    /// </summary>
    public static void PolygonOffset(float factor, float units) => PolygonOffsetCall(factor, units);
    /// <summary>
    /// Changes the texture that is bound at the moment, so call BindTexture first.
    /// </summary>
    public static void TexParameter(uint name, uint value) => TexParameterCall(Texture2D, name, (int)value);
    public static void Viewport(int x, int y, int width, int height) => ViewportCall(x, y, width, height);
    public static void Scissor(int x, int y, int width, int height) => ScissorCall(x, y, width, height);
    /// <summary>
    /// Only stores the colour; a later Clear with ColorBit uses it.
    /// </summary>
    public static void ClearColor(float r, float g, float b, float a) => ClearColorCall(r, g, b, a);
    public static void ClearDepth(double depth) => ClearDepthCall(depth);
    public static void ColorMask(bool on) => ColorMaskCall(On(on), On(on), On(on), On(on));

    /// <summary>
    /// Reads from the start of the bound index buffer. The count is that of indices, not triangles:
    /// two triangles need 6. The flag must match how the buffer was filled; 16-bit indices reach
    /// vertex 65535 at most.
    /// </summary>
    public static void DrawElements(int count, bool has32BitIndices) =>
        DrawElementsCall(4, count, has32BitIndices ? 0x1405u : 0x1403u, 0);

    /// <summary>Removes the texture filter that the interface has left on a texture unit.</summary>
    public static void ClearSampler(uint textureUnit)
    {
        // A bound sampler overrides the texture's own settings, including those from TexParameter;
        // binding 0 brings them back. The unit is a plain index, starting at 0.
        if (BindSamplerCall != null) BindSamplerCall(textureUnit, 0);
    }

    private static byte On(bool on) => on ? (byte)1 : (byte)0;
}
