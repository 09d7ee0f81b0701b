// The page's form of a web view: a frame that shows an address, or a document given as HTML.
import { type CSSProperties, useEffect, useRef } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { useEventCallback } from '../hooks/useEventCallback';

export interface WebViewFrameProps {
  readonly source: { readonly uri: string } | { readonly html: string };
  readonly accessibilityLabel: string;
  readonly onLoadStart?: () => void;
  readonly onLoadEnd?: () => void;
  readonly onError?: () => void;
  /** With `injectedJavaScript` it is told the height of the document, after each load and whenever that changes. */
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

  const reportHeight = useEventCallback((body: HTMLElement) =>
    props.onMessage?.({ nativeEvent: { data: String(body.scrollHeight) } }),
  );
  const resizes = useRef<ResizeObserver | null>(null);
  useEffect(() => () => resizes.current?.disconnect(), []);

  const endLoad = () => {
    resizes.current?.disconnect();
    const body = props.onMessage && props.injectedJavaScript ? documentBody(frame.current) : null;
    if (body) {
      reportHeight(body);
      // A narrower window makes the text longer: without a scroll bar its end would be out of reach.
      if (globalThis.ResizeObserver) {
        resizes.current = new ResizeObserver(() => reportHeight(body));
        resizes.current.observe(body);
      }
    }
    props.onLoadEnd?.();
  };
  return (
    <View testID={props.testID} style={props.style}>
      <iframe
        ref={frame}
        title={props.accessibilityLabel}
        {...('uri' in source ? { src: source.uri } : { srcDoc: source.html, sandbox: READ_ONLY })}
        scrolling={scrollEnabled ? undefined : 'no'}
        onLoad={endLoad}
        onError={() => props.onError?.()}
        style={scrollEnabled ? FILLING : { ...FILLING, overflow: 'hidden' }}
      />
    </View>
  );
}

/** Another site's document can't be read. */
function documentBody(frame: HTMLIFrameElement | null): HTMLElement | null {
  try {
    return frame?.contentDocument?.body ?? null;
  } catch {
    return null;
  }
}

/**
 * A document may frame a page of the application: without its scripts that doesn't start there, and can't take the place of the
 * document. The height stays readable.
 */
const READ_ONLY = 'allow-same-origin';

const FILLING: CSSProperties = { width: '100%', height: '100%', border: 0 };
