// What most shaders share: ambient light, point lights, shadows, haze, the sky map and tone mapping.
// Shader.cs copies this file into each shader that includes it.
//
// Colours are linear light. Vertex colours and textures store the square root of each channel, so shaders square them.
// Positions are in metres, directions are unit vectors, and y points up.
//
// The renderer sets these values for each picture:
//   eye                           the camera's position
//   sunDir, sunColor              the direction towards the sun, and the sun's light
//   zenith, horizon, groundLight  ambient light from straight above, from the horizon and from below
//   hazeColor, hazeSun            the colour of distant haze: away from the sun, and towards the sun
//   hazeDensity                   the share of light that haze takes away per metre
//   exposure                      the factor by which light is multiplied before tone mapping
//   lamps                         how bright headlights, floodlights and lit windows are, from 0 to 1
//   wetness                       how wet the road is, from 0 to 1
//   seconds                       the time, for movements; starts again at 0 after an hour
//   skyScale                      the light that the value 1 in the sky map stands for
//   screenSize                    the size of the picture in pixels
//
// The renderer adds these keywords to those of the material:
//   SHADOWED          The object lies within the area of the shadow map.
//   POINT_LIGHTS      The scene has point lights, not only the sun.
//   MIRROR            The reflection texture is being drawn, not the picture itself.
//   MAPPED            The track is shown like a map.
//   INSTANCED         Many copies of a mesh are drawn in one call.
//   VERTEX, FRAGMENT  This part of the shader is being compiled.
uniform mat4 viewProjection;
uniform vec3 eye, sunDir, sunColor, zenith, horizon, groundLight, hazeColor, hazeSun;
uniform float hazeDensity, exposure, lamps, wetness, seconds, skyScale;
uniform vec2 screenSize;

// Tone mapping: converts linear light into a colour of the picture, as Atmosphere.ApplyToneMapping does.
vec3 tone(vec3 c)
{
    c *= exposure;
    return sqrt(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14));
}

// How much the picture looks like a map, from 0 (not at all) to 1. The view of the whole track is drawn like a map.
#ifdef MAPPED
uniform float _Map;
#else
#define _Map 0.0
#endif

// Replaces a colour of the picture by a tone of the map: dark blue for a dark colour, a lighter tone for a
// brighter one. The tones become warmer towards the right of the picture.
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

// Unpacks a lamp's colour from a single number, in which CVNLightmanager.EncodedColour has packed it.
// Each channel is a whole number from 0 to 128.
vec3 lampColor(float number)
{
    float blue = floor(number / 16641.0);
    float green = floor((number - blue * 16641.0) / 129.0);
    return vec3(number - blue * 16641.0 - green * 129.0, green, blue) / 128.0;
}

// Converts the light of a pixel into the colour to write. The reflection texture (MIRROR) gets the light without tone
// mapping, because that is applied later to the floor that shows the reflection. It can store light from 0 to 3.
vec3 finish(vec3 c)
{
#ifdef MIRROR
    return sqrt(c * 0.33333);
#else
    return mapped(tone(c));
#endif
}

// The ambient light on a surface with the normal n.
vec3 skyLight(vec3 n) { return mix(groundLight, mix(horizon, zenith, 0.45), n.y * 0.5 + 0.5); }

// The light of the sky or the ground from direction d, without clouds. Faster than skyAt, because it reads no texture.
vec3 plainSky(vec3 d) { return mix(groundLight, mix(horizon, zenith, clamp(d.y, 0.0, 1.0)), smoothstep(-0.15, 0.1, d.y)); }

#ifdef POINT_LIGHTS
// The scene's point lights. lightPlaces: the position, and 1 / range^2 as the fourth value. Unused lights are black.
uniform vec4 lightPlaces[3], lightColors[3];

// The diffuse light of the point lights on a surface at a position, with the normal n.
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
// A vertex of the mesh (see Vertex in Mesh.cs). vertexAt is its position in the object's own coordinates.
// What vertexUv and the alpha of vertexColor mean depends on the shader.
layout(location = 0) in vec3 vertexAt;
layout(location = 1) in vec2 vertexUv;
layout(location = 2) in vec3 vertexNormal;
layout(location = 3) in vec4 vertexColor;
layout(location = 5) in vec2 vertexSurface;

// placeX, placeY and placeZ are the rows of the matrix that converts the object's coordinates into world coordinates.
// tint is multiplied with the object's colour. With INSTANCED, each copy of a mesh has its own values.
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

// The vertex's position and normal in the world.
vec3 worldAt() { vec4 p = vec4(vertexAt, 1.0); return vec3(dot(placeX, p), dot(placeY, p), dot(placeZ, p)); }
vec3 worldNormal() { return normalize(vec3(dot(placeX.xyz, vertexNormal), dot(placeY.xyz, vertexNormal), dot(placeZ.xyz, vertexNormal))); }

// How much ambient light reaches the vertex, from 0 (a dark corner) to 1.
float occlusion() { return vertexSurface.x; }

// The SurfaceKind: 0 plain, 1 metal, 2 lamp, 3 glass, 4 sign.
float kind() { return floor(vertexSurface.y + 0.001); }

// How smooth the surface is, from 0 (matt) to 0.99 (glossy).
float gloss() { return fract(vertexSurface.y); }

// The haze between the camera and a position. rgb is the light that the haze adds, w the share of the object's
// light that gets through the haze. To apply both: c * haze.w + haze.rgb.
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
// shadowMatrix converts a world position into one in the shadow map: x and y are texture coordinates, z is the depth.
// shadowInfo.x: how far a position is moved away from its surface before that, in metres
// shadowInfo.y: how far the two samples of a soft shadow are from that position, in texture coordinates
// shadowInfo.z: how dark shadows are, from 0 to 1
uniform mat4 shadowMatrix;
uniform vec4 shadowInfo;
#ifdef VERTEX
// The position in the shadow map for a point on a surface with the normal n. The point is moved away from the
// surface, further where sunlight grazes it. Otherwise the surface would cast shadows on itself.
vec3 shadowPlace(vec3 at, vec3 n)
{
    float grazing = 1.0 - abs(dot(n, sunDir));
    return (shadowMatrix * vec4(at + n * shadowInfo.x * (1.0 + 2.0 * grazing), 1.0)).xyz;
}
#endif
#ifdef FRAGMENT
uniform sampler2DShadow shadowMap;

// How dark a shadow is at a position in the shadow map. Shadows fade out towards the edge of the map.
float shadowFade(vec3 at)
{
    vec2 edge = abs(at.xy * 2.0 - 1.0);
    return clamp((1.0 - max(edge.x, edge.y)) * 7.0, 0.0, 1.0) * shadowInfo.z;
}

// The share of sunlight that reaches a position in the shadow map, from 0 to 1.
float shadow(vec3 at) { return 1.0 - (1.0 - texture(shadowMap, at)) * shadowFade(at); }

// Like shadow, but with softer edges, from two samples. For roads and floors.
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
// skyMap: the light of the sky in all directions above the horizon, drawn by SkyMap.glsl
// noiseMap: random values that change smoothly, from coarse (red) to fine (alpha); can be tiled
// mirrorMap: the reflection texture, with the objects that the floor reflects. It stores the square root of a third of
// their light. Alpha is 0 where there is no object.
uniform sampler2D skyMap, noiseMap, mirrorMap;

// The light of the sky from direction d, for reflections. Below the horizon, the sky is repeated as a mirror image.
// blur is the mipmap level of the sky map: 0 is sharp, and each further level is twice as blurred.
vec3 skyAt(vec3 d, float blur)
{
    d.y = abs(d.y) + 0.02;
    vec3 c = textureLod(skyMap, d.xz / (length(d) + d.y) * 0.495 + 0.5, blur).rgb;
    return c * c * skyScale;
}
#endif
