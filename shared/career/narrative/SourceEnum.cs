/*
 * Numbers the subjects of social media posts by position alone: no member has an explicit value,
 * so they run from 0 for WeatherInters to 216 for PreChamp_26_0. Inserting, removing or moving a
 * member renumbers those behind it, and a number stored in a project or a dilemma's answer would
 * then select another subject without any error. Members with the same prefix aren't always
 * adjacent, so a range of numbers is no reliable test for a kind of subject.
 */
namespace Career;

/// <summary>
/// The subjects of social media posts. Their order must not change,
/// because projects and the answers to dilemmas refer to them by number.
/// </summary>
public class SourceEnum
{
    /// <summary>
    /// A new subject belongs directly before Count, where it gets 217 and moves only Count.
    /// </summary>
    public enum Source
    {
        WeatherInters, WeatherWets, WeatherGoingToRain, WeatherDry, FanTweet, PartBought, PartDesignFitted, PartSwapped,
        EngineScreen, PreRaceTweet, PartFitted, PartBuilding, PartRushed, PartFinished, EnginePurchase, StaffHire,
        DriverNegotiationFailed, DriverRenegotiatedSuccess, DriverHired, HQUpgradeStarted,

        /// <summary>
        /// This block covers 20 to 56. More ProjectStarted members follow at 70 to 77, behind the
        /// first traits.
        /// </summary>
        ProjectStartedPitCrew, ProjectStartedGreatEngineers, ProjectStartedAdvancedJobListings,
        ProjectStartedPersonalTrainers, ProjectStartedSponsorReps, ProjectStartedPostRaceDebriefs,
        ProjectStartedTechnicalTalentScout, ProjectStartedLegalTeam, ProjectStartedFitnessCentre,
        ProjectStartedBrakesSpecialist, ProjectStartedMechanicalTeams, ProjectStartedHospitalityTeam,
        ProjectStartedExcellentEngineers, ProjectStartedWelcomeBriefings, ProjectStartedUniversityTalentScouts,
        ProjectStartedSportsPsychologist, ProjectStartedMechanicalSpecialist, ProjectStartedHRDepartment,
        /// <summary>
        /// ProjectStartedTechicalRecruiters is 38 and ProjectStartedTechnicalRecruiters is 50.
        /// Despite the similar names they are separate values, and merging them would shift the
        /// later ones.
        /// </summary>
        ProjectStartedTechicalRecruiters, ProjectStartedPostRaceEntertainment, ProjectStartedMarketingDepartment,
        ProjectStartedSuspensionSpecialists, ProjectStartedEngineTraits, ProjectStartedAerodynamicist,
        ProjectStartedNegotiationTraining, ProjectStartedEpicEngineers, ProjectStartedCorporateAttorneys,
        ProjectStartedDriverBonusScheme, ProjectStartedRepairingBays, ProjectStartedGearboxSpecialists,
        ProjectStartedTechnicalRecruiters, ProjectStartedStaffHousing, ProjectStartedLegendaryEngineers,
        ProjectStartedEngineModes, ProjectStartedMarketingTour, ProjectStartedIntenseTraining,
        ProjectStartedEngineerFeedback,

        SponsorSigned, ChampionshipPromotion, TierPromotion, TraitHappy, TraitWorseCar, TraitFocused,
        TraitIntensiveDevelopment, TraitMarketingTour, TraitEngineerFeedback, TraitMotivated, TraitInForm,
        TraitOpentoOffers, TutorialPromotion, ProjectStartedGeneric, ProjectStartedCustomisableChassis,
        ProjectStartedLabRecruiters, ProjectStartedSponsorLiaison, ProjectStartedHQTours,
        ProjectStartedPreliminaryNegotiations, ProjectStartedStaffCatering, ProjectStartedRegulatedDiets,

        /// <summary>
        /// Dilemma is 78 and Dilemmas_0_1 is 79. The number can't be calculated from the name,
        /// because dilemmas have one to three entries here: with two each, Dilemmas_10_1 would be
        /// 99, but it is 98, since dilemma 9 has only one.
        /// </summary>
        Dilemma, Dilemmas_0_1, Dilemmas_0_2, Dilemmas_1_1, Dilemmas_1_2, Dilemmas_2_1, Dilemmas_2_2, Dilemmas_3_1,
        Dilemmas_3_2, Dilemmas_4_1, Dilemmas_4_2, Dilemmas_5_1, Dilemmas_5_2, Dilemmas_6_1, Dilemmas_6_2, Dilemmas_7_1,
        Dilemmas_7_2, Dilemmas_8_1, Dilemmas_8_2, Dilemmas_9_1, Dilemmas_10_1, Dilemmas_10_2, Dilemmas_11_1,
        Dilemmas_11_2, Dilemmas_12_1, Dilemmas_13_1, Dilemmas_13_2, Dilemmas_13_3, Dilemmas_14_1, Dilemmas_14_2,
        Dilemmas_15_1, Dilemmas_15_2, Dilemmas_16_1, Dilemmas_16_2, Dilemmas_17_1, Dilemmas_17_2, Dilemmas_17_3,
        Dilemmas_18_1, Dilemmas_19_1, Dilemmas_20_1, Dilemmas_20_2, Dilemmas_21_1, Dilemmas_21_2, Dilemmas_22_1,
        Dilemmas_22_2, Dilemmas_23_1, Dilemmas_23_2, Dilemmas_23_3, Dilemmas_24_1, Dilemmas_24_2, Dilemmas_25_1,
        Dilemmas_25_2, Dilemmas_26_1, Dilemmas_26_2, Dilemmas_27_1, Dilemmas_27_2, Dilemmas_28_1, Dilemmas_29_1,
        Dilemmas_29_2, Dilemmas_30_1, Dilemmas_30_2, Dilemmas_31_1, Dilemmas_31_2, Dilemmas_32_1, Dilemmas_32_2,
        Dilemmas_33_1, Dilemmas_33_2, Dilemmas_34_1, Dilemmas_35_1, Dilemmas_35_2, Dilemmas_36_1, Dilemmas_36_2,
        Dilemmas_36_3, Dilemmas_37_1, Dilemmas_38_1, Dilemmas_39_1, Dilemmas_39_2, Dilemmas_40_1, Dilemmas_41_1,
        Dilemmas_41_2, Dilemmas_42_1, Dilemmas_42_2, Dilemmas_43_1, Dilemmas_43_2, Dilemmas_44_1, Dilemmas_44_2,
        Dilemmas_45_1, Dilemmas_45_2, Dilemmas_46_1, Dilemmas_47_1, Dilemmas_48_1, Dilemmas_48_2, Dilemmas_49_1,
        Dilemmas_49_2, Dilemmas_50_1, Dilemmas_50_2,

        /// <summary>
        /// These are 174 and 175, so TraitNewTeamExcitement stands apart from the other traits at
        /// 60 to 68.
        /// </summary>
        DriverRemoved, TraitNewTeamExcitement,

        /// <summary>
        /// The last number in these names counts from 0, whereas it counts from 1 in the Dilemmas
        /// names. The groups differ in size here too: PreChamp_3_1 is 180 and PreChamp_4_0 is 181.
        /// </summary>
        PreChamp_0_0, PreChamp_1_0, PreChamp_2_0, PreChamp_3_0, PreChamp_3_1, PreChamp_4_0, PreChamp_5_0, PreChamp_6_0,
        PreChamp_6_1, PreChamp_7_0, PreChamp_8_0, PreChamp_9_0, PreChamp_9_1, PreChamp_9_2, PreChamp_10_0,
        PreChamp_11_0, PreChamp_12_0, PreChamp_12_1, PreChamp_13_0, PreChamp_13_1, PreChamp_13_2, PreChamp_14_0,
        PreChamp_15_0, PreChamp_16_0, PreChamp_17_0, PreChamp_18_0, PreChamp_19_0, PreChamp_19_1, PreChamp_20_0,
        PreChamp_20_1, PreChamp_20_2, PreChamp_21_0, PreChamp_22_0, PreChamp_23_0, PreChamp_23_1, PreChamp_24_0,
        PreChamp_24_1, PreChamp_24_2, PreChamp_25_0, PreChamp_25_1, PreChamp_26_0,

        /// <summary>
        /// Equals the number of subjects, 217, and is no subject itself; valid numbers are below
        /// it.
        /// </summary>
        Count,
    }
}
