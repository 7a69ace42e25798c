// Asphalt. uv.x: metres from the racing line, uv.y: metres along it. Vertex colour: the dry road (or kerb, or line);
// its alpha: how much rubber lies there. FLAT_COLOR: no rubber and no grain, for kerbs and painted ground.
#include common

#vertex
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
    // Tyres draw everything on a road lengthways: strands of rubber, dust and polished stone, a hand wide and some cars long.
    vec4 strands = texture(noiseMap, vec2(line.x * 0.105, line.y * 0.0024));
    float e = abs(line.x);
    float beside = e - 0.78;
    rubber = (0.80 * exp2(-2.4 * beside * beside) * (0.50 + 0.85 * strands.b) + 0.62 * exp2(-0.16 * e * e) * (0.45 + 0.9 * strands.g)) * line.z;
    albedo *= (1.0 - 0.62 * min(rubber, 1.15)) * (0.72 + 0.19 * strands.b + 0.14 * strands.a + 0.13 * strands.g);
    polish = 0.55 + 0.45 * rubber;
#endif
    float sunlit = softShadow(shadowAt);
    vec3 light = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * sunlit);
#ifdef WET
    // Water gathers in the hollows and is thrown off the racing line.
    float hollow = texture(noiseMap, at.xz * 0.009).r;
    float water = clamp(wetness * 1.7 - 0.35 - rubber * 0.35, 0.0, 1.0);
    float puddle = smoothstep(0.62 - 0.4 * wetness, 0.72 - 0.25 * wetness, hollow) * water;
    vec3 v = normalize(at - eye);
    float grazing = 1.0 - abs(v.y);
    grazing *= grazing;
    float strength = (0.03 + 0.85 * grazing * grazing) * mix(0.35 * wetness, 1.0, puddle);
    vec2 ripple = (grain.ba - 0.5) * mix(0.055, 0.012, puddle);
    vec3 r = vec3(v.x + ripple.x, -v.y, v.z + ripple.y);
    vec3 around = skyAt(r, mix(4.0, 1.0, puddle));
    vec2 here = gl_FragCoord.xy / screenSize + ripple * vec2(0.5, 1.6);
    vec4 things = textureLod(mirrorMap, here, 0.0);
    around = mix(around, things.rgb * things.rgb * 3.0, things.a);
    albedo *= 1.0 - 0.56 * wetness;
    vec3 c = albedo * light * (1.0 - strength) + around * strength;
#else
    vec3 c = albedo * light;
    // Seen flat, stone shines: a little of the sky everywhere, and the sun's own road towards it.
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
