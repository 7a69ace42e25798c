/// <summary>Explains the team's own engine when the player first visits its page.</summary>
public sealed class CustomEngineIntroduction : PageIntroduction
{
    public const int Number = 1_811_409;

    protected override void Layout(UIBuilder ui) => LayoutIntroduction(ui, Number,
        static iconBox => iconBox.Icon("engine", 40, TextColour.Good), Texts.OwnEngine,
        ("calendar", Texts.OwnEngineWeek), ("research", Texts.OwnEngineDays), ("swap", Texts.OwnEngineSlots));
}
