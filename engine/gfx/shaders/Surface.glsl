// Buildings, boards, trees, people: light per vertex, shadow per pixel.
// _Color tints. TEXTURED: _MainTex over the vertex colour. CUTOUT: pixels below half opacity are holes.
// BLENDED: the texture's and the colour's opacity count. LIT_FROM_INSIDE: the texture glows with the lamps.
// LIT_WINDOWS: only what is warm in it does.
// SIGNS: some of it keeps its colour in any light.
// LEAVES: in bunches, with shade between them and ragged ends; uv: how freely they hang, and how far they are from a branch's end. STIRS: a crowd in eight rows of 56, of whom now one and now another jumps up. SWAYS: leaves move in the wind. FADES_NEAR: fences fade before the camera.
#include common
#ifdef TEXTURED
uniform sampler2D _MainTex;
#endif
uniform vec4 _Color;
uniform float _WindStrength;

#vertex
out vec3 ambient, sun, shadowAt;
out vec4 haze;
out vec2 uv;
out float opacity;
#ifdef LEAVES
out vec3 leaf, side;
out float dense;
#endif

void main()
{
    vec3 at = worldAt();
#ifdef LEAVES
    leaf = at * 0.062;
#endif
#ifdef SWAYS
    at.xz += vertexAt.y * vertexAt.y * (0.0005 + 0.00025 * _WindStrength) * sin(seconds * 1.7 + at.x * 0.4 + vec2(0.0, 1.3));
#endif
    vec3 n = worldNormal();
#ifdef LEAVES
    side = abs(n);
    dense = mix(1.0, min(abs(dot(n, normalize(at - eye))) * 1.3 - 0.16, vertexUv.y * 2.6), vertexUv.x);
#endif
    vec3 albedo = vertexColor.rgb * vertexColor.rgb * tint.rgb * _Color.rgb;
    vec3 sky = skyLight(n) * occlusion() + pointLights(at, n);
    float k = kind();
    if (k == 2.0) sky = vec3(0.4 + 5.0 * lamps);
    ambient = albedo * sky;
    if (k == 1.0 || k == 3.0)
    {
        vec3 v = normalize(at - eye);
        float f = 0.06 + 0.9 * pow(1.0 - max(-dot(n, v), 0.0), 4.0) + (k == 1.0 ? 0.25 : 0.08);
        ambient += plainSky(reflect(v, n)) * f * occlusion();
    }
    sun = albedo * sunColor * (k == 2.0 ? 0.0 : max(dot(n, sunDir), 0.0));
    shadowAt = shadowPlace(at, n);
#ifdef SIGNS
    if (k == 4.0)
    {
        // Its colour means something, so light makes it brighter or darker, never another one: what comes out is undone beforehand.
        float lit = clamp(dot(sky + sunColor * max(dot(n, sunDir), 0.0), vec3(0.45)) * exposure, 0.0, 1.0);
        vec3 t = vertexColor.rgb * (0.62 + 0.36 * lit);
        t *= t;
        vec3 b = 0.59 * t - 0.03, a = 2.51 - 2.43 * t;
        ambient = (b + sqrt(b * b + 0.56 * a * t)) / (2.0 * a * exposure);
        sun = vec3(0.0);
    }
#endif
    haze = hazeAt(at);
    uv = vertexUv;
    opacity = vertexColor.a * _Color.a;
#ifdef FADES_NEAR
    opacity *= smoothstep(7.0, 26.0, distance(at, eye));
#endif
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec3 ambient, sun, shadowAt;
in vec4 haze;
in vec2 uv;
in float opacity;
out vec4 color;
#ifdef LEAVES
in vec3 leaf, side;
in float dense;
#endif

void main()
{
    vec3 c = ambient + sun * shadow(shadowAt);
#ifdef LEAVES
    // Leaves in bunches: dark between them, light on top.
    // Each is looked at from its own side, or they would be drawn out into strokes.
    vec4 bunch = texture(noiseMap, side.y > max(side.x, side.z) ? leaf.xz : side.x > side.z ? leaf.zy : leaf.xy);
    float leaves = 0.55 * bunch.b + 0.45 * bunch.a;
    if (dense < leaves - 0.06) discard;
    c *= (0.52 + 0.62 * bunch.g) * (0.70 + 0.52 * smoothstep(0.34, 0.64, leaves));
#endif
    float a = 1.0;
#ifdef BLENDED
    a = opacity;
#endif
#ifdef TEXTURED
#ifdef STIRS
    vec2 seat = floor(uv * vec2(56.0, 8.0));
    float who = fract(sin(dot(seat, vec2(12.99, 78.23))) * 437.58);
    float up = max(fract(seconds * (0.35 + 0.5 * who) + who * 7.0) * 4.0 - 3.0, 0.0);
    vec4 t = texture(_MainTex, uv + vec2(0.0, 0.05 * up * (1.0 - up)));
#else
    vec4 t = texture(_MainTex, uv);
#endif
#ifdef CUTOUT
    if (t.a < 0.5) discard;
#endif
#ifdef BLENDED
    a *= t.a;
#endif
#ifdef LIT_FROM_INSIDE
    c = max(c, vec3(lamps * 1.6));
#endif
#ifdef LIT_WINDOWS
    float warm = clamp((t.r - t.b) * 7.0 - 0.7, 0.0, 1.0);
    // By day all windows are dark glass.
    t.rgb = mix(t.rgb, vec3(0.24, 0.30, 0.38), warm * (1.0 - lamps));
    // A wet road has no sharp pictures: single windows would lie on it like scraps of paper.
#ifndef MIRROR
    c = max(c, vec3(lamps * 2.4 * warm));
#endif
#endif
    c *= t.rgb * t.rgb;
#endif
    color = vec4(finish(c * haze.w + haze.rgb), a);
}
