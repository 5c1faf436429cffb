/*
 * Exercises the GitHub install from review to running server, with a real git repository, real
 * child processes and a config folder on disk. Only the planner is scripted: each call, whether
 * for a first plan or a repair, takes the next draft, and WORKING once they run out. Most tests go
 * through the review and approve helpers of setUp. The last ones call the command runner and the
 * repository parser directly.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import type { TrustedGithubInstallReview } from '@ostral/core/local-mcp/github-install';
import type { PlanDraft } from '@ostral/core/local-mcp/install-plan';
import type { StdioMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { readRegistry, registryPathForTarget } from '@ostral/shared/local-mcp/install-registry';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { filesContaining, putGlobalServers, setUpLocalMcp, succeeded } from '../local-mcp.fixture';
import { TrustedGithubMcpInstallService } from './install-service';
import { parseTrustedGithubRepoInput, pinPublicGithubRepo } from './pin-repo';
import type { RepairRequest } from './planner/prompts';
import { commandEnv, runInstallCommand } from './run-command';

useFreshConfigFolder();

/**
 * Exactly 21 characters long, which the test of shortened output relies on.
 */
const TOKEN = 'twenty-one-characters';
const node = (script: string) => ({ command: process.execPath, args: ['-e', script] });
/**
 * The id tries to climb out of the log folder, so that a test can check the name of the file it
 * ends up in.
 */
const step = (script: string) => [{ id: '../../escape', label: 'Build', ...node(script) }];
const { command, args } = stdioNotesServer();

/**
 * Its step reads README, which fails outside the checkout, and prints the secret, which puts the
 * redaction of logs to work.
 */
const WORKING: PlanDraft = {
  displayName: 'Notes',
  requiredInputs: [{ id: 'dsn', label: 'Database', kind: 'secret', envName: 'NOTES_DSN', required: true }],
  steps: step(`fs.readFileSync('README'); console.log(process.env.NOTES_DSN)`),
  launch: { command, args },
  warnings: [],
};
/**
 * Prints the secret to the error output before leaving with code 3, so an unredacted error message
 * would contain it.
 */
const FAILING_STEP = { ...WORKING, steps: step('console.error(process.env.NOTES_DSN); process.exit(3)') };
/**
 * Gets through its build step but not through the probe, so it ends as unhealthy and not as
 * failed.
 */
const CRASHING = { ...WORKING, launch: { command, args: [...args, 'crash', 'NOTES_DSN'] } };

/** The service over a real repository on disk, with a planner that answers these drafts in turn. */
async function setUp(drafts: PlanDraft[]) {
  const localMcp = setUpLocalMcp({});
  const repository = tempDir();
  writeFileSync(join(repository, 'README'), 'Notes');
  // Splits at every space, so no argument may contain one. That is why the commit message is a
  // single word.
  const git = (line: string) => execFileSync('git', line.split(' '), { cwd: repository, stdio: 'pipe' });
  for (const line of ['init', 'add .', '-c user.name=t -c user.email=t@example.com commit -m first'])
    git(line);

  const launcher = await buildHelperScript('github-mcp-launcher', tempDir());
  const repairs: RepairRequest[] = [];
  // Takes drafts out of the caller's array, so how many are left depends on all the planner calls
  // made so far.
  const next = async () => drafts.shift() ?? WORKING;
  const service = new TrustedGithubMcpInstallService({
    credentialService: localMcp.credentialService,
    runtime: {
      // The launcher runs on the same binary as the tests, so no separate runtime is needed.
      resolveRuntimePath: (key) => (key === 'bunBinary' ? process.execPath : launcher),
      scriptRuntimeEnv: {},
    },
    // Keeps the name acme/notes but clones from the folder on disk, so the real pinning code runs
    // without a network.
    pinRepo: (repo) => pinPublicGithubRepo({ ...repo, cloneUrl: pathToFileURL(repository).href }),
    planner: {
      createPlan: next,
      repairPlan(request) {
        repairs.push(request);
        return next();
      },
    },
    onPlannerStream: () => {},
  });
  const configPath = join(getConfigDir(), 'mcp.json');
  return {
    ...localMcp,
    launcher,
    repairs,
    configText: () => readFileSync(configPath, 'utf8'),
    // Looks beside the global config file, so it finds only installs reviewed with the global
    // scope.
    record: ({ installId }: TrustedGithubInstallReview) =>
      readRegistry(registryPathForTarget(configPath)).get(installId)!,
    // The key notes follows from the display name Notes in the drafts.
    stored: () =>
      localMcp.credentialService.listSecretValues({ workspaceId: 'w', scope: 'global', serverKey: 'notes' }),
    review: (targetScope: 'global' | 'workspace' = 'global') =>
      service.preview({ workspaceId: 'w', targetScope, repo: 'acme/notes' }),
    // The review already carries the id and both fingerprints that an approval needs. The value is
    // filed under dsn, the input's id, and not under NOTES_DSN.
    approve: (review: TrustedGithubInstallReview, dsn = TOKEN) =>
      service.apply({ ...review, targetScope: review.target.scope, inputs: { dsn } }),
  };
}

test('a failing step is repaired, and the typed value is in no file and no prompt', async () => {
  const app = await setUp([FAILING_STEP]);
  const review = await app.review();
  // The blank value is refused before any step runs, so the planner is not called and the same
  // review can be approved next.
  expect(await app.approve(review, '  ')).toMatchObject({
    state: 'needs_auth',
    message: 'Database is required.',
  });
  // The failing draft went to the review, so its first repair gets WORKING and succeeds.
  expect(await app.approve(review)).toMatchObject({ state: 'enabled', status: { toolCount: 5 } });

  expect(app.repairs).toMatchObject([{ attempt: 1, previousError: 'Command failed (3): [REDACTED]' }]);
  expect(await app.check('notes')).toMatchObject({ status: 'connected' });
  expect(await app.stored()).toContain(TOKEN);
  // By now the registry, the config and the logs of steps that printed the value have all been
  // written.
  expect(filesContaining(TOKEN)).toEqual([]);
  // The slashes of the id have become hyphens, which keeps the file in the log folder. The repair
  // has a subfolder of its own, so the log of the first round is still there.
  expect(readdirSync(app.record(review).logDir, { recursive: true })).toEqual(
    expect.arrayContaining(['01-..-..-escape.log', join('repair-1', '01-..-..-escape.log')]),
  );
});

test('a typed value is taken as it stands, and an optional variable reaches the server once its entry has it', async () => {
  const optional = { id: 'limit', label: 'Limit', kind: 'config', envName: 'NOTES_LIMIT', required: false };
  const required = [...WORKING.requiredInputs, optional] as PlanDraft['requiredInputs'];
  const app = await setUp([{ ...WORKING, requiredInputs: required }]);
  // Set in the application's own environment, from which the server must not inherit it.
  vi.stubEnv('NOTES_LIMIT', 'of the application');
  const review = await app.review();
  // Contains the literal text ${SS}, which looks like a reference to a variable, to check that a
  // typed value is not treated as one.
  expect(await app.approve(review, `pa\${SS}word`)).toMatchObject({ state: 'enabled' });

  // Starts the server from its launch config, as a client would, and asks it how long its
  // NOTES_LIMIT is.
  async function limitLength() {
    const { config } = succeeded(await app.launch('notes')) as Extract<
      Awaited<ReturnType<typeof app.launch>>,
      { launchable: true }
    >;
    const client = new Client({ name: 'test', version: '1' });
    await client.connect(new StdioClientTransport(config as StdioMcpServerConfig));
    const answer = await client.callTool({ name: 'check_env', arguments: { name: 'NOTES_LIMIT' } });
    await client.close();
    return JSON.stringify(answer);
  }
  // The application's value has 18 characters, so a length of 0 shows that it did not get through.
  expect(await limitLength()).toContain('has 0 characters');
  const file = JSON.parse(app.configText());
  // Edits the entry by hand, after which the 3 characters of 250 must arrive.
  file.mcpServers.notes.env.NOTES_LIMIT = '250';
  putGlobalServers(file.mcpServers);
  expect(await limitLength()).toContain('has 3 characters');
});

test('three failures leave the file and the store alone, and the review can be approved again', async () => {
  // The first draft goes to the review and the other two to the repairs, which uses up both
  // permitted attempts.
  const app = await setUp([CRASHING, FAILING_STEP, CRASHING]);
  const before = app.configText();
  const review = await app.review();
  const result = await app.approve(review);
  expect(result).toMatchObject({
    state: 'unhealthy',
    message: expect.stringContaining('Cannot connect with'),
  });
  // Covers both ways out for the text of a failure: the answer to the user and the prompts to the
  // planner.
  expect(JSON.stringify([result, app.repairs])).not.toContain(TOKEN);
  expect(filesContaining(TOKEN)).toEqual([]);
  expect([app.configText(), await app.stored()]).toEqual([before, []]);

  // The reviewed plan crashes once more, but the drafts are used up, so the first repair now gets
  // WORKING.
  expect(await app.approve(review)).toMatchObject({ state: 'enabled' });
});

test('an edit of the file, during the review or during the install, refuses the install', async () => {
  // The step adds a space to the config file. That leaves the JSON valid but changes the file
  // while the install is running.
  const editing = step(`fs.appendFileSync(${JSON.stringify(join(getConfigDir(), 'mcp.json'))}, ' ')`);
  const app = await setUp([{ ...WORKING, steps: editing }]);
  const review = await app.review();
  // The fingerprint still matches when this approval starts, so the edit is noticed only when the
  // entry is about to be written.
  expect(await app.approve(review)).toMatchObject({
    message: expect.stringContaining('while preparing the install'),
  });
  // The file already differs from the reviewed one, so this approval stops before any step runs.
  expect(await app.approve(review)).toMatchObject({
    message: expect.stringContaining('while you were reviewing'),
  });
  expect([app.inspect().servers, await app.stored()]).toEqual([[], []]);
});

test('neither a new review nor an old approval disturbs an installed server, and its key is not reused', async () => {
  const app = await setUp([]);
  const review = await app.review();
  // The first call claims the checkout before it awaits anything, so the second is refused and the
  // order of the results is fixed.
  const approvals = await Promise.all([app.approve(review), app.approve(review)]);
  expect(approvals.map(({ state }) => state)).toEqual(['enabled', 'failed']);

  expect(await app.approve(review)).toMatchObject({ state: 'failed' });
  // The commit is the same, but an enabled install holds its id, so the new review has to get
  // another.
  expect((await app.review()).installId).not.toBe(review.installId);
  // The key is avoided across scopes: notes is taken in the global config, so the workspace gets
  // notes-1.
  expect(await app.review('workspace')).toMatchObject({ key: 'notes-1' });
  expect(await app.check('notes')).toMatchObject({ status: 'connected' });
});

test('the launcher refuses an unapproved install, and takes a stubborn server down with it', async () => {
  const pidFile = join(tempDir(), 'pid');
  const app = await setUp([{ ...WORKING, launch: { command, args: [...args, 'hang', pidFile] } }]);
  const record = app.record(await app.review());
  // Starts the launcher by hand with an id and a registry, since this install has not been
  // approved and has no config entry.
  const launch = [app.launcher, '--install-id', record.id, '--registry', record.registryPath];
  await expect(
    runInstallCommand(process.execPath, launch, { env: commandEnv(), timeoutMs: 20_000 }),
  ).rejects.toThrow(`[ostral-github-mcp] Install ${record.id} is needs_approval`);

  // Enables the record by hand instead of installing. The working folder is replaced because the
  // checkout has not been cloned.
  const enabled = { ...record, state: 'enabled', launch: { ...record.launch, cwd: tempDir() } };
  writeFileSync(record.registryPath, JSON.stringify({ installs: { [record.id]: enabled } }));
  const launcher = spawn(process.execPath, launch);
  // Waits for content and not just for the file, which may exist for a moment before the number is
  // in it.
  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toBeTruthy();
  launcher.kill('SIGTERM');
  // A null code with a signal means that the launcher itself died of SIGTERM and did not exit by
  // its own choice.
  expect(await once(launcher, 'exit')).toEqual([null, 'SIGTERM']);
  // Signal 0 delivers nothing and only tests whether the process exists, so the throw shows that
  // the server is gone.
  expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow();
});

test('an installed server has its home where it had it, and only on Windows also by the names of Windows', () => {
  const cacheDir = tempDir();
  const { HOME, APPDATA } = commandEnv(cacheDir);
  expect([HOME, APPDATA]).toEqual([cacheDir, process.platform === 'win32' ? cacheDir : undefined]);
});

test('output that is cut to its end keeps no part of a secret', async () => {
  // The 21 characters become the 10 of [REDACTED], which with 11995 more makes 12005. Keeping the
  // last 12000 cuts off "[REDA" and leaves "CTED]". Cutting before redacting would instead have
  // left "cters", a piece of the secret.
  const { command, args } = node(`process.stdout.write('${TOKEN}' + 'x'.repeat(11_995))`);
  const { stdout } = await runInstallCommand(command, args, {
    env: {},
    timeoutMs: 20_000,
    redactValues: [TOKEN],
  });
  expect(stdout).toMatch(/^CTED\]x{11995}$/);
});

// Spaces around the text, a .git ending, capitals in the host, a final slash and a query must all
// lead to the same clone URL.
test.each([' acme/tool.git ', 'https://GitHub.com/acme/tool.git/?tab=readme'])(
  'reads the repository of %j',
  (text) => {
    expect(parseTrustedGithubRepoInput(text).cloneUrl).toBe('https://github.com/acme/tool.git');
  },
);

// The third address merely begins with github.com and belongs to another host, so comparing the
// start of the text would not be enough.
test.each([
  ['github.com/acme/tool', 'Paste an exact'],
  ['http://github.com/acme/tool', 'only accept public'],
  ['https://github.com.example.com/acme/tool', 'only accept public'],
  ['https://github.com/acme/tool/issues', 'URL itself'],
  ['acme/..', 'must look like'],
])('refuses the repository %j', (text, message) => {
  expect(() => parseTrustedGithubRepoInput(text)).toThrow(message);
});
