// Fields of a configured note under one another, with their answers out of the note's. Without `onAnswer` they only show
// them.
import { View } from 'react-native';
import {
  detailKey,
  fmtKey,
  type NoteResponse,
  type NoteResponses,
} from '../../../services/session/notes/fields/noteResponses';
import type { SessionDataSentences } from '../../../services/session/notes/narrative/sessionDataSentences';
import type { ConfiguredField } from '../../../services/session/notes/template/configuredNoteTemplate';
import { ConfiguredFieldInput } from './ConfiguredFieldInput';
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
  const answers = (key: string) => onAnswer && ((value?: NoteResponse) => onAnswer(key, value));
  return (
    <View testID={testID}>
      {fields.map((field) => (
        <ConfiguredFieldInput
          key={field.id}
          field={field}
          value={responses[field.id]}
          onChange={answers(field.id)}
          hideLabel={singleField}
          items={items}
          fmt={responses[fmtKey(field.id)]}
          onFmtChange={answers(fmtKey(field.id))}
          details={detailTexts(field, responses)}
          onDetailChange={onAnswer && ((option, text) => onAnswer(detailKey(field.id, option), text))}
          sectionTitle={sectionTitle}
        />
      ))}
    </View>
  );
}
