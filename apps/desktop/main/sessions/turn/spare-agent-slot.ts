import type { SpanContext } from '@opentelemetry/api';
import { getThinCloudEnabled } from '@ostral/shared/config/feature-gates';
import type {
  SessionRuntimeAgent,
  SessionRuntimeAgentInput,
} from '../../session-runtime/session-runtime-agent';
import type { SessionInstance } from '../session-instance';

/** Long enough to write a first message. An idle engine holds some 250 MB. */
const SPARE_LIFETIME_MS = 5 * 60_000;

interface SpareAgent {
  agent: SessionRuntimeAgent;
  /** Of `launchFingerprint`, at its creation. */
  fingerprint: string;
  envOverrides: SessionInstance['envOverrides'];
  /** The trace that its engine reports to. */
  trace: SpanContext;
}

/** Covers what an agent is created with, credentials included. What its engine reads at start-up is compared there. */
export function launchFingerprint(input: SessionRuntimeAgentInput): string {
  return JSON.stringify([input, getThinCloudEnabled()], (name, value: unknown) =>
    name === 'lastUsedAt' ? undefined : value,
  );
}

/** Holds the one agent whose engine was started before its chat's first message. */
export class SpareAgentSlot {
  private current?: { sessionId: string; claim: AbortController; expiry: NodeJS.Timeout; spare?: SpareAgent };

  /** Gives the slot to a session. The signal fires when its spare is no longer wanted, never after it was taken. */
  reserve(sessionId: string): AbortSignal {
    this.clear();
    const claim = new AbortController();
    this.current = { sessionId, claim, expiry: setTimeout(() => this.clear(), SPARE_LIFETIME_MS).unref() };
    return claim.signal;
  }

  /** For the holder of a signal that has not fired. */
  fill(spare: SpareAgent): void {
    if (this.current) this.current.spare = spare;
  }

  /** The session's spare, if it is ready and just what `input` would create. Otherwise it is ended. */
  take(session: SessionInstance, input: SessionRuntimeAgentInput): SessionRuntimeAgent | undefined {
    if (this.current?.sessionId !== session.id) return undefined;
    const { spare, expiry } = this.current;
    if (!spare || spare.fingerprint !== launchFingerprint(input)) {
      this.clear();
      return undefined;
    }
    clearTimeout(expiry);
    this.current = undefined;
    // Each turn puts its trace there, for the agent's next process.
    session.envOverrides = spare.envOverrides;
    session.spareTrace = spare.trace;
    return spare.agent;
  }

  get agent(): SessionRuntimeAgent | undefined {
    return this.current?.spare?.agent;
  }

  isReservedFor(sessionId: string): boolean {
    return this.current?.sessionId === sessionId;
  }

  clear(): void {
    if (!this.current) return;
    const { claim, expiry } = this.current;
    this.current = undefined;
    clearTimeout(expiry);
    claim.abort();
  }
}
