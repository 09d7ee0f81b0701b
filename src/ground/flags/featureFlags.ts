// The app's features: their defaults, and who decides on each. Stored toggles and server answers are found only under these
// names. A feature that staff can turn on and off on the Features screen also has an entry in `FEATURE_FLAG_CATALOGUE`.

/** Every feature and whether it is on when nothing else says so. No feature depends on those marked as unread. */
export const FEATURE_FLAG_DEFAULTS = {
  enableAiNarrativeValidation: false, // unread
  enableAiSessionIdeas: false,
  enableAiPaperData: false, // unread
  enableTelecareSession: true,
  enableSessionTimingNotifications: true, // unread
  enableReassessmentReport: true,
  enableSubmitSessionOnline: true,
  enableBCBASupervisionSessionNote: true,
  enableBCBAFamilyTrainingSessionNote: true,
  enableAssessmentSessionNote: true,
  enableCloneTarget: true,
  enableDefaultTargetConfiguration: true,
  enablePromptLibrary: true,
  enableTargetDefinitionLibrary: true, // unread
  enableCodeSystemLibrary: true, // unread
  enableQuickPhaseChange: true,
  enableDarkTheme: true, // unread; enableDarkMode decides
  enableDiagnostics: false, // unread
  enableGeoLocation: true,
  enablePaperData: true,
  enableAutomaticUpdatePrompt: true, // unread
  enableSyncRosterObservation: false,
  enableCareTeamNoteComposer: false,
  enableClientProfileFields: false,
  enableMessagesPreview: false,
  enableAddRowCommitCircle: false,
  enableNativeStorageFullNotice: false, // unread: its toggle does nothing
  enableOtherIndividualsPresentRecord: false,
  enableSessionActivityThresholds: false,
  enableTargetComments: true,
  enableTargetCommentsInNarrative: false,
  enableInSessionActivityStatus: true,
  enableSessionActivityReminder: false,
  enableInSessionClinicalGuidance: false,
  enableTemplateAssignmentByPayerCode: false,
  enableTemplateAssignmentByService: false,
  enableSessionNotesFromTemplates: false,
  enableBrevanNoteTemplates: false,
  enableConfiguredDocumentationSections: false, // unread: its toggle does nothing
  enablePreserveSignedNotes: false,
  enableGoalBankImportDefaults: false, // unread: its toggle does nothing
  enableSessionNoteSignatures: false,
  enableSupervisorSignatures: false,
  enableSignatureCaptureAudit: false,
  enableClinicalDataExclusion: false,
  enableAbcObservation: false,
  enableHomeDashboard: false,
  enableRecurringSessions: false,
  enableSessionsMonthGrid: false,
  enableHiddenTargetsNotice: false,
  enableAddSessionBlockedNote: false,
  enableUnsavedTimeEditNotice: false,
  enableNonOwnerSubmitHint: false,
  enableDroppedClinicalDataNotice: false,
  enableStrandedConfigRepair: true,
  enableBrevanPush: false,
  enableBillableHoursSummary: false,
  enableLocalFlagMarkers: false,
  enablePhaseProgression: false,
  enableTaPromptingStepRules: false,
  enableUnsyncedSessionsNotice: false,
  enableDefaultConfigurationFromTarget: false,
  enableDarkMode: false,
} as const satisfies Record<string, boolean>;

export type FeatureFlag = keyof typeof FEATURE_FLAG_DEFAULTS;
export type FeatureFlagSet = Record<FeatureFlag, boolean>;

export function isFeatureFlag(name: string): name is FeatureFlag {
  return Object.hasOwn(FEATURE_FLAG_DEFAULTS, name);
}

/** The member of the server's answer that holds the flag. */
export const SERVER_FLAG_KEYS: Readonly<Partial<Record<FeatureFlag, string>>> = {
  enableCareTeamNoteComposer: 'feature:care-team-note-composer',
  enableClientProfileFields: 'feature:client-profile-fields',
  enableTargetComments: 'feature:target-comments',
  enableTemplateAssignmentByPayerCode: 'feature:template-assignment-by-payer-code',
  enableTemplateAssignmentByService: 'feature:template-assignment-by-service',
  enableSessionNotesFromTemplates: 'feature:session-notes-from-templates',
  enableBrevanNoteTemplates: 'feature:brevan-note-templates',
  enableConfiguredDocumentationSections: 'feature:configured-documentation-sections',
  enableSessionNoteSignatures: 'feature:session-note-signatures',
  enableSupervisorSignatures: 'feature:supervisor-signatures',
  enableSignatureCaptureAudit: 'feature:signature-capture-audit',
  enableAbcObservation: 'feature:abc-observation',
  enableHomeDashboard: 'feature:home-dashboard',
  enableRecurringSessions: 'feature:recurring-sessions',
  enableBrevanPush: 'feature:brevan-push',
  enablePhaseProgression: 'feature:phase-progression',
  enableTaPromptingStepRules: 'feature:ta-prompting-step-rules',
  enableDarkMode: 'feature:dark-mode',
};

/** Always at their app default: no source and no toggle changes them. */
export const APP_DEFAULT_PINNED_FLAGS: readonly FeatureFlag[] = [
  'enableSubmitSessionOnline',
  'enableBCBASupervisionSessionNote',
  'enableBCBAFamilyTrainingSessionNote',
  'enableGeoLocation',
];

/** Take the server's value also for people who use the device's toggles. */
export const SERVER_FOLLOWED_FLAGS: readonly FeatureFlag[] = [
  'enableCareTeamNoteComposer',
  'enableClientProfileFields',
  'enableTemplateAssignmentByPayerCode',
  'enableTemplateAssignmentByService',
];

/** Toggles that stay at their app default until someone turns them on. */
export const DEVICE_BASELINE_EXCLUDED_FLAGS: readonly FeatureFlag[] = [
  'enableCareTeamNoteComposer',
  'enableClientProfileFields',
  'enableMessagesPreview',
  'enableNativeStorageFullNotice',
  'enableTemplateAssignmentByService',
  'enableBrevanPush',
  'enableBillableHoursSummary',
  'enablePhaseProgression',
  'enableTaPromptingStepRules',
  'enableUnsyncedSessionsNotice',
  'enableDefaultConfigurationFromTarget',
  'enableDarkMode',
];
