#include common
uniform vec3 acrossDir;
uniform float amount;

#vertex
out float strength;
void main()
{
    // Each streak falls through a box that goes with the camera.
    vec3 box = vec3(26.0, 16.0, 26.0);
    vec3 wind = vec3(2.2, -19.0 - vertexUv.y * 5.0, 1.0);
    vec3 start = vec3(vertexNormal) * box;
    vec3 at = mod(start + wind * seconds - eye, box) - box * 0.5 + eye;
    float far = distance(at, eye);
    float visible = step(vertexUv.x, amount) * smoothstep(1.0, 3.0, far);
    at += acrossDir * vertexAt.x * max(0.006, far * 0.0007) - wind * vertexAt.y * 0.028;
    strength = visible * 0.34;
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in float strength;
out vec4 color;
void main() { color = vec4(tone(mix(horizon, zenith, 0.3) * 1.6 + lamps * 0.25), strength); }
