import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import { isRecord } from '@ostral/core/json/is-record';
import type { ActionCardId } from '@ostral/ids/kinds';

/** A tool's answer is whatever its server chose to send, so each field is read for what it turns out to be. */
export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The backend holds the bytes under the card, so a send carries only the references. */
export function attachmentArguments(actionCardId: ActionCardId, attachments: AttachmentRef[] | undefined) {
  return attachments?.length ? { actionCardId, attachments } : {};
}
