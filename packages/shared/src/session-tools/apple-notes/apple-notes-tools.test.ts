/*
 * Exercises the Apple Notes tools over a fake command runner, so no test starts osascript or needs
 * Notes. The fake keeps every script it is handed on standard input and answers each with the same
 * fixed result. A test can thus check both ends: the text that the agent gets, and the AppleScript
 * that would have run.
 */
import { expect, test } from 'vitest';
import type { CommandResult } from '../../process/command-runner';
import { connectTools } from '../session-tools.fixture';
import { createAppleNotesTools } from './apple-notes-tools';

/**
 * The given fields overlay a run that succeeded, so a test names only what differs. The answer
 * stays the same after a script that writes, too.
 */
async function openNotes(result: Partial<CommandResult>) {
  const scripts: unknown[] = [];
  const tools = createAppleNotesTools({
    platform: 'darwin',
    async run(_command, _args, options) {
      scripts.push(options?.input);
      return { stdout: '', stderr: '', exitCode: 0, timedOut: false, ...result };
    },
  });
  return { scripts, ...(await connectTools(tools)) };
}

const record = (...fields: string[]) => `${fields.join('\u001e')}\u001d`;
/**
 * Ten fields, as many as the reading of a single note demands. The text is the ninth.
 */
const noteSaying = (text: string) => record('1', 'T', 'Notes', '', '', 'false', 'false', '', text, '');

test('the newest notes are listed first, with the number of all', async () => {
  // The older note comes first, so a limit of 1 gives the right one only if sorting precedes the
  // cut. "TRUE" and the empty fields check the flags and the substitutes for a missing title and
  // folder.
  const stdout = `${record('1', 'Old', 'Notes', '', '2024-01-01', 'false', 'false', 'a')}${record('2', '', '', '', '2025-01-01', 'true', 'TRUE', '')}\n`;
  const { call } = await openNotes({ stdout });
  expect((await call('apple_notes_list_notes', { limit: 1 })).text).toBe(
    'Apple Notes recent notes (the latest 1 of 2)\n\n1. (untitled) (locked, shared)\n   ID: 2\n   Folder: (unknown)\n   Updated: 2025-01-01',
  );
});

test('input enters a script only as escaped literals', async () => {
  const { call, scripts } = await openNotes({
    stdout: noteSaying('Body'),
  });
  const { text } = await call('apple_notes_create_note', { title: '\\" & quit', body: 'a < b\n\nc' });
  expect(scripts[0]).toContain(
    String.raw`{name:"\\\" & quit", body:"<div>a &lt; b</div><div><br></div><div>c</div>"}`,
  );
  expect(text).toMatch(/^Created Apple Notes note\..*Plaintext:\nBody$/s);
});

test('a note is rewritten only after the agent has read what it says now', async () => {
  const { call, scripts } = await openNotes({ stdout: noteSaying('Milk\nCall Anna') });
  // The body "Milk" would drop "Call Anna", which the agent has not seen yet. The first call
  // therefore only shows the note, and the same call then goes through.
  const update = () => call('apple_notes_update_note', { noteId: '1', body: 'Milk' });
  // Whole, where the engine would leave out the middle of an error.
  expect(await update()).toEqual({ text: expect.stringContaining('Call Anna'), isError: false });
  expect(scripts.join()).not.toContain('set body');
  await update();
  expect(scripts.join()).toContain('set body');
});

test.each([
  [{ exitCode: 1, stderr: 'Not authorized (-1743)' }, 'allow Ostral to control Notes'],
  [{ exitCode: 1, stderr: 'Can’t get folder "Taxes (2024)". (-1728)' }, 'object not found'],
  [{ exitCode: null, timedOut: true }, 'timed out after 20s. A change may still go through'],
  [{ exitCode: null }, 'failed with no stderr output'],
  [{ stdout: record('1') }, 'expected 8 fields, got 1'],
])('%j is a failure', async (result, text) => {
  expect(await (await openNotes(result)).call('apple_notes_list_notes')).toEqual({
    text: expect.stringContaining(text),
    isError: true,
  });
});

test('a note with attachments keeps its text, and can get a new title', async () => {
  const { call, scripts } = await openNotes({ stdout: noteSaying('x') });
  await call('apple_notes_append_note', { noteId: '1', text: 'x' });
  await call('apple_notes_update_note', { noteId: '1', title: 'New', body: 'y' });
  await call('apple_notes_update_note', { noteId: '1', title: 'T' });
  // Without the "s" flag the dot stops at the line's end, so the check must stand directly above
  // the first line that sets something.
  const refusal = /if \(count of attachments of theNote\) > 0 then error.*\n {2}set /;
  expect(
    scripts
      .filter((script) => /\n {2}set (?:body|name)/.test(String(script)))
      .map((script) => refusal.test(String(script))),
  ).toEqual([true, true, false]);
});
