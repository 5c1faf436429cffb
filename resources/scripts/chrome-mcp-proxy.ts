// The "chrome-browser" MCP server of one session: the Chrome DevTools MCP server, confined to the session's own tabs.
import { createInterface } from 'node:readline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { log } from './chrome-proxy/log';
import { readProxyOptions } from './chrome-proxy/options';
import { ChromeProxy } from './chrome-proxy/proxy';

function fail(error: unknown): never {
  log(toErrorMessage(error));
  process.exit(1);
}

try {
  const options = readProxyOptions(process.argv.slice(2));
  const proxy = new ChromeProxy(options, (line) => process.stdout.write(`${line}\n`), fail);
  // The session's tabs stay for its next proxy.
  const end = (signal?: NodeJS.Signals) => {
    proxy.stop(signal);
    process.exit(0);
  };

  createInterface({ input: process.stdin })
    .on('line', (line) => proxy.receive(line))
    .on('close', () => end());
  process.stdout.on('error', () => end());
  process.on('SIGTERM', end).on('SIGINT', end);
} catch (error) {
  fail(error);
}
