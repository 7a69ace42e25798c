/*
 * Resolves a textual path to a live node by reflection and attaches mask targets, which the
 * tutorial's masks look up by ID. Both public Mark methods go through the private generic one,
 * which finds the node, reuses or adds a target and has the page's owner save its masks; the
 * button to press is filled in afterwards. LockCarControlButtons must run before a button is first
 * marked, because its blocker is linked only when the target is created. FindErrorInPath follows
 * the same path syntax over declared types, so it needs no open page.
 */
using System.Collections;
using System.Reflection;

/// <summary>
/// Finds the control that a tutorial step points at, by page and field, such as <c>HomeScreen.CareerRaceButton</c>
/// or <c>SessionHUD.sessionDriverWidgets[0].styleButton</c>. This way, pages don't have to know the tutorial.
/// </summary>
public static class TutorialControlFinder
{
    private const BindingFlags Public = BindingFlags.Instance | BindingFlags.Public;

    /// <summary>
    /// Keyed by the bare class name. ToDictionary throws on a duplicate, so two pages of the same
    /// name in different namespaces would make the first use of this class fail.
    /// </summary>
    private static readonly Dictionary<string, Type> PageTypesByName = typeof(TutorialControlFinder).Assembly.GetTypes()
        .Where(type => !type.IsAbstract && (type.IsSubclassOf(typeof(UIScreen))
            || type.IsSubclassOf(typeof(UIDialogBox)) || type == typeof(UINavigationBars)))
        .ToDictionary(type => type.Name);

    /// <summary>Marks the controls that a step points at, which are named in the step's row.</summary>
    public static void Mark(TutorialStepData row)
    {
        if (row.Highlight.Length > 0) Mark<TutorialMaskTarget>(row.Id, row.Highlight);
        // Mark returns null while the control's page isn't open, and then there is nothing to set
        // up. Without Presses the target still exists, but gets no button or toggle from here.
        if (row.Control.Length > 0 && Mark<TutorialButtonMaskTarget>(row.Id, row.Control) is { } maskTarget
            && row.Presses)
            SetButtonToPress(maskTarget);
    }

    /// <summary>
    /// Marks what a driver's question in a race is about, and the control that the player should press.
    /// </summary>
    public static void Mark(TutorialDilemma.SessionDilemma kind, string controlPath, string subject)
    {
        Mark<DilemmaMaskTarget>((int)kind, subject);
        if (Mark<DilemmaButtonMaskTarget>((int)kind, controlPath) is { } maskTarget) SetButtonToPress(maskTarget);
    }

    private static void SetButtonToPress(TutorialButtonMaskTarget maskTarget)
    {
        // A button on the node itself wins over one below it, and a toggle is sought only if there
        // is neither, so at most one of the two fields is set.
        maskTarget.buttonToPress = maskTarget.Node.Get<Button>() ?? maskTarget.Node.GetFirstBelow<Button>();
        maskTarget.toggleToPress = maskTarget.buttonToPress == null ? maskTarget.Node.GetFirstBelow<Toggle>() : null;
        maskTarget.GetHitArea();
    }

    /// <summary>Locks the buttons for orders in the scripted race, except while a step points at them.</summary>
    public static void LockCarControlButtons(SessionHUD hud)
    {
        foreach (var car in hud.sessionDriverWidgets)
        foreach (var button in new[] { car.styleButton, car.engineButton, car.driverActions.pitStrategyButton })
            if (button.Get<TutorialSessionButtonBlocker>() == null)
                button.Node.Add(new TutorialSessionButtonBlocker
                    { sessionTutorialIDToBeEnabled = TutorialManager.RACE_1 });
    }

    private static T? Mark<T>(int id, string path) where T : TutorialMaskTarget, new()
    {
        if (FindControl(path) is not { } node) return null;
        // Makes repeated marking harmless: the same ID and kind on a node give back the earlier
        // target. OfType also lets subclasses through, so the exact type is compared; otherwise a
        // button target could pass for the plain highlight of the same step.
        if (node.Components.OfType<T>()
                .FirstOrDefault(maskTarget => maskTarget.tutorialId == id && maskTarget.GetType() == typeof(T)) is
            { } existingMaskTarget)
            return existingMaskTarget;
        var maskTarget = node.Add(new T { tutorialId = id, targetTransform = node });
        if (maskTarget is TutorialButtonMaskTarget button)
            node.Get<TutorialSessionButtonBlocker>()?.UnlockWhileHighlighted(button);
        var ui = UIManager.instance;
        // The first part of the path decides who owns the new target: the navigation bars, the
        // current screen or, for dialogs, the dialog manager's tutorial holder.
        if (path.StartsWith(nameof(UINavigationBars), StringComparison.Ordinal))
            ui.navigationBars.SaveTutorialMasks();
        else if (PageTypesByName[path.Split('.')[0]].IsSubclassOf(typeof(UIScreen)))
            ui.currentScreen?.SaveTutorialMasks();
        else
            ui.dialogBoxManager.tutorialHolder.SaveTutorialMasks();
        return maskTarget;
    }

    public static Node? FindControl(string path)
    {
        var pageName = path.Split('.')[0];
        var memberPath = path.Split('.')[1..];
        var ui = UIManager.instance;
        // Apart from the navigation bars, a page is found only if it is the current screen or an
        // open dialog. Otherwise this is null, and so is the result.
        object? currentObject = pageName == nameof(UINavigationBars) ? ui.navigationBars
            : ui.currentScreen?.GetType().Name == pageName ? ui.currentScreen
            : ui.dialogBoxManager.openDialogs.FirstOrDefault(dialog => dialog.GetType().Name == pageName);
        foreach (var part in memberPath)
        {
            if (currentObject == null) return null;
            var (name, index) = SplitNameAndIndex(part);
            // A field is tried first; if it is missing or holds null, a property of that name is
            // read. The lookup uses the object's runtime type.
            currentObject = currentObject.GetType().GetField(name, Public)?.GetValue(currentObject)
                ?? currentObject.GetType().GetProperty(name, Public)?.GetValue(currentObject);
            // An index past the end of the list, or on something that is no list, ends the search
            // with null instead of an exception.
            if (index is { } i) currentObject = currentObject is IList list && i < list.Count ? list[i] : null;
        }
        return currentObject as Node ?? (currentObject as Component)?.Node;
    }

    /// <summary>
    /// "sessionDriverWidgets[0]" splits into the name, "0" and an empty rest, which gives index 0.
    /// A part without brackets stays whole and has a null index.
    /// </summary>
    private static (string Name, int? Index) SplitNameAndIndex(string part) =>
        part.Split('[', ']') is [var name, var index, ..] ? (name, int.Parse(index)) : (part, null);

    /// <summary>Checks the path to a control. Returns an error message; null if the page has such a control.</summary>
    public static string? FindErrorInPath(string path)
    {
        var parts = path.Split('.');
        if (!PageTypesByName.TryGetValue(parts[0], out var type)) return $"there is no page {parts[0]}";
        foreach (var part in parts[1..])
        {
            var (name, index) = SplitNameAndIndex(part);
            // Only declared types are known here, so a member that exists just on a subclass of
            // the declared type is reported as missing.
            var next = type.GetField(name, Public)?.FieldType ?? type.GetProperty(name, Public)?.PropertyType;
            // With an index, the check goes on with the array's element type or the first generic
            // argument, such as T of a List<T>.
            if (next != null && index != null)
                next = next.IsArray ? next.GetElementType() : next.GetGenericArguments().FirstOrDefault();
            if (next == null) return $"{type.Name} has no {part}";
            type = next;
        }
        return type == typeof(Node) || type.IsSubclassOf(typeof(Component))
            ? null
            : $"{path} is nothing that can be seen";
    }
}
