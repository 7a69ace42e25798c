namespace Career;

/// <summary>
/// Starts to record analytics events after the player has agreed, under a random ID of
/// this installation. The reply contains the key with which event packages are signed.
/// </summary>
public sealed record StartEventsRequest(string Source) : BackendRequest<UsageEventSigningKeyReply>;

public sealed class UsageEventSigningKeyReply
{
    /// <summary>The key for the checksums of event packages. A secret: never log it.</summary>
    public string Key = "";
}

/// <summary>Sends several analytics events as JSON, with a checksum made with the installation's key.</summary>
public sealed record EventPackageRequest(string Source, string Checksum, string Body)
    : BackendRequest<UsageEventPackageReply>;

/// <summary>
/// The reply to an <see cref="EventPackageRequest"/>. Its JSON text
/// contains the date since which the sender's events have been recorded.
/// </summary>
public sealed class UsageEventPackageReply
{
    public string Answer = "";
}

/// <summary>Sends statistics about the transmission of analytics events, as JSON.</summary>
public sealed record EventCounterRequest(string Source, string Body) : BackendRequest<EmptyReply>;

/// <summary>Deletes all analytics events that an installation has sent.</summary>
public sealed record ForgetEventsRequest(string Source) : BackendRequest<EmptyReply>;
