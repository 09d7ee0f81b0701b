// Names of the channels between the bridge script and the host: one per method that reaches the host,
// one per kind of event that the host sends. Imports nothing, since the bridge script bundles it.

/** Request-and-answer calls, from the page to the host. */
export const CALLS = {
  secureIsAvailable: 'secure:is-available',
  secureEncrypt: 'secure:encrypt',
  secureDecrypt: 'secure:decrypt',
  apiChoiceGet: 'api-choice:get',
  apiChoiceSet: 'api-choice:set',
  touchIdIsAvailable: 'touch-id:is-available',
  touchIdPrompt: 'touch-id:prompt',
  tlsProbe: 'tls-probe:probe',
  reportPdfFromHtml: 'report-pdf:from-html',
  apiHostsAllow: 'api-hosts:allow',
  screenCapture: 'screen-capture:capture',
  updateInstall: 'update:install',
  uploadFile: 'support-upload:file',
  uploadBytes: 'support-upload:bytes',
  uploadContent: 'support-upload:content',
} as const;

/** One-way messages, from the page to the host. */
export const MESSAGES = {
  requestDbPort: 'desktop-db:request-port',
  flushDone: 'lifecycle:flush-done',
} as const;

/** One-way events, from the host to the page. */
export const EVENTS = {
  update: 'update:event',
  processGone: 'process-gone:record',
  machineLocked: 'device-lock:locked',
  machineAwake: 'device-lock:awake',
  flushRequest: 'lifecycle:flush-request',
  dbPort: 'desktop-db:port',
  systemRefusal: 'system:refusal',
} as const;
