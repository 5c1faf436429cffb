/*
 * Copies the display extras of user rows into a record keyed by row uuid, and lays such a record
 * back over rows that lack them. On the way out each presentation goes through the attachment
 * projection, so an attachment keeps named fields only; on the way back the stored fields are
 * merged as they are. User rows that gain something are copied, not changed in place.
 */
import { pickDefined } from '@ostral/core/records/pick';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type {
  AttachmentPresentation,
  OstralUserPresentation,
} from '@ostral/core/transcript/user-presentation';

/** The display extras of user rows, by row uuid. */
export type EntryExtensionsByUuid = Record<string, { ostralUserPresentation?: OstralUserPresentation }>;

/** Drops inline content and thumbnails, which must not reach the sidecar. */
function projectAttachmentPresentation(attachment: AttachmentPresentation): AttachmentPresentation {
  // A field added to attachments is lost here until it is named in one of these lists. An empty
  // ref or markdownPath is left out too.
  return {
    ...pickDefined(attachment, ['id', 'type', 'name', 'mimeType', 'size', 'originalSize', 'storedPath']),
    ...(attachment.ref ? { ref: attachment.ref } : {}),
    ...(attachment.markdownPath ? { markdownPath: attachment.markdownPath } : {}),
    ...pickDefined(attachment, [
      'originalPath',
      'modifiedAt',
      'conversionFailed',
      'unreadable',
      'wasResized',
      'pageCount',
    ]),
  };
}

export function projectStoredAttachmentsForPresentation(
  attachments: readonly AttachmentPresentation[] | undefined,
): AttachmentPresentation[] | undefined {
  return attachments?.map(projectAttachmentPresentation);
}

/**
 * Only attachments are narrowed. Other fields pass through as they are, so they reach both the
 * sidecar and the convergence hash.
 */
export function projectOstralUserPresentation(presentation: OstralUserPresentation): OstralUserPresentation {
  if (!presentation.attachments) return { ...presentation };
  return { ...presentation, attachments: projectStoredAttachmentsForPresentation(presentation.attachments) };
}

/** The presentations of `entries` over those of `base`, which keeps the ones of rows no longer in memory. */
export function buildOstralTranscriptExtensions(
  entries: readonly SessionEntry[],
  base: EntryExtensionsByUuid = {},
): EntryExtensionsByUuid | undefined {
  const extensions: EntryExtensionsByUuid = {};
  const keep = (uuid: string, presentation: OstralUserPresentation | undefined) => {
    if (uuid && presentation)
      extensions[uuid] = { ostralUserPresentation: projectOstralUserPresentation(presentation) };
  };
  // The base goes first, so that a row in memory replaces its stored presentation as a whole. A
  // row without one leaves the stored one standing.
  for (const [uuid, extension] of Object.entries(base)) keep(uuid, extension?.ostralUserPresentation);
  for (const entry of entries) if (entry.type === 'user') keep(entry.uuid, entry.ostral);
  return Object.keys(extensions).length > 0 ? extensions : undefined;
}

export function hydrateOstralTranscriptExtensions(
  entries: readonly SessionEntry[],
  extensions: EntryExtensionsByUuid | undefined,
): SessionEntry[] {
  return entries.map((entry) => {
    if (entry.type !== 'user') return entry;
    const stored = extensions?.[entry.uuid]?.ostralUserPresentation;
    // Stored fields win over the row's own, and fields that only the row has survive.
    return stored ? { ...entry, ostral: { ...entry.ostral, ...stored } } : entry;
  });
}
