// Host side of the page's Touch ID bridge. The pass is a gate that the application itself enforces;
// secrets at rest are protected by the keystore, with or without a prompt.

import { CALLS } from '../channels';
import type { TouchIdPromptResult } from '../contract';
import type { IpcMain, SystemPreferences } from '../framework/types';

const DEFAULT_REASON = 'unlock Vima';
const MAX_REASON_LENGTH = 80;
const MAX_MESSAGE_LENGTH = 200;

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it removes
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]+/g;

type PromptFailureCode = (TouchIdPromptResult & { ok: false })['code'];

export interface TouchIdOptions {
  systemPreferences: Partial<SystemPreferences>;
  platform: string;
}

export function installTouchIdBridge(options: TouchIdOptions & { ipcMain: Pick<IpcMain, 'handle'> }): void {
  options.ipcMain.handle(CALLS.touchIdIsAvailable, () => isTouchIdAvailable(options));
  options.ipcMain.handle(CALLS.touchIdPrompt, (_event, reason: unknown) => promptTouchId(options, reason));
}

export function isTouchIdAvailable({ systemPreferences, platform }: TouchIdOptions): boolean {
  if (platform !== 'darwin') return false;
  try {
    return systemPreferences.canPromptTouchID?.() === true;
  } catch {
    return false;
  }
}

export async function promptTouchId(options: TouchIdOptions, reason: unknown): Promise<TouchIdPromptResult> {
  const { systemPreferences } = options;
  if (!isTouchIdAvailable(options) || !systemPreferences.promptTouchID) {
    return { ok: false, code: 'unavailable', message: 'Touch ID is not available on this device.' };
  }
  try {
    await systemPreferences.promptTouchID(cleanReason(reason));
    return { ok: true };
  } catch (error) {
    const text = (error as Error | null)?.message || (error ? String(error) : '') || 'Touch ID failed';
    return { ok: false, code: classifyPromptFailure(text), message: text.slice(0, MAX_MESSAGE_LENGTH) };
  }
}

/** Matches loosely: an unknown wording keeps the entry locked and never makes a cancel look like a fault. */
export function classifyPromptFailure(message: string): PromptFailureCode {
  const text = message.toLowerCase();
  if (/cancel|fallback/.test(text)) return 'canceled';
  if (/not enrolled|not available|no fingers|locked out|lockout|passcode is not set/.test(text))
    return 'unavailable';
  return 'failed';
}

/** The system shows the reason inside its own sentence, so the page may neither typeset nor stretch it. */
function cleanReason(reason: unknown): string {
  const text = String(reason || DEFAULT_REASON);
  return text.replace(CONTROL_CHARACTERS, ' ').trim().slice(0, MAX_REASON_LENGTH) || DEFAULT_REASON;
}
