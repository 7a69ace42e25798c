/// <summary>
/// The parts that the pages of the tournament and of the week's event
/// share: the days at the bottom, points and prize at the right.
/// </summary>
public static class WeeklyEventPageLayouts
{
    extension(UIBuilder page)
    {
        public UIDayEntry[] LayoutWeekDays(int count)
        {
            // The lambda below assigns the array, but the compiler can't tell that it runs, so the
            // variable needs a value first.
            UIDayEntry[] entries = [];
            page.Row(days =>
            {
                entries = days.AddMany<UIDayEntry>(count);
                // Each day grows, so the entries share the row's width for any count.
                foreach (var day in entries) new PlacedElement(day.Node).Grow();
            }, 12, hasFullHeightChildren: true).AlongBottom(132, 24, 24, 400);
            return entries;
        }

        public void LayoutPointsAndPlace(out Button board, out Label points, out Label position)
        {
            // A lambda can't assign out parameters, so it fills these locals, which are copied to
            // the parameters afterwards. This relies on ClickableBox running the lambda before it
            // returns. If it ran later, the caller would get null.
            Label sum = null!, place = null!;
            page.ClickableBox(out board, pointsAndPlaceBox =>
            {
                pointsAndPlaceBox.TextLine(Texts.YourPoints).At(24, 18, 200, 23);
                pointsAndPlaceBox.LargeText(out sum).At(24, 40, 190, 84);
                pointsAndPlaceBox.Put<TrophyGraphic>("Trophy", out var trophy).Right(24, 14, 100, 82);
                trophy.TrophyName = "GoldCup";
                pointsAndPlaceBox.Text(out place, "", TextStyles.NameMedium, alignment: Align.Centre)
                    .Right(14, 100, 120, 22);
            }).Right(24, 88, 352, 140).On(Surface.Panel);
            points = sum;
            position = place;
        }

        /// <param name="price">Lays out the price and the buttons beside it.</param>
        public void LayoutPrize(out CarViewImage car, out Label name, Action<UIBuilder> price)
        {
            // Locals stand in for the out parameters here too, because the lambda can't capture
            // those.
            CarViewImage view = null!;
            Label title = null!;
            page.Box(prize =>
            {
                prize.Put<PanelGradientBackground>("Sky", out var sky).Fill(0, 0, 0, 76);
                sky.Kind = PanelGradientKind.Dusk;
                sky.Head = true;
                sky.FadeHeight = 50;
                sky.SunY = .8f;
                prize.Add(out view).Fill(0, 18, 0, 66);
                view.presetAngle = SideCamera.Angles.RivalB;
                prize.Heading(out title).AlongBottom(26, 46, 24, 150).ShrinkToFit(16);
                // The caller's part comes last and gets the builder of the prize box, not that of
                // the page. Its positions are therefore relative to the box, whose lower area the
                // car and the sky leave free.
                price(prize);
            }, "Prize").AlongRight(352, 24, 244, 120).On(Surface.Panel);
            car = view;
            name = title;
        }
    }
}
