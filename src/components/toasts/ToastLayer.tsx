// The layer that holds the toast on screen: over everything in the window, letting every press through except on
// the toast itself.
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { Animated, Platform, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { colors, lightTheme, spacing, tapTarget, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Spinner } from '../display/Spinner';
import { Icon } from '../icons/Icon';
import type { ToastRequest, ToastVariant } from './toastContext';

const VARIANT_ICONS: Record<
  Exclude<ToastVariant, 'loading'>,
  { readonly name: string; readonly color: string }
> = {
  success: { name: 'checkmark-circle', color: colors.light.statusReadyToSubmit },
  warning: { name: 'warning', color: colors.light.warning },
  error: { name: 'alert-circle', color: colors.light.error },
};

export interface ToastLayerProps {
  readonly request: ToastRequest;
  readonly opacity: Animated.Value;
  /** A press on the toast: fades it out. */
  readonly onDismiss: () => void;
  /** Takes the toast away at once. */
  readonly onHide: () => void;
}

export function ToastLayer({ request, opacity, onDismiss, onHide }: ToastLayerProps) {
  const { top } = useSafeAreaInsets();
  const { message, variant = 'success', action, numberOfLines = 2 } = request;
  return (
    <TopOfPage>
      <View
        testID="toast-backdrop"
        // A press on a toast leaves the focus in the field where the user is typing.
        onMouseDown={(event) => event.preventDefault()}
        style={[styles.layer, { paddingTop: top + spacing.md }]}
      >
        <Animated.View style={[styles.holder, { opacity }]}>
          <Touchable
            testID="toast"
            activeOpacity={0.9}
            focusable={false}
            onPress={onDismiss}
            style={styles.toast}
          >
            {variant === 'loading' ? (
              <Spinner size="small" color={lightTheme.primary} />
            ) : (
              <Icon {...VARIANT_ICONS[variant]} size={22} />
            )}
            <Text numberOfLines={numberOfLines || undefined} style={styles.message}>
              {message}
            </Text>
            {action ? (
              <Touchable
                accessibilityRole="button"
                accessibilityLabel={action.label}
                style={tapTarget}
                onPress={() => {
                  onHide();
                  action.onPress();
                }}
              >
                <Text style={styles.action}>{action.label}</Text>
              </Touchable>
            ) : null}
          </Touchable>
        </Animated.View>
      </View>
    </TopOfPage>
  );
}

/** Modals are drawn at the end of the page; only beside them can a toast stand above them. */
function TopOfPage({ children }: { readonly children: ReactNode }) {
  return Platform.OS === 'web' ? createPortal(children, document.body) : children;
}

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFillObject,
    position: (Platform.OS === 'web' ? 'fixed' : 'absolute') as 'absolute',
    // One above the modals.
    zIndex: 10000,
    alignItems: 'center',
    paddingHorizontal: spacing.md,
    pointerEvents: 'box-none',
  },
  holder: { width: '100%', maxWidth: 420, pointerEvents: 'box-none' },
  toast: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
    gap: spacing.smd,
    maxWidth: '100%',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderRadius: 14,
    backgroundColor: lightTheme.surface,
    boxShadow: '0px 4px 16px rgba(0, 0, 0, 0.16)',
  },
  message: { ...typography.headline, color: lightTheme.text, flexShrink: 1 },
  action: { ...typography.headline, fontWeight: '700', color: lightTheme.primaryTextStrong },
});
