/*
 * Exercises atomic writes, setting files aside and deleting folders against a real file system,
 * including files and folders that another thread, process or pending write is still using. Each
 * test works in its own temporary folder and checks what is left there.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { keptMode } from '@ostral/testkit/kept-mode';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { atomicWriteJson, atomicWriteJsonSync } from './atomic-write';
import { deleteFolder, deleteFolderWhole } from './delete-folder';
import { setAside } from './set-aside';

test.each([atomicWriteJson, atomicWriteJsonSync])(
  'an atomic write sets the mode and cleans up after a failure (%#)',
  async (write) => {
    const dir = join(tempDir(), 'new');
    await write(join(dir, 'a.json'), { a: 1 }, { mode: 0o600, createParents: true });
    expect(readFileSync(join(dir, 'a.json'), 'utf8')).toBe('{\n  "a": 1\n}\n');
    expect(statSync(join(dir, 'a.json')).mode & 0o777).toBe(keptMode(0o600));

    mkdirSync(join(dir, 'folder'));
    // A file cannot be renamed onto a folder, so the write fails at its last step. The async
    // wrapper turns the throw of the synchronous variant into a rejection, and the listing then
    // shows that no temporary file stayed behind.
    await expect(async () => write(join(dir, 'folder'), {})).rejects.toThrow();
    expect(readdirSync(dir)).toEqual(['a.json', 'folder']);
  },
);

test('setting aside keeps every earlier copy', () => {
  const path = join(tempDir(), 'config.json');
  const kept = ['one', 'two'].map((content) => {
    writeFileSync(path, content);
    return setAside(path)!;
  });
  expect(kept.map((copy) => readFileSync(copy, 'utf8'))).toEqual(['one', 'two']);
  // With the file already moved away there is nothing to set aside, which gives null rather than
  // an error.
  expect(setAside(path)).toBeNull();
});

test.each([atomicWriteJson, atomicWriteJsonSync])(
  'a save waits for another program that has the file open (%#)',
  async (write) => {
    const path = join(tempDir(), 'config.json');
    writeFileSync(path, '{}');
    // The file is held open in a worker because the synchronous save blocks this thread, and a
    // timer here could not fire to close it.
    const reader = new Worker(
      `const { closeSync, openSync } = require('node:fs');
       const { parentPort, workerData } = require('node:worker_threads');
       const file = openSync(workerData);
       parentPort.postMessage('open');
       setTimeout(() => closeSync(file), 300);`,
      { eval: true, workerData: path },
    );
    // Waits until the file is really open; otherwise the save could finish before there is
    // anything to wait for.
    await once(reader, 'message');
    await write(path, { a: 1 });
    expect(readFileSync(path, 'utf8')).toBe('{\n  "a": 1\n}\n');
  },
);

test('a folder is deleted also while a program that is ending writes into it', async () => {
  const folder = join(tempDir(), 'chat');
  mkdirSync(folder);
  const end = Date.now() + 100;
  async function writeOn() {
    for (let line = 0; Date.now() < end; line++) await writeFile(join(folder, `${line}.log`), '');
  }
  // Once the folder is gone a write fails and ends the loop, which is expected here.
  const written = writeOn().catch(() => {});
  await deleteFolder(folder);
  await written;
  expect(existsSync(folder)).toBe(false);
});

test('a folder of which a program has a part keeps all the rest', async () => {
  needs('folders that are locked while a process works in them');
  const folder = join(tempDir(), 'chat');
  const part = join(folder, 'data');
  mkdirSync(part, { recursive: true });
  writeFileSync(join(folder, 'letter.docx'), 'Dear Bo');
  const program = spawn(process.execPath, ['-e', 'console.log(); setInterval(() => {}, 1000)'], {
    cwd: part,
  });
  // The empty line printed by the program shows that it is running, and so has its working folder
  // in use.
  await once(program.stdout, 'data');
  await expect(deleteFolderWhole(folder)).rejects.toThrow('EBUSY');
  // Nothing was removed, not even the letter that no program had open.
  expect(readdirSync(folder)).toEqual(['data', 'letter.docx']);

  program.kill();
  await deleteFolderWhole(folder);
  expect(existsSync(folder)).toBe(false);
});
