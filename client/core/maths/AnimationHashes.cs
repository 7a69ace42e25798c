/// <summary>The names of the animation states and triggers that widgets share.</summary>
public static class AnimationHashes
{
    /// <summary>
    /// Being constants, the values are copied into an assembly when it is compiled, so a changed
    /// name needs a rebuild of whatever uses it.
    /// </summary>
    public const string None = "None", Idle = "Idle", Show = "Show", Hide = "Hide", Play = "Play", Pause = "Pause";
    public const string Open = "Open",
        Close = "Close",
        Exit = "Exit",
        Reset = "Reset",
        Active = "Active",
        Disabled = "Disabled";
    /// <summary>
    /// Name and value differ here: NewContract stands for "onContractChanged". Search for the value
    /// as well when renaming.
    /// </summary>
    public const string NewPart = "newPart",
        NewContract = "onContractChanged",
        NewPerson = "onNewPerson",
        ON_NEW_SPONSOR = "onNewSponsor";
    /// <summary>
    /// Up is "modifiedUp", so it can't be swapped with ValueUp, which has a space.
    /// </summary>
    public const string Up = "modifiedUp", Down = "modifiedDown", Increase = "Increase", Decrease = "Decrease";
    public const string ValueUp = "Value Up",
        ValueDown = "Value Down",
        LevelUp = "LevelUp",
        Bulge = "bulge",
        Hold = "Hold";
    public const string GridLights = "GridLights", Highlight = "Highlight", RunOutroAnim = "RunOutroAnim";
    public const string OnEnable = "OnEnable",
        OnDisable = "OnDisable",
        OnSelected = "OnSelected",
        OnDeselect = "OnDeselect";
}
