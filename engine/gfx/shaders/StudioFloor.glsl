// Draws the floor under a car that is shown on its own, with reflections of the car and its surroundings. The
// reflections of objects come from the reflection texture.
//
// uv: the position in metres from the middle of the floor. In the garage, y points towards the gate.
//
// Uniforms:
//   _Glow                          the main colour of the car, which tints the line of light on the floor
//   _Ahead                         the direction (x, z) from the car to the gate of the garage
//   _LightPosition0 to 2           the position of each studio lamp, followed by 1; or the direction towards it,
//                                  followed by 0
//   _LightColour, _LightIntensity  one value per lamp; lampColor unpacks the colours
//   _SunLightDir, _SunLightColor   the direction towards the brightest lamp, and its colour
//
// Without a keyword, this is a polished disc in the photo studio, which fades out towards its edge. Keywords:
//   INDOORS   the polished floor of the team's garage
//   OUTDOORS  a yard of concrete slabs
#include common
uniform vec3 _Glow;
uniform vec2 _Ahead;
uniform vec4 _LightPosition0, _LightPosition1, _LightPosition2, _LightColour, _LightIntensity, _SunLightDir, _SunLightColor;

#vertex
out vec3 at, shadowAt;
out vec2 uv;
out vec4 haze;
// The light of the three studio lamps: colour times intensity.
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

// The light of a lamp on the floor.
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

    // The reflected objects. Polish.glsl has multiplied their light with alpha, unless the ground is wet.
    vec4 things = textureLod(mirrorMap, gl_FragCoord.xy / screenSize, 0.0);
    things.rgb *= things.rgb * 3.0;
#if defined(INDOORS)
    // Compute what the floor reflects of the garage itself, from the sizes in TeamGarage.cs. r is the reflected view
    // direction, and look its horizontal part: to the right and towards the gate.
    vec3 r = vec3(v.x, -v.y, v.z);
    vec2 look = vec2(dot(r.xz, vec2(_Ahead.y, -_Ahead.x)), dot(r.xz, _Ahead));
    // Where the reflected ray meets the wall with the gate (x, height), and how far that is outside the gate's opening.
    vec2 gate = vec2(uv.x, 0.0) + vec2(look.x, r.y) * ((7.6 - uv.y) / max(look.y, 0.01));
    float beyond = max(abs(gate.x) - 6.1, gate.y - 3.7);
    // Where the ray meets the ceiling; how far that is from the nearest lamp,
    // in widths of the blurred lamp; and whether this part of the ceiling has lamps.
    vec2 above = uv + look * (4.5 / r.y);
    float beside = (abs(fract(above.x / 3.6) - 0.5) * 3.6) / (0.16 + 0.012 * 4.5 / r.y);
    vec2 inside = 1.0 - smoothstep(vec2(5.6, 7.6), vec2(7.0, 9.4), abs(above + vec2(0.0, 1.0)));
    vec3 room = vec3(0.016, 0.018, 0.030) + vec3(0.80, 0.92, 1.15) * (exp(-beside * beside) * inside.x * inside.y);
    // Through the gate, the evening sky is reflected; round it, the line of light.
    room = mix(room, skyAt(r + vec3(0.0, 0.05, 0.0), 3.0) * vec3(1.0, 0.82, 0.66), 1.0 - smoothstep(-0.25, 0.25, beyond)) + vec3(0.70, 0.80, 1.0) * exp(-beyond * beyond * 34.0);

    // The floor is lit by the cold lamps at the ceiling and by the evening sun
    // from the gate. It is dark under the car, which stands at the origin, along the z axis.
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    vec2 aside = max(abs(at.xz) - vec2(0.45, 1.9), 0.0);
    float under = 1.0 + 1.6 * dot(aside, aside);
    under = 1.0 - 0.88 / (under * under);
    vec3 lit = vec3(0.60, 0.72, 1.0) * (0.35 + 0.65 / (1.0 + 0.03 * dot(uv, uv))) + hazeSun * (0.3 / (1.0 + (7.6 - uv.y) * (7.6 - uv.y) * 0.2));
    vec3 c = vec3(0.050, 0.055, 0.078) * (0.86 + 0.28 * grain.b) * lit;

    // Add the line of light round the place where the car stands.
    float edge = max(abs(at.x) - 1.7, abs(at.z) - 3.5);
    float pixel = max(fwidth(edge), 0.004);
    c += (_Glow * 0.4 + 0.05) * (clamp((0.03 - abs(edge)) / pixel + 0.5, 0.0, 1.0) * min(0.06 / pixel, 1.0));
    float shine = (0.09 + 0.62 * grazing * grazing) * (0.86 + 0.28 * grain.g);
    color = vec4(finish((c * (1.0 - shine) + (room * (1.0 - things.a) + things.rgb) * shine) * under), 1.0);
#elif defined(OUTDOORS)
    vec4 grain = texture(noiseMap, at.xz * 0.0833);
    // The size of a pixel on the floor, in metres.
    vec2 wide = max(fwidth(at.xz), vec2(1e-3));
    // The distance from the next joint between two slabs, which are 4.5 m wide. The joints are dark lines.
    vec2 beside = abs(fract(at.xz / 4.5 + 0.5) - 0.5) * 4.5;
    vec2 lines = clamp((0.025 - beside) / wide + 0.5, 0.0, 1.0) * min(vec2(0.05) / wide, vec2(1.0));
    vec3 stone = vec3(0.055, 0.085, 0.16) * (0.80 + 0.2 * grain.b + 0.2 * grain.a) * (1.0 - 0.45 * max(lines.x, lines.y));
    vec3 lit = mix(horizon, zenith, 0.45) + sunColor * (sunDir.y * softShadow(shadowAt));
    float shine = (0.05 + 0.40 * grazing * grazing) * (0.75 + 0.5 * grain.g);
    vec3 around = skyAt(vec3(v.x, 0.12 - v.y, v.z), 4.0) * vec3(1.0, 0.82, 0.66) * (1.0 - things.a) + things.rgb;
    color = vec4(finish((stone * lit * (1.0 - shine) + around * shine) * haze.w + haze.rgb), 1.0);
#else
    float light = 1.0 - smoothstep(0.5, 9.0, far);
    vec3 c = vec3(0.085, 0.090, 0.108) * (0.35 + 1.1 * light) * (0.55 + 0.45 * softShadow(shadowAt));
    vec3 pools = pool(_LightPosition0, lamp0) + pool(_LightPosition1, lamp1) + pool(_LightPosition2, lamp2);
    c += pools * 0.05 * light;
    // The reflection of the brightest lamp: a specular highlight with the exponent 24.
    float glint = max(dot(vec3(v.x, -v.y, v.z), _SunLightDir.xyz), 0.0);
    glint *= glint * glint;
    glint *= glint;
    glint *= glint;
    c += _SunLightColor.rgb * (0.10 * glint * glint);
    float strength = 0.10 + 0.42 * grazing * grazing;
    c = c * (1.0 - strength * things.a) + things.rgb * strength;
    float pixel = max(fwidth(far), 0.004);
    // Add a ring of light round the car.
    float ring = clamp((0.022 - abs(far - 4.6)) / pixel + 0.5, 0.0, 1.0) * min(0.044 / pixel, 1.0);
    c += (_Glow * 0.8 + 0.12) * (ring * 0.75 + 0.05 * exp(-abs(far - 4.6) * 7.0));
    color = vec4(finish(c), 1.0 - smoothstep(5.5, 13.0, far));
#endif
}
