// Lies over the screen while a verified visit starts: shows where the device thinks it is, and has the clinician confirm
// it, try again, or go on without.
import { useEffect, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../../../components/buttons/Touchable';
import { Spinner } from '../../../../components/display/Spinner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { AppModal } from '../../../../components/modals/AppModal';
import { Scrim } from '../../../../components/modals/Scrim';
import { logger } from '../../../../ground/logger/logger';
import { openExternalUrl } from '../../../../ground/platform/openExternalUrl';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import {
  formatCoordinates,
  type ReverseGeocodedAddress,
  ReverseGeocodeService,
} from './ReverseGeocodeService';
import { useLocationAddress } from './useLocationAddress';

export interface VisitLocation {
  /**
   * Both in decimal degrees, south and west negative; they go unrounded into the map address and
   * the address lookup.
   */
  readonly latitude: number;
  readonly longitude: number;
  /** Metres */
  readonly accuracy?: number;
}

export interface LocationValidationModalProps {
  /**
   * Null puts the dialog into its waiting state, whatever isLoading says.
   */
  readonly location: VisitLocation | null;
  /** A first, coarse position that is still being refined. */
  readonly isProvisional?: boolean;
  readonly isLoading?: boolean;
  readonly onConfirm: (location: VisitLocation) => void;
  /**
   * Receives the location held at the moment of closing, or null when none had come yet, so the
   * owner can tell an answer from a wait that was given up.
   */
  readonly onClose: (location: VisitLocation | null) => void;
  /** Settles when a new position was taken. Without it the place can only be looked at. */
  readonly onRetry?: () => Promise<void>;
}

/**
 * Taken from the keys of the texts, so a phase can't exist without its wording.
 */
type WaitingPhase = keyof typeof WAITING_TEXTS;

const WAITING_TEXTS = {
  initial: 'Getting your location…',
  slow: 'Still searching — GPS is slower indoors.',
  verySlow: 'Taking longer than usual — you can retry.',
} as const;
const SLOW_AFTER_MS = 5_000;
/**
 * Counted from the start of the wait like the 5 seconds above, not from the slow phase: the texts
 * change at 5 s and at 15 s. Reaching this phase also unlocks the retry button while there is no
 * place yet.
 */
const VERY_SLOW_AFTER_MS = 15_000;
const MAP_URL = 'https://www.openstreetmap.org/';
const MAP_TEXTS = {
  failureTitle: 'Unable to Open Maps',
  failureMessage: 'No maps app on this device could open the session location.',
};

const log = logger.child('LocationValidationModal');

export function LocationValidationModal(props: LocationValidationModalProps) {
  const { location, isProvisional = false, onConfirm, onClose } = props;
  // Confirming is blocked as long as this holds, so onConfirm gets a real location. A provisional
  // one doesn't count as loading and can be confirmed at once.
  const isLoading = (props.isLoading ?? false) || location === null;
  const palette = usePalette();
  const phase = useWaitingPhase(isLoading);
  const { address, isFetching } = useLocationAddress(location);
  // Covers just the retry started from this dialog. It blocks both a second retry and the
  // confirmation, since the place on view is about to be replaced.
  const [isRetrying, setIsRetrying] = useState(false);
  // Shared by the close button and the modal's own close request, such as the back button on
  // Android. A press on the scrim does nothing, so a stray tap beside the dialog can't dismiss it.
  const close = () => onClose(location);
  // A failure ends in the log and leaves the place and the dialog as they were. As the promise
  // doesn't reject for it, the button may drop it with void.
  const retry = async () => {
    setIsRetrying(true);
    try {
      // Awaited, so that the hourglass stays until the new position was taken. Without an onRetry
      // this is a no-op, and the button is disabled in that case anyway.
      await props.onRetry?.();
    } catch (error) {
      log.note('Location retry failed', error);
    } finally {
      // In finally, because after a failed retry the button and the confirmation have to work
      // again.
      setIsRetrying(false);
    }
  };
  return (
    <AppModal transparent animationType="fade" onRequestClose={close}>
      <View testID="evv-location-overlay" style={styles.overlay}>
        <Scrim color={palette.modalOverlay} onPress={() => {}} />
        <View testID="evv-location-dialog" style={[styles.dialog, { backgroundColor: palette.surface }]}>
          <View style={styles.header}>
            <Text accessibilityRole="header" style={[styles.title, { color: palette.text }]}>
              Verify Your Location
            </Text>
            <HeaderButton
              label="Retry location"
              icon={isRetrying ? 'hourglass' : 'refresh'}
              disabled={!props.onRetry || isRetrying || (isLoading && phase !== 'verySlow')}
              onPress={() => void retry()}
            />
            <HeaderButton label="Close" icon="close" onPress={close} />
          </View>
          <ScrollView contentContainerStyle={styles.body}>
            <MapBox
              {...{ location, isLoading, isProvisional, address, palette }}
              canRetry={props.onRetry !== undefined}
            />
            <AddressLine {...{ location, isFetching, address, palette }} />
            {location ? (
              <Coordinates location={location} palette={palette} />
            ) : (
              <Text testID="evv-location-awaiting" style={[styles.detail, { color: palette.textSecondary }]}>
                {WAITING_TEXTS[phase]}
              </Text>
            )}
          </ScrollView>
          <PrimaryActionButton
            label="Confirm Location"
            accessibilityLabel="Confirm location"
            disabled={isRetrying || isLoading}
            onPress={() => location && onConfirm(location)}
          />
        </View>
      </View>
    </AppModal>
  );
}

/**
 * Tells how long the present wait has lasted, in three steps. The timers depend on isLoading
 * alone: new props during a wait don't restart them, and a retry that leaves the place null stays
 * in the very slow phase.
 */
function useWaitingPhase(isLoading: boolean): WaitingPhase {
  const [phase, setPhase] = useState<WaitingPhase>('initial');
  useEffect(() => {
    // Nothing to time once there is a place; the cleanup of the wait before has already put the
    // phase back.
    if (!isLoading) return undefined;
    const timers = [
      setTimeout(() => setPhase('slow'), SLOW_AFTER_MS),
      setTimeout(() => setPhase('verySlow'), VERY_SLOW_AFTER_MS),
    ];
    // Runs when the wait ends and on unmount. Without the reset, a second wait would open with the
    // text of the last one and offer the retry at once; without the clearing, an old timer could
    // change the phase after the place has come.
    return () => {
      for (const timer of timers) clearTimeout(timer);
      setPhase('initial');
    };
  }, [isLoading]);
  return phase;
}

interface HeaderButtonProps {
  readonly label: string;
  readonly icon: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/**
 * The disabled state goes to the touchable, to the accessibility state and to the colour, so that
 * it can be neither pressed nor mistaken for active.
 */
function HeaderButton({ label, icon, disabled = false, onPress }: HeaderButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={styles.headerButton}
    >
      <Icon name={icon} size={22} color={disabled ? palette.textTertiary : palette.primaryTextStrong} />
    </Touchable>
  );
}

/**
 * The two may be out of step for a moment: while the address of a new location is being fetched,
 * the one before it is still passed.
 */
interface PlaceProps {
  readonly location: VisitLocation | null;
  readonly address: ReverseGeocodedAddress | null;
  readonly palette: ThemePalette;
}

interface MapBoxProps extends PlaceProps {
  readonly isLoading: boolean;
  readonly isProvisional: boolean;
  /**
   * Whether a retry exists at all, not whether it can be pressed right now.
   */
  readonly canRetry: boolean;
}

function MapBox({ location, isLoading, isProvisional, canRetry, address, palette }: MapBoxProps) {
  // The warning asks for a retry, so it needs one to exist, and it waits until the position is
  // final, as refining may still bring the number. A null address means not known yet or not
  // found, which is no ground for it; an address with a missing or empty house number is.
  const lacksNumber = canRetry && !isLoading && !isProvisional && address !== null && !address.houseNumber;
  const color = palette.warningTextOnTint;
  return (
    <Pressable
      role="button"
      accessibilityLabel="Location map"
      accessibilityHint="Opens the map application to view this location"
      onPress={() => location && openMap(location)}
      style={[styles.map, { backgroundColor: palette.surfaceSecondary, borderColor: palette.separator }]}
    >
      {isProvisional && location ? (
        <Text style={[styles.badge, { color, backgroundColor: palette.warningBackgroundSoft }]}>
          Approximate — refining
        </Text>
      ) : null}
      {isLoading ? (
        <Spinner size="large" color={palette.primary} />
      ) : (
        <>
          <Icon name="location" size={64} color={palette.primary} />
          <Text style={[styles.detail, { color: palette.textSecondary }]}>Tap to view on map</Text>
        </>
      )}
      {lacksNumber ? (
        <Text style={[styles.warning, { color, backgroundColor: palette.warningBackgroundSoft }]}>
          Street number could not be determined — tap refresh to retry the location.
        </Text>
      ) : null}
    </Pressable>
  );
}

/**
 * For 40.7128 and -74.006 the address ends in ?mlat=40.7128&mlon=-74.006#map=19/40.7128/-74.006.
 * The query sets the marker; the part after the hash centres the map on the same point at zoom 19,
 * so both are needed.
 */
function openMap({ latitude, longitude }: VisitLocation): void {
  const marker = `mlat=${latitude}&mlon=${longitude}`;
  void openExternalUrl(`${MAP_URL}?${marker}#map=19/${latitude}/${longitude}`, MAP_TEXTS);
}

function AddressLine({
  location,
  address,
  isFetching,
  palette,
}: PlaceProps & { readonly isFetching: boolean }) {
  // The spinner shows only while there is no address at all; an earlier one stays on view during
  // the next lookup, which avoids flicker. If the lookup fails, this line is empty and the
  // coordinates below still tell the place.
  if (!location || !address) return isFetching ? <Spinner size="small" color={palette.primary} /> : null;
  const { latitude, longitude } = location;
  return (
    <Text style={[styles.address, { color: palette.text }]}>
      {ReverseGeocodeService.formatLocationDisplay(address, latitude, longitude)}
    </Text>
  );
}

function Coordinates({
  location,
  palette,
}: {
  readonly location: VisitLocation;
  readonly palette: ThemePalette;
}) {
  // The accuracy line is left out for undefined alone: 0 is shown as ±0 m, and 12.6 is rounded to
  // ±13 m.
  const { latitude, longitude, accuracy } = location;
  const style = [styles.detail, { color: palette.textSecondary }];
  return (
    <>
      <Text style={style}>{formatCoordinates(latitude, longitude)}</Text>
      {accuracy === undefined ? null : <Text style={style}>{`Accuracy: ±${Math.round(accuracy)} m`}</Text>}
    </>
  );
}

const styles = StyleSheet.create({
  overlay: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  dialog: {
    width: '100%',
    maxWidth: 500,
    maxHeight: '100%',
    borderRadius: borderRadius.md,
    padding: spacing.md,
    gap: spacing.smd,
  },
  header: { flexDirection: 'row', alignItems: 'center' },
  title: { ...typography.title3, flex: 1 },
  headerButton: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  body: { gap: spacing.sm, paddingBottom: spacing.xs },
  map: {
    height: 260,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    borderWidth: 1,
    borderRadius: borderRadius.smd,
    overflow: 'hidden',
  },
  badge: {
    ...typography.caption1,
    position: 'absolute',
    top: spacing.sm,
    left: spacing.sm,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
    borderRadius: borderRadius.xs,
  },
  warning: {
    ...typography.caption1,
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    padding: spacing.sm,
    textAlign: 'center',
  },
  address: { ...typography.headline, textAlign: 'center' },
  detail: { ...typography.subhead, textAlign: 'center' },
});
