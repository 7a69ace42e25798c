// The orders of players have other names on the match server than in the protocol.

global using MSG_ORDER_CancelPit_Extended = VLTShared.MSG_ORDER_CancelPit;
global using MSG_ORDER_PitVehicle_Extended = VLTShared.MSG_ORDER_PitVehicle;
global using MSG_ORDER_SetAttackMode_Extended = VLTShared.MSG_ORDER_SetAttackMode;
global using MSG_ORDER_SetERSMode_Extended = VLTShared.MSG_ORDER_SetERSMode;
global using MSG_ORDER_SetFanBoost_Extended = VLTShared.MSG_ORDER_SetFanBoost;
global using MSG_ORDER_SetStrategy_Extended = VLTShared.MSG_ORDER_SetStrategy;
