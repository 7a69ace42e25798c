/// <summary>Hides an object that is only meant for developers.</summary>
public class DebugButtonDisable : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}
