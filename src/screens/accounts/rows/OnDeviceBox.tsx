// The circle that tells whether an account's data is on this device. In the manager it also brings it here or takes it away.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { healthColors, spacing } from '../../../ground/theme/themeTokens';

/**
 * The box holds no state of its own: the tick follows `isOnDevice`, so a tap shows only once the
 * caller passes a new value.
 */
export interface OnDeviceBoxProps {
  readonly accountKey: string;
  readonly name: string;
  readonly isOnDevice: boolean;
  /**
   * Matters only together with `onToggle`; the indicating form ignores it.
   */
  readonly disabled: boolean;
  /** Absent, the box only indicates. */
  readonly onToggle?: () => void;
}

export function OnDeviceBox({
  accountKey,
  name,
  isOnDevice,
  disabled,
  onToggle,
}: OnDeviceBoxProps): ReactNode {
  const palette = usePalette();
  // Both forms share this circle. It has a test ID of its own only when it can be toggled.
  const circle = (
    <View
      testID={onToggle && `env-picker-sync-box-${accountKey}`}
      style={[styles.circle, { borderColor: palette.separator }, isOnDevice && styles.filled]}
    >
      {isOnDevice ? <Icon name="checkmark" size={14} color="#FFFFFF" /> : null}
    </View>
  );
  // Without a handler it is an image with a spoken sentence, not a checkbox, so a screen reader
  // doesn't offer something that can't be changed.
  if (!onToggle) {
    return (
      <View
        testID={`env-picker-sync-${accountKey}`}
        role="img"
        accessibilityLabel={`${name} is ${isOnDevice ? '' : 'not '}downloaded to this device`}
        style={styles.area}
      >
        {circle}
      </View>
    );
  }
  // Here the label names the action, and whether the data is present is told by `checked`.
  return (
    <Touchable
      testID={`env-picker-sync-${accountKey}`}
      accessibilityRole="checkbox"
      accessibilityLabel={`Sync ${name} to this device`}
      accessibilityState={{ checked: isOnDevice, disabled }}
      disabled={disabled}
      onPress={onToggle}
      style={[styles.area, disabled && styles.disabled]}
    >
      {circle}
    </Touchable>
  );
}

/**
 * The radius of 11 is half of 22, which makes the circle round. The area around it is 44 high, so
 * the target for a finger is taller than the circle.
 */
const styles = StyleSheet.create({
  area: { justifyContent: 'center', minHeight: 44, paddingRight: spacing.smd },
  disabled: { opacity: 0.4 },
  circle: {
    width: 22,
    height: 22,
    borderWidth: 2,
    borderRadius: 11,
    alignItems: 'center',
    justifyContent: 'center',
  },
  filled: { borderColor: healthColors.green, backgroundColor: healthColors.green },
});
