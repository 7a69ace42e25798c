/// <summary>
/// Switches on the assigned particle node when asked, and does nothing if none is assigned.
/// </summary>
public class AnimationHelper : Component
{
    public CanvasParticles? particleSystem;
    public void PlayParticleSystem() => particleSystem?.SetActive(true);
}
