/// <summary>
/// Names the boards that the page can show; League comes first and so is the default value.
/// </summary>
public enum LeaderboardType { League, Global, Friends, Event, GlobalPos, Masters, MastersFriends, HallOfFame }
