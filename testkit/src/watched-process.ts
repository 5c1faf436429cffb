import { onTestFinished } from 'vitest';
import { startLoopbackServer } from './loopback-server';

/**
 * A piece of script by which the process that runs it can be seen to start and to end, whoever started it: a killed
 * process may keep its id for a while.
 */
export async function watchProcess(): Promise<{
  script: string;
  started: Promise<void>;
  ended: Promise<void>;
}> {
  const [started, ended] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const server = await startLoopbackServer((_request, response) => {
    started.resolve();
    response.once('close', ended.resolve);
  });
  onTestFinished(server.close);
  return { script: `fetch('${server.url}')`, started: started.promise, ended: ended.promise };
}
