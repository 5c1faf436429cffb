/*
 * Validates the tool icon configuration in two passes and merges their results. The first pass
 * runs the text through the schema and then looks for conflicts between the parsed entries. The
 * second reads the file again and looks on disk for the icons that the raw entries name. A missing
 * configuration ends the work early with a warning.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationIssue,
  type ConfigValidationResult,
  errorIssue,
  mergeValidationResults,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { isRecord } from '@ostral/core/json/is-record';
import { z } from 'zod';
import { getToolIconsDir } from './config-dir';
import { validateFileText, validateJsonText } from './json-validation';
import { readSettingsFile } from './settings-file';

const FILE = 'tool-icons/tool-icons.json';
/**
 * Compared with a lowercased extension, so entries here must be lowercase and keep their dot.
 */
const SUPPORTED_EXTENSIONS = ['.png', '.ico', '.svg', '.jpg', '.jpeg'];

const ToolIconEntrySchema = z.object({
  id: z
    .string()
    .min(1, 'Tool ID is required')
    .regex(/^[a-z0-9-]+$/, 'ID must be lowercase alphanumeric with hyphens (e.g., "my-tool")'),
  displayName: z.string().min(1, 'Display name is required'),
  icon: z.string().min(1, 'Icon filename is required'),
  commands: z.array(z.string().min(1)).min(1, 'At least one command is required'),
});

const ToolIconsConfigSchema = z.object({
  version: z.int().min(1, 'Version must be a positive integer'),
  tools: z.array(ToolIconEntrySchema),
});

type Entry = z.infer<typeof ToolIconEntrySchema>;

/**
 * The first entry with an id is accepted and each later one is an error: three entries with id `a`
 * give two errors, because only indexes 1 and 2 have an earlier match.
 */
function checkDuplicateIds(tools: Entry[]): ConfigValidationIssue[] {
  return tools
    .filter(({ id }, index) => tools.findIndex((tool) => tool.id === id) < index)
    .map(({ id }) =>
      errorIssue(FILE, `tools[id=${id}]`, `Duplicate tool ID '${id}'`, 'Each tool must have a unique ID'),
    );
}

function checkSharedCommands(tools: Entry[]): ConfigValidationIssue[] {
  // Maps each command to the first tool that listed it. Later claims do not replace that owner, so
  // every warning about a command names the same tool. A command listed twice within one tool is
  // reported too.
  const owners = new Map<string, string>();
  return tools.flatMap(({ id, commands }) =>
    commands.flatMap((command) => {
      const owner = owners.get(command);
      if (owner === undefined) {
        owners.set(command, id);
        return [];
      }
      return warningIssue(
        FILE,
        `tools[id=${id}].commands`,
        `Command '${command}' is also mapped by tool '${owner}'`,
        'Commands should be unique across tools for unambiguous icon resolution',
      );
    }),
  );
}

function checkExtension({ id, icon }: Entry): ConfigValidationIssue[] {
  // Only the part from the last dot counts: `Logo.PNG` gives `.png` and passes. Without the test
  // for a dot, `lastIndexOf` would return -1 and `slice` would take the last character of the name
  // as its extension.
  const extension = icon.includes('.') ? icon.slice(icon.lastIndexOf('.')).toLowerCase() : '';
  if (SUPPORTED_EXTENSIONS.includes(extension)) return [];
  return [
    warningIssue(
      FILE,
      `tools[id=${id}].icon`,
      `Icon '${icon}' has unrecognized extension '${extension}'`,
      'Supported formats: .png, .ico, .svg, .jpg',
    ),
  ];
}

/** Runs on the raw entries, so that missing files are reported beside any schema error. */
function checkIconFiles(folder: string, tools: unknown): ConfigValidationIssue[] {
  // The value comes straight from the file, so it may be absent or of any type; entries that are
  // not objects are dropped below for the same reason.
  if (!Array.isArray(tools)) return [];
  return tools.filter(isRecord).flatMap(({ id, icon }) => {
    // An icon that is missing, empty or not a string is left to the schema, which already reports
    // it.
    if (typeof icon !== 'string' || !icon || existsSync(join(folder, icon))) return [];
    return warningIssue(
      `tool-icons/${icon}`,
      `tools[id=${String(id)}].icon`,
      `Icon file '${icon}' not found in tool-icons directory`,
      `Place '${icon}' in ~/.ostral/tool-icons/`,
    );
  });
}

export function validateToolIconsContent(text: string): ConfigValidationResult {
  return validateJsonText(text, FILE, ToolIconsConfigSchema, ({ tools }) => [
    ...checkDuplicateIds(tools),
    ...checkSharedCommands(tools),
    ...tools.flatMap(checkExtension),
  ]);
}

export function validateToolIcons(): ConfigValidationResult {
  const folder = getToolIconsDir();
  const filePath = join(folder, 'tool-icons.json');
  if (!existsSync(filePath)) {
    return toValidationResult([warningIssue(FILE, '', 'Tool icons config does not exist (using defaults)')]);
  }
  return mergeValidationResults([
    validateFileText(filePath, FILE, validateToolIconsContent),
    toValidationResult(checkIconFiles(folder, readSettingsFile(filePath)?.tools)),
  ]);
}
