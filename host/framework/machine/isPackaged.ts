// Whether this is the build for real people's data, as opposed to a run with the practice server.

/** Set by the build. */
declare const __PACKAGED__: boolean | undefined;

export const isPackaged = typeof __PACKAGED__ !== 'undefined' && __PACKAGED__;
