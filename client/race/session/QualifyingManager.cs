/*
 * Keeps the qualifying power of each tyre compound for the expected weather, and moves the discs
 * on the qualifying map. QualifyingManager takes the rules in Start, and
 * SetupTyreQualifyingPowersForSession then fills the list that GetTyreQualifyingBoost searches.
 * QualifyingVehicle works apart from it: Setup supplies the data, the racing line and a random lap
 * time, and OnUpdate then moves the disc by the frame time. That movement runs on the disc's own
 * timer, so the place passed in changes only the label.
 */
using System.Numerics;

/// <summary>
/// Works out how much qualifying power each tyre compound adds to a
/// car in this race. Qualifying power decides the places on the grid.
/// </summary>
public sealed class QualifyingManager
{
    public readonly record struct TyreCompoundQualifyingPower(Compound compound, int qualifyingPower);

    private RaceRules mRaceRules = new();
    private readonly List<TyreCompoundQualifyingPower> mTyreQualifyingData = [];

    public void Start(RaceRules inRaceRules) => mRaceRules = inRaceRules;

    /// <summary>
    /// Sets how much qualifying power each tyre compound adds. Tyres that don't suit the expected weather add none.
    /// </summary>
    public void SetupTyreQualifyingPowersForSession()
    {
        // The lookup takes the first match, so entries left from an earlier call would hide the
        // new ones.
        mTyreQualifyingData.Clear();
        var tyres = DesignDataManager.GetTyreData();
        var tread = TyrePerformanceUtility.GetTreadWithLeastTimeCost();
        // In the order of the options: option 1 reads index 0, option 3 index 2. The rules must
        // not offer more than three of them, or the loop runs past the end.
        int[] dryTyreQualifyingPowers =
            [tyres.compoundOneQualifyingPower, tyres.compoundTwoQualifyingPower, tyres.compoundThreeQualifyingPower];
        for (var option = 1; option <= mRaceRules.tyreCompoundsAvailable; option++)
            mTyreQualifyingData.Add(new(TyreSet.GetTyreCompound((TyreOption)option),
                tread == Tread.Slick ? dryTyreQualifyingPowers[option - 1] : 0));
        mTyreQualifyingData.Add(new(Compound.Intermediate,
            tread == Tread.LightTread ? tyres.compoundIntermediateQualifyingPower : 0));
        mTyreQualifyingData.Add(new(Compound.Wet, tread == Tread.HeavyTread ? tyres.compoundWetQualifyingPower : 0));
    }

    /// <summary>
    /// Gives 0 for a compound that isn't listed, and before the setup, because Find then returns a
    /// default struct.
    /// </summary>
    public int GetTyreQualifyingBoost(Compound inCompound) =>
        mTyreQualifyingData.Find(entry => entry.compound == inCompound).qualifyingPower;
}

/// <summary>A disc that stands for a car and drives round the map while qualifying goes on.</summary>
public sealed class QualifyingVehicle : Component
{
    private const float Height = 0.1f;

    public Image? background, outline, positionLabel;
    public Sprite[] positionLabels = [];

    private QualifyingVehicleData mData = null!;
    private PathSpline mRacingLine = null!;
    private CanvasGroup? mCanvasGroup;
    private int mPreviousPosition;
    private float mTimer, mLapDuration = 10;

    public Team team => mData.team;
    public DriverInventoryItem? driver => mData.driver;
    public int carID => mData.carID;

    /// <summary>
    /// Must run before the disc is updated or asked for its team, since the data and the line are
    /// null until then.
    /// </summary>
    public void Setup(QualifyingVehicleData inData, PathSpline inRacingLine, Random inRandom, int inIndex)
    {
        mData = inData;
        mRacingLine = inRacingLine;
        mCanvasGroup = Node.GetOrAdd<CanvasGroup>();
        var own = inData.team.isPlayersTeam;
        foreach (var circleImage in new[] { background, outline })
            if (circleImage != null)
                (circleImage.Node.Rect.Width, circleImage.Node.Rect.Height) = own ? (35, 35) : (25, 25);
        if (positionLabel != null)
        {
            positionLabel.Node.Rect.Scale = new(own ? 1 : 0.75f);
            positionLabel.Enabled = false;
        }
        // Two neighbouring indexes share a team colour, and the colours start over at the end:
        // with 10 of them, indexes 4 and 5 take colour 2, index 20 colour 0.
        var colours = TeamColours.instance;
        if (background != null)
            background.Color =
                (own ? colours.playerColour : colours.teamColours[inIndex / 2 % colours.teamColours.Count]).carColor;

        // Spread the cars round the lap, so that no car starts on top of another.
        mLapDuration = RandomUtility.GetRandom(8f, 15f, inRandom);
        mTimer = mLapDuration / 20 * inIndex;
    }

    public void Show() =>
        SetAlpha(Game.instance.IsUsingNoPlayWithFriendsBots() && mData.team is OpponentTeam { isBot: true } ? 0 : 1);

    public void Hide() => SetAlpha(0);

    private void SetAlpha(float alpha)
    {
        if (mCanvasGroup != null) mCanvasGroup.Alpha = alpha;
    }

    /// <param name="inPosition">Counted from 1.</param>
    public void OnUpdate(int inPosition)
    {
        UpdateVehicleSplinePositions();
        // Starts at 0, so the first place, counted from 1, always sets the label.
        if (inPosition == mPreviousPosition) return;
        mPreviousPosition = inPosition;
        if (positionLabel != null && inPosition <= positionLabels.Length)
            positionLabel.Sprite = positionLabels[inPosition - 1];
    }

    public void UpdateVehicleSplinePositions()
    {
        mTimer += Clock.Delta;
        var linePoints = mRacingLine.splinePositions;
        // With 5 points and 4 of 10 seconds gone this is 0.4 * 4 = 1.6: the disc is 60% of the way
        // from point 1 to point 2. The clamp holds it on the last point when the timer overshoots
        // the lap.
        var fractionalPointIndex = Math.Clamp(mTimer / mLapDuration, 0, 1) * (linePoints.Length - 1);
        var from = (int)fractionalPointIndex;
        Vector3 a = linePoints[from].position, b = linePoints[Math.Min(from + 1, linePoints.Length - 1)].position;
        var position = Vector3.Lerp(a, b, fractionalPointIndex - from);
        SetPosition(position.X, Height, position.Z);
        if (mTimer > mLapDuration) mTimer = 0;
    }

    public void SetPosition(float inX, float inY, float inZ) => Node.Transform.Position = new(inX, inY, inZ);
}
