/// <summary>
/// Keeps a label's words in the chosen language. They are looked up again when the label comes into view and when the
/// language changes, unless the game has written something else since.
/// </summary>
public class UILocaliseLabel : Component
{
    private Label? mRichText;
    private string mID = "", mSaid = "";
    private object? mAbout;

    public string id => mID;
    public string text => RichText.Text;

    private Label RichText => mRichText ??= Node.GetOrAdd<Label>();

    /// <summary>Shows the text of a key. Words that are no key are shown as they are.</summary>
    /// <param name="about">The values for the text, or what it agrees with: see <see cref="Localisation.Localise(string, object)"/>.</param>
    public void SetTextFromID(string key, object? about = null)
    {
        (mID, mAbout) = (key, about);
        RichText.Text = mSaid = Localisation.TextOf(key, about);
    }

    public void RefreshText()
    {
        if (mID.Length > 0 && RichText.Text == mSaid) SetTextFromID(mID, mAbout);
    }

    protected override void OnActivate()
    {
        Services.Current.Localisation.LabelsInView.Add(this);
        RefreshText();
    }

    protected override void OnDeactivate()
    {
        Services.Current.Localisation.LabelsInView.Remove(this);
    }
}

/// <summary>Spreads one text over several fields; "|" in the text says where it breaks, else words are shared out.</summary>
public class UILocaliseLabelSplitText : Component
{
    public sealed class SplitTextBox { public IReadOnlyList<Label> textFieldsToPopulate = []; }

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
