/// <summary>Finds pictures by name. Most of them are drawn by code instead of loaded.</summary>
public sealed class AtlasManager
{
    public enum Atlas
    {
        Tutorial, Tutorial2, RichTextIcons, Store, Store2, SessionHud1, Logos, Frontend, Frontend2, Frontend3, Flags,
        Engines, Cosmetics, CharactersDriversBody, CardsStrategyPhotos, Cards, ButtonsShapes, CarParts, EngineerBonuses,
        SeriesImages, Trophies, RankBadges, GarageSelectCars, Count,
    }

    /// <summary>
    /// The position of a name is the compound number that Tyre passes to TyreArt.Draw, so the order
    /// must not change.
    /// </summary>
    private static readonly string[] TyreNames =
        ["Ultras", "SSoft", "Soft", "Medium", "Hard", "Inters", "Wets", "HyperSoft", "SuperHard", "FormulaE"];

    /// <summary>The names of the countries, in the order of their numbers.</summary>
    public string[] CountryNames { get; set; } = [.. CountryFlagArt.CountryNames];

    /// <summary>
    /// Registers a finder for each atlas that is drawn by code. Each turns a name into a sprite, or
    /// returns null if it knows none. GetSprite depends on this, so it has to run first.
    /// </summary>
    public void OnStart()
    {
        Content.InlineTextSpriteFinder = InlineIcons.Get;
        Content.AddSprites(nameof(Atlas.RichTextIcons), InlineIcons.Get);
        Content.AddSprites(nameof(Atlas.Flags), name =>
            name.Replace("Flags-", "") is var country && CountryFlagArt.HasFlag(country)
                ? new DrawnSprite(30, 21, (canvas, rect, _) => CountryFlagArt.Draw(canvas, country, rect))
                    { Name = name }
                : null);
        // Tyres are tried before icons. Here only names with "Standing" get the small drawing; in
        // ButtonsShapes all tyres do.
        Content.AddSprites(nameof(Atlas.SessionHud1), name => Tyre(name, name.Contains("Standing")) ?? FindIcon(name));
        Content.AddSprites(nameof(Atlas.ButtonsShapes), name => Tyre(name, true) ?? FindIcon(name));
        Content.AddSprites(nameof(Atlas.Cosmetics), ProfilePictureArt.Get);
        foreach (var atlas in new[]
            {
                Atlas.Frontend, Atlas.Frontend2, Atlas.Frontend3, Atlas.Store, Atlas.Store2,
                Atlas.Engines, Atlas.CarParts, Atlas.EngineerBonuses, Atlas.Trophies
            })
            Content.AddSprites(atlas.ToString(), FindIcon);
        Content.AddSprites(nameof(Atlas.Logos), ChampionshipEmblemArt.FindEmblem);
    }

    private static Sprite? Tyre(string name, bool small)
    {
        // A name needs "Tyre" and a compound, which also matches without its final s, as in
        // "Inter" for "Inters". The last match in the list wins.
        if (!name.Contains("Tyre")
            || (Array.FindLastIndex(TyreNames, t => name.Contains(t) || name.Contains(t.TrimEnd('s'))) is var compound
                && compound < 0))
            return null;
        // "TyreSSoft" also contains "Soft", so the search for the last match ends at 2 and has to
        // be corrected to 1.
        if (compound == 2 && name.Contains("SSoft")) compound = 1;
        if (compound is 2 or 1 && name.Contains("HyperSoft")) compound = 7;
        return new DrawnSprite(40, 40, (canvas, rect, _) => TyreArt.Draw(canvas, compound, rect, 1, small))
            { Name = name };
    }

    /// <summary>Finds the icon whose name is part of the given one: "Icons-CashIcon" is the icon "cash".</summary>
    private static Sprite? FindIcon(string name)
    {
        // Without a dash LastIndexOf gives -1, so the slice starts at 0 and the whole name is
        // tried.
        if (InlineIcons.Get(name[(name.LastIndexOf('-') + 1)..]) is { } inlineIcon) return inlineIcon;
        var lowerCaseName = name.ToLowerInvariant();
        // The longest icon name wins, because it is the most specific match. MaxBy gives null if
        // none matches.
        var best = IconArt.IconNames.Where(lowerCaseName.Contains).MaxBy(icon => icon.Length);
        return best == null
            ? null
            : new DrawnSprite(24, 24, (canvas, rect, tint) => IconArt.Draw(canvas, best, rect, tint)) { Name = name };
    }

    /// <returns>Null if there is no such picture; the caller then shows none.</returns>
    public Sprite? GetSprite(Atlas atlas, string name)
    {
        // Count is only the number of atlases, so it is rejected like any other value out of
        // range.
        if (atlas is < 0 or >= Atlas.Count) return null;
        if (Content.HasSprite(atlas.ToString(), name)) return Content.Sprite(atlas.ToString(), name);
        Debug.LogWarning($"AtlasManager couldn't find sprite \"{name}\" in atlas \"{atlas}\"");
        return null;
    }

    /// <summary>
    /// Only flags can be found by number, in the order of CountryNames. The cast to uint rejects
    /// negative numbers together with those that are too large.
    /// </summary>
    public Sprite? GetSpriteByIndex(Atlas atlas, int index) =>
        atlas == Atlas.Flags && (uint)index < (uint)CountryNames.Length ? GetSprite(atlas, CountryNames[index]) : null;

    public static string GetResolutionString() => "@1080";
}
