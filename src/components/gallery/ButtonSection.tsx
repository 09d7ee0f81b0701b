/*
 * Shows the kit's buttons side by side in their normal, disabled and loading states, as far as a
 * sample sets them. Nothing here keeps state: the samples are fixed, and their handlers are all
 * the same shared placeholder. The variants of Button come from a list, one row each, while the
 * other samples are written out. The floating button and the bottom bar share one box, as they are
 * made to lie over a page.
 */
import { StyleSheet, View } from 'react-native';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { ActionMenuButton } from '../buttons/ActionMenuButton';
import { Button, type ButtonVariant } from '../buttons/Button';
import { FadingBottomBar } from '../buttons/FadingBottomBar';
import { FloatingAddButton } from '../buttons/FloatingAddButton';
import { PrimaryActionButton } from '../buttons/PrimaryActionButton';
import { SmallButton } from '../buttons/SmallButton';
import { GallerySection, Sample } from './GallerySection';
import { MENU_ACTIONS, nothing } from './samples';

/**
 * Each name serves as key, label and variant of its row, and the rows follow this order. The type
 * accepts an incomplete list, so a new variant has to be added here by hand.
 */
const VARIANTS: readonly ButtonVariant[] = ['primary', 'secondary', 'ghost', 'destructive'];

export function ButtonSection() {
  // Button takes the scheme as a prop, so it is read once here and handed to each of them.
  const scheme = useAppColorScheme();
  return (
    <GallerySection title="Buttons">
      <Sample name="PrimaryActionButton" width={320}>
        <PrimaryActionButton label="Start Session" onPress={nothing} />
        <PrimaryActionButton label="Start Session" disabled onPress={nothing} />
        <PrimaryActionButton label="Save" loading loadingLabel="Saving…" onPress={nothing} />
      </Sample>
      <Sample name="SmallButton" width={320}>
        <SmallButton label="Not now" onPress={nothing} />
        <SmallButton label="Not now" disabled onPress={nothing} />
      </Sample>
      <Sample name="Button, in the app's scheme">
        {VARIANTS.map((variant) => (
          <View key={variant} style={styles.row}>
            <Button label={variant} variant={variant} scheme={scheme} onPress={nothing} />
            <Button label={variant} variant={variant} scheme={scheme} disabled onPress={nothing} />
            <Button
              label={variant}
              variant={variant}
              scheme={scheme}
              loading
              loadingLabel="Saving…"
              onPress={nothing}
            />
          </View>
        ))}
      </Sample>
      <Sample name="ActionMenuButton" onLight>
        <ActionMenuButton actions={MENU_ACTIONS} onSelect={nothing} accessibilityLabel="More options" />
      </Sample>
      <Sample name="FloatingAddButton, FadingBottomBar" width={320}>
        <View style={styles.floor}>
          <FloatingAddButton onPress={nothing} />
          <FadingBottomBar>
            <PrimaryActionButton label="Review Session Note" onPress={nothing} />
          </FadingBottomBar>
        </View>
      </Sample>
    </GallerySection>
  );
}

/**
 * The floor gives the floating button and the bar a small page of their own, and cuts off what
 * reaches beyond its height of 180.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 8 },
  floor: { height: 180, overflow: 'hidden' },
});
