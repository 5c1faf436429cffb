import { once } from 'node:events';
import { createServer } from 'node:net';

// Below the range from which systems hand out free ports, so nothing takes one between choice and use.
const FIRST_PORT = 20_000;
const SETS = 2000;
const PORTS_PER_SET = 5;

export interface PortSet {
  backend: number;
  appReturn: number;
  mcpOAuth: number;
  debugging: number;
  release(): void;
}

async function hold(port: number) {
  const server = createServer();
  await once(server.listen(port, '127.0.0.1'), 'listening');
  return server;
}

/** Ports for one application. Holding the set's first port claims it against drivers in other processes. */
export async function claimPortSet(): Promise<PortSet> {
  for (;;) {
    const first = FIRST_PORT + Math.floor(Math.random() * SETS) * PORTS_PER_SET;
    const attempts = await Promise.allSettled(
      Array.from({ length: PORTS_PER_SET }, (_, index) => hold(first + index)),
    );
    const held = attempts.flatMap((attempt) => (attempt.status === 'fulfilled' ? [attempt.value] : []));
    const claim = held.length === PORTS_PER_SET ? held.shift() : undefined;
    await Promise.all(held.map((server) => once(server.close(), 'close')));
    if (!claim) continue;
    return {
      backend: first + 1,
      appReturn: first + 2,
      mcpOAuth: first + 3,
      debugging: first + 4,
      release: () => claim.close(),
    };
  }
}
