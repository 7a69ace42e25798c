namespace Career;

/// <summary>Server functions for the custom engine that a player in the top series develops.</summary>
public interface ICustomBuiltEngineFunctions
{
    CustomEngineResponse CustomEngine_Reset();
    CustomEngineResponse CustomEngine_ResetWithData(CustomEngineResetRequest request);
    CustomEngineResponse CustomEngine_ResearchUpgrade(CustomEngineUpgradeRequest request);
    CustomEngineResponse CustomEngine_Rush();
    CustomEngineResponse CustomEngine_TryFinishBuild();
    CustomEngineResponse CustomEngine_SetTrait(CustomEngineTraitRequest request);
    CustomEngineResponse CustomEngine_SetMode(CustomEngineModeRequest request);
    CustomEngineResponse CustomEngine_SetName(CustomEngineNameRequest request);
    CustomEngineResponse CustomEngine_SetColour(CustomEngineColourRequest request);
    PlayfabPurchaseCustomEngineColourResult CustomEngine_PurchaseColour(CustomEnginePurchaseColourRequest request);
    CustomEngineResponse CustomEngine_MarkAsSeen();
}

public class CustomEngineResetRequest : RequestBase
{
    public int TournamentID, RosterID;
}

public class CustomEngineUpgradeRequest : RequestBase
{
    public int column, index;

    /// <summary>
    /// The ID of the upgrade that the player was shown, because the next week's engine
    /// has another one in the same place; null to research whatever is there.
    /// </summary>
    public int? upgrade;
}

public class CustomEngineTraitRequest : RequestBase
{
    public int index;
    public int? traitID;
}

public class CustomEngineModeRequest : RequestBase
{
    public int CarId, index, mode;
}

public class CustomEngineNameRequest : RequestBase
{
    public string Name = "";
}

public class CustomEngineColourRequest : RequestBase
{
    public int Colour1, Colour2;
}

public class CustomEnginePurchaseColourRequest : RequestBase
{
    public int CosmeticID;
}

public class CustomEngineResponse
{
    public CustomEngine? Engine;
    /// <summary>The player's new balances of money, tokens and instant research.</summary>
    public int? MN, PT, IR;
    /// <summary>The player's materials.</summary>
    public DevelopmentCurency? DC;
}

public class PlayfabPurchaseCustomEngineColourResult
{
    /// <summary>The player's new balance of tournament tokens, the ID of the offer, and that of the colour.</summary>
    public int TT, ID, CID;
}
