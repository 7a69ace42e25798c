/// <summary>The press asks a team that has come to a new championship.</summary>
public sealed class DilemmaInterviewDialogBox : DilemmaDialogBox;
