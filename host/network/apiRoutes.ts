// The servers of the built-in environments by route key, as the interface knows them too.

import { settings } from '../../src/config/settings';

export const apiRoutes: Readonly<Record<string, string>> = settings.apiRoutes;
