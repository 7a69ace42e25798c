#include common
uniform vec3 acrossDir, upDir;
uniform float fadeNear;

#vertex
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
    // One tone for the whole of it: spray covers much of the picture many times over.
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
    // Light adds to a picture that has its tone already.
    color = vec4(ink.rgb * (ink.a * soft * soft * soft), 0.0);
#else
    // Nothing is cut off where it meets the ground.
    color = vec4(mapped(ink.rgb), ink.a * soft * soft * clamp(corner.z * 1.6, 0.0, 1.0));
#endif
}
