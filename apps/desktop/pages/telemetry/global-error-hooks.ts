/*
 * Routes uncaught errors, unhandled promise rejections and calls of `console.error` into the error
 * reporter. The console method is replaced by a wrapper that still writes first and then reports,
 * so installing twice would wrap it twice and report a call twice.
 */
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { rendererErrorReporter } from './error-reporter';

const HARMLESS_CONSOLE_OUTPUT = ['non-boolean attribute', 'theme name already registered', 'React DevTools'];
const MAX_TRANSIENT_LENGTH = 500;
const MAX_MESSAGE_LENGTH = 100_000;

function reportConsoleErrors(): void {
  const write = console.error.bind(console);
  // Breaks the loop when reporting itself logs an error: that inner call is written but not
  // reported.
  let reporting = false;
  console.error = (...args: unknown[]) => {
    write(...args);
    if (reporting) return;
    reporting = true;
    try {
      const text = args.map(String).join(' ');
      // Returning here still runs `finally`, so the next call can be reported again.
      if (HARMLESS_CONSOLE_OUTPUT.some((harmless) => text.includes(harmless))) return;
      const attributes = { 'error.type': 'console_error' };
      if (isTransientNetworkError(text)) {
        rendererErrorReporter.info('network.transient', {
          ...attributes,
          'network.transient': true,
          'log.message': text.slice(0, MAX_TRANSIENT_LENGTH),
        });
      } else {
        rendererErrorReporter.reportError(
          'console.error',
          new Error(text.slice(0, MAX_MESSAGE_LENGTH)),
          attributes,
        );
      }
    } catch {
      // A value without a text form must not make the console throw at its caller.
    } finally {
      reporting = false;
    }
  };
}

export function installGlobalErrorHooks(): void {
  // `event.error` can be null, for instance when a script from another origin fails; the message
  // is then all there is.
  window.addEventListener('error', (event) =>
    rendererErrorReporter.reportError('Uncaught error', event.error ?? new Error(event.message), {
      'error.type': 'uncaught_error',
      source: event.filename ?? '',
      line: String(event.lineno ?? 0),
      column: String(event.colno ?? 0),
    }),
  );
  window.addEventListener('unhandledrejection', (event) =>
    rendererErrorReporter.reportError('Unhandled rejection', event.reason, {
      'error.type': 'unhandled_rejection',
    }),
  );
  reportConsoleErrors();
}
