import { ActivityIndicator, type ActivityIndicatorProps } from 'react-native';

/** The platform's activity indicator with the name that the page wants for a progress bar. */
export function Spinner(props: ActivityIndicatorProps) {
  return <ActivityIndicator accessibilityLabel="Loading" {...props} />;
}
