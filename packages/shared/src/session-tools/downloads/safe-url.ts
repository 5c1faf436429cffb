import { isIP } from 'node:net';
import { addressRanges, withoutBrackets } from '../../network/address-ranges';

const LOCALHOST = 'localhost';
const METADATA = 'cloud metadata services';

const REFUSED_NAMES = new Map([
  ['localhost', LOCALHOST],
  ['metadata.google.internal', METADATA],
]);

const REFUSED_RANGES: [target: string, contains: (address: string) => boolean][] = [
  [LOCALHOST, addressRanges('127.0.0.0/8', '0.0.0.0/8', '::1/128', '::/128')],
  [METADATA, addressRanges('169.254.169.254/32', 'fd00:ec2::254/128')],
  [
    'private/internal networks',
    addressRanges(
      '10.0.0.0/8',
      '172.16.0.0/12',
      '192.168.0.0/16',
      '169.254.0.0/16',
      '100.64.0.0/10',
      '224.0.0.0/3',
      'fc00::/7',
      'fe80::/10',
      'fec0::/10',
      'ff00::/8',
    ),
  ],
];

/** The URL's host as a resolver or a socket takes it: an IPv6 address loses its brackets. */
export function bareHost(url: URL): string {
  return withoutBrackets(url.hostname);
}

/** Throws for a name or an address that leads into the user's own machine or network. */
export function assertPublicHost(host: string): void {
  const refused = isIP(host)
    ? REFUSED_RANGES.find(([, contains]) => contains(host))?.[0]
    : REFUSED_NAMES.get(host.replace(/\.$/, ''));
  if (refused) throw new Error(`Attachment URL must not point to ${refused}`);
}

/** Judges only what the URL spells out. `fetchPublicUrl` also judges where its name and its redirects lead. */
export function assertSafeUrl(raw: string): URL {
  const url = new URL(raw);
  if (url.protocol !== 'https:' && url.protocol !== 'http:')
    throw new Error(`Attachment URL must use http(s), got: ${url.protocol}`);
  assertPublicHost(bareHost(url));
  return url;
}
