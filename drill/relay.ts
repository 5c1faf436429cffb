import { request as forward, type IncomingHttpHeaders } from 'node:http';
import { type LoopbackServer, readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';

export const FAULTS = ['stopped', 'stalled', 'answering junk'] as const;
export type Fault = (typeof FAULTS)[number];

export interface Relay extends LoopbackServer {
  /** Every request that came, relayed or not. */
  seen: { path: string; headers: IncomingHttpHeaders; body: Buffer }[];
  /** Fails every request in this way for as long as `work` runs. */
  during<Result>(fault: Fault, work: () => Promise<Result>): Promise<Result>;
}

/** Stands in front of a server on loopback. A stopped one keeps its port, and resets every connection. */
export async function startRelay(targetUrl: string): Promise<Relay> {
  const seen: Relay['seen'] = [];
  let fault: Fault | undefined;
  const server = await startLoopbackServer(async (request, response) => {
    const { url: path = '/', method, headers } = request;
    const body = await readBody(request).catch(() => Buffer.alloc(0));
    seen.push({ path, headers, body });
    if (fault === 'stalled') return;
    if (fault === 'stopped') return void request.socket.resetAndDestroy();
    if (fault === 'answering junk')
      return void response.writeHead(200, { 'content-type': 'application/json' }).end('<html>\u0000{"junk');

    const target = new URL(path, targetUrl);
    const outgoing = forward(
      target,
      { method, headers: { ...headers, host: target.host }, agent: false },
      (answer) => answer.pipe(response.writeHead(answer.statusCode ?? 502, answer.headers)),
    );
    outgoing.on('error', () => response.destroy()).end(body);
    response.on('close', () => outgoing.destroy());
  });
  return {
    ...server,
    seen,
    async during(chosen, work) {
      fault = chosen;
      try {
        return await work();
      } finally {
        fault = undefined;
      }
    },
  };
}
