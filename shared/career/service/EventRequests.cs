namespace Career;

/// <summary>The player lets his play be recorded, under a random name of this installation. The answer is the key for its packages.</summary>
public sealed record StartEventsRequest(string Source) : BackendRequest<EventsKeyReply>;

public sealed class EventsKeyReply
{
    /// <summary>A secret: never logged.</summary>
    public string Key = "";
}

/// <summary>Some events as one JSON text, with its checksum under the installation's key.</summary>
public sealed record EventPackageRequest(string Source, string Checksum, string Body) : BackendRequest<EventPackageReply>;

/// <summary>What is known of the sender, as JSON.</summary>
public sealed class EventPackageReply { public string Answer = ""; }

/// <summary>How well the sending of events works, as JSON.</summary>
public sealed record EventCounterRequest(string Source, string Body) : BackendRequest<DoneReply>;

/// <summary>Deletes everything that came from the installation.</summary>
public sealed record ForgetEventsRequest(string Source) : BackendRequest<DoneReply>;
