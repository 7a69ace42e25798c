// The polished floor under a car that is shown alone. uv: metres from the middle. _Glow colours its ring of light.
// OUTDOORS: slabs of concrete as far as one sees.
#include common
uniform vec3 _Glow;
uniform vec4 _LightPosition0, _LightPosition1, _LightPosition2, _LightColour, _LightIntensity, _SunLightDir, _SunLightColor;

#vertex
out vec3 at, shadowAt;
out vec2 uv;
out vec4 haze;
void main()
{
    at = worldAt();
    uv = vertexUv;
    haze = hazeAt(at);
    shadowAt = shadowPlace(at, vec3(0.0, 1.0, 0.0));
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec3 at, shadowAt;
in vec2 uv;
in vec4 haze;
out vec4 color;

// The pool that a lamp throws on the floor.
vec3 pool(vec4 place, float colour, float strength)
{
    vec3 to = place.xyz - at * place.w;
    float away = dot(to, to);
    return lampColor(colour) * (strength * max(to.y, 0.0) * inversesqrt(away) * 14.0 / (14.0 + away));
}

void main()
{
    float far = length(uv);
    vec3 v = normalize(at - eye);
    float facing = 1.0 + v.y;
    facing *= facing;

    // Softer the higher the thing stands that it mirrors, as on brushed stone.
    vec2 here = gl_FragCoord.xy / screenSize;
    vec4 things = vec4(0.0);
    for (int i = 0; i < 6; i++)
    {
        float turn = float(i) * 1.0472 + 0.4;
        vec4 one = textureLod(mirrorMap, here + vec2(cos(turn), sin(turn) * 1.7) * (i % 2 == 0 ? 0.0016 : 0.0034), 0.0);
        things += vec4(one.rgb * one.rgb * 3.0 * one.a, one.a);
    }
    things /= 6.0;
#ifdef OUTDOORS
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    vec2 wide = max(fwidth(at.xz), vec2(1e-3));
    vec2 beside = abs(fract(at.xz / 4.5 + 0.5) - 0.5) * 4.5;
    vec2 lines = clamp((0.025 - beside) / wide + 0.5, 0.0, 1.0) * min(vec2(0.05) / wide, vec2(1.0));
    vec3 stone = vec3(0.20, 0.19, 0.20) * (0.80 + 0.2 * grain.b + 0.2 * grain.a) * (1.0 - 0.45 * max(lines.x, lines.y));
    vec3 lit = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * softShadow(shadowAt));
    float shine = (0.06 + 0.62 * facing * facing) * (0.75 + 0.5 * grain.g);
    vec3 around = mix(skyAt(vec3(v.x, -v.y, v.z), 5.0), things.rgb, things.a);
    color = vec4(finish((stone * lit * (1.0 - shine) + around * shine) * haze.w + haze.rgb), 1.0);
    return;
#endif
    float light = smoothstep(9.0, 0.5, far);
    vec3 c = vec3(0.085, 0.090, 0.108) * (0.35 + 1.1 * light) * (0.55 + 0.45 * softShadow(shadowAt));
    vec3 pools = pool(_LightPosition0, _LightColour.x, _LightIntensity.x) + pool(_LightPosition1, _LightColour.y, _LightIntensity.y) + pool(_LightPosition2, _LightColour.z, _LightIntensity.z);
    c += pools * 0.05 * light;
    c += _SunLightColor.rgb * (0.10 * pow(max(dot(vec3(v.x, -v.y, v.z), _SunLightDir.xyz), 0.0), 24.0));
    float strength = 0.10 + 0.42 * facing * facing;
    c = c * (1.0 - strength * things.a) + things.rgb * strength;
    float pixel = max(fwidth(far), 0.004);
    float ring = clamp((0.022 - abs(far - 4.6)) / pixel + 0.5, 0.0, 1.0) * min(0.044 / pixel, 1.0);
    c += (_Glow * 0.8 + 0.12) * (ring * 0.75 + 0.05 * exp(-abs(far - 4.6) * 7.0));
    color = vec4(finish(c), smoothstep(13.0, 5.5, far));
}
