// The kind of device on which a learner's profile is shown. A page counts as a desktop at every width.
import { IS_TABLET_LAYOUT, IS_WEB_LAYOUT } from '../../../ground/theme/layoutConstants';

export type DeviceClass = 'desktop' | 'tablet' | 'phone';

const OTHER_CLASS: DeviceClass = IS_TABLET_LAYOUT ? 'tablet' : 'phone';
export const DEVICE_CLASS: DeviceClass = IS_WEB_LAYOUT ? 'desktop' : OTHER_CLASS;

export const SECTION_GAP = { desktop: 20, tablet: 16, phone: 12 }[DEVICE_CLASS];
