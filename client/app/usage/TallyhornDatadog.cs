using System.Globalization;
using System.Text;

/// <summary>
/// Reports metrics about the event library itself. They go to the
/// same collector as the usage events, and need the same consent.
/// </summary>
public sealed class TallyhornDatadogReporter(HttpClient http)
{
    private readonly TallyhornDatadog _datadog = new(http);

    /// <param name="sentEventShare">The share of the calls that is really sent, chosen at random: from 0 to 1.</param>
    public void SendCounterMetric(string name, float sentEventShare, params (string Name, string Value)[] tags) =>
        _datadog.SendEvent(name, TallyhornDatadog.MetricType.Counter, tags, 1, sentEventShare);

    public void ReportException(string method, string exception) =>
        SendCounterMetric("exception", 1, (method, exception));

    /// <summary>
    /// Reports that this machine has no advertising ID. Usage events contain only a random ID of the installation.
    /// </summary>
    public void ReportDeviceId() => SendCounterMetric("deviceid", .25f, ("result", "limited"));
}

/// <summary>Sends one metric to the collector, without waiting for a reply.</summary>
public sealed class TallyhornDatadog(HttpClient http)
{
    public enum MetricType { Counter, Histogram }

    public const string Host = "metrics.events.localhost";

    private const string AppId = "hbtallyhorn";
    private const int MaxTagLength = 99;

    private static readonly string CommonMetricFields = CreateCommonMetricFields();

    private static string CreateCommonMetricFields()
    {
        string[] version = [.. TallyhornDefaults.ClientModuleVersion.Split('-')[0].Split('.'), "", "", ""];
        return
            $"{{\"appId\":\"{AppId}\",\"appVersion\":{EventJson.Quote(string.Join('.', version[..3]))},\"environment\":\"production\","
            + $"\"platform\":{EventJson.Quote(TallyhornDefaults.Platform)},\"extraTags\":"
            + $"{WriteTags([("bundleId", TallyhornDefaults.BundleId), ("major", version[0]), ("minor", version[1]), ("patch", version[2])])}}}";
    }

    private static string WriteTags(IEnumerable<(string Name, string Value)> tags) =>
        $"[{string.Join(',', tags.Select(tag => $"{{\"tagVal\":{EventJson.Quote(Truncate(tag.Value))},\"tagName\":{EventJson.Quote(Truncate(tag.Name))}}}"))}]";

    private static string Truncate(string text) => text.Length <= MaxTagLength ? text : text[..MaxTagLength];

    private static bool ShouldSkipEvent(float sentEventShare) =>
        !Tallyhorn.ShouldQueue((int)MathF.Round(sentEventShare * 100));

    public static string CreateRequestBody(string name, MetricType type,
        IReadOnlyCollection<(string Name, string Value)> tags, int value, float sentEventShare) =>
        $"{{\"global\":{CommonMetricFields},\"events\":[{{\"name\":{EventJson.Quote($"{AppId}.{name}")},\"type\":\"{(type == MetricType.Counter ? "counter" : "sample")}\","
        + string.Create(CultureInfo.InvariantCulture,
            $"\"instances\":[{{\"value\":{value},\"sample_rate\":{sentEventShare:R}{(tags.Count == 0 ? "" : $",\"tags\":{WriteTags(tags)}")}}}]}}]}}");

    public void SendEvent(string name, MetricType type, IReadOnlyCollection<(string Name, string Value)> tags,
        int value, float sentEventShare)
    {
        if (ShouldSkipEvent(sentEventShare)) return;
        _ = http.PostAsync($"https://{Host}/",
            new StringContent(CreateRequestBody(name, type, tags, value, sentEventShare), Encoding.UTF8));
    }
}
