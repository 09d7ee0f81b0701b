// The measures that the two comment inputs share with the button beside them.
import { StyleSheet } from 'react-native';
import { commonStyles, spacing, typography } from '../../../ground/theme/themeTokens';

export const ONE_LINE_HEIGHT = 2 * spacing.sm + typography.body.lineHeight;

const RADIUS = 14;

export const commentInputStyles = StyleSheet.create({
  box: { flexDirection: 'row', alignItems: 'flex-end', borderWidth: 1, borderRadius: RADIUS },
  field: { flex: 1 },
  input: {
    ...typography.body,
    width: '100%',
    minHeight: ONE_LINE_HEIGHT,
    maxHeight: commonStyles.commentTextArea.maxHeight,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.smd,
    // The focus ring follows the box.
    borderRadius: RADIUS - 1,
  },
});
