import { classifyFile, type FilePreviewType } from '@ostral/core/files/file-classification';
import { create } from 'zustand';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { ipcClient } from '../../bridge-client/ipc-client';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { toastFailure } from '../../ui/toast-failure';

export interface PreviewState {
  type: FilePreviewType;
  filePath: string;
  /** Absent for images, PDFs and videos, whose viewers load the file themselves. */
  content?: string;
  /** Why the file could not be read. */
  error?: string;
  /** Set in place of the content when there is too much of it to draw. */
  tooLargeBytes?: number;
}

const MAX_TEXT_BYTES = 3 * 1024 * 1024;

const usePreviewStore = create<{ preview: PreviewState | null }>(() => ({ preview: null }));

let lastRequest = 0;

export function usePreviewState(): PreviewState | null {
  return usePreviewStore((state) => state.preview);
}

export function closePreview(): void {
  lastRequest += 1;
  usePreviewStore.setState({ preview: null });
}

export async function openFileExternal(path: string): Promise<void> {
  try {
    await ipcClient.openFile(path);
  } catch (error) {
    toastFailure('Could not open file', error);
    rendererErrorReporter.reportError('Failed to open file', error, { 'error.type': 'open_file_failed' });
  }
}

async function readText(path: string): Promise<Partial<PreviewState>> {
  try {
    const { size } = await ipcClient.readFileStats(path);
    if (size > MAX_TEXT_BYTES) return { tooLargeBytes: size };
    return { content: await ipcClient.readFile(path) };
  } catch (error) {
    return { content: '', error: getUserErrorMessage(error) || 'Failed to read file' };
  }
}

/** Shows the file in the window when a viewer exists for it, else hands it to the system. */
export async function openFile(filePath: string): Promise<void> {
  const type = classifyFile(filePath);
  if (!type) return openFileExternal(filePath);
  const request = ++lastRequest;
  const text = type === 'image' || type === 'pdf' || type === 'video' ? {} : await readText(filePath);
  if (request === lastRequest) usePreviewStore.setState({ preview: { type, filePath, ...text } });
}
