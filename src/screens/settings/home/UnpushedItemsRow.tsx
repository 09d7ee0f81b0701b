/*
 * Shows the number of unsent changes as a row and opens a sheet that lists them. The count from
 * the sync state drives everything: the row's color and note, the clock, and the list hook, which
 * gets it together with the open state. The hook's rows, refusal and refresh go on to the modal,
 * and ages in the sheet are worded against the row's clock.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useMinuteClock } from '../../../components/hooks/useMinuteClock';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { typography } from '../../../ground/theme/themeTokens';
import { CardRow } from '../CardRow';
import { UnpushedItemsModal } from '../unpushed/UnpushedItemsModal';
import { usePendingChangesList } from '../unpushed/usePendingChangesList';
import { agoText } from './agoText';

/**
 * Shown under the title and also spoken in the accessibility label, in both places only when the
 * count is above zero.
 */
const NOTE = 'Saved on this device, not yet on the server.';

/** How many changes wait on this device, and which. */
export function UnpushedItemsRow() {
  const count = useShownSync((sync) => sync.pendingChanges);
  const now = useMinuteClock(count);
  const palette = usePalette();
  const [isOpen, setIsOpen] = useState(false);
  // The count is passed along so that the hook learns of a change while the sheet is open; the
  // open state tells it whether a list is wanted.
  const { rows, refused, refresh } = usePendingChangesList(isOpen, count);
  const hasItems = count > 0;
  return (
    <>
      <CardRow
        testID="settings-unpushed-row"
        icon="cloud-upload-outline"
        value={{
          text: String(count),
          color: hasItems ? palette.warningTextOnTint : palette.textSecondary,
        }}
        accessibilityLabel={`Unpushed items: ${count}${hasItems ? `. ${NOTE}` : ''}`}
        accessibilityHint="Double tap to see what is waiting to sync"
        onPress={() => setIsOpen(true)}
      >
        <Text style={[typography.body, { color: palette.text }]}>Unpushed items</Text>
        {hasItems ? (
          <Text
            testID="settings-unpushed-note"
            style={[typography.caption1, { color: palette.textSecondary }]}
          >
            {NOTE}
          </Text>
        ) : null}
      </CardRow>
      <UnpushedItemsModal
        visible={isOpen}
        onClose={() => setIsOpen(false)}
        rows={rows}
        refused={refused}
        onRetry={refresh}
        formatAge={(createdAt) => agoText(new Date(createdAt), now)}
      />
    </>
  );
}
