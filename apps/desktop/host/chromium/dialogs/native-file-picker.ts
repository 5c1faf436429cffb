/*
 * Shows the system's own file dialog through an external command and reads the choice from its
 * output. The request reaches osascript and PowerShell as JSON and zenity as options, and the
 * command built for it is then run and its lines split into paths. An empty list means that the
 * user cancelled, undefined that no dialog could be shown, so callers must keep the two apart.
 */
import { join } from 'node:path';
import type { FilePickerContent } from '@ostral/contract/host-dialog';
import { findExecutable } from '../find-executable';
import { powerShell, type RunCommand, type SystemCommand } from '../system-command';

// Each command prints one chosen path per line, and nothing when the user cancels.

const MAC_SCRIPT = `function run([json]) {
  const { mode, title, folder, name, types } = JSON.parse(json);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  const options = { withPrompt: title, defaultLocation: Path(folder) };
  try {
    if (mode === 'folder') return String(app.chooseFolder(options));
    if (mode === 'save') return String(app.chooseFileName({ ...options, defaultName: name }));
    if (types.length > 0) options.ofType = types;
    return [].concat(app.chooseFile({ ...options, multipleSelectionsAllowed: mode === 'files' })).join('\\n');
  } catch (error) {
    if (error.errorNumber !== -128) throw error;
    return '';
  }
}`;

/**
 * Paths go out as UTF-8 because `runCommand` decodes them so; another code page would garble some
 * letters. The topmost form owns the dialog, which keeps it above other windows.
 */
const WINDOWS_SCRIPT = `Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
$p = $env:OSTRAL_PICKER | ConvertFrom-Json
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
if ($p.mode -eq 'folder') {
  $d = New-Object Windows.Forms.FolderBrowserDialog -Property @{ Description = $p.title; SelectedPath = $p.folder }
  if ($d.ShowDialog($owner) -eq 'OK') { $d.SelectedPath }
} else {
  if ($p.mode -eq 'save') { $d = New-Object Windows.Forms.SaveFileDialog }
  else { $d = New-Object Windows.Forms.OpenFileDialog -Property @{ Multiselect = ($p.mode -eq 'files') } }
  $d.Title = $p.title; $d.InitialDirectory = $p.folder; $d.FileName = $p.name; $d.Filter = $p.filter
  if ($d.ShowDialog($owner) -eq 'OK') { $d.FileNames }
}`;

const ZENITY_MODES = {
  file: [],
  files: ['--multiple'],
  folder: ['--directory'],
  save: ['--save', '--confirm-overwrite'],
};
/**
 * The macOS and Windows scripts report a cancelled dialog with code 0 and no output, whereas
 * zenity ends with this code.
 */
const ZENITY_CANCELLED = 1;

/**
 * Turns ['pdf', '*'] into ['*.pdf', '*']. The wildcard stays bare because "*.*" would ask zenity
 * for a dot in the name.
 */
function patterns(extensions: string[]): string[] {
  return extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`));
}

export function nativePickerCommand(
  platform: NodeJS.Platform,
  picker: FilePickerContent,
  findZenity = () => findExecutable(['zenity']),
): SystemCommand | undefined {
  const { mode, title, folder, name, filters } = picker;
  if (platform === 'darwin') {
    const extensions = filters.flatMap((filter) => filter.extensions);
    // One wildcard among the filters lifts the whole restriction: ['pdf'] and ['*'] together give
    // no types, and the script then leaves `ofType` unset.
    const json = JSON.stringify({ ...picker, types: extensions.includes('*') ? [] : extensions });
    return { command: '/usr/bin/osascript', args: ['-l', 'JavaScript', '-e', MAC_SCRIPT, json] };
  }
  if (platform === 'win32') {
    // A filter named PDF with the extensions pdf and fdf becomes "PDF|*.pdf;*.fdf"; the next
    // filter follows after another bar.
    const filter = filters.map((each) => `${each.name}|${patterns(each.extensions).join(';')}`).join('|');
    return powerShell(WINDOWS_SCRIPT, { OSTRAL_PICKER: JSON.stringify({ ...picker, filter }) });
  }
  const zenity = findZenity();
  if (!zenity) return undefined;
  // With an empty name the path ends in a slash, "/docs/" for "/docs", so zenity opens inside the
  // folder instead of selecting it in its parent.
  return {
    command: zenity,
    args: [
      ...[
        '--file-selection',
        '--separator=\n',
        `--title=${title}`,
        `--filename=${join(folder, name || '/')}`,
      ],
      ...ZENITY_MODES[mode],
      ...filters.map((each) => `--file-filter=${each.name} | ${patterns(each.extensions).join(' ')}`),
    ],
  };
}

/** The chosen paths, or undefined when the system's dialog could not be shown. */
export async function runNativePicker(
  command: SystemCommand,
  run: RunCommand,
): Promise<string[] | undefined> {
  // A command that cannot even start counts as a dialog that was not shown.
  const outcome = await run(command).catch(() => undefined);
  // The line break after the last path leaves an empty piece, which the filter drops; a lone line
  // break thus gives an empty list.
  if (outcome?.exitCode === 0) return outcome.output.split(/\r?\n/).filter(Boolean);
  return command.command.endsWith('zenity') && outcome?.exitCode === ZENITY_CANCELLED ? [] : undefined;
}
