// Keeps its content above the on-screen keyboard. Phones pad the container by what the keyboard covers of it;
// everywhere else the platform's own view does the job.

import { useRef, useState } from 'react';
import {
  KeyboardAvoidingView,
  type KeyboardAvoidingViewProps,
  type LayoutChangeEvent,
  Platform,
  View,
} from 'react-native';
import { useKeyboardInset } from '../page/keyboard';

const IS_PHONE_SYSTEM = Platform.OS === 'android' || Platform.OS === 'ios';

export const KeyboardAvoidingContainer = IS_PHONE_SYSTEM ? PaddedContainer : KeyboardAvoidingView;

function PaddedContainer({ style, onLayout, children, ...props }: KeyboardAvoidingViewProps) {
  const view = useRef<View>(null);
  const [height, setHeight] = useState(0);
  const covered = useKeyboardInset(view, true, height, true);
  const measure = (event: LayoutChangeEvent) => {
    setHeight(event.nativeEvent.layout.height);
    onLayout?.(event);
  };
  return (
    <View {...props} ref={view} onLayout={measure} style={[style, covered > 0 && { paddingBottom: covered }]}>
      {children}
    </View>
  );
}
