import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { lstatSync, mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { z } from 'zod';

/** Longer socket paths are cut short by the system. */
const MAX_SOCKET_PATH = 100;
const Arguments = z.array(z.string());

/**
 * Takes the lock of one folder by listening on its socket. When another instance listens there already, that one is
 * sent `argv` and the answer is null.
 */
export async function takeInstanceLock(
  folder: string,
  argv: readonly string[],
  onSecondInstance: (argv: string[]) => void,
): Promise<Server | null> {
  const path = socketPath(folder);
  const listen = async () => {
    const server = createServer(async (socket) => {
      const received = await text(socket).then(parseArguments, () => undefined);
      if (received) onSecondInstance(received);
    });
    await once(server.listen(path), 'listening');
    return server;
  };
  try {
    return await listen();
  } catch {
    if (await forward(path, argv)) return null;
    // Nobody answers: an instance that crashed has left its socket behind.
    rmSync(path, { force: true });
    return listen();
  }
}

function parseArguments(message: string): string[] | undefined {
  try {
    return Arguments.parse(JSON.parse(message));
  } catch {
    return undefined;
  }
}

async function forward(path: string, argv: readonly string[]): Promise<boolean> {
  try {
    await once(connect(path).end(JSON.stringify(argv)), 'finish');
    return true;
  } catch {
    return false;
  }
}

function socketPath(folder: string): string {
  const name = `ostral-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const preferred = join(folder, 'instance');
  const dir =
    Buffer.byteLength(join(preferred, 'socket')) <= MAX_SOCKET_PATH ? preferred : join(tmpdir(), name);
  mkdirSync(dir, { recursive: true, mode: 0o700 });
  // Launch arguments can hold a sign-in link, which must not go to another user's listener.
  if (lstatSync(dir).uid !== process.getuid?.())
    throw new Error(`${dir} belongs to another user. Remove it.`);
  return join(dir, 'socket');
}
