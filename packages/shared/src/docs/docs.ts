import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';
import { debug } from '../logging/debug';
import { toPortablePath } from '../paths/portable-path';
import { loadResourceSet, type ResourceSet, writeResourceSet } from './resource-set';

let bundledDocs: ResourceSet | undefined;
let syncedDir: string | undefined;

export function getDocsDir(): string {
  return join(getConfigDir(), 'docs');
}

/** The documentation that ships with the application, by file name. */
export function getBundledDocs(): ResourceSet {
  bundledDocs ??= loadResourceSet('docs');
  return bundledDocs;
}

/** Puts the documentation where the agent can read it with its file tools. */
export function initializeDocs(): void {
  const dir = getDocsDir();
  if (dir === syncedDir) return;
  const docs = getBundledDocs();
  writeResourceSet(docs, dir);
  syncedDir = dir;
  debug(`[docs] Synced ${docs.size} docs`);
}

const appRoot = toPortablePath(getConfigDir()).replaceAll('\\', '/');
const docsDir = `${appRoot}/docs/`;

/** Where prompts and tool descriptions tell the agent to look: under "~/.ostral" in an ordinary install. */
export const DOC_REFS = {
  appRoot,
  docsDir,
  permissions: `${docsDir}permissions.md`,
  skills: `${docsDir}skills.md`,
  themes: `${docsDir}themes.md`,
  labels: `${docsDir}labels.md`,
  toolIcons: `${docsDir}tool-icons.md`,
  hooks: `${docsDir}hooks.md`,
  mermaid: `${docsDir}mermaid.md`,
  dataTables: `${docsDir}data-tables.md`,
  htmlPreview: `${docsDir}html-preview.md`,
  pdfPreview: `${docsDir}pdf-preview.md`,
  charts: `${docsDir}charts.md`,
  llmTool: `${docsDir}llm-tool.md`,
} as const;
