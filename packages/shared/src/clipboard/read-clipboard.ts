/*
 * Picks the clipboard source of the platform and hands it a function that runs tools through the
 * given runner. The source gives paths, which are read into attachments, or else a picture, which
 * is wrapped as one. A failure at any of these steps is logged and counts as nothing found.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { readFileAttachment } from '../attachments/read-file-attachment';
import { debug } from '../logging/debug';
import { type CommandRunner, runCommand } from '../process/command-runner';
import type { ClipboardSource, ClipboardTool } from './clipboard-source';
import { linuxClipboard } from './linux-clipboard';
import { macosClipboard } from './macos-clipboard';
import { windowsClipboard } from './windows-clipboard';

const TOOL_TIMEOUT_MS = 5000;

const SOURCES: Partial<Record<NodeJS.Platform, ClipboardSource>> = {
  darwin: macosClipboard,
  win32: windowsClipboard,
  linux: linuxClipboard,
};

function findNothing(error: unknown): null {
  debug('[clipboard] Read failed:', error);
  return null;
}

function toPastedPicture(png: Buffer): FileAttachment {
  return {
    type: 'image',
    path: 'clipboard',
    name: 'pasted-image.png',
    mimeType: 'image/png',
    base64: png.toString('base64'),
    size: png.length,
  };
}

/** The copied files, else the copied picture, else nothing. Never fails. */
export async function readClipboard(
  runner: CommandRunner = runCommand,
  platform: NodeJS.Platform = process.platform,
): Promise<FileAttachment[]> {
  const source = SOURCES[platform];
  if (!source) return [];
  const run: ClipboardTool = async (command, args, encoding) => {
    const result = await runner(command, args, { encoding, timeoutMs: TOOL_TIMEOUT_MS }).catch(findNothing);
    // Success without output gives "" and failure gives null, a difference that the sources rely
    // on when they choose a second tool.
    return result?.exitCode === 0 ? result.stdout.trim() : null;
  };
  const paths = (await source.readFilePaths(run).catch(findNothing)) ?? [];
  // Each path has its own catch, so one unreadable file does not cost the others. The order stays
  // that of the clipboard.
  const read = await Promise.all(paths.map((path) => readFileAttachment(path).catch(findNothing)));
  const files = read.filter((file) => file !== null);
  if (files.length > 0) return files;
  // Also reached when paths were listed but none of them could be read.
  const picture = await source.readPicture(run).catch(findNothing);
  return picture ? [toPastedPicture(picture)] : [];
}
