/*
 * Draws one service as a row: a pressable part with the name, the time used and a bar, and below
 * it the sessions that used the time. One utilization object, worked out from the service, feeds
 * the texts, the bar and the spoken hint, so they all speak of the same numbers. The whole list
 * comes along only to find out whether another service has the same name. The row keeps no state;
 * a press hands the service to onChoose, and the parent says which row is selected.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import {
  keepDurationUnitsTogether,
  serviceUtilizationText,
} from '../../../../services/sessions/editing/serviceUtilization';
import { capitalizeFirst } from '../../../../shared/text/typedText';
import type { ServicePickerItem } from '../form/formItems';
import { utilizationOf } from '../form/utilizationOf';
import { UtilizationBar } from '../UtilizationBar';
import { duplicateNameProcedureCode, serviceDisplayName } from './serviceNames';
import { UsedSessions } from './UsedSessions';

interface ServicePickerRowProps {
  readonly service: ServicePickerItem;
  /** Those of the list: two of one name show their codes. */
  readonly services: readonly ServicePickerItem[];
  readonly isSelected: boolean;
  readonly onChoose: (service: ServicePickerItem) => void;
}

const MINIMUM_BAR_PERCENT = 2;

/**
 * The memo compares props shallowly, so a new services array or a new onChoose renders the row
 * again even if its own service is unchanged.
 */
export const ServicePickerRow = memo(function ServicePickerRow(props: ServicePickerRowProps) {
  const { service, services, isSelected, onChoose } = props;
  const palette = usePalette();
  const utilization = utilizationOf(service);
  // Null when the name is unique in the list or the code is blank, and then no code line is drawn.
  // The spoken label applies the same rule through serviceDisplayName, giving "ABA Therapy · A"
  // for a shared name.
  const procedureCode = duplicateNameProcedureCode(service, services);
  const quiet = [typography.caption1, { color: palette.textSecondary }];
  // UsedSessions stands beside the Touchable and not inside it, so opening the section doesn't
  // choose the service. It is left out when usedItems is absent or empty.
  return (
    <View style={[styles.row, { backgroundColor: palette.surface, borderBottomColor: palette.separator }]}>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`Select service ${serviceDisplayName(service, services)}`}
        accessibilityHint={serviceUtilizationText(utilization.current, utilization.maximum)}
        accessibilityState={{ selected: isSelected }}
        onPress={() => onChoose(service)}
        style={styles.choice}
      >
        <View style={styles.details}>
          <Text style={[typography.headline, { color: palette.text }]}>{service.name}</Text>
          {procedureCode ? <Text style={quiet}>{procedureCode}</Text> : null}
          <View style={styles.usage}>
            <Text style={[styles.used, quiet]}>{keepDurationUnitsTogether(utilization.leftTopTitle)}</Text>
            <Text style={quiet}>{capitalizeFirst(keepDurationUnitsTogether(utilization.rightTitle))}</Text>
          </View>
          {utilization.leftBottomTitle ? <Text style={quiet}>{utilization.leftBottomTitle}</Text> : null}
          <UtilizationBar utilization={utilization} minimumPercent={MINIMUM_BAR_PERCENT} />
        </View>
        {isSelected ? <Icon name="checkmark" size={22} color={palette.primary} /> : null}
      </Touchable>
      {service.usedItems?.length ? <UsedSessions sessions={service.usedItems} /> : null}
    </View>
  );
});

/**
 * In the usage line only the used text may shrink, so a long one wraps while the text on the right
 * keeps its width.
 */
const styles = StyleSheet.create({
  row: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  choice: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
  details: { flex: 1, minWidth: 0, gap: spacing.xs },
  usage: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.sm },
  used: { flexShrink: 1 },
});
