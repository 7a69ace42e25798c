/*
 * Recolours buttons, cards, pictures and texts to match a state. UIButtonColor,
 * UISelectableInteractableStyle and ApplyButtonStateToChildren remember what they last applied and
 * compare on each frame, so a plain write to a mode or to a control's Interactable is picked up
 * without a call. UIToggleTextColour follows its toggle's Changed event instead, while UICardColor
 * and MaskedImageColors wait for Setup or SetPart.
 */
using Career;
using SkiaSharp;

/// <summary>Gives a button one of the fixed meanings.</summary>
public class UIButtonColor : Component
{
    public enum ColorMode { Regular, Confirm, Cancel, Close, Continue, Tutorial }

    public ColorMode mode;
    public float alpha = 1;
    /// <summary>
    /// No mode has this value, so the first SetMode takes effect even for Regular.
    /// </summary>
    private ColorMode mCurrentMode = (ColorMode)(-1);
    private float mCurrentAlpha = 1;

    protected override void OnActivate() => Apply();

    protected override void OnFrame()
    {
        if (mode != mCurrentMode || MathF.Abs(alpha - mCurrentAlpha) > .0001f) Apply();
    }

    public void SetMode(ColorMode to)
    {
        if (to == mCurrentMode) return;
        mode = to;
        Apply();
    }

    private void Apply()
    {
        (mCurrentMode, mCurrentAlpha) = (mode, alpha);
        // The values are noted above even without a face, so OnFrame doesn't retry on each frame.
        // A face added later gets its look at the next activation or change.
        if (Get<ButtonFace>() is not { } face) return;
        face.Kind = mode switch
        {
            ColorMode.Confirm or ColorMode.Continue or ColorMode.Tutorial => ButtonKind.Main, ColorMode.Cancel => ButtonKind.Danger,
            ColorMode.Close => ButtonKind.Quiet, _ => ButtonKind.Normal,
        };
        Node.Rect.Fade = alpha;
    }
}

/// <summary>Colours parts of a card by its rarity or quality.</summary>
public class UICardColor : Component
{
    public Graphic?[] primaryColorImages = [];
    public Label?[] primaryColorText = [];

    public void Setup(GameEnums.Rarity rarity) => Setup(UICardColorsAsset.instance.GetColoursForRarity(rarity));
    public void Setup(int quality) => Setup(UICardColorsAsset.instance.GetColoursForQuality(quality));

    public void Setup(UICardColorDetails? colours)
    {
        // Without colours, the card keeps those of the last call.
        if (colours == null) return;
        GameUtility.SetImageColour(primaryColorImages, colours.primaryColour);
        GameUtility.SetTextColour(primaryColorText, colours.primaryColour);
    }
}

/// <summary>Shows a picture only where its mask is solid, in one tint.</summary>
public class MaskedImageColors : Graphic
{
    public Sprite? partTexture, partMask;
    public bool resizeWidget;

    public void SetPart(Sprite? picture, Sprite? mask, SKColor colour)
    {
        (partTexture, partMask, Color) = (picture, mask, colour);
        Repaint();
    }

    public void RefreshSize()
    {
        if (partTexture != null) Node.Rect.Size = new(partTexture.Width, partTexture.Height);
    }

    protected override void Draw(SKCanvas canvas, SKRect rect)
    {
        if (partTexture == null || partMask == null) return;
        // This layer holds the picture alone, so that the mask cuts only the picture and not what
        // the canvas already shows behind it.
        canvas.SaveLayer();
        partTexture.Draw(canvas, rect, Color);
        using var cut = new SKPaint { BlendMode = SKBlendMode.DstIn };
        // Restoring this layer multiplies the picture by the mask's alpha: 255 keeps a pixel, 128
        // leaves about half of it and 0 removes it. The second Restore then puts the result on the
        // canvas.
        canvas.SaveLayer(cut);
        partMask.Draw(canvas, rect, SKColors.White);
        canvas.Restore();
        canvas.Restore();
    }
}

/// <summary>Colours texts and pictures by a toggle's state.</summary>
public class UIToggleTextColour : Component
{
    public Label?[] text = [];
    public Graphic?[] images = [];
    public SKColor selectedColor = Theme.OnBone, deselectedColor = Theme.Bone2;

    protected override void OnCreate() => Get<Toggle>()?.Changed.Wire(Colour);

    protected override void OnActivate()
    {
        // Takes the current state on activation, so the colours match without waiting for a
        // change.
        if (Get<Toggle>() is { } toggle) Colour(toggle.On);
    }

    private void Colour(bool on)
    {
        GameUtility.SetTextColour(text, on ? selectedColor : deselectedColor);
        GameUtility.SetImageColour(images, on ? selectedColor : deselectedColor);
    }
}

/// <summary>Shows something else, or in another colour, while a control cannot be used.</summary>
public class UISelectableInteractableStyle : Component
{
    public CanvasGroup? interactableObject, nonInteractableObject;
    public Label?[] textToColor = [];
    public Graphic?[] imagesToColor = [];
    public SKColor interactableColor = Theme.Bone, nonInteractableColor = Theme.Bone3;
    private bool mInteractable = true;

    protected override void OnCreate()
    {
        if (Get<Control>() is { } control) UpdateObjects(control.Interactable);
    }

    protected override void OnFrame()
    {
        if (Get<Control>() is { } control && control.Interactable != mInteractable) UpdateObjects(control.Interactable);
    }

    public virtual void UpdateObjects(bool interactable)
    {
        // OnFrame compares with this value. An override must call the base method, or OnFrame
        // would call it again on each frame after a change.
        mInteractable = interactable;
        Show(interactableObject, interactable);
        Show(nonInteractableObject, !interactable);
        var colour = interactable ? interactableColor : nonInteractableColor;
        GameUtility.SetImageColour(imagesToColor, colour);
        GameUtility.SetTextColour(textToColor, colour);

        static void Show(CanvasGroup? group, bool on)
        {
            if (group == null) return;
            // Both groups stay active and differ only in alpha and touches. The transparent one
            // must not catch touches meant for the visible one.
            group.SetActive(true);
            GameUtility.SetCanvasGroupAlpha(group, on ? 1 : 0);
            group.CatchesTouches = on;
        }
    }
}

public class UIButtonInteractableStyle : UISelectableInteractableStyle
{
    public Node[] objectsToShow = [];

    public override void UpdateObjects(bool interactable)
    {
        base.UpdateObjects(interactable);
        GameUtility.SetActive(objectsToShow, interactable);
    }
}

/// <summary>Everything on a button fades with it.</summary>
public class ApplyButtonStateToChildren : Component
{
    public SKColor enabledColor = SKColors.White, disabledColor = SKColors.White;
    public bool affectAlphaOnly;
    private bool? mIsInteractable;

    protected override void OnLateFrame()
    {
        // The stored state is null at first, so the first run applies either state. Graphics added
        // later keep their colour until the state changes again.
        if (Get<Button>() is not { } button || button.Interactable == mIsInteractable) return;
        mIsInteractable = button.Interactable;
        var colour = button.Interactable ? enabledColor : disabledColor;
        // The button's own graphic is left out. With affectAlphaOnly, the alpha is replaced and
        // not multiplied: a graphic with 100 gets 128 if the state's colour has 128.
        foreach (var graphic in Node.Below<Graphic>())
            if (graphic.Node != Node) graphic.Color = affectAlphaOnly ? graphic.Color.WithAlpha(colour.Alpha) : colour;
    }
}
