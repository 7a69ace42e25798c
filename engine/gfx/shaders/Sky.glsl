#include common
uniform vec3 acrossDir, upDir, aheadDir;
uniform float sunSize;

#vertex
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
    vec3 up = vec3(d.x, max(d.y, 0.0), d.z);
    vec3 c = textureLod(skyMap, up.xz / (length(up) + up.y) * 0.495 + 0.5, 0.0).rgb;
    c = c * c * skyScale;
    float towards = max(dot(d, sunDir), 0.0);
    c += sunColor * 6.0 * smoothstep(sunSize - 0.00006, sunSize + 0.00006, towards);

    // The haze lies on the horizon.
    float low = exp(-max(d.y, 0.0) * 18.0) * min(1.0, hazeDensity * 2200.0);
    towards *= towards;
    c = mix(c, mix(hazeColor, hazeSun, 0.75 * towards * towards), low);
    color = vec4(finish(c), 1.0);
}
