// Bodies of cars. Vertex alpha 1 is painted by the livery, 0 keeps its own colour.
// Livery: _MainTex holds a finished picture with its smoothness in place of opacity (BAKED), or _LiveryMaskTex (red second, green third colour, blue dark lines)
// mixes _PrimaryColor, _SecondaryColor and _TertiaryColor under the decals of _LiveryTex. Neither: the first colour alone.
// FAR: light per vertex, for cars that are small on the screen.
// _OVERRIDE_LIGHTS: three lamps shine on this car alone, and it mirrors the soft boxes of _RadianceTex.
// SWEPT: a band of light runs from nose to tail; before it the car still wears _LastTex. _Sweep: where the band is (metres before the middle), how bright.
#include common
uniform vec4 _PrimaryColor, _SecondaryColor, _TertiaryColor;
uniform float _Roughness, _Metallic;

// How much of the scene's light gets there.
uniform float _Lit = 1.0;

#ifdef SWEPT
uniform vec2 _Sweep;
uniform vec3 _Glow;
#endif

#ifdef _OVERRIDE_LIGHTS
uniform vec4 _Override_LightPosition0, _Override_LightPosition1, _Override_LightPosition2, _Override_LightColour, _Override_LightIntensity;
#endif

#vertex
#ifdef SWEPT
out float along;
#endif
out vec3 own, shadowAt;
out vec4 haze;
out vec2 uv;
out float painted;
#ifdef FAR
out vec3 ambient, sun, shine;
#else
out vec3 at, n;
out vec3 surface;

// The dull light of all lamps: it changes so little over a body that its corners are enough.
out vec3 lampLight;
#endif
#if defined(_OVERRIDE_LIGHTS) && !defined(FAR)
flat out vec3 lamp0, lamp1, lamp2;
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

// Bright in a dark room too: it has its own strength on the picture.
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

// A lamp's spot on the surface. Costs half of pow, and looks the same where there is one.
float specular(vec3 r, vec3 to, float power) { return exp2((dot(r, to) - 1.0) * power * 1.4427); }

// Colour and smoothness.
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
    float f = 0.035 + (0.2 + 0.765 * smoothness) * edge * edge * grazing;
    // Between the corners of a triangle the kind is a hair off.
    bool isLamp = surface.y > 1.5 && surface.y < 2.5;
    if (surface.y > 0.5 && surface.y < 1.5) f = 0.35 + 0.6 * f;
    f = mix(f, 0.55 + 0.45 * f, metal);
    vec3 light = skyLight(normal) * surface.x + sunColor * (max(dot(normal, sunDir), 0.0) * lit);
    light = lampLight + (isLamp ? vec3(0.5 + 7.0 * lamps) : light * _Lit);
    // Where the surface turns round within a pixel, at the cockpit's rim, it mirrors a piece of the sky and not one bright spot.
    vec3 normalDx = dFdx(normal), normalDy = dFdy(normal);
    float curvature = min(dot(normalDx, normalDx) + dot(normalDy, normalDy), 0.5);
    float skyShare = smoothstep(-0.25, 0.05, r.y);
    vec3 around = mix(groundLight * 0.6, skyAt(r, max((1.0 - smoothness) * 7.0, 8.5 + 0.5 * log2(curvature + 1e-6))), skyShare);
    float power = 1.0 / (exp2(-10.0 * smoothness - 1.0) + 0.5 * curvature);
    vec3 highlight = sunColor * (specular(r, sunDir, power) * power * 0.012 * lit * _Lit * (f + 0.05) * 4.0);
#ifdef _OVERRIDE_LIGHTS
    // The evening that comes in by the gate lies on paint and glass, not on tyres and carbon.
    f *= smoothstep(0.1, 0.8, smoothness);
    highlight *= smoothness * smoothness;
    vec3 shine = lamp0 * specular(r, normalize(_Override_LightPosition0.xyz - at * _Override_LightPosition0.w), power)
        + lamp1 * specular(r, normalize(_Override_LightPosition1.xyz - at * _Override_LightPosition1.w), power)
        + lamp2 * specular(r, normalize(_Override_LightPosition2.xyz - at * _Override_LightPosition2.w), power);
    shine *= power * 0.012;
    highlight += shine * (f + 0.05) * 4.0;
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
