// The small flag beside a feature that exists only because of a toggle of this device. It opens a sheet that says what
// the feature is and turns it off.
import { useEffect, useState } from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { FEATURE_FLAG_CATALOGUE } from '../../ground/flags/featureFlagCatalogue';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import type { FeatureFlag } from '../../ground/flags/featureFlags';
import { colors, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { SmallButton } from '../buttons/SmallButton';
import { Touchable } from '../buttons/Touchable';
import { useFeatureFlagRevision } from '../hooks/useFeatureFlagRevision';
import { Icon } from '../icons/Icon';
import { BottomSheet } from '../modals/BottomSheet';
import { useToast } from '../toasts/toastContext';

export interface LocalFlagMarkerProps {
  /**
   * Also part of the test IDs of the marker, its badge and the sheet's close button.
   */
  readonly flag: FeatureFlag;
  readonly style?: StyleProp<ViewStyle>;
}

const BADGE_SIZE = 18;
/**
 * Added on each side of the badge: 18 + 2 × 13 makes a touch target of 44.
 */
const BADGE_HIT_SLOP = 13;

/**
 * Holds whether the sheet is open, while the service decides whether there is a marker at all. The
 * badge only asks to open and the sheet only asks to close.
 */
export function LocalFlagMarker({ flag, style }: LocalFlagMarkerProps) {
  // The result isn't used. The call is there to render again when a flag changes, as the next line
  // reads the service directly and React wouldn't notice a change in it.
  useFeatureFlagRevision();
  const shown = featureFlagService.showsLocalFlagMarker(flag);
  const [isOpen, setIsOpen] = useState(false);
  // Turned off anywhere, the feature closes the sheet; turned on again, it comes back with the sheet closed.
  useEffect(() => {
    // Returning null below unmounts the badge and the sheet but not this component, so an open
    // state would outlive them without this reset.
    if (!shown) setIsOpen(false);
  }, [shown]);
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (!shown) return null;
  return (
    <View testID={`local-flag-marker-${flag}`} style={style}>
      <FlagBadge flag={flag} onPress={() => setIsOpen(true)} />
      <FlagSheet flag={flag} visible={isOpen} onClose={() => setIsOpen(false)} />
    </View>
  );
}

/** The marker at the top left corner of a card. */
export function CornerFlagMarker({ flag }: Pick<LocalFlagMarkerProps, 'flag'>) {
  return <LocalFlagMarker flag={flag} style={styles.corner} />;
}

/**
 * A flag without a catalogue entry is shown by its own key, so the label, the sheet and the toast
 * have a name in any case.
 */
function titleOf(flag: FeatureFlag): string {
  return FEATURE_FLAG_CATALOGUE.find((entry) => entry.flag === flag)?.title ?? flag;
}

/**
 * The colours depend on the scheme: dark sets a strong warning icon on a soft fill, light sets an
 * icon in the text colour on the full warning colour.
 */
function FlagBadge({ flag, onPress }: { readonly flag: FeatureFlag; readonly onPress: () => void }) {
  const scheme = useAppColorScheme();
  const palette = colors[scheme];
  const dark = scheme === 'dark';
  return (
    <Touchable
      activeOpacity={0.6}
      accessibilityRole="button"
      accessibilityLabel={`Local feature flag: ${titleOf(flag)}`}
      accessibilityHint="Shows details and an option to turn it off"
      testID={`local-flag-marker-${flag}-badge`}
      hitSlop={BADGE_HIT_SLOP}
      onPress={onPress}
      style={[
        styles.badge,
        {
          borderColor: palette.warningBorderSoft,
          backgroundColor: dark ? palette.warningBackgroundSoft : palette.warning,
        },
      ]}
    >
      <Icon name="flag" size={11} color={dark ? palette.warningTextStrong : palette.text} />
    </Touchable>
  );
}

interface FlagSheetProps {
  readonly flag: FeatureFlag;
  readonly visible: boolean;
  readonly onClose: () => void;
}

/**
 * Rendered along with the badge even while closed, with `visible` telling the sheet whether to
 * show.
 */
function FlagSheet({ flag, visible, onClose }: FlagSheetProps) {
  const palette = colors[useAppColorScheme()];
  const { showToast } = useToast();
  const title = titleOf(flag);
  // Undefined for a flag without a catalogue entry; the sheet then leaves the paragraph out.
  const description = FEATURE_FLAG_CATALOGUE.find((entry) => entry.flag === flag)?.description;
  // Doesn't call onClose: the sheet goes away because the changed flag takes the whole marker with
  // it. The toast is shown outside this component, so its Undo can still be pressed afterwards.
  // Undo sets an override of true and doesn't restore whatever made the flag on before.
  const turnOff = () => {
    featureFlagService.override(flag, false);
    showToast({
      message: `${title} turned off`,
      action: { label: 'Undo', onPress: () => featureFlagService.override(flag, true) },
    });
  };
  // The wrapper is there for its press handling alone, so it is kept out of the accessibility tree
  // and the tab order.
  return (
    // Takes every press inside the sheet, so that a row that holds the marker does not react to it.
    <Pressable accessible={false} tabIndex={-1}>
      <BottomSheet
        visible={visible}
        title={title}
        onClose={onClose}
        closeTestID={`local-flag-sheet-${flag}-close`}
        theme={palette}
      >
        <View style={styles.sheetBody}>
          <FlagTag palette={palette} />
          {description ? <Text style={[typography.body, { color: palette.text }]}>{description}</Text> : null}
          <Text style={[typography.footnote, { color: palette.textSecondary }]}>
            Only on this device, for testing. Customers don't see this yet.
          </Text>
          <SmallButton label="Turn off this feature" onPress={turnOff} style={styles.turnOff} />
        </View>
      </BottomSheet>
    </Pressable>
  );
}

function FlagTag({ palette }: { readonly palette: ThemePalette }) {
  // These come from the palette and are known only while rendering, so they can't be part of the
  // style sheet below.
  const colours = { borderColor: palette.warningBorderSoft, backgroundColor: palette.warningBackgroundSoft };
  return (
    <View style={[styles.tag, colours]}>
      <Icon name="flag" size={11} color={palette.warningTextStrong} />
      <Text style={[styles.tagText, { color: palette.warningTextStrong }]}>Local feature flag</Text>
    </View>
  );
}

/**
 * The corner offsets of -6 push a third of the 18 wide badge out over each of the two card edges,
 * so a parent that clips its overflow would cut it. The zIndex keeps it above the card's content.
 */
const styles = StyleSheet.create({
  corner: { position: 'absolute', top: -6, left: -6, zIndex: 1 },
  badge: {
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    borderRadius: BADGE_SIZE / 2,
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  sheetBody: { gap: 12, paddingBottom: 16 },
  tag: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 4,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 10,
  },
  tagText: { ...typography.caption1, fontWeight: '600' },
  turnOff: { marginTop: 8 },
});
