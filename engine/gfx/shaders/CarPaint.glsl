// Draws car bodies and drivers, and also trophies, engines and car parts.
//
// Vertex colour: alpha is 1 where the livery paints the surface, and 0 where the surface has its own colour (rgb).
// uv: the position in the livery's textures.
//
// Uniforms:
//   _Lit        how much of the scene's light reaches the object, from 0 to 1; less at night, away from floodlights
//   _Metallic   how metallic the paint is, from 0 to 1: metal reflects in its own colour
//   _Roughness  how matt the paint is, from 0 to 1; not used with BAKED
//
// The colour of the paint is _PrimaryColor, unless one of these keywords is set:
//   BAKED   _MainTex is the finished livery, with the smoothness of the paint (0 matt, 1 glossy) in alpha.
//   MASKED  _LiveryMaskTex mixes the livery's colours: red is the share of _SecondaryColor, green that of
//           _TertiaryColor, and blue darkens the paint. _LiveryTex contains the decals on top.
//
// Other keywords:
//   FAR               Computes light per vertex instead of per pixel, for cars that are small on screen.
//   _OVERRIDE_LIGHTS  Adds three lamps that light only this object, and the studio lamps that the paint reflects
//                     (_RadianceTex). This has no effect together with FAR.
//   SWEPT             A band of light moves over the car from nose to tail. Behind the band, the car still shows
//                     its previous livery, _LastTex.
#include common
uniform vec4 _PrimaryColor, _SecondaryColor, _TertiaryColor;
uniform float _Roughness, _Metallic;
uniform float _Lit = 1.0;

#ifdef SWEPT
// _Sweep: where the band of light is, in metres ahead of the middle of the car, and its brightness, from 0 to 1
// _Glow: the main colour of the car's livery, which tints the band
uniform vec2 _Sweep;
uniform vec3 _Glow;
#endif

#ifdef _OVERRIDE_LIGHTS
// The position of each lamp, followed by 1; or the direction towards the lamp, followed by 0.
// Colour and intensity hold one value per lamp. lampColor unpacks the colours.
uniform vec4 _Override_LightPosition0, _Override_LightPosition1, _Override_LightPosition2, _Override_LightColour, _Override_LightIntensity;
#endif

#vertex
#ifdef SWEPT
// How far ahead of the middle of the car the vertex is, in metres. Higher vertices
// count as further back, so that the band of light is slanted.
out float along;
#endif

// own: the surface's own colour; painted: 1 where the livery paints the surface, otherwise 0
out vec3 own, shadowAt;
out vec4 haze;
out vec2 uv;
out float painted;
#ifdef FAR
// ambient: the ambient light; sun: the sunlight where there is no shadow; shine: the reflected sky
out vec3 ambient, sun, shine;
#else
// at, n: the position and the normal in the world; surface: the share of ambient light, the kind and the gloss
out vec3 at, n;
out vec3 surface;

// The diffuse light of all lamps. It is computed per vertex, because it changes little from one vertex to the next.
out vec3 lampLight;
#endif
#if defined(_OVERRIDE_LIGHTS) && !defined(FAR)
// The light of the three lamps: colour times intensity.
flat out vec3 lamp0, lamp1, lamp2;
// The diffuse light of a lamp on a surface at a position, with the normal n. It does not weaken with distance.
vec3 diffuse(vec4 place, vec3 lamp, vec3 at, vec3 n) { return lamp * max(dot(n, normalize(place.xyz - at * place.w)), 0.0); }
#endif

void main()
{
    vec3 world = worldAt();
    vec3 normal = worldNormal();
    own = vertexColor.rgb * vertexColor.rgb;
    painted = vertexColor.a;
    uv = vertexUv;
#ifdef SWEPT
    along = vertexAt.z - 0.55 * vertexAt.y;
#endif
    shadowAt = shadowPlace(world, normal);
    haze = hazeAt(world);
#ifdef FAR
    vec3 v = normalize(world - eye);
    float grazing = 1.0 - max(-dot(normal, v), 0.0);
    grazing *= grazing;
    ambient = kind() == 2.0 ? vec3(0.5 + 7.0 * lamps) : skyLight(normal) * occlusion() + pointLights(world, normal);
    if (kind() != 2.0) ambient *= _Lit;
    sun = kind() == 2.0 ? vec3(0.0) : sunColor * (_Lit * max(dot(normal, sunDir), 0.0));
    shine = plainSky(reflect(v, normal)) * ((0.035 + 0.9 * grazing * grazing * grazing) * gloss() * occlusion());
#else
    at = world;
    n = normal;
    surface = vec3(occlusion(), kind(), gloss());
    lampLight = kind() == 2.0 ? vec3(0.0) : pointLights(world, normal) * _Lit;
#ifdef _OVERRIDE_LIGHTS
    lamp0 = lampColor(_Override_LightColour.x) * _Override_LightIntensity.x;
    lamp1 = lampColor(_Override_LightColour.y) * _Override_LightIntensity.y;
    lamp2 = lampColor(_Override_LightColour.z) * _Override_LightIntensity.z;
    lampLight += diffuse(_Override_LightPosition0, lamp0, world, normal) + diffuse(_Override_LightPosition1, lamp1, world, normal) + diffuse(_Override_LightPosition2, lamp2, world, normal);
#endif
#endif
    gl_Position = viewProjection * vec4(world, 1.0);
}

#fragment
in vec3 own, shadowAt;
in vec4 haze;
in vec2 uv;
in float painted;
#ifdef FAR
in vec3 ambient, sun, shine;
#else
in vec3 at, n;
in vec3 surface, lampLight;
#endif
out vec4 color;
#ifdef SWEPT
in float along;
uniform sampler2D _LastTex;

// The light of the band on a surface with the colour albedo. Dividing by the exposure
// makes the band equally bright in the picture, however dark the room is.
vec3 bandOfLight(vec3 albedo)
{
    float off = along - _Sweep.x;
    float band = exp(-off * off * 90.0) + 0.22 * exp(-off * off * 5.0);
    return (albedo * 0.9 + _Glow * 0.25 + 0.14) * (band * _Sweep.y / exposure);
}
#endif
#ifdef BAKED
uniform sampler2D _MainTex;
#endif
#ifdef MASKED
uniform sampler2D _LiveryMaskTex, _LiveryTex;
#endif

#if defined(_OVERRIDE_LIGHTS) && !defined(FAR)
flat in vec3 lamp0, lamp1, lamp2;
uniform sampler2D _RadianceTex;
#endif

// The specular highlight of a lamp in the direction "to", for the reflected view direction r.
// This is close to pow(dot(r, to), power) within the highlight, but takes half the time.
float specular(vec3 r, vec3 to, float power) { return exp2((dot(r, to) - 1.0) * power * 1.4427); }

// The colour of the paint, with its smoothness as the fourth value.
vec4 livery()
{
#if defined(BAKED)
    vec4 t = texture(_MainTex, uv);
#ifdef SWEPT
    t = mix(texture(_LastTex, uv), t, step(_Sweep.x, along));
#endif
    return vec4(t.rgb * t.rgb, t.a);
#elif defined(MASKED)
    vec4 mask = texture(_LiveryMaskTex, uv);
    vec3 c = mix(mix(_PrimaryColor.rgb, _SecondaryColor.rgb, mask.r), _TertiaryColor.rgb, mask.g) * (1.0 - 0.85 * mask.b);
    vec4 decal = texture(_LiveryTex, uv);
    return vec4(mix(c, decal.rgb * decal.rgb, decal.a), 1.0 - _Roughness);
#else
    return vec4(_PrimaryColor.rgb, 1.0 - _Roughness);
#endif
}

void main()
{
    vec4 paint = livery();
    vec3 albedo = mix(own, paint.rgb, painted);
    float lit = shadow(shadowAt);
#ifdef FAR
    vec3 c = albedo * (ambient + sun * lit) + shine;
#else
    vec3 normal = normalize(n);
    vec3 v = normalize(at - eye);
    vec3 r = reflect(v, normal);
    float smoothness = mix(surface.z, paint.a, painted);
    float metal = _Metallic * painted;
    float grazing = 1.0 - max(-dot(normal, v), 0.0);
    float edge = grazing * grazing;
    // The share of light that the surface reflects: more at a grazing angle (Fresnel effect), and more on metal.
    float f = 0.035 + (0.2 + 0.765 * smoothness) * edge * edge * grazing;
    // Allow for small errors: between the vertices of a triangle, the interpolated kind may not be a whole number.
    bool isLamp = surface.y > 1.5 && surface.y < 2.5;
    if (surface.y > 0.5 && surface.y < 1.5) f = 0.35 + 0.6 * f;
    f = mix(f, 0.55 + 0.45 * f, metal);
    vec3 light = skyLight(normal) * surface.x + sunColor * (max(dot(normal, sunDir), 0.0) * lit);
    light = lampLight + (isLamp ? vec3(0.5 + 7.0 * lamps) : light * _Lit);
    // Where the surface is so curved that its normal changes much within a pixel, as at the cockpit's rim,
    // blur the reflected sky and widen the highlights. Otherwise, single bright pixels would appear.
    vec3 normalDx = dFdx(normal), normalDy = dFdy(normal);
    float curvature = min(dot(normalDx, normalDx) + dot(normalDy, normalDy), 0.5);
    float skyShare = smoothstep(-0.25, 0.05, r.y);
    // The sky or the ground that the surface reflects. The rougher the surface, the more blurred the sky is.
    vec3 around = mix(groundLight * 0.6, skyAt(r, max((1.0 - smoothness) * 7.0, 8.5 + 0.5 * log2(curvature + 1e-6))), skyShare);
    // The exponent of the specular highlights: the higher, the smaller and brighter they are.
    float power = 1.0 / (exp2(-10.0 * smoothness - 1.0) + 0.5 * curvature);
    vec3 highlight = sunColor * (specular(r, sunDir, power) * power * 0.012 * lit * _Lit * (f + 0.05) * 4.0);
#ifdef _OVERRIDE_LIGHTS
    // Weaken the reflections on matt surfaces. Otherwise, the bright evening
    // sky outside the garage would be reflected even in tyres and carbon.
    f *= smoothstep(0.1, 0.8, smoothness);
    highlight *= smoothness * smoothness;
    vec3 shine = lamp0 * specular(r, normalize(_Override_LightPosition0.xyz - at * _Override_LightPosition0.w), power)
        + lamp1 * specular(r, normalize(_Override_LightPosition1.xyz - at * _Override_LightPosition1.w), power)
        + lamp2 * specular(r, normalize(_Override_LightPosition2.xyz - at * _Override_LightPosition2.w), power);
    shine *= power * 0.012;
    highlight += shine * (f + 0.05) * 4.0;
    // The texture shows all directions: x is the compass direction, y goes from straight up to straight down.
    vec3 boxes = texture(_RadianceTex, vec2(atan(r.x, r.z) * 0.159155 + 0.5, 0.5 - 0.5 * r.y)).rgb;
    around += boxes * boxes * (18.0 * smoothness);
#endif
    vec3 mirrored = mix(vec3(1.0), albedo * 1.7 + 0.06, metal);
    vec3 c = albedo * light * (1.0 - 0.6 * metal) + mirrored * (around * f + highlight) * surface.x * smoothstep(0.0, 0.3, smoothness + 0.1);
#endif
#ifdef SWEPT
    c += bandOfLight(albedo);
#endif
    color = vec4(finish(c * haze.w + haze.rgb), 1.0);
}
