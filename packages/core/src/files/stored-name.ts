import { CANONICAL_UUID_SOURCE } from '@ostral/ids/uuid';

const WITH_ID = new RegExp(`^(${CANONICAL_UUID_SOURCE})_(.+)$`, 's');

/** The copy of an attachment lies behind its id. The user knows it by the name of their file. */
export function splitStoredName(fileName: string): { id: string; name: string } {
  const [, id = '', name = fileName] = WITH_ID.exec(fileName) ?? [];
  return { id, name };
}
