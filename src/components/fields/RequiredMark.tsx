import { Text } from 'react-native';
import { lightTheme } from '../../ground/theme/themeTokens';

/** Stands right after the label of a field that must be filled in. */
export function RequiredMark() {
  return (
    <Text testID="required-mark" role="img" accessibilityLabel="required" style={STYLE}>
      *
    </Text>
  );
}

const STYLE = { fontWeight: '700', color: lightTheme.statusIncomplete } as const;
