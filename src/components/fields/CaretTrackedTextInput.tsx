// The text input of multi-line fields: it reports to the scroll area around it, which keeps the caret visible.
// Outside such an area it is a plain text input.
import { type Ref, useCallback, useContext, useId, useRef } from 'react';
import { StyleSheet, TextInput, type TextInputProps } from 'react-native';
import { assignRef } from '../page/assignRef';
import { setAriaDescription } from '../page/setAriaDescription';
import { CaretRegistrationContext } from './caretRegistration';

export interface CaretTrackedTextInputProps extends TextInputProps {
  readonly caretLineHeight?: number;
  readonly ref?: Ref<TextInput>;
}

/**
 * The caller's props are spread first, so the handlers below replace the caller's and have to pass
 * each event on themselves.
 */
export function CaretTrackedTextInput({ caretLineHeight, ref, ...props }: CaretTrackedTextInputProps) {
  const register = useContext(CaretRegistrationContext);
  const id = useId();
  const typed = useRef(false);
  // A controlled input reports the length of its value. An uncontrolled one counts its default
  // text until the first change, and after that the length is unknown here, hence undefined.
  const textLength = props.value?.length ?? (typed.current ? undefined : (props.defaultValue?.length ?? 0));
  // Without a surrounding area there is no handle, and each `handle?.` call below does nothing.
  // Single-line inputs pass no line height.
  const handle = register?.(
    id,
    textLength,
    props.multiline ? (lineHeightOf(props) ?? caretLineHeight) : undefined,
  );

  const setNode = handle?.setNode;
  const { accessibilityHint } = props;
  // React detaches and reattaches a ref whose function changes, so this one changes only with its
  // three inputs. Depending on the whole handle could renew it more often.
  const attach = useCallback(
    (node: TextInput | null) => {
      setNode?.(node);
      setAriaDescription(node, accessibilityHint);
      assignRef(ref, node);
    },
    [setNode, accessibilityHint, ref],
  );
  return (
    <TextInput
      {...props}
      ref={attach}
      onFocus={(event) => {
        handle?.onFocus();
        props.onFocus?.(event);
      }}
      onBlur={(event) => {
        handle?.onBlur();
        props.onBlur?.(event);
      }}
      onChangeText={(text) => {
        // A ref is enough, since it is read at the next render and needs none of its own.
        typed.current = true;
        handle?.onChangeText();
        props.onChangeText?.(text);
      }}
      onSelectionChange={(event) => {
        handle?.onSelectionChange();
        props.onSelectionChange?.(event);
      }}
      onContentSizeChange={(event) => {
        handle?.onContentSizeChange();
        props.onContentSizeChange?.(event);
      }}
    />
  );
}

function lineHeightOf({ style }: TextInputProps): number | undefined {
  return StyleSheet.flatten(style)?.lineHeight;
}
