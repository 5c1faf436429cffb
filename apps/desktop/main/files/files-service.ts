/*
 * Offers one tool that turns a path on this computer into a URL that another tool can fetch. A
 * call checks the file, asks the backend for an upload slot, sends the bytes straight to the
 * slot's address, and hands back the download address. Expected refusals come back as error
 * results, while anything thrown on the way is caught around the handler and becomes one too. No
 * state is kept between calls.
 */
import { openAsBlob } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { createSdkMcpServer, tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mimeTypeFromPath } from '@ostral/core/files/listed-file-types';
import { splitStoredName } from '@ostral/core/files/stored-name';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { mainLog } from '@ostral/shared/logging/logger';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { jsonPost } from '@ostral/shared/session-tools/egress-request';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';

/**
 * Caps how many characters of a refusing server's answer go into the tool's result.
 */
const MAX_DETAIL_LENGTH = 200;

const DESCRIPTION = `Stage a local file for a cloud-storage tool that takes a URL, such as a Drive integration's upload-from-URL tool.

It reads the file from the user's disk and uploads it to a temporary, short-lived URL. It returns downloadUrl, fileName, mimeType and sizeBytes: pass downloadUrl and fileName to the destination tool. The staged file expires after 1 hour, so call the destination tool right after.

A downloadUrl on 127.0.0.1 can be fetched only from this computer. For a cloud service, upload through the browser instead.`;

const inputSchema = z.object({
  local_path: z.string().describe('Absolute path to the local file to upload.'),
  file_name: z
    .string()
    .optional()
    .describe('Override the file name. Defaults to the basename of `local_path`.'),
  mime_type: z
    .string()
    .optional()
    .describe('Override the MIME type. Auto-detected from the extension if omitted.'),
});

/**
 * An answer that lacks one of these fields makes the parse throw, before any bytes are sent.
 */
const slotSchema = z.object({
  id: z.string(),
  uploadUrl: z.string(),
  downloadUrl: z.string(),
  fileName: z.string(),
  mimeType: z.string(),
  contentDisposition: z.string(),
});

type StageInput = z.output<typeof inputSchema>;

/** A header cannot carry characters outside ASCII, which many file names have. */
function asHeaderValue(text: string): string {
  // Encodes whole runs, so that both halves of a surrogate pair reach encodeURIComponent together;
  // a lone half would make it throw, and toWellFormed replaces those first. For example, "é.pdf"
  // becomes "%C3%A9.pdf".
  return text.toWellFormed().replace(/[^\x20-\x7e]+/g, encodeURIComponent);
}

/**
 * Reports status and the start of the body. A body that cannot be read counts as empty, so the
 * status still gets through.
 */
async function refusal(what: string, response: Response): Promise<ToolResult> {
  const body = await response.text().catch(() => '');
  return errorResult(`${what}: ${response.status} ${body.slice(0, MAX_DETAIL_LENGTH)}`);
}

/** Gives a local file a short-lived address, for the connected apps that take a file only as a URL. */
export class FilesService {
  constructor(private readonly backendFetch: BackendFetch) {}

  createMcpServer() {
    // The handler's rejections end here as an error result, so the caller reads the reason, such
    // as ENOENT for a path that does not exist.
    const stageLocalFile = tool('stage_local_file', DESCRIPTION, inputSchema.shape, (input) =>
      this.handleStageLocalFile(input).catch((error: unknown) => {
        mainLog.warn('[files] stage_local_file failed', toErrorMessage(error));
        return errorResult(`stage_local_file failed: ${toErrorMessage(error)}`);
      }),
    );
    return createSdkMcpServer({ name: 'files', version: '1.0.0', alwaysLoad: true, tools: [stageLocalFile] });
  }

  private async handleStageLocalFile(input: StageInput): Promise<ToolResult> {
    const { file_name, mime_type } = input;
    const local_path = fromGitBash(input.local_path);
    // Throws for a missing file, which the catch around the handler reports. Links are followed,
    // so a link to a regular file passes the next check.
    const stats = await stat(local_path);
    if (!stats.isFile()) return errorResult(`Path is not a regular file: ${local_path}`);
    if (stats.size === 0) return errorResult(`File is empty: ${local_path}`);
    // A file that a chat has stored carries a prefix before its name, which is taken off here. A
    // given file_name is used as it stands.
    const fileName = file_name ?? splitStoredName(basename(local_path)).name;
    // Goes by the path on disk and not by file_name, so an override that changes the ending needs
    // mime_type as well.
    const mimeType = mime_type ?? mimeTypeFromPath(local_path);
    // This one reading is declared to the backend and repeated in the upload's headers. If the
    // file changes its length before the upload, the bytes no longer match it.
    const sizeBytes = stats.size;
    mainLog.info('[files] staging file', { local_path, fileName, mimeType, sizeBytes });

    const offer = await this.backendFetch(
      '/api/v1/staged-uploads',
      jsonPost({ fileName, mimeType, sizeBytes }),
    );
    // Returned and not thrown, so the warning in createMcpServer is not logged for it.
    if (!offer.ok) return refusal('Failed to create upload slot', offer);
    const slot = slotSchema.parse(await offer.json());

    // The address is its own proof, so the user's token stays here.
    const upload = await fetch(slot.uploadUrl, {
      method: 'PUT',
      body: await openAsBlob(local_path),
      // To follow a redirect, fetch would keep a copy of the whole body in memory.
      redirect: 'error',
      headers: {
        'Content-Type': mimeType,
        'Content-Length': String(sizeBytes),
        'x-goog-content-length-range': `${sizeBytes},${sizeBytes}`,
        'x-goog-meta-original-filename': asHeaderValue(fileName),
        'x-goog-meta-original-mimetype': mimeType,
        'x-goog-content-disposition': asHeaderValue(slot.contentDisposition),
      },
    });
    if (!upload.ok) return refusal('Failed to upload bytes to staging URL', upload);
    mainLog.info('[files] staged file', { id: slot.id, fileName, sizeBytes });
    // Name and type are the ones the slot confirmed, which need not equal those that were sent;
    // the size is the one measured here.
    return jsonResult({
      downloadUrl: slot.downloadUrl,
      fileName: slot.fileName,
      mimeType: slot.mimeType,
      sizeBytes,
    });
  }
}
