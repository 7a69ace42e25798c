/// <summary>
/// Asks the player for a language if the game isn't translated into the one that his machine uses. Each choice takes
/// effect at once.
/// </summary>
public class LanguageSelectDialogBox : UIDialogBox
{
    /// <summary>
    /// Layout fills these fields, so SetLanguage and the handlers need a finished layout.
    /// </summary>
    public Button languageLeftButton, languageRightButton, closeButton;
    public Node[] languageCounters;
    public Label languageLabel;

    private DeviceLanguage mLanguage = DeviceLanguage.English;
    private Action? mCloseAction;

    protected override void Layout(UIBuilder ui) => ui.LayoutQuestionDialog(dialog =>
    {
        dialog.Title(Texts.Language);
        dialog.Content.Row(row =>
        {
            row.Stepper(out var selection).Grow();
            languageLeftButton = selection.decrementButton;
            languageLabel = selection.displayText[0];
            languageRightButton = selection.incrementButton;
            // Keeps one pip for each language. With 5 pips and 3 languages, containers 0 to 2 are
            // shown and 3 and 4 hidden. The stepper needs at least as many pips as there are
            // languages, or the slice throws.
            languageCounters = selection.pips[..Localisation.supportedLanguages.Count];
            for (var i = 0; i < selection.pipContainers.Length; i++)
                selection.pipContainers[i].SetActive(i < languageCounters.Length);
            selection.Enabled = false;
        }).Height(48);
        dialog.Buttons(buttons => backButtons = [closeButton = buttons.MainButton(Texts.Continue).GetFirstButton()]);
        languageLeftButton.Clicked.AddPermanent(OnLanguageLeftButton);
        languageRightButton.Clicked.AddPermanent(OnLanguageRightButton);
    });

    public void Show(Action? inCloseAction)
    {
        mLanguage = Localisation.currentLanguage;
        mCloseAction = inCloseAction;
        SetLanguage();
        Open();
    }

    public void SetLanguage()
    {
        var languages = Localisation.supportedLanguages;
        // IndexOf gives -1 for a language that isn't supported, and Max turns that into 0, the
        // first language of the list. As this then differs from the current language, the game is
        // switched to it even before the dialog opens.
        var index = Math.Max(0, languages.ToList().IndexOf(mLanguage));
        mLanguage = languages[index];
        if (mLanguage != Localisation.currentLanguage) Localisation.SetCurrentLanguage(mLanguage, true);
        languageLabel.Text = Localisation.GetLanguageLocalisation(mLanguage);
        (languageLeftButton.Interactable, languageRightButton.Interactable) = (index > 0, index < languages.Count - 1);
        SetLanguageCounters(index);
    }

    public void SetLanguageCounters(int index) => GameUtility.SetActive(languageCounters, true, index);

    private void OnLanguageLeftButton() => Step(-1);
    private void OnLanguageRightButton() => Step(1);

    private void Step(int by)
    {
        // Has no range check of its own. It relies on SetLanguage, which turns off the left arrow
        // at index 0 and the right arrow at the last index; a step beyond either end would throw.
        mLanguage = Localisation.supportedLanguages[Localisation.supportedLanguages.ToList().IndexOf(mLanguage) + by];
        SetLanguage();
    }

    /// <summary>
    /// Going back counts as confirming, because the language shown is already in use and there is
    /// nothing to undo.
    /// </summary>
    public override void OnBackButton() => OnCloseButton();

    private void OnCloseButton()
    {
        // The field is cleared before the action runs, so the action runs once, and may call Show
        // with a new action that isn't lost afterwards.
        var action = mCloseAction;
        mCloseAction = null;
        Preferences.SetText(PreferenceKeys.HasSelectedLanguage, "true");
        Preferences.Save();
        Hide();
        action?.Invoke();
    }
}
