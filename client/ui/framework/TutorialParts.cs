// The tutorial's marks on screens. They hold still until a tutorial runs.

/// <summary>A place that the tutorial can point at.</summary>
public class TutorialTransform : Component
{
    public virtual void OnStart() { }
    public virtual void OnLateUpdate() { }
}

/// <summary>Locks a button while the tutorial wants another one pressed.</summary>
public class TutorialRingFencer : Component
{
    public virtual void Setup() { }
}

/// <summary>An area that stays light while the tutorial darkens the rest.</summary>
public class TutorialMaskTarget : Component;

/// <summary>A short explanation that opens at a tap.</summary>
public class TextHelpInfo : Component
{
    public virtual void Setup() { }
}
