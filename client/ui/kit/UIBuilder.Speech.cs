using SkiaSharp;

public sealed partial class UIBuilder
{
    /// <summary>
    /// A dialog in which a person speaks. His head and shoulders are at the
    /// left and reach above the low panel, and the text is beside them.
    /// </summary>
    public void LayoutSpeechDialog(float width, float height, out SpeakerPortrait speaker,
        Action<DialogFrame> layoutContent)
    {
        SpeakerPortrait createdSpeaker = null!;
        LayoutDialog(width, height, frame =>
        {
            frame.Panel.Add(out createdSpeaker).AlongLeft(SpeakerPortrait.Width).IgnoreLayout();
            createdSpeaker.Node.MoveToBack();
            frame.Content.Node.Get<VerticalGroup>()!.PaddingLeft = SpeakerPortrait.Width + 28;
            layoutContent(frame);
        });
        speaker = createdSpeaker;
    }
}

/// <summary>
/// The speaker of a dialog: a person in front of the low sun, cut
/// off at the panel's lower edge, or the logo of a newspaper.
/// </summary>
public sealed class SpeakerPortrait : UIElement
{
    public const float Width = 324;
    private const float Person = 404, HeadOverhang = 80, SunHeight = Person * .53f, Logo = 150;

    public UICharacterPortrait driverPortrait, engineerPortrait;
    public Node mediaObject;
    public LogoGraphic mediaLogo;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<PanelGradientBackground>("Sky", out var sky).Fill();
        sky.Kind = PanelGradientKind.Dusk;
        sky.CornerRadius = Theme.PanelCornerRadius;
        sky.SunY = .6f;
        ui.Put<LowSunGraphic>("Sun", out _).Fill();

        // The shoulders are cut off at the sides of the picture, but the head may reach above its top edge.
        ui.Box(frame =>
        {
            frame.Add(out driverPortrait).BottomLeft((Width - Person) / 2, 0, Person, Person);
            frame.Add(out engineerPortrait).BottomLeft((Width - Person) / 2, 0, Person, Person).Hidden();
            frame.Put<Graphic>("Foot", out var bottomShade).AlongBottom(90);
            bottomShade.CatchesTouches = false;
            bottomShade.Painter = static (canvas, rect) => canvas.Fill(rect,
                ShapeUtility.Down(rect, Theme.DarkNavy.Alpha(0), Theme.DarkNavy.Alpha(.8f)));
        }).Clipped(Theme.PanelCornerRadius).GetComponent(out ClippingArea? clippingArea);
        clippingArea.OuterMargins = new(0, HeadOverhang, 0, 0);
        ui.Box(logoBox => logoBox.Put("Logo", out mediaLogo)
            .BottomLeft((Width - Logo) / 2, SunHeight - Logo / 2, Logo, Logo)).Hidden().GetNode(out mediaObject);
        driverPortrait.body.picture.Crop = engineerPortrait.body.picture.Crop = Crop.FullWidthBust;
    }

    /// <summary>
    /// Adds a character who looks the same in every career, such as the builder. His portrait is hidden at first.
    /// </summary>
    public Node AddCharacterPortrait(PortraitLook look, SKColor clothesColour)
    {
        var person = new UIBuilder(driverPortrait.Node.Parent!);
        person.Put("Known", out Portrait portrait).BottomLeft((Width - Person) / 2, 0, Person, Person).Hidden();
        portrait.Crop = Crop.FullWidthBust;
        portrait.Look = look with
        {
            PrimaryClothesColour = clothesColour, SecondaryClothesColour = clothesColour,
            TertiaryClothesColour = clothesColour
        };
        return portrait.Node;
    }

    /// <summary>Shows the portrait of the driver or of the engineer; null shows the newspaper's logo.</summary>
    public void Show(UICharacterPortrait? person)
    {
        driverPortrait.SetActive(person == driverPortrait);
        engineerPortrait.SetActive(person == engineerPortrait);
        mediaObject.SetActive(person == null);
    }

    private sealed class LowSunGraphic : CachedGraphic
    {
        protected override void Paint(SKCanvas canvas, SKRect box)
        {
            var radius = Person * .32f;
            var x = box.MidX;
            var y = box.Height - SunHeight;
            var sun = new SKRect(x - radius, y - radius, x + radius, y + radius);
            canvas.ClipRect(box);
            canvas.Fill(sun, ShapeUtility.Down(sun, Theme.SunCore, Theme.SunRim.Alpha(.2f)), radius);
        }
    }
}
