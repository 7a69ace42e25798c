/*
 * Edits the two colours of the team's engine as a draft. Show copies the engine's colours into
 * mColour1 and mColour2, ChooseColour replaces one of them, and Mark redraws the swatches and the
 * preview from them. The engine keeps its old colours until OnContinueButton hands the draft to
 * the CustomEngineManager. Which colour a click replaces depends on detailsToggle, so ChooseColour
 * and Mark must read it in the same way.
 */
using Career;

/// <summary>Lets the player choose the two colours of the team's own engine from those that he owns.</summary>
public class CustomEngineColourDialogBox : UIDialogBox
{
    public CarPartView preview;
    public Toggle casingToggle, detailsToggle;
    public CustomEngineColourWidget[] colours;
    public Button storeButton;
    /// <summary>
    /// mColour1 belongs to the casing tab and mColour2 to the details tab. Show overwrites both, so
    /// an abandoned choice doesn't come back.
    /// </summary>
    private int mColour1, mColour2;

    private static CustomEngineManager Engines => Game.instance.customEngineManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutFormDialog(dialog =>
    {
        dialog.Title(Texts.EngineColours);
        dialog.Content.Add(out preview).Height(210);
        preview.Yaw = 46;
        preview.ModelSwingDegrees = 10;
        dialog.Content.Tabs(tabs =>
        {
            tabs.Tab(out casingToggle, Texts.EngineCovers);
            tabs.Tab(out detailsToggle, Texts.EngineDetails);
        }).Height(40);
        // Makes one widget for each colour in the asset, because what the player owns is read
        // later, in Show.
        dialog.Content
            .Grid(
                grid => colours =
                    grid.AddMany<CustomEngineColourWidget>(CustomEngineColoursAsset.instance.colours.Length), 76, 48, 6,
                10).Height(106);
        dialog.Buttons(buttons =>
        {
            storeButton = buttons.Second(Texts.MoreColours).GetFirstButton();
            continueButton = buttons.MainButton(Texts.Okay).GetFirstButton();
        });
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        casingToggle.Changed.AddPermanent(on =>
        {
            if (on) Mark();
        });
        detailsToggle.Changed.AddPermanent(on =>
        {
            if (on) Mark();
        });
        storeButton.Clicked.AddPermanent(() =>
        {
            Hide();
            UIManager.instance.ChangeScreen(UIScreenType.MastersStoreScreen);
        });
    }

    public void Show()
    {
        if (Engines.customEngine is not { } engine) return;
        mColour1 = engine.Colour1;
        mColour2 = engine.Colour2;
        UIBuilder.Fill(colours, engine.Colours, (entry, colour) => entry.Setup(colour, ChooseColour));
        Open();
        casingToggle.On = true;
        // Called directly, so that the drawing doesn't depend on whether setting the toggle raises
        // Changed: it may still be on from the last time.
        Mark();
    }

    private void ChooseColour(int colour)
    {
        if (detailsToggle.On)
            mColour2 = colour;
        else
            mColour1 = colour;
        Mark();
    }

    private void Mark()
    {
        // With a draft of 3 and 5, the casing tab marks swatch 3 and the details tab marks swatch
        // 5.
        foreach (var swatch in colours) swatch.SetChosen(swatch.Colour == (detailsToggle.On ? mColour2 : mColour1));
        // A temporary engine carries the draft to the preview, so the team's engine stays
        // untouched.
        var engineLook = EngineLooks.GetLook(new CustomEngine { Colour1 = mColour1, Colour2 = mColour2 });
        preview.Show(PartOrTrophy.Engine, engineLook.First, engineLook.Second, engineLook.ShapeNumber);
    }

    public override void OnContinueButton()
    {
        // An unchanged pair closes the dialog without a request. Otherwise closing is left to
        // SetEngineColour, which gets Hide as its callback.
        if (Engines.customEngine is { } engine && (engine.Colour1, engine.Colour2) != (mColour1, mColour2))
            Engines.SetEngineColour(mColour1, mColour2, Hide);
        else
            Hide();
    }
}
