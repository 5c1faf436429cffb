/*
 * Collects the deep links that reach the application and passes them to `handleDeepLink` once that
 * can work. Until `drain` has supplied the dependencies, links from the command line and from
 * events wait in `pending`, in order of arrival. After that, `dispatchOrQueue` handles a link at
 * once.
 */
import { withoutQuery } from '@ostral/core/links/without-query';
import { mainLog } from '@ostral/shared/logging/logger';
import { type DeepLinkDeps, handleDeepLink } from '../deep-links/handle-deep-link';

/** Holds deep links back until the first windows exist. Their queries carry sign-in codes: never log them. */
export class DeepLinkQueue {
  private readonly pending: string[] = [];
  private deps: DeepLinkDeps | undefined;

  constructor(readonly scheme: string) {}

  linksIn(argv: readonly string[]): string[] {
    return argv.filter((argument) => argument.startsWith(`${this.scheme}://`));
  }

  /** Holds the links that this launch was started with. */
  queueColdStart(argv: readonly string[]): void {
    for (const url of this.linksIn(argv)) {
      mainLog.info('[DeepLink] Cold-start URL from argv:', withoutQuery(url));
      this.pending.push(url);
    }
  }

  dispatchOrQueue(url: string, origin: 'open-url' | 'second-instance'): void {
    if (!this.deps) {
      mainLog.info(`[DeepLink] Queued (${origin}) — dependencies not ready yet:`, withoutQuery(url));
      this.pending.push(url);
      return;
    }
    mainLog.info(`[DeepLink] Dispatching (${origin}):`, withoutQuery(url));
    this.handle(url, this.deps, 'Failed to handle deep link:');
  }

  drain(deps: DeepLinkDeps): void {
    // Set before the queue is emptied, and kept: from here on a new link is dispatched and not
    // queued.
    this.deps = deps;
    if (this.pending.length > 0) mainLog.info(`[DeepLink] Draining ${this.pending.length} queued URL(s)`);
    // `splice(0)` empties the queue and returns what was in it, so a second `drain` does not
    // handle a link twice.
    for (const url of this.pending.splice(0)) this.handle(url, deps, 'Failed to drain queued deep link:');
  }

  private handle(url: string, deps: DeepLinkDeps, failure: string): void {
    // Not awaited, so one slow or failing link does not hold up the next.
    handleDeepLink(url, this.scheme, deps).catch((error) => mainLog.error(failure, error));
  }
}
