/// <summary>A part of a screen, a bar or a dialog. Its owner calls the methods to start, show and update it.</summary>
public class UIWidget : UIElement
{
    public virtual void OnStart() { }
    public virtual void OnScreenEnter() { }
    public virtual void OnScreenExit() { }
    public virtual void OnUpdate() { }
    public virtual void OnLateUpdate() { }
    public virtual void OnUnload() { }
}
