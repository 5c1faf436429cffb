import { randomUUID } from 'node:crypto';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { readTextIfAny } from '@ostral/shared/files/read-text';

/** Tells one developer's traces from another's. Kept outside the configuration folder so that all profiles share it. */
export function resolveDevId(): string {
  const filePath = join(homedir(), '.ostral', 'logfire-dev-id');
  const known = process.env.LOGFIRE_DEV_ID || readTextIfAny(filePath);
  if (known) return known;
  const id = randomUUID().slice(0, 8);
  try {
    atomicWriteFileSync(filePath, id, { createParents: true });
  } catch {
    // The id then lasts for this run only.
  }
  return id;
}
