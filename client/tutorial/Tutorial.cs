using Career;

/// <summary>A part of the tutorial on screen. Its ID is that of its row in the list of tutorial steps.</summary>
public abstract class Tutorial : UIElement
{
    /// <summary>The step's name, for debugging only.</summary>
    public string DEBUG_LABEL = "";
    public int mID;

    public int ID => mID;
    public bool isOn { get; protected set; }

    public virtual void Show(TutorialData inData)
    {
        isOn = true;
        Node.SetActive(true);
    }

    public virtual void Hide()
    {
        OnHidden();
        Node.SetActive(false);
    }

    public void Reset() => isOn = false;

    protected void OnHidden()
    {
        if (!isOn) return;
        isOn = false;
        if (Game.IsActive()) Game.instance.tutorialManager.tutorialHolder?.OnTutorialHidden(mID);
    }
}
