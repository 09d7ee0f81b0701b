// The tabs of a learner's screen, as the learner pane offers them.
export const LEARNER_PANE_TABS = [
  { key: 'carePlan', icon: 'list-outline', label: 'Care plan' },
  { key: 'sessions', icon: 'calendar-outline', label: 'Sessions' },
  { key: 'profile', icon: 'person-outline', label: 'Profile' },
] as const;

export type LearnerDetailsTab = (typeof LEARNER_PANE_TABS)[number]['key'];
