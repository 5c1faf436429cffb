/*
 * Reads and writes the labels of one workspace, a version number with a flat list. The lookups all
 * go through loadLabelConfig, which reads the file anew each time and answers with an empty
 * configuration when it cannot use what it finds. Loading can therefore write too: a file that
 * parses but does not fit the schema is replaced through saveLabelConfig.
 */
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { lenient, lenientList } from '@ostral/core/json/lenient';
import {
  emptyConfig,
  LABEL_CONFIG_FILE,
  LABEL_CONFIG_VERSION,
  type LabelConfig,
  type WorkspaceLabelConfig,
} from '@ostral/core/labels/label-config';
import { z } from 'zod';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';
import { isWhole, writeSettingsFile } from './settings-file';

/**
 * Members that the schema does not name are kept, so loading and saving does not lose them. A
 * label with an empty name is called by its id: id "bug" with name "" gets the name "bug".
 */
const label = z
  .looseObject({ id: z.string().min(1), name: lenient(z.string()), icon: z.string().catch('') })
  .transform((record) => ({ ...record, name: record.name || record.id }));

/**
 * An unusable label list becomes an empty one, so only a version that is missing or too low, or
 * content that is no object, makes the whole file fail. The version may also be text that reads as
 * a number.
 */
const currentConfig = z.looseObject({
  version: z.coerce.number().min(LABEL_CONFIG_VERSION),
  labels: lenientList(label).catch([]),
});

/** The first, nested format is not converted: such a file is set aside and an empty one takes its place. */
export function loadLabelConfig(workspaceRoot: string): WorkspaceLabelConfig {
  try {
    const content = readJsonFileSync(join(workspaceRoot, LABEL_CONFIG_FILE));
    const current = currentConfig.safeParse(content);
    if (current.success) return current.data;
    debug('[loadLabelConfig] Migrating v1 config to v2 (empty flat list)');
    // If this save throws, the catch below logs it and the caller still gets the empty
    // configuration.
    saveLabelConfig(workspaceRoot, emptyConfig());
  } catch (error) {
    // A missing file is the normal state of a workspace without labels, so it is not logged.
    if (getErrorCode(error) !== 'ENOENT') debug('[loadLabelConfig] Failed to parse config:', error);
  }
  return emptyConfig();
}

export function saveLabelConfig(workspaceRoot: string, config: WorkspaceLabelConfig): void {
  const filePath = join(workspaceRoot, LABEL_CONFIG_FILE);
  mkdirSync(dirname(filePath), { recursive: true });
  try {
    writeSettingsFile(filePath, config, (current) => isWhole(currentConfig, current));
  } catch (error) {
    debug('[saveLabelConfig] Failed to save config:', error);
    // Passed on so that the caller learns that the labels were not stored.
    throw error;
  }
}

export function listLabels(workspaceRoot: string): LabelConfig[] {
  return loadLabelConfig(workspaceRoot).labels;
}

export function getLabel(workspaceRoot: string, labelId: string): LabelConfig | null {
  return listLabels(workspaceRoot).find(({ id }) => id === labelId) ?? null;
}

export function isValidLabelId(workspaceRoot: string, labelId: string): boolean {
  return getLabel(workspaceRoot, labelId) !== null;
}
