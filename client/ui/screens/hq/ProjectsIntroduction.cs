/// <summary>Says at the first visit what the factory's projects are good for, and what they take.</summary>
public sealed class ProjectsIntroduction : PageIntroduction
{
    public const int Number = 1_611_401;

    protected override void Layout(Ui ui) => Say(ui, Number, static sign => sign.Icon("building", 40), Texts.Projects,
        ("gift", Texts.ProjectsForGood), ("clock", Texts.ProjectsOneByOne), ("staff", Texts.ProjectsTakePeople),
        ("forward", Texts.ProjectsInRows), ("upgrade", Texts.ProjectsByLevel), ("token", Texts.ProjectsRushed));
}
