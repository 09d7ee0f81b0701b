import { LayoutAnimation } from 'react-native';

/** Called right before a state change that opens, closes or resizes something, so that the change moves smoothly. */
export function animateNextLayout(): void {
  LayoutAnimation.configureNext(LayoutAnimation.Presets.easeInEaseOut);
}
