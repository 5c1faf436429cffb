import { capitalize } from '../text/capitalize';
import { getModelById, normalizeModelSelectionId } from './model-registry';

/** "Opus 4.7"; derived from the id for a model the registry does not know. */
export function getModelDisplayName(modelId: string): string {
  const known = getModelById(modelId);
  if (known) return known.name;
  const id = normalizeModelSelectionId(modelId);
  const [family, ...version] = id
    .replace('claude-', '')
    .replace(/-\d{8}$/, '')
    .split('-');
  if (!family) return id;
  return version.length > 0 ? `${capitalize(family)} ${version.join('.')}` : capitalize(family);
}

/** "Opus"; derived from the id for a model the registry does not know. */
export function getModelShortName(modelId: string): string {
  const known = getModelById(modelId);
  if (known) return known.shortName;
  const id = normalizeModelSelectionId(modelId);
  if (id.includes('/')) return id.slice(id.lastIndexOf('/') + 1) || id;
  return capitalize(id.replace('claude-', '').replace(/-[\d.-]+$/, ''));
}
