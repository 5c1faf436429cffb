// A thread that does the slow part of storing one attachment, so that no window freezes meanwhile.
import { parentPort, workerData } from 'node:worker_threads';
import { runAttachmentTask } from '@ostral/main/attachments/worker/tasks';

parentPort?.postMessage(await runAttachmentTask(workerData));
