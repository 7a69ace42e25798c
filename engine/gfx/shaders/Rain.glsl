// Draws rain as thin streaks that fall in front of the camera.
//
// The mesh has a quad for each streak. The vertex attributes don't have their usual meaning:
//   vertexAt      the corner of the quad: x is -1 or 1 across the streak, y is 0 at its lower and 1 at its upper end
//   vertexNormal  where the streak starts, from 0 to 1 along each side of the box in which the rain falls
//   vertexUv      x: from which amount of rain on the streak is drawn; y: how fast it falls, from 0 to 1
//
// Uniforms:
//   acrossDir  the direction to the right of the picture
//   amount     how heavily it rains, from 0 to 1
#include common
uniform vec3 acrossDir;
uniform float amount;

#vertex
out float strength;
void main()
{
    // The streaks fall through a box, in metres, that moves with the camera. A streak that
    // leaves the box at one side comes in again at the opposite one. Wind is in metres per second.
    vec3 box = vec3(26.0, 16.0, 26.0);
    vec3 wind = vec3(2.2, -19.0 - vertexUv.y * 5.0, 1.0);
    vec3 start = vec3(vertexNormal) * box;
    vec3 at = mod(start + wind * seconds - eye, box) - box * 0.5 + eye;
    float far = distance(at, eye);
    float visible = step(vertexUv.x, amount) * smoothstep(1.0, 3.0, far);
    // A streak is as long as the way that it falls in 0.028 s. Distant ones are wider, so that they stay visible.
    at += acrossDir * vertexAt.x * max(0.006, far * 0.0007) - wind * vertexAt.y * 0.028;
    strength = visible * 0.34;
    gl_Position = viewProjection * vec4(at, 1.0);
}

#fragment
in float strength;
out vec4 color;
void main() { color = vec4(tone(mix(horizon, zenith, 0.3) * 1.6 + lamps * 0.25), strength); }
