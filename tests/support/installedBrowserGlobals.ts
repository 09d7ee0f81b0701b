// The page's globals, in place as soon as this module is imported.
import { installBrowserGlobals } from './browserGlobals';

export const page = installBrowserGlobals();
