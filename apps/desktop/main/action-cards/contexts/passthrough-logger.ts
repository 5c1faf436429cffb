/*
 * Gives integrations a logger that writes straight to the main log. A span logs its entry, runs
 * its body and logs its exit, and spans can nest because the body receives the same logger.
 */
import type { IntegrationLogger } from '@ostral/action-cards-core/hook-contexts';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';

const PREFIX = '[action-card-span]';

/** Writes an integration's spans and events to the main log. */
export function createPassthroughLogger(): IntegrationLogger {
  const logger: IntegrationLogger = {
    async span(name, body) {
      mainLog.info(`${PREFIX} enter ${name}`);
      try {
        const result = await body(logger);
        mainLog.info(`${PREFIX} exit ${name}`);
        return result;
      } catch (error) {
        mainLog.warn(`${PREFIX} exit ${name} (error)`, { message: toErrorMessage(error) });
        // Thrown on, so that wrapping work in a span does not swallow its failure.
        throw error;
      }
    },
    event: (name, attributes = {}) => mainLog.info(`${PREFIX} event ${name}`, attributes),
    warn: (name, attributes = {}) => mainLog.warn(`${PREFIX} ${name}`, attributes),
    // Attributes are dropped, as there is no span object to hold them.
    setAttribute: () => {},
  };
  return logger;
}
