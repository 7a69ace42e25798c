/// <summary>Developers' things never stay visible.</summary>
public class DebugButtonDisable : Component
{
    protected override void OnActivate() => Node.SetActive(false);
}
