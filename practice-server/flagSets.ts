// Named sets of feature flags. An empty set leaves every flag at the application's own default.

const FLAGS = [
  'feature:home-dashboard',
  'feature:abc-observation',
  'feature:recurring-sessions',
  'feature:brevan-push',
  'feature:phase-progression',
  'feature:ta-prompting-step-rules',
  'feature:target-comments',
  'feature:session-notes-from-templates',
  'feature:brevan-note-templates',
  'feature:configured-documentation-sections',
  'feature:template-assignment-by-payer-code',
  'feature:template-assignment-by-service',
  'feature:session-note-signatures',
  'feature:supervisor-signatures',
  'feature:signature-capture-audit',
  'feature:care-team-note-composer',
  'feature:client-profile-fields',
  'feature:dark-mode',
];

/** Flags that only work with writes through the platform. */
const PLATFORM_PUSH_FLAGS = [
  'feature:brevan-push',
  'feature:phase-progression',
  'feature:ta-prompting-step-rules',
];

export type FlagSetName = 'default' | 'all' | 'all-record';

const allOn = (flags: readonly string[]) => Object.fromEntries(flags.map((flag) => [flag, true]));

/**
 * The flags that a set leaves out are absent, not false, so the application's own default still
 * decides them.
 */
export function flagSet(name: FlagSetName): Record<string, boolean> {
  switch (name) {
    case 'default':
      return {};
    case 'all':
      return allOn(FLAGS);
    // Every flag but those that need the platform's writes: 18 less 3 leaves 15.
    case 'all-record':
      return allOn(FLAGS.filter((flag) => !PLATFORM_PUSH_FLAGS.includes(flag)));
    // The type rules other names out, but the command line passes its text on with a cast, so a
    // mistyped name ends here instead of giving no flags.
    default:
      throw new Error(`There is no set of flags ${name}`);
  }
}
