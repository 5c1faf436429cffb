type Extras = Record<string, unknown>;

export interface TurnSpan {
  id: number;
  step: string;
  startedAt: number;
  sessionId?: string;
}

/** A switchable trace of where the time of a turn goes: one line per step while `isOn` holds. */
export function createTurnTimer(isOn: () => boolean, write: (line: string) => void) {
  const openStarts = new Map<string, number>();
  let lastLineAt: number | undefined;
  let spanCount = 0;

  function print(step: string, sessionId: string | undefined, extra: Extras = {}, startedAt?: number): void {
    const now = Date.now();
    const fields = [
      `step=${step}`,
      `t=${now}`,
      `dt=${now - (lastLineAt ?? now)}ms`,
      ...(startedAt === undefined ? [] : [`duration=${now - startedAt}ms`]),
      `sid=${sessionId?.slice(-8) || '-'}`,
      ...Object.entries(extra).map(
        ([key, value]) => `${key}=${typeof value === 'string' ? value : JSON.stringify(value)}`,
      ),
    ];
    lastLineAt = now;
    write(`[turn-timing] ${fields.join(' ')}`);
  }

  /** A step ending in "-start" pairs with the next of its name that ends in "-done" or "-failed". */
  function logTurnStep(step: string, sessionId?: string, extra?: Extras): void {
    if (!isOn()) return;
    const [, base = step, phase] = /^(.*)-(start|done|failed)$/.exec(step) ?? [];
    const closes = phase === 'done' || phase === 'failed';
    print(step, sessionId, extra, closes ? openStarts.get(base) : undefined);
    if (closes) openStarts.delete(base);
    if (phase === 'start') openStarts.set(base, Date.now());
  }

  /** Unlike named steps, spans stay apart when several sessions take the same step at once. */
  function startTurnSpan(step: string, sessionId?: string, extra?: Extras): TurnSpan {
    spanCount += 1;
    if (isOn()) print(`${step}-start #${spanCount}`, sessionId, extra);
    return { id: spanCount, step, startedAt: Date.now(), sessionId };
  }

  function endTurnSpan(span: TurnSpan, extra?: Extras): void {
    if (isOn()) print(`${span.step}-done #${span.id}`, span.sessionId, extra, span.startedAt);
  }

  function failTurnSpan(span: TurnSpan, extra?: Extras): void {
    if (isOn()) print(`${span.step}-failed #${span.id}`, span.sessionId, extra, span.startedAt);
  }

  return { logTurnStep, startTurnSpan, endTurnSpan, failTurnSpan };
}
