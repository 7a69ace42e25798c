// Blurs the reflection texture for polished floors, more along the height of the picture than along its width. This
// is done once, in a small texture, because blurring for each pixel of the floor would take much longer.
//
// The result has premultiplied alpha: its light is already multiplied with the share of the pixel that objects cover.
//
// Uniforms:
//   picture  the reflection texture; like the result, it stores the square root of the light
uniform sampler2D picture;

#vertex
layout(location = 0) in vec3 vertexAt;
out vec2 uv;
void main() { uv = vertexAt.xy * 0.5 + 0.5; gl_Position = vec4(vertexAt.xy, 0.0, 1.0); }

#fragment
in vec2 uv;
out vec4 color;
void main()
{
    vec4 sum = vec4(0.0);
    for (int i = 0; i < 4; i++)
    {
        vec4 one = textureLod(picture, uv + vec2(0.0012 * float((i & 1) * 2 - 1), 0.0046 * (float(i) - 1.5)), 0.0);
        // At the edge of an object, texture filtering has mixed the stored square root with the empty background.
        // Squaring it multiplies the light with alpha twice, so divide by alpha once.
        sum += vec4(one.rgb * one.rgb / max(one.a, 0.02), one.a);
    }
    color = vec4(sqrt(sum.rgb * 0.25), sum.a * 0.25);
}
