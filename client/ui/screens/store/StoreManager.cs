using Career;

/// <summary>Offers and what is in them. The shop is closed; nobody has to wait for it.</summary>
[NotYet("The store")]
public sealed class StoreManager
{
    public bool isReady => true;
    public void OnTitleDataLoaded() { }
    public void OnUpdate() { }
}

[NotYet("Special offers")]
public sealed class UpsellManager
{
    public void Start() { }
}
