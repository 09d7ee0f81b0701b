import { type StyleProp, Text, type TextProps, type TextStyle } from 'react-native';

export interface SelectableTextProps {
  readonly children?: string | number | null;
  readonly style?: StyleProp<TextStyle>;
  readonly numberOfLines?: number;
  readonly ellipsizeMode?: TextProps['ellipsizeMode'];
  /** Only when the value should be spoken otherwise than it reads. */
  readonly accessibilityLabel?: string;
}

/** A value that the user may want to select and copy. */
export function SelectableText({ children, style, accessibilityLabel, ...props }: SelectableTextProps) {
  return (
    <Text
      selectable
      role={accessibilityLabel ? 'img' : undefined}
      accessibilityLabel={accessibilityLabel}
      {...props}
      style={[SELECTABLE, style]}
    >
      {children}
    </Text>
  );
}

const SELECTABLE = { userSelect: 'text' } as const;
