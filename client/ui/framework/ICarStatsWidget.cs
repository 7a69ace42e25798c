/// <summary>A widget that can show the values of the player's first or second car (index 0 or 1).</summary>
public interface ICarStatsWidget
{
    void Setup(int carIndex);
}
