namespace CareerTool;

/// <summary>The numbers of the countries that drivers, engines and circuits come from.</summary>
public static class Countries
{
    private static readonly Dictionary<string, int> Numbers = new()
    {
        ["Algeria"] = 2, ["Argentina"] = 6, ["Australia"] = 9, ["Austria"] = 10, ["Azerbaijan"] = 11, ["Bahrain"] =
        13, ["Belgium"] = 17, ["Brazil"] = 24, ["Bulgaria"] = 26, ["Canada"] = 33, ["Chile"] = 38, ["China"] = 39,
        ["Colombia"] = 40, ["Croatia"] = 45, ["CzechRepublic"] = 48, ["Denmark"] = 49, ["Estonia"] = 59, ["Finland"]
        = 63, ["France"] = 64, ["Germany"] = 69, ["Ghana"] = 70, ["Greece"] = 71, ["HongKong"] = 81, ["Hungary"] =
        82, ["Iceland"] = 83, ["India"] = 84, ["Ireland"] = 88, ["Italy"] = 90, ["Japan"] = 93, ["Kazakhstan"] = 95,
        ["Kenya"] = 96, ["Lithuania"] = 107, ["Luxembourg"] = 108, ["Mexico"] = 119, ["Monaco"] = 122, ["Morocco"] =
        126, ["Netherlands"] = 131, ["NewZealand"] = 133, ["Nigeria"] = 136, ["Norway"] = 139, ["Pakistan"] = 141,
        ["Peru"] = 147, ["Poland"] = 149, ["Portugal"] = 150, ["Qatar"] = 152, ["Romania"] = 153,
        ["RussianFederation"] = 155, ["Serbia"] = 166, ["Singapore"] = 169, ["Slovakia"] = 170, ["Slovenia"] = 171,
        ["SouthAfrica"] = 174, ["SouthKorea"] = 175, ["Spain"] = 177, ["Sweden"] = 182, ["Switzerland"] = 183,
        ["Thailand"] = 187, ["Turkey"] = 192, ["UK"] = 196, ["Ukraine"] = 197, ["UnitedArabEmirates"] = 198,
        ["UnitedStates"] = 199, ["Uruguay"] = 200, ["Venezuela"] = 205,
    };

    public static int Number(string name) => Numbers[name];
}
