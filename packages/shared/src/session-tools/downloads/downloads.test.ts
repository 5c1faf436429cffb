/*
 * Pins down which addresses a download may reach and what its file is called. The redirect test
 * swaps in a network with invented name lookups, while its connections go to a loopback server;
 * the proxy test uses the system's network. Servers and the proxy setting are undone through
 * `onTestFinished`, so they do not leak into later tests.
 */
import { setGlobalProxyFromEnv } from 'node:http';
import { basename } from 'node:path';
import { text } from 'node:stream/consumers';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { type DownloadNetwork, fetchPublicUrl, SYSTEM_NETWORK } from './fetch-public-url';
import { createUniqueFile, parseContentDispositionFilename, sanitizeFilename } from './file-names';
import { assertSafeUrl } from './safe-url';

test.each([
  ['ftp://example.com', 'got: ftp:'],
  ['http://LOCALHOST.', 'localhost'],
  ['http://127.0.0.2', 'localhost'],
  ['http://2130706433', 'localhost'],
  ['http://[::ffff:127.0.0.1]', 'localhost'],
  ['http://169.254.169.254', 'cloud metadata services'],
  ['http://172.31.0.1', 'private/internal networks'],
  ['http://[fd12::1]', 'private/internal networks'],
])('refuses %s', (url, reason) => {
  expect(() => assertSafeUrl(url)).toThrow(reason);
});

test('follows redirects, and judges the address behind each', async () => {
  const server = await startLoopbackServer(({ url = '' }, response) => {
    const location = new URLSearchParams(url.slice(1)).get('to');
    response.writeHead(location ? 302 : 200, location ? { location } : {}).end('file');
  });
  onTestFinished(() => server.close());
  const network: DownloadNetwork = {
    resolve: async (host) => [{ address: host === 'files.test' ? '172.32.0.1' : '10.0.0.1', family: 4 }],
    // Ignores the judged addresses and connects to the loopback server, which the real rules would
    // refuse.
    get: (url) => SYSTEM_NETWORK.get(url, [{ address: '127.0.0.1', family: 4 }]),
  };
  const via = (target: string) =>
    fetchPublicUrl(`http://files.test:${server.port}/?to=${target}`, { network });

  expect(await text((await via('/report.pdf')).response)).toBe('file');
  await expect(via(server.url)).rejects.toThrow('must not point to localhost');
  await expect(via('http://intranet.test')).rejects.toThrow('private/internal networks');
});

test("goes through the user's proxy, which may know names that the machine does not", async () => {
  const proxy = await startLoopbackServer(({ url }, response) => response.end(`proxied ${url}`));
  onTestFinished(proxy.close);
  // The name has no address, so a direct connection fails. Once the proxy is set, the same URL
  // succeeds, because only the proxy's own host is looked up.
  await expect(fetchPublicUrl('http://files.invalid/a')).rejects.toThrow('no address for files.invalid');
  onTestFinished(setGlobalProxyFromEnv({ http_proxy: proxy.url }));
  expect(await text((await fetchPublicUrl('http://files.invalid/a')).response)).toBe(
    'proxied http://files.invalid/a',
  );
  // A proxy does not lift the check on the URL.
  await expect(fetchPublicUrl(proxy.url)).rejects.toThrow('must not point to localhost');
});

test('parallel files of one name each get their own', async () => {
  const dir = tempDir();
  const files = await Promise.all(
    ['a.tar.gz', 'a.tar.gz', '.env', '.env'].map((name) => createUniqueFile(dir, name)),
  );
  await Promise.all(files.map(({ handle }) => handle.close()));
  // Sorted, because which of the parallel calls gets the plain name is not fixed. Only the last
  // extension counts, and ".env" has none, so its number goes at the end.
  expect(files.map(({ path }) => basename(path)).sort()).toEqual([
    '.env',
    '.env (1)',
    'a.tar (1).gz',
    'a.tar.gz',
  ]);
});

// The encoded name wins over the plain one, and an incomplete escape stays as it is. The 200
// two-byte letters are cut to 105, which makes 214 bytes with ".pdf".
test.each([
  [`attachment; filename="plain.txt"; filename*=UTF-8''%C3%BC.txt`, 'ü.txt'],
  [`attachment; filename*=utf-8''%E0%A4%A`, '%E0%A4%A'],
  ['attachment; filename=../a:b.txt ; size=1', '.._a_b.txt'],
  ['attachment; filename=" .. "', 'download'],
  ['attachment; filename="Invoice\u202efdp.exe"', 'Invoicefdp.exe'],
  [`attachment; filename="${'ü'.repeat(200)}.pdf"`, `${'ü'.repeat(105)}.pdf`],
  ['attachment; filename=CLAUDE.md', 'downloaded-CLAUDE.md'],
])('the header %s names the file %s', (header, name) => {
  expect(sanitizeFilename(parseContentDispositionFilename(header) ?? '')).toBe(name);
});
