// Runs one of the system's own command-line tools without holding up the host. What is secret goes through its input:
// everybody on the machine can read the arguments of a program.

import { spawn } from 'node:child_process';

export interface ToolResult {
  /** Null for a tool that was ended. */
  code: number | null;
  output: string;
  errors: string;
}

/** Rejects when the tool can't be started. */
export type RunTool = (command: string, args: string[], input?: string) => Promise<ToolResult>;

/** A tool may wait for its user as long as this. */
const LONGEST_WAIT_MS = 10 * 60_000;

export const runTool: RunTool = (command, args, input = '') =>
  new Promise((resolve, reject) => {
    const tool = spawn(command, args, {
      // Its messages are read, so they have to be in English.
      env: { ...process.env, LC_ALL: 'C' },
      timeout: LONGEST_WAIT_MS,
      windowsHide: true,
    });
    const end = () => tool.kill();
    process.once('exit', end);
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    tool.stdout.on('data', (chunk: Buffer) => output.push(chunk));
    tool.stderr.on('data', (chunk: Buffer) => errors.push(chunk));
    tool.once('error', (error) => {
      process.off('exit', end);
      reject(error);
    });
    tool.once('close', (code) => {
      process.off('exit', end);
      resolve({ code, output: textOf(output), errors: textOf(errors) });
    });
    // A tool that ends at once doesn't read what it gets.
    tool.stdin.on('error', () => {});
    tool.stdin.end(input);
  });

function textOf(chunks: Buffer[]): string {
  return Buffer.concat(chunks).toString('utf8').trim();
}
