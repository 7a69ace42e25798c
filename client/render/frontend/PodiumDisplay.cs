using System.Numerics;
using Career;
using SkiaSharp;

/// <summary>
/// Three cars on the podium: the winner in the middle and in front, second at the left of the picture.
/// </summary>
public sealed class PodiumDisplay : Component
{
    private static readonly Vector3[] CarPositions = [new(0, 0, 1.2f), new(3.4f, 0, -.4f), new(-3.4f, 0, -.4f)];

    /// <summary>
    /// The camera stands <c>Distance</c> metres from the podium, and its picture is <c>Width</c> metres wide there.
    /// </summary>
    private const float Width = 10.6f, Distance = 14;

    public FrontendCustomizedCar[] podiumCars = [];
    public Camera renderCamera = null!;
    public SKColor backgroundColor = SKColors.Transparent;

    /// <summary>
    /// Objects that appear in the picture of the podium, besides the cars. At present, there are none.
    /// </summary>
    public Node[] planes = [];

    public void Prepare(Camera inCamera)
    {
        renderCamera = inCamera;
        renderCamera.Node.Transform.Position = new(0, 2.6f, Distance);
        renderCamera.Node.Transform.LookAt(new(0, .3f, 0));
    }

    public void Open()
    {
        Node.SetActive(true);
        GameUtility.SetActive(planes, true);
    }

    public void Close()
    {
        Node.SetActive(false);
        GameUtility.SetActive(planes, false);
    }

    public void Render(RenderTexture target, LiveryPropertiesEntry? first, LiveryPropertiesEntry? second,
        LiveryPropertiesEntry? third)
    {
        Open();
        if (podiumCars.Length == 0)
            podiumCars =
            [
                .. CarPositions.Select(position =>
                {
                    var car = new Node("PodiumCar", Node).Add<FrontendCustomizedCar>();
                    car.Node.Transform.Position = position;
                    return car;
                })
            ];
        LiveryPropertiesEntry?[] liveries = [first, second, third];
        for (var i = 0; i < podiumCars.Length; i++)
        {
            podiumCars[i].Node.SetActive(liveries[i] != null);
            if (liveries[i] is { } livery)
                podiumCars[i].SetLivery(livery, true, isOnPodium: true,
                    textureSize: FrontendCustomizedCar.PodiumTextureSize);
        }
        renderCamera.Target = target;
        renderCamera.ClearColor = backgroundColor;
        renderCamera.FieldOfView =
            2 * MathF.Atan(Width / 2 / (target.Width / target.Height) / Distance) * 180 / MathF.PI;
        renderCamera.DrawNow();
        renderCamera.Target = null;
        Close();
    }
}
