/*
 * Drives `probePopup` with two bare emitters in place of a window and its contents, then compares
 * all the lines it logged, in order.
 */
import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import type { BrowserWindow } from '../framework/types';
import { probePopup } from './probePopup';

test('writes where a popup goes, and never a query', () => {
  const lines: string[] = [];
  const webContents = new EventEmitter();
  const popup = Object.assign(new EventEmitter(), { webContents });
  probePopup(popup as unknown as BrowserWindow, 'about:blank', (line) => lines.push(line));
  webContents.emit('did-navigate', {}, 'https://id.example/authorize?code=secret#x', 200);
  webContents.emit(
    'did-fail-load',
    {},
    -105,
    'ERR_NAME_NOT_RESOLVED',
    'https://id.example/callback?code=secret',
  );
  // `URL.canParse` refuses '::', so a fixed word stands in the line and the raw text is not
  // logged. The status is still written, even when it is 0.
  webContents.emit('did-navigate', {}, '::', 0);
  popup.emit('closed');
  expect(lines.map((line) => line.replace('[login-probe:main] popup ', ''))).toEqual([
    'opened → about:blank',
    'navigated https://id.example/authorize http=200',
    'load failed https://id.example/callback code=-105 ERR_NAME_NOT_RESOLVED',
    'navigated <unparsable> http=0',
    'closed',
  ]);
});
