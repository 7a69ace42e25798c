/*
 * Sells the two memberships in one dialog. ShowOffers looks up both store items and goes on only
 * if both exist; Show then fills the silver and the gold column, each with its own buy callback,
 * and opens the dialog. A MembershipColumn reads the daily pay for its type from the VIP manager,
 * and shows either a purchase button or the reason why there is none. The pass at its top is
 * painted by MembershipPass from the colours, title and logo that the column hands it. Buying
 * hides the dialog before the store's purchase starts.
 */
using Career;
using SkiaSharp;

/// <summary>Offers the silver and the gold membership side by side, so that the player can compare them.</summary>
public class VIPDialogBox : UIDialogBox
{
    public MembershipColumn silver, gold;
    public Label goldIsFreeLabel;

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(880, 548, dialog =>
    {
        showFinanceTopBar = closesWithPage = true;
        dialog.Title(Texts.Memberships);
        dialog.Close(out var closeButton);
        backButtons = [closeButton];
        dialog.Panel.TextLine(out goldIsFreeLabel).At(448, 32, 368, 24);
        dialog.Panel.Add(out silver).Anchor(0, 0, .5f, 1, paddingLeft: 24, paddingRight: 8).Node.Rect
            .SizeBeyondAnchors = new(-32, -104);
        dialog.Panel.Add(out gold).Anchor(.5f, 0, 1, 1, paddingLeft: 8, paddingRight: 24).Node.Rect.SizeBeyondAnchors =
            new(-32, -104);
        // With a centred pivot, 8 is half the difference between the paddings of 24 and 8, which
        // keeps the wide gap on the outside and the narrow one between the columns. Gold mirrors
        // it.
        silver.Node.Rect.Position = new(8, -28);
        gold.Node.Rect.Position = new(-8, -28);
    });

    /// <summary>
    /// Looks the item up again on each access and gives null if the store doesn't have it, so
    /// callers have to check first.
    /// </summary>
    private static StoreItem? Silver => Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Silver_ID);
    private static StoreItem? Gold => Game.instance.storeManager.GetStoreItem(VIPManager.VIP_Gold_ID);

    /// <summary>Whether the shop has both memberships, even if the player's tier doesn't unlock them yet.</summary>
    public static bool HasOffers => Silver != null && Gold != null;

    /// <summary>Opens the dialog with both memberships, if the shop has them.</summary>
    public static void ShowOffers()
    {
        // HasOffers has just checked both lookups, which is what the two ! operators rely on. If
        // the manager returns no dialog, nothing is shown.
        if (HasOffers) UIManager.instance.dialogBoxManager.GetDialog<VIPDialogBox>()?.Show(Silver!, Gold!);
    }

    /// <summary>
    /// Needs both items. It fills both columns anew on each call, so the dialog can be reused after
    /// the player's membership or tier has changed.
    /// </summary>
    public void Show(StoreItem silverItem, StoreItem goldItem)
    {
        silver.Setup(silverItem, VIPType.Silver, Texts.SilverPass,
            new(Theme.FromHex("EEF1F7"), Theme.FromHex("98A2B8")), () => Buy(silverItem));
        gold.Setup(goldItem, VIPType.Gold, Texts.GoldPass, new(Theme.FromHex("FFE39A"), Theme.FromHex("D9962B")),
            () => Buy(goldItem));
        goldIsFreeLabel.SetActive(!Game.instance.vipManager.HasLifetimeVIP());
        // Series IDs count from 0 and the tiers shown to players from 1, so a final series ID of 4
        // reads as tier 5.
        goldIsFreeLabel.SetLocalisedText(Texts.GoldIsFreeInTier, Game.instance.seriesManager.GetFinalSeriesId() + 1);
        Open();
    }

    private void Buy(StoreItem item)
    {
        Hide();
        StoreScreenBundleItem.Buy(item);
    }
}

/// <summary>Shows one membership: a silver or gold pass, and below it what the player is paid each day.</summary>
public class MembershipColumn : UIElement
{
    public MembershipPass membershipPass;
    public Label moneyLabel,
        tokensLabel,
        moneyTotalLabel,
        tokensTotalLabel,
        xpMultiplierLabel,
        totalHeader,
        daysLeft,
        unlockText;
    public Node xpBadge, notForSaleReasonRow;
    public UIPurchaseButton purchaseButton;

    protected override void Layout(UIBuilder ui)
    {
        ui.Put<UIElementBackground>("Well", out var background).Fill();
        background.Kind = Surface.SunkenArea;
        ui.Put("Pass", out membershipPass).AlongTop(196);
        // Starts at 208, which is 12 below the pass of 196, and ends 80 above the bottom: 48 for
        // the button strip and 16 on either side of it.
        ui.Column(column =>
        {
            column.TextLine(Texts.EveryDay);
            column.Row(row =>
            {
                row.Text(out moneyLabel, "", TextStyles.NameLarge);
                row.Text(out tokensLabel, "", TextStyles.NameLarge);
            }, 20).Height(28);
            column.Space(4);
            column.Line();
            column.Space(4);
            column.TextLine(out totalHeader);
            column.Row(row =>
            {
                row.Name(out moneyTotalLabel);
                row.Name(out tokensTotalLabel);
                row.Space();
                row.TextLine(out daysLeft, "", TextColour.Good);
            }, 20).Height(24);
        }, 4).Fill(24, 208, 24, 80);
        ui.Tag(out xpMultiplierLabel, "", Theme.Gold).FitToContent(true, false).Right(20, 212, 100, 26)
            .GetNode(out xpBadge);
        // The button and the lock row below take up the same strip, so Setup must show exactly one
        // of them.
        ui.Add(out purchaseButton).AlongBottom(48, 16, 16, 16);
        ui.Row(row =>
        {
            row.Icon("lock", 18, TextColour.Soft);
            row.TextLine(out unlockText);
        }, 8, Align.Centre).AlongBottom(48, 16, 16, 16).GetNode(out notForSaleReasonRow);
    }

    /// <summary>
    /// Fills the whole column for one membership. The type selects the pay data and is compared
    /// with the membership the player holds; buy runs when the purchase goes ahead.
    /// </summary>
    public void Setup(StoreItem item, VIPType type, string title, ColourGradient membershipPassColours, Action buy)
    {
        // Without data for this type, a new object supplies its default values, so the labels
        // below still have something to show.
        var pay = Game.instance.vipManager.TryGetVipData(type) ?? new();
        membershipPass.MetalColours = membershipPassColours;
        membershipPass.Title = Localisation.Localise(title);
        membershipPass.Team = UICharacterPortraitBody.GetPlayersLogo();
        moneyLabel.Text = GameUtility.Cash(pay.Money);
        tokensLabel.Text = $"{UIConstants.TOKEN_ICON} {pay.Tokens}";
        totalHeader.SetLocalisedText(Texts.InDays, pay.Days);
        moneyTotalLabel.Text = GameUtility.Cash(pay.TotalMoney);
        tokensTotalLabel.Text = $"{UIConstants.TOKEN_ICON} {pay.TotalTokens}";
        // The badge needs both the flag and a multiplier above 1, since a multiplier of exactly 1
        // would promise nothing extra.
        xpBadge.SetActive(pay is { HasXP: true, XP: > 1 });
        xpMultiplierLabel.Text =
            Localisation.Format(Texts.ExperienceTimes, pay.XP.ToString(Localisation.numberFormatter));
        var vipManager = Game.instance.vipManager;
        // Only the column of the membership that the player holds now shows the days left, and
        // only while there is a token for it.
        daysLeft.SetActive(vipManager.GetVIPType() == type && vipManager.HasVIPToken());
        // Rounds up, so that a started day counts as a whole one: 2.1 days left reads as 3, and
        // half a day as 1.
        daysLeft.SetLocalisedText(Texts.MembershipDaysLeft,
            (int)Math.Ceiling((vipManager.GetVIPExpirationTime() - Services.Current.Clock.UtcNow).TotalDays));
        purchaseButton.Setup(
            new Transaction
                { title = Texts.Buy, itemName = item.CVN_ID, tokens = item.tokensPrice, money = item.moneyPrice }, buy,
            false);
        // While the player is queueing for a race, the button can still be seen but not pressed.
        purchaseButton.SetInteractable(!Game.instance.raceQueueManager.isInQueue);
        var open = item.IsAvailableForRank(Game.instance.player.playerChampionshipData.currentSeriesID);
        // The tier is checked first, then the rules decide by the token the player holds. Null
        // tells them that there is none.
        var isForSale = open
            && VipMembershipRules.IsForSale(item.itemId, vipManager.HasVIPToken() ? vipManager.GetVIPToken() : null);
        purchaseButton.SetActive(isForSale);
        notForSaleReasonRow.SetActive(!isForSale);
        // The order matters: a locked tier is named before anything else, then a lifetime
        // membership. What remains is an open tier where the rules refuse the sale, which is
        // explained by a better membership.
        var notForSaleReason = !open ? Texts.HomeOpensInTier
            : vipManager.HasLifetimeVIP() ? Texts.HaveOneForLife
            : Texts.HaveBetterOne;
        // The tier number is passed with each of the reasons. A minRank of 2 gives tier 3, as
        // ranks count from 0.
        unlockText.SetLocalisedText(notForSaleReason, item.minRank + 1);
    }
}

/// <summary>A pass on a lanyard, as people in the pit lane wear it.</summary>
public sealed class MembershipPass : CachedGraphic
{
    /// <summary>
    /// Each assignment asks for a repaint, even if the colours are the same as before.
    /// </summary>
    public ColourGradient MetalColours
    {
        get;
        set
        {
            field = value;
            Invalidate();
        }
    }
    public string Title { get; set => SetAndInvalidate(ref field, value); } = "";
    public LogoLook Team { get; set => SetAndInvalidate(ref field, value); }

    /// <summary>
    /// Paints from back to front: background and rays, lanyard, shadow, card, and then what is
    /// printed on the card. Changing the order would cover something up.
    /// </summary>
    protected override void Paint(SKCanvas canvas, SKRect box)
    {
        // This Save keeps the clip, shift and tilt apart from the rest. The last Restore undoes
        // all three, so that the edge light follows the upright box.
        canvas.Save();
        using (var clipShape = new SKRoundRect(box, Theme.PanelCornerRadius))
            canvas.ClipRoundRect(clipShape, antialias: true);
        canvas.Fill(box,
            ShapeUtility.Down(box, Theme.Mix(Theme.DarkNavy, MetalColours.To, .2f),
                Theme.Mix(Theme.DarkNavy, MetalColours.To, .42f)));
        SkyArt.DrawRays(canvas, box, new(box.MidX, box.Height * .62f), MetalColours.From.Alpha(.1f), 21);

        // From here on, x = 0 is the middle of the box and the tilt turns around its top centre,
        // like a pass hanging from above.
        canvas.Translate(box.MidX, 0);
        canvas.RotateDegrees(-5, 0, 0);
        var team = Team.Primary;
        // Both halves begin at -20, above the box, so the tilt can't bare their ends. They meet at
        // 42, which is 6 below the card's top edge, and the card drawn later hides the joint.
        using (var lanyardHalf = ShapeUtility.Polygon((-58, -20, 0), (-34, -20, 0), (9, 42, 0), (-9, 42, 0)))
            canvas.Fill(lanyardHalf, team);
        using (var lanyardHalf = ShapeUtility.Polygon((58, -20, 0), (34, -20, 0), (-9, 42, 0), (9, 42, 0)))
            canvas.Fill(lanyardHalf, Theme.Mix(team, Theme.DarkestNavy, .3f));

        var card = ShapeUtility.At(-118, 36, 236, 142);
        using (var shadow = new SKPaint
            {
                Color = Theme.DarkestNavy.Alpha(.55f), IsAntialias = true,
                MaskFilter = SKMaskFilter.CreateBlur(SKBlurStyle.Normal, 9)
            })
            canvas.DrawRoundRect(card.Left, card.Top + 8, card.Width, card.Height, 12, 12, shadow);
        canvas.Fill(card,
            SKShader.CreateLinearGradient(new(card.Left, card.Top), new(card.Right, card.Bottom),
            [
                MetalColours.From, MetalColours.To, Theme.Mix(MetalColours.From, MetalColours.To, .3f),
                Theme.Mix(MetalColours.To, Theme.DarkestNavy, .22f)
            ], [0, .42f, .56f, 1], SKShaderTileMode.Clamp), 12);
        // Limits the card's clip to the shine, whose slanted band must not spill over the rounded
        // corners. The outline and the print come after it is lifted.
        canvas.Save();
        using (var cardClip = new SKRoundRect(card, 12)) canvas.ClipRoundRect(cardClip, antialias: true);
        using (var shine = ShapeUtility.Polygon((card.Left + 120, card.Top, 0), (card.Left + 160, card.Top, 0),
            (card.Left + 96, card.Bottom, 0), (card.Left + 56, card.Bottom, 0)))
            canvas.Fill(shine, SKColors.White.Alpha(.22f));
        canvas.Restore();
        canvas.Outline(card, SKColors.White.Alpha(.4f), 1.2f, 12);
        canvas.Fill(ShapeUtility.At(-18, 46, 36, 7), Theme.DarkestNavy.Alpha(.7f), 3.5f);
        IconArt.Draw(canvas, "crown", ShapeUtility.At(card.Left + 20, card.Top + 26, 36, 36), Theme.TextOnLight);
        Lettering.Left(canvas, Title, card.Left + 20, card.Bottom - 36, 900, 56, Theme.TextOnLight, isSlanted: true);
        LogoArt.Draw(canvas, Team, ShapeUtility.At(card.Right - 64, card.Top + 20, 48, 48));
        canvas.Restore();
        UIElementBackground.DrawEdgeLight(canvas, box);
    }
}
