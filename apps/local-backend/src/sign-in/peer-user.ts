import { readFile } from 'node:fs/promises';

const ESTABLISHED = '01';
/** Root can read the backend's files anyway, and port forwarders run as root. */
const ROOT_UID = 0;

interface TcpSocket {
  localPort: number;
  remotePort: number;
  state: string | undefined;
  uid: number;
}

const portOf = (address = '') => Number.parseInt(address.slice(address.indexOf(':') + 1), 16);

/** The machine's TCP sockets as Linux lists them. Empty on a system that has no such list. */
export async function listTcpSockets(): Promise<TcpSocket[]> {
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'utf8').catch(() => '')),
  );
  return tables
    .flatMap((table) => table.trim().split('\n').slice(1))
    .map((line) => {
      const [, local, remote, state, , , , uid] = line.trim().split(/\s+/);
      return { localPort: portOf(local), remotePort: portOf(remote), state, uid: Number(uid) };
    });
}

/** Whether a loopback connection was made by another user of this machine, as far as the system tells. */
export async function isOtherUsersConnection(
  { clientPort, serverPort }: { clientPort: number | undefined; serverPort: number },
  ownUid = process.getuid?.(),
  listSockets = listTcpSockets,
): Promise<boolean> {
  const sockets = await listSockets();
  if (sockets.length === 0) return false;
  const clients = sockets.filter((it) => it.localPort === clientPort && it.remotePort === serverPort);
  // A closed socket no longer names its user, so hanging up early must not pass.
  if (clients.length > 0)
    return clients.some(({ state, uid }) => state !== ESTABLISHED || (uid !== ownUid && uid !== ROOT_UID));

  // Either the client has gone, or it is on the host of this virtual machine and our end is still open.
  return !(await listSockets()).some(
    (it) => it.localPort === serverPort && it.remotePort === clientPort && it.state === ESTABLISHED,
  );
}
