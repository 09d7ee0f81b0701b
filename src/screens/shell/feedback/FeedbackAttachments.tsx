/*
 * Lists the files attached to a feedback draft and lets the user add and remove them. The list
 * itself lives in the draft passed in; only whether a pick is running is kept here. A picked file
 * has to pass the size check before `draft.change` adds it. Each file must be released once it is
 * no longer needed: this code does so for refused and removed ones, and `useDraft` in
 * `FeedbackHost` for those still attached when the draft is discarded.
 */
import { useState } from 'react';
import { Alert, Image, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { logger } from '../../../ground/logger/logger';
import { borderRadius, lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';
import { attachedBytes, type FeedbackDraftApi } from './feedbackDraft';
import {
  FEEDBACK_ATTACHMENT_CAP_BYTES,
  type FeedbackAttachment,
  pickFeedbackAttachment,
} from './pickFeedbackAttachment';

/**
 * Width of a tile and both sides of its picture, so that documents and images line up.
 */
const THUMBNAIL_SIZE = 72;

const log = logger.child('FeedbackSheetPanel');

/**
 * Tiles are keyed by uri, so each stays with its file when an earlier one goes. The spoken
 * position is counted anew: after the first of three is removed, the others become 1 and 2.
 */
export function FeedbackAttachments({ draft }: { readonly draft: FeedbackDraftApi }) {
  const { isAdding, add, remove } = useAttachments(draft);
  const palette = usePalette();
  return (
    <View style={styles.section}>
      <View style={styles.heading}>
        <Text style={[typography.callout, { color: palette.text }]}>Attachments</Text>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Add attachment"
          accessibilityState={{ disabled: isAdding, busy: isAdding }}
          disabled={isAdding}
          onPress={add}
          style={styles.add}
        >
          {isAdding ? (
            <Spinner size="small" color={palette.primary} />
          ) : (
            <Icon name="attach" size={18} color={palette.primaryTextStrong} />
          )}
          <Text style={[typography.footnote, { color: palette.primaryTextStrong }]}>
            {isAdding ? 'Preparing…' : 'Add File'}
          </Text>
        </Touchable>
      </View>
      {draft.attachments.length > 0 ? (
        <ScrollView horizontal contentContainerStyle={styles.files}>
          {draft.attachments.map((attachment, index) => (
            <Thumbnail
              key={attachment.uri}
              attachment={attachment}
              position={index + 1}
              onRemove={() => remove(attachment)}
            />
          ))}
        </ScrollView>
      ) : null}
    </View>
  );
}

function useAttachments(draft: FeedbackDraftApi) {
  const [isAdding, setIsAdding] = useState(false);
  /** Runs after the file was chosen, so it looks at what is attached by then. */
  const attach = useEventCallback((file: FeedbackAttachment) => {
    // The sum covers the files already attached plus the new one, and a total equal to the cap
    // still passes. With the 20 MB that the alert names, 15 MB attached and a 6 MB file are
    // refused, while a 4 MB file fits.
    if (attachedBytes(draft) + file.size > FEEDBACK_ATTACHMENT_CAP_BYTES) {
      // A refused file never enters the draft, so no later discard would release it.
      file.release();
      Alert.alert(
        'File too large',
        'Attachments must total under 20 MB. Remove an attachment or choose a smaller file.',
      );
      return;
    }
    // A new array replaces the old one; pushing into the existing one would change the draft's
    // state behind React's back.
    draft.change({ attachments: [...draft.attachments, file] });
  });
  const add = async () => {
    // Disables the button and shows the spinner until the pick has ended.
    setIsAdding(true);
    try {
      const file = await pickFeedbackAttachment();
      // No file means nothing to attach, which ends quietly, without alert or log entry.
      if (file) attach(file);
    } catch (error) {
      log.error('handleAddAttachment', error);
      Alert.alert('Error', 'Could not attach file. Please try again.');
    } finally {
      // Runs after success, refusal, an empty pick and an error alike; without it the button could
      // stay disabled.
      setIsAdding(false);
    }
  };
  const remove = (file: FeedbackAttachment) => {
    file.release();
    // Compares objects, not names, so of two files with the same name only the chosen one goes.
    draft.change({ attachments: draft.attachments.filter((other) => other !== file) });
  };
  return { isAdding, add: () => void add(), remove };
}

interface ThumbnailProps {
  readonly attachment: FeedbackAttachment;
  readonly position: number;
  readonly onRemove: () => void;
}

/**
 * A file that isn't an image gets an icon on a box of the same size. The remove button is laid
 * over the tile's corner, and `hitSlop` widens its small touch area.
 */
function Thumbnail({ attachment, position, onRemove }: ThumbnailProps) {
  const palette = usePalette();
  return (
    <View style={styles.file}>
      {attachment.isImage ? (
        <Image
          source={{ uri: attachment.uri }}
          accessibilityLabel={`Attachment ${position}`}
          style={styles.image}
        />
      ) : (
        <View style={[styles.image, styles.document, { backgroundColor: palette.controlFill }]}>
          <Icon name="document-attach-outline" size={28} color={palette.textSecondary} />
        </View>
      )}
      <Text numberOfLines={1} style={[typography.caption2, { color: palette.textSecondary }]}>
        {attachment.name}
      </Text>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`Remove attachment ${position}`}
        hitSlop={8}
        onPress={onRemove}
        style={styles.remove}
      >
        <Icon name="close-circle" size={20} color={lightTheme.error} />
      </Touchable>
    </View>
  );
}

/**
 * The remove button reaches 8 beyond the top and right edges of its tile. The same 8 of padding in
 * `files` gives it room, as the scroll view would cut it off otherwise.
 */
const styles = StyleSheet.create({
  section: { gap: spacing.sm },
  heading: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  add: { flexDirection: 'row', alignItems: 'center', gap: 4, minHeight: 44 },
  files: { gap: spacing.smd, paddingTop: 8, paddingRight: 8 },
  file: { width: THUMBNAIL_SIZE, gap: 4 },
  image: { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE, borderRadius: borderRadius.sm },
  document: { alignItems: 'center', justifyContent: 'center' },
  remove: { position: 'absolute', top: -8, right: -8 },
});
