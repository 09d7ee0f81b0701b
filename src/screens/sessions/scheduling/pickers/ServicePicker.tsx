// The list of the services that a learner may have on the form's day, each with how much of its time is used.

import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ModalHeader } from '../../../../components/modals/ModalHeader';
import { useIsDesktop } from '../../../../components/page/layoutHooks';
import { HEADER_MAX_FONT_SCALE } from '../../../../ground/theme/layoutConstants';
import type { ServicePickerItem } from '../form/formItems';
import { PickerFrame, type PickerListProps } from './PickerFrame';
import { ServicePickerRow } from './ServicePickerRow';

export interface ServicePickerProps extends PickerListProps<ServicePickerItem> {
  /**
   * Compared with each service's id; when it is undefined, no row is marked.
   */
  readonly selectedId?: string;
}

const SEARCH_TEXT = 'Search services';

export function ServicePicker(props: ServicePickerProps) {
  const { items, selectedId, emptyTitle = 'No services available', onSelect, onClose } = props;
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  const choose = useEventCallback((service: ServicePickerItem) => {
    onSelect(service);
    onClose();
  });
  // Search is offered from two services on, since a single one leaves nothing to narrow down. Each
  // row gets the full items and not just those a search leaves, so a service that shares its name
  // keeps showing its code even when its namesake is filtered out.
  return (
    <PickerFrame
      {...props}
      emptyTitle={emptyTitle}
      header={
        <ModalHeader
          title="Service"
          onClose={onClose}
          backgroundColor={palette.surfaceHighlight}
          maxFontSizeMultiplier={isDesktop ? undefined : HEADER_MAX_FONT_SCALE}
          leadingTestID="service-header-leading"
        />
      }
      search={items.length > 1 ? SEARCH : null}
      keyOf={({ id }) => id}
      renderItem={(service) => (
        <ServicePickerRow
          service={service}
          services={items}
          isSelected={service.id === selectedId}
          onChoose={choose}
        />
      )}
    />
  );
}

/**
 * Stands below the component that uses it, which works because it is read only when the component
 * renders, after the module has been evaluated.
 */
const SEARCH = {
  placeholder: SEARCH_TEXT,
  accessibilityLabel: SEARCH_TEXT,
  maxFontSizeMultiplier: HEADER_MAX_FONT_SCALE,
  // The line break keeps the end of the name from running into the start of the type, and a null
  // adds nothing instead of the word "null".
  textOf: ({ name, serviceType }: ServicePickerItem) => `${name ?? ''}\n${serviceType ?? ''}`,
};
