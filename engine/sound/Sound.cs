/*
 * Does nothing: advancing ignores the elapsed time, and disposing releases nothing.
 */
namespace Engine;
internal sealed class SoundState : IDisposable
{
    public void Advance(float seconds) { }
    public void Dispose() { }
}
