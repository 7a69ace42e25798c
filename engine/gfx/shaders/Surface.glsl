// Draws everything that has no shader of its own: buildings, boards, trees, people, wheels. Light is computed per
// vertex, and only shadows per pixel.
//
// Vertex colour: the colour of the surface; alpha is its opacity, which only counts with BLENDED.
// uv: the position in the texture.
//
// Uniforms:
//   _Color         multiplied with the vertex colour
//   _WindStrength  from 0 (no wind) to 10 (storm), for SWAYS
//
// Keywords:
//   TEXTURED         The colour is multiplied with the texture _MainTex.
//   CUTOUT           The surface has holes where the texture's alpha is below 0.5.
//   BLENDED          The surface is transparent. Its opacity is the product of all alpha values.
//   FADES_NEAR       The surface becomes transparent close to the camera, like a fence. Needs BLENDED.
//   LIT_FROM_INSIDE  The whole texture glows when the lamps are on, like a screen.
//   LIT_WINDOWS      Only the warm colours of the texture glow: they are lit windows.
//   SIGNS            Surfaces of the kind "sign" keep their hue in any light, such as the marking of a tyre.
//   STIRS            The texture shows a crowd, in which single people jump up.
//   SWAYS            The object is a tree that moves in the wind.
//   LEAVES           The object is a tree with ragged edges. Here, uv isn't a position in a texture. x: how ragged the
//                    edge is, from 0 to 1; y: the distance from the end of the branch, from 0 (at the end) to 1.
#include common
#ifdef TEXTURED
uniform sampler2D _MainTex;
#endif
uniform vec4 _Color;
uniform float _WindStrength;

#vertex
// ambient: the colour of the surface in ambient light; sun: what sunlight adds where there is no shadow
out vec3 ambient, sun, shadowAt;
out vec4 haze;
out vec2 uv;
out float opacity;
#ifdef LEAVES
// leaf: the position in the noise texture that shows the leaves; side: the absolute values of the normal
// dense: how densely the leaves grow; where this is less than the noise, there is a gap
out vec3 leaf, side;
out float dense;
#endif

void main()
{
    vec3 at = worldAt();
#ifdef LEAVES
    // Set this before the tree is moved by the wind, so that the leaves move with the tree.
    leaf = at * 0.062;
#endif
#ifdef SWAYS
    at.xz += vertexAt.y * vertexAt.y * (0.0005 + 0.00025 * _WindStrength) * sin(seconds * 1.7 + at.x * 0.4 + vec2(0.0, 1.3));
#endif
    vec3 n = worldNormal();
#ifdef LEAVES
    side = abs(n);
    // Leaves are sparse at the outline of the tree, which is seen at a grazing angle, and at the ends of branches.
    dense = mix(1.0, min(abs(dot(n, normalize(at - eye))) * 1.3 - 0.16, vertexUv.y * 2.6), vertexUv.x);
#endif
    vec3 albedo = vertexColor.rgb * vertexColor.rgb * tint.rgb * _Color.rgb;
    vec3 sky = skyLight(n) * occlusion() + pointLights(at, n);
    float k = kind();
    // A lamp shines by itself.
    if (k == 2.0) sky = vec3(0.4 + 5.0 * lamps);
    ambient = albedo * sky;
    // Metal and glass reflect the sky.
    if (k == 1.0 || k == 3.0)
    {
        vec3 v = normalize(at - eye);
        float grazing = 1.0 - max(-dot(n, v), 0.0);
        grazing *= grazing;
        float f = 0.06 + 0.9 * grazing * grazing + (k == 1.0 ? 0.25 : 0.08);
        ambient += plainSky(reflect(v, n)) * f * occlusion();
    }
    sun = albedo * sunColor * (k == 2.0 ? 0.0 : max(dot(n, sunDir), 0.0));
    shadowAt = shadowPlace(at, n);
#ifdef SIGNS
    if (k == 4.0)
    {
        // The colour of a sign has a meaning, so light may change its brightness but not its hue. Compute the
        // colour that the picture should show, and convert it into light with the inverse of the tone mapping.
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
    // Draw bunches of leaves from noise: light on top, dark in between. Project the noise onto the surface
    // along the axis that the surface faces most, otherwise it would be stretched into streaks.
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
    // The texture has 8 rows with 56 people each. Each person jumps up at intervals of
    // their own: the part of the texture that shows this person is moved up and down again.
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
    // How warm the colour is: 1 for a lit window, 0 for everything else.
    float warm = clamp((t.r - t.b) * 7.0 - 0.7, 0.0, 1.0);
    // While the lamps are off, show lit windows as dark glass.
    t.rgb = mix(t.rgb, vec3(0.24, 0.30, 0.38), warm * (1.0 - lamps));
    // Don't draw lit windows into the reflection texture: a wet road is too rough for such
    // sharp reflections, and they would look like scraps of paper on the road.
#ifndef MIRROR
    c = max(c, vec3(lamps * 2.4 * warm));
#endif
#endif
    c *= t.rgb * t.rgb;
#endif
    color = vec4(finish(c * haze.w + haze.rgb), a);
}
