// Where the game adds nothing of its own, cars, circuits and orders are described in the simulation's words.
global using AIBehaviourStateManager = VLTShared.AIBehaviourStateManager;
global using AttackModeController = VLTShared.AttackModeController;
global using CatmullRomSpline = VLTShared.CatmullRomSpline;
global using ERSController = VLTShared.ERSController;
global using FanBoostController = VLTShared.FanBoostController;
global using PathData = VLTShared.PathData;
global using PathSpline = VLTShared.PathSpline;
global using PathTransform = VLTShared.PathTransform;
global using PathUtility = VLTShared.PathUtility;
global using SessionDetails = VLTShared.SessionDetails;
global using SessionSetup = VLTShared.SessionSetup;
global using SessionStrategy = VLTShared.SessionStrategy;
global using TyreOption = VLTShared.SessionStrategy.TyreOption;
global using WeatherCurve = VLTShared.WeatherCurve;
global using WeatherCurves = VLTShared.WeatherCurves;
