namespace Career;

/// <summary>
/// The terms of a contract offer, each as the index of an option: <see cref="CarQuality"/> in
/// <see cref="GameEnums.CarQuality"/>, <see cref="Cost"/> and <see cref="Staff"/> in the lists of
/// <see cref="ContractBalanceData"/>, and <see cref="Length"/> in the title data's list <c>DriverContractRaces</c>.
/// </summary>
public readonly record struct OfferTerms(int CarQuality, int Cost, int Staff, int Length)
{
    /// <summary>The <see cref="Length"/> that stands for the standard length of a contract.</summary>
    public const int StandardLength = -1;
}

/// <summary>
/// A contract offer, and how the driver rated it, from 0 to 100. Careers and replies contain it as a list of numbers.
/// </summary>
public readonly record struct RatedOffer(int Rating, OfferTerms Terms)
{
    public List<int> ToList() => [Rating, Terms.CarQuality, Terms.Cost, Terms.Staff, Terms.Length];

    /// <summary>
    /// Reads the list. Returns null if it contains no offer; an offer may lack the contract's length.
    /// </summary>
    public static RatedOffer? FromList(IReadOnlyList<int> numbers) => numbers.Count < 4
        ? null
        : new(numbers[0], new(numbers[1], numbers[2], numbers[3],
            numbers.Count > 4 ? numbers[4] : OfferTerms.StandardLength));
}
