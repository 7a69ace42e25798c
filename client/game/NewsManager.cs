using Career;

[NotYet("News")]
public sealed class NewsManager
{
    public void ShowNews(bool force) { }
}
