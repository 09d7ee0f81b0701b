import type { SessionsViewMode } from '../../../stores/sessions/SessionsState';
import type { ColorScheme } from '../../../stores/useAppearanceStore';

/** `monthGrid`: a month is shown as a grid. */
export const isMonthGridView = (viewMode: SessionsViewMode, monthGrid: boolean): boolean =>
  monthGrid && viewMode === 'month';

/** Only the month grid knows dark colours. */
export const calendarColorScheme = (isMonthGrid: boolean, appScheme: ColorScheme): ColorScheme =>
  isMonthGrid ? appScheme : 'light';
