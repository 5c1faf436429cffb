import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { type RunningBuild, requireRuntimePath } from '../../runtime/runtime-paths';
import type { AttachmentTask, TaskInput, TaskResult } from './tasks';

const TIME_LIMIT_MS = 30_000;
const HEAP_LIMIT_MB = 1024;

/** The file would need more time or memory than an attachment may take. */
export class AttachmentTooComplexError extends Error {}

/** Works on one attachment in a thread of its own. Whatever the file does there, the application goes on. */
export async function runInAttachmentWorker<Task extends AttachmentTask>(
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
