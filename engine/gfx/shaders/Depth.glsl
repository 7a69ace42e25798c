// Draws objects into the shadow map, where only their depth matters.
// CUTOUT: the object has holes where the alpha of _MainTex is below 0.5.
#include common
#ifdef CUTOUT
uniform sampler2D _MainTex;
#endif
#vertex
out vec2 uv;
void main() { uv = vertexUv; gl_Position = viewProjection * vec4(worldAt(), 1.0); }
#fragment
in vec2 uv;
out vec4 color;
void main()
{
#ifdef CUTOUT
    if (texture(_MainTex, uv).a < 0.5) discard;
#endif
    color = vec4(1.0);
}
