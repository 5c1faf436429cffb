import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { needs } from '@ostral/testkit/needs';
import { expect, onTestFinished, test } from 'vitest';
import { isOtherUsersConnection, listTcpSockets } from './peer-user';

const ports = { clientPort: 50000, serverPort: 32273 };
const ourEnd = { localPort: 32273, remotePort: 50000, state: '01', uid: 1000 };
const listener = { localPort: 32273, remotePort: 0, state: '0A', uid: 1000 };
const client = (uid: number, state = '01') => ({ localPort: 50000, remotePort: 32273, state, uid });

test.each([
  ['the owner', [ourEnd, client(1000)], false],
  ['another user', [ourEnd, client(1001)], true],
  ['somebody who has closed the connection', [ourEnd, client(0, '05')], true],
  ['somebody who has reset it', [listener], true],
  ['the host of a virtual machine', [ourEnd], false],
  ['anyone, on a system that does not tell', [], false],
])('judges a connection from %s', async (_who, sockets, isOther) => {
  expect(await isOtherUsersConnection(ports, 1000, async () => sockets)).toBe(isOther);
});

test('reads who owns a real socket', async () => {
  needs('/proc/net/tcp');
  const server = await startLoopbackServer((_request, response) => void response.end());
  onTestFinished(() => server.close());
  expect(await listTcpSockets()).toContainEqual({
    ...listener,
    localPort: server.port,
    uid: process.getuid?.(),
  });
});
