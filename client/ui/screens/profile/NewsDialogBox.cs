/// <summary>Shows the news, one item at a time.</summary>
public class NewsDialogBox : UIDialogBox
{
    public UINewsEntry newsEntry;
    public Button nextBtn, prevBtn, openURLButton;
    public Node buttonContainer, openURLContainer, imageContainer;
    public Label numberOfNewsItems, openURLButtonText;
    public Image image;

    private int mCurrentNewsIndex;
    private List<NewsManager.NewsItem> mNewsItems = [];

    /// <summary>
    /// Needs a list with at least one item and an index within it. Show makes sure of the first
    /// before it calls Refresh.
    /// </summary>
    private NewsManager.NewsItem CurrentItem => mNewsItems[mCurrentNewsIndex];

    protected override void Layout(UIBuilder ui) => ui.LayoutWideDialog(560, 484, dialog =>
    {
        dialog.Picture(head => head.Put("Image", out image).Fill(24, 22, 24, 46).GetNode(out imageContainer));
        image.KeepsProportions = true;
        dialog.Panel.Add(out newsEntry).Fill(24, 196, 24, 88).IgnoreLayout();
        dialog.Panel.Row(footer =>
        {
            footer.Row(pageButtonsRow =>
            {
                pageButtonsRow.IconButton(out prevBtn, "back");
                pageButtonsRow.Text(out numberOfNewsItems, "", TextStyles.NameMedium, TextColour.Soft, Align.Centre)
                    .Width(44);
                pageButtonsRow.IconButton(out nextBtn, "forward");
            }, 4).Width(148).Height(48).GetNode(out buttonContainer);
            footer.Row(linkRow => linkRow.Button(out openURLButton, "", "forward").GetLabel(out openURLButtonText)
                    .MinSize(112).GetNode(out openURLContainer))
                .With<HorizontalGroup>(static row => row.MainAxisAlignment = Align.End).Grow();
            footer.Button(out var closeButton, Texts.Close).MinSize(120);
            backButtons = [closeButton];
        }, 8).AlongBottom(48, 24, 24, 24).IgnoreLayout();
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        nextBtn.Clicked.AddPermanent(() => ShowAdjacentNewsItem(1));
        prevBtn.Clicked.AddPermanent(() => ShowAdjacentNewsItem(-1));
        openURLButton.Clicked.AddPermanent(OnOpenURL);
    }

    /// <param name="shouldShowAll">Whether to show all news; otherwise only what is new.</param>
    public bool Show(bool shouldShowAll, int first = 0)
    {
        var newsManager = Game.instance.newsManager;
        mNewsItems = shouldShowAll ? newsManager.allNewsItems : newsManager.newsItems;
        // The index isn't checked here: first must lie within the chosen list, or Refresh throws.
        // With the default of 0, any list that isn't empty will do.
        mCurrentNewsIndex = first;
        // With nothing to show, the dialog stays closed and the result tells the caller so.
        if (mNewsItems.Count == 0) return false;
        // Passes the timestamp of item 0, whichever item is shown first. Browsing all the news
        // doesn't mark anything as read.
        if (!shouldShowAll) newsManager.MarkNewsRead(mNewsItems[0].Item.Timestamp);
        buttonContainer.SetActive(mNewsItems.Count > 1);
        // Fills in the item before the dialog opens, so that the content of an earlier visit
        // doesn't appear.
        Refresh();
        Open();
        return true;
    }

    private void ShowAdjacentNewsItem(int by)
    {
        // Stops at both ends instead of starting over: with three items, a step forward from index
        // 2 stays at 2.
        mCurrentNewsIndex = Math.Clamp(mCurrentNewsIndex + by, 0, mNewsItems.Count - 1);
        Refresh();
    }

    private void Refresh()
    {
        newsEntry.SetContent(CurrentItem);
        // The index counts from 0, the display from 1. With three items, index 0 shows "1/3" and
        // turns off the back arrow, and index 2 shows "3/3" and turns off the forward arrow.
        numberOfNewsItems.Text = $"{mCurrentNewsIndex + 1}/{mNewsItems.Count}";
        prevBtn.Interactable = mCurrentNewsIndex > 0;
        nextBtn.Interactable = mCurrentNewsIndex + 1 < mNewsItems.Count;
        openURLContainer.SetActive(CurrentItem.OpenUrl != null);
        // A link can bring its own button text; if that is empty, the general text for opening a
        // page is used.
        if (CurrentItem.OpenUrl is { } link)
            openURLButtonText.SetLocalisedText(link.Button.Length > 0 ? link.Button : Texts.NewsOpenPage);
        // An item without an image hides the frame and also clears the sprite, because the same
        // image element serves all items.
        imageContainer.SetActive(CurrentItem.Image != null);
        image.Sprite = CurrentItem.Image;
    }

    private void OnOpenURL()
    {
        if (CurrentItem.OpenUrl is not { } link) return;
        // Stores the item's notification, if it has one, before the browser opens. An item without
        // a link doesn't get this far.
        if (CurrentItem.Notification is { } notification) AppNotifications.StoreNewsNotification(notification);
        Platform.OpenWebPage(link.URL);
    }

    public override void OnBackButton()
    {
        Hide();
        mNewsItems.Clear();
    }
}

/// <summary>A news item: its date, its title and its text.</summary>
public class UINewsEntry : UIElement
{
    public Label headerLabel, contentLabel, dateLabel;
    private ScrollView view;

    protected override void Layout(UIBuilder ui) => ui.ScrollableColumn(out view, texts =>
    {
        texts.Small(out dateLabel);
        texts.Title(out headerLabel).Node.Rect.Fill();
        headerLabel.Wrap = true;
        texts.Space(4);
        texts.Body(out contentLabel);
        // Shows the texts without formatting, because the name of a
        // team could contain characters that look like formatting.
        headerLabel.IsPlainText = contentLabel.IsPlainText = true;
    }, 4).Fill();

    public void SetContent(NewsManager.NewsItem item)
    {
        GameUtility.SetOptionalLocalisedLongDateText(item.Item.Timestamp, dateLabel);
        (headerLabel.Text, contentLabel.Text) = (item.Title, item.Text);
        // The same view is used for all items. Without this, a new item would open at the place to
        // which the previous one was scrolled.
        view.Offset = default;
    }
}
