/*
 * Fills one gallery page with working examples of small widgets. LayoutCommonWidgets makes a
 * single SampleTileGrid and hands it to four methods in turn; the grid counts its tiles, so the
 * order of the calls decides where each tile lies. Many examples build their controls first and
 * then attach a component through AddComponent, which keeps the node inactive until the fields are
 * set; calls that need the finished component follow on its return value. The long list, the
 * histogram and the counting label go on working after the layout, through scroll, paint and frame
 * callbacks. One tile reads the player's team, so a game must exist before the page is laid out.
 */
using SkiaSharp;

public static partial class ComponentGallery
{
    /// <summary>Shows the small components that any page can use.</summary>
    private static void LayoutCommonWidgets(UIBuilder ui)
    {
        // The grid fills columns of nine from the top. The first two calls add four tiles each, so
        // the long list gets index 8, at the foot of the first column, and the stages get index 9,
        // at x = 12 + 420 = 432 and y = 8. A new tile moves all that come after it.
        var tiles = new SampleTileGrid(ui);
        LayoutToggleSamples(tiles, ui);
        LayoutPictureSamples(tiles);
        LayoutListSamples(tiles);
        LayoutNumberWidgetSamples(tiles);
    }

    private static void LayoutToggleSamples(SampleTileGrid tiles, UIBuilder page)
    {
        tiles.Add("What a switch shows", row =>
        {
            row.Switch(out var toggle);
            row.TextLine(out var on, "On", TextColour.Good);
            row.TextLine(out var offText, "Off", TextColour.Soft);
            row.TextLine(out var colouredText, "Colour");
            // OnToggle is called by hand with the switch's present state, after AddComponent has
            // set both lists, so the component hears of the state without waiting for a click.
            AddComponent<UIToggleActivateObjects>(toggle, component =>
            {
                component.selectedObjects = [on.Node];
                component.unselectedObjects = [offText.Node];
            }).OnToggle(toggle.On);
            AddComponent<UIToggleTextColour>(toggle, colours => colours.text = [colouredText]);
            row.IconButton(out var showHideButton, "swap", 36);
            AddComponent<UIObjectStateButton>(showHideButton, button => button.objects = [colouredText.Node]);
        });
        tiles.Add("How a switch moves", row =>
        {
            // Builds a switch with a star beside it and registers the same animation under each
            // state name. A component that plays a state by name needs that name in this list.
            Toggle AddAnimatedToggle(out Animator animator, params string[] states)
            {
                row.Switch(out var toggle);
                row.Icon("star", 22).With(out animator);
                foreach (var state in states) animator.Add(state, CommonNodeAnimations.Pop);
                return toggle;
            }

            var firstToggle = AddAnimatedToggle(out var first, "TurnOn", "TurnOff", "Default");
            AddComponent<UIAnimatedToggle>(firstToggle, toggle =>
            {
                toggle.toggle = firstToggle;
                toggle.simpleAnimation = first;
            });
            // The two names given here come back below as animationNameON and animationNameOFF.
            // Change both places together, or the component asks for a state that the animator
            // doesn't have.
            var secondToggle = AddAnimatedToggle(out var second, AnimationHashes.OnEnable, AnimationHashes.OnDisable);
            AddComponent<UIAnimationToggleStates>(secondToggle, toggle =>
            {
                toggle.toggle = secondToggle;
                toggle.animator = second;
                toggle.animationNameON = AnimationHashes.OnEnable;
                toggle.animationNameOFF = AnimationHashes.OnDisable;
            });
            row.Switch(out var own);
            // Here the animator sits on the switch's own node, and the component gets no reference
            // to it. So the animator and its two states are added before the component.
            own.Node.Add<Animator>().Add("OnToggleOn", CommonNodeAnimations.Pop)
                .Add("OnToggleOff", CommonNodeAnimations.Pop);
            AddComponent<UIToggleOnAnimation>(own);
        });
        tiles.Add("A button that can't be used", row =>
        {
            row.Button(out var button, "Closed").Height(36);
            row.Icon("lock", 20).With(out Icon icon);
            // The button is disabled before the style component is attached, so the component
            // already finds it disabled when it starts.
            button.Interactable = false;
            AddComponent<UIButtonInteractableStyle>(button, style => style.imagesToColor = [icon]);
            row.Button(out var fadedButton, "Faded").Height(36);
            fadedButton.Interactable = false;
            AddComponent<ApplyButtonStateToChildren>(fadedButton, style =>
            {
                style.affectAlphaOnly = true;
                // An alpha of 90 out of 255 is about 35 percent.
                style.disabledColor = SKColors.White.WithAlpha(90);
            });
        });
        tiles.Add("Where one can go; a developers' thing hides itself", row =>
        {
            row.Tab(out var homeTab, "Home").Height(32);
            AddComponent<NavigationButton>(homeTab,
                navigationButton => navigationButton.goToScreen = nameof(UIScreenType.HomeScreen));
            row.IconButton(out var openDebugConsoleButton, "edit", 36);
            // Uses a new builder on the page's node instead of the row, so that the console fills
            // the whole page and not just this tile.
            new UIBuilder(page.Node).Add(out UIButtonConsole debugConsole).Fill();
            AddComponent<UIConsoleButton>(openDebugConsoleButton,
                debugConsoleButton => debugConsoleButton.buttonConsole = debugConsole);
            row.TextLine(out var hidden, "Debug");
            AddComponent<DebugButtonDisable>(hidden);
        });
    }

    private static void LayoutPictureSamples(SampleTileGrid tiles)
    {
        tiles.Add("Area, line, triangles, mask", row =>
        {
            row.Icon("flag", 18).With(out Icon icon);
            row.Put("Area", out UIImageWithText area).Size(40, 34);
            area.textToChange = icon;
            area.color = Theme.SunCore;
            row.Put("Line", out UILineAnchored line).Size(4, 2);
            line.targetAnchor = icon.Node;
            line.Color = Theme.Amber;
            row.Put("Mesh", out UIMesh mesh).Size(50, 34);
            // One triangle: three corners in coordinates from -0.5 to 0.5, one colour for each
            // corner, and the three indices that join them. The colours must stay in the order of
            // the corners.
            mesh.SetMesh(new([new(-.5f, -.5f), new(.5f, -.5f), new(0, .5f)], [Theme.Bad, Theme.Good, Theme.Amber],
                [0, 1, 2]));
            row.Put("Masked", out MaskedImageColors maskedImage).Size(36, 36);
            var disc = new DrawnSprite(36, 36,
                static (canvas, rect, colour) => canvas.DrawDisc(rect.MidX, rect.MidY, rect.Width / 2, colour));
            // Four stripes, 5 wide and 10 apart, start at 0, 10, 20 and 30. The last ends at 35,
            // just inside the width of 36.
            var stripes = new DrawnSprite(36, 36, static (canvas, rect, colour) =>
            {
                for (var i = 0; i < 4; i++)
                    canvas.Fill(ShapeUtility.At(rect.Left + i * 10, rect.Top, 5, rect.Height), colour);
            });
            maskedImage.SetPart(stripes, disc, Theme.ColoursByRarity[3].Light);
        });
        tiles.Add("Only here, another each time, by car and platform", row =>
        {
            // The positions matter below: icons 0 and 1 go to the random choice, 2 to the vehicle
            // type and 3 to the phone check. All three components sit on the caption's node, so
            // each further AddComponent switches that node off and on again, together with the
            // components already there.
            var icons = new Icon[4];
            for (var i = 0; i < icons.Length; i++)
                row.Icon(out icons[i], new[] { "helmet", "flag", "wheel", "engine" }[i], 22);
            row.TextLine(out var randomImageCaption, "Random");
            AddComponent<UIRandomImage>(randomImageCaption,
                imagePicker => imagePicker.availableImages = [icons[0].Node, icons[1].Node]);
            AddComponent<ActivateForVehicleType>(randomImageCaption, component => component.wgp = [icons[2].Node]);
            AddComponent<ActiveForIphoneX>(randomImageCaption, component => component.other = [icons[3].Node]);
            row.TextLine(out var desktopLabel, "Desktop");
            AddComponent<UIPlatformEnable>(desktopLabel, platform => platform.activeForPlatforms = ["Desktop"]);
            AddComponent<UIPlatformIcon>(desktopLabel);
        });
        tiles.Add("Flights of signs, and a tyre's colour", row =>
        {
            row.Icon("token", 24).With(out Icon from);
            row.Space();
            row.Icon("tyre", 24).With(out Icon to);
            AddComponent<UITyreCompoundColour>(to, tyre => tyre.tyre = to).SetTyre((int)TyreSet.Compound.Soft);
            // Target and sprite are set before the two calls below that start the flight. Both
            // calls use this same particles object, once through the event handler and once
            // through the helper.
            row.Put("Flight", out CanvasParticles particles).Size(1, 1);
            particles.Target = to.Node;
            particles.Sprite = new DrawnSprite(20, 20,
                static (canvas, rect, colour) => canvas.DrawDisc(rect.MidX, rect.MidY, 6, Theme.Amber));
            AddComponent<UICanvasParticlesAminEventHandler>(from,
                particleEventHandler => particleEventHandler.GroupOne = [particles]).PlayGroupOne();
            AddComponent<AnimationHelper>(from, animationHelper => animationHelper.particleSystem = particles)
                .PlayParticleSystem();
        });
        tiles.Add("A countdown; an entrance in two halves; a link", row =>
        {
            row.Add<CrateTimerEffect>().Size(120, 40);
            row.Icon("flag", 22).With(out Animator first);
            row.Icon("trophy", 22).With(out Animator second);
            first.Add("Play", CommonNodeAnimations.Pop);
            second.Add("Play", CommonNodeAnimations.Pop);
            AddComponent<UIHomeScreenRaceButtonAnimEventHandler>(first, animationEventHandler =>
            {
                animationEventHandler.part1Animators = [first];
                animationEventHandler.part2Animators = [second];
            }).StartPart1();
            row.TextLine(out var termsLink, "<link=terms>Terms</link>");
            AddComponent<UITextURLOpener>(termsLink);
            row.Add(out TravelArrangeCardSlot slot).Size(60, 40);
            // Reads the first driver of the player's team during layout. Choosing the card
            // replaces the whole text of the label above, including its link markup.
            slot.Setup(Game.instance.player.team.driver1!, _ => termsLink.Text = "Chosen");
        });
    }

    /// <summary>A list row that shows its own number.</summary>
    private sealed class NumberedListRow : UIElement
    {
        /// <summary>
        /// Null until Layout has run, so a row can't be numbered before it is laid out. The height
        /// of 18 set there must match the list's elementHeight.
        /// </summary>
        public Label number = null!;

        protected override void Layout(UIBuilder ui)
        {
            ui.Node.Rect.Height = 18;
            ui.Small(out number).Fill();
        }
    }

    private static void LayoutListSamples(SampleTileGrid tiles)
    {
        tiles.Add("Ten thousand rows in three").Box(box =>
        {
            // The node starts inactive so that the template, pool size and row height are in place
            // before the list wakes. Layout, activation and OnStart then follow by hand in this
            // order, and the scroll callback is set last.
            var list = new Node("List", box.Node, active: false).Add<UILoadList>();
            list.Node.Rect.Fill();
            list.itemTemplate = new(UIBuilder.Make<NumberedListRow>);
            list.instancePoolSize = 3;
            list.elementHeight = 18;
            list.RunLayout(new UIBuilder(list.Node));
            list.Node.SetActive(true);
            list.OnStart();
            list.OnScrollRect = Show;
            // Numbers the first rows, as no scrolling has called Show yet.
            Show();

            void Show()
            {
                // Leaves the texts alone when SetSize returns false. Otherwise the active rows are
                // numbered anew, because a row object may now stand for another entry: with a
                // firstActivatedIndex of 499, three rows read 500, 501 and 502.
                if (!list.SetSize(10_000, force: false)) return;
                foreach (var (i, row) in list.activatedItems.Index())
                    row.Get<NumberedListRow>()!.number.Text = $"Row {list.firstActivatedIndex + i + 1}";
            }
        });
        tiles.Add("Stages that snap, drift and give way").ScrollableRow(out var view, row =>
        {
            // Twelve stages of 70 take at least 840, while a tile's content is 412 - 16 = 396
            // wide, so there is something to scroll.
            for (var i = 0; i < 12; i++) row.TextLine(out _, $"Stage {i + 1}").Size(70, 34);
        }).Fill();
        AddComponent<ScrollRectInteractableAnimation>(view, scrollAnimation =>
        {
            scrollAnimation.scrollRect = view;
            scrollAnimation.startDelay = 1;
        });
        AddComponent<UISnappingStagedScroll>(view, snappingScroll =>
        {
            snappingScroll.scrollRect = view;
            // Copies the children into a list of its own, so the stages must exist by now; one
            // added later wouldn't be in it.
            snappingScroll.objects = [.. view.Content.Children];
        });
        foreach (var stage in view.Content.Children) stage.Add<UIRectCuller>();
        tiles.Add("Tabs that stay at the edge").Box(box =>
        {
            // Both rows start empty and receive the tab copies made below. The column between them
            // leaves 14 free at top and bottom, which is their height.
            var topTabRow = box.Row(_ => { }).AlongTop(14).Node;
            var bottomTabRow = box.Row(_ => { }).AlongBottom(14).Node;
            box.ScrollableColumn(out var tabs, column =>
            {
                // The CanvasGroup is required: ShuntData below gets the sections as CanvasGroups
                // and looks one up on each child.
                for (var i = 0; i < 6; i++) column.Small($"Section {i + 1}").Height(20).With<CanvasGroup>();
            }).Fill(0, 14, 0, 14);
            AddComponent<UIStagedScrollCascading>(tabs, stickyTabScroller =>
            {
                stickyTabScroller.scrollRect = tabs;
                stickyTabScroller.topBarTabsParent = topTabRow;
                stickyTabScroller.bottomBarTabsParent = bottomTabRow;
                // Comes after the scroll view and both bars are set, while the node is still
                // inactive. The function passed in makes the small copy of a tab inside a given
                // bar and returns its CanvasGroup; index 0 is labelled 1.
                stickyTabScroller.ShuntData([.. tabs.Content.Children.Select(tab => tab.Get<CanvasGroup>()!)],
                    (i, parent) =>
                    {
                        new UIBuilder(parent).Small($"{i + 1}").With(out CanvasGroup copy);
                        return copy;
                    });
            });
        });
        tiles.Add("Tasks of a day", row =>
        {
            var objectiveManager = new ObjectiveManager();
            // An ID without an objective gives null and adds no text, so the row may show fewer
            // than three.
            for (var id = 1; id <= 3; id++)
                if (objectiveManager.GetDailyObjective(id) is { } objective)
                    row.Small($"{objective.name} {objective.value}/{objective.max}");
        });
        tiles.Add("As wide as what it lies in", row =>
        {
            row.Box(box => box.Name("Wide").Fill(12)).On(Surface.Row).GetNode(out var stretchedBox);
            AddComponent<CVNLayoutElement>(stretchedBox, element => element.setMinWidthToParentSize = true);
        });
        tiles.Add("A dialog that goes with its animation", row =>
        {
            row.Button(out var open, "Open").Height(36);
            open.Clicked.Add(() =>
            {
                var dialog = UIManager.instance.dialogBoxManager.GetDialog<NotificationsDialogBox>()!;
                dialog.Show();
                // The manager hands out the dialog, so a second click may meet one that already
                // has this component; GetOrAdd then uses it again instead of adding another.
                var dialogCloser = dialog.Node.GetOrAdd<CloseAnimEventCatcher>();
                dialogCloser.dialogBoxToClose = dialog;
                // A timer of two seconds stands in for the animation event that would call
                // CloseDialogBox.
                dialogCloser.Run(RunLater(2, dialogCloser.CloseDialogBox));
            });
        });
    }

    /// <summary>
    /// Nothing happens on the call itself. The first step of the iterator yields the wait, and the
    /// action runs when whoever runs the iterator resumes it.
    /// </summary>
    private static IEnumerator<Wait> RunLater(float seconds, Action action)
    {
        yield return Wait.Seconds(seconds);
        action();
    }

    private static void LayoutNumberWidgetSamples(SampleTileGrid tiles)
    {
        tiles.Add("A thousand draws round the middle").Put("Spread", out Graphic histogram).Fill();
        // One counter for each whole number from 0 to 39. The cast cuts off fractions, so a draw
        // of 20.7 counts in column 20. The limits passed below match the array's first and last
        // index and must change with its length.
        var columnHeights = new int[40];
        for (var i = 0; i < 1000; i++)
            columnHeights[
                (int)StatisticsUtility.GetClampedSampleFromDistribution(
                    StatisticsUtility.StatisticalDistribution.normal, 20, 6, 0, 39, 10)]++;
        // The draws were made once during layout, so each repaint shows the same columns. Forty
        // columns at steps of 7 take 280 in width, and 90 draws would fill the height, so 45 reach
        // halfway.
        histogram.Painter = (canvas, rect) =>
        {
            for (var i = 0; i < columnHeights.Length; i++)
                canvas.Fill(
                    ShapeUtility.At(rect.Left + i * 7, rect.Bottom - columnHeights[i] * rect.Height / 90, 6,
                        columnHeights[i] * rect.Height / 90), Theme.SoftTextColour);
        };
        tiles.Add("One text over two lines; a value that counts", row =>
        {
            row.Column(lines =>
            {
                lines.Small(out var upperLine);
                lines.Small(out var lowerLine);
                // Both labels are made first because the component on the upper one also fills the
                // lower one. The text is set after AddComponent returns, when splitTexts is known.
                AddComponent<UILocaliseLabelSplitText>(upperLine, splitLabel =>
                        splitLabel.splitTexts =
                        [
                            new() { textFieldsToPopulate = [upperLine] }, new() { textFieldsToPopulate = [lowerLine] }
                        ])
                    .SetTextFromID(Texts.DeleteAccountTitle);
            }, 0).Width(150);
            row.Name(out var amount).With<CountingLabel>();
        });
    }

    private sealed class CountingLabel : Component
    {
        private readonly UIAnimatedCurrencyHelper _counter = new(UIAnimatedCurrencyHelper.Currency.TotalMoney,
            UIAnimatedCurrencyHelper.Usage.Frontend);

        /// <summary>
        /// Starts the count whenever the component is activated, not when it is created.
        /// </summary>
        protected override void OnActivate() => _counter.Animate(12_000, 4_000);

        protected override void OnFrame()
        {
            // The counter moves on before its value is read, or the label would lag one frame
            // behind. The label is looked up on the same node, so this component must be added to
            // a node that has one.
            _counter.OnUpdate();
            Get<Label>()!.Text = $"{_counter.value:N0}";
        }
    }
}
