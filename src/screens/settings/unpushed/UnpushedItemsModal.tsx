// Lists the changes that the server doesn't have yet, with what support needs to look the stuck ones up.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { SelectableText } from '../../../components/display/SelectableText';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { useRowsInReach } from '../../../components/lists/useRowsInReach';
import { DoneSheet } from '../../../components/modals/DoneSheet';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import {
  describePendingChanges,
  PENDING_CHANGE_STATE_LABELS,
  type PendingChangeListItem,
  type PendingChangesDescription,
} from '../../../services/sync/status/pendingChangeTexts';
import { pullRefusalMessage } from '../../../stores/syncMessages';
import { type SyncTrouble, syncTrouble } from '../../../stores/useSyncStore';
import { tinted } from '../../signIn/network/networkCheckTexts';
import type { PendingChangesList } from './usePendingChangesList';

/**
 * Takes `rows` and `refused` as the pending-changes hook gives them, so the three states of `rows`
 * (undefined, null, a list) reach the body unchanged.
 */
export interface UnpushedItemsModalProps extends Pick<PendingChangesList, 'rows' | 'refused'> {
  readonly visible: boolean;
  readonly onClose: () => void;
  /**
   * Called from the "Try again" button, which is drawn when `rows` is null.
   */
  readonly onRetry: () => void;
  /**
   * Turns a change's creation time into the age shown in its row. It is handed on to
   * `describePendingChanges`.
   */
  readonly formatAge: (createdAt: string) => string;
}

/**
 * One icon for each state a change can be in. The rows look it up by `item.state`, so a new state
 * needs an entry here.
 */
const STATE_ICONS = {
  waiting: 'time-outline',
  retrying: 'sync-outline',
  failing: 'alert-circle',
  refused: 'close-circle',
} as const;

/**
 * Decides two things that should agree: which rows get the warning background behind their icon,
 * and which items have their reference listed for support.
 */
const isStuck = ({ state }: PendingChangeListItem) => state === 'failing' || state === 'refused';

export function UnpushedItemsModal(props: UnpushedItemsModalProps) {
  // Rows that are still loading or couldn't be read count as none. The hook's two results belong
  // together: `scrollProps` go to the sheet that scrolls, and `limit` goes to the body that draws.
  const { limit, scrollProps } = useRowsInReach(props.rows?.length ?? 0);
  return (
    <DoneSheet
      testID="unpushed-items-modal"
      title="Unpushed items"
      visible={props.visible}
      onClose={props.onClose}
      scrollProps={scrollProps}
    >
      <View style={styles.content}>
        <ModalBody {...props} limit={limit} />
      </View>
    </DoneSheet>
  );
}

interface ModalBodyProps extends UnpushedItemsModalProps {
  /** How many items to draw. */
  readonly limit: number;
}

function ModalBody({ rows, refused, onRetry, formatAge, limit }: ModalBodyProps) {
  const palette = usePalette();
  // Undefined and null mean different things here, so both are compared strictly. Undefined is a
  // read under way and gets a spinner; null is a read that failed and gets a button to repeat it.
  // A test for a falsy value would merge the two.
  if (rows === undefined) {
    return (
      <View testID="unpushed-items-loading" style={styles.message}>
        <Spinner color={palette.primary} />
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          Checking what is waiting to sync…
        </Text>
      </View>
    );
  }
  if (rows === null) {
    return (
      <View testID="unpushed-items-error" style={styles.message}>
        <Text style={[typography.subhead, { color: palette.text }]}>
          We could not read what is waiting on this device.
        </Text>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Try again"
          onPress={onRetry}
          style={styles.retry}
        >
          <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>Try again</Text>
        </Touchable>
      </View>
    );
  }
  // From here on `rows` is a list, though it may be empty. An empty one still gets a headline, but
  // no grouped list.
  return <WaitingItems description={describePendingChanges(rows, formatAge, refused)} limit={limit} />;
}

interface WaitingItemsProps {
  readonly description: PendingChangesDescription;
  readonly limit: number;
}

function WaitingItems({ description, limit }: WaitingItemsProps) {
  const { items, failingCount } = description;
  // Subscribes to the sync trouble, so the headline follows when the account's refusal appears or
  // goes away while the sheet is open.
  const heldUp = heldUpText(description, useShownSync(syncTrouble));
  const palette = usePalette();
  // The calm, green-tinted headline needs both: no failing change and nothing that holds up the
  // whole account. One of them is enough for the warning background.
  const isSending = failingCount === 0 && heldUp === null;
  const backgroundColor = isSending ? tinted(palette.success, '18') : palette.warningBackgroundSoft;
  // The references stand below the list and wait until it is drawn to its end. With 120 items, one
  // of them failing, a limit of 40 draws 40 rows and no references; once the limit reaches 120
  // they appear. They cover the stuck items of the whole list, not of the drawn part.
  return (
    <>
      <View testID="unpushed-items-headline" style={[styles.headline, { backgroundColor }]}>
        <Text style={[typography.subhead, { color: palette.text }]}>{heldUp ?? description.headline}</Text>
      </View>
      {items.length > 0 ? (
        <GroupedList>
          {items.slice(0, limit).map((item) => (
            <ThemedListRow
              key={item.key}
              icon={STATE_ICONS[item.state]}
              iconBackground={isStuck(item) ? palette.warning : palette.textTertiary}
              label={item.label}
              sublabel={`${item.age} · ${PENDING_CHANGE_STATE_LABELS[item.state]}`}
              sublabelNumberOfLines={2}
              accessibilityLabel={`${item.label}, ${PENDING_CHANGE_STATE_LABELS[item.state]}, ${item.age}`}
            />
          ))}
        </GroupedList>
      ) : null}
      {failingCount > 0 && limit >= items.length ? <SupportReferences items={items.filter(isStuck)} /> : null}
    </>
  );
}

/** What the user has to do before the server takes anything of the account; null when the changes tell the whole story. */
function heldUpText({ items, failingCount }: PendingChangesDescription, sync: SyncTrouble): string | null {
  const { pullRefusal, pullRefusalEmail, pullRefusalLinkSent } = sync;
  // With no items there is nothing to hold up, so a refusal alone doesn't change the headline.
  if (!pullRefusal || items.length === 0) return null;
  // These two refusals are matters the user can settle, so they take the headline even when single
  // changes are failing too.
  const isOwnMatter = pullRefusal === 'emailUnverified' || pullRefusal === 'wrongIdentity';
  // Any other refusal gives way to failing changes. With two failing changes, 'wrongIdentity'
  // still yields a text, while a refusal outside the pair yields null and `description.headline`
  // is shown. With none failing, both yield a text.
  if (!isOwnMatter && failingCount > 0) return null;
  const reason = pullRefusalMessage(pullRefusal, pullRefusalEmail, pullRefusalLinkSent);
  return `These changes are saved on this device and can’t be sent yet. ${reason}`;
}

/**
 * Joins the references with line breaks inside one selectable text, in the order of the list, so
 * that they can be copied together. The caller passes stuck items only.
 */
function SupportReferences({ items }: { readonly items: readonly PendingChangeListItem[] }) {
  const palette = usePalette();
  return (
    <View style={styles.references}>
      <Text accessibilityRole="header" style={[typography.callout, { color: palette.text }]}>
        {items.length === 1 ? 'Reference for support' : 'References for support'}
      </Text>
      <SelectableText style={[typography.caption1, { color: palette.textSecondary }]}>
        {items.map(({ reference }) => reference).join('\n')}
      </SelectableText>
    </View>
  );
}

const styles = StyleSheet.create({
  content: { paddingVertical: spacing.sm },
  message: { alignItems: 'center', gap: spacing.smd, padding: spacing.lg },
  retry: { justifyContent: 'center', minHeight: 44 },
  headline: {
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.smd,
    borderRadius: borderRadius.sm,
  },
  references: { gap: spacing.xs, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
