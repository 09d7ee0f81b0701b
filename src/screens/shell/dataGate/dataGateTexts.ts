// What the data gate and the account switch tell the user about a database that takes long or doesn't open.

export const openingTitle = (isFastSwitch: boolean) =>
  isFastSwitch ? 'Switching account…' : 'Opening your data…';
export const SLOW_TITLE = 'This is taking longer than usual';
export const SLOW_OPEN_TEXT =
  'Vima is still opening your data on this device. Nothing has been deleted. You can keep waiting, or try again.';
export const SLOW_SWITCH_TEXT =
  'Vima is still switching accounts on this device. Nothing has been deleted. You can keep waiting, or sign out.';
export const SIGN_OUT_QUEUED_TEXT = 'Your accounts will open as soon as the switch finishes.';
