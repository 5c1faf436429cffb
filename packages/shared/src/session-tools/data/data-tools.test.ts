/*
 * Runs data scripts as real processes on real files, and downloads from a real HTTP server on the
 * loopback address. `openWithInput` sets up a session with a working directory and a data folder,
 * whose files overlap in one name on purpose. The download test replaces just the network part, so
 * that an address that looks public leads to the local server. Limits such as timeouts are passed
 * straight to the handlers, since they are not among the arguments used with the tools.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { getEngineProjectsDir } from '../../agent/launch/sdk-config';
import { getConfigDir } from '../../config/config-dir';
import { useFreshConfigFolder } from '../../config/config-folder.fixture';
import { getSessionDataPath, getSessionDownloadsPath } from '../../sessions/session-paths';
import { writeFiles } from '../../workspaces/workspace.fixture';
import { type DownloadLimits, saveRemoteFileToSessionDownloads } from '../downloads/download-tool';
import { type DownloadNetwork, SYSTEM_NETWORK } from '../downloads/fetch-public-url';
import { newScope, openSession } from '../session-tools.fixture';
import { handleTransformData } from './transform-data-tool';

// A test below writes backend/settings.json into the config folder, which must therefore not be
// the real one of whoever runs the tests.
useFreshConfigFolder();

async function openWithInput() {
  const workingDirectory = tempDir();
  // "data/both.txt" exists here and, as "both.txt", in the session's data folder, so an input of
  // that name is ambiguous. "data/in.txt" exists in the data folder alone.
  writeFiles(workingDirectory, { 'sales/in.csv': 'sales', 'data/both.txt': '' });
  const session = await openSession({ getWorkingDirectory: () => workingDirectory });
  const dataDir = getSessionDataPath(session.workspaceRootPath, session.sessionId);
  writeFiles(dataDir, { 'in.txt': 'rows', 'both.txt': '' });
  // `args` comes last, so a test states just what differs from a call that names a valid input.
  const transform = (args: object) =>
    session.call('transform_data', {
      language: 'node',
      script: '',
      inputFiles: ['data/in.txt'],
      outputFile: 'out.txt',
      ...args,
    });
  return { ...session, dataDir, workingDirectory, transform };
}

// Each script gets the input path first and the output path last, and appends one environment
// variable to what it copies.
test.each([
  [
    'python3',
    'import os, sys\nopen(sys.argv[-1], "w").write(open(sys.argv[1]).read() + os.environ.get("SPEECH_KEY", ""))',
  ],
  [
    'node',
    'const fs = require("fs"); fs.writeFileSync(process.argv.at(-1), fs.readFileSync(process.argv[2]) + (process.env.ACME ?? ""))',
  ],
])('%s transforms a file without seeing secrets', async (language, script) => {
  for (const name of ['SPEECH_KEY', 'ACME']) vi.stubEnv(name, 'secret');
  const { transform, dataDir } = await openWithInput();
  // Nothing in the name ACME suggests a key. It is one because these settings name it as
  // `keyVariable`, so filtering by the look of a name would not be enough.
  writeFiles(getConfigDir(), {
    'backend/settings.json':
      '{ "upstreams": { "speech": { "url": "http://a.example", "keyVariable": "ACME" } } }',
  });
  expect((await transform({ language, script })).text).toContain('Output written to');
  // Exactly the input: a variable that got through would have made it "rowssecret".
  expect(readFileSync(join(dataDir, 'out.txt'), 'utf8')).toBe('rows');
});

test('a computer without any script runtime can still transform data', async () => {
  // With this PATH no runtime can be found by name, yet node scripts must still run. Python has no
  // such substitute and gives a clear message.
  vi.stubEnv('PATH', '/missing');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { transform } = await openWithInput();
  const script = 'require("fs").writeFileSync(process.argv.at(-1), "")';
  expect((await transform({ script })).text).toContain('Output written to');
  expect((await transform({ language: 'python3' })).text).toContain('python3 is not installed');
});

test('transform_data says where it cuts what a script has printed', async () => {
  const { transform } = await openWithInput();
  // The script also writes an empty output file, since a run without one counts as failed.
  const printing = (text: string) =>
    transform({ script: `console.log("${text}"); require("fs").writeFileSync(process.argv.at(-1), "")` });
  // The note must follow the last digit kept, or the agent would take a shortened number for the
  // whole total. Short output gets no note.
  expect((await printing(`Total: ${'9'.repeat(500)}`)).text).toMatch(/9\n\[Cut here/);
  expect((await printing('Total: 9')).text).toMatch(/Total: 9\n$/);
});

test('transform_data reads files of the working directory, by either path, and saved outputs', async () => {
  const { transform, dataDir, workingDirectory } = await openWithInput();
  // Stands for a tool result that was saved to a file, which a script may read although it lies
  // outside both the session and the working directory.
  writeFiles(getEngineProjectsDir(), { 'key/id/tool-results/1.txt': 'output' });
  const script =
    'const [, , a, b, c, out] = process.argv; fs.writeFileSync(out, [a, b, c].map((file) => fs.readFileSync(file)).join())';
  const inputFiles = [
    'sales/in.csv',
    join(workingDirectory, 'sales/in.csv'),
    join(getEngineProjectsDir(), 'key/id/tool-results/1.txt'),
  ];
  // The folder "new" does not exist beforehand, so the tool has to create it for the script.
  await transform({ script: `const fs = require("fs"); ${script}`, inputFiles, outputFile: 'new/out.txt' });
  expect(readFileSync(join(dataDir, 'new/out.txt'), 'utf8')).toBe('sales,sales,output');
});

// "../data2" begins like the data folder's own name, so comparing paths as plain text would let it
// pass. "in.txt" without "data/" is looked for in the working directory, which has no such file.
// In the case with 5000 letters, Node prints the long source line before the message, and the
// message must survive the shortening.
test.each([
  [{ outputFile: '../data2/x.json' }, 'outputFile must be within'],
  [{ inputFiles: ['../other'] }, 'inputFile must be within'],
  [{ inputFiles: ['in.txt'] }, 'input file not found'],
  [{ inputFiles: ['data/both.txt'] }, 'two files of this name'],
  [{ script: 'console.error("broken"); process.exitCode = 3' }, 'Script failed (exit code 3):\nbroken'],
  [{ script: `const rows = "${'x'.repeat(5000)}"; rows.sort()` }, 'rows.sort is not a function'],
  // The file is there, but this run did not write it.
  [{ outputFile: 'in.txt' }, 'output file was not created'],
])('transform_data fails for %j', async (args, text) => {
  expect(await (await openWithInput()).transform(args)).toEqual({
    text: expect.stringContaining(text),
    isError: true,
  });
});

test('a script that never ends is killed, even when a child of it holds the pipes', async () => {
  const sleep = '["-e", "setTimeout(() => {}, 60000)"]';
  // `unref` lets the script end without waiting for its child, but the child inherits the output
  // pipes and holds them for 60 seconds. Waiting for the pipes to close would outlast the 500 ms
  // by far.
  const script = `require("child_process").spawn(process.execPath, ${sleep}, { stdio: "inherit" }).unref()`;
  const { content } = await handleTransformData(
    newScope(),
    { language: 'node', script, inputFiles: [], outputFile: 'x' },
    { timeoutMs: 500 },
  );
  expect(content[0]?.text).toBe(
    'Script failed (exit code null):\nScript timed out after 0.5s and was killed',
  );
});

test('downloads keep their name, never overwrite one another, and leave nothing when they fail', async () => {
  const server = await startLoopbackServer((request, response) => {
    // "/inside" redirects to a loopback address, "/cut" promises 99 bytes and breaks off after 4,
    // and "/silent" sends 4 and never ends. "/named" puts the UTF-8 bytes of the name into the
    // header one character each, as Node writes headers in latin1. Any other path gives the 6
    // bytes of "report".
    if (request.url === '/inside') response.writeHead(302, { location: 'http://127.0.0.2/' }).end();
    else if (request.url === '/cut')
      response.writeHead(200, { 'content-length': 99 }).write('half', () => response.destroy());
    else if (request.url === '/silent') response.writeHead(200).write('half');
    else if (request.url?.startsWith('/packed'))
      response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync('unpacked'));
    else if (request.url === '/named')
      response
        .writeHead(200, {
          'content-disposition': Buffer.from('inline; filename="März.pdf"').toString('latin1'),
        })
        .end();
    else response.end('report');
  });
  onTestFinished(server.close);
  // The check sees a public address, while the connection goes to the loopback server whatever was
  // resolved.
  const network: DownloadNetwork = {
    resolve: async () => [{ address: '93.184.216.34', family: 4 }],
    get: (url, _addresses, silenceMs) =>
      SYSTEM_NETWORK.get(url, [{ address: '127.0.0.1', family: 4 }], silenceMs),
  };
  // One scope for all downloads, so that they land in the same folder and their names can collide.
  const scope = newScope();
  const download = async (path: string, limits: DownloadLimits = { silenceMs: 60_000, minFreeBytes: 1 }) =>
    (
      await saveRemoteFileToSessionDownloads(
        scope,
        { url: `http://files.example:${server.port}${path}` },
        network,
        limits,
      )
    ).content[0]?.text;

  // Both are called "q 1.pdf" once decoded and without the query, and they run at the same time.
  // Which of them gets the " (1)" is open, so just the size is checked here.
  const [first] = await Promise.all([download('/q%201.pdf?sig=x'), download('/q%201.pdf')]);
  expect(first).toContain('Size: 6 bytes');
  expect(await download('/inside')).toContain('must not point to localhost');
  expect(await download('/cut')).toContain('Failed to');
  expect(await download('/silent', { silenceMs: 300, minFreeBytes: 1 })).toContain('gone silent');
  // The silence limit stays at 60 seconds, so only the signal can end this download.
  const stopped = { silenceMs: 60_000, minFreeBytes: 1, signal: AbortSignal.timeout(300) };
  expect(await download('/silent', stopped)).toContain('aborted');
  expect(await download('/a', { silenceMs: 60_000, minFreeBytes: Number.POSITIVE_INFINITY })).toContain(
    'disk is nearly full',
  );
  expect(await download('/named')).toContain('Filename: März.pdf');
  // The 8 bytes are the unpacked text. A name ending in ".gz" keeps the packed bytes instead, so
  // that the content fits the name.
  expect(await download('/packed.csv')).toContain('Size: 8 bytes');
  expect(await download('/packed.tar.gz')).toContain(`Size: ${gzipSync('unpacked').length} bytes`);
  // The complete list shows that the refused, cut, silent, aborted and disk-full downloads left no
  // partial file.
  expect(readdirSync(getSessionDownloadsPath(scope.workspaceRootPath, scope.sessionId)).sort()).toEqual([
    'März.pdf',
    'packed.csv',
    'packed.tar.gz',
    'q 1 (1).pdf',
    'q 1.pdf',
  ]);
});
