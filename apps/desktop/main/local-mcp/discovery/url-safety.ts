/*
 * Decides whether a URL may be contacted automatically. The checks that need only the URL run
 * first, from its protocol to its host name, and refuse with "skipped". A host that passes them is
 * then looked up, and a refusal at that stage is "failed". Literal addresses and resolved ones are
 * held against the same denied ranges.
 */
import { compactText } from '@ostral/shared/local-mcp/secrets/redact-text';
import { addressRanges, withoutBrackets } from '@ostral/shared/network/address-ranges';

/** Every address of a host name, in the resolver's order. */
export type Lookup = (hostname: string) => Promise<readonly { address: string }[]>;

type UrlSafety =
  { ok: true; message: string } | { ok: false; check: 'skipped' | 'failed'; label: string; message: string };

const METADATA_HOSTS = new Set(['169.254.169.254', 'metadata.google.internal']);
/**
 * Tested on parameter names, not values, and matches anywhere in them: api_key is caught by its
 * "key", and so is keyword.
 */
const SECRET_QUERY_PARAM_PATTERN = /token|secret|password|key|auth|credential/i;
const UNRESOLVED = 'Ostral could not resolve the host.';

const isDeniedIpv4 = addressRanges(
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.0.2.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '198.51.100.0/24',
  '203.0.113.0/24',
  '224.0.0.0/4',
  '240.0.0.0/4',
);

const DENIED_IPV6: [reason: string, contains: (address: string) => boolean][] = [
  ['loopback or unspecified IPv6 address', addressRanges('::/127')],
  ['private IPv4-mapped IPv6 address', isDeniedIpv4],
  ['unique-local IPv6 address', addressRanges('fc00::/7')],
  ['link-local IPv6 address', addressRanges('fe80::/10')],
  ['multicast IPv6 address', addressRanges('ff00::/8')],
  ['documentation IPv6 address', addressRanges('2001:db8::/32')],
];

function deniedLiteralAddressReason(address: string): string | undefined {
  // Ordinary host names reach this line too, and pass because they lie in no IPv4 range.
  if (!address.includes(':')) return isDeniedIpv4(address) ? 'private or reserved IPv4 address' : undefined;
  // Drops an interface suffix, so that fe80::1%eth0 is compared as fe80::1.
  const withoutZone = address.replace(/%.*/, '');
  return DENIED_IPV6.find(([, contains]) => contains(withoutZone))?.[0];
}

function deniedHostnameReason(host: string): string | undefined {
  if (METADATA_HOSTS.has(host)) return 'cloud metadata host';
  if (host === 'localhost' || host.endsWith('.localhost')) return 'local host';
  if (/\.(?:local|internal|home\.arpa)$/.test(host)) return 'local or private hostname';
  return deniedLiteralAddressReason(host);
}

const skipped = (label: string, message: string): UrlSafety => ({
  ok: false,
  check: 'skipped',
  label,
  message,
});
const failed = (label: string, message: string): UrlSafety => ({
  ok: false,
  check: 'failed',
  label,
  message,
});

async function evaluateAddresses(host: string, lookup: Lookup): Promise<UrlSafety> {
  try {
    const addresses = await lookup(host);
    // Without this, an empty answer would skip the loop and be reported as a host with 0 public
    // addresses.
    if (addresses.length === 0) return failed('DNS lookup failed', UNRESOLVED);
    // One denied address refuses the host, even among public ones, because nothing here decides
    // which of them a later connection will use.
    for (const { address } of addresses) {
      const reason = deniedLiteralAddressReason(address);
      if (reason)
        return failed(
          'Private endpoint',
          `Ostral did not contact this URL because DNS returned ${address}, a ${reason}.`,
        );
    }
    return { ok: true, message: `HTTPS host resolved to ${addresses.length} public address(es).` };
  } catch (error) {
    // A rejected lookup becomes a refusal as well, with the fixed sentence when the error has no
    // text.
    return failed('DNS lookup failed', (error instanceof Error && compactText(error.message)) || UNRESOLVED);
  }
}

/** Whether a pasted URL may be contacted without the user having approved it. */
export async function evaluateAutomatedUrlSafety(
  url: URL,
  { lookup }: { lookup: Lookup },
): Promise<UrlSafety> {
  if (url.protocol !== 'https:')
    return skipped('HTTPS required', 'Ostral does not run automated hosted MCP checks for non-HTTPS URLs.');
  if (url.username || url.password)
    return skipped(
      'Embedded credentials',
      'Ostral does not send automated discovery requests to URLs with embedded credentials.',
    );
  if ([...url.searchParams.keys()].some((name) => SECRET_QUERY_PARAM_PATTERN.test(name)))
    return skipped(
      'Credential-like query',
      'Ostral does not send automated discovery requests to URLs with credential-like query parameters.',
    );
  const host = withoutBrackets(url.hostname);
  // One final dot is removed for the name rules only, so "localhost." is treated like "localhost".
  // The lookup below still gets the host as it was written.
  const reason = deniedHostnameReason(host.replace(/\.$/, ''));
  if (reason)
    return skipped(
      'Private endpoint',
      `Ostral did not contact this URL because the host resolves as ${reason}.`,
    );
  return evaluateAddresses(host, lookup);
}
