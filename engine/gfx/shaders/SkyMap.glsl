// Draws the sky map: the light from all directions above the horizon, in one square texture. Sky.glsl
// shows this texture as the background, and other shaders use it as an environment map for reflections.
//
// The direction d is at d.xz / (1 + d.y), so that straight up is in the middle and the horizon is a circle round it.
// The texture stores the square root of (light / skyScale).
//
// Uniforms:
//   cloudLit, cloudDark  the light of clouds on their sunny and on their shaded side
//   clouds               how much of the sky is covered: 0 is clear, 1 or more is overcast
//   way                  how far the clouds have moved
//   drift                where in the noise texture the clouds begin
//
// STUDIO: draws the lamps of the photo studio instead of the sky.
#include common
uniform vec3 cloudLit, cloudDark;
uniform float clouds, drift, way;

#vertex
// The position in the texture, from -1 to 1.
out vec2 spot;
void main() { spot = vertexAt.xy; gl_Position = vec4(vertexAt.xy, 0.0, 1.0); }

#fragment
in vec2 spot;
out vec4 color;

// How dense the clouds are at a point of their layer: noise of six sizes, from large clouds to fine details.
float layers(vec2 p)
{
    vec4 a = texture(noiseMap, p);
    vec4 b = texture(noiseMap, p * 3.7 + 0.31);
    return a.r * 0.5 + a.g * 0.22 + b.g * 0.13 + a.b * 0.07 + b.b * 0.05 + b.a * 0.03;
}

void main()
{
    // The direction of this pixel. The circle of the horizon is a little smaller
    // than the texture, so that reading near the horizon never leaves the texture.
    vec2 q = spot / 0.99;
    float s = min(dot(q, q), 1.0);
    vec3 d = vec3(q * 2.0, 1.0 - s).xzy / (1.0 + s);
#ifdef STUDIO
    // Three long lamps, which are reflected in the car's paint.
    vec3 c = mix(horizon, zenith, d.y) * 0.35;
    float along = 1.0 - smoothstep(0.75, 0.92, abs(d.z));
    c += vec3(8.5) * (1.0 - smoothstep(0.05, 0.10, abs(d.x - 0.12))) * along * step(0.35, d.y);
    c += vec3(5.0) * (1.0 - smoothstep(0.03, 0.07, abs(d.x - 0.68))) * along;
    c += vec3(2.6, 2.8, 3.2) * (1.0 - smoothstep(0.04, 0.09, abs(d.x + 0.62))) * along;
#else
    vec3 c = mix(horizon, zenith, 1.0 - exp(-4.2 * d.y));
    float towards = max(dot(d, sunDir), 0.0);
    // At night, floodlights take the place of the sun. They light the road, but not the air.
    // So the darker the sky is, the weaker is the glow round the sun.
    float bright = min(dot(sunColor, vec3(0.3333)), 8.0 * zenith.g);
    c += sunColor * (0.05 * pow(towards, 6.0) + 0.10 * pow(towards, 48.0) + 0.5 * pow(towards, 600.0)) * min(1.0, bright) * (1.1 - min(clouds, 1.0));

    // The point on the layer of clouds in this direction. Noise distorts it, so that the clouds look less regular.
    vec2 p = d.xz / (d.y + 0.09) + vec2(way, 0.4 * way);
    vec2 bend = texture(noiseMap, p * 0.019 + drift).rg - 0.5;
    p = p * vec2(0.036, 0.052) + bend * 0.07 + drift;
    float body = layers(p);
    // Compare the density with that a little closer to the sun. If the clouds
    // are denser there, they cast a shadow on this point, otherwise it is bright.
    float sunny = layers(p + normalize(sunDir.xz + 1e-4) * 0.011);
    float edge = 0.59 - 0.215 * clouds * clouds * clouds;
    float cover = smoothstep(edge, edge + 0.13, body) * min(1.0, 0.72 + 0.5 * clouds);
    float lit = clamp(0.55 + (body - sunny) * 6.0 - (body - edge) * 0.9, 0.0, 1.0);
    vec3 cloud = mix(cloudDark, cloudLit, lit) * (1.0 + 0.6 * pow(towards, 8.0) * min(1.0, bright));
    c = mix(c, cloud, cover * smoothstep(0.0, 0.14, d.y));
#endif
    color = vec4(sqrt(min(c / skyScale, 1.0)), 1.0);
}
