/*
 * Creates, changes, deletes and reorders the labels stored for the workspace at a root path. Each
 * change is a callback given to `changeLabels`, which loads the configuration, lets the callback
 * edit the `labels` array and saves the same object. The callbacks must therefore edit that array
 * in place, since a new array would not be saved.
 */
import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { LABEL_ICON_NAMES } from '@ostral/core/labels/label-icons';
import { slugify } from '@ostral/core/text/slugify';
import { firstFreeSlug } from '@ostral/core/workspaces/workspace-slug';
import { loadLabelConfig, saveLabelConfig } from '@ostral/shared/config/labels';

/**
 * Applies to the part taken from the name, before `firstFreeSlug` looks for a free id.
 */
const MAX_ID_LENGTH = 30;

/** Reads, changes and saves without yielding, so changes cannot interleave. A throw writes nothing. */
function changeLabels<Result>(root: string, change: (labels: LabelConfig[]) => Result): Result {
  const config = loadLabelConfig(root);
  const result = change(config.labels);
  saveLabelConfig(root, config);
  return result;
}

function findLabel(labels: LabelConfig[], id: string): LabelConfig {
  const label = labels.find((candidate) => candidate.id === id);
  if (!label) throw new Error(`Label '${id}' not found`);
  return label;
}

/** An id must begin and end with a letter or digit, also for a cut name or one in another script. */
function idFor(name: string): string {
  // With 29 letters, a space and `b`, the slug has 31 characters; the cut to 30 leaves a hyphen at
  // the end, which is removed. A name that yields an empty slug becomes `label`.
  return slugify(name).slice(0, MAX_ID_LENGTH).replace(/-$/, '') || 'label';
}

function pickUnusedIcon(labels: LabelConfig[]): string {
  const unused = LABEL_ICON_NAMES.filter((name) => !labels.some(({ icon }) => icon === name));
  // Once every icon is taken, the list is empty, index 0 finds nothing and the fallback applies,
  // so icons can repeat from then on.
  return unused[Math.floor(Math.random() * unused.length)] ?? 'briefcase';
}

export function createLabel(root: string, { name, icon }: { name: string; icon?: string }): LabelConfig {
  return changeLabels(root, (labels) => {
    // The heartbeat's own label counts as taken, so a label named "Heartbeat" gets `heartbeat-2`.
    const taken = new Set([HEARTBEAT_SESSION_LABEL, ...labels.map(({ id }) => id)]);
    const id = firstFreeSlug(idFor(name), (candidate) => taken.has(candidate));
    const label = { id, name, icon: icon ?? pickUnusedIcon(labels) };
    labels.push(label);
    return label;
  });
}

export function updateLabel(
  root: string,
  id: string,
  { name, icon }: { name?: string; icon?: string },
): LabelConfig {
  return changeLabels(root, (labels) => {
    const label = findLabel(labels, id);
    // The id is not derived again, so references to the label survive a new name.
    label.name = name ?? label.name;
    label.icon = icon ?? label.icon;
    return label;
  });
}

export function deleteLabel(root: string, id: string): void {
  // `findLabel` throws for an unknown id. Without it `indexOf` would give -1, and `splice(-1, 1)`
  // would remove the last label.
  changeLabels(root, (labels) => labels.splice(labels.indexOf(findLabel(labels, id)), 1));
}

export function reorderLabels(root: string, orderedIds: readonly string[]): LabelConfig[] {
  return changeLabels(root, (labels) => {
    // Equal length, no duplicates and no unknown ids together prove that the order names each
    // label once. All checks come before the sort, so a bad order is never saved.
    if (orderedIds.length !== labels.length)
      throw new Error('Label reorder must include every label exactly once');
    for (const [position, id] of orderedIds.entries()) {
      if (orderedIds.indexOf(id) !== position) throw new Error(`Duplicate label ID for reorder: '${id}'`);
      if (!labels.some((label) => label.id === id)) throw new Error(`Invalid label ID for reorder: '${id}'`);
    }
    return labels.sort((a, b) => orderedIds.indexOf(a.id) - orderedIds.indexOf(b.id));
  });
}
