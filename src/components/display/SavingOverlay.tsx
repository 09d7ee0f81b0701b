/*
 * While visible, lays a translucent layer in the theme's surface colour over its parent, with a
 * spinner and an optional label in the middle. The layer is positioned absolutely and fills the
 * box of its containing parent. When not visible it renders nothing, but the focus hook still
 * runs.
 */
import { StyleSheet, Text, View } from 'react-native';
import { spacing, type ThemePalette, typography, withAlpha } from '../../ground/theme/themeTokens';
import { useCoverFocus } from '../page/useCoverFocus';
import { Spinner } from './Spinner';

export interface SavingOverlayProps {
  readonly visible: boolean;
  readonly theme: ThemePalette;
  readonly label?: string;
}

/**
 * 204 / 255 = 0.8, so the content beneath shows through faintly.
 */
const COVER_ALPHA = 0xcc / 0xff;

/** Covers its parent while it saves. */
export function SavingOverlay({ visible, theme, label }: SavingOverlayProps) {
  // Stays above the early return: the hook order must not change, and the hook is told of both the
  // start and the end of the cover.
  const cover = useCoverFocus(visible);
  if (!visible) return null;
  return (
    <View
      ref={cover}
      role="status"
      style={[styles.cover, { backgroundColor: withAlpha(theme.surface, COVER_ALPHA) }]}
    >
      <Spinner size="large" color={theme.primary} />
      {label ? <Text style={[typography.callout, { color: theme.text }]}>{label}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFillObject,
    zIndex: 10,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
  },
});
