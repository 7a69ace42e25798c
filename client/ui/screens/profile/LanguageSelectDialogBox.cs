/// <summary>Asks for a language where the machine speaks none of the game's.</summary>
public class LanguageSelectDialogBox : UIDialogBox
{
    public Button languageLeftButton, languageRightButton;
    public Label languageLabel;

    private Action? mCloseAction;

    protected override void Layout(Ui ui) => ui.Question(dialog =>
    {
        dialog.Title(Texts.Language);
        dialog.Content.Row(row =>
        {
            row.IconButton(out languageLeftButton, "back");
            row.Heading(out languageLabel).Grow();
            languageLabel.Horizontal = Align.Centre;
            row.IconButton(out languageRightButton, "forward");
        }).Tall(48);
        dialog.Buttons(buttons => continueButton = buttons.Main(Texts.Continue).Button());
        languageLeftButton.Clicked.Wire(() => Step(-1));
        languageRightButton.Clicked.Wire(() => Step(1));
    });

    public void Show(Action? inCloseAction)
    {
        mCloseAction = inCloseAction;
        Step(0);
        Open();
    }

    /// <summary>Each step speaks at once.</summary>
    private void Step(int by)
    {
        var languages = Localisation.supportedLanguages;
        var index = Math.Clamp(Math.Max(0, languages.ToList().IndexOf(Localisation.currentLanguage)) + by, 0, languages.Count - 1);
        if (languages[index] != Localisation.currentLanguage) Localisation.SetCurrentLanguage(languages[index], true);
        languageLabel.Text = Localisation.GetLanguageLocalisation(languages[index]);
        (languageLeftButton.Interactable, languageRightButton.Interactable) = (index > 0, index < languages.Count - 1);
    }

    public override void OnBackButton() => OnContinueButton();

    public override void OnContinueButton()
    {
        var action = mCloseAction;
        mCloseAction = null;
        Hide();
        action?.Invoke();
    }
}
