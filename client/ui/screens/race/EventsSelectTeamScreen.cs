/*
 * Lists the teams of the running event and shows the drivers, strategies and car of the selected
 * one. OnEnter selects the team chosen earlier, or else the first, and Refresh fills the list from
 * the same data. A click on an entry calls DoSelectTeam, which changes only the preview; the
 * choice reaches the event manager when the player confirms it in OnContinueButton. The page
 * closes when the event ends.
 */
using Career;

/// <summary>Lets the player choose a team for an event in which he doesn't race with his own team.</summary>
public class EventsSelectTeamScreen : UIScreen
{
    public EventsSelectTeamEntry[] entries;
    public UIDriver[] teamDrivers;
    public UIStrategy[] teamStrategies;
    public CarShowcase teamCar;
    public Icon teamLogo;
    public Label teamDescriptionLabel, teamLiveryNameLabel;
    public Button chooseButton, otherDriversButton;
    /// <summary>
    /// The team in the preview, which can differ from Event.selectedTeamID until the player
    /// confirms. It is null if the event has no teams.
    /// </summary>
    private EventSelectTeamData? mSelectedTeam;
    /// <summary>
    /// The position in driversCar1 of the driver now shown. It belongs to the selected team, so
    /// DoSelectTeam sets it back to 0.
    /// </summary>
    private int mFirstCarDriverIndex;

    private static EventManager Event => Game.instance.eventManager;

    protected override void Layout(UIBuilder ui) => ui.LayoutListPage(page =>
    {
        screenName = Texts.ChooseTeam;
        navBarSettings = new() { showContinueButton = false };
        page.Ui.Add(out teamCar).Fill();
        page.Ui.Column(list =>
        {
            entries = list.AddMany<EventsSelectTeamEntry>(6);
            list.Node.Add<ToggleGroup>();
            // Comes after AddMany, since the entries must exist before their toggles can join the
            // group.
            UIBuilder.JoinGroup(list.Node);
        }, 8).Fill(24, 88, 496, 24);
        page.LayoutDetailPanel(panel => panel.Column(column =>
        {
            column.Row(name =>
            {
                name.Icon(out teamLogo, "star", 28, TextColour.Soft);
                name.Heading(out teamLiveryNameLabel).Grow();
            }, 12).Height(36);
            column.Body(out teamDescriptionLabel, "", TextColour.Bone);
            teamDrivers = new UIDriver[2];
            for (var i = 0; i < 2; i++)
            {
                // Assigned inside the row's callback but needed after it for the trait, which lies
                // outside the row. The callback must therefore have run before the next statement.
                UIDriver driver = null!;
                column.Row(row =>
                {
                    driver = teamDrivers[i] = row.Node.Add<UIDriver>();
                    row.Put("Head", out driver.head).Size(72, 64);
                    row.Heading(out driver.fullName).Grow();
                    row.Title(out driver.overall);
                    driver.fullName.IsPlainText = true;
                }, 16).Height(64);
                column.Add(out driver.permanentTrait).Height(44).HideIfWindowTooShort();
            }
            teamStrategies = column.AddMany<UIStrategy>(2);
        }, 8).Pad(20).Fill());
        page.Ui.Button(out otherDriversButton, Texts.Drivers).BottomRight(268, 20, 180, 48);
        page.MainButton(out chooseButton, Texts.Use, "check");
    });

    public override void OnStart()
    {
        base.OnStart();
        teamCar.Prepare(this);
        chooseButton.Clicked.Add(() => OnContinueButton());
        otherDriversButton.Clicked.Add(OnOtherDriversButton);
    }

    /// <summary>Chooses the selected team, and returns to the event's page.</summary>
    public override NavigationButtonEvent OnContinueButton()
    {
        if (mSelectedTeam is not { } team) return NavigationButtonEvent.HandledByScreen;
        // The page goes back only from the callback, that is, when SelectTeam reports that it is
        // done.
        Event.SelectTeam(team, () => UIManager.instance.OnBackButton());
        return NavigationButtonEvent.HandledByScreen;
    }

    /// <summary>
    /// Shows another driver for the first car, because the selected team has several drivers for this car.
    /// </summary>
    public void OnOtherDriversButton()
    {
        if (mSelectedTeam is not { driversCar1.Length: > 1 } team) return;
        // Goes round in a circle: with 3 drivers the positions are 0, 1, 2 and then 0 again.
        mFirstCarDriverIndex = (mFirstCarDriverIndex + 1) % team.driversCar1.Length;
        ShowDriver(0, team.driversCar1[mFirstCarDriverIndex]);
    }

    /// <summary>
    /// Shows a driver of the selected team. He races with his original
    /// skills, even if the player has the same driver and has trained him.
    /// </summary>
    private void ShowDriver(int car, string id)
    {
        // If the balance data doesn't know the ID, the row keeps the driver that it showed before.
        if (Game.instance.balanceDataManager.GetDriverBalanceData(id) is { } driver) teamDrivers[car].Setup(driver);
    }

    public override void OnEnter()
    {
        base.OnEnter();
        if (!Event.IsEventRunning())
        {
            UIManager.instance.ChangeScreen(UIScreenType.HomeScreen);
            return;
        }
        var teams = Event.GetEventTeams();
        // The first team stands in when none has been chosen or the chosen one is not in this
        // event. With an empty list the result is null, which DoSelectTeam accepts.
        var selectedTeam = teams.Find(team => team.teamID == Event.selectedTeamID) ?? teams.FirstOrDefault();
        teamCar.ShowCarWithFactoryBackdrop(GetLivery(selectedTeam));
        DoSelectTeam(selectedTeam);
    }

    public override void Refresh()
    {
        base.Refresh();
        // The marked entry follows mSelectedTeam and not the confirmed choice, so a refresh
        // doesn't undo what the player has clicked.
        UIBuilder.Fill(entries, Event.GetEventTeams(),
            (entry, team) => entry.Setup(team, team.teamID == mSelectedTeam?.teamID));
    }

    /// <summary>Leaves the page when the event has ended.</summary>
    public override void OnUpdate()
    {
        base.OnUpdate();
        if (!Event.IsEventRunning()) ReturnToPreviousPage();
    }

    public override void OnExit()
    {
        teamCar.Close();
        base.OnExit();
    }

    private static LiveryPropertiesEntry? GetLivery(EventSelectTeamData? team) =>
        CarRenderManager.instance.liveryData?.Find(entry => entry.ID == team?.liveryID);

    public void SelecTeam(EventSelectTeamData? team) => DoSelectTeam(team);

    /// <summary>
    /// Fills the whole preview from one team. For null it only clears the selection and disables
    /// the choose button, and the texts and the car stay as they are.
    /// </summary>
    public void DoSelectTeam(EventSelectTeamData? team)
    {
        mSelectedTeam = team;
        mFirstCarDriverIndex = 0;
        chooseButton.Interactable = team != null;
        if (team == null) return;
        teamDescriptionLabel.SetLocalisedText(team.descriptionID);
        // Each car needs at least one driver in the team's data, because the first is read without
        // a check. Only the first car can switch to others.
        ShowDriver(0, team.driversCar1[0]);
        ShowDriver(1, team.driversCar2[0]);
        otherDriversButton.SetActive(team.driversCar1.Length > 1);
        teamStrategies[0].Setup(Game.instance.inventoryManager.GetStrategyOrDefaultCard(team.strategyCar1));
        teamStrategies[1].Setup(Game.instance.inventoryManager.GetStrategyOrDefaultCard(team.strategyCar2));
        if (Event.GetEventLocalTeamData(team.teamID) is { } card) teamLogo.Name = card.logo;
        var livery = GetLivery(team);
        teamLiveryNameLabel.SetLocalisedText(livery?.NameCVNID ?? "");
        teamCar.Show(livery);
    }
}

/// <summary>A team of the event in the list, with its car.</summary>
public class EventsSelectTeamEntry : UIElement
{
    public Toggle toggle;
    public Label teamName;
    public CarPicture carImage;
    /// <summary>
    /// The team that this entry stands for. Entries are filled again by Setup, so the toggle's
    /// handler reads this field at the click instead of capturing a team.
    /// </summary>
    private EventSelectTeamData? mTeamData;

    protected override void Layout(UIBuilder ui)
    {
        ui.Node.Rect.Height = 64;
        ui.SelectableItem(out toggle, SelectableItemGraphic.ControlKind.Row, row =>
        {
            row.Heading(out teamName).Fill(24, 18, 200, 18).ShrinkToFit(14);
            row.Put("Car", out carImage).Right(12, 6, 160, 52);
        }).Fill();
        toggle.Changed.AddPermanent(on =>
        {
            // Selecting one entry of the group also switches another off, so only the change to on
            // is handled. The check for null covers an entry that hasn't been set up yet.
            if (on && mTeamData != null && UIManager.instance.currentScreen is EventsSelectTeamScreen screen)
                screen.DoSelectTeam(mTeamData);
        });
    }

    public void Setup(EventSelectTeamData team, bool selected)
    {
        mTeamData = team;
        teamName.SetLocalisedText(team.teamName);
        // A team whose livery is unknown is drawn with the default livery. If that is missing too,
        // the picture is left unchanged.
        if ((CarRenderManager.instance.GetLivery(team.liveryID) ?? CarRenderManager.instance.GetDefaultLivery()) is
            { } livery)
            carImage.Livery = CarAppearanceLookup.GetLiveryLook(livery);
        // Marks the entry without raising Changed. Otherwise each refresh of the list would call
        // DoSelectTeam and put the first car's driver back to position 0.
        toggle.SetWithoutEvent(selected);
    }
}
