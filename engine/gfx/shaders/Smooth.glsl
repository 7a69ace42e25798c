// Edge smoothing: blurs a little along the edges that it finds in the green of the neighbours.
uniform sampler2D picture;
uniform vec2 pixel;
#ifdef TILTED
// Height of what is sharp, and how far the rest is spread.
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
    ivec2 p = ivec2(gl_FragCoord.xy);
    vec4 a = vec4(texelFetch(picture, p + ivec2(-1, 0), 0).g, texelFetch(picture, p, 0).g,
        texelFetch(picture, p + ivec2(0, -1), 0).g, texelFetch(picture, p + ivec2(-1, -1), 0).g);
    vec4 b = vec4(texelFetch(picture, p + ivec2(0, 1), 0).g, 0.0, texelFetch(picture, p + ivec2(1, 0), 0).g, a.y);
    b.y = (b.x + b.z) * 0.5;
#endif
    // a: left, here, below, below left. b: above, above right, right, here.
    vec2 g = vec2(b.z - a.x + 0.5 * (b.y - a.w), b.x - a.z + 0.5 * (b.y - a.w));
    float low = min(min(min(a.x, a.z), min(b.x, b.z)), a.y);
    float high = max(max(max(a.x, a.z), max(b.x, b.z)), a.y);
    vec2 d = vec2(-g.y, g.x);
    d = clamp(d / (min(abs(d.x), abs(d.y)) + 0.012 + 0.03 * high), -6.0, 6.0);
    d *= step(max(0.028, 0.09 * high), high - low) * 0.30;
    color = vec4(0.5 * (texture(picture, uv + d * pixel).rgb + texture(picture, uv - d * pixel).rgb), 1.0);
#ifdef TILTED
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
