/*
 * Runs the bundled proxy as real processes against a temporary lock folder. One test follows a
 * lease from a refused rival through a killed owner to a clean end; the other forges a stale lease
 * around a process that must survive. Both first wait for an echo, which proves that the lease is
 * held and the server is running.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { tempDir } from '@ostral/testkit/temp-dir';
import { watchProcess } from '@ostral/testkit/watched-process';
import { expect, onTestFinished, test } from 'vitest';

/** Echoes its input, and outlives the end of it. */
const SERVER = `process.stdin.on('data', (chunk) => process.stdout.write(chunk)); setInterval(() => {}, 60000)`;

async function setUp() {
  const script = await buildHelperScript('playwright-mcp-profile-proxy', tempDir());
  const locks = tempDir();
  // The pattern skips the mutex folder, whose name ends in ".json.mutex".
  const leasePath = () => join(locks, readdirSync(locks).find((name) => /^\w+\.json$/.test(name)) ?? '');

  function start(server = SERVER) {
    // Passes one flag joined by "=" and the others as separate arguments, so both forms are
    // exercised.
    const flags = ['--workspace-id=w', '--profile-path', join(locks, 'profile'), '--lock-root', locks];
    const child = spawn(process.execPath, [script, ...flags, '--', process.execPath, '-e', server]);
    onTestFinished(() => void child.kill());
    let errors = '';
    child.stderr.on('data', (chunk) => {
      errors += chunk;
    });
    // Waits for 'close' and not 'exit', because error output may still arrive after the exit.
    const ended = once(child, 'close').then(([code]) => ({ code, errors }));
    const echoes = async () => {
      child.stdin.write('ping');
      expect(String(await once(child.stdout, 'data'))).toBe('ping');
    };
    return { child, ended, echoes };
  }
  return { start, locks, leasePath, lease: () => JSON.parse(readFileSync(leasePath(), 'utf8')) };
}

test('a second proxy is busy; once the first is killed, the next takes over without its server', async () => {
  const { start, locks } = await setUp();
  const server = await watchProcess();
  const first = start(`${SERVER}; ${server.script}`);
  await first.echoes();
  const second = start();
  second.child.stdin.write('{"jsonrpc":"2.0","id":7,"method":"initialize"}\n');
  expect(JSON.parse(String(await once(second.child.stdout, 'data')))).toMatchObject({
    id: 7,
    error: { message: expect.stringContaining('Playwright profile busy') },
  });
  // A refused proxy answers requests until its input ends, and only then exits with 1.
  second.child.stdin.end();
  expect(await second.ended).toMatchObject({ code: 1 });

  // SIGKILL leaves the proxy no chance to clean up, so its lease stays behind with a dead owner.
  first.child.kill('SIGKILL');
  await first.ended;
  const next = start();
  await next.echoes();
  // Ends because the takeover stops the child that the old lease recorded.
  await server.ended;
  next.child.stdin.end();
  expect(await next.ended).toEqual({
    code: 0,
    errors: expect.stringMatching(/reason=owner_pid_dead/),
  });
  // Neither the lease nor a mutex may remain after a normal end.
  expect(readdirSync(locks)).toEqual([]);
});

test('a stale lease does not get a process killed that merely has the recorded id', async () => {
  const { start, lease, leasePath } = await setUp();
  const first = start();
  await first.echoes();
  // With its lock gone, the first proxy cannot renew the lease meanwhile.
  const stale = { lockId: 'another', heartbeatAt: 0, childStartedAt: 'before the reboot' };
  // The owner's id stays that of the live first proxy, so the heartbeat of 0 is what makes the
  // lease stale. The recorded child is alive too, and only its start time differs.
  writeFileSync(leasePath(), JSON.stringify({ ...lease(), ...stale }));

  // The child's own exit code, 3, passes through the proxy, which shows that the takeover
  // succeeded.
  expect(await start('process.exit(3)').ended).toEqual({
    code: 3,
    errors: expect.not.stringMatching(/orphan/i),
  });
});
