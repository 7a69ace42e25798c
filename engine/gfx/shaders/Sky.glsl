// Draws the background of the picture: the sky with clouds, sun and haze, or the wall of the photo studio.
//
// The mesh is one triangle that covers the whole picture.
//
// Uniforms:
//   aheadDir           the view direction in the middle of the picture
//   acrossDir, upDir   how the view direction changes from there to the right and to the upper edge
//   sunSize            the cosine of the angle between the middle of the sun and its edge; 2 hides the sun
//   cloudWay           how far the clouds have moved since the sky map was drawn
//   _Glow              the main colour of the car in the studio, which tints the wall
//
// Keywords:
//   STUDIO  Draws the wall of the photo studio instead of the sky.
//   STARS   Adds stars to the night sky.
#include common
uniform vec3 acrossDir, upDir, aheadDir;
uniform float sunSize, cloudWay;
uniform vec3 _Glow;

#vertex
// The view direction. Its length is not 1.
out vec3 way;
void main()
{
    way = aheadDir + acrossDir * vertexAt.x + upDir * vertexAt.y;
    gl_Position = vec4(vertexAt.xy, 1.0, 1.0);
}

#fragment
in vec3 way;
out vec4 color;
void main()
{
    vec3 d = normalize(way);
#ifdef STUDIO
    // A dark, round wall with 42 thin vertical lamps. Below the horizon, its reflection in the floor is drawn.
    float up = abs(d.y) / max(length(d.xz), 0.05);
    float turn = atan(d.x, d.z) * 6.6845;
    float beside = abs(fract(turn) - 0.5);
    float bar = 1.0 - smoothstep(0.007, 0.017, beside) + 0.10 * exp(-beside * 14.0);
    float wall = d.y > 0.0 ? 1.0 : 0.42 * exp(-up * 7.0);
    vec3 c = (_Glow * 0.15 + vec3(0.030, 0.033, 0.046)) * (0.35 + 0.65 * exp(-beside * 5.0)) * smoothstep(-0.06, 0.16, up);
    c += (_Glow * 0.25 + vec3(0.30, 0.33, 0.40)) * bar * smoothstep(0.015, 0.05, up) * exp(-up * 0.9);
    color = vec4(finish(c * wall), 1.0);
#else
    // The clouds have moved since the sky map was drawn, so read the map where they were then: find the point on the
    // layer of clouds in this direction (p), shift it, and convert it back into a direction.
    vec3 up = vec3(d.x, max(d.y, 0.0), d.z);
    vec2 p = up.xz / (up.y + 0.09) + vec2(cloudWay, 0.4 * cloudWay);
    float m = dot(p, p);
    up.y = max((sqrt(1.0 + 0.9919 * m) - 0.09 * m) / (1.0 + m), 0.0);
    up.xz = p * (up.y + 0.09);
    vec3 c = textureLod(skyMap, up.xz / (length(up) + up.y) * 0.495 + 0.5, 0.0).rgb;
    c = c * c * skyScale;
#ifdef STARS
    // The stars don't move with the clouds. They are only drawn where the sky is dark, so that clouds hide them.
    vec2 stars = textureLod(noiseMap, d.xz / (max(d.y, 0.0) + 0.35) * 1.9, 0.0).ba;
    c += vec3(0.75, 0.85, 1.0) * (smoothstep(0.80, 0.94, stars.y) * smoothstep(0.5, 0.8, stars.x) * smoothstep(0.03, 0.3, d.y) * (1.0 - smoothstep(0.012, 0.035, c.g)));
#endif
    float towards = max(dot(d, sunDir), 0.0);
    c += sunColor * 6.0 * smoothstep(sunSize - 0.00006, sunSize + 0.00006, towards);

    // Haze covers the sky near the horizon.
    float low = exp(-max(d.y, 0.0) * 18.0) * min(1.0, hazeDensity * 2200.0);
    towards *= towards;
    c = mix(c, mix(hazeColor, hazeSun, 0.75 * towards * towards), low);
    color = vec4(finish(c), 1.0);
#endif
}
