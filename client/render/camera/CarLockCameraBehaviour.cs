using System.Numerics;

/// <summary>Circles the followed car, as near and as steep as the player likes.</summary>
public sealed class CarLockCameraBehaviour : CameraBehaviour
{
    /// <summary>Holds the car clear of the first (down) or the second driver's panel (up) while one is open.</summary>
    public enum LookBias { Up, Down, None }

    private const float startingZoomNormalized = 0, iconsFrom = 0.25f;

    // Low enough that horizon, stands and sky come into view near the car.
    public float minPitchAtMinZoom = 14, maxPitchAtMinZoom = 60, minPitchAtMaxZoom = 80, maxPitchAtMaxZoom = 90;

    /// <summary>By the speed at which the race runs: the faster, the more road has to be seen.</summary>
    public float[] minZoom = [19, 24, 32, 19];
    public float maxZoomNormalized = 0.9f;
    public bool useIcons;

    private readonly float mOrbitSpeedModifier = 0.5f, mPitchSpeedModifier = 0.2f, mZoomSpeedModifier = 10;
    private float mOrbitSpeed, mPitchSpeed, mZoomSpeed, mCurrentZoom, mCurrentAngle, mCurrentPitch, zoomMaxLimit = 500;
    private int mCurrentSpeed;
    private Vector3 mCameraPosition;
    private LookBias mCurrentLookBias = LookBias.None, mPreviousLookBias = LookBias.None;

    public CarLockCameraBehaviour()
    {
        mFov = 48;
        shift = ShiftFor(LookBias.None);
    }

    public float theta => mCurrentAngle;
    public float orbitSpeed => mOrbitSpeed;
    public float GetMinZoom() => minZoom[Math.Clamp(mCurrentSpeed, 0, minZoom.Length - 1)];
    public float GetMaxZoom() => maxZoomNormalized * zoomMaxLimit;
    public void SetMaxZoom(float inLimit) => zoomMaxLimit = inLimit;
    public float GetMinPitch() => float.Lerp(minPitchAtMinZoom, minPitchAtMaxZoom, GetNormalizedZoom());
    public float GetMaxPitch() => float.Lerp(maxPitchAtMinZoom, maxPitchAtMaxZoom, GetNormalizedZoom());

    public float GetNormalizedZoom()
    {
        var range = GetMaxZoom() - GetMinZoom();
        return range == 0 ? 1 : Math.Clamp((mCurrentZoom - GetMinZoom()) / range, 0, 1);
    }

    protected override void OnFrame()
    {
        useIcons = GetNormalizedZoom() > iconsFrom;
        if (Drag != default) OnDragging(Drag);
        if (Pinch != 0) OnPinch(Pinch);
    }

    public void OnDragging(Vector2 inDrag)
    {
        if (Input.PointerOverUI) return;
        if (mCurrentLookBias == LookBias.None) mPitchSpeed = PitchOf(inDrag, mPitchSpeedModifier);
        mOrbitSpeed = OrbitOf(inDrag, mOrbitSpeedModifier);
    }

    public void OnPinch(float inPinch)
    {
        if (mCurrentLookBias != LookBias.None) return;
        // The further away, the longer the steps, or a lap of the wheel would not reach the whole track.
        mZoomSpeed += inPinch * mZoomSpeedModifier * Clock.SmoothDelta * mCurrentZoom * 0.0025f;
        if (inPinch > 0 && mCurrentZoom == GetMaxZoom()) App.instance.sessionCameraManager.TrySetBehaviour(SessionCameraController.Behaviour.Static);
    }

    public override void MoveCamera()
    {
        var delta = Clock.SmoothDelta;
        mCurrentPitch += mPitchSpeed;
        mCurrentZoom += mZoomSpeed;
        mCurrentAngle += mOrbitSpeed;
        mOrbitSpeed *= 1 - 3 * delta;
        mPitchSpeed *= 1 - 10 * delta;
        mZoomSpeed *= 1 - 3 * delta;
        CalculateCameraPosition();
    }

    private void CalculateCameraPosition()
    {
        mCurrentZoom = Math.Clamp(mCurrentZoom, GetMinZoom(), Math.Max(GetMinZoom(), GetMaxZoom()));
        mCurrentPitch = Math.Clamp(mCurrentPitch, GetMinPitch(), GetMaxPitch());
        var (up, along) = MathF.SinCos(mCurrentPitch * MathF.PI / 180);
        var (x, z) = MathF.SinCos(mCurrentAngle);
        var target = GetTargetPosition();
        mCameraPosition = target + new Vector3(x, 0, z) * (mCurrentZoom * along);
        mCameraPosition.Y = mCurrentZoom * up;

        mPosition = mCameraPosition;
        // Straight down there is no up: the direction of the orbit keeps the picture steady.
        mRotation = Angles.Look(target - mCameraPosition - new Vector3(x, 0, z) * 0.01f);
    }

    /// <summary>The middle of what standings and the drivers' panels leave free, also while one of them is larger.</summary>
    private static Vector2 ShiftFor(LookBias bias) => bias switch
    {
        LookBias.Down => new(0.48f, 0.3f),
        LookBias.Up => new(-0.12f, 0.3f),
        _ => new(0.16f, 0.1f),
    };

    public void SetLookBias(LookBias inBias)
    {
        mPreviousLookBias = mCurrentLookBias;
        ChangeLookBias(inBias);
    }

    public void UndoLookBias(LookBias inBias)
    {
        if (inBias == mPreviousLookBias) mPreviousLookBias = LookBias.None;
        if (inBias == mCurrentLookBias) ChangeLookBias(mPreviousLookBias);
    }

    private void ChangeLookBias(LookBias inBias)
    {
        mCurrentLookBias = inBias;
        shift = ShiftFor(inBias);
        mCameraController.SetTransitioning(1);
    }

    public override void OnActiveBehaviour()
    {
        mZoomSpeed = 0;
        if (mCameraController.previousType == SessionCameraController.Behaviour.Static)
            mCurrentAngle = ((StaticCameraBehaviour)mCameraController.GetBehaviour(SessionCameraController.Behaviour.Static)).theta;
        autoCameraRotation = false;
        MoveCamera();
    }

    public override void OnRaceSpeedChanged(int inSpeed)
    {
        mCurrentSpeed = inSpeed;
        if (mCurrentZoom < GetMinZoom()) mCameraController.SetTransitioning(1);
        CalculateCameraPosition();
    }

    public void ResetOrientation()
    {
        mCurrentZoom = float.Lerp(GetMinZoom(), GetMaxZoom(), startingZoomNormalized);
        mCurrentPitch = float.Lerp(GetMinPitch(), GetMaxPitch(), 0.06f);
        var outward = GetOriginToTargetVector();
        mCurrentAngle = outward == default ? 0 : MathF.Acos(Math.Clamp(Vector3.Normalize(outward).Z, -1, 1));
    }

    public void SetupTutorialAngle() => (mCurrentZoom, mCurrentAngle) = (GetMinZoom(), 0.6148783f);
}
