import { makeReadableVersion } from '../documents/readable-version';

const TASKS = {
  makeReadableVersion,
  async heicToJpeg(bytes: Buffer): Promise<Uint8Array> {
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
}

export function runAttachmentTask({ task, bytes, name }: TaskInput): Promise<unknown> {
  return TASKS[task](Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length), name);
}
