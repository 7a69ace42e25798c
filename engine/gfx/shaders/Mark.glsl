// Painted marks and soft patches that lie on something. uv: metres from the middle of the mark; the surface values are its
// half width and half length. Edges are as wide as a pixel, and what is thinner than one fades. SOFT: fades over 1.1 m.
// DRAWN: keeps its own colour in every light, like a line on a map.
#include common
uniform vec4 _Color;

#vertex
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
