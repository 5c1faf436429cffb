import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { lenient } from '@ostral/core/json/lenient';
import { findFreePort, isPortFree } from '@ostral/main/browser-return/loopback';
import { MAX_TCP_PORT, MIN_EXPLICIT_PORT } from '@ostral/shared/auth/return-ports';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJson } from '@ostral/shared/files/atomic-write';
import { readJsonFile } from '@ostral/shared/files/read-json';
import { z } from 'zod';

const portNumber = lenient(z.int().min(MIN_EXPLICIT_PORT).max(MAX_TCP_PORT));
const portsSchema = z.object({ backend: portNumber, appReturn: portNumber });

type Purpose = keyof z.infer<typeof portsSchema>;

/**
 * The usual port, or another where a different program has that one, such as another user's Ostral. The choice is
 * remembered, because services where the user signed in redirect to it.
 */
export async function settlePort(purpose: Purpose, usual: number): Promise<number> {
  const dir = getConfigDir();
  const path = join(dir, 'ports.json');
  const remembered = portsSchema.safeParse(await readJsonFile(path).catch(() => undefined)).data ?? {};
  const preferred = remembered[purpose] ?? usual;
  if (await isPortFree(preferred)) return preferred;
  const port = await findFreePort();
  await mkdir(dir, { recursive: true, mode: 0o700 });
  await atomicWriteJson(path, { ...remembered, [purpose]: port });
  return port;
}
