// Fields of a configured note under one another, with their answers out of the note's. Without `onAnswer` they only show
// them.
import { memo } from 'react';
import { View } from 'react-native';
import { shallow } from 'zustand/shallow';
import {
  detailKey,
  fmtKey,
  type NoteResponse,
  type NoteResponses,
} from '../../../services/notes/fields/noteResponses';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';
import { ConfiguredFieldInput, type FieldInputProps } from './ConfiguredFieldInput';
import { detailTexts } from './typedAnswers';

/** Gets nothing when the answer was taken back. */
export type AnswerChange = (key: string, value: NoteResponse | undefined) => void;

export interface ConfiguredFieldListProps {
  readonly fields: readonly ConfiguredField[];
  readonly responses: NoteResponses;
  readonly onAnswer?: AnswerChange;
  readonly items?: SessionDataSentences;
  /** The one field is shown without its label. */
  readonly singleField?: boolean;
  readonly sectionTitle?: string;
  readonly testID?: string;
}

export function ConfiguredFieldList(props: ConfiguredFieldListProps) {
  const { fields, responses, onAnswer, items, singleField, sectionTitle, testID } = props;
  return (
    <View testID={testID}>
      {fields.map((field) => (
        <ListedField
          key={field.id}
          field={field}
          value={responses[field.id]}
          onAnswer={onAnswer}
          hideLabel={singleField}
          items={items}
          fmt={responses[fmtKey(field.id)]}
          details={detailTexts(field, responses)}
          sectionTitle={sectionTitle}
        />
      ))}
    </View>
  );
}

type ListedFieldProps = Omit<FieldInputProps, 'onChange' | 'onFmtChange' | 'onDetailChange'> &
  Pick<ConfiguredFieldListProps, 'onAnswer'>;

/** Drawn anew with its own answer only: typing into one field of a long note leaves the others alone. */
const ListedField = memo(({ onAnswer, ...props }: ListedFieldProps) => {
  const { id } = props.field;
  const answers = (key: string) => onAnswer && ((value?: NoteResponse) => onAnswer(key, value));
  return (
    <ConfiguredFieldInput
      {...props}
      onChange={answers(id)}
      onFmtChange={answers(fmtKey(id))}
      onDetailChange={onAnswer && ((option, text) => onAnswer(detailKey(id, option), text))}
    />
  );
}, isSameField);

/** The texts under options are gathered anew each time. */
function isSameField(
  { details: detailsBefore, ...before }: ListedFieldProps,
  { details, ...props }: ListedFieldProps,
): boolean {
  return shallow(before, props) && shallow(detailsBefore, details);
}
