/// <summary>Opens each dialog as the game would, with something to say.</summary>
public static class SampleDialogs
{
    public static void Show(Type type)
    {
        var dialog = UIManager.instance.dialogBoxManager.TryLoadDialogBox(type)!;
        // Only these two have a Show of their own that is called here. Any other dialog is
        // activated and handed to the manager without data, so one that needs some has to get a
        // case.
        switch (dialog)
        {
            case GenericConfirmationDialogBox question:
                question.Show(null, "Keep racing", () => { }, "Retire", "You lose the 45,000 entry fee and score no points at Porto Vale.", "Retire both cars?");
                break;
            case TalkingToPlayfabDialogBox waiting: waiting.Show(); break;
            default:
                dialog.Node.SetActive(true);
                UIManager.instance.dialogBoxManager.Show(dialog);
                break;
        }
    }
}
