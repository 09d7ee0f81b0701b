// The chosen service with how much of its time is used.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  INCLUDES_SCHEDULED_SESSIONS_TEXT,
  keepDurationUnitsTogether,
} from '../../../../services/sessions/editing/serviceUtilization';
import type { ServicePickerItem } from '../form/formItems';
import type { SessionFormModel } from '../form/useSessionForm';
import { utilizationOf } from '../form/utilizationOf';
import { serviceDisplayName } from '../pickers/serviceNames';
import { UtilizationBar } from '../UtilizationBar';
import { FieldRow } from './FieldRow';

const MINIMUM_BAR_PERCENT = 1;

/**
 * The row and the card below it can show two versions of the same service: the row names the one
 * held in the form, the card prefers the item of the current list with the same id. Without a
 * service there is no card.
 */
export function ServiceRow({ form }: { readonly form: SessionFormModel }) {
  const { values, locks, choices, rules, pickers } = form;
  const { date, learner, service } = values;
  // The learner is checked first: with neither learner nor date the prompt asks for the learner,
  // and only with a learner in place does it ask for the date.
  const missing = learner ? 'Select a date first' : 'Select a learner first';
  // A lock counts only once there is a service, so a locked but empty row can still be filled.
  // Data in the encounter bars the change in either case; as long as there are no rules, that bar
  // doesn't apply.
  const isChangeable = !rules?.encounterHasData && !(locks.service && service);
  const isEnabled = Boolean(date && learner && isChangeable);
  // A locked service stays when the day changes; what is used of it is another day's then.
  const onThisDay = choices.services.items.find(({ id }) => id === service?.id) ?? service;
  return (
    <FieldRow
      label="Service"
      value={service && serviceDisplayName(service, choices.services.items)}
      prompt={isEnabled ? 'Select service' : missing}
      isEnabled={isEnabled}
      isLoading={choices.services.isLoading}
      isLocked={locks.service}
      onPress={() => pickers.show('service')}
    >
      {onThisDay ? <UtilizationCard service={onThisDay} /> : null}
    </FieldRow>
  );
}

/**
 * All texts and the bar come from one utilizationOf result, so they can't disagree. The note about
 * scheduled sessions needs a current amount above zero; with 0 the card ends at the bar.
 */
function UtilizationCard({ service }: { readonly service: ServicePickerItem }) {
  const palette = usePalette();
  const utilization = utilizationOf(service);
  const text = [typography.caption1, { color: palette.textSecondary }];
  return (
    <View style={styles.card}>
      <View testID="utilization-header" style={styles.header}>
        <Text style={text}>{keepDurationUnitsTogether(utilization.leftTopTitle)}</Text>
        <Text style={text}>{keepDurationUnitsTogether(utilization.rightTitle)}</Text>
      </View>
      {utilization.leftBottomTitle ? <Text style={text}>{utilization.leftBottomTitle}</Text> : null}
      <UtilizationBar utilization={utilization} minimumPercent={MINIMUM_BAR_PERCENT} />
      {utilization.current > 0 ? <Text style={text}>{INCLUDES_SCHEDULED_SESSIONS_TEXT}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: spacing.xs },
  header: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.sm },
});
