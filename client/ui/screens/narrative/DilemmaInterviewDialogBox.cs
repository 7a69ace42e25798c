/// <summary>A press interview after the team has joined a new championship.</summary>
public sealed class DilemmaInterviewDialogBox : DilemmaDialogBox;
