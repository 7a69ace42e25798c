namespace VLTShared;

/// <summary>The smileys that teams of a match can send each other.</summary>
public enum ChatEntry
{
    None, SmileyAngry, SmileyHappy, SmileySad, SmileyVeryHappy, SmileyBorderlineAngry, SmileyHappyCry, SmileySunglasses,
    SmileyCheeky, SmileyWideSmile, SmileyDunno, Count,
}
