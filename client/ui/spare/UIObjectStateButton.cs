/// <summary>A button that shows or hides objects.</summary>
public class UIObjectStateButton : Component
{
    public enum State { On, Off, Toggle }

    public Node[] objects = [];
    public State stateToSet = State.Toggle;

    /// <summary>
    /// Paired with OnDeactivate, so that hiding and showing the button doesn't add the handler
    /// twice.
    /// </summary>
    protected override void OnActivate() => GameUtility.AddOnClickListener(Get<Button>(), OnButtonClicked);
    protected override void OnDeactivate() => GameUtility.RemoveAllOnClickListeners(Get<Button>());

    public void OnButtonClicked()
    {
        // Toggle flips each object by its own state, so with one shown and one hidden, the two
        // swap.
        foreach (var item in objects)
            item.SetActive(stateToSet == State.Toggle ? !item.IsSelfActive : stateToSet == State.On);
    }
}
