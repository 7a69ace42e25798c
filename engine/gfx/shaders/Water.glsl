// Draws the sea: a flat surface that reflects the sky. Waves only distort the reflection.
//
// Uniforms:
//   _Color              the colour of deep water
//   _WaterVolumeMatrix  converts a world position into one in the volume of shallow water, which reaches from
//                       -0.5 to 0.5 along each axis. Towards the middle of the volume, the water becomes lighter.
#include common
uniform vec4 _Color;
uniform mat4 _WaterVolumeMatrix;

#vertex
out vec3 at;
out vec4 haze;
void main()
{
    at = worldAt();
    haze = hazeAt(at);
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in vec3 at;
in vec4 haze;
out vec4 color;
void main()
{
    vec2 waves = texture(noiseMap, at.xz * 0.021 + seconds * 0.006).gb + texture(noiseMap, at.zx * 0.013 - seconds * 0.004).gb - 1.0;
    vec3 v = normalize(at - eye);
    float grazing = 1.0 - abs(v.y);
    grazing *= grazing;
    vec3 r = vec3(v.x + waves.x * 0.12, -v.y + 0.02, v.z + waves.y * 0.12);
    vec3 inside = (_WaterVolumeMatrix * vec4(at, 1.0)).xyz;
    vec3 own = _Color.rgb * mix(1.0, 2.1, 1.0 - smoothstep(0.12, 0.5, length(inside.xz)));
    vec3 c = mix(own * (mix(horizon, zenith, 0.45) + sunColor * sunDir.y), skyAt(r, 2.0), 0.04 + 0.8 * grazing * grazing);
    // Sunlight on the waves: a specular highlight with the exponent 32.
    float glitter = max(dot(normalize(r), sunDir), 0.0);
    glitter *= glitter; glitter *= glitter; glitter *= glitter; glitter *= glitter; glitter *= glitter;
    c += sunColor * glitter * 0.6;
    // In the map view, make the water black, so that it gets the darkest tone.
    color = vec4(finish((c * haze.w + haze.rgb) * (1.0 - _Map)), 1.0);
}
