import type { Attributes } from '@opentelemetry/api';

type ErrorReporter = (error: unknown, attributes?: Attributes) => void;

let reporter: ErrorReporter | undefined;

export function setErrorReporter(next: ErrorReporter): void {
  reporter = next;
}

/** Reports a failure that was handled but not expected. Name it with a snake-case "error.type" attribute. */
export function reportError(error: unknown, attributes?: Attributes): void {
  console.error(error);
  reporter?.(error, attributes);
}
