// The page's form of a web view: a frame that shows an address, or a document given as HTML.
import type { CSSProperties } from 'react';
import { useEffect, useRef } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { View } from 'react-native';
import { useEventCallback } from '../hooks/useEventCallback';

export interface WebViewFrameProps {
  readonly source: { readonly uri: string } | { readonly html: string };
  readonly accessibilityLabel: string;
  readonly onLoadStart?: () => void;
  readonly onLoadEnd?: () => void;
  readonly onError?: () => void;
  /** With `injectedJavaScript` it is told the height of the document, once for each load. */
  readonly onMessage?: (event: { readonly nativeEvent: { readonly data: string } }) => void;
  readonly injectedJavaScript?: string;
  readonly scrollEnabled?: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly testID?: string;
}

export function WebViewFrame({ source, scrollEnabled = true, ...props }: WebViewFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const content = 'uri' in source ? source.uri : source.html;
  const startLoad = useEventCallback(() => props.onLoadStart?.());
  // biome-ignore lint/correctness/useExhaustiveDependencies: new content is a new load
  useEffect(startLoad, [content, startLoad]);

  const endLoad = () => {
    if (props.onMessage && props.injectedJavaScript) {
      const height = documentHeight(frame.current);
      if (height !== undefined) props.onMessage({ nativeEvent: { data: String(height) } });
    }
    props.onLoadEnd?.();
  };
  return (
    <View testID={props.testID} style={props.style}>
      <iframe
        ref={frame}
        title={props.accessibilityLabel}
        {...('uri' in source ? { src: source.uri } : { srcDoc: source.html })}
        scrolling={scrollEnabled ? undefined : 'no'}
        onLoad={endLoad}
        onError={() => props.onError?.()}
        style={scrollEnabled ? FILLING : { ...FILLING, overflow: 'hidden' }}
      />
    </View>
  );
}

/** Another site's document can't be read. */
function documentHeight(frame: HTMLIFrameElement | null): number | undefined {
  try {
    return frame?.contentDocument?.body.scrollHeight;
  } catch {
    return undefined;
  }
}

const FILLING: CSSProperties = { width: '100%', height: '100%', border: 0 };
