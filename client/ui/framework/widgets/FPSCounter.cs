/// <summary>
/// Switches its own node off when OnStart is called.
/// </summary>
public class FPSCounter : Component
{
    public void OnStart() => Node.SetActive(false);
}
