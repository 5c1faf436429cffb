/*
 * Runs one named job on an attachment's bytes. The task names and result types are derived from
 * the table, so a new entry there extends both.
 */
import { takePdfPages } from '../documents/pdf-pages';
import { makeReadableVersion } from '../documents/readable-version';

const TASKS = {
  makeReadableVersion,
  takePdfPages: (bytes: Buffer, _name: string, range?: string) => takePdfPages(bytes, range),
  async heicToJpeg(bytes: Buffer): Promise<Uint8Array> {
    // Loaded on demand, so other tasks don't pay for the converter.
    const { default: convert } = await import('heic-convert');
    return new Uint8Array(await convert({ buffer: bytes, format: 'JPEG', quality: 1 }));
  },
};

type Tasks = typeof TASKS;

export type AttachmentTask = keyof Tasks;
export type TaskResult<Task extends AttachmentTask> = Awaited<ReturnType<Tasks[Task]>>;

export interface TaskInput {
  task: AttachmentTask;
  bytes: Uint8Array;
  name: string;
  /** Of pages, as in "5-12". */
  range?: string;
}

export function runAttachmentTask({ task, bytes, name, range }: TaskInput): Promise<unknown> {
  // A view without copying; offset and length matter when the bytes are part of a larger buffer.
  return TASKS[task](Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length), name, range);
}
