/*
 * Draws the full-screen sky, the particles as instanced quads, and the rain. DrawSky runs after
 * the solid objects, so it only has to fill what they leave open. DrawParticles and DrawRain run
 * inside DrawTransparentObjects, which turns blending on and depth writing off around them. The
 * directions they use come from BeginPass and Render, which must have run for the same camera. The
 * three meshes are built once, in the renderer's constructor.
 */
using System.Numerics;

namespace Engine;

/// <summary>This part of the renderer draws the sky, glows and smoke, and the rain in front of the camera.</summary>
internal sealed unsafe partial class SceneRenderer
{
    private void DrawSky(in Matrix4x4 projection, Camera camera)
    {
        var keyword = _atmosphere.IsPhotoStudio ? "STUDIO"
            : _atmosphere.ZenithColor.Y < .02f ? "STARS"
            : "";
        if (Start("Sky", keyword) is not { } program) return;
        var textureUnit = 0;
        World.Current.GlobalShaderParameters.Apply(program, ref textureUnit);
        Gl.DepthMask(false);
        Gl.Disable(Gl.CullFace);
        // At distance 1, half the picture is 1 / M11 wide and 1 / M22 high, which scales the axes
        // to the edges of the view. With a vertical view angle of 90 degrees, M22 is 1, so the
        // upper edge lies one unit up for each unit ahead.
        program.Set("aheadDir",
            _forwardDirection - _rightDirection * (camera.Shift.X / projection.M11)
            - _upDirection * (camera.Shift.Y / projection.M22));
        program.Set("acrossDir", _rightDirection / projection.M11);
        program.Set("upDir", _upDirection / projection.M22);
        program.Set("cloudWay", _cloudScrollOffset);
        program.Set("sunSize", _atmosphere.CloudCover > 0.9f || _atmosphere.IsPhotoStudio ? 2 : 0.99988f);
        _screenMesh.Draw();
    }

    private void DrawParticles(World world, Camera camera)
    {
        foreach (var particleRenderer in world.ActiveSceneComponents.ParticleRenderers)
        {
            // The layer is the number of a bit in the mask: layer 3 is drawn if the bit with the
            // value 8 is set.
            if (!particleRenderer.Running || particleRenderer.List.Count == 0
                || (camera.Mask >> particleRenderer.Node.Layer & 1) == 0)
                continue;
            var count = particleRenderer.List.Count;
            // Twice the needed size saves a new array each time the list grows a little. Entries
            // from count on are stale, so the calls below are given count.
            if (particleRenderer.Data.Length < count) particleRenderer.Data = new Instance[count * 2];
            // With an interpolation factor of 0.25, a particle is drawn 0.75 of its last movement
            // behind its position.
            var behind = 1 - world.Clock.InterpolationFactor;
            for (var i = 0; i < count; i++)
            {
                var particle = particleRenderer.List[i];
                particleRenderer.Data[i] = new()
                {
                    TransformColumnX = new(particle.Position - particle.MovementSinceLastFrame * behind,
                        particle.Size / 2),
                    Tint = particle.Color
                };
            }
            // Ordinary blending needs the farthest particle first. Glows are added up, which gives
            // the same sum in any order.
            if (!particleRenderer.IsGlowing)
                particleRenderer.Data.AsSpan(0, count).Sort((a, b) => Distance(b).CompareTo(Distance(a)));
            UploadInstances(particleRenderer.Data, count, ref particleRenderer.InstanceBufferId,
                ref particleRenderer.InstanceBufferCapacity);
            if (Start("Spot", particleRenderer.IsGlowing ? "INSTANCED GLOWS" : "INSTANCED") is not { } program) return;
            program.Set("acrossDir", particleRenderer.IsFlatOnGround ? Vector3.UnitX : _rightDirection);
            program.Set("upDir", particleRenderer.IsFlatOnGround ? Vector3.UnitZ : _upDirection);
            program.Set("fadeNear", particleRenderer.IsFlatOnGround ? 0 : particleRenderer.NearCameraFadeDistance);
            Gl.DepthMask(false);
            Gl.Disable(Gl.CullFace);
            Gl.BlendFunc(particleRenderer.IsGlowing ? Gl.One : Gl.SourceAlpha,
                particleRenderer.IsGlowing ? Gl.One : Gl.OneMinusSourceAlpha);
            _particleMesh.DrawInstanced(particleRenderer.InstanceBufferId, 0, count);
        }

        float Distance(in Instance particle) => Vector3.DistanceSquared(
            new(particle.TransformColumnX.X, particle.TransformColumnX.Y, particle.TransformColumnX.Z), _eyePosition);
    }

    private void DrawRain()
    {
        if (Start("Rain", "") is not { } program) return;
        program.Set("acrossDir", _rightDirection);
        program.Set("amount", _atmosphere.RainStrength);
        Gl.Disable(Gl.CullFace);
        // Set again here, because glowing particles may have left additive blending on.
        Gl.BlendFunc(Gl.SourceAlpha, Gl.OneMinusSourceAlpha);
        _rainMesh.Draw();
    }

    /// <summary>
    /// One triangle that reaches beyond the screen: its long side runs through (1, 1), so it covers
    /// the square from -1 to 1 without a seam.
    /// </summary>
    private static Mesh CreateScreenMesh()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(3, -1), new(-1, 3)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.AddTriangle(0, 1, 2);
        return builder.Build("screen");
    }

    private static Mesh CreateParticleMesh()
    {
        var builder = new MeshBuilder();
        foreach (var corner in (ReadOnlySpan<Vector2>)[new(-1, -1), new(1, -1), new(1, 1), new(-1, 1)])
            builder.Point(new(corner, 0), default, Vector3.UnitZ);
        builder.AddQuad(0, 1, 2, 3);
        return builder.Build("spot");
    }

    /// <summary>
    /// The fixed seed gives the same 1500 drops on each start. The four corners of a drop share
    /// their start and kind and differ only in the first argument.
    /// </summary>
    private static Mesh CreateRainMesh()
    {
        var random = new Random(7);
        var builder = new MeshBuilder();
        for (var i = 0; i < 1500; i++)
        {
            var start = new Vector3(random.NextSingle(), random.NextSingle(), random.NextSingle())
                + new Vector3(0.001f);
            var kind = new Vector2(random.NextSingle(), random.NextSingle());
            builder.AddQuad(builder.Point(new(-1, 0, 0), kind, start), builder.Point(new(1, 0, 0), kind, start),
                builder.Point(new(1, 1, 0), kind, start), builder.Point(new(-1, 1, 0), kind, start));
        }
        return builder.Build("rain");
    }
}
