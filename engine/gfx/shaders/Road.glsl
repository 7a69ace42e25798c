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
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    float rubber = 0.0;
#ifndef FLAT_COLOR
    float e = abs(line.x);
    float beside = e - 0.78;
    rubber = (0.72 * exp2(-3.06 * beside * beside) + 0.55 * exp2(-0.22 * e * e)) * line.z;
    albedo *= (1.0 - 0.6 * rubber) * (0.72 + 0.28 * grain.b + 0.28 * grain.a);
#endif
    vec3 light = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * softShadow(shadowAt));
#ifdef WET
    // Water gathers in the hollows and is thrown off the racing line.
    float hollow = texture(noiseMap, at.xz * 0.009).r;
    float water = clamp(wetness * 1.7 - 0.35 - rubber * 0.35, 0.0, 1.0);
    float puddle = smoothstep(0.62 - 0.4 * wetness, 0.72 - 0.25 * wetness, hollow) * water;
    vec3 v = normalize(at - eye);
    float facing = 1.0 - abs(v.y);
    facing *= facing;
    float strength = (0.03 + 0.85 * facing * facing) * mix(0.35 * wetness, 1.0, puddle);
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
#endif
    color = vec4(finish(c * haze.w + haze.rgb), 1.0);
}
