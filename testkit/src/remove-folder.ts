import { rm } from 'node:fs/promises';

/** Windows keeps a folder while a program works in it, so this waits for those that have just been told to end. */
export const removeFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 20 });
