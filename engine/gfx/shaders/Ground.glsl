// Draws the land round the track: grass or sand, gravel, asphalt beside the road, and hills.
//
// Vertex colour: rgb is what covers the ground, such as rock, snow or fields. Alpha is 1 where nothing covers it.
//
// Uniforms:
//   _Dark, _Light  the darkest and the lightest colour of the grass, or of the sand or rock in its place
//   _Gravel        the colour of gravel, or of lawns in a paved town
//   _GroundMap     a texture that shows what is where:
//                  red: how many metres inside an area of gravel a point is, from -8 m (0) to 8 m (1)
//                  green: the same for asphalt
//                  blue: how light the grass is
//                  alpha: how much light reaches the ground; less under trees and, at night, away from the track
//   _GroundArea    the area that this texture covers, in metres: the x and z of its corner, and its size
//   _Outside       how much light reaches the ground outside this area, from 0 to 1
//
// BARE: there is no _GroundMap, so that there is neither gravel nor asphalt.
#include common

#vertex
// light: how directly the sun shines on the ground, the y of the normal, and the share of ambient light
// cover: the colour that covers the ground, and how much it covers
out vec3 at, shadowAt;
out vec4 haze;
out vec3 light;
out vec4 cover;

void main()
{
    at = worldAt();
    cover = vec4(vertexColor.rgb * vertexColor.rgb, 1.0 - vertexColor.a);
    vec3 n = worldNormal();
    light = vec3(max(dot(n, sunDir), 0.0), n.y, occlusion());
    shadowAt = shadowPlace(at, n);
    haze = hazeAt(at);
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec3 at, shadowAt;
in vec4 haze;
in vec3 light;
in vec4 cover;
out vec4 color;
uniform vec3 _Dark = vec3(0.052, 0.098, 0.020), _Light = vec3(0.142, 0.185, 0.044), _Gravel = vec3(0.50, 0.42, 0.30);
uniform sampler2D _GroundMap;
uniform vec3 _GroundArea;
uniform float _Outside = 1.0;

void main()
{
    // Noise for small spots, 5 to 50 cm wide, and for areas about 30 m wide.
    vec4 near = texture(noiseMap, at.xz * 0.0833);
    vec4 wide = texture(noiseMap, at.xz * 0.0047);
    // How much light reaches the ground, from 0 to 1.
    float lightShare = 1.0;
    vec4 map = vec4(0.0, 0.0, 0.5, _Outside);
#ifndef BARE
    // Near the edge of the texture, blend its values into those outside, so that no edge is visible.
    vec2 place = (at.xz - _GroundArea.xy) / _GroundArea.z;
    vec2 edge = abs(place * 2.0 - 1.0);
    map = mix(texture(_GroundMap, place), map, smoothstep(0.96 - 0.4 * _Map, 1.0, max(edge.x, edge.y)));
    // In the map view, use an average of the light, so that woods have an even tone instead of many small shadows.
    lightShare = _Map > 0.0 ? mix(map.a, textureLod(_GroundMap, place, 5.0).a, _Map) : map.a;
#endif
    float bright = clamp(map.b * 0.7 + (wide.r - 0.5) * 0.5 + (near.g - 0.5) * 0.5 + (near.b - 0.5) * 0.5 + (near.a - 0.5) * 0.9 + 0.12, 0.0, 1.0);
    vec3 albedo = mix(mix(_Dark, _Light, bright), cover.rgb * (0.8 + 0.4 * near.a), cover.a);
#ifndef BARE
    // Make the edges of gravel and asphalt irregular, as if tufts of grass hung over them.
    // This also hides the steps that the large texels of _GroundMap would cause.
    float soft = max(fwidth(at.x) + fwidth(at.z), 0.15) / 16.0;
    float tufts = (near.a + near.b - 1.0) * 0.010;
    vec3 gravel = _Gravel * (0.74 + 0.3 * near.a + 0.22 * near.b);
    albedo = mix(albedo, gravel, smoothstep(-soft, soft, map.r - 0.5 + tufts));
    albedo = mix(albedo, vec3(0.098, 0.102, 0.112) * (0.75 + 0.5 * near.a), smoothstep(-soft, soft, map.g - 0.5 + 0.5 * tufts));
#endif
    vec3 sky = mix(groundLight, mix(horizon, zenith, 0.45), light.y * 0.5 + 0.5) * light.z;
    vec3 c = albedo * (1.0 - 0.35 * wetness) * (sky * (0.55 + 0.45 * lightShare) + sunColor * (light.x * shadow(shadowAt) * lightShare));
    color = vec4(finish(c * haze.w + haze.rgb), 1.0);
}
