/*
 * Exports a workflow to a picture and imports workflows from a dropped PNG. Both go over the
 * bridge, which does the reading and writing of the picture, while the code here picks the file
 * and words the toasts. Failures end in a toast instead of a rejection, so callers can discard the
 * promises.
 */
import { toBase64 } from '@ostral/contract/bridge/wire-codec';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { getUserErrorMessage } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';
import { appToast } from '../ui/app-toast';

function showFailure(action: 'export' | 'import', error: unknown): void {
  appToast.error(`Failed to ${action} workflow: ${getUserErrorMessage(error) || 'Unknown error'}`);
}

/**
 * Five files are listed by name; six become "6 further files".
 */
const MAX_NAMED_FILES = 5;

/** Nobody sees in a picture that it holds a list of pupils. */
function describeFiles(files: string[]): string | undefined {
  if (files.length === 0) return undefined;
  const names = files.length > MAX_NAMED_FILES ? `${files.length} further files` : files.join(', ');
  return `Whoever gets the picture can also read what lies in the workflow's folder: ${names}.`;
}

export async function exportWorkflow(
  workspaceId: string,
  { slug, metadata: { name } }: LoadedSkill,
): Promise<void> {
  try {
    const answer = await rpc('skills.exportToken', { workspaceId, skillSlug: slug, skillName: name });
    // Nothing was saved, which is not treated as a failure, so no toast appears.
    if (!answer.saved) return;
    appToast.success(`Saved "${name}" workflow`, { description: describeFiles(answer.files) });
  } catch (error) {
    showFailure('export', error);
  }
}

/** Imports the first PNG among the files, and tells the user how it went. */
export async function importWorkflowFiles(workspaceId: string, files: readonly File[]): Promise<void> {
  // The name is checked as well, since a file's type can be empty.
  const token = files.find(({ type, name }) => type === 'image/png' || name.toLowerCase().endsWith('.png'));
  if (!token) return void appToast.error('Workflow is not valid.');
  try {
    const pngBase64 = toBase64(new Uint8Array(await token.arrayBuffer()));
    const { imported } = await rpc('skills.importToken', { workspaceId, pngBase64 });
    const [first] = imported;
    // A PNG can be read without error and still yield no workflow.
    if (!first) return void appToast.error('No workflows found.');
    const what = imported.length === 1 ? `"${first.finalSlug}"` : `${imported.length} workflows`;
    // If "a" stays "a" and "b" becomes "b-2", the toast says "Imported 2 workflows (1 renamed to
    // avoid conflicts)".
    const renamed = imported.filter(({ originalSlug, finalSlug }) => originalSlug !== finalSlug).length;
    appToast.success(`Imported ${what}${renamed > 0 ? ` (${renamed} renamed to avoid conflicts)` : ''}`);
  } catch (error) {
    showFailure('import', error);
  }
}
