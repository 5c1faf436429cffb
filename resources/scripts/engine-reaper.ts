// Outlives the application by a moment. Each line of its input lists the agent engines that run now; when the input
// ends, the application has gone, and those engines are ended with everything they started.
import { createInterface } from 'node:readline';
import { setTimeout as delay } from 'node:timers/promises';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import { signalProcess } from '@ostral/shared/process/signal-process';

/** Time for an engine to finish writing its transcript. */
const GRACE_MS = 3000;
const POLL_MS = 100;

let engines: number[] = [];
for await (const line of createInterface({ input: process.stdin })) engines = JSON.parse(line);

for (const pid of engines) killProcessTree(pid, 'SIGTERM');
for (let waited = 0; engines.length > 0 && waited < GRACE_MS; waited += POLL_MS) {
  await delay(POLL_MS);
  engines = engines.filter((pid) => signalProcess(pid, 0));
}
for (const pid of engines) killProcessTree(pid);
