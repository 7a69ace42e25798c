/// <summary>A part of a screen, a bar or a dialog that is told by its owner when to start, to show and to update.</summary>
public class UIWidget : UIElement
{
    public virtual void OnStart() { }
    public virtual void OnScreenEnter() { }
    public virtual void OnScreenExit() { }
    public virtual void OnUpdate() { }
    public virtual void OnLateUpdate() { }
    public virtual void OnUnload() { }
}
