import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { quoteText } from '@ostral/core/text/quoted-text';
import { z } from 'zod';
import { runCommand } from '../../process/command-runner';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import {
  FULL_NOTE_FIELDS,
  formatAppleNotesRead,
  formatAppleNotesSummaries,
  NOTE_FIELDS,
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

function describeList(title: string, limit = DEFAULT_LIMIT) {
  return (output: string) => {
    const notes = parseRecords(output, NOTE_FIELDS).sort((a, b) => b.updatedAt.localeCompare(a.updatedAt));
    return formatAppleNotesSummaries(title, notes.slice(0, limit));
  };
}

function describeNote(output: string): string {
  const notes = parseRecords(output, FULL_NOTE_FIELDS);
  if (!notes[0] || notes.length > 1) throw new Error(`Expected one Apple Notes record, got ${notes.length}`);
  return formatAppleNotesRead(notes[0]);
}

function describeChange(headline: string) {
  return (output: string) => {
    const [note] = parseRecords(output, FULL_NOTE_FIELDS);
    if (!note) throw new Error('AppleScript returned no records');
    const { html: formerText } = note;
    const text = `${headline}\n\n${formatAppleNotesRead({ ...note, html: undefined })}`;
    // The user may have added to it since the agent read it, and Notes keeps no earlier version.
    return formerText
      ? `${text}\n\nThis replaced the text below. If anything that is missing now still holds, put it back:\n${quoteText(formerText)}`
      : text;
  };
}

export function createAppleNotesTools(host: ScriptHost) {
  async function answer(script: string, describe: (output: string) => string): Promise<ToolResult> {
    try {
      return textResult(describe(await runAppleNotesScript(host, script)));
    } catch (error) {
      return errorResult(`Apple Notes error: ${toErrorMessage(error)}`);
    }
  }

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
      async (input) =>
        input.title === undefined && input.body === undefined
          ? errorResult('Apple Notes update requires title or body.')
          : answer(buildUpdateScript(input), describeChange('Updated Apple Notes note.')),
    ),
  ];
}

export const appleNotesTools: SessionToolFamily = {
  localApp: 'apple-notes',
  createTools: () => createAppleNotesTools({ platform: process.platform, run: runCommand }),
};
