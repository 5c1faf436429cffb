// The "chrome-browser" MCP server of one session: the Chrome DevTools MCP server, confined to the session's own tabs.
import { createInterface } from 'node:readline';
import { sleep } from '@ostral/core/async/delay';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { watchHostRequests } from './chrome-proxy/host-requests';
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
  let isEnding = false;
  const end = async (signal?: NodeJS.Signals) => {
    if (isEnding) return;
    isEnding = true;
    await sleep(proxy.reapOwnedTabs());
    proxy.stop(signal);
    process.exit(0);
  };

  createInterface({ input: process.stdin })
    .on('line', (line) => proxy.receive(line))
    .on('close', () => void end());
  process.stdout.on('error', () => void end());
  process.on('SIGTERM', end).on('SIGINT', end);
  watchHostRequests(options.focusRequestFile, (id, command) => proxy.handleHostRequest(id, command));
} catch (error) {
  fail(error);
}
