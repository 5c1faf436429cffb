import type { Attributes, Span } from '@opentelemetry/api';

/** A span processor that sets the process's current context on every span as it starts. */
export class ContextStampingProcessor {
  constructor(private readonly getContext: () => Attributes) {}

  onStart(span: Span): void {
    span.setAttributes(this.getContext());
  }

  onEnd(): void {}

  async forceFlush(): Promise<void> {}

  async shutdown(): Promise<void> {}
}
