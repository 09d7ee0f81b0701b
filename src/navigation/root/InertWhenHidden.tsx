import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { View } from 'react-native';

export interface InertWhenHiddenProps {
  readonly hidden: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

/** While hidden behind a cover, nothing inside takes focus, clicks or the reading of assistive technology. */
export function InertWhenHidden({ hidden, style, children }: InertWhenHiddenProps) {
  return (
    <View aria-hidden={hidden || undefined} inert={hidden} style={style}>
      {children}
    </View>
  );
}
