// The feedback sheet comes in a bundle of its own: it is fetched when somebody first opens it.
import { lazy, Suspense } from 'react';
import type { FeedbackSheetProps } from './FeedbackSheet';

const FeedbackSheet = lazy(async () => ({ default: (await import('./FeedbackSheet')).FeedbackSheet }));

export function LazyFeedbackSheet(props: FeedbackSheetProps) {
  return (
    <Suspense fallback={null}>
      <FeedbackSheet {...props} />
    </Suspense>
  );
}

/** Drawn over the content of the topmost modal. */
export function HostedFeedbackSheet({ onClose }: { readonly onClose: () => void }) {
  return <LazyFeedbackSheet onClose={onClose} />;
}
