/*
 * Gives an action kind its display name and the label for its completed state. A kind with a
 * manifest takes the second label from the manifest's shape, and an unknown kind gets general
 * wording.
 */
import { type CardShape, manifestForKind } from '@ostral/action-cards-core/manifest';
import { toDisplayTitle } from '@ostral/core/tools/tool-display-names';

const EXECUTED_LABELS: Record<CardShape, string> = {
  email: 'Email Sent',
  message: 'Message Sent',
  invitation: 'Invite Sent',
  call: 'Call Placed',
  event: 'Event Created',
};

export function actionKindLabels(kind: string): { display: string; executed: string } {
  const manifest = manifestForKind(kind);
  return manifest
    ? { display: manifest.label, executed: EXECUTED_LABELS[manifest.shape] }
    : { display: toDisplayTitle(kind), executed: 'Action Completed' };
}
