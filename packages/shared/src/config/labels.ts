import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isRecord } from '@ostral/core/json/is-record';
import {
  emptyConfig,
  LABEL_CONFIG_FILE,
  LABEL_CONFIG_VERSION,
  type LabelConfig,
  type WorkspaceLabelConfig,
} from '@ostral/core/labels/label-config';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';
import { writeSettingsFile } from './settings-file';

function isCurrentVersion(
  content: unknown,
): content is Omit<WorkspaceLabelConfig, 'labels'> & { labels?: unknown } {
  return isRecord(content) && Number(content.version) >= LABEL_CONFIG_VERSION;
}

/** The first, nested format is not converted: such a file is set aside and an empty one takes its place. */
export function loadLabelConfig(workspaceRoot: string): WorkspaceLabelConfig {
  try {
    const content = readJsonFileSync(join(workspaceRoot, LABEL_CONFIG_FILE));
    if (isCurrentVersion(content))
      return { ...content, labels: Array.isArray(content.labels) ? content.labels : [] };
    debug('[loadLabelConfig] Migrating v1 config to v2 (empty flat list)');
    saveLabelConfig(workspaceRoot, emptyConfig());
  } catch (error) {
    if (getErrorCode(error) !== 'ENOENT') debug('[loadLabelConfig] Failed to parse config:', error);
  }
  return emptyConfig();
}

export function saveLabelConfig(workspaceRoot: string, config: WorkspaceLabelConfig): void {
  const filePath = join(workspaceRoot, LABEL_CONFIG_FILE);
  mkdirSync(dirname(filePath), { recursive: true });
  try {
    writeSettingsFile(filePath, config, isCurrentVersion);
  } catch (error) {
    debug('[saveLabelConfig] Failed to save config:', error);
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
