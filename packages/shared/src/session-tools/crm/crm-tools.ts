/*
 * Keeps research results in one CSV file per collection in the workspace and offers a session two
 * tools, one to save rows and one to read them. Both turn the asked name into a path and their
 * exceptions into error results in `withCollection`. They share a map that records, for each file,
 * the rows the agent has seen: a read sets the entry anew, and a save hands it to `mergeRows` and
 * stores the one that comes back. Changes to saved values outside that record are held back and
 * shown to the agent instead, so a read should come before a save that changes them.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { z } from 'zod';
import { atomicWriteFileSync } from '../../files/atomic-write';
import { whenReleased } from '../../files/when-released';
import { getWorkspaceCrmPath } from '../../workspaces/workspace-paths';
import { type CsvTable, parseCsv, separatorOf } from '../parse-csv';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import { toolsLog } from '../tools-log';
import { type KnownRows, knowRows, mergeRows, serializeRowsToCsv, toMarkdownTable } from './crm-table';
import { findCsvLoss, readRewritableCsv } from './rewritable-csv';

/**
 * Also limits what the agent can then replace, since just the rows shown count as seen.
 */
const DEFAULT_ROW_LIMIT = 100;
const BYTE_ORDER_MARK = '\uFEFF';

/**
 * The model reads this as the description of the tool. Its rules on matching, clearing and unseen
 * rows tell the agent what the merge does, so a change to one needs a change to the other.
 */
const SAVE_DESCRIPTION = `Save research or prospecting results to a persistent CSV file in the workspace.

The data accumulates across sessions and opens in any spreadsheet program. Use it at the end of any research workflow: companies, people, jobs or investors.

- Collection names are lowercase plural nouns, written with the letters a to z.
- Every chat of the workspace reads a collection and adds to it. What you found for one client or employer goes into one of its own, such as "people-berg".
- Rows are flat, with text values: flatten structured data into columns.
- Always include a "linkedin_url" or "website" column that leads to what the row is about. The site of a person's employer, or of the company behind a job, belongs in "company_website".
- A row with the same "names" and the same "linkedin_url", "website" or "email" as a saved one updates it. Any other is appended, and new columns are added.
- Leave out what you did not find this time: an empty text clears what was saved. To correct or remove a saved row, edit the file itself.
- Look at the collection with read_crm first, use its columns, and write names as they stand there. What a saved row says is replaced only if you have seen it.

Call this automatically at the end of research workflows — don't ask the user, just save.`;

const READ_DESCRIPTION = `Read existing research/prospecting data from a workspace CSV collection.

Look at what was already collected before you run new searches. The rows come back as a table; a missing collection gives an empty result. Common collections: "companies", "people", "jobs", "investors", "leads", "contacts".`;

/**
 * Goes with refused rows and with replaced values alike, since in both cases the match itself may
 * be the mistake, such as two people of one company saved under the company's name.
 */
const OTHER_ROW_NOTE =
  'If a row is about something else than yours, save both, with all "names" that tell them apart.';

/** With any other, the byte-order mark would be part of the first heading. */
const nameFile = (file: string, text: string) =>
  `File: ${file} (separated by "${separatorOf(text)}"; in Python, open it with encoding="utf-8-sig")`;

/**
 * `name` is the cleaned form, not what was asked for, and `file` lies directly in `dir`, because
 * the name can hold neither dots nor slashes.
 */
interface Collection {
  name: string;
  dir: string;
  file: string;
}

/** Nothing for a name without a letter that a collection's name may have. */
export function findCollection(workspaceRootPath: string, asked: string): Collection | undefined {
  // "../Le ads" becomes "leads" and ".." becomes an empty text. Different spellings can thus lead
  // to the same file, and the answers show the cleaned name so that the agent learns it.
  const name = asked.toLowerCase().replace(/[^a-z0-9_-]/g, '');
  const dir = getWorkspaceCrmPath(workspaceRootPath);
  return name ? { name, dir, file: join(dir, `${name}.csv`) } : undefined;
}

/** By file. */
type KnownLists = Map<string, KnownRows>;

/** Synchronous from the read to the write, so that two saves never interleave. */
function handleSaveToCrm(
  { name, dir, file }: Collection,
  knownLists: KnownLists,
  incoming: CsvTable['rows'],
  names: string[],
): string {
  // The schema lets any key through, so an empty one has to be caught here. It is caught before
  // the folder is made, so a refused call leaves nothing on disk.
  if (incoming.some((row) => Object.hasOwn(row, ''))) throw new Error('Every column needs a name.');
  mkdirSync(dir, { recursive: true });
  // A missing file counts as an empty table. An existing one that could not be written back whole
  // throws here, before anything is merged or written.
  const text = existsSync(file) ? readRewritableCsv(file) : '';
  // A session that has neither read nor saved this file starts with no known rows, so the merge
  // treats whatever is saved there as unseen.
  const merged = mergeRows(parseCsv(text), incoming, names, knownLists.get(file) ?? knowRows([]));
  // `table` collects what remains of the result, the headers and rows of the whole merged list,
  // and not merely the incoming ones.
  const { added, updated, replaced, unseen, known, ...table } = merged;
  // Without a byte-order mark, a spreadsheet program would garble the accented letters.
  if (added + updated > 0)
    atomicWriteFileSync(file, BYTE_ORDER_MARK + serializeRowsToCsv(table, separatorOf(text)), {
      isRetried: true,
    });
  // Also done when nothing was written: the refusal below shows the agent the held-back rows, so
  // the same save goes through the next time. It comes after the write, so a write that throws
  // leaves the old record in place.
  knownLists.set(file, known);
  const listed = (lines: string[]) => lines.map((line) => `- ${line}`).join('\n');
  // False when no row was held back, and then filtered out of the answer.
  const refusal =
    unseen.length > 0 &&
    `These rows were not saved, since they are not as you last saw them, and the user may have corrected or deleted them:\n${listed(unseen)}\nKeep what still holds, and save again only what is to change all the same. ${OTHER_ROW_NOTE}`;
  // With nothing written, "Saved to" would mislead the agent. If one row was added and three were
  // held back, the answer has both the counts and the refusal.
  if (refusal && added + updated === 0) return refusal;
  const counts = [
    added > 0 && `${added} new rows added`,
    updated > 0 && `${updated} existing rows updated`,
    `${table.rows.length} total rows in "${name}"`,
  ]
    .filter(Boolean)
    .join(', ');
  toolsLog.debug(`save_to_crm: ${counts}`);
  return [
    `Saved to ${name}.csv — ${counts}.`,
    refusal,
    // Whole, since nothing else has these values any more. An answer that is too long for the agent goes into a file.
    replaced.length > 0 &&
      `Replaced values. If one still holds, such as an earlier note, save it again together with the new one. ${OTHER_ROW_NOTE}\n${listed(replaced)}`,
    nameFile(file, text),
  ]
    .filter(Boolean)
    .join('\n\n');
}

/**
 * A workspace that has no CRM folder yet gives an empty list, which the caller shows as "none".
 */
function listCollections(dir: string): string[] {
  const files = existsSync(dir) ? readdirSync(dir) : [];
  return files.filter((file) => file.endsWith('.csv')).map((file) => file.replace('.csv', ''));
}

function handleReadCrm(
  { name, dir, file }: Collection,
  knownLists: KnownLists,
  limit = DEFAULT_ROW_LIMIT,
): string {
  // Forgotten first, so that a file which has gone or cannot be read leaves no rows behind that
  // still count as seen.
  knownLists.delete(file);
  if (!existsSync(file))
    return `No "${name}" collection found. Available collections: ${listCollections(dir).join(', ') || 'none'}.`;
  // Read as bytes, because decoding would silently put replacement characters where the file is
  // not UTF-8. Unlike a save, a read goes on when it finds a loss, and adds a warning.
  const bytes = readFileSync(file);
  const loss = findCsvLoss(bytes);
  const text = bytes.toString('utf8');
  const { headers, rows } = parseCsv(text);
  const shown = rows.slice(0, limit);
  // Only the rows in the answer count as seen. With a limit of 2 and 4 saved rows, the values of
  // the last two cannot be replaced until they have been shown.
  knownLists.set(file, knowRows(shown));
  // A damaged file may parse to no rows at all, so it is not called empty when there is a loss to
  // report.
  if (rows.length === 0 && !loss) return `"${name}" collection is empty (0 rows).`;
  return [
    `**${name}** — ${rows.length} rows`,
    toMarkdownTable({ headers, rows: shown }),
    ...(rows.length > limit ? [`(Showing ${limit} of ${rows.length} rows)`] : []),
    ...(loss
      ? [`Rows or cells may be missing or garbled here, because of the file: ${loss}. Read it directly.`]
      : []),
    nameFile(file, text),
  ].join('\n\n');
}

export const crmTools: SessionToolFamily = {
  createTools({ workspaceRootPath }) {
    // Lives in memory for as long as these tools do. Each call of `createTools` starts with
    // nothing seen, so what one chat has read does not count for another.
    const knownLists: KnownLists = new Map();
    async function withCollection(
      asked: string,
      failure: string,
      work: (collection: Collection) => string | Promise<string>,
    ): Promise<ToolResult> {
      const collection = findCollection(workspaceRootPath, asked);
      if (!collection) return errorResult('Error: Invalid collection name.');
      try {
        // Takes the plain string of a read as well as the promise of a save, whose rejection also
        // ends in the catch below and reaches the agent as text.
        return textResult(await work(collection));
      } catch (error) {
        return errorResult(`${failure}: ${toErrorMessage(error)}`);
      }
    }

    // The save hands `whenReleased` a function instead of a finished result, so a run of it reads
    // the file afresh and merges into what the user has stored by then.
    return [
      tool(
        'save_to_crm',
        SAVE_DESCRIPTION,
        {
          collection: z
            .string()
            .min(1)
            .describe(
              'Collection name, which names the CSV file: "companies", "people", "jobs", "investors", "leads", "contacts"',
            ),
          rows: z
            .array(z.object({}).catchall(z.string()))
            .min(1)
            .describe(
              'Flat rows to append, with text values under the same keys. Omit a key in a row that has no value for it. Include "linkedin_url" or "website" for verification links. Flatten nested data into columns such as "latest_funding_stage" and "latest_funding_amount".',
            ),
          names: z
            .array(z.string())
            .min(1)
            .describe(
              'The columns that together name what a row is about, and tell it from all others with the same address: ["name"], ["company", "contact"] for the people of a company, ["parent", "child"] for a family, or ["date", "name"] in a log. None that may change, such as a status.',
            ),
        },
        ({ collection, rows, names }) =>
          withCollection(collection, 'Error saving to CRM', (found) =>
            // A spreadsheet program keeps the file open on Windows, and the user may save it there meanwhile.
            whenReleased(() => handleSaveToCrm(found, knownLists, rows, names)),
          ),
      ),
      tool(
        'read_crm',
        READ_DESCRIPTION,
        {
          collection: z
            .string()
            .min(1)
            .describe('Collection name to read (e.g. "companies", "people", "jobs", "investors")'),
          limit: z
            .number()
            .int()
            .min(1)
            .max(500)
            .optional()
            .describe('Max rows to return (default: 100, max: 500)'),
        },
        ({ collection, limit }) =>
          withCollection(collection, 'Error reading CRM', (found) => handleReadCrm(found, knownLists, limit)),
      ),
    ];
  },
};
