// Keeps content clear of the device's bottom safe area.
import type { ReactNode } from 'react';
import { Platform, type StyleProp, View, type ViewStyle } from 'react-native';
import { SafeAreaView, useSafeAreaInsets } from 'react-native-safe-area-context';
import { useIsDesktop } from '../page/layoutHooks';

export interface BottomSafeAreaProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly padding?: number;
  /** Adds the inset to the padding, or takes the larger of the two. */
  readonly mode?: 'additive' | 'maximum';
  readonly children?: ReactNode;
}

export function BottomSafeArea({ style, padding = 0, mode = 'additive', children }: BottomSafeAreaProps) {
  const { bottom } = useSafeAreaInsets();
  const isDesktop = useIsDesktop();
  if (Platform.OS === 'ios' && !isDesktop) {
    return (
      <SafeAreaView edges={{ bottom: mode }} style={[style, { paddingBottom: padding }]}>
        {children}
      </SafeAreaView>
    );
  }
  const paddingBottom = mode === 'additive' ? bottom + padding : Math.max(bottom, padding);
  return <View style={[style, { paddingBottom }]}>{children}</View>;
}
