/// <summary>Says at the first visit what an engine of one's own is about.</summary>
public sealed class CustomEngineIntroduction : PageIntroduction
{
    public const int Number = 1_811_409;

    protected override void Layout(Ui ui) => Say(ui, Number, static sign => sign.Icon("engine", 40, Ink.Good), Texts.OwnEngine,
        ("calendar", Texts.OwnEngineWeek), ("research", Texts.OwnEngineDays), ("swap", Texts.OwnEngineSlots));
}
