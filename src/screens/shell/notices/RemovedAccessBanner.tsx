// Tells a person that their organisation took their access away, in every window until it is dismissed in one.
import { useCallback, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import {
  dismissRemovedAccessNotices,
  getRemovedAccessNotice,
  onRemovedAccessNoticesChanged,
  type ShownRemovedAccessNotice,
} from '../../../services/accounts/records/removedAccessNotices';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

interface ReadNotice extends ShownRemovedAccessNotice {
  /**
   * Whom the answer was asked for, kept with it so that it can be checked against the present
   * identity.
   */
  readonly identity: string | null;
}

/**
 * Works out whose notice to look for, lets the hook fetch it and draws nothing until there is a
 * message. A press on Dismiss leaves the banner's own state alone: what it shows changes through
 * the hook's next read.
 */
export function RemovedAccessBanner() {
  // An identity counts while someone is signed in, locked or choosing an account. In any other
  // state it is null, even if the store still holds an email.
  const identity = useAuthStore((state) =>
    state.isAuthenticated || state.isLocked || state.pendingAccountSelection ? state.userEmail : null,
  );
  const notice = useRemovedAccessNotice(identity);
  const palette = usePalette();
  if (!notice?.message) return null;
  return (
    <View
      testID="removed-access-notice"
      role="alert"
      style={[styles.row, { backgroundColor: `${palette.error}18` }]}
    >
      <Icon name="lock-closed-outline" size={16} color={palette.error} />
      <Text style={[styles.message, { color: palette.text }]}>{notice.message}</Text>
      <Touchable
        testID="removed-access-notice-dismiss"
        accessibilityRole="button"
        accessibilityLabel="Dismiss"
        onPress={() => void dismissRemovedAccessNotices(notice.who, identity)}
        style={styles.dismiss}
      >
        <Text style={[typography.callout, { color: palette.errorTextStrong }]}>Dismiss</Text>
      </Touchable>
    </View>
  );
}

/** Only the latest answer for the present identity counts. */
function useRemovedAccessNotice(identity: string | null): ReadNotice | null {
  const [notice, setNotice] = useState<ReadNotice | null>(null);
  // A ref and not state, because counting a read must not cause a render.
  const lastRead = useRef(0);
  const read = useCallback(async () => {
    // Numbers the reads so that a late answer can be told apart. If read 1 is still waiting when
    // read 2 starts, lastRead is 2, and the answer to read 1 is dropped whenever it comes.
    lastRead.current += 1;
    const thisRead = lastRead.current;
    // A failed read gives null, which leaves the notice on show as it is.
    const answer = await getRemovedAccessNotice(identity).catch(() => null);
    if (answer && thisRead === lastRead.current) setNotice({ ...answer, identity });
  }, [identity]);
  // read changes with the identity, so a new identity ends the old subscription, subscribes anew
  // and reads at once. Raising the counter in the cleanup voids reads still under way, also when
  // the banner unmounts.
  useEffect(() => {
    void read();
    const unsubscribe = onRemovedAccessNoticesChanged(() => void read());
    return () => {
      unsubscribe();
      lastRead.current += 1;
    };
  }, [read]);
  // After a change of identity, the state holds the former one's notice until a new answer
  // arrives. Comparing here hides it from the first render on.
  return notice?.identity === identity ? notice : null;
}

/**
 * The row has no vertical or right padding: the message and the dismiss button bring their own,
 * which makes the button's touch area reach the edge.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'stretch',
    gap: spacing.sm,
    paddingLeft: spacing.md,
    borderRadius: borderRadius.smd,
  },
  message: { ...typography.subhead, flex: 1, paddingVertical: spacing.smd },
  dismiss: { minHeight: 44, paddingHorizontal: spacing.md, justifyContent: 'center' },
});
