/// <summary>
/// Lets the player choose one of a few values, with an arrow at
/// each side. Small bars show the position of the current one.
/// </summary>
public class UIArrowSelection : UIWidget
{
    public Button incrementButton, decrementButton;
    /// <summary>
    /// Set this before Setup, which already reads it to decide whether the arrows stop at the ends.
    /// </summary>
    public bool isListCyclic;
    public Label[] displayText;
    public Node[] pipContainers, pips;
    private int mCurrentIndex, currentEntries;
    private IReadOnlyList<string>? mDisplayStrings;
    private Action? mOnChange;
    /// <summary>
    /// Untyped, because Setup is generic but the class is not; GetValue casts the values back.
    /// </summary>
    private System.Collections.IList? mValues;

    public int index => mCurrentIndex;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Add<UIElementBackground>().Kind = Surface.Plain;
        ui.Put<Graphic>("Box", out var boxBackground).Fill();
        boxBackground.Painter = static (canvas, rect) =>
        {
            canvas.Fill(rect, ShapeUtility.Down(rect, Theme.DarkControlTopColour, Theme.DarkControlBottomColour),
                Theme.CornerRadius);
            canvas.Fill(new SkiaSharp.SKRect(2, 0, rect.Width - 2, 1), SkiaSharp.SKColors.White.Alpha(.1f));
        };
        ui.IconButton(out decrementButton, "back", 44, ButtonKind.Borderless).AlongLeft(44, 2, 2, 2);
        ui.IconButton(out incrementButton, "forward", 44, ButtonKind.Borderless).AlongRight(44, 2, 2, 2);
        ui.Text(out var text, "", TextStyles.Button, alignment: Align.Centre).Fill(48, 0, 48, 6);
        displayText = [text];
        pipContainers = new Node[8];
        pips = new Node[8];
        ui.Row(row =>
        {
            for (var i = 0; i < pips.Length; i++)
            {
                // A lambda captures the loop variable itself, not its value, so each pass needs
                // its own copy as the index.
                var pipIndex = i;
                row.Box(optionMarker =>
                {
                    optionMarker.Put<Graphic>("Empty", out var empty).Fill();
                    empty.Painter = static (canvas, rect) =>
                    {
                        using var pipShape = ShapeUtility.SlantedBox(rect, .5f);
                        canvas.Fill(pipShape, Theme.Bone.Alpha(.2f));
                    };
                    // Lies over the empty mark. Only this node goes into pips, so the empty mark
                    // stays visible when the pip is switched off.
                    optionMarker.Put<Graphic>("Filled", out var filled).Fill().GetNode(out pips[pipIndex]);
                    filled.Painter = static (canvas, rect) =>
                    {
                        using var pipShape = ShapeUtility.SlantedBox(rect, .5f);
                        canvas.Fill(pipShape, Theme.Bone);
                    };
                }).Size(10, 3).GetNode(out pipContainers[pipIndex]);
            }
        }, 4, Align.Centre).AlongBottom(3, 7, 48, 48);
    }

    /// <summary>
    /// Can be called again to show another list. The list needs at least one value, because
    /// inDefaultIndex must lie within it.
    /// </summary>
    public void Setup<T>(IReadOnlyList<T> inValues, Action? inOnChange,
        IReadOnlyList<string>? inDisplayStrings = null, int inDefaultIndex = 0, bool turnOffButtonsIfSingular = false)
    {
        currentEntries = inValues.Count;
        // There are eight containers, so entries after the eighth get no mark of their own.
        for (var i = 0; i < pipContainers.Length; i++) pipContainers[i].SetActive(i < currentEntries);
        GameUtility.SetActive(pips, false);
        mDisplayStrings = inDisplayStrings ??
        [
            .. inValues.Select(value =>
                value is Enum enumValue ? Localisation.Localise(enumValue) : value?.ToString() ?? "")
        ];
        mOnChange = inOnChange;
        // The copy keeps the values in step with currentEntries even if the caller changes his
        // list later.
        mValues = inValues.ToList();
        // Passing true keeps inOnChange from being called for the initial value.
        SetToIndex(inDefaultIndex, true);
        // Old listeners go first; otherwise, after a second Setup, one click would move two steps.
        incrementButton.Clicked.RemoveTemporaryListeners();
        decrementButton.Clicked.RemoveTemporaryListeners();
        incrementButton.Clicked.Add(IncrementValue);
        decrementButton.Clicked.Add(DecrementValue);
        var hasArrows = !turnOffButtonsIfSingular || currentEntries > 1;
        incrementButton.SetActive(hasArrows);
        decrementButton.SetActive(hasArrows);
    }

    /// <summary>
    /// Works only between Setup and OnExit, which drops the list. T must fit the stored values: a
    /// boxed int, for example, cannot be read as a long.
    /// </summary>
    public T GetValue<T>() => (T)mValues![mCurrentIndex]!;

    public void IncrementValue() => Step(1);
    public void DecrementValue() => Step(-1);

    private void Step(int by)
    {
        var next = mCurrentIndex + by;
        // The remainder of a negative number is negative in C#, so the count is added first. With
        // 5 entries, a step back from 0 gives (-1 + 5) % 5 = 4, and a step on from 4 gives 10 % 5
        // = 0.
        if (isListCyclic) next = (next + currentEntries) % currentEntries;
        SetToIndex(next, false);
    }

    public void SetToIndex(int index, bool isSetup)
    {
        Debug.Assert(index >= 0 && index < currentEntries);
        mCurrentIndex = index;
        if (mDisplayStrings != null && index < mDisplayStrings.Count)
            GameUtility.SetOptionalText(displayText, Localisation.GetTextOrKey(mDisplayStrings[index]));
        // Skipped if there are more entries than pips, because the index could then point past the
        // last pip.
        if (pips.Length >= currentEntries) GameUtility.SetActive(pips, true, index);
        // Step does not limit the index in a list with ends. Disabling the arrow at each end is
        // what keeps clicks within the range.
        if (!isListCyclic)
        {
            incrementButton.Interactable = index < currentEntries - 1;
            decrementButton.Interactable = index > 0;
        }
        // Called last, so that a handler that reads index or GetValue gets the new choice.
        if (!isSetup) mOnChange?.Invoke();
    }

    public void SetInteractable(bool on) => incrementButton.Interactable = decrementButton.Interactable = on;

    /// <summary>
    /// Lets go of the callback and the values, so that this widget does not keep their owners in
    /// memory. Setup must run again before the next use.
    /// </summary>
    public void OnExit()
    {
        incrementButton.Clicked.RemoveTemporaryListeners();
        decrementButton.Clicked.RemoveTemporaryListeners();
        mOnChange = null;
        mValues = null;
    }

    public override void OnUnload() => OnExit();
}
