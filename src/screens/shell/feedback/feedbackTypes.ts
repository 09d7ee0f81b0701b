/**
 * Holds the two kinds of feedback as a read-only table, so that the icon and wording of each kind
 * stand in one place and the union limits which values an entry may carry.
 */
export type FeedbackTypeValue = 'bug' | 'idea';

export interface FeedbackType {
  readonly value: FeedbackTypeValue;
  readonly icon: string;
  readonly label: string;
  readonly title: string;
  readonly placeholder: string;
}

export const FEEDBACK_TYPES: readonly FeedbackType[] = [
  {
    value: 'bug',
    icon: 'bug-outline',
    label: "Something isn't working",
    title: 'Bug',
    placeholder: 'What happened, and what did you expect?',
  },
  {
    value: 'idea',
    icon: 'bulb-outline',
    label: 'Idea or suggestion',
    title: 'Idea',
    placeholder: 'What would you like the app to do?',
  },
];
