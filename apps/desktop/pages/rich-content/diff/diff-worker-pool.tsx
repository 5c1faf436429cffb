/*
 * Shares a few highlighting workers among the diffs below the provider. Each request gets an id
 * that selects its worker, and the answer with the same id goes to the listener stored under it.
 */
import { createContext, type ReactNode, useEffect, useMemo } from 'react';
import type { ColouredToken, HighlightAnswer, HighlightRequest } from './highlight-protocol';

function createDiffWorker(): Worker {
  return new Worker(new URL('./diff-worker.ts', import.meta.url), { type: 'module' });
}

/** Hands requests to its workers in turn, starting each when it is first needed. */
class DiffWorkerPool {
  private workers: Worker[] = [];
  private readonly listeners = new Map<number, (tokens: ColouredToken[][]) => void>();
  private nextId = 0;

  constructor(private readonly size: number) {}

  /** Returns the function that withdraws interest in the answer. */
  highlight(
    request: Omit<HighlightRequest, 'id'>,
    listener: (tokens: ColouredToken[][]) => void,
  ): () => void {
    const id = this.nextId++;
    // With a size of 2 the ids 0, 1, 2, 3 use the workers 0, 1, 0, 1, and the first two start
    // them.
    const worker = this.workers[id % this.size] ?? this.startWorker();
    this.listeners.set(id, listener);
    worker.postMessage({ id, ...request } satisfies HighlightRequest);
    // The worker still finishes its job, but the answer then finds no listener and is dropped.
    return () => this.listeners.delete(id);
  }

  stop(): void {
    for (const worker of this.workers) worker.terminate();
    // Emptied so that a later request starts new workers instead of posting to ended ones.
    this.workers = [];
  }

  private startWorker(): Worker {
    const worker = createDiffWorker();
    worker.addEventListener('message', ({ data }: MessageEvent<HighlightAnswer>) =>
      this.listeners.get(data.id)?.(data.tokens),
    );
    this.workers.push(worker);
    return worker;
  }
}

/** Without a pool, diffs are drawn without syntax colours. */
export const DiffWorkerPoolContext = createContext<DiffWorkerPool | undefined>(undefined);

const POOL_SIZE = 2;

export function DiffWorkerPoolProvider({ children }: { children: ReactNode }) {
  const pool = useMemo(() => new DiffWorkerPool(POOL_SIZE), []);
  useEffect(() => () => pool.stop(), [pool]);
  return <DiffWorkerPoolContext value={pool}>{children}</DiffWorkerPoolContext>;
}
