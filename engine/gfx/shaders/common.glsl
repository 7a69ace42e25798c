// Values of the whole picture. Colours are linear; stored ones are square roots.
uniform mat4 viewProjection;
uniform vec3 eye, sunDir, sunColor, zenith, horizon, groundLight, hazeColor, hazeSun;
uniform float hazeDensity, exposure, lamps, wetness, seconds, skyScale;
uniform vec2 screenSize;

vec3 tone(vec3 c)
{
    c *= exposure;
    return sqrt(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14));
}

// From high above, 0 to 1, the land turns into a map of itself: calm tones from water to sand, a little warmer where the sun goes down.
#ifdef MAPPED
uniform float _Map;
#else
#define _Map 0.0
#endif
vec3 mapped(vec3 c)
{
#if defined(FRAGMENT) && defined(MAPPED)
    vec2 place = gl_FragCoord.xy / screenSize;
    vec3 low = mix(vec3(0.060, 0.078, 0.160), vec3(0.105, 0.086, 0.170), place.x);
    vec3 high = mix(vec3(0.285, 0.275, 0.445), vec3(0.540, 0.335, 0.400), place.x * (1.0 - 0.5 * place.y));
    return mix(c, mix(low, high, smoothstep(0.02, 0.86, dot(c, vec3(0.3, 0.55, 0.15)))), _Map);
#else
    return c;
#endif
}

// A lamp's colour that travels in one number, 129 steps a channel.
vec3 lampColor(float number)
{
    float blue = floor(number / 16641.0);
    float green = floor((number - blue * 16641.0) / 129.0);
    return vec3(number - blue * 16641.0 - green * 129.0, green, blue) / 128.0;
}

// Mirror pictures keep the light itself: the road that reads them does the rest.
vec3 finish(vec3 c)
{
#ifdef MIRROR
    return sqrt(c * 0.33333);
#else
    return mapped(tone(c));
#endif
}

vec3 skyLight(vec3 n) { return mix(groundLight, mix(horizon, zenith, 0.45), n.y * 0.5 + 0.5); }

// Two colours stand for the sky where a texture would cost too much.
vec3 plainSky(vec3 d) { return mix(groundLight, mix(horizon, zenith, clamp(d.y, 0.0, 1.0)), smoothstep(-0.15, 0.1, d.y)); }

#ifdef POINT_LIGHTS
uniform vec4 lightPlaces[3], lightColors[3];
vec3 pointLights(vec3 at, vec3 n)
{
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 3; i++)
    {
        vec3 to = lightPlaces[i].xyz - at;
        float way = dot(to, to);
        float fade = max(1.0 - way * lightPlaces[i].w, 0.0);
        sum += lightColors[i].rgb * (fade * fade * max(dot(n, to) * inversesqrt(way + 1e-4), 0.0));
    }
    return sum;
}
#else
vec3 pointLights(vec3 at, vec3 n) { return vec3(0.0); }
#endif

#ifdef VERTEX
layout(location = 0) in vec3 vertexAt;
layout(location = 1) in vec2 vertexUv;
layout(location = 2) in vec3 vertexNormal;
layout(location = 3) in vec4 vertexColor;
layout(location = 5) in vec2 vertexSurface;

#ifdef INSTANCED
layout(location = 8) in vec4 placeX;
layout(location = 9) in vec4 placeY;
layout(location = 10) in vec4 placeZ;
layout(location = 11) in vec4 tint;
#else
uniform vec4 place[3];
#define placeX place[0]
#define placeY place[1]
#define placeZ place[2]
const vec4 tint = vec4(1.0);
#endif

vec3 worldAt() { vec4 p = vec4(vertexAt, 1.0); return vec3(dot(placeX, p), dot(placeY, p), dot(placeZ, p)); }
vec3 worldNormal() { return normalize(vec3(dot(placeX.xyz, vertexNormal), dot(placeY.xyz, vertexNormal), dot(placeZ.xyz, vertexNormal))); }
float occlusion() { return vertexSurface.x; }
float kind() { return floor(vertexSurface.y + 0.001); }
float gloss() { return fract(vertexSurface.y); }

// Colour already weighted; the last value is what is left of the thing behind it.
vec4 hazeAt(vec3 at)
{
    vec3 way = at - eye;
    float far = length(way);
    float clear = exp(-hazeDensity * (1.0 - _Map) * far);
    float towards = max(dot(way, sunDir) / max(far, 0.01), 0.0);
    towards *= towards;
    return vec4(mix(hazeColor, hazeSun, 0.75 * towards * towards) * (1.0 - clear), clear);
}
#endif

#ifdef SHADOWED
uniform mat4 shadowMatrix;
uniform vec4 shadowInfo;    // offset along the normal, size of a texel, darkness
#ifdef VERTEX
vec3 shadowPlace(vec3 at, vec3 n)
{
    float grazing = 1.0 - abs(dot(n, sunDir));
    return (shadowMatrix * vec4(at + n * shadowInfo.x * (1.0 + 2.0 * grazing), 1.0)).xyz;
}
#endif
#ifdef FRAGMENT
uniform sampler2DShadow shadowMap;
float shadowFade(vec3 at)
{
    vec2 edge = abs(at.xy * 2.0 - 1.0);
    return clamp((1.0 - max(edge.x, edge.y)) * 7.0, 0.0, 1.0) * shadowInfo.z;
}
float shadow(vec3 at) { return 1.0 - (1.0 - texture(shadowMap, at)) * shadowFade(at); }
float softShadow(vec3 at)
{
    vec3 aside = vec3(shadowInfo.y * vec2(0.9, 0.5), 0.0);
    float lit = 0.5 * (texture(shadowMap, at + aside) + texture(shadowMap, at - aside));
    return 1.0 - (1.0 - lit) * shadowFade(at);
}
#endif
#else
vec3 shadowPlace(vec3 at, vec3 n) { return vec3(0.0); }
float shadow(vec3 at) { return 1.0; }
float softShadow(vec3 at) { return 1.0; }
#endif

#ifdef FRAGMENT
uniform sampler2D skyMap, noiseMap, mirrorMap;
vec3 skyAt(vec3 d, float blur)
{
    d.y = abs(d.y) + 0.02;
    vec3 c = textureLod(skyMap, d.xz / (length(d) + d.y) * 0.495 + 0.5, blur).rgb;
    return c * c * skyScale;
}
#endif
