/// <summary>
/// Shows a translated text in a label. The text is updated when the label is activated and
/// when the language changes, unless code has written another text into the label since.
/// </summary>
public class UILocaliseLabel : Component
{
    private Label? mRichText;
    private string mID = "", mShownText = "";
    private object? mFormatArgument;

    public string id => mID;
    public string text => TextLabel.Text;

    private Label TextLabel => mRichText ??= Node.GetOrAdd<Label>();

    /// <summary>Shows the text of a key. If there is no such key, the key itself is shown.</summary>
    /// <param name="placeholderSource">
    /// The values for the placeholders, or the person or word with whose gender the text agrees.
    /// </param>
    public void SetTextFromID(string key, object? placeholderSource = null)
    {
        mID = key;
        mFormatArgument = placeholderSource;
        TextLabel.Text = mShownText = Localisation.GetTextOrKey(key, placeholderSource);
    }

    public void RefreshText()
    {
        if (mID.Length > 0 && TextLabel.Text == mShownText) SetTextFromID(mID, mFormatArgument);
    }

    protected override void OnActivate()
    {
        Services.Current.Localisation.ActiveLabels.Add(this);
        RefreshText();
    }

    protected override void OnDeactivate()
    {
        Services.Current.Localisation.ActiveLabels.Remove(this);
    }
}

/// <summary>
/// Splits one text over several labels: at each "|" in the text, otherwise with about the same number of words in each.
/// </summary>
public class UILocaliseLabelSplitText : Component
{
    public sealed class SplitTextBox
    {
        public IReadOnlyList<Label> textFieldsToPopulate = [];
    }

    public IReadOnlyList<SplitTextBox> splitTexts = [];

    public string id { get; private set; } = "";

    public void SetTextFromID(string key)
    {
        id = key;
        if (!Localisation.HasID(key) || splitTexts.Count == 0) return;
        var text = Localisation.Localise(key);
        var parts = text.Contains('|') ? text.Split('|') : GameUtility.EvenlySplitString(text, splitTexts.Count);
        for (var i = 0; i < splitTexts.Count; i++)
            GameUtility.SetAllTextFields(splitTexts[i].textFieldsToPopulate, i < parts.Length ? parts[i]?.Trim() : "");
    }

    protected override void OnActivate()
    {
        if (id.Length > 0) SetTextFromID(id);
    }
}
