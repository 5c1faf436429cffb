/*
 * Puts a note on code mode into the guides of the listed apps, by rewriting each SKILL.md under
 * the given folder in place. Nothing checks whether a guide already has the note, so a second run
 * over the same files would add it again: the caller must copy the guides anew first.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { debug } from '../logging/debug';

/** The guides to apps whose tools go through code execution in code mode. */
const CODE_MODE_CONNECTOR_GUIDANCE_SLUGS = `
  airtable amplemarket amplitude asana attio clickup fireflies gmail google-bigquery google-calendar
  google-docs google-drive google-sheets gorgias grain granola hubspot intercom klaviyo linear linkedin
  logfire metabase miro mixpanel monday notion one-drive outlook pipedrive quickbooks salesforce sentry
  shopify slack stripe whatsapp xero zoom`
  .trim()
  .split(/\s+/)
  .map((app) => `${app}-guidance`);

/**
 * Joined with spaces into a single line, so that the one ">" at its start quotes the whole note.
 */
export const CONNECTOR_CODE_MODE_PREAMBLE = [
  '> **Code mode is active for connector tools.** The tools named in this guide are connector paths, not',
  'directly callable MCP tools: they never appear in tool search or as `mcp__<app>__…` tools. To use one,',
  'first call `mcp__connectors__search` to load its exact path (for example `gmail.GMAIL_FETCH_EMAILS`), then',
  'call that path inside `mcp__connectors__code_execution`. Read the tool reference below as a map of the',
  'available paths.',
].join(' ');

// Carriage returns count too: text above the front matter would make the engine drop the skill.
const FRONT_MATTER_BLOCK = /^---\r?\n[\s\S]*?\n---\r?\n/;

function insertPreamble(markdown: string): string {
  const block = FRONT_MATTER_BLOCK.exec(markdown)?.[0] ?? '';
  // With front matter, the note follows it after a blank line; without, the block is empty and the
  // note comes first.
  return `${block && `${block}\n`}${CONNECTOR_CODE_MODE_PREAMBLE}\n\n${markdown.slice(block.length)}`;
}

export function applyCodeModePreamble(skillsDir: string): void {
  for (const slug of CODE_MODE_CONNECTOR_GUIDANCE_SLUGS) {
    const file = join(skillsDir, slug, 'SKILL.md');
    if (!existsSync(file)) continue;
    try {
      writeFileSync(file, insertPreamble(readFileSync(file, 'utf8')));
    } catch (error) {
      // One guide that cannot be read or written stays as it was, and the loop goes on to the
      // others.
      debug(`[connector-skills] Failed to inject code-mode preamble for ${slug}: ${error}`);
    }
  }
}
