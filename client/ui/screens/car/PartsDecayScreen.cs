using Career;
using SkiaSharp;

/// <summary>After a race: what has worn on both cars, and the one thing that the engineer can put right.</summary>
public class PartsDecayScreen : UIScreen
{
    private const float BetweenParts = .5f;

    public UIWornPartsDriver[] drivers;
    public UICharacterPortrait engineerPortrait;
    public Label engineerName, addsPerformance, addsReliability;
    public Button continueButton, resetButton;
    private float _shown;

    private static PartsManager Parts => Game.instance.partsManager;

    protected override void Layout(Ui ui) => ui.TwoCars(page =>
    {
        screenName = Texts.WornParts;
        navBarSettings = new() { showContinueButton = false, showMoney = false, showTokens = false, showImprovedPartEffect = true };
        page.Foot = 128;
        drivers = new UIWornPartsDriver[Team.CAR_COUNT];
        page.First(half => half.Add(out drivers[0]).Fill());
        page.Second(half => half.Add(out drivers[1]).Fill());
        page.Ui.Box(engineer =>
        {
            engineer.Box(frame => frame.Add(out engineerPortrait).Fill()).Foot(8, 0, 112, 112).Clipped();
            engineer.Name(out engineerName).At(132, 16, 240, 22);
            engineer.Words(Texts.RepairsOnePart).At(132, 44, 240, 23);
            engineer.Row(adds =>
            {
                adds.Icon("speed", 24, Ink.Soft);
                adds.Title(out addsPerformance);
                adds.Space(20);
                adds.Icon("spanner", 24, Ink.Soft);
                adds.Title(out addsReliability);
            }, 10).At(380, 24, 300, 40);
        }, "Engineer").Foot(24, 16, 692, 88).On(Surface.Panel);
        page.Second(out resetButton, Texts.ResetChoice, "refresh");
        page.Main(out continueButton, Texts.Repair, "");
    });

    public override void OnStart()
    {
        base.OnStart();
        continueButton.Clicked.Add(Improve);
        resetButton.Clicked.Add(() =>
        {
            Parts.carParts.ClearEngineerImprovedPart();
            Refresh();
        });
        foreach (var driver in drivers) driver.Changed = Refresh;
    }

    public override void OnEnter()
    {
        base.OnEnter();
        _shown = 0;
        if (Game.instance.headquarters.engineer is { } engineer)
        {
            engineerPortrait.SetEngineerPortrait(engineer.profileData.PortraitData);
            engineerPortrait.body.picture.Crop = Crop.Bust;
            engineerName.Text = $"{engineer.profileData.FirstName} {engineer.profileData.LastName}";
            (addsPerformance.Text, addsReliability.Text) = ($"+{engineer.performance}", $"+{engineer.reliability}%");
            addsPerformance.Color = addsReliability.Color = Theme.Good;
        }
        Refresh();
    }

    public override void OnExit()
    {
        Parts.OnPartDataUpdated -= Leave;
        base.OnExit();
    }

    public void Refresh()
    {
        for (var car = 0; car < drivers.Length; car++) drivers[car].Setup(car);
        var chosen = Parts.carParts.HasImprovedPart();
        GameUtility.SetInteractable(continueButton, chosen);
        GameUtility.SetInteractable(resetButton, chosen);
    }

    /// <summary>The parts appear one by one.</summary>
    public override void OnUpdate()
    {
        base.OnUpdate();
        if (_shown > (int)PartType.Count) return;
        var before = (int)_shown;
        _shown += Clock.Delta / BetweenParts;
        if ((int)_shown > before && _shown <= (int)PartType.Count) UIGame.Current.PlaySound("screenTransition");
        foreach (var driver in drivers)
            for (var i = 0; i < driver.parts.Length; i++) driver.parts[i].Node.Rect.Fade = Math.Clamp(_shown - i, 0, 1);
    }

    private void Improve()
    {
        GameUtility.SetInteractable(continueButton, false);
        GameUtility.SetInteractable(resetButton, false);
        Parts.OnPartDataUpdated += Leave;
        Parts.EngineerImprovePart();
    }

    private static void Leave() => UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
}

/// <summary>One car with its three parts.</summary>
public sealed class UIWornPartsDriver : UIElement
{
    public UICarBay bay;
    public UIWornPart[] parts;

    public Action Changed { get; set; } = () => { };

    protected override void Layout(Ui ui)
    {
        ui.Add(out bay).Fill(0, 0, 0, 246);
        ui.Row(row => parts = row.Many<UIWornPart>((int)PartType.Count), 8, stretch: true).AlongFoot(234, 12, 12, 12);
        foreach (var part in parts) new Placed(part.Node).Grow();
    }

    public void Setup(int car)
    {
        bay.Setup(car, SideCamera.Angles.RightSide);
        for (var i = 0; i < parts.Length; i++)
            if (Game.instance.partsManager.carParts.GetPart(car, i) is { } part) parts[i].Setup(part, Changed);
    }
}

/// <summary>A part and its two figures; what has worn shows its loss and can be chosen.</summary>
public sealed class UIWornPart : UIElement
{
    public MachineStage picture;
    public Label partName;
    public UIWornStat performance, reliability;

    protected override void Layout(Ui ui)
    {
        ui.Add(out picture).Along(104, 2, 6, 6);
        (picture.Still, picture.Yaw) = (true, 34);
        ui.Text(out partName, "", Cut.NameS, Ink.Soft, Align.Centre).Along(18, 106);
        ui.Add(out performance).AlongFoot(48, 54);
        ui.Add(out reliability).AlongFoot(48);
    }

    public void Setup(Part part, Action changed)
    {
        var worn = part.performanceDamage != 0 || part.reliabilityDamage != 0;
        picture.Show(Workshop.PictureOf(part.partType), UICharacterPortraitBody.PlayersColours()?.Primary ?? Theme.Amber, Theme.Bone, part.level / 5);
        partName.Say(Workshop.NameOf(part.partType));
        partName.Color = worn ? Theme.Bone : Theme.Bone3;
        picture.image.Color = SKColors.White.Alpha(worn ? 1 : .5f);
        performance.Setup("speed", part, CarStat.Performance, part.performanceDamage, changed);
        reliability.Setup("spanner", part, CarStat.Reliability, part.reliabilityDamage, changed);
    }
}

/// <summary>One figure of a part: what it is, what the race took, and what the engineer would add.</summary>
public sealed class UIWornStat : UIElement
{
    public Toggle toggle;
    public Icon icon;
    public Label value, change;
    private Part? _part;
    private CarStat _stat;
    private Action _changed = () => { };

    protected override void Layout(Ui ui) => ui.Choice(out toggle, ChoiceFace.Form.Option, option => option.Row(row =>
    {
        row.Icon(out icon, "speed", 18, Ink.Soft);
        row.Heading(out value).Grow();
        row.Text(out change, "", Cut.NameL, Ink.Bad, Align.End);
    }, 8).Fill(12, 0, 12)).Fill();

    protected override void OnCreate() => toggle.Changed.Wire(on =>
    {
        if (_part == null) return;
        var parts = Game.instance.partsManager.carParts;
        parts.ClearEngineerImprovedPart();
        if (on) parts.SetEngineerImprovedPart(_part, _stat);
        _changed();
    });

    public void Setup(string sign, Part part, CarStat stat, int damage, Action changed)
    {
        (_part, _stat, _changed) = (part, stat, changed);
        var chosen = part.engineerImprovedStat == stat;
        toggle.SetQuietly(chosen);
        icon.Name = sign;
        value.Text = stat == CarStat.Performance ? $"{part.performance}" : $"{part.reliability}%";
        var engineer = Game.instance.headquarters.engineer;
        var gain = Math.Min(stat == CarStat.Performance ? engineer?.performance ?? 0 : engineer?.reliability ?? 0,
            (stat == CarStat.Performance ? part.maxPerformance : Part.MAX_RELIABILITY) - part.Unimproved(stat));

        // Whatever is not as good as it could be may be chosen, worn or not.
        toggle.Interactable = gain > 0 && !part.isSpecPart;
        change.Text = chosen ? $"+{gain}" : damage != 0 ? $"−{Math.Abs(damage)}" : "";
        change.Color = chosen ? Theme.GoodOnBone : Theme.Bad;
    }
}
