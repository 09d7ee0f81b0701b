/*
 * Lists the chosen intervention techniques in a row and opens a sheet of check rows to change
 * them. Each tap in the sheet reports the whole new list of ids at once, so Done merely closes the
 * sheet and there is nothing to cancel. The choice itself is held by the caller.
 */
import { useState } from 'react';
import { ScrollView } from 'react-native';
import type { ConceptOption } from '../../../../queries/targets/targetConfigurationForm';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { CheckRow } from '../pickers/CheckRow';
import { ChoiceSheet } from '../pickers/ChoiceSheet';

export interface TechniquesFieldProps {
  readonly techniqueIds: readonly string[];
  readonly techniques: readonly ConceptOption[];
  readonly isEditable: boolean;
  readonly onChange: (techniqueIds: readonly string[]) => void;
}

const LABEL = 'Intervention Techniques';

export function TechniquesField({ techniqueIds, techniques, isEditable, onChange }: TechniquesFieldProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Ids are matched with idsEqual throughout, here and when one is taken out, so a technique that
  // shows as checked can also be unchecked.
  const isChosen = (id: string) => techniqueIds.some((chosen) => idsEqual(chosen, id));
  // Names stand in the order of the offered list, not in the order of choice. A chosen id that is
  // not offered, as while the list is still empty, has no name here but stays in techniqueIds.
  const names = techniques.filter(({ id }) => isChosen(id)).map(({ label }) => label);
  // With a and b chosen, a tap on a reports b alone, and a tap on c reports a, b, c.
  const toggle = (id: string) =>
    onChange(isChosen(id) ? techniqueIds.filter((other) => !idsEqual(other, id)) : [...techniqueIds, id]);
  const close = () => setIsOpen(false);
  return (
    <>
      <ConfigurationRow
        label={LABEL}
        value={names.join('\n') || 'Select'}
        valueFlex
        alignTop={names.length > 1}
        disabled={!isEditable}
        onPress={() => setIsOpen(true)}
        accessibilityLabel={`${LABEL}: ${names.join(', ') || 'none'}`}
      />
      <ChoiceSheet
        visible={isOpen}
        title={LABEL}
        onClose={close}
        closeLabel={null}
        action={{ label: 'Done', onPress: close }}
      >
        <ScrollView>
          {techniques.map(({ id, label }) => (
            <CheckRow key={id} label={label} isChecked={isChosen(id)} onPress={() => toggle(id)} />
          ))}
        </ScrollView>
      </ChoiceSheet>
    </>
  );
}
