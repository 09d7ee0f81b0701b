// Style properties by which react-native-web lets the page itself animate an element.
import 'react-native';

type PageKeyframes = Readonly<Record<string, object>>;

declare module 'react-native' {
  interface ViewStyle {
    animationKeyframes?: PageKeyframes | readonly PageKeyframes[] | undefined;
    animationDuration?: string | undefined;
    animationDelay?: string | undefined;
    animationIterationCount?: number | 'infinite' | undefined;
    animationTimingFunction?: string | undefined;
    transformOrigin?: string | undefined;
  }
}
