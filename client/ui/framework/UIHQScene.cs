using System.Numerics;

/// <summary>Loads the 3D scene of the headquarters once, and shows it behind the headquarters screen.</summary>
public sealed class UIHQSceneManager
{
    public const string HQ_SCENE = "Headquarters";

    private HeadquartersBackground? mHeadquartersBackground;
    private Scene? mScene, mLastActiveScene;

    public void LoadScene()
    {
        if (mHeadquartersBackground != null || !SceneLoader.IsRegistered(HQ_SCENE)) return;
        var load = SceneLoader.Load(HQ_SCENE);
        UIManager.instance.Run(WaitForScene());

        IEnumerator<Wait> WaitForScene()
        {
            while (!load.Done) yield return Wait.NextFrame;
            mScene = SceneLoader.Find(HQ_SCENE);
            mHeadquartersBackground = mScene?.First<HeadquartersBackground>();
        }
    }

    public void Show(bool inResetCamera)
    {
        if (mHeadquartersBackground == null) return;
        mHeadquartersBackground.Show();
        if (SceneLoader.Active != mScene) mLastActiveScene = SceneLoader.Active;
        SceneLoader.Active = mScene!;
        mHeadquartersBackground.Get<FactoryScene>()
            ?.LookAt(mHeadquartersBackground.GetCameraFocusPoint(), inResetCamera);
    }

    /// <summary>
    /// Prepares the scene before a page shows it: builds the land, while the
    /// walls are created in the background. Call this until it returns true.
    /// </summary>
    /// <returns>Whether everything is ready.</returns>
    public bool Prepare()
    {
        if (mHeadquartersBackground == null) return true;
        if (FactoryScene.Current is { } factory) return factory.areBuildingsReady;
        mHeadquartersBackground.Node.SetActive(true);
        mHeadquartersBackground.Hide();
        // Building the land is enough work for one frame. The walls are checked at the next call.
        return FactoryScene.Current == null;
    }

    public void Hide()
    {
        if (mHeadquartersBackground == null) return;
        mHeadquartersBackground.Hide();
        if (mLastActiveScene != null) SceneLoader.Active = mLastActiveScene;
    }
}

/// <summary>The buildings of the headquarters: an empty site, and one more building for each level.</summary>
public class HeadquartersBackground : Component
{
    /// <summary>
    /// <c>hqLevels</c> has the building that each level adds; entry 0 is the empty site before the first one.
    /// <c>hqUpgradingLevels</c> has the construction sites, and <c>shadowLevels</c> the shadows.
    /// </summary>
    public Node[] hqLevels = [], hqUpgradingLevels = [], shadowLevels = [];

    public Vector3[] hqBuildingCentres = [];

    /// <summary>Returns the current level, and whether the next one is being built.</summary>
    public Func<(int Level, bool Upgrading)> state = () => (0, false);
    private Vector3 mCameraFocusPoint;

    public bool isShowing => Node.Active;
    public Vector3 GetCameraFocusPoint() => mCameraFocusPoint;

    protected override void OnCreate() => Node.SetActive(false);

    public void Show()
    {
        Node.SetActive(true);
        var (level, isUpgrading) = state();
        hqLevels[0].SetActive(level == 0);
        var centreSum = Vector3.Zero;
        for (var k = 1; k < hqLevels.Length; k++)
        {
            hqLevels[k].SetActive(k <= level);
            if (k <= level || (k == level + 1 && isUpgrading)) centreSum += hqBuildingCentres[k];
        }
        GameUtility.SetActive(shadowLevels, true, level);
        var buildingCount = isUpgrading ? level + 1 : level;
        mCameraFocusPoint = level > 0 ? centreSum / buildingCount : hqBuildingCentres[0];
        for (var i = 0; i < hqUpgradingLevels.Length; i++)
            hqUpgradingLevels[i].SetActive(isUpgrading && level == i + 1);
    }

    public void Hide() => Node.SetActive(false);
}
