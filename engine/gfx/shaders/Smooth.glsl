// Copies the finished 3D picture to the window and smooths jagged edges (anti-aliasing): where the green channel of
// neighbouring pixels differs much, the picture is blurred along the edge.
//
// Uniforms:
//   picture  the 3D picture
//   pixel    the size of one of its pixels, in texture coordinates
//
// TILTED: also blurs the picture towards its upper and lower edge, like a tilt-shift photo.
uniform sampler2D picture;
uniform vec2 pixel;
#ifdef TILTED
// focus: the height in the picture that stays sharp, from 0 (bottom) to 1 (top)
// softness: the largest radius of the blur, as a share of the picture's width and height
uniform float focus;
uniform vec2 softness;
#endif

#vertex
layout(location = 0) in vec3 vertexAt;
out vec2 uv;
void main() { uv = vertexAt.xy * 0.5 + 0.5; gl_Position = vec4(vertexAt.xy, 0.0, 1.0); }

#fragment
in vec2 uv;
out vec4 color;
void main()
{
#ifdef GL_ARB_gpu_shader5
    vec4 a = textureGather(picture, uv - 0.5 * pixel, 1);
    vec4 b = textureGather(picture, uv + 0.5 * pixel, 1);
#else
    ivec2 p = ivec2(uv / pixel);
    // Without textureGather, read the neighbours one by one, and estimate the one above right.
    vec4 a = vec4(texelFetch(picture, p + ivec2(-1, 0), 0).g, texelFetch(picture, p, 0).g,
        texelFetch(picture, p + ivec2(0, -1), 0).g, texelFetch(picture, p + ivec2(-1, -1), 0).g);
    vec4 b = vec4(texelFetch(picture, p + ivec2(0, 1), 0).g, 0.0, texelFetch(picture, p + ivec2(1, 0), 0).g, a.y);
    b.y = (b.x + b.z) * 0.5;
#endif
    // The green of this pixel and its neighbours:
    // a: left, this pixel, below, below left; b: above, above right, right, this pixel
    // g is the direction in which the brightness changes, and d the direction along the edge.
    vec2 g = vec2(b.z - a.x + 0.5 * (b.y - a.w), b.x - a.z + 0.5 * (b.y - a.w));
    float low = min(min(min(a.x, a.z), min(b.x, b.z)), a.y);
    float high = max(max(max(a.x, a.z), max(b.x, b.z)), a.y);
    vec2 d = vec2(-g.y, g.x);
    d = clamp(d / (min(abs(d.x), abs(d.y)) + 0.012 + 0.03 * high), -6.0, 6.0);
    d *= step(max(0.028, 0.09 * high), high - low) * 0.30;
    color = vec4(0.5 * (texture(picture, uv + d * pixel).rgb + texture(picture, uv - d * pixel).rgb), 1.0);
#ifdef TILTED
    // Average 16 samples, which lie on a spiral so that they cover the disc evenly.
    float soft = smoothstep(0.16, 0.62, abs(uv.y - focus));
    vec3 sum = color.rgb;
    for (int i = 1; i < 16; i++)
    {
        float turn = float(i) * 2.39996;
        sum += texture(picture, uv + softness * soft * sqrt(float(i) / 15.0) * vec2(cos(turn), sin(turn))).rgb;
    }
    color.rgb = sum / 16.0;
#endif
}
