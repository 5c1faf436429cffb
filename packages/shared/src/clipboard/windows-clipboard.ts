/*
 * Reads the Windows clipboard by running short PowerShell scripts through .NET's Forms and Drawing
 * classes. Both results travel as text: paths one to a line, a picture as Base64.
 */
import { type ClipboardSource, type ClipboardTool, fromBase64, toLines } from './clipboard-source';

const PREAMBLE = [
  'Add-Type -AssemblyName System.Windows.Forms, System.Drawing',
  // The console's own code page would mangle file names outside ASCII.
  '[Console]::OutputEncoding = [System.Text.Encoding]::UTF8',
];

function runScript(run: ClipboardTool, statements: string[]): Promise<string | null> {
  // The statements become one line joined by "; ", so a "#" comment in one would swallow all that
  // follow.
  return run('powershell', ['-NoProfile', '-Command', [...PREAMBLE, ...statements].join('; ')]);
}

export const windowsClipboard: ClipboardSource = {
  async readFilePaths(run) {
    return toLines(
      await runScript(run, [
        '[System.Windows.Forms.Clipboard]::GetFileDropList() | ForEach-Object { [Console]::WriteLine($_) }',
      ]),
    );
  },

  async readPicture(run) {
    // Without a picture the script exits before it prints, and the empty output becomes null.
    return fromBase64(
      await runScript(run, [
        '$image = [System.Windows.Forms.Clipboard]::GetImage()',
        'if (-not $image) { exit }',
        '$png = New-Object System.IO.MemoryStream',
        '$image.Save($png, [System.Drawing.Imaging.ImageFormat]::Png)',
        '[Console]::Write([Convert]::ToBase64String($png.ToArray()))',
      ]),
    );
  },
};
