/// <summary>Something that can show the figures of car 0 or 1.</summary>
public interface ICarStats
{
    void Setup(int carIndex);
}
