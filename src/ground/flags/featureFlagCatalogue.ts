// The toggles of the Features screen, in the order in which it lists them.
import type { FeatureFlag } from './featureFlags';

/**
 * Pairs a flag with the two texts that introduce it to a person. An entry holds no state and no
 * default: whether the feature is on comes from featureFlagService, and its default from
 * FEATURE_FLAG_DEFAULTS. The service copies the flag names out of the list once, when its module
 * loads, so an entry added at run time would not reach the baseline it builds from them. A feature
 * without an entry can still be on, as enableCloneTarget is by default, but the device baseline
 * leaves it at that default and it gets no local marker.
 */
export interface FeatureFlagCatalogueEntry {
  /**
   * The type admits only names from FEATURE_FLAG_DEFAULTS, so a misspelt or removed name fails
   * type checking. The same name is the key under which a device stores the toggle, and
   * readToggles drops stored names it does not know. Renaming a flag therefore makes devices
   * forget the toggle saved under the old name. None of APP_DEFAULT_PINNED_FLAGS is listed below:
   * overrideAll discards toggles of those flags, so a switch for enableGeoLocation, for example,
   * would change nothing.
   */
  readonly flag: FeatureFlag;
  /**
   * Neither resolving nor storing a flag reads the title, so rewording it loses no saved toggles.
   * Other entries do quote it, though. The description of enablePhaseProgression asks for "Send
   * Changes to Brevan 3.0", which is the title of enableBrevanPush, and enableSupervisorSignatures
   * names the title of enableSessionNoteSignatures. Nothing ties these texts together, so a new
   * title has to be carried into the descriptions by hand. A title may also be far from its flag's
   * name: enableHiddenTargetsNotice is titled "Screen Help (?) Buttons".
   */
  readonly title: string;
  /**
   * A need for another toggle is stated here in words only: turning one flag on does not turn on
   * the flag it needs. The rule itself sits in code such as isPhaseProgressionEnabled. With
   * enablePhaseProgression on and enableBrevanPush off, isEnabled('enablePhaseProgression') gives
   * true while isPhaseProgressionEnabled() gives false. When such a dependency changes, the check
   * and this sentence have to change together, or the person at the switch is told something the
   * app does not do.
   */
  readonly description: string;
}

/**
 * Adding an entry does more than add a switch. For people who use the device's toggles,
 * DEVICE_BASELINE turns a listed flag on unless DEVICE_BASELINE_EXCLUDED_FLAGS names it too.
 * enableSessionActivityReminder defaults to false but is listed and not excluded, so staff start
 * with it on; enableDarkMode is listed and excluded, so they start with it off. A feature that
 * must wait for a deliberate toggle needs both the entry and the exclusion. People who do not use
 * the device's toggles get the same values whatever is listed here. The order does not affect how
 * flags resolve.
 */
export const FEATURE_FLAG_CATALOGUE: readonly FeatureFlagCatalogueEntry[] = [
  {
    flag: 'enableOtherIndividualsPresentRecord',
    title: 'Other Individuals Present',
    description:
      'Record who else attended a session note (typed names, ticked contacts and non-role options) for the exported note header, once the export reads them (ADO 51953).',
  },
  {
    flag: 'enableSessionActivityThresholds',
    title: 'Session Activity Thresholds',
    description: 'Configure activity thresholds for sessions in Fendrix 3.0.',
  },
  {
    flag: 'enableTargetComments',
    title: 'Target Comments',
    description:
      'Capture comments against targets during a session, let BCBAs add comments to a target, show them in target history, and flag unread comments.',
  },
  {
    flag: 'enableTargetCommentsInNarrative',
    title: 'Target Comments in Narrative',
    description: 'Include captured target comments in the session note narrative.',
  },
  {
    flag: 'enableInSessionActivityStatus',
    title: 'In-Session Activity Status',
    description: 'Display real-time activity status during a session.',
  },
  {
    flag: 'enableSessionActivityReminder',
    title: 'Session Activity Reminders',
    description: 'Configure and show reminders for session activities.',
  },
  {
    flag: 'enableInSessionClinicalGuidance',
    title: 'In-Session Clinical Guidance',
    description: 'Configure clinical guidance rules shown during a session.',
  },
  {
    flag: 'enableTemplateAssignmentByPayerCode',
    title: 'Templates by Payer and Code',
    description: "Use the note template assigned to the session's payer and procedure code.",
  },
  {
    flag: 'enableSessionNotesFromTemplates',
    title: 'Generate Notes from Templates',
    description: 'Generate session notes from configured templates.',
  },
  {
    flag: 'enableBrevanNoteTemplates',
    title: 'Brevan Note Templates',
    description:
      'Take session-note sections, participant roles and summary items from the templates configured in Brevan. Off: the built-in note structure.',
  },
  {
    flag: 'enableConfiguredDocumentationSections',
    title: 'Configured Documentation Sections',
    description: 'Complete documentation using configured sections and fields.',
  },
  {
    flag: 'enablePreserveSignedNotes',
    title: 'Preserve Signed Notes',
    description: 'Preserve the original signed version of a session note.',
  },
  {
    flag: 'enableAbcObservation',
    title: 'ABC Observation',
    description:
      'Offer ABC Observation as a form of measure on a behavior, alongside Reduce Frequency, Duration and Rate.',
  },
  {
    flag: 'enableClinicalDataExclusion',
    title: 'Exclude Data from Analysis',
    description:
      'Let a BCBA exclude an inaccurate data point from graphs and clinical analysis, with a reason.',
  },
  {
    flag: 'enableGoalBankImportDefaults',
    title: 'Goal Bank Import Defaults',
    description: 'Support basic default configurations for goal-bank import (import tooling).',
  },
  {
    flag: 'enableSessionNoteSignatures',
    title: 'Session Note Signature Requirements',
    description:
      "Show the full session note export and signature capture on Sign & Submit. Each note template sets which signatures it collects and which hold Submit; a template never configured holds Submit until the service provider's live signature is drawn.",
  },
  {
    flag: 'enableSupervisorSignatures',
    title: 'Supervising BCBA Signature',
    description:
      'List the submitted session notes waiting for your Supervising BCBA signature on Home, and sign each after reviewing it. Needs Session Note Signature Requirements on too.',
  },
  {
    flag: 'enableSignatureCaptureAudit',
    title: 'Signature Location',
    description:
      "Record where the device was when the caregiver signed on Sign & Submit, and the device's details, with the caregiver's signature. Asks for location access at the first stroke if it has not been decided. Needs Session Note Signature Requirements on too.",
  },
  {
    flag: 'enableHomeDashboard',
    title: 'Home Dashboard',
    description:
      'Open the app on a Home tab summarising work that needs attention, instead of the sessions list.',
  },
  {
    flag: 'enableAiSessionIdeas',
    title: 'AI Session Ideas',
    description: 'Show an AI-generated Ideas tab alongside data collection for a target.',
  },
  {
    flag: 'enableRecurringSessions',
    title: 'Recurring Sessions',
    description: 'Add a repeat pattern to a new session; the series is created by Brevan 3.0.',
  },
  {
    flag: 'enableSessionsMonthGrid',
    title: 'Month Grid Calendar',
    description:
      'Show the Sessions Month view as a calendar grid of the whole month, with a List/Grid switch back to the list grouped by day.',
  },
  {
    flag: 'enableHiddenTargetsNotice',
    title: 'Screen Help (?) Buttons',
    description:
      'Show a "?" with common questions on Observations and New Session. On Observations it also says how many of this session\'s targets are hidden and why; an empty list says so too.',
  },
  {
    flag: 'enableAddSessionBlockedNote',
    title: 'Explain a Missing Add-Session Button',
    description: 'Tell the provider why a period offers no way to add a session, and what to do about it.',
  },
  {
    flag: 'enableUnsavedTimeEditNotice',
    title: 'Unsaved Time Edit Notice',
    description:
      'Tell the provider on Session Details when a time change made on this device did not save on the server.',
  },
  {
    flag: 'enableNonOwnerSubmitHint',
    title: 'Explain Sign & Submit to Other Users',
    description:
      'On a Ready to submit session the signed-in user does not provide, say that only its provider can sign and submit it.',
  },
  {
    flag: 'enableDroppedClinicalDataNotice',
    title: 'Session Data Not Accepted Notice',
    description:
      'Say in Settings, and before sign-out, when session data from this device was not accepted because the session had already been submitted.',
  },
  {
    flag: 'enableBrevanPush',
    title: 'Send Changes to Brevan 3.0',
    description: "Send this device's changes, and the submit, to Brevan 3.0 instead of the Ostrel server.",
  },
  {
    flag: 'enableBillableHoursSummary',
    title: 'Billable Hours Summary',
    description:
      'On Sessions, show the billable hours and sessions in the day, week or month on screen, split into Submitted, To submit and Upcoming. Tap a part to show only its sessions.',
  },
  {
    flag: 'enableUnsyncedSessionsNotice',
    title: 'Hidden Sessions Notice',
    description:
      "On Sessions, say how many sessions can't be shown right now, sync once when that appears, and offer Sync now.",
  },
  {
    flag: 'enablePhaseProgression',
    title: 'Automatic Phase Progression',
    description:
      'Move percent-correct targets between phases automatically when submitted sessions meet the rules set on the target. Needs Send Changes to Brevan 3.0.',
  },
  {
    flag: 'enableTemplateAssignmentByService',
    title: 'Templates by Service',
    description:
      'A template assignment that names a service applies only to sessions of that service. Off, it applies to every service of its procedure code.',
  },
  {
    flag: 'enableTaPromptingStepRules',
    title: 'Task Analysis Prompting and Step Rules',
    description:
      'Score each Task Analysis step with the prompting workflow, and add or take away a chained step automatically. Needs Send Changes to Brevan 3.0; step rules also need Automatic Phase Progression.',
  },
  {
    flag: 'enableLocalFlagMarkers',
    title: 'Local Feature Flag Markers',
    description:
      'Shows a small flag on features that are behind a local feature flag. Tap it to see what the feature does or turn it off.',
  },
  {
    flag: 'enableMessagesPreview',
    title: 'Messages Preview',
    description:
      'Show a Messages tab with Care team and Family threads for each learner. Sample conversations only: nothing typed there is sent.',
  },
  {
    flag: 'enableAddRowCommitCircle',
    title: 'Save Circle on Add Rows',
    description:
      'Show a circle that saves the name in the Add custom goal and Add Behavior rows, so a mouse user can save without pressing Return.',
  },
  {
    flag: 'enableDefaultConfigurationFromTarget',
    title: 'Default Configuration from a Target',
    description:
      "On a target's Configuration page, offer Save as Default Configuration for every form of measure. It opens the Target List's Default Configuration filled in from this target's trials, mastery criteria and phase rules, to edit before saving.",
  },
  {
    flag: 'enableNativeStorageFullNotice',
    title: 'Storage Full Notice on iOS and Android',
    description:
      'When this device runs out of storage and cannot save changes, say so on Settings, as the desktop app does.',
  },
  {
    flag: 'enableDarkMode',
    title: 'Dark Mode',
    description:
      'Offer Light, Dark and Match device under Settings → Appearance, and draw every screen in the one chosen. Off, the app stays light on iPhone, iPad and Android, and follows the computer on the desktop.',
  },
  {
    flag: 'enableCareTeamNoteComposer',
    title: 'Edit Guidance',
    description:
      "On a client's Profile tab, add, edit and delete Guidance, saved online to Brevan 3.0. Off, Guidance is read-only.",
  },
  {
    flag: 'enableClientProfileFields',
    title: 'Client Profile Fields',
    description:
      "On a client's Profile tab, show the client fields Brevan 3.0 serves: the Clinical section, the Allergies badge, the Supervising BCBA, the primary contact and the organization's own fields. Off, the Profile tab shows what it did before.",
  },
];
