// Devices of one person, and the practice server between them, for the tests of one file. What a test creates goes with it.
//
//   const { server, createDevice } = await serveDevices();
import { afterAll, afterEach } from 'vitest';
import { buildDeviceProgram, SyncDevice } from '../syncDevices/SyncDevice';
import { serveTests } from './serveTests';

export async function serveDevices() {
  const server = await serveTests();
  const program = await buildDeviceProgram();
  let created: SyncDevice[] = [];
  afterEach(async () => {
    await Promise.all(created.map((device) => device.dispose()));
    created = [];
  });
  afterAll(() => program.remove());
  return {
    server,
    createDevice(name: string): SyncDevice {
      const device = new SyncDevice(name, program.file, server.url);
      created.push(device);
      return device;
    },
  };
}
