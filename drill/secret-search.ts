import { readFileSync } from 'node:fs';
import { relative } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { getErrorCode } from '@ostral/core/errors/error-code';
import type { AppDriver } from '@ostral/testkit/app-driver';
import { RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import { unzipSync } from 'fflate';
import { filesUnder } from './files-under';
import type { Ledger } from './ledger';
import type { Relay } from './relay';

type Place = [name: string, content: Buffer];

function unpack([name, content]: Place): Place[] {
  const magic = content.toString('hex', 0, 4);
  if (magic.startsWith('1f8b08')) return [[name, gunzipSync(content)]];
  if (magic !== '504b0304') return [[name, content]];
  return Object.entries(unzipSync(content)).map(([entry, bytes]) => [`${name}/${entry}`, Buffer.from(bytes)]);
}

/** A running application may have renamed a temporary file since it was listed. */
function readIfThere(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch (error) {
    if (getErrorCode(error) === 'ENOENT') return Buffer.alloc(0);
    throw error;
  }
}

/** Every file of the home, logs and backups included, and all that the application and its pages printed. */
export function placesOf({ home, runs }: AppDriver): Place[] {
  return [
    ...filesUnder(home).map((path): Place => [relative(home, path), readIfThere(path)]),
    [
      'the console',
      Buffer.from(runs.flatMap(({ output, pageErrors }) => [output, ...pageErrors]).join('\n')),
    ],
  ];
}

export function spansOf({ seen }: Relay): Place[] {
  const exports = seen.filter(({ path }) => path.startsWith('/t/'));
  if (exports.length === 0) throw new Error('No spans were exported, so none can be searched');
  return exports.map(({ path, body }) => [`the telemetry sent to ${path}`, body]);
}

/** Inside a longer text, a secret's Base64 depends on where it starts, and its ends on its neighbours. */
function formsOf(secret: string): (string | Buffer)[] {
  const base64 = [0, 1, 2].map((offset) => btoa(secret.slice(offset)).slice(0, -4));
  return [secret, Buffer.from(secret, 'utf16le'), ...base64];
}

export async function search(
  ledger: Ledger,
  secrets: Record<string, string | string[] | undefined>,
  packed: Place[],
): Promise<void> {
  const places = packed.flatMap(unpack);
  for (const [name, values = []] of Object.entries(secrets)) {
    await ledger.try(`looking for ${name}`, async () => {
      const forms = [values].flat().flatMap(formsOf);
      if (forms.length === 0) throw new Error('It was never used');
      const found = places.filter(([, content]) => forms.some((form) => content.includes(form)));
      if (found.length > 0) throw new Error(`Found in ${found.map(([place]) => place).join(', ')}`);
      return `in none of ${places.length} places`;
    });
  }
}

/** Answers what the user is told, which must not repeat the secret. */
export async function requireDiscreetRefusal(request: Promise<unknown>, secret: string): Promise<string> {
  const refusal = await request.then(
    () => new Error('The failure passed for a success'),
    (error: unknown) => error,
  );
  if (!(refusal instanceof RefusedRequest)) throw refusal;
  if (refusal.message.includes(secret)) throw new Error(`The error shows the secret: "${refusal.message}"`);
  return `"${refusal.message}"`;
}
