// Draws the road, the pit lane and the kerbs, dry or wet.
//
// uv: the distance in metres from the racing line, to the right, and along the track.
// Vertex colour: rgb is the colour of the dry surface, alpha how much rubber lies on it.
//
// Keywords:
//   FLAT_COLOR  The surface has neither rubber nor grain, like a painted kerb.
//   WET         The surface is wet: it is darker, has puddles, and reflects the sky and objects.
#include common

#vertex
// base: the colour of the dry surface; line: uv, and how much rubber lies on the road
out vec3 at, base, shadowAt;
out vec4 haze;
out vec3 line;

void main()
{
    at = worldAt();
    base = vertexColor.rgb * vertexColor.rgb * occlusion();
    line = vec3(vertexUv, vertexColor.a);
    shadowAt = shadowPlace(at, vec3(0.0, 1.0, 0.0));
    haze = hazeAt(at);
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec3 at, base, shadowAt;
in vec4 haze;
in vec3 line;
out vec4 color;

void main()
{
    vec3 albedo = base;
#ifdef WET
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
#endif
    float rubber = 0.0;
    float polish = 0.0;
#ifndef FLAT_COLOR
    // Tyres leave long, narrow streaks of rubber and dust, so stretch the noise along the track.
    vec4 strands = texture(noiseMap, vec2(line.x * 0.105, line.y * 0.0024));
    // Most rubber lies where the wheels of most cars roll: 0.78 m to the left and right of the racing line.
    float e = abs(line.x);
    float beside = e - 0.78;
    rubber = (0.80 * exp2(-2.4 * beside * beside) * (0.50 + 0.85 * strands.b) + 0.62 * exp2(-0.16 * e * e) * (0.45 + 0.9 * strands.g)) * line.z;
    albedo *= (1.0 - 0.62 * min(rubber, 1.15)) * (0.72 + 0.19 * strands.b + 0.14 * strands.a + 0.13 * strands.g);
    // How much the dry road shines: more where tyres have polished it.
    polish = 0.55 + 0.45 * rubber;
#endif
    float sunlit = softShadow(shadowAt);
    vec3 light = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * sunlit);
#ifdef WET
    // Puddles form in hollows, but fewer on the racing line, because tyres throw the water aside.
    float hollow = texture(noiseMap, at.xz * 0.009).r;
    float water = clamp(wetness * 1.7 - 0.35 - rubber * 0.35, 0.0, 1.0);
    float puddle = smoothstep(0.62 - 0.4 * wetness, 0.72 - 0.25 * wetness, hollow) * water;
    vec3 v = normalize(at - eye);
    float grazing = 1.0 - abs(v.y);
    grazing *= grazing;
    // The share of light that the surface reflects: most in puddles, and more at a grazing angle (Fresnel effect).
    float strength = (0.03 + 0.85 * grazing * grazing) * mix(0.35 * wetness, 1.0, puddle);
    // The reflection is distorted by the grain of the road, but less in the smooth water of a puddle.
    vec2 ripple = (grain.ba - 0.5) * mix(0.055, 0.012, puddle);
    vec3 r = vec3(v.x + ripple.x, -v.y, v.z + ripple.y);
    vec3 around = skyAt(r, mix(4.0, 1.0, puddle));
    // Reflect the objects of the reflection texture, and the sky wherever it has no object.
    vec2 here = gl_FragCoord.xy / screenSize + ripple * vec2(0.5, 1.6);
    vec4 things = textureLod(mirrorMap, here, 0.0);
    // At the edge of an object, squaring multiplies the light with alpha
    // twice, so divide by alpha once, as in Polish.glsl.
    around = around * (1.0 - things.a) + things.rgb * things.rgb * (3.0 / max(things.a, 0.02));
    albedo *= 1.0 - 0.56 * wetness;
    vec3 c = albedo * light * (1.0 - strength) + around * strength;
#else
    vec3 c = albedo * light;
    // At a grazing angle, even dry asphalt shines: it reflects a little of the sky, and more light towards the sun.
    vec3 v = normalize(at - eye);
    float grazing = 1.0 - abs(v.y);
    float sheen = grazing * grazing;
    sheen *= sheen * polish;
    float towards = max(dot(vec3(v.x, -v.y, v.z), sunDir), 0.0);
    towards *= towards;
    towards *= towards;
    c += (horizon * 0.10 + sunColor * (0.17 * towards * sunlit)) * sheen;
#endif
    color = vec4(finish(c * haze.w + haze.rgb), 1.0);
}
