/*
 * Offers an agent tools to list, search, read, create, append to and update Apple Notes. Each call
 * builds an AppleScript from its input, runs it through the host, parses the printed records and
 * formats them as text. The tools of one createAppleNotesTools call share a KnownRecords, which is
 * told of whatever they show. An update first reads the note again and asks that store whether the
 * agent knows what it is about to replace.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { z } from 'zod';
import { runCommand } from '../../process/command-runner';
import { KnownRecords } from '../known-records';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import {
  FULL_NOTE_FIELDS,
  formatAppleNotesRead,
  formatAppleNotesSummaries,
  NOTE_FIELDS,
  type Note,
  parseRecords,
} from './note-records';
import {
  buildAppendScript,
  buildCreateScript,
  buildListScript,
  buildReadScript,
  buildSearchScript,
  buildUpdateScript,
} from './notes-scripts';
import { runAppleNotesScript, type ScriptHost } from './run-notes-script';

const DEFAULT_LIMIT = 25;

const noteId = z.string().min(1).describe('A note ID from listing or searching');
const bodyFormat = z
  .enum(['plaintext', 'html'])
  .optional()
  .describe('How body is written (default: plaintext)');
/**
 * Shared by listing and searching. The folder narrows the script itself, while the limit is
 * applied to its output, so a low limit does not make the script read fewer notes.
 */
const listFields = {
  folder: z.string().optional().describe('Only notes in the folder of this name'),
  limit: z
    .number()
    .int()
    .min(1)
    .max(100)
    .optional()
    .describe(`Most notes to return (default: ${DEFAULT_LIMIT})`),
};

/**
 * Insists on exactly one record with all ten fields. None or several is an error, since the caller
 * would otherwise show or compare the wrong note.
 */
function readNote(output: string): Note {
  const notes = parseRecords(output, FULL_NOTE_FIELDS);
  if (!notes[0] || notes.length > 1) throw new Error(`Expected one Apple Notes record, got ${notes.length}`);
  return notes[0];
}

/**
 * Named like the input of an update, so that the store can compare the current texts with the new
 * ones key by key.
 */
const textsOf = ({ title, plaintext }: Note) => ({ title, body: plaintext });

export function createAppleNotesTools(host: ScriptHost) {
  /** Notes keeps no earlier version of what is replaced. */
  const known = new KnownRecords();

  // Takes the heading and the limit first and the output later, once the script has run.
  const describeList =
    (title: string, limit = DEFAULT_LIMIT) =>
    (output: string) => {
      // The scripts write times as "2024-01-01T09:05:00", with every part padded, so the order of
      // the text is that of time. A note without a time has an empty string and comes last.
      const found = parseRecords(output, NOTE_FIELDS).sort((a, b) => b.updatedAt.localeCompare(a.updatedAt));
      const notes = found.slice(0, limit);
      // Only the title counts as shown, because a list holds no more than a snippet of the body.
      // Notes beyond the limit are not recorded, as the agent never sees them.
      for (const note of notes) known.show(note.id, { title: note.title });
      // With 40 notes and no limit given, this is " (the latest 25 of 40)". If all fit, nothing is
      // added.
      const part = notes.length < found.length ? ` (the latest ${limit} of ${found.length})` : '';
      return formatAppleNotesSummaries(title + part, notes);
    };

  function describeNote(output: string): string {
    const note = readNote(output);
    known.show(note.id, textsOf(note));
    return formatAppleNotesRead(note);
  }

  // The scripts that change a note end by returning it as it now stands. Passing that through
  // describeNote keeps the store in step, so the agent's own change does not count as unseen.
  const describeChange = (headline: string) => (output: string) => `${headline}\n\n${describeNote(output)}`;

  const run = (script: string) => runAppleNotesScript(host, script);

  async function attempt(work: () => Promise<string>): Promise<ToolResult> {
    try {
      return textResult(await work());
    } catch (error) {
      return errorResult(`Apple Notes error: ${toErrorMessage(error)}`);
    }
  }

  // The output is described inside attempt, so a malformed record becomes an error result just as
  // a failed script does.
  const answer = (script: string, describe: (output: string) => string) =>
    attempt(async () => describe(await run(script)));

  return [
    tool(
      'apple_notes_list_notes',
      "Browse the user's recent Apple Notes. Returns IDs, titles, folders, times and snippets; use apple_notes_read_note for the full content.",
      listFields,
      (input) => answer(buildListScript(input), describeList('Apple Notes recent notes', input.limit)),
    ),
    tool(
      'apple_notes_search_notes',
      'Search the titles and plain text of Apple Notes. Read a note with apple_notes_read_note before you summarise or edit it.',
      { query: z.string().min(1).describe('Text to find in titles and plain text'), ...listFields },
      (input) =>
        answer(buildSearchScript(input), describeList(`Apple Notes search: ${input.query}`, input.limit)),
    ),
    tool(
      'apple_notes_read_note',
      'Read one Apple Notes note as plain text. Ask for its raw HTML too when rich formatting must be kept in an update.',
      { noteId, includeHtml: z.boolean().optional().describe('Add the raw HTML body') },
      (input) => answer(buildReadScript(input), describeNote),
    ),
    tool(
      'apple_notes_create_note',
      'Save something new in Apple Notes, by default as plain text in the default folder. Use this rather than a shell: it goes through the Notes automation interface.',
      {
        title: z.string().min(1).describe("The note's title"),
        body: z.string().describe("The note's content"),
        folder: z
          .string()
          .optional()
          .describe('Folder name (default: the default folder of the default account)'),
        bodyFormat,
      },
      (input) => answer(buildCreateScript(input), describeChange('Created Apple Notes note.')),
    ),
    tool(
      'apple_notes_append_note',
      'Add text at the end of an existing Apple Notes note, keeping its body: for logs, meeting notes, running lists and follow-ups. Find the ID by searching or reading first.',
      {
        noteId,
        text: z.string().min(1).describe('Plain text to add at the end'),
        separator: z.string().optional().describe('Text put before it (default: two line feeds)'),
      },
      (input) => answer(buildAppendScript(input), describeChange('Appended to Apple Notes note.')),
    ),
    tool(
      'apple_notes_update_note',
      'Replace the title or the body of an Apple Notes note. Use it only to rewrite, clean up, rename or replace; for additions prefer apple_notes_append_note.',
      {
        noteId,
        title: z.string().optional().describe('A new title'),
        body: z.string().optional().describe('A new body'),
        bodyFormat,
      },
      async (input) => {
        const { noteId: id, title, body } = input;
        // Compared with undefined, because an empty string is a value here and not a missing one.
        if (title === undefined && body === undefined)
          return errorResult('Apple Notes update requires title or body.');
        return attempt(async () => {
          // Read afresh on each update, since the user may have edited the note after the agent
          // last saw it.
          const current = readNote(await run(buildReadScript({ noteId: id })));
          // A refusal is returned as ordinary text, not thrown, so the agent gets it as a normal
          // answer. The update script is then not even built.
          const refusal = known.refuse(id, textsOf(current), { title, body });
          return refusal ?? describeChange('Updated Apple Notes note.')(await run(buildUpdateScript(input)));
        });
      },
    ),
  ];
}

export const appleNotesTools: SessionToolFamily = {
  localApp: 'apple-notes',
  createTools: () => createAppleNotesTools({ platform: process.platform, run: runCommand }),
};
