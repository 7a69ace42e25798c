public static partial class ComponentGallery
{
    /// <summary>
    /// Shows the displays for the skills of drivers, engineers and cars, and the one for assigning skill points.
    /// </summary>
    private static void LayoutStatSamples(UIBuilder ui)
    {
        // The sample game has to have a first driver and an engineer, as neither is checked for
        // null here.
        var driver = Game.instance.player.team.driver1!;
        var engineer = Game.instance.headquarters.engineerManager.engineer!;
        ui.Add(out UIStatsWidget statsWidget).At(24, 24, 380, 400);
        ui.Add(out UIDriverStatsWidget one).At(440, 24, 380, 240);
        // The position in the array is cast to the skill, so the order of the widget's rows has to
        // match the order of the enum. Both widgets show the same driver.
        foreach (var widget in new[] { statsWidget, one })
            for (var i = 0; i < widget.driverStats.Length; i++)
                widget.driverStats[i]
                    .Setup(DriverAndCarTexts.GetLocalisationString((Career.DriverBalanceData.DriverStats)i),
                        driver.GetStat((Career.DriverBalanceData.DriverStats)i));
        foreach (var (row, name, value)
            in new[]
            {
                (0, Texts.Performance, engineer.performance), (1, Texts.Reliability, engineer.reliability),
                (2, Texts.PitStop, engineer.pitstop)
            })
            statsWidget.engineerStats[row].Setup(name, value);
        // Switches on improvement after the values are in, and before a point is added to the
        // fourth skill.
        statsWidget.SetImproveStats(true);
        statsWidget.driverStats[3].AddStat();
        // The changes go by position: 2 points on the second skill and 1 on the fourth.
        one.SetStatEditorModificationsDelta([0, 2, 0, 1, 0, 0]);

        ui.Add(out UICarStatsWidgetWithStatsToggle car).At(872, 8, 384, 348);
        car.Setup(0);
        ui.Add<UICarStatsWidgetWithToggle>().At(872, 380, 384, 300);
    }
}
