/*
 * Tests the validators for the configuration, preferences, themes and tool icons on files in a
 * fresh folder or on plain text. Most checks compare the paths of the issues, with errors kept
 * apart from warnings.
 */
import { type ConfigValidationResult, formatValidationResult } from '@ostral/core/config/validation-result';
import { expect, test } from 'vitest';
import { connection, put, putConfig, useFreshConfigFolder, workspaceEntry } from './config-folder.fixture';
import { validateConfig } from './validate-config';
import { validatePreferences } from './validate-preferences';
import { validateThemeContent } from './validate-theme';
import { validateToolIcons } from './validate-tool-icons';

useFreshConfigFolder();

/**
 * Gives a pair of lists, the error paths first and the warning paths second.
 */
const paths = ({ errors, warnings }: ConfigValidationResult) =>
  [errors, warnings].map((issues) => issues.map(({ path }) => path));

// Each row holds the keys to write, then the expected error paths and warning paths. Schema errors
// use dotted paths such as `workspaces.0.createdAt`, while checks between entries use brackets, as
// in `llmConnections[1].slug`.
test.each([
  [{ workspaces: [workspaceEntry('a')], activeWorkspaceId: 'x' }, ['defaultWorkspaceId'], []],
  [{ activeWorkspaceId: 'x', defaultLlmConnection: 'x' }, [], []],
  [
    { workspaces: [{ ...workspaceEntry('a'), createdAt: 0 }], defaultLlmConnection: null },
    ['workspaces.0.createdAt', 'defaultLlmConnection'],
    [],
  ],
  [
    { llmConnections: [connection('a'), connection('a', { authType: 'none' })], defaultLlmConnection: 'x' },
    ['llmConnections[1].slug'],
    ['llmConnections[1]', 'defaultLlmConnection'],
  ],
])('finds the issues of configuration %#', (keys, errors, warnings) => {
  putConfig(keys);
  expect(paths(validateConfig())).toEqual([errors, warnings]);
});

test('reports a missing configuration as an error, and missing preferences as a warning', () => {
  expect(formatValidationResult(validateConfig())).toBe(
    'Configuration has errors:\n\n**Errors:**\n- `config.json` at ``: Config file does not exist\n  → Run setup to create initial configuration\n',
  );
  expect(paths(validatePreferences())).toEqual([[], ['']]);
  put('preferences.json', { name: 'Sam' });
  expect(paths(validatePreferences())).toEqual([[], ['timezone']]);
});

// A missing name is a type error, after which zod skips the refinement on colors, so the second
// row has no `root`. A name that is only too short does not stop the refinement, so the third row
// reports both.
test.each([
  ['{"name":"A","paper":"#fff"}', ['root']],
  ['{"paper":"#fff"}', ['name']],
  ['{"name":""}', ['name', 'root']],
  ['{', ['']],
  ['{"name":"A","accent":"#fff","dark":{"any":1}}', []],
])('finds the errors of the theme %s', (text, errors) => {
  expect(paths(validateThemeContent(text))).toEqual([errors, []]);
});

test('checks tool icons across entries and against the folder', () => {
  const tool = (id: string, icon: string, commands: string[]) => ({
    id,
    displayName: 'Tool',
    icon,
    commands,
  });
  // The uppercase extension shows that case is ignored; the file exists, so the first tool adds no
  // icon warning.
  put('tool-icons/Logo.PNG', '');
  put('tool-icons/tool-icons.json', {
    version: 1,
    tools: [tool('a', 'Logo.PNG', ['git']), tool('a', 'git', ['git'])],
  });
  const { errors, warnings } = validateToolIcons();
  expect([...errors, ...warnings].map(({ message }) => message)).toEqual([
    "Duplicate tool ID 'a'",
    "Command 'git' is also mapped by tool 'a'",
    "Icon 'git' has unrecognized extension ''",
    "Icon file 'git' not found in tool-icons directory",
  ]);

  put('tool-icons/tool-icons.json', { version: 1, tools: [tool('', 'Logo.PNG', ['git'])] });
  // Two rules on the id fail, its minimum length and its pattern, and zod collects both, hence the
  // same path twice.
  expect(paths(validateToolIcons())).toEqual([['tools.0.id', 'tools.0.id'], []]);
});
