using Career;

/// <summary>Shows what the player has just bought or won. When he continues, currencies and materials fly into the wallet.</summary>
public class PurchaseCompleteDialogBox : UIDialogBox
{
    public Label itemName;
    public PurchaseCompleteItem main;
    public PurchaseCompleteItem[] contents;
    public Button useButton;
    public Node row;

    private Payout mPayout = new();
    private Action? mOnClosed;
    private bool mHasPoppedParticles;

    protected override void Layout(Ui ui) => ui.WideDialog(560, Height, dialog =>
    {
        (showFinanceTopBar, updateFinanceTopBar) = (true, false);
        dialog.Panel.Put<FieldGraphic>("Sky", out var sky).AlongTop(300).Node.MoveToBack();
        (sky.Kind, sky.Head, sky.Sinks) = (Field.Reward, true, 150);
        dialog.Panel.Add(out main).AlongTop(224, 28, 56, 56).IgnoreLayout();
        dialog.Content.Space(228);
        dialog.Title(out itemName, centred: true);
        itemName.Plain = true;
        dialog.Content.Row(row => contents = row.Many<PurchaseCompleteItem>(Max), 8, Align.Centre).Tall(96).As(out row);
        dialog.Buttons(buttons =>
        {
            useButton = buttons.Second(Texts.Use).Button();
            continueButton = buttons.Main(Texts.Collect).Grow().Button();
        });
        useButton.Clicked.AddPermanent(OnUse);
        backButtons = [];
    });

    private const int Max = 6;
    private const float Height = 524, HeightOfOne = 448;

    /// <param name="name">A text key or a text. If empty, the first thing that was received gives the name.</param>
    public void Show(Payout payout, string name = "", Action? then = null)
    {
        (mPayout, mOnClosed, mHasPoppedParticles) = (payout, then, false);
        var faces = RewardFaces.Of(payout).ToList();
        main.SetActive(faces.Count > 0);
        if (faces.Count > 0) main.Setup(faces[0].Face);
        if (name.Length > 0) itemName.SetLocalisedText(name);
        else itemName.Text = faces.Count > 0 ? faces[0].Name : "";
        row.SetActive(faces.Count > 1);
        main.Node.Parent!.Rect.Height = faces.Count > 1 ? Height : HeightOfOne;
        for (var i = 0; i < contents.Length; i++)
        {
            contents[i].SetActive(faces.Count > 1 && i + 1 < faces.Count);
            if (i + 1 < faces.Count) contents[i].Setup(faces[i + 1].Face);
        }
        useButton.SetActive(then == null && payout.Looks.Count > 0 && payout.Vehicles.Count == 0);
        continueButtonInteractable = true;
        Open();
        AudioManager.instance.PlayAnimationQue((int)AudioManager.SoundQue.Purchase_Complete);
    }

    public override void OnContinueButton()
    {
        if (mHasPoppedParticles) return;
        mHasPoppedParticles = true;
        continueButtonInteractable = false;
        mPayout.Fly(main.Node.Parent!, Finish);
    }

    private void OnUse()
    {
        // If the player bought a pack after trying on one of its liveries, that one is used.
        var tried = (CosmeticType.livery, $"{LiveryScreen.triedOn?.ID}");
        var (type, id) = mPayout.Looks.Contains(tried) ? tried : mPayout.Looks[0];
        mOnClosed = () =>
        {
            if (type != CosmeticType.livery) EditProfileScreen.OpenAt(type, id);
            else if (CarRenderManager.instance.GetLivery(int.Parse(id)) is { } livery) LiveryScreen.OpenAt(livery);
        };
        OnContinueButton();
    }

    public override void OnBackButton() => OnContinueButton();

    /// <summary>Leaving the dialog also collects what is in it.</summary>
    protected override Button? wayBack => continueButton;

    private void Finish()
    {
        // The dialog may have been closed meanwhile, for example by a link to another page.
        if (!IsActive()) return;
        Hide();
        UIManager.instance.RefreshCurrentPage();
        (var then, mOnClosed) = (mOnClosed, null);
        then?.Invoke();
    }
}

/// <summary>One of the items that the player has received.</summary>
public class PurchaseCompleteItem : UIElement
{
    public RewardCell cell;

    protected override void Layout(Ui ui)
    {
        ui.Node.Rect.Size = new(76, 96);
        ui.Add(out cell).Fill();
    }

    public void Setup(RewardFace face) => cell.Setup(face, RewardState.Ahead);
}
