// Draws rectangles that lie on a surface, such as white lines on the road. Their edges are anti-aliased here, and
// lines that are thinner than a pixel become more transparent instead of breaking up into dots.
//
// uv: the position in metres from the middle of the rectangle, to the right and ahead.
// vertexSurface: half the width and half the length of the rectangle, in metres.
//
// Uniforms:
//   _Color  multiplied with the vertex colour; alpha is the opacity
//
// Keywords:
//   SOFT   The rectangle fades out over its outer 1.1 m, like the dark patch under a car.
//   DRAWN  Light, shadows and haze don't change the colour: for a line on the map, or a line of light.
#include common
uniform vec4 _Color;

#vertex
// ink: colour and opacity; shape: uv, half the width and half the length
out vec4 ink;
out vec4 haze;
out vec4 shape;
out vec3 shadowAt;

void main()
{
    vec3 at = worldAt();
    ink = vec4(vertexColor.rgb * vertexColor.rgb * tint.rgb * _Color.rgb, vertexColor.a * _Color.a * tint.a);
    shape = vec4(vertexUv, vertexSurface);
    shadowAt = shadowPlace(at, vec3(0.0, 1.0, 0.0));
    haze = hazeAt(at);
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec4 ink;
in vec4 haze;
in vec4 shape;
in vec3 shadowAt;
out vec4 color;

void main()
{
#ifdef SOFT
    vec2 beyond = max(abs(shape.xy) - max(shape.zw - 1.1, vec2(0.0)), vec2(0.0)) / min(shape.zw, vec2(1.1));
    float a = 1.0 - min(dot(beyond, beyond), 1.0);
    a *= a;
#else
    // The size of a pixel on the surface, in metres.
    vec2 pixel = max(fwidth(shape.xy), vec2(1e-4));
    vec2 inside = clamp((shape.zw - abs(shape.xy)) / pixel + 0.5, 0.0, 1.0) * min(shape.zw * 2.0 / pixel, vec2(1.0));
    float a = inside.x * inside.y;
#endif
#ifdef DRAWN
    color = vec4(sqrt(ink.rgb), ink.a * a);
#else
    vec3 light = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * shadow(shadowAt));
    color = vec4(finish(ink.rgb * light * haze.w + haze.rgb), ink.a * a);
#endif
}
