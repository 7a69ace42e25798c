// Draws soft, round particles: spray, smoke, glows and pools of light. Each particle is one instance of a square.
//
// vertexAt.xy: the corner of the square, from -1 to 1.
// placeX: the position of the particle in the world, and its radius in metres as the fourth value.
// tint: the colour, and the opacity (or the brightness of a glow) as the fourth value.
//
// Uniforms:
//   acrossDir, upDir  the directions of the square's sides
//   fadeNear          the distance from the camera within which particles fade out, in metres
//
// GLOWS: the particles add light to the picture. Otherwise, they cover what is behind them.
#include common
uniform vec3 acrossDir, upDir;
uniform float fadeNear;

#vertex
// ink: colour and opacity; corner: the corner of the square, and its height above the ground in metres
out vec4 ink;
out vec3 corner;
void main()
{
    corner.xy = vertexAt.xy;
    vec3 at = placeX.xyz + (acrossDir * corner.x + upDir * corner.y) * placeX.w;
    corner.z = at.y;
    vec4 haze = hazeAt(at);
    ink = tint;
    ink.a *= clamp((distance(placeX.xyz, eye) - fadeNear * 0.3) / (fadeNear * 0.7 + 0.001), 0.0, 1.0);
#ifdef GLOWS
    ink.a *= haze.w;
#else
    // Compute light, haze and tone mapping per vertex. Many particles of spray
    // cover each other, so computing them per pixel would take too long.
    ink.rgb = tone(ink.rgb * (mix(horizon, zenith, 0.45) + sunColor * 0.4) * haze.w + haze.rgb);
#endif
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec4 ink;
in vec3 corner;
out vec4 color;
void main()
{
    float soft = max(1.0 - dot(corner.xy, corner.xy), 0.0);
#ifdef GLOWS
    // Don't apply tone mapping: the light is added to a picture that already has it.
    color = vec4(ink.rgb * (ink.a * soft * soft * soft), 0.0);
#else
    // Fade the particle out near the ground, otherwise the ground would cut it off with a hard edge.
    color = vec4(ink.rgb, ink.a * soft * soft * clamp(corner.z * 1.6, 0.0, 1.0));
#endif
}
