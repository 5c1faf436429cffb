import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { createLimit } from '@ostral/core/async/limit';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { type RunningBuild, requireRuntimePath } from '../../runtime/runtime-paths';
import type { AttachmentTask, TaskInput, TaskResult } from './tasks';

const TIME_LIMIT_MS = 30_000;
const HEAP_LIMIT_MB = 1024;
/** A photo of an iPhone takes half a gigabyte, and people attach thirty of them. The clock of each starts with its turn. */
const inTurn = createLimit(3);

/** The file would need more time or memory than an attachment may take. */
export class AttachmentTooComplexError extends Error {}

async function runInThread<Task extends AttachmentTask>(
  app: RunningBuild,
  task: Task,
  input: Omit<TaskInput, 'task'>,
): Promise<TaskResult<Task>> {
  const worker = new Worker(requireRuntimePath(app, 'attachmentWorker', 'reads attached documents'), {
    workerData: { task, ...input } satisfies TaskInput,
    env: {},
    // The libraries print warnings about features that are not used here.
    stdout: true,
    stderr: true,
    resourceLimits: { maxOldGenerationSizeMb: HEAP_LIMIT_MB },
  });
  try {
    const [result] = await once(worker, 'message', { signal: AbortSignal.timeout(TIME_LIMIT_MS) });
    return result;
  } catch (cause) {
    if (['ABORT_ERR', 'ERR_WORKER_OUT_OF_MEMORY'].includes(String(getErrorCode(cause))))
      throw new AttachmentTooComplexError('The file takes too much time or memory', { cause });
    throw cause;
  } finally {
    void worker.terminate();
  }
}

/** Works on one attachment in a thread of its own. Whatever the file does there, the application goes on. */
export function runInAttachmentWorker<Task extends AttachmentTask>(
  ...work: Parameters<typeof runInThread<Task>>
): Promise<TaskResult<Task>> {
  return inTurn(() => runInThread(...work));
}
