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

    private NewsManager.NewsItem Current => mNewsItems[mCurrentNewsIndex];

    protected override void Layout(Ui ui) => ui.WideDialog(560, 484, dialog =>
    {
        dialog.Picture(head => head.Put("Image", out image).Fill(24, 22, 24, 46).As(out imageContainer));
        image.KeepAspect = true;
        dialog.Panel.Add(out newsEntry).Fill(24, 196, 24, 88).IgnoreLayout();
        dialog.Panel.Row(footer =>
        {
            footer.Row(pages =>
            {
                pages.IconButton(out prevBtn, "back");
                pages.Text(out numberOfNewsItems, "", TextStyles.NameM, TextColour.Soft, Align.Centre).Wide(44);
                pages.IconButton(out nextBtn, "forward");
            }, 4).Wide(148).Tall(48).As(out buttonContainer);
            footer.Row(link => link.Button(out openURLButton, "", "forward").Label(out openURLButtonText).AtLeast(112).As(out openURLContainer))
                .With<HorizontalGroup>(static row => row.Along = Align.End).Grow();
            footer.Button(out var close, Texts.Close).AtLeast(120);
            backButtons = [close];
        }, 8).AlongBottom(48, 24, 24, 24).IgnoreLayout();
    });

    protected override void OnCreate()
    {
        base.OnCreate();
        nextBtn.Clicked.AddPermanent(() => Turn(1));
        prevBtn.Clicked.AddPermanent(() => Turn(-1));
        openURLButton.Clicked.AddPermanent(OnOpenURL);
    }

    /// <param name="fromHome">Whether to show all news; otherwise only what is new.</param>
    public bool Show(bool fromHome, int first = 0)
    {
        var news = Game.instance.newsManager;
        mNewsItems = fromHome ? news.allNewsItems : news.newsItems;
        mCurrentNewsIndex = first;
        if (mNewsItems.Count == 0) return false;
        if (!fromHome) news.SetRead(mNewsItems[0].Item.Timestamp);
        buttonContainer.SetActive(mNewsItems.Count > 1);
        Refresh();
        Open();
        return true;
    }

    private void Turn(int by)
    {
        mCurrentNewsIndex = Math.Clamp(mCurrentNewsIndex + by, 0, mNewsItems.Count - 1);
        Refresh();
    }

    private void Refresh()
    {
        newsEntry.SetContent(Current);
        numberOfNewsItems.Text = $"{mCurrentNewsIndex + 1}/{mNewsItems.Count}";
        prevBtn.Interactable = mCurrentNewsIndex > 0;
        nextBtn.Interactable = mCurrentNewsIndex + 1 < mNewsItems.Count;
        openURLContainer.SetActive(Current.OpenUrl != null);
        if (Current.OpenUrl is { } link) openURLButtonText.SetLocalisedText(link.Button.Length > 0 ? link.Button : Texts.NewsOpenPage);
        imageContainer.SetActive(Current.Image != null);
        image.Sprite = Current.Image;
    }

    private void OnOpenURL()
    {
        if (Current.OpenUrl is not { } link) return;
        if (Current.Notification is { } later) AppNotifications.StoreNewsNotification(later);
        Platform.OpenPage(link.URL);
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

    protected override void Layout(Ui ui) => ui.Scroll(out view, words =>
    {
        words.Small(out dateLabel);
        words.Title(out headerLabel).Node.Rect.Fill();
        headerLabel.Wrap = true;
        words.Space(4);
        words.Body(out contentLabel);
        // News can contain the names of teams, in which nothing should be read as formatting.
        headerLabel.Plain = contentLabel.Plain = true;
    }, 4).Fill();

    public void SetContent(NewsManager.NewsItem item)
    {
        GameUtility.SetOptionalLocalisedLongDateText(item.Item.Timestamp, dateLabel);
        (headerLabel.Text, contentLabel.Text) = (item.Title, item.Text);
        view.Offset = default;
    }
}
