// A way to the window's developer tools that never packs messages. The test driver wishes for packed ones and unpacks
// thousands of them one by one: on a busy machine it learned of what the page had answered up to a minute late.
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';

const WISH = /^sec-websocket-extensions:.*\r\n/im;

/** Gives the port to use in place of the window's own. */
export async function openUnpackedDevTools(port: string): Promise<number> {
  const relay = createServer((driver) => {
    const tools = connect(Number(port), '127.0.0.1');
    driver.once('data', (request) => {
      tools.write(request.toString('latin1').replace(WISH, ''), 'latin1');
      driver.pipe(tools);
    });
    tools.pipe(driver);
    driver.on('error', () => tools.destroy());
    tools.on('error', () => driver.destroy());
  });
  relay.listen(0, '127.0.0.1').unref();
  await once(relay, 'listening');
  return (relay.address() as AddressInfo).port;
}
