// Starts worker processes and hands them their ports. A worker belongs to a process group of its own, so
// an interrupt from the terminal doesn't end it while the page still writes; it ends with this process.

import { type ChildProcess, fork, type Serializable } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { describeEnd } from '../describeEnd';
import type {
  ChildProcessGoneDetails,
  MessagePortMain,
  UtilityProcess,
  UtilityProcessInstance,
  UtilityProcessOptions,
} from '../types';
import { holdPorts, type PortHolder, portIds } from '../window/messagePorts';
import { sendSocket } from './sendSocket';

export type WorkerMessage =
  | { type: 'message'; data: unknown; ports: string[] }
  | { type: 'socket'; port: string; headers: IncomingMessage['headers']; url: string; head: Uint8Array };

/** Runs inside the worker first and gives it its end of the line. */
const RUNTIME = fileURLToPath(new URL('./utilityRuntime.js', import.meta.url));

class WorkerProcess
  extends EventEmitter<{ spawn: []; exit: [code: number]; message: [message: unknown] }>
  implements UtilityProcessInstance, PortHolder
{
  private readonly child: ChildProcess;

  constructor(modulePath: string, args: string[], options: UtilityProcessOptions) {
    super();
    this.child = fork(RUNTIME, [modulePath, ...args], {
      env: options.env ?? process.env,
      // Its large messages lie outside the engine's heap: collected early, their memory serves again while it is warm.
      execArgv: ['--max-semi-space-size=1'],
      serialization: 'advanced',
      detached: true,
    });
    this.child.on('spawn', () => this.emit('spawn'));
    this.child.on('message', (message) => this.emit('message', message));
    this.child.on('error', () => this.emit('exit', 1));
    this.child.on('exit', (code, signal) => {
      this.emit('exit', code ?? 0);
      const details = describeEnd(code, signal);
      if (details) {
        const name = options.serviceName;
        utilityProcess.onGone({ type: 'Utility', ...details, ...(name && { serviceName: name, name }) });
      }
    });
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  postMessage(message: unknown, transfer: MessagePortMain[] = []): void {
    const ports = portIds(transfer);
    holdPorts(ports, this);
    this.send({ type: 'message', data: message, ports });
  }

  adoptSocket(port: string, request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const { headers, url = '' } = request;
    this.send({ type: 'socket', port, headers, url, head }, socket as Socket);
  }

  private send(message: WorkerMessage, socket?: Socket): void {
    // A worker that has ended takes nothing: the page sees its port close and asks again.
    const onSent = (error: Error | null) => {
      if (error) socket?.destroy();
    };
    if (socket) sendSocket(this.child, message as Serializable, socket, onSent);
    else this.child.send(message as Serializable, onSent);
  }
}

export const utilityProcess: UtilityProcess & { onGone(details: ChildProcessGoneDetails): void } = {
  fork: (modulePath, args = [], options = {}) => new WorkerProcess(modulePath, args, options),
  onGone: () => {},
};
