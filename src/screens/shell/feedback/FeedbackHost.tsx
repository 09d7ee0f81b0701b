// Owns the feedback sheet and its draft. One place shows the sheet at a time: the topmost modal, or the host's own when
// none is open; whichever it is, nothing that was typed or attached is lost.
import { lazy, type ReactNode, Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useOnSignedOut } from '../../../components/hooks/useOnSignedOut';
import { AppModal } from '../../../components/modals/AppModal';
import { type FeedbackHostApi, FeedbackHostContext } from '../../../components/modals/feedbackHost';
import { restoreFocusAfterSheet } from '../../../components/page/focusHandoff';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import type { FeedbackSheetProps } from './FeedbackSheet';
import { EMPTY_DRAFT, FeedbackDraftContext } from './feedbackDraft';

/** In a bundle of its own, which the first screen doesn't wait for. */
const FeedbackSheet = lazy(async () => ({ default: (await import('./FeedbackSheet')).FeedbackSheet }));

export function FeedbackHost({ children }: { readonly children?: ReactNode }) {
  const [sheetVisible, setSheetVisible] = useState(false);
  // In order of registration, so that the last id is the topmost modal.
  const [modalIds, setModalIds] = useState<readonly number[]>([]);
  // A count and not a flag, because one control may leave while another is still there.
  const [hostCount, setHostCount] = useState(0);
  const { draft, discard } = useDraft();

  // Closing throws the draft away, unlike a move of the sheet from one modal to another.
  const closeSheet = useCallback(() => {
    setSheetVisible(false);
    discard();
  }, [discard]);
  const openFeedback = useCallback(() => {
    analyticsService.track('feedback_opened');
    setSheetVisible(true);
  }, []);
  // Updates go through functions of the previous state, so these need no dependencies and keep
  // their identity while `api` changes around them.
  const registration = useMemo(
    () => ({
      // An id registered again keeps its place: 1, 2, 1 gives [1, 2], with 2 still on top.
      registerVisibleModal: (id: number) => setModalIds((ids) => (ids.includes(id) ? ids : [...ids, id])),
      unregisterVisibleModal: (id: number) => setModalIds((ids) => ids.filter((other) => other !== id)),
      registerFeedbackHost: () => setHostCount((count) => count + 1),
      // An unregistration too many stops at zero, so the next registration still counts as one.
      unregisterFeedbackHost: () => setHostCount((count) => Math.max(0, count - 1)),
    }),
    [],
  );

  // What was written, and the picture of a learner's screen, are not for the next person.
  useOnSignedOut(closeSheet);
  useBusyHold(sheetVisible);
  useFocusReturn(sheetVisible);

  const topModalId = modalIds.at(-1) ?? null;
  const hasFeedbackHost = hostCount > 0;
  const api = useMemo<FeedbackHostApi>(
    () => ({
      ...registration,
      openFeedback,
      sheetVisible,
      closeSheet,
      topModalId,
      hasFeedbackHost,
      HostedSheet: HostedFeedbackSheet,
    }),
    [registration, openFeedback, sheetVisible, closeSheet, topModalId, hasFeedbackHost],
  );
  // The draft's provider encloses the children and the host's own modal, so the sheet finds the
  // same draft in either place. The host's modal is drawn only when no other is registered.
  return (
    <FeedbackHostContext.Provider value={api}>
      <FeedbackDraftContext.Provider value={draft}>
        {children}
        {sheetVisible && topModalId === null ? <HostModal onClose={closeSheet} /> : null}
      </FeedbackDraftContext.Provider>
    </FeedbackHostContext.Provider>
  );
}

/**
 * A boundary of its own keeps the wait for the bundle inside the sheet; the content around it
 * stays on screen.
 */
function LazyFeedbackSheet(props: FeedbackSheetProps) {
  return (
    <Suspense fallback={null}>
      <FeedbackSheet {...props} />
    </Suspense>
  );
}

/** Drawn over the content of the topmost modal. */
function HostedFeedbackSheet({ onClose }: { readonly onClose: () => void }) {
  return <LazyFeedbackSheet onClose={onClose} />;
}

function HostModal({ onClose }: { readonly onClose: () => void }) {
  const isDesktop = useIsDesktop();
  // Turns true once the modal reports that it is shown, which the sheet learns through
  // `hostPresented`.
  const [isPresented, setIsPresented] = useState(false);
  return (
    <AppModal
      noBugButton
      transparent
      animationType={isDesktop ? 'fade' : 'slide'}
      onRequestClose={onClose}
      onShow={() => setIsPresented(true)}
    >
      <LazyFeedbackSheet onClose={onClose} hostPresented={isPresented} />
    </AppModal>
  );
}

function useDraft() {
  const [fields, setFields] = useState(EMPTY_DRAFT);
  // Follows the fields on every render, so `releaseFiles` can keep one identity and still see the
  // current attachments.
  const latest = useRef(fields);
  latest.current = fields;
  const releaseFiles = useCallback(() => {
    for (const attachment of latest.current.attachments) attachment.release();
  }, []);
  // Returns `releaseFiles` as the cleanup instead of calling it. As its identity never changes, it
  // runs when the host unmounts and not after each edit.
  useEffect(() => releaseFiles, [releaseFiles]);
  const discard = useCallback(() => {
    // Releases the files while the ref still lists them; after the reset is rendered, nothing
    // would point to them.
    releaseFiles();
    setFields(EMPTY_DRAFT);
  }, [releaseFiles]);
  const draft = useMemo(
    () => ({
      ...fields,
      // Merges the patch into the newest fields, so a change of attachments keeps the other
      // fields, and two changes before a render both count.
      change: (patch: Partial<typeof EMPTY_DRAFT>) => setFields((current) => ({ ...current, ...patch })),
    }),
    [fields],
  );
  return { draft, discard };
}

function useFocusReturn(sheetVisible: boolean): void {
  // Remembers the previous value, so focus is given back only when the sheet goes from visible to
  // hidden, not on the first mount.
  const wasVisible = useRef(false);
  useEffect(() => {
    if (wasVisible.current && !sheetVisible) restoreFocusAfterSheet();
    wasVisible.current = sheetVisible;
  }, [sheetVisible]);
}
