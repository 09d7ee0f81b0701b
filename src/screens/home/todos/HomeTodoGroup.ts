// What the To Dos of the home screens are made of: groups of actionable rows, and what a row opens.
import type { AbcReviewQueueItem } from '../../../services/behaviors/abcReviewItems';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';

export type SessionTab = 'general' | 'observations' | 'session-note';

export type HomeTodoTarget =
  | { readonly kind: 'session'; readonly id: string; readonly tab?: SessionTab }
  | { readonly kind: 'supervisorSignature' | 'caregiverSignature'; readonly row: SignatureQueueRow }
  | { readonly kind: 'abcReview'; readonly item: AbcReviewQueueItem };

export interface HomeTodoRow {
  readonly key: string;
  readonly open: HomeTodoTarget;
  /** ISO text; shown in the row's date tile. */
  readonly date?: string;
  readonly title: string;
  /** Small label after the title. */
  readonly tag?: string;
  readonly subtitle?: string;
  /** Of a session, as `when`. */
  readonly service?: string;
  readonly when?: string;
  readonly detail?: string;
  readonly action: string;
  /** In the error colour. */
  readonly alert?: boolean;
  /** The action is in the primary colour. */
  readonly link?: boolean;
}

export interface HomeTodoSubgroup {
  readonly key: string;
  readonly title: string;
  readonly alert?: boolean;
  readonly count: number;
  /** Made when they are first asked for: most screens only count them. */
  readonly rows: readonly HomeTodoRow[];
}

export interface HomeTodoFact {
  readonly text: string;
  readonly alert?: boolean;
}

export type HomeTodoGroupKey = 'session-notes' | 'signatures' | 'needs-attention' | 'behavior-reviews';

export interface HomeTodoGroup {
  readonly key: HomeTodoGroupKey;
  readonly title: string;
  readonly icon: string;
  readonly tone: 'blue' | 'green' | 'red' | 'orange';
  /** Short facts after the title. */
  readonly summary: readonly HomeTodoFact[];
  /** The sentence under the title of the full list. */
  readonly heading: string;
  /** Of the rows in all subgroups. */
  readonly count: number;
  /** Only those with rows. */
  readonly groups: readonly HomeTodoSubgroup[];
}
