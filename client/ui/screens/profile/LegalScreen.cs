/// <summary>The first page of the game. It says who made the game, and that everything in it is fictional.</summary>
public class LegalScreen : UIScreen
{
    public Label legalText;

    protected override void Layout(UIBuilder ui) => ui.LayoutLoadingPage(page =>
    {
        navBarSettings = new() { showTopBar = false, showBackButton = false, showContinueButton = false };
        page.Ui.Put<GameTitleGraphic>("Title", out _).Fill();
        page.Ui.Body(out legalText).Centre(640, 120, 0, 60);
        legalText.Horizontal = Align.Centre;
    });

    public override void OnEnter()
    {
        base.OnEnter();
        legalText.Text = Localisation.Format(Texts.LegalNotice, $"{Services.Current.Clock.GetLocalNow().Year}");
        UIManager.instance.Run(UIManager.instance.ScreenFadeOut(1.5f));
    }
}
