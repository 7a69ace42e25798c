// The polished floor under a car that is shown alone. uv: metres from the middle. _Glow colours its ring of light.
// OUTDOORS: slabs of concrete as far as one sees. INDOORS: the polished floor of the team's garage; _Ahead points
// to its gate, as uv.y does.
#include common
uniform vec3 _Glow;
uniform vec2 _Ahead;
uniform vec4 _LightPosition0, _LightPosition1, _LightPosition2, _LightColour, _LightIntensity, _SunLightDir, _SunLightColor;

#vertex
out vec3 at, shadowAt;
out vec2 uv;
out vec4 haze;
flat out vec3 lamp0, lamp1, lamp2;
void main()
{
    lamp0 = lampColor(_LightColour.x) * _LightIntensity.x;
    lamp1 = lampColor(_LightColour.y) * _LightIntensity.y;
    lamp2 = lampColor(_LightColour.z) * _LightIntensity.z;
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
flat in vec3 lamp0, lamp1, lamp2;
out vec4 color;

// The pool that a lamp throws on the floor.
vec3 pool(vec4 place, vec3 lamp)
{
    vec3 to = place.xyz - at * place.w;
    float away = dot(to, to);
    return lamp * (max(to.y, 0.0) * inversesqrt(away) * 14.0 / (14.0 + away));
}

void main()
{
    float far = length(uv);
    vec3 v = normalize(at - eye);
    float grazing = 1.0 + v.y;
    grazing *= grazing;

    vec4 things = textureLod(mirrorMap, gl_FragCoord.xy / screenSize, 0.0);
    things.rgb *= things.rgb * 3.0;
#if defined(INDOORS)
    // Where the mirrored look leaves the garage: through the gate, or up to the lamps. The measures are those of TeamGarage.
    vec3 r = vec3(v.x, -v.y, v.z);
    vec2 look = vec2(dot(r.xz, vec2(_Ahead.y, -_Ahead.x)), dot(r.xz, _Ahead));
    vec2 gate = vec2(uv.x, 0.0) + vec2(look.x, r.y) * ((7.6 - uv.y) / max(look.y, 0.01));
    float beyond = max(abs(gate.x) - 6.1, gate.y - 3.7);
    vec2 above = uv + look * (4.5 / r.y);
    float beside = (abs(fract(above.x / 3.6) - 0.5) * 3.6) / (0.16 + 0.012 * 4.5 / r.y);
    vec2 inside = smoothstep(vec2(7.0, 9.4), vec2(5.6, 7.6), abs(above + vec2(0.0, 1.0)));
    vec3 room = vec3(0.016, 0.018, 0.030) + vec3(0.80, 0.92, 1.15) * (exp(-beside * beside) * inside.x * inside.y);
    room = mix(room, skyAt(r + vec3(0.0, 0.05, 0.0), 3.0) * vec3(1.0, 0.82, 0.66), smoothstep(0.25, -0.25, beyond)) + vec3(0.70, 0.80, 1.0) * exp(-beyond * beyond * 34.0);

    // Cold light from the ceiling, the evening from the gate, and the dark between wheels and underbody.
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    vec2 aside = max(abs(at.xz) - vec2(0.45, 1.9), 0.0);
    float under = 1.0 + 1.6 * dot(aside, aside);
    under = 1.0 - 0.88 / (under * under);
    vec3 lit = vec3(0.60, 0.72, 1.0) * (0.35 + 0.65 / (1.0 + 0.03 * dot(uv, uv))) + hazeSun * (0.3 / (1.0 + (7.6 - uv.y) * (7.6 - uv.y) * 0.2));
    vec3 c = vec3(0.050, 0.055, 0.078) * (0.86 + 0.28 * grain.b) * lit;

    // The box in which the car belongs.
    float edge = max(abs(at.x) - 1.7, abs(at.z) - 3.5);
    float pixel = max(fwidth(edge), 0.004);
    c += (_Glow * 0.4 + 0.05) * (clamp((0.03 - abs(edge)) / pixel + 0.5, 0.0, 1.0) * min(0.06 / pixel, 1.0));
    float shine = (0.09 + 0.62 * grazing * grazing) * (0.86 + 0.28 * grain.g);
    color = vec4(finish((c * (1.0 - shine) + mix(room, things.rgb, things.a) * shine) * under), 1.0);
#elif defined(OUTDOORS)
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    vec2 wide = max(fwidth(at.xz), vec2(1e-3));
    vec2 beside = abs(fract(at.xz / 4.5 + 0.5) - 0.5) * 4.5;
    vec2 lines = clamp((0.025 - beside) / wide + 0.5, 0.0, 1.0) * min(vec2(0.05) / wide, vec2(1.0));
    vec3 stone = vec3(0.055, 0.085, 0.16) * (0.80 + 0.2 * grain.b + 0.2 * grain.a) * (1.0 - 0.45 * max(lines.x, lines.y));
    vec3 lit = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * softShadow(shadowAt));
    float shine = (0.05 + 0.40 * grazing * grazing) * (0.75 + 0.5 * grain.g);
    vec3 around = mix(skyAt(vec3(v.x, 0.12 - v.y, v.z), 4.0) * vec3(1.0, 0.82, 0.66), things.rgb, things.a);
    color = vec4(finish((stone * lit * (1.0 - shine) + around * shine) * haze.w + haze.rgb), 1.0);
#else
    float light = smoothstep(9.0, 0.5, far);
    vec3 c = vec3(0.085, 0.090, 0.108) * (0.35 + 1.1 * light) * (0.55 + 0.45 * softShadow(shadowAt));
    vec3 pools = pool(_LightPosition0, lamp0) + pool(_LightPosition1, lamp1) + pool(_LightPosition2, lamp2);
    c += pools * 0.05 * light;
    float glint = max(dot(vec3(v.x, -v.y, v.z), _SunLightDir.xyz), 0.0);
    glint *= glint * glint;
    glint *= glint;
    glint *= glint;
    c += _SunLightColor.rgb * (0.10 * glint * glint);
    float strength = 0.10 + 0.42 * grazing * grazing;
    c = c * (1.0 - strength * things.a) + things.rgb * strength;
    float pixel = max(fwidth(far), 0.004);
    float ring = clamp((0.022 - abs(far - 4.6)) / pixel + 0.5, 0.0, 1.0) * min(0.044 / pixel, 1.0);
    c += (_Glow * 0.8 + 0.12) * (ring * 0.75 + 0.05 * exp(-abs(far - 4.6) * 7.0));
    color = vec4(finish(c), smoothstep(13.0, 5.5, far));
#endif
}
